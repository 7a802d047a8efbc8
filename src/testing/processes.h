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
// The same after a signal. Nothing is sent to a process that was never started.
int EndProcess(pid_t process, int signal = SIGKILL);

// Runs a command of the shell and gives back what it writes; `status` receives its exit code.
std::string RunCommand(const std::string& command, int* status = nullptr);
