// How long a pass over a line takes beside what its devices need, and what polling 200 lines costs
// beside 200 threads that ask with libmodbus. The devices live in a process of their own.
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <memory>
#include <thread>
#include <vector>

#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/transactions/modbus_transaction.h"
#include "measure.h"
#include "testing/idle_driver.h"
#include "testing/processes.h"
#include "testing/simulated_line.h"
// Last, as it makes TRUE and FALSE macros.
#include <modbus/modbus.h>

namespace {

constexpr int kSendDelay = 40;  // milliseconds
constexpr int kDeviceDelay = 10;
constexpr int kReads = 10;  // a pass
constexpr int kRegisters = 40;
constexpr int kLines = 200;
constexpr auto kMeasured = std::chrono::seconds(5);

// An instrument whose pass is kReads exchanges.
class Meter : public IdleDriver {
 public:
  Meter() : IdleDriver(1) {
    SetVariable(0, std::make_unique<CVariable>(L"STATUS", nullptr, kSampleLast, 0, 0, 0, kNotStored,
                                               uint16_t{0}, 0u));
  }
  int Work(QDDriverConnection& connection) override {
    ask_.ReadRegisters(1, 0, kRegisters, 4);
    connection.DoTransaction(ask_, true);
    if (ask_.State() == QDDeviceTransaction::kComplete) ++exchanges;
    if (++step_ < kReads) return 1;
    step_ = 0;
    SetStatus(kStatusCommunicating);
    return 2;
  }

  std::atomic<int> exchanges{0};

 private:
  QDModBusTransaction ask_;
  int step_ = 0;
};

struct Line {
  explicit Line(int port) {
    XmlDocument configuration;
    configuration.Create(L"Line");
    configuration.Root()->SetValue(L"Address", L"127.0.0.1");
    configuration.Root()->SetValue(L"Socket", port);
    connection.LoadCfg(*configuration.Root());
    connection.Add(&meter);
  }
  Meter meter;
  QDDriverConnectionModbusTCP connection;
};

struct Result {
  double pass;       // milliseconds
  double processor;  // microseconds an exchange
};

// Measures for a while what `exchanges` counts on so many lines.
template <typename Exchanges>
Result Measure(int lines, Exchanges exchanges) {
  std::this_thread::sleep_for(std::chrono::seconds(1));  // all are connected
  const int before = exchanges();
  const double used = ProcessorSeconds();
  std::this_thread::sleep_for(kMeasured);
  const int count = exchanges() - before;
  const double seconds = std::chrono::duration<double>(kMeasured).count();
  return {seconds * 1000 * lines * kReads / count, (ProcessorSeconds() - used) * 1e6 / count};
}

Result Ours(int port, int count) {
  std::vector<std::unique_ptr<Line>> lines;
  for (int i = 0; i < count; ++i) lines.push_back(std::make_unique<Line>(port));
  for (const auto& line : lines) line->connection.Start();
  const Result result = Measure(count, [&] {
    int sum = 0;
    for (const auto& line : lines) sum += line->meter.exchanges;
    return sum;
  });
  for (const auto& line : lines) line->connection.Stop();
  return result;
}

Result Libmodbus(int port, int count) {
  std::atomic<int> exchanges{0};
  std::atomic<bool> stop{false};
  std::vector<std::thread> threads;
  for (int i = 0; i < count; ++i) {
    threads.emplace_back([&] {
      modbus_t* context = modbus_new_tcp("127.0.0.1", port);
      modbus_set_slave(context, 1);
      modbus_connect(context);
      uint16_t values[kRegisters];
      while (!stop) {
        std::this_thread::sleep_for(std::chrono::milliseconds(kSendDelay));
        if (modbus_read_input_registers(context, 0, kRegisters, values) > 0) ++exchanges;
      }
      modbus_close(context);
      modbus_free(context);
    });
  }
  const Result result = Measure(count, [&] { return exchanges.load(); });
  stop = true;
  for (std::thread& thread : threads) thread.join();
  return result;
}

// Serves the devices until the end of the benchmark.
pid_t StartDevices(int& port) {
  int ends[2];
  if (pipe(ends) != 0) return -1;
  const pid_t process = StartCopy([&] {
    SimulatedModbusUnit unit(1);
    unit.SetDelay(kDeviceDelay);
    SimulatedLine line(kModbusTcp);
    line.Add(unit);
    line.OpenTcp();
    port = line.Port();
    return write(ends[1], &port, sizeof port) == sizeof port ? pause() : 1;
  });
  if (read(ends[0], &port, sizeof port) != sizeof port) return -1;
  return process;
}

}  // namespace

int main() {
  int port = 0;
  const pid_t devices = StartDevices(port);
  if (devices < 0) return 1;
  const double needed = kReads * (kSendDelay + kDeviceDelay);
  const Result one = Ours(port, 1);
  const Result many = Ours(port, kLines);
  const Result peer = Libmodbus(port, kLines);
  EndProcess(devices);

  std::printf("a pass of %d reads: %.1f ms, the devices need %.0f ms: ratio %.3f (at most 1.1)\n",
              kReads, one.pass, needed, one.pass / needed);
  std::printf("a pass with %d lines: %.1f ms: ratio %.3f (at most 1.2)\n", kLines, many.pass,
              many.pass / one.pass);
  std::printf(
      "processor time an exchange with %d lines: %.1f us, libmodbus %.1f us: ratio %.2f "
      "(at most 1.5)\n",
      kLines, many.processor, peer.processor, many.processor / peer.processor);
}
