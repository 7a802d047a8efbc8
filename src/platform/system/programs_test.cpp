#include "platform/system/programs.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <cerrno>

#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

TEST(Programs, GetTheirParametersAsTheyAre) {
  const TemporaryRoot root;
  const wchar_t* const told = L"C:\\plant\\bin\\told.txt";
  const wchar_t* const program = L"C:\\plant\\bin\\write down.sh";
  root.Write(program, "#!/bin/sh\nfor text; do echo \"<$text>\"; done > " + NativePath(told) +
                          ".new\nmv " + NativePath(told) + ".new " + NativePath(told) + "\n");
  chmod(NativePath(program).c_str(), 0755);

  const auto has_told = [&] { return _waccess(told, 0) == 0; };
  struct {
    const wchar_t* line;
    const char* told;
  } cases[] = {
      {L"\"C:\\Plant\\bin\\write down.sh\" a \"b  c\"", "<a>\n<b  c>\n"},
      {L"C:\\plant\\bin\\write down.sh a", "<a>\n"},
      {L"write down.sh $(id) `id`;id | id \\\"x\\\" C:\\d\\ \"e\\\\\" \"\"",
       "<$(id)>\n<`id`;id>\n<|>\n<id>\n<\"x\">\n<C:\\d\\>\n<e\\>\n<>\n"},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(StartProgram(c.line), 0);
    ASSERT_TRUE(WaitFor(has_told));
    EXPECT_EQ(root.Read(told), c.told);
    _wremove(told);
  }
  EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1);  // nobody is left to be reaped
  EXPECT_EQ(errno, ECHILD);

  const std::string long_line = "write down.sh " + std::string(5000, 'x');
  ASSERT_EQ(StartProgram(std::wstring(long_line.begin(), long_line.end()).c_str()), 0);
  ASSERT_TRUE(WaitFor(has_told));
  EXPECT_EQ(root.Read(told).size(), 5003u);
}

TEST(Programs, SayWhyTheyCannotRun) {
  const TemporaryRoot root;
  root.Write(L"C:\\plant\\bin\\readme.txt", "Not a program.");
  EXPECT_EQ(StartProgram(L"C:\\nothing\\here.exe 1"), ENOENT);
  EXPECT_EQ(StartProgram(L"no-such-program"), ENOENT);
  EXPECT_EQ(StartProgram(L""), ENOENT);
  EXPECT_EQ(StartProgram(L"C:\\plant\\bin\\readme.txt"), EACCES);
  EXPECT_FALSE(OpenDocument(L"C:\\nothing\\here.pdf"));
}

}  // namespace
