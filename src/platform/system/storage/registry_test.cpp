#include "platform/system/storage/registry.h"

#include <fstream>

#include "platform/system/instance.h"
#include "testing/processes.h"
#include "testing/temporary_root.h"

namespace {

class Registry : public testing::Test {
 protected:
  const TemporaryRoot root_;
  const RegistryKey key_{HKEY_CURRENT_USER, L"Software\\Halvorn\\Halvorn Meridane"};
};

TEST_F(Registry, KeepsValuesInAFileThatPeopleEdit) {
  EXPECT_FALSE(key_.Exists());
  EXPECT_TRUE(key_.WriteDword(L"Runtime", 1));
  EXPECT_TRUE(key_.WriteString(L"lastDriver", L"a \"b\" C:\\d\nsecond \x00E9"));
  EXPECT_EQ(key_.ReadDword(L"runtime"), 1u);
  EXPECT_EQ(key_.ReadString(L"LASTDRIVER", 259), L"a \"b\" C:\\d\nsecond \x00E9");
  EXPECT_FALSE(key_.ReadString(L"lastDriver", 18).has_value());
  EXPECT_FALSE(key_.ReadString(L"Runtime", 259).has_value());
  EXPECT_FALSE(key_.ReadDword(L"lastDriver").has_value());
  EXPECT_TRUE(RegistryKey(HKEY_CURRENT_USER, L"SOFTWARE\\halvorn").Exists());

  std::ofstream(root_.Path() + "/user.reg") << "Windows Registry Editor Version 5.00\r\n\r\n"
                                               "[Software\\Halvorn\\Halvorn Meridane]\r\n"
                                               "\"Language\"=\"es\"\r\n"
                                               "\"Blob\"=hex:01,02\r\n"
                                               "\"Colour\"=dword:ff00FF00\r\n"
                                               "\"Cut\"=\"short\r\n";
  EXPECT_EQ(key_.ReadString(L"Language", 31), L"es");
  EXPECT_EQ(key_.ReadDword(L"Colour"), 0xFF00FF00u);
  EXPECT_FALSE(key_.ReadDword(L"Runtime").has_value());
  EXPECT_TRUE(key_.DeleteValue(L"language"));
  EXPECT_FALSE(key_.DeleteValue(L"language"));
  std::stringstream text;
  text << std::ifstream(root_.Path() + "/user.reg").rdbuf();
  EXPECT_NE(text.str().find("\"Blob\"=hex:01,02\n"), std::string::npos);
}

TEST_F(Registry, LosesNoValueToOneWhoseClosingQuoteWasForgotten) {
  std::ofstream(root_.Path() + "/user.reg") << "[Software\\Halvorn\\Halvorn Meridane]\n"
                                               "\"Language\"=\"es\n";
  EXPECT_TRUE(key_.WriteDword(L"Runtime", 1));
  EXPECT_EQ(key_.ReadDword(L"Runtime"), 1u);
  EXPECT_EQ(key_.ReadString(L"Language", 31), L"es");
}

TEST_F(Registry, ListsTheKeysRightBelow) {
  for (const wchar_t* name : {L"b", L"A\\x", L"a\\y", L"a 2", L"c\\x\\y"}) {
    key_.Subkey(name).WriteDword(L"v", 1);
  }
  RegistryKey(HKEY_CURRENT_USER, L"Software\\Halvorn\\Halvorn Meridane 2\\d").WriteDword(L"v", 1);
  EXPECT_EQ(key_.Subkeys(), (std::vector<std::wstring>{L"A", L"a 2", L"b", L"c"}));
  EXPECT_TRUE(RegistryKey(HKEY_LOCAL_MACHINE, L"Software").Subkeys().empty());
}

TEST_F(Registry, LosesNothingWhenProcessesAndThreadsWrite) {
  const auto write = [this](const std::wstring& who) {
    for (int i = 0; i < 20; ++i) {
      if (!key_.Subkey(who).WriteDword(std::to_wstring(i).c_str(), i)) return false;
    }
    return true;
  };
  const pid_t process = StartCopy([&] { return write(L"process") ? 0 : 1; });
  std::vector<std::thread> threads;
  std::atomic<int> failures = 0;
  for (const wchar_t* who : {L"one", L"two", L"three"}) {
    threads.emplace_back([&, who] { failures += !write(who); });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(WaitForEnd(process), 0);
  EXPECT_EQ(failures, 0);
  for (const wchar_t* who : {L"process", L"one", L"two", L"three"}) {
    for (int i = 0; i < 20; ++i) {
      EXPECT_EQ(key_.Subkey(who).ReadDword(std::to_wstring(i).c_str()), DWORD(i));
    }
  }
}

TEST_F(Registry, LetsAProgramRunOnce) {
  SingleInstance first(L"Merdan Semaphore");
  EXPECT_FALSE(first.AskToShow());
  ASSERT_TRUE(first.Begin());
  SingleInstance second(L"Merdan Semaphore");
  EXPECT_FALSE(second.Begin());
  EXPECT_TRUE(second.AskToShow());
  EXPECT_TRUE(first.TakeShowRequest());
  EXPECT_TRUE(SingleInstance(L"Oxbel Semaphore").Begin());

  std::thread restarted([&] { EXPECT_TRUE(second.Begin(true)); });
  first.End();
  restarted.join();
  EXPECT_FALSE(first.Begin());
  second.End();

  // A killed instance does not lock the next one out.
  const pid_t killed = StartCopy([] {
    SingleInstance instance(L"Merdan Semaphore");
    return instance.Begin() ? raise(SIGKILL) : 1;
  });
  EXPECT_EQ(WaitForEnd(killed), SIGKILL);
  EXPECT_TRUE(first.Begin());
}

}  // namespace
