#include "tools/log_file.h"

#include <sys/syscall.h>

#include <atomic>
#include <mutex>

#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

std::mutex mutex;
std::string flushed;  // what a power cut would leave of the log; guarded by the mutex

}  // namespace

// In place of the system's: notes what is on the disk from now on.
extern "C" int fdatasync(int file) {
  const std::string link = "/proc/self/fd/" + std::to_string(file);
  char path[PATH_MAX] = "";
  if (readlink(link.c_str(), path, sizeof(path) - 1) > 0 &&
      std::string_view(path).ends_with("log.txt")) {
    std::ifstream log(link);
    const std::lock_guard lock(mutex);
    flushed.assign(std::istreambuf_iterator<char>(log), {});
  }
  return static_cast<int>(syscall(SYS_fdatasync, file));
}

TEST(LogFile, BringsEachLineToTheDiskWithoutAWait) {
  const TemporaryRoot root;
  for (const std::string line : {"the power fails", "and fails again"}) {
    LogLine("%s\n", line.c_str());
    EXPECT_TRUE(WaitFor([&] {
      const std::lock_guard lock(mutex);
      return flushed.find(line) != std::string::npos;
    })) << line;
  }
}
