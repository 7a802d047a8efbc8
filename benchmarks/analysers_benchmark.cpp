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
#include "measure.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/mixed_plant.h"
#include "testing/processes.h"

namespace {

using Models = std::span<const MixedPlant::Model>;

constexpr int kLines = 100, kDevicesOnLine = MixedPlant::kDevicesOnLine;
constexpr auto kMeasured = std::chrono::seconds(20);

// Serves all lines until it is killed; tells their ports through the pipe.
int Simulate(Models models, int ports) {
  const MixedPlant plant(kLines, models);
  for (int line = 0; line < kLines; ++line) {
    const int port = plant.Port(line);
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

int Poll(Models models, Figures& figures, std::atomic<int>& ready) {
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
      const std::wstring type = Utf8ToWide(models[devices.size() % models.size()].type);
      QDDriver& device = *devices.emplace_back(QDCommSystem::NewChildDriver(type.c_str()));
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
  const pid_t plants[] = {
      StartCopy([&] { return Poll(MixedPlant::kArvels, run->arvels, run->ready); }),
      StartCopy([&] { return Poll(MixedPlant::kAnalysers, run->mixed, run->ready); })};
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
