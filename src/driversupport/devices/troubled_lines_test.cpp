#include <gtest/gtest.h>

#include <random>

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/devices/gmodbus.h"
#include "driversupport/history/virtual_file.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"
#include "tools/format.h"

namespace {

constexpr int kDevices = 3, kVariables = 4;
constexpr QDDateTimeSpan kMinute(0, 0, 1, 0, 0, 0);

// Each register of the plant holds another number, so that every one in a wrong place is noticed.
int NumberIn(int line, int station, int variable) {
  return 1000 * line + 100 * station + 11 * (variable + 1);
}

// A line with its instruments, and the program's devices for them. Each variable takes a request.
class TroubledLine {
 public:
  enum Kind { kTcp = 1, kUdp, kSerial };

  TroubledLine(Kind kind, const TemporaryRoot& root) : kind_(kind), line_(kModbusRtu) {
    for (int station = 1; station <= kDevices; ++station) {
      units_.push_back(std::make_unique<SimulatedModbusUnit>(station));
      devices_.push_back(std::make_unique<QDDriverDeviceGMODBUS>());
      std::string variables;
      for (int i = 0; i < kVariables; ++i) {
        units_.back()->Set(SimulatedModbusUnit::kInputRegisters, 10 * i,
                           NumberIn(kind, station, i));
        variables += QDFormat("<variable><id>V%d</id><name>V</name><type>NUMERIC</type><wr>READ</wr>"
                              "<initAddress>%d</initAddress><registers>1</registers><save>T</save>"
                              "<sampleMode>last</sampleMode><varCode>%d</varCode></variable>",
                              i, 10 * i, i + 1)
                         .Text();
      }
      units_.back()->SetDelay(50);  // longer than the pause before the next request
      line_.Add(*units_.back());
      XmlDocument cfg;
      EXPECT_TRUE(cfg.Parse(QDFormat("<Device><Id>%d%d</Id><Name>%d%d</Name><StNum>%d</StNum>"
                                     "<SavePeriod>60</SavePeriod><STDPath>C:\\data\\</STDPath>"
                                     "<variables>%s</variables></Device>",
                                     kind, station, kind, station, station, variables.c_str())));
      EXPECT_TRUE(devices_.back()->LoadCfg(*cfg.Root()));
    }
    const std::string folder = root.Path() + "/serial";
    std::filesystem::create_directories(folder);
    EXPECT_TRUE(kind == kTcp   ? line_.OpenTcp()
                : kind == kUdp ? line_.OpenUdp()
                               : line_.OpenTerminal(folder + "/COM1"));
    if (kind == kTcp) connection_ = std::make_unique<QDDriverConnectionGTCP>();
    if (kind == kUdp) connection_ = std::make_unique<QDDriverConnectionGUDP>();
    if (kind == kSerial) connection_ = std::make_unique<QDDriverConnectionRS>();
    XmlDocument cfg;
    EXPECT_TRUE(cfg.Parse(QDFormat("<Line><Address>127.0.0.1</Address><Socket>%d</Socket>"
                                   "<Port>1</Port><TimeOut>-600</TimeOut></Line>",
                                   line_.Port())));
    EXPECT_TRUE(connection_->LoadCfg(*cfg.Root()));
    for (const auto& device : devices_) connection_->Add(device.get());
    EXPECT_TRUE(connection_->Start());
  }
  ~TroubledLine() {
    connection_->Stop();
    EXPECT_TRUE(WaitFor([this] { return connection_->Stopped(); }));
  }

