// Writes the history that the sample installation would have after some days: the drivers poll the
// simulated devices of a file, whose clock runs through those days, and store what they read.
//
//   plant_history FILE DAYS        in the installation of MERIDANE_ROOT, while nothing else runs
//
// Ends with 1 when some of it could not be stored, as on a full disk.
#include <cstdio>
#include <ctime>
#include <fstream>
#include <iterator>
#include <thread>
#include <vector>

#include "app/configuration.h"
#include "app/program_setup.h"
#include "core/main_cfg.h"
#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/save_failures.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "system/trial_drivers.h"
#include "systemevents/system_events_server.h"
#include "testing/simulated_plant.h"
#include "tools/paths.h"

namespace {

constexpr int kDay = 86400;
constexpr int kStep = 300;  // three readings in each period of a quarter of an hour

// As the file names it: "1502", "COM3".
std::string PlaceOf(const XmlNode& cfg) {
  return cfg.Node(L"Socket") ? WideToUtf8(cfg.Value(L"Socket").View())
                             : "COM" + WideToUtf8(cfg.Value(L"Port").View());
}

// A line without wires: requests reach the simulated devices at once. As on Modbus/TCP, the drivers
// speak nothing but Modbus on it.
class DirectLine : public QDDriverConnectionGMBTCP {
 public:
  DirectLine(const SimulatedPlant& plant, const XmlNode& cfg)
      : plant_(plant), place_(PlaceOf(cfg)) {}
  ~DirectLine() override { StopAndWait(); }

  bool CanDoTransaction() const override { return true; }
  void DoTransaction(QDDeviceTransaction& transaction, bool) override {
    const BYTE* request = transaction.Request();
    const Bytes reply = plant_.Ask(place_, {request, request + transaction.RequestLength()});
    transaction.Receive(reply.data(), static_cast<int>(reply.size()));
    if (transaction.State() == QDDeviceTransaction::kBusy) {
      transaction.SetState(QDDeviceTransaction::kTimeout);
    }
  }
  void Pause(int) override {}
  bool Open() override { return true; }
  void Close() override {}
  bool CanSetOutput() const override { return false; }
  void SetOutput(int, int, int, int) override {}

 private:
  const SimulatedPlant& plant_;
  const std::string place_;
};

// Where the clock of the plant stands for the instrument of this thread.
thread_local int64_t plant_time = 0;

// Reads the instrument's values again and again, and lets it store what is due.
void Live(QDDriver& instrument, DirectLine& line, int64_t begin, int64_t end) {
  const auto pass = [&] {
    while (instrument.Work(line) == 1) {
    }
  };
  instrument.Start();
  for (plant_time = begin; plant_time <= end; plant_time += kStep) {
    pass();
    instrument.DoOneHzCall(
        QDDateTime::FromSeconds(static_cast<uint32_t>(plant_time - QDDateTime::kEpoch)));
  }
  // After a start it fetches what its memory card has, a day at every third pass.
  plant_time = end;
  instrument.Start();
  for (int64_t day = begin - kDay; day <= end + kDay; day += kDay / 3) pass();
}

}  // namespace

int main(int count, char** arguments) {
  std::ifstream file(count == 3 ? arguments[1] : "");
  if (!file) {
    std::fprintf(stderr, "usage: plant_history FILE DAYS\n");
    return 2;
  }
  SimulatedPlant plant([] { return static_cast<double>(plant_time); });
  std::string error;
  if (!plant.Load(std::string(std::istreambuf_iterator<char>(file), {}), error)) {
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

  const int64_t end = std::time(nullptr) / kStep * kStep;
  const int64_t begin = end - std::atoi(arguments[2]) * int64_t{kDay};
  std::vector<std::jthread> lives;  // the disk takes most of the time
  for (QDDriver* parent : devices.ParentDrivers()) {
    const QDDriverConnection* connection = LineBelow(parent);
    const XmlNode* cfg = configuration.DeviceNode(parent->Name());
    // A quality analyser has its own records, which the program fetches.
    if (!connection || !cfg || !plant.HasUnits(PlaceOf(*cfg))) continue;
    for (auto child = connection->ChildsBegin(); child != connection->ChildsEnd(); ++child) {
      lives.emplace_back([&plant, cfg, begin, end, &instrument = **child] {
        DirectLine line(plant, *cfg);
        Live(instrument, line, begin, end);
      });
    }
  }
  lives.clear();
  return HistoryCannotBeStored() ? 1 : 0;
}
