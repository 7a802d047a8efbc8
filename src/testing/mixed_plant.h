#pragma once

#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "testing/simulated_line.h"

// A plant of any size, with its configuration: Modbus/TCP lines of instruments whose
// models take turns. Every instrument has a voltage VI1, a calculated variable that follows it, and
// ten alarms: the first is raised while the voltage is gone, the others never are.
class MixedPlant {
 public:
  static constexpr int kDevicesOnLine = 10, kAlarmsOfDevice = 10;
  static constexpr int kScreens = 16, kFormulasOnScreen = 50;

  struct Model {
    const char* type;
    uint32_t number;  // by which its instruments make themselves known; 0 for none
  };
  static constexpr Model kArvels[] = {{"Arvel", 0}};
  static constexpr Model kAnalysers[] = {{"Eskel", 297'000'000},
                                         {"Vestrin", 353'000'000},
                                         {"Istrel", 3'980'000'000},
                                         {"Morquel", 4'090'000'000},
                                         {"Falko", 343'000'000},
                                         {"Gorran", 306'000'000},
                                         {"Novrel", 386'000'000},
                                         {"Dunmar", 0},
                                         {"Bosk", 0},
                                         {"Corrin", 0},
                                         {"Lomant", 0}};
  // Those, and a device that its user has described.
  static std::span<const Model> AllModels();

  // Opens the lines, at free ports.
  explicit MixedPlant(int lines, std::span<const Model> models = AllModels(),
                      int devices_on_line = kDevicesOnLine);

  // Lines and devices count from 0, the devices through all lines.
  int Lines() const { return static_cast<int>(lines_.size()); }
  int Devices() const { return static_cast<int>(units_.size()); }
  int LineOf(int device) const { return device / devices_on_line_; }
  int Port(int line) const { return lines_[line]->Port(); }
  // Whether its user has described it, and so its history.
  bool IsDescribed(int device) const;
  static std::string DeviceName(int device);
  static std::string AlarmName(int device, int alarm = 0);
  static std::string ScreenName(int screen);

  // These write the files of a configuration folder: that of the lines and devices; those of the
  // calculated variables and the screens; that of the alarms, which need these variables.
  void WriteDevices(const std::filesystem::path& folder, int save_period, int http_port) const;
  void WriteFormulas(const std::filesystem::path& folder) const;
  void WriteAlarms(const std::filesystem::path& folder) const;

  // Any thread.
  void SetVoltage(int device, bool present);
  // Of all lines together, since they were made.
  int64_t Requests() const;
  int Connections() const;

  // Takes a line away from its clients, and opens it again.
  void Cut(int line) { lines_[line]->Close(); }
  bool Mend(int line) { return lines_[line]->OpenTcp(Port(line)); }

 private:
  const Model& ModelOf(int device) const { return models_[device % models_.size()]; }

  const std::span<const Model> models_;
  const int devices_on_line_;
  std::vector<std::unique_ptr<SimulatedModbusUnit>> units_;
  std::vector<std::unique_ptr<SimulatedLine>> lines_;
};
