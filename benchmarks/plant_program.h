#pragma once

#include <filesystem>

#include "measure.h"
#include "testing/installed_program.h"
#include "testing/mixed_plant.h"
#include "testing/plant_viewers.h"
#include "testing/wait_for.h"

// The program itself, with all its texts, pictures and types, on a simulated plant of 1,000
// devices.
class PlantProgram : public InstalledProgram {
 public:
  static constexpr int kLines = 100;

  // What the process holds now, and the processor time that it has had.
  struct Use {
    double seconds;
    double megabytes;
    int threads;
    int descriptors;
  };

  // The configuration has the devices only.
  explicit PlantProgram(int save_period,
                        std::span<const MixedPlant::Model> models = MixedPlant::AllModels())
      : InstalledProgram(std::filesystem::path(MERIDANE_SOURCES) / "samples/smallest",
                         MERIDANE_TREE),
        plant(kLines, models) {
    for (const char* file : {"lng/Merdan.en.stc", "bin/program.xcfg"}) {
      std::filesystem::copy(std::filesystem::path(MERIDANE_TREE) / file, Path(file),
                            std::filesystem::copy_options::overwrite_existing);
    }
    std::filesystem::create_symlink(std::filesystem::path(MERIDANE_TREE) / "pictures",
                                    Path("pictures"));
    plant.WriteDevices(CfgFolder(), save_period, http_port);
  }
  ~PlantProgram() { End(SIGKILL); }

  std::filesystem::path CfgFolder() const { return Path(kConfiguration).parent_path(); }
  std::filesystem::path DataFolder() const { return CfgFolder().parent_path() / "Data"; }

  std::string Get(const std::string& service) const {
    QDHttpClient client;
    return Fetch(client, http_port, "/services/" + service);
  }
  bool Answers() const { return !Get("user/values.xml?var=Line0.STATUS").empty(); }
  // Whether it comes to answer.
  bool Launch() {
    process_ = Start("RELOAD");
    return WaitFor([this] { return Answers(); });
  }

  Use Used() const {
    const std::filesystem::path folder = "/proc/" + std::to_string(process_);
    const auto entries = [&](const char* name) {
      const std::filesystem::directory_iterator list(folder / name);
      return static_cast<int>(std::distance(begin(list), end(list)));
    };
    clockid_t clock{};
    timespec time{};
    if (clock_getcpuclockid(process_, &clock) == 0) clock_gettime(clock, &time);
    return {time.tv_sec + time.tv_nsec / 1e9, ResidentMegabytes(process_), entries("task"),
            entries("fd")};
  }

  MixedPlant plant;

 private:
  pid_t process_ = -1;
};
