// Writes the history that the sample installation would have after some days: the drivers poll the
// simulated devices of a file, whose clock runs through those days, and store what they read.
//
//   plant_history FILE DAYS        in the installation of MERIDANE_ROOT, while nothing else runs
#include <atomic>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <iterator>

#include "app/configuration.h"
#include "app/program_setup.h"
#include "core/main_cfg.h"
#include "driversupport/connections/driver_connection.h"
#include "platform/system/files.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "testing/simulated_plant.h"
#include "tools/paths.h"

namespace {

constexpr int kDay = 86400;
constexpr int kStep = 300;  // three readings in each period of a quarter of an hour

// Polls each device of the line once, and lets it store what is due.
void Pass(QDDriverConnection& line, const QDDateTime& now) {
  for (auto device = line.ChildsBegin(); device != line.ChildsEnd(); ++device) {
    while ((*device)->Work(line) == 1) {
    }
    (*device)->DoOneHzCall(now);
  }
}

}  // namespace

int main(int count, char** arguments) {
  std::ifstream file(count == 3 ? arguments[1] : "");
  if (!file) {
    std::fprintf(stderr, "usage: plant_history FILE DAYS\n");
    return 2;
  }
  const int64_t end = std::time(nullptr) / kStep * kStep;
  int64_t time = end - std::atoi(arguments[2]) * int64_t{kDay};
  std::atomic<double> clock = static_cast<double>(time);
  SimulatedPlant plant([&] { return clock.load(); });
  std::string error;
  if (!plant.Start(std::string(std::istreambuf_iterator<char>(file), {}), error)) {
    std::fprintf(stderr, "%s: %s\n", arguments[1], error.c_str());
    return 1;
  }

  QDMeridaneSetup setup;
  QDMainCfg configuration;
  QDSystemEventsServer diary;
  QDCommSystem devices;
  QDWString folder;
  SetCurrentFolder(GetAppPath(folder));
  InitProgramSetup();
  if (!LoadConfiguration()) return 1;

  std::vector<QDDriverConnection*> lines;
  for (QDDriver* parent : devices.ParentDrivers()) {
    auto* line = dynamic_cast<QDDriverConnection*>(parent);
    if (!line || !line->Open()) continue;
    for (auto device = line->ChildsBegin(); device != line->ChildsEnd(); ++device) {
      (*device)->Start();
    }
    lines.push_back(line);
  }
  for (; time <= end; time += kStep) {
    clock = static_cast<double>(time);
    const auto now = QDDateTime::FromSeconds(static_cast<uint32_t>(time - QDDateTime::kEpoch));
    for (QDDriverConnection* line : lines) Pass(*line, now);
  }
  for (QDDriverConnection* line : lines) line->Close();
}
