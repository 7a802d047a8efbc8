// 1,000 of the largest analysers on 100 lines: the memory and the processor time that polling them
// takes. The instruments are simulated by a process of their own.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/devices/arvel.h"
#include "measure.h"
#include "support/meridane_setup.h"
#include "testing/processes.h"
#include "testing/simulated_line.h"

namespace {

constexpr int kLines = 100, kDevicesOnLine = 10;
constexpr auto kMeasured = std::chrono::seconds(20);

// Serves all lines until it is killed; tells their ports through the pipe.
int Simulate(int ports) {
  std::vector<std::unique_ptr<SimulatedModbusUnit>> units;
  std::vector<std::unique_ptr<SimulatedLine>> lines;
  for (int i = 0; i < kLines; ++i) {
    SimulatedLine& line = *lines.emplace_back(std::make_unique<SimulatedLine>(kModbusTcp));
    for (int station = 1; station <= kDevicesOnLine; ++station) {
      auto& unit = *units.emplace_back(std::make_unique<SimulatedModbusUnit>(station));
      unit.Set(SimulatedModbusUnit::kInputRegisters, 11100, '0' << 8 | '4');
      unit.Set(SimulatedModbusUnit::kInputRegisters, 11101, '3' << 8 | '0');
      unit.Set(SimulatedModbusUnit::kInputRegisters, 10072, 9);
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

}  // namespace

int main() {
  int ports[2];
  if (pipe(ports) != 0) return 1;
  const pid_t instruments = StartCopy([&] { return Simulate(ports[1]); });

  QDMeridaneSetup setup;
  const double before = ResidentMegabytes();
  std::vector<std::unique_ptr<QDDriverConnectionModbusTCP>> connections;
  std::vector<std::unique_ptr<QDDriverDeviceArvel>> devices;
  for (int i = 0; i < kLines; ++i) {
    int port = 0;
    if (read(ports[0], &port, sizeof port) != sizeof port) return 1;
    auto& connection = *connections.emplace_back(std::make_unique<QDDriverConnectionModbusTCP>());
    connection.LoadCfg(*Cfg(port, 0).Root());
    for (int station = 1; station <= kDevicesOnLine; ++station) {
      auto& device = *devices.emplace_back(std::make_unique<QDDriverDeviceArvel>());
      device.LoadCfg(*Cfg(port, station).Root());
      connection.Add(&device);
    }
  }
  for (auto& connection : connections) connection->Start();

  std::this_thread::sleep_for(std::chrono::seconds(5));
  const double started = ProcessorSeconds();
  std::this_thread::sleep_for(kMeasured);
  const double cores =
      (ProcessorSeconds() - started) / std::chrono::duration<double>(kMeasured).count();
  const double memory = ResidentMegabytes() - before;
  int communicating = 0;
  for (auto& device : devices) communicating += device->Status() == 1;

  for (auto& connection : connections) connection->Stop();
  for (auto& connection : connections) {
    while (!connection->Stopped()) std::this_thread::yield();
  }
  connections.clear();
  EndProcess(instruments);
  std::printf("1,000 Arvels on 100 lines, %d identified\n", communicating);
  std::printf("memory     %6.1f MB\n", memory);
  std::printf("processor  %6.2f cores\n", cores);
}