  void Trouble(unsigned seed) {
    for (const auto& unit : units_) {
      unit->Misbehave([random = std::mt19937(seed++), station = unit->Station()]() mutable {
        const auto any = [&](int from, int to) {
          return std::uniform_int_distribution(from, to)(random);
        };
        switch (any(1, 20)) {
          case 1:
            return std::pair(SimulatedUnit::kSilent, 0);
          case 2:
          case 3:
            return std::pair(SimulatedUnit::kLate, any(100, 300));
          case 4:
            return std::pair(SimulatedUnit::kSplit, any(10, 100));
          case 5:
            return std::pair(SimulatedUnit::kDamaged, any(0, 55));
          case 6:
            return std::pair(SimulatedUnit::kTwice, 0);
          case 7:
            return std::pair(SimulatedUnit::kNoisy, any(1, 9));
          case 8:
            return std::pair(SimulatedUnit::kForeign, station % kDevices + 1);
          default:
            return std::pair(SimulatedUnit::kHealthy, 0);
        }
      });
    }
  }
  void EndTrouble() {
    for (const auto& unit : units_) unit->Misbehave(SimulatedUnit::kHealthy);
  }
  int LeastRequests() const {
    const auto least = std::ranges::min_element(
        units_, {}, [](const auto& unit) { return unit->Requests(); });
    return (*least)->Requests();
  }

  void Save(const QDDateTime& now) { connection_->OneHzCall(now); }

  // How many variables have their instrument's value. None may have another.
  int Right() {
    int right = 0;
    for (int station = 1; station <= kDevices; ++station) {
      for (int i = 0; i < kVariables; ++i) {
        QDDriverDeviceGMODBUS& device = *devices_[station - 1];
        unsigned index = 0;
        QDValue value;
        EXPECT_TRUE(device.LockVariable(QDFormat(L"V%d", i), index));
        if (!device.ReadValue(index, value)) continue;
        EXPECT_EQ(value.Numeric(), NumberIn(kind_, station, i));
        ++right;
      }
    }
    return right;
  }
  bool Communicates() {
    return Right() == kDevices * kVariables && std::ranges::all_of(devices_, [](auto& device) {
             return device->Status() == kStatusCommunicating;
           });
  }

  // The same for what the devices have stored.
  int RightRecords(const QDDateTime& month) {
    int right = 0;
    for (int station = 1; station <= kDevices; ++station) {
      QDWString path;
      devices_[station - 1]->FileName(path, month, QDDriverDevice::kFileStd);
      QDVirtualFile file;
      EXPECT_TRUE(file.Open(path, true));
      for (int record = 0; file.GoRecord(record, false); ++record) {
        for (int i = 0; i < kVariables; ++i) {
          const double value = file.VarValue(i + 1);
          if (value == QDVirtualFile::kNoValue) continue;
          EXPECT_EQ(value, NumberIn(kind_, station, i));
          ++right;
        }
      }
    }
    return right;
  }

 private:
  const Kind kind_;
  std::vector<std::unique_ptr<SimulatedModbusUnit>> units_;
  SimulatedLine line_;
  std::vector<std::unique_ptr<QDDriverDeviceGMODBUS>> devices_;
  std::unique_ptr<QDDriverConnection> connection_;
};

}  // namespace

// Late, twice, in pieces, damaged, with noise, for another unit, or not at all: whatever replies do.
TEST(TroubledLines, ShowAndStoreNoValueThatTheirInstrumentsNeverHad) {
  constexpr unsigned kSeed = 42;
  constexpr int kRequests = 15;
  QDMeridaneSetup setup;
  TemporaryRoot root;
  TroubledLine lines[] = {{TroubledLine::kTcp, root},
                          {TroubledLine::kUdp, root},
                          {TroubledLine::kSerial, root}};
  const auto all = [&](auto holds) { return std::ranges::all_of(lines, holds); };
  ASSERT_TRUE(WaitFor([&] { return all([](auto& line) { return line.Communicates(); }); }));

  for (TroubledLine& line : lines) line.Trouble(kSeed);
  const QDDateTime begin(2031, 5, 1, 0, 0, 0, 0, 0);
  QDDateTime now = begin;
  EXPECT_TRUE(WaitFor([&] {
    now += kMinute;
    for (TroubledLine& line : lines) line.Save(now), line.Right();
    return all([](auto& line) { return line.LeastRequests() >= kRequests; });
  }));
  for (TroubledLine& line : lines) line.EndTrouble();
  EXPECT_TRUE(WaitFor([&] { return all([](auto& line) { return line.Communicates(); }); }));
  for (TroubledLine& line : lines) EXPECT_GT(line.RightRecords(begin), 0);
}
