// 1,000 analysers on 100 lines: the memory and the processor time that polling them takes, of mixed
// models beside Arvels alone. Each plant, and its simulated instruments, is a process of its own.
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <memory>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/devices/arvel.h"
#include "driversupport/devices/corrin.h"
#include "driversupport/devices/eskel.h"
#include "driversupport/devices/falko.h"
#include "driversupport/devices/gorran.h"
#include "driversupport/devices/istrel.h"
#include "driversupport/devices/lomant.h"
#include "driversupport/devices/novrel.h"
#include "driversupport/devices/tariff_analyser.h"
#include "measure.h"
#include "support/meridane_setup.h"
#include "testing/processes.h"
#include "testing/simulated_line.h"

namespace {

constexpr int kLines = 100, kDevicesOnLine = 10;
constexpr auto kMeasured = std::chrono::seconds(20);

struct Model {
  QDDriver* (*make)();
  uint32_t number = 0;  // at register 10000
};
template <typename Device, int... variant>
QDDriver* Make() {
  return new Device(variant...);
}
constexpr Model kArvels[] = {{&Make<QDDriverDeviceArvel>}};
// All that Modbus/TCP can carry.
constexpr Model kMixed[] = {
    {&Make<QDDriverDeviceEskel, 0>, 297'000'000},
    {&Make<QDDriverDeviceEskel, 1>, 353'000'000},
    {&Make<QDDriverDeviceIstrel, 0>, 3'980'000'000},
    {&Make<QDDriverDeviceIstrel, 1>, 4'090'000'000},
    {&Make<QDDriverDeviceFalko>, 343'000'000},
    {&Make<QDDriverDeviceGorran>, 306'000'000},
    {&Make<QDDriverDeviceNovrel>, 386'000'000},
    {&Make<QDDriverDeviceDunmar>},
    {&Make<QDDriverDeviceBosk>},
    {&Make<QDDriverDeviceCorrin>},
    {&Make<QDDriverDeviceLomant>},
};

const Model& ModelAt(std::span<const Model> models, int line, int station) {
  return models[(line * kDevicesOnLine + station) % models.size()];
}

// Each model looks at its own registers, and finds all its options.
void Identify(SimulatedModbusUnit& unit, const Model& model) {
  constexpr std::pair<int, int> kRegisters[] = {{11100, '0' << 8 | '4'},
                                                {11101, '3' << 8 | '0'},
                                                {10072, 9},
                                                {1400, 'F' << 8 | '1'},
                                                {1250, 2},
                                                {0x3031, '4'},
                                                {0x3032, '7' << 8 | '4'}};
  for (const auto& [address, value] : kRegisters) {
    unit.Set(SimulatedModbusUnit::kInputRegisters, address, value);
  }
  unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, model.number);
  for (int option = 10000; option < 10096; ++option) {
    const bool istrel_lacks = model.number == 3'980'000'000 && option >= 10088 && option != 10089;
    unit.Set(SimulatedModbusUnit::kCoils, option, !istrel_lacks);
  }
}

// Serves all lines until it is killed; tells their ports through the pipe.
int Simulate(std::span<const Model> models, int ports) {
  std::vector<std::unique_ptr<SimulatedModbusUnit>> units;
  std::vector<std::unique_ptr<SimulatedLine>> lines;
  for (int i = 0; i < kLines; ++i) {
    SimulatedLine& line = *lines.emplace_back(std::make_unique<SimulatedLine>(kModbusTcp));
    for (int station = 1; station <= kDevicesOnLine; ++station) {
      auto& unit = *units.emplace_back(std::make_unique<SimulatedModbusUnit>(station));
      Identify(unit, ModelAt(models, i, station));
      line.Add(unit);
    }
    if (!line.OpenTcp()) std::abort();
    const int port = line.Port();
    if (write(ports, &port, sizeof port) != sizeof port) std::abort();
  }
  return pause();
}

XmlDocument Cfg(int port, int station) {
  XmlDocument cfg;
  cfg.Create(L"Device");
  XmlNode& root = *cfg.Root();
  root.SetValue(L"Address", L"127.0.0.1");
  root.SetValue(L"Socket", port);
  root.SetValue(L"StNum", station);
  root.SetValue(L"SavePeriod", 3600);
  root.SetValue(L"Name", (std::to_wstring(port) + L"-" + std::to_wstring(station)).c_str());
  root.SetValue(L"Id", (L"id" + std::to_wstring(port) + L"-" + std::to_wstring(station)).c_str());
  return cfg;
}

std::atomic<long> requests{0};

class CountingConnection : public QDDriverConnectionModbusTCP {
 public:
  void DoTransaction(QDDeviceTransaction& transaction, bool wait_reply) override {
    ++requests;
    QDDriverConnectionModbusTCP::DoTransaction(transaction, wait_reply);
  }
};

struct Figures {
  double megabytes;
  double microseconds;  // of processor time, a request
  int identified;
};

// What both plants' processes share.
struct Run {
  Figures arvels, mixed;
  std::atomic<int> ready;  // how many of them have identified their devices
};

int Poll(std::span<const Model> models, Figures& figures, std::atomic<int>& ready) {
  int ports[2];
  if (pipe(ports) != 0) return 1;
  const pid_t instruments = StartCopy([&] { return Simulate(models, ports[1]); });

  QDMeridaneSetup setup;
  const double before = ResidentMegabytes();
  std::vector<std::unique_ptr<QDDriver>> devices;
  std::vector<std::unique_ptr<CountingConnection>> connections;
  for (int i = 0; i < kLines; ++i) {
    int port = 0;
    if (read(ports[0], &port, sizeof port) != sizeof port) return 1;
    auto& connection = *connections.emplace_back(std::make_unique<CountingConnection>());
    connection.LoadCfg(*Cfg(port, 0).Root());
    for (int station = 1; station <= kDevicesOnLine; ++station) {
      QDDriver& device = *devices.emplace_back(ModelAt(models, i, station).make());
      device.LoadCfg(*Cfg(port, station).Root());
      connection.Add(&device);
    }
  }
  for (auto& connection : connections) connection->Start();

  // Identification is no part of it, and both plants are measured under the same load.
  const auto identified = [&] {
    return static_cast<int>(std::ranges::count(devices, 1, &QDDriver::Status));
  };
  for (int i = 0; i < 60 && identified() < std::ssize(devices); ++i) sleep(1);
  ++ready;
  for (int i = 0; i < 6000 && ready < 2; ++i) usleep(10'000);
  const double started = ProcessorSeconds();
  requests = 0;
  std::this_thread::sleep_for(kMeasured);
  figures.microseconds = (ProcessorSeconds() - started) * 1e6 / static_cast<double>(requests);
  figures.megabytes = ResidentMegabytes() - before;
  figures.identified = identified();

  for (auto& connection : connections) connection->Stop();
  for (auto& connection : connections) {
    while (!connection->Stopped()) std::this_thread::yield();
  }
  EndProcess(instruments);
  return 0;
}

}  // namespace

int main() {
  void* shared =
      mmap(nullptr, sizeof(Run), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) return 1;
  Run* const run = new (shared) Run{};
  const pid_t plants[] = {StartCopy([&] { return Poll(kArvels, run->arvels, run->ready); }),
                          StartCopy([&] { return Poll(kMixed, run->mixed, run->ready); })};
  for (pid_t plant : plants) {
    int status = 0;
    if (waitpid(plant, &status, 0) != plant || status != 0) return 1;
  }
  const Figures &arvels = run->arvels, &mixed = run->mixed;
  std::printf("1,000 analysers on 100 lines   Arvels    mixed    ratio (goal: at most 1.25)\n");
  std::printf("identified                   %8d %8d\n", arvels.identified, mixed.identified);
  std::printf("memory, MB                   %8.1f %8.1f %8.2f\n", arvels.megabytes, mixed.megabytes,
              mixed.megabytes / arvels.megabytes);
  std::printf("processor, us a request      %8.1f %8.1f %8.2f\n", arvels.microseconds,
              mixed.microseconds, mixed.microseconds / arvels.microseconds);
}
