#pragma once

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>
#include <thread>

#include "testing/free_port.h"
#include "testing/simulated_plant.h"

// The program itself, as it was built, in an installation of its own that is gone at the end. The
// installation begins as a copy of samples/smallest, with free ports in place of its own.
class InstalledProgram {
 public:
  static constexpr char kConfiguration[] =
      "root/drive_c/ProgramData/Halvorn/Meridane/Cfg/default.xcfg";

  // `tree` holds bin/ as the build makes it.
  InstalledProgram(const std::filesystem::path& sample, const std::filesystem::path& tree)
      : http_port(FreePort()) {
    std::string folder = std::filesystem::temp_directory_path() / "merdan_XXXXXX";
    folder_ = mkdtemp(folder.data());
    using std::filesystem::copy_options;
    std::filesystem::copy(sample, folder_,
                          copy_options::recursive | copy_options::overwrite_existing);
    // The program finds its files beside its own; the libraries need no copy.
    std::filesystem::copy(tree / "bin/merdan", folder_ / "bin/merdan");
    for (const auto& file : std::filesystem::directory_iterator(tree / "bin")) {
      if (file.path().extension() == ".so") {
        std::filesystem::create_symlink(file.path(), folder_ / "bin" / file.path().filename());
      }
    }
    const std::string link = std::to_string(FreePort());
    Replace("plant.txt", "1502", link);
    Replace(kConfiguration, "1502", link);
    Replace(kConfiguration, "8080", std::to_string(http_port));
  }
  InstalledProgram(const InstalledProgram&) = delete;
  InstalledProgram& operator=(const InstalledProgram&) = delete;
  ~InstalledProgram() {
    if (process_ > 0) End(SIGKILL);
    std::filesystem::remove_all(folder_);
  }

  std::filesystem::path Path(std::string_view file) const { return folder_ / file; }
  std::string Read(std::string_view file) const {
    std::ifstream stream(Path(file), std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
  }
  void Write(std::string_view file, std::string_view bytes) const {
    std::ofstream(Path(file), std::ios::binary) << bytes;
  }
  void Replace(std::string_view file, std::string_view old_text, std::string_view new_text) const {
    std::string text = Read(file);
    for (size_t at = 0; (at = text.find(old_text, at)) != std::string::npos;) {
      text.replace(at, old_text.size(), new_text);
      at += new_text.size();
    }
    Write(file, text);
  }

  // Opens the simulated devices of plant.txt.
  bool StartPlant() {
    std::string error;
    return plant_.Start(Read("plant.txt"), error);
  }

  // Starts the program without a display; what it says goes to the file "output". With "RELOAD" it
  // shows no splash.
  pid_t Start(const char* argument = nullptr) {
    std::string program = Path("bin/merdan");
    const std::string output = Path("output");
    const std::string root = "MERIDANE_ROOT=" + Path("root").string();
    const char* const environment[] = {root.c_str(), "QT_QPA_PLATFORM=offscreen",
                                       "XDG_RUNTIME_DIR=/tmp", nullptr};
    const char* const arguments[] = {program.c_str(), argument, nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, output.c_str(),
                                     O_WRONLY | O_CREAT | O_APPEND, 0600);
    if (posix_spawn(&process_, program.c_str(), &files, nullptr,
                    const_cast<char* const*>(arguments),
                    const_cast<char* const*>(environment)) != 0) {
      process_ = -1;
    }
    posix_spawn_file_actions_destroy(&files);
    return process_;
  }

  // What waitpid tells of a process that Start gave, by default the last; -1 when it still runs
  // after ten seconds.
  int WaitForEnd(pid_t process = 0) {
    if (process == 0) process = process_;
    int status = 0;
    for (int i = 0; i < 1000; ++i) {
      if (waitpid(process, &status, WNOHANG) == process) {
        if (process == process_) process_ = -1;
        return status;
      }
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return -1;
  }
  int End(int signal) {
    kill(process_, signal);
    return WaitForEnd();
  }

  // What curl prints for a path of the program's server; empty while it does not answer.
  std::string Ask(const std::string& path, const std::string& options = "-gi --raw") const {
    const std::string command =
        "curl -s " + options + " 'http://127.0.0.1:" + std::to_string(http_port) + path + "'";
    FILE* answer = popen(command.c_str(), "r");
    std::string text;
    char piece[4096];
    for (size_t size; (size = fread(piece, 1, sizeof piece, answer)) > 0;) text.append(piece, size);
    pclose(answer);
    return text;
  }

  const int http_port;

 private:
  std::filesystem::path folder_;
  SimulatedPlant plant_;
  pid_t process_ = -1;
};
