// A plant of 1,000 generic devices on 200 lines, polled by the communication system, beside a bare
// loop a line that only keeps the pause before each request and waits for its reply. The devices
// are simulated in a process of their own.
#include <arpa/inet.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <thread>
#include <vector>

#include "driversupport/transactions/modbus_transaction.h"
#include "measure.h"
#include "platform/system/network/sockets.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/generic_plant.h"
#include "testing/processes.h"
#include "testing/simulated_line.h"
#include "testing/wait_for.h"

namespace {

constexpr int kLines = 200, kDevices = 5, kVariables = 40;
constexpr std::chrono::seconds kWarmUp(3), kMeasured(10);

// What both processes see.
struct Shared {
  std::atomic<int> ports[kLines];
  std::atomic<int> open_lines;
  std::atomic<int64_t> requests;
};

int SimulateDevices(Shared& shared) {
  std::vector<std::unique_ptr<SimulatedModbusUnit>> units;
  std::vector<std::unique_ptr<SimulatedLine>> lines;
  for (std::atomic<int>& port : shared.ports) {
    lines.push_back(std::make_unique<SimulatedLine>(kModbusTcp));
    for (int station = 1; station <= kDevices; ++station) {
      units.push_back(std::make_unique<SimulatedModbusUnit>(station));
      units.back()->Compute(SimulatedModbusUnit::kHoldingRegisters, 0, 1,
                            [&](int) { return static_cast<int>(++shared.requests & 0x7FFF); });
      lines.back()->Add(*units.back());
    }
    if (!lines.back()->OpenTcp()) return 1;
    port = lines.back()->Port();
    ++shared.open_lines;
  }
  return pause();
}

struct Use {
  double rate;   // requests a second
  double cores;  // of this process
};

Use Measure(const Shared& shared) {
  std::this_thread::sleep_for(kWarmUp);
  const auto start = std::chrono::steady_clock::now();
  const int64_t requests = shared.requests;
  const double used = ProcessorSeconds();
  std::this_thread::sleep_for(kMeasured);
  const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
  return {(shared.requests - requests) / took.count(), (ProcessorSeconds() - used) / took.count()};
}

Use PollBare(const Shared& shared) {
  const int pause = QDModBusTransaction().SendDelay();
  std::atomic<bool> stop = false;
  std::vector<std::thread> threads;
  for (const std::atomic<int>& port : shared.ports) {
    threads.emplace_back([&] {
      const SOCKET socket = OpenTcpSocket();
      if (!ConnectSocket(socket, {htonl(INADDR_LOOPBACK), static_cast<WORD>(port)}, 5000))
        std::abort();
      for (int turn = 0; !stop; ++turn) {
        std::this_thread::sleep_for(std::chrono::milliseconds(pause));
        const uint8_t station = 1 + turn % kDevices;
        const uint8_t request[] = {0, 1, 0, 0, 0, 6, station, 3, 0, 0, 0, kVariables};
        uint8_t reply[9 + 2 * kVariables];
        SendBytes(socket, request, sizeof(request));
        for (int got = 0; got < static_cast<int>(sizeof(reply));) {
          const int more = ReceiveBytes(socket, reply + got, sizeof(reply) - got);
          if (more <= 0) std::abort();
          got += more;
        }
      }
      closesocket(socket);
    });
  }
  const Use use = Measure(shared);
  stop = true;
  for (std::thread& thread : threads) thread.join();
  return use;
}

}  // namespace

int main() {
  Shared& shared = *new (mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE,
                              MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Shared{};
  const pid_t devices = StartCopy([&] { return SimulateDevices(shared); });
  if (!WaitFor([&] { return shared.open_lines == kLines; })) return 1;

  const Use bare = PollBare(shared);

  QDMeridaneSetup setup;
  XmlDocument document;
  document.Parse(GenericPlant({shared.ports, shared.ports + kLines}, kDevices, kVariables).c_str());
  QDCommSystem system;
  system.LoadCfg(*document.Root());
  document.Reset();
  system.Start();
  const Use ours = Measure(shared);
  const double megabytes = ResidentMegabytes();
  system.Reset();
  EndProcess(devices);

  printf("%d devices on %d lines, %d variables each\n", kLines * kDevices, kLines, kVariables);
  printf("bare loops:           %6.0f requests/s, %.2f cores\n", bare.rate, bare.cores);
  printf("communication system: %6.0f requests/s, %.2f cores (below 1), %.0f MB (below 100)\n",
         ours.rate, ours.cores, megabytes);
  printf("ratio:                %.2f (at least 0.9)\n", ours.rate / bare.rate);
}
