#include "platform/system/storage/files.h"

#include <sys/resource.h>

#include <cerrno>
#include <filesystem>
#include <fstream>

#include "platform/system/text/text.h"
#include "testing/processes.h"
#include "testing/temporary_root.h"

namespace {

class Files : public testing::Test {
 protected:
  std::string Drive() const { return root_.Path() + "/drive_c"; }
  void Write(const std::string& native, const std::string& text) {
    std::filesystem::create_directories(std::filesystem::path(native).parent_path());
    std::ofstream(native) << text;
  }
  static std::string Read(const wchar_t* path) {
    std::string bytes = "unreadable";
    ReadFileBytes(path, bytes);
    return bytes;
  }

  const TemporaryRoot root_;
};

TEST_F(Files, FindsEveryStoredPathOnTheMachine) {
  struct {
    const wchar_t* stored;
    std::string native;
  } cases[] = {
      {L"C:\\Data\\2010\\03\\Line 1.std", Drive() + "/Data/2010/03/Line 1.std"},
      {L"c:/Data/x", Drive() + "/Data/x"},
      {L"D:\\x", root_.Path() + "/drive_d/x"},
      {L"Z:\\usr\\lib", "/usr/lib"},
      {L"Z:\\", "/"},
      {L"\\\\host\\share\\a\\..\\..\\..\\b", root_.Path() + "/unc/host/share/b"},
      {L"..\\Cfg\\Merdan.xcfg", Drive() + "/plant/Cfg/Merdan.xcfg"},
      {L"../lng/", Drive() + "/plant/lng"},
      {L"..\\..\\..\\..\\..\\etc\\passwd", Drive() + "/etc/passwd"},
      {L"C:\\a\\.\\b\\..\\c", Drive() + "/a/c"},
      {L"\\x", Drive() + "/x"},
      {L"caf\x00E9 \xD83D\xDE00", Drive() + "/plant/bin/caf\xC3\xA9 \xF0\x9F\x98\x80"},
      {L"half \xD83D", ""},
      {L"", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(NativePath(c.stored), c.native) << WideToUtf8(c.stored);
}

TEST_F(Files, TakesARootThatIsNamedFromTheFolderOfItsStart) {
  setenv("MERIDANE_ROOT", "plants/one/", 1);
  EXPECT_EQ(RootFolder(), std::filesystem::current_path() / "plants/one");
}

TEST_F(Files, MeansAnExistingFileInEverySpelling) {
  Write(Drive() + "/plant/Cfg/Security.xcfg", "one");
  Write(Drive() + "/plant/Cfg/\xC3\x89t\xC3\xA9.xcfg", "two");
  EXPECT_EQ(Read(L"..\\CFG\\security.XCFG"), "one");
  EXPECT_EQ(Read(L"..\\cfg\\\x00E9T\x00C9.XCFG"), "two");

  ScopedFile written(_wopen(L"..\\cfg\\SECURITY.xcfg", O_WRONLY | O_CREAT | O_TRUNC));
  EXPECT_EQ(_write(written, "new", 3), 3);
  EXPECT_EQ(Read(L"..\\Cfg\\Security.xcfg"), "new");
  EXPECT_EQ(FindFiles(L"..\\Cfg\\s*").size(), 1u);

  // A spelling remembered from before does not outlive its file.
  EXPECT_EQ(_wremove(L"..\\CFG\\security.XCFG"), 0);
  EXPECT_EQ(_waccess(L"..\\CFG\\security.XCFG", 0), -1);
  EXPECT_EQ(errno, ENOENT);
}

TEST_F(Files, RefusesNamesThatLeaveTheirFolder) {
  for (const wchar_t* name :
       {L"..\\x", L"a/b", L"C:x", L"a*", L"a?", L"", L".", L"..", L".hidden", L"a\nb", L"a\x7F"}) {
    EXPECT_FALSE(SafeName(name)) << WideToUtf8(name);
  }
  EXPECT_TRUE(SafeName(L"Caf\x00E9 1.2 (north).png"));
}

TEST_F(Files, RenamesWithoutReplacing) {
  Write(Drive() + "/a.std", "a");
  Write(Drive() + "/b.std", "b");
  EXPECT_EQ(_wrename(L"C:\\none.std", L"C:\\c.std"), -1);
  EXPECT_EQ(errno, ENOENT);
  EXPECT_EQ(_wrename(L"C:\\a.std", L"C:\\B.STD"), -1);
  EXPECT_EQ(errno, EEXIST);
  EXPECT_EQ(Read(L"C:\\b.std"), "b");
  EXPECT_EQ(_wrename(L"C:\\a.std", L"C:\\A.std"), 0);
  ASSERT_EQ(FindFiles(L"C:\\a*").size(), 1u);
  EXPECT_EQ(FindFiles(L"C:\\a*")[0].name, L"A.std");
}

TEST_F(Files, ListsWhatMatchesInOrder) {
  for (const char* name : {"b.std", "A.std", "c.STD", "d.stdx", "Line1", "Line12 03-2010.std"}) {
    Write(Drive() + "/data/" + name, "");
  }
  std::filesystem::create_directories(Drive() + "/data/2010");
  const auto names = [](const wchar_t* pattern) {
    std::wstring all;
    for (const FoundFile& file : FindFiles(pattern)) {
      all += file.name + (file.is_folder ? L"/|" : L"|");
    }
    return all;
  };
  EXPECT_EQ(names(L"C:\\DATA\\?.std"), L"A.std|b.std|c.STD|");
  EXPECT_EQ(names(L"C:\\data\\line1*.*"), L"Line1|Line12 03-2010.std|");
  EXPECT_EQ(names(L"C:\\data\\*1*0*"), L"2010/|Line12 03-2010.std|");
  EXPECT_EQ(FindFiles(L"C:\\data\\*.*").size(), 7u);
  EXPECT_TRUE(FindFiles(L"C:\\nowhere\\*.*").empty());
}

TEST_F(Files, MakesFoldersWithAllAboveThem) {
  const std::wstring data = CommonDataFolder() + L"\\Halvorn\\Merdan\\Cfg\\";
  EXPECT_TRUE(SHPathPrepareForWriteW(data.c_str()));
  EXPECT_TRUE(SHPathPrepareForWriteW(data.c_str()));
  EXPECT_TRUE(std::filesystem::is_directory(Drive() + "/ProgramData/Halvorn/Merdan/Cfg"));
  Write(Drive() + "/file", "");
  EXPECT_FALSE(SHPathPrepareForWriteW(L"C:\\file\\below"));
  errno = 0;
  EXPECT_FALSE(SHPathPrepareForWriteW(L"C:\\file"));
  EXPECT_EQ(errno, ENOTDIR);
}

TEST_F(Files, MakesTemporaryFilesOfTheirOwn) {
  const std::wstring one = GetTempFileNameW(L"C:\\plant\\", L"Qiv");
  const std::wstring two = GetTempFileNameW(L"C:\\plant\\", L"Qiv");
  EXPECT_TRUE(one.starts_with(L"C:\\plant\\Qiv"));
  EXPECT_NE(one, two);
  EXPECT_EQ(Read(one.c_str()), "");
  EXPECT_EQ(GetTempFileNameW(L"C:\\nowhere\\", L"Qiv"), L"");
}

TEST_F(Files, KeepsTheOldFileWhenTheDiskIsFull) {
  EXPECT_TRUE(ReplaceFile(L"C:\\a.xcfg", "old"));
  // A limit on the size of files stands for the full disk, in a process of its own.
  const pid_t writer = StartCopy([] {
    signal(SIGXFSZ, SIG_IGN);
    const rlimit limit = {1000, 1000};
    setrlimit(RLIMIT_FSIZE, &limit);
    return ReplaceFile(L"C:\\a.xcfg", std::string(5000, 'n')) ? 1 : 0;
  });
  EXPECT_EQ(WaitForEnd(writer), 0);
  EXPECT_EQ(Read(L"C:\\a.xcfg"), "old");
  EXPECT_EQ(FindFiles(L"C:\\a*").size(), 1u);
}

TEST_F(Files, ReplacesWholeFilesWhileOthersReadAndWrite) {
  ASSERT_TRUE(ReplaceFile(L"C:\\a.xcfg", std::string(5000, 'a')));
  std::vector<std::thread> writers;
  std::atomic<int> busy = 4;
  std::atomic<int> failures = 0;
  for (char letter : {'a', 'b', 'c', 'd'}) {
    writers.emplace_back([&, letter] {
      for (int i = 0; i < 50; ++i) {
        failures += !ReplaceFile(L"C:\\A.xcfg", std::string(5000, letter));
      }
      --busy;
    });
  }
  while (busy > 0) {
    const std::string read = Read(L"C:\\a.xcfg");
    ASSERT_EQ(read, std::string(5000, read[0]));
  }
  for (std::thread& writer : writers) writer.join();
  EXPECT_EQ(failures, 0);
  EXPECT_EQ(FindFiles(L"C:\\a*").size(), 1u);
}

}  // namespace
