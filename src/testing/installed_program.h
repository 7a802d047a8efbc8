#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "testing/free_port.h"
#include "testing/processes.h"
#include "testing/simulated_plant.h"
#include "testing/temporary_folder.h"

// The program itself, as it was built, in an installation of its own that is gone at the end. The
// installation begins as a copy of samples/smallest, with free ports in place of its own.
class InstalledProgram {
 public:
  static constexpr char kConfiguration[] =
      "root/drive_c/ProgramData/Halvorn/Meridane/Cfg/default.xcfg";

  // `tree` holds bin/ as the build makes it.
  InstalledProgram(const std::filesystem::path& sample, const std::filesystem::path& tree)
      : http_port(FreePort()) {
    const std::filesystem::path folder(folder_.Path());
    using std::filesystem::copy_options;
    std::filesystem::copy(sample, folder,
                          copy_options::recursive | copy_options::overwrite_existing);
    // The program finds its files beside its own; the libraries need no copy.
    std::filesystem::copy(tree / "bin/merdan", folder / "bin/merdan");
    for (const auto& file : std::filesystem::directory_iterator(tree / "bin")) {
      if (file.path().extension() == ".so") {
        std::filesystem::create_symlink(file.path(), folder / "bin" / file.path().filename());
      }
    }
    const std::string link = std::to_string(FreePort());
    Replace("plant.txt", "1502", link);
    Replace(kConfiguration, "1502", link);
    Replace(kConfiguration, ">8080<", ">" + std::to_string(http_port) + "<");
  }
  InstalledProgram(const InstalledProgram&) = delete;
  InstalledProgram& operator=(const InstalledProgram&) = delete;
  ~InstalledProgram() { End(SIGKILL); }

  std::filesystem::path Path(std::string_view file) const {
    return std::filesystem::path(folder_.Path()) / file;
  }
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

  // Starts the program; what it says goes to the file "output". With "RELOAD" it shows no splash.
  pid_t Start(const char* argument = nullptr) {
    std::vector<std::string> words = {Path("bin/merdan")};
    if (argument != nullptr) words.push_back(argument);
    ProcessSetup setup{.environment = environment, .errors = Path("output")};
    setup.environment.push_back("MERIDANE_ROOT=" + Path("root").string());
    setup.environment.push_back("XDG_RUNTIME_DIR=/tmp");
    process_ = StartProcess(words, setup);
    return process_;
  }
  // Ends the process that was started last, as EndProcess does.
  int End(int signal) { return EndProcess(process_, signal); }

  // What curl prints for a path of the program's server; empty while it does not answer.
  std::string Ask(const std::string& path, const std::string& options = "-gi --raw") const {
    return RunCommand("curl -s " + options + " 'http://127.0.0.1:" + std::to_string(http_port) +
                      path + "'");
  }

  const int http_port;
  // What the program finds beside the place of its installation; as it is, it needs no display.
  std::vector<std::string> environment = {"QT_QPA_PLATFORM=offscreen"};

 private:
  const TemporaryFolder folder_;
  SimulatedPlant plant_;
  pid_t process_ = -1;
};
