// The communication system with simulated devices on real sockets.
#include <malloc.h>

#include "driversupport/driver_variable.h"
#include "driversupport/logged/logger_data.h"
#include "platform/system/threads.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "system/comm_system.h"
#include "testing/generic_plant.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

std::atomic<time_t> slept = 0;  // how long the computer has slept, in seconds

}  // namespace

// The calendar of the whole program.
extern "C" time_t time(time_t* result) noexcept {
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  const time_t seconds = now.tv_sec + slept;
  if (result) *result = seconds;
  return seconds;
}

namespace {

constexpr int kLines = 3, kDevices = 4, kVariables = 20;

class Plant : public testing::Test {
 protected:
  Plant() {
    std::vector<int> ports;
    for (int station = 1; station <= kDevices; ++station) {
      units_.push_back(std::make_unique<SimulatedModbusUnit>(station));
      units_.back()->Set(SimulatedModbusUnit::kHoldingRegisters, 7, 100 + station);
    }
    for (auto& line : lines_) {
      line = std::make_unique<SimulatedLine>(kModbusTcp);
      for (const auto& unit : units_) line->Add(*unit);
      EXPECT_TRUE(line->OpenTcp());
      ports.push_back(line->Port());
    }
    EXPECT_TRUE(configuration_.Parse(GenericPlant(ports, kDevices, kVariables).c_str()));
  }

  // What a device says now; -1 for nothing.
  static double Read(const std::wstring& name) {
    QDDriverVariable variable(name.c_str());
    QDValue value;
    return variable.Lock() && variable.ReadValue(value) ? value.Numeric() : -1;
  }
  static bool AllAnswer() {
    for (int line = 0; line < kLines; ++line) {
      for (int station = 1; station <= kDevices; ++station) {
        if (Read(Device(line, station) + L".V7") != 100 + station) return false;
      }
    }
    return true;
  }
  static std::wstring Device(int line, int station) {
    return L"Meter " + std::to_wstring(line) + L'-' + std::to_wstring(station);
  }
  // The last value that was stored within three hours; -1 for none.
  static double Stored(const std::wstring& name) {
    QDLoggerInfo info;
    info.AddVariable(name.c_str());
    QDLoggerData data;
    data.Setup(info);
    const QDDateTime now = QDDateTime::UTC();
    data.SelectData(now - QDDateTimeSpan(0, 3, 0, 0, 0, 0), now);
    const auto& records = data.RecordGroup({});
    return records.Begin() == records.End() ? -1 : (--records.End())->Value(0);
  }

  const TemporaryRoot root_;
  const QDMeridaneSetup setup_;
  std::vector<std::unique_ptr<SimulatedModbusUnit>> units_;
  std::unique_ptr<SimulatedLine> lines_[kLines];
  XmlDocument configuration_;
};

int Entries(const char* folder) {
  const std::filesystem::directory_iterator entries(folder);
  return static_cast<int>(std::distance(begin(entries), end(entries)));
}

TEST_F(Plant, LeavesNothingBehindHoweverOftenItRuns) {
  QDCommSystem system;
  const int threads = Entries("/proc/self/task"), descriptors = Entries("/proc/self/fd");
  size_t bytes = 0;
  for (int i = 0; i < 10; ++i) {
    ASSERT_TRUE(system.LoadCfg(*configuration_.Root()));
    ASSERT_EQ(system.Drivers().size(), size_t{kLines * (1 + kDevices)});
    system.Start();
    ASSERT_TRUE(WaitFor(&AllAnswer)) << i;
    system.Reset();
    EXPECT_EQ(QDDriver::LockDriver(L"Meter 0-1"), nullptr);
    // The simulated side notices a moment later.
    EXPECT_TRUE(WaitFor([&] { return Entries("/proc/self/task") == threads; })) << i;
    // Fewer, where the log of an earlier test was still open.
    EXPECT_TRUE(WaitFor([&] { return Entries("/proc/self/fd") <= descriptors; })) << i;
    if (i == 1) bytes = mallinfo2().uordblks;
  }
  // A single device kept at each turn would be more.
  EXPECT_LT(mallinfo2().uordblks, bytes + 10000);
}

// Web workers read, force and walk while the window thread loads anew.
TEST_F(Plant, IsReadWhileItComesAndGoes) {
  QDCommSystem system;
  std::atomic<bool> done = false;
  std::atomic<int> read = 0;
  std::vector<std::thread> workers;
  for (int i = 0; i < 8; ++i) {
    workers.emplace_back([&] {
      while (!done) {
        read += Read(L"Meter 1-2.V7") == 102;
        for (QDDriver* driver : system.Drivers()) read += driver->Status() == 1;
        QDDriverVariable output(L"Meter 2-1.V3");
        QDValue five;
        five.SetNumeric(5);
        if (output.Lock()) output.SetValue(five);
        Sleep(1);
      }
    });
  }
  for (int i = 0; i < 5; ++i) {
    system.LoadCfg(*configuration_.Root());
    system.Start();
    const int before = read;
    EXPECT_TRUE(WaitFor([&] { return read > before; }));
    system.Reset();
  }
  done = true;
  for (std::thread& worker : workers) worker.join();
}

TEST_F(Plant, StoresWhatItReadsAfterASleepOfTheComputer) {
  constexpr int kBefore = 100, kAfter = 200;
  const auto all = [](double (*value)(const std::wstring&), auto holds) {
    for (int line = 0; line < kLines; ++line) {
      for (int station = 1; station <= kDevices; ++station) {
        if (!holds(value(Device(line, station) + L".V0"))) return false;
      }
    }
    return true;
  };
  const auto set = [this](int reading) {
    for (const auto& unit : units_) unit->Set(SimulatedModbusUnit::kHoldingRegisters, 0, reading);
  };
  set(kBefore);
  for (const auto& unit : units_) unit->SetDelay(500);  // a pass takes longer than a second
  QDCommSystem system;
  system.LoadCfg(*configuration_.Root());
  system.Start();
  ASSERT_TRUE(WaitFor([&] { return all(&Read, [](double now) { return now == kBefore; }); }));

  set(kAfter);
  slept += 3 * 3600;
  ASSERT_TRUE(WaitFor([&] { return all(&Read, [](double now) { return now == kAfter; }); }));
  ASSERT_TRUE(WaitFor([&] {
    ++slept;  // the next records come within two minutes of its time
    return all(&Stored, [](double mean) { return mean > 0; });
  }));
  EXPECT_TRUE(all(&Stored, [](double mean) { return mean > kBefore; }));
}

}  // namespace
