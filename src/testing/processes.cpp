#include "testing/processes.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>

#include <cstdio>

#include "testing/wait_for.h"

namespace {

// As the system takes lists of texts: ended by a null. The texts stay where they are.
std::vector<char*> Pointers(const std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (const std::string& text : texts) pointers.push_back(const_cast<char*>(text.c_str()));
  pointers.push_back(nullptr);
  return pointers;
}

}  // namespace

pid_t StartProcess(const std::vector<std::string>& words, const ProcessSetup& setup) {
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  for (const auto& [ours, its] : setup.descriptors) {
    posix_spawn_file_actions_adddup2(&files, ours, its);
  }
  if (!setup.errors.empty()) {
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, setup.errors.c_str(),
                                     O_WRONLY | O_CREAT | O_APPEND, 0600);
  }
  if (!setup.folder.empty()) {
    posix_spawn_file_actions_addchdir_np(&files, setup.folder.c_str());
  }
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  if (setup.leads_group) posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);

  pid_t process = -1;
  const int error =
      posix_spawnp(&process, words[0].c_str(), &files, &attributes, Pointers(words).data(),
                   setup.environment.empty() ? environ : Pointers(setup.environment).data());
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
  return error == 0 ? process : -1;
}

int WaitForEnd(pid_t process) {
  int status = 0;
  return WaitFor([&] { return waitpid(process, &status, WNOHANG) != 0; }) ? status : -1;
}

int EndProcess(pid_t process, int signal) {
  if (process <= 0) return -1;
  // Once it has ended, its number may be another's.
  int status = -1;
  if (waitpid(process, &status, WNOHANG) != 0) return status;
  kill(process, signal);
  return WaitForEnd(process);
}

std::string RunCommand(const std::string& command, int* status) {
  std::string output;
  FILE* const pipe = popen(command.c_str(), "r");
  char piece[4096];
  for (size_t got; (got = fread(piece, 1, sizeof piece, pipe)) > 0;) output.append(piece, got);
  const int result = pclose(pipe);
  if (status != nullptr) *status = WEXITSTATUS(result);
  return output;
}
