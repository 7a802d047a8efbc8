#pragma once

#include <signal.h>
#include <sys/types.h>
#include <unistd.h>

#include <string>
#include <utility>
#include <vector>

// Other processes that a test or a measurement needs. Whoever starts one ends it.

// What a program finds when it starts; what is empty it has from us.
struct ProcessSetup {
  std::string folder = {};                            // the current one
  std::vector<std::string> environment = {};          // "NAME=value"
  std::string errors = {};                            // the file to which it adds its complaints
  std::vector<std::pair<int, int>> descriptors = {};  // ours, and the number that each has there
  bool leads_group = false;  // kill(-process, ...) then reaches its helpers too
};

// Starts a program, which is looked for as a shell does; -1 when it cannot be started.
pid_t StartProcess(const std::vector<std::string>& words, const ProcessSetup& setup = {});

// A copy of this process that does the work alone; what that answers is its exit code.
template <typename Work>
pid_t StartCopy(Work work) {
  const pid_t process = fork();
  if (process == 0) _exit(work());
  return process;
}

// What waitpid tells of its end; -1 when it still runs after ten seconds.
int WaitForEnd(pid_t process);
// What it tells after a signal. Nothing is sent to a process that was never started.
int EndProcess(pid_t process, int signal = SIGKILL);

// A copy of this process does work(n) for each n above `done`, and is killed in the middle: so many
// microseconds after it has done `count`. Gives the last n that it has told of, or -1 when it did
// not get as far as that.
template <typename Work>
int WorkUntilKilled(int done, int count, int microseconds, Work work) {
  int reports[2];
  if (pipe(reports) != 0) return -1;
  const pid_t worker = StartCopy([&] {
    for (int n = done + 1;; ++n) {
      work(n);
      if (write(reports[1], &n, sizeof(n)) < 0) return 1;
    }
  });
  close(reports[1]);
  const auto hear = [&] { return read(reports[0], &done, sizeof(done)) > 0; };
  while (count > 0 && hear()) --count;
  usleep(microseconds);
  EndProcess(worker);
  while (hear()) continue;
  close(reports[0]);
  return count == 0 ? done : -1;
}

// Runs a command of the shell and gives back what it writes; `status` receives its exit code.
std::string RunCommand(const std::string& command, int* status = nullptr);
