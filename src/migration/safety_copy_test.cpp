// A start is killed, or its disk fails, at each change that it makes to a file. The next one ends
// with what an undisturbed one does.
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>

#include "migration/migration_testing.h"
#include "testing/processes.h"

using namespace old_installations;

namespace {

enum Fault { kKill, kFailure };
enum Ending { kUndisturbed, kKilled, kRefused, kWentOn };

// Set in the copies of this process only.
Fault fault;
int changes_until_fault = -1;
bool has_struck = false;

template <typename... Arguments>
long Change(long call, Arguments... arguments) {
  const bool is_due = changes_until_fault >= 0 && changes_until_fault-- == 0;
  if (is_due && fault == kKill) _exit(kKilled);
  if (!is_due) return syscall(call, arguments...);
  has_struck = true;
  errno = ENOSPC;
  return -1;
}

}  // namespace

// The libraries of this test program call these in place of the C library's.
extern "C" {
ssize_t write(int file, const void* bytes, size_t count) {
  if (fault == kKill && changes_until_fault == 0) syscall(SYS_write, file, bytes, count / 2);
  return Change(SYS_write, file, bytes, count);
}
int rename(const char* from, const char* to) noexcept {
  return static_cast<int>(Change(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}
int unlink(const char* path) noexcept {
  return static_cast<int>(Change(SYS_unlinkat, AT_FDCWD, path, 0));
}
int mkdir(const char* path, mode_t mode) noexcept {
  if (access(path, F_OK) == 0) return errno = EEXIST, -1;
  return static_cast<int>(Change(SYS_mkdirat, AT_FDCWD, path, mode));
}
int ftruncate(int file, off_t length) noexcept {
  if (length == 0 && _filelength(file) == 0) return 0;
  return static_cast<int>(Change(SYS_ftruncate, file, length));
}
// What is written outlives a kill; waiting for the disk would only take time.
int fsync(int) { return 0; }
int fdatasync(int) { return 0; }
int syncfs(int) noexcept { return 0; }
}

namespace {

// All files of drive C: but the log and the journal, with numbers for ids.
std::string Contents(const Plant& plant) {
  std::multimap<std::string, std::string> files;  // by their names without ids
  for (const auto& entry :
       std::filesystem::recursive_directory_iterator(plant.root.Path() + "/drive_c")) {
    const std::string name = entry.path().string().substr(plant.root.Path().size());
    if (entry.is_directory() || name.ends_with("log.txt") || name.find("Elsewhere") != name.npos) {
      continue;
    }
    const std::wstring path = StoredPath(entry.path().string());
    std::string bytes = name.ends_with(".suc") ? RecordsOf(path) : plant.root.Read(path.c_str());
    if (const size_t at = bytes.find("<Password>$"); at != bytes.npos) {
      bytes.erase(at, bytes.find("</Password>") - at);  // never the same twice
    }
    files.emplace(IdNumbers()(name), name + "\n" + bytes + "\n");
  }
  std::string all;
  for (const auto& file : files) all += file.second;
  return IdNumbers()(all);
}

Ending StartWithFault(Plant& plant, Fault kind, int at_change) {
  const pid_t process = StartCopy([&] {
    fault = kind;
    changes_until_fault = at_change;
    if (!plant.Start()) return kRefused;
    return has_struck ? kWentOn : kUndisturbed;
  });
  int status = 0;
  EXPECT_EQ(waitpid(process, &status, 0), process);
  EXPECT_TRUE(WIFEXITED(status));
  return WIFEXITED(status) ? static_cast<Ending>(WEXITSTATUS(status)) : kUndisturbed;
}

void PutInstallation(bool has_braces) {
  if (!has_braces) return Put25Installation("1502", "8080");
  PutBraceInstallation("1502", "8080");
  Put(Cfg(L"Bill.xrpt"),
      "<design><page><background>" + BoxPictureText() + "</background></page></design>");
}

std::string UndisturbedContents(bool has_braces) {
  Plant plant;
  PutInstallation(has_braces);
  EXPECT_TRUE(plant.Start());
  return Contents(plant);
}

constexpr int kShares = 8;  // of the changes, so that each test is short on a loaded machine too
class Interrupted : public testing::TestWithParam<std::tuple<bool, Fault, int>> {};

TEST_P(Interrupted, MigrationEndsAsAnUndisturbedOne) {
  const auto [has_braces, kind, share] = GetParam();
  const std::string expected = UndisturbedContents(has_braces);
  int stopped = 0;
  for (int change = share;; change += kShares) {
    Plant plant;
    PutInstallation(has_braces);
    const Ending ending = StartWithFault(plant, kind, change);
    if (ending == kUndisturbed) break;
    // A start that goes on has left nothing to the next.
    if (ending != kWentOn) {
      ++stopped;
      ASSERT_TRUE(plant.Start()) << change;
    }
    ASSERT_EQ(Contents(plant), expected) << "change " << change << ", ending " << ending;
  }
  EXPECT_GT(stopped, 3);
}

INSTANTIATE_TEST_SUITE_P(, Interrupted,
                         testing::Combine(testing::Bool(), testing::Values(kKill, kFailure),
                                          testing::Range(0, kShares)));

// Each start is killed a few changes later than the one before it, mostly while it takes back.
TEST(SafetyCopy, OutlastsKillsWhileItIsRestored) {
  for (const bool has_braces : {false, true}) {
    const std::string expected = UndisturbedContents(has_braces);
    Plant plant;
    PutInstallation(has_braces);
    int change = 0;
    while (StartWithFault(plant, kKill, change) == kKilled) change += 5;
    EXPECT_GT(change, 50);
    EXPECT_EQ(Contents(plant), expected);
  }
}

}  // namespace
