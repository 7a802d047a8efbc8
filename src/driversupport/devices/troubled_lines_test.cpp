#include <gtest/gtest.h>

#include <random>

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/devices/gmodbus.h"
#include "driversupport/devices/modules/fennick.h"
#include "driversupport/devices/protection/ostrak.h"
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

enum Kind { kTcp = 1, kUdp, kSerial };

// Opens the line, and a connection to it that waits 150 ms for a reply.
std::unique_ptr<QDDriverConnection> Connect(Kind kind, SimulatedLine& line,
                                            const TemporaryRoot& root) {
  const std::string folder = root.Path() + "/serial";
  std::filesystem::create_directories(folder);
  EXPECT_TRUE(kind == kTcp   ? line.OpenTcp()
              : kind == kUdp ? line.OpenUdp()
                             : line.OpenTerminal(folder + "/COM1"));
  std::unique_ptr<QDDriverConnection> connection;
  if (kind == kTcp) connection = std::make_unique<QDDriverConnectionGTCP>();
  if (kind == kUdp) connection = std::make_unique<QDDriverConnectionGUDP>();
  if (kind == kSerial) connection = std::make_unique<QDDriverConnectionRS>();
  XmlDocument cfg;
  EXPECT_TRUE(
      cfg.Parse(QDFormat("<Line><Address>127.0.0.1</Address><Socket>%d</Socket>"
                         "<Port>1</Port><TimeOut>-600</TimeOut></Line>",
                         line.Port())));
  EXPECT_TRUE(connection->LoadCfg(*cfg.Root()));
  return connection;
}

void Stop(QDDriverConnection& connection) {
  connection.Stop();
  EXPECT_TRUE(WaitFor([&] { return connection.Stopped(); }));
}

// Spoils the replies to about nine of so many requests.
void MakeTrouble(SimulatedUnit& unit, unsigned seed, int requests) {
  unit.Misbehave([random = std::mt19937(seed), station = unit.Station(), requests]() mutable {
    const auto any = [&](int from, int to) {
      return std::uniform_int_distribution(from, to)(random);
    };
    constexpr int kBusy = 6;
    switch (any(1, requests)) {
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
      case 9:
        return any(0, 1) ? std::pair(SimulatedUnit::kException, kBusy)
                         : std::pair(SimulatedUnit::kCutShort, 0);
      default:
        return std::pair(SimulatedUnit::kHealthy, 0);
    }
  });
}

// A line with its instruments, and the program's devices for them. Each variable takes a request.
class TroubledLine {
 public:
  TroubledLine(Kind kind, const TemporaryRoot& root) : kind_(kind), line_(kModbusRtu) {
    for (int station = 1; station <= kDevices; ++station) {
      units_.push_back(std::make_unique<SimulatedModbusUnit>(station));
      devices_.push_back(std::make_unique<QDDriverDeviceGMODBUS>());
      std::string variables;
      for (int i = 0; i < kVariables; ++i) {
        units_.back()->Set(SimulatedModbusUnit::kInputRegisters, 10 * i,
                           NumberIn(kind, station, i));
        variables += QDFormat(
                         "<variable><id>V%d</id><name>V</name><type>NUMERIC</type><wr>READ</wr>"
                         "<initAddress>%d</initAddress><registers>1</registers><save>T</save>"
                         "<sampleMode>last</sampleMode><varCode>%d</varCode></variable>",
                         i, 10 * i, i + 1)
                         .Text();
      }
      units_.back()->SetDelay(50);  // longer than the pause before the next request
      line_.Add(*units_.back());
      XmlDocument cfg;
      EXPECT_TRUE(
          cfg.Parse(QDFormat("<Device><Id>%d%d</Id><Name>%d%d</Name><StNum>%d</StNum>"
                             "<SavePeriod>60</SavePeriod><STDPath>C:\\data\\</STDPath>"
                             "<variables>%s</variables></Device>",
                             kind, station, kind, station, station, variables.c_str())));
      EXPECT_TRUE(devices_.back()->LoadCfg(*cfg.Root()));
    }
    connection_ = Connect(kind, line_, root);
    for (const auto& device : devices_) connection_->Add(device.get());
    EXPECT_TRUE(connection_->Start());
  }
  ~TroubledLine() { Stop(*connection_); }

  void Trouble(unsigned seed) {
    for (const auto& unit : units_) MakeTrouble(*unit, seed++, 20);
  }
  void EndTrouble() {
    for (const auto& unit : units_) unit->Misbehave(SimulatedUnit::kHealthy);
  }
  int LeastRequests() const {
    const auto least =
        std::ranges::min_element(units_, {}, [](const auto& unit) { return unit->Requests(); });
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

// An output module that notices when anything but its first output is switched.
class Outputs : public SimulatedModbusUnit {
 public:
  static constexpr int kOthers = 0x0A;  // of which two are on

  Outputs() : SimulatedModbusUnit(1) {
    Set(kInputRegisters, 1000, 27 << 8);
    Set(kInputRegisters, 32, 0x0F0F);
    Set(kInputRegisters, 41, kOthers * 0x0101);
  }
  Bytes Answer(const Bytes& request) override {
    if (request[0] != 6) return SimulatedModbusUnit::Answer(request);
    EXPECT_EQ(request[4] & ~1, kOthers);
    Set(kInputRegisters, 41, request[4] * 0x0101);
    return request;
  }
  int First() const { return Get(kInputRegisters, 41) & 1; }
};

// A relay that takes its new settings over when it is told to.
class Relay : public SimulatedModbusUnit {
 public:
  Relay() : SimulatedModbusUnit(2) {
    Set32(kInputRegisters, 10000, 395'000'000);
    for (int channel = 0; channel < 8; ++channel) Set(kInputRegisters, 259 + channel, 1);
  }
  Bytes Answer(const Bytes& request) override {
    if (request[0] != 6) return SimulatedModbusUnit::Answer(request);
    const int address = request[1] << 8 | request[2], value = request[3] << 8 | request[4];
    if (address == 778) {
      for (const auto& [changed, to] : edited_) Set(kInputRegisters, changed, to);
    }
    address < 777 ? void(edited_[address] = value) : edited_.clear();
    return request;
  }
  std::pair<int, int> ThresholdAndDelay() const {
    return {Get(kInputRegisters, 267), Get(kInputRegisters, 275)};
  }

 private:
  std::map<int, int> edited_;
};

// Both on one line, and the program's devices for them.
class CommandedLine {
 public:
  CommandedLine(Kind kind, const TemporaryRoot& root) : line_(kModbusRtu) {
    for (SimulatedUnit* unit : Units()) {
      unit->SetDelay(50);
      line_.Add(*unit);
    }
    connection_ = Connect(kind, line_, root);
    for (QDDriverDevice* device : Devices()) {
      XmlDocument cfg;
      const int station = device == &module_ ? 1 : 2;
      EXPECT_TRUE(
          cfg.Parse(QDFormat("<Device><Id>%d%d</Id><Name>%d%d</Name><StNum>%d</StNum>"
                             "<STDPath>C:\\data\\</STDPath></Device>",
                             kind, station, kind, station, station)));
      EXPECT_TRUE(device->LoadCfg(*cfg.Root()));
      connection_->Add(device);
    }
    EXPECT_TRUE(connection_->Start());
  }
  ~CommandedLine() { Stop(*connection_); }

  // Switches the first output on and off, and gives the relay other settings.
  void Command(int times) {
    WaitUntilAllCommunicate();
    for (SimulatedUnit* unit : Units()) MakeTrouble(*unit, unit->Station(), 100);
    for (int i = 1; i <= times; ++i) {
      QDValue on;
      on.SetNumeric(i % 2);
      unsigned index = 0;
      EXPECT_TRUE(module_.LockVariable(L"DO1", index) && module_.SetValue(index, on));
      QDLoggingRelay::CChannelCfg cfg(1);
      cfg.SetThreshold(i % 2 ? 300 : 500);
      cfg.SetDelay(i % 2 ? 400 : 800);
      const std::pair wanted(cfg.Threshold(), cfg.Delay());
      EXPECT_TRUE(WaitFor([&] { return relay_.ServiceWriteChannel(cfg); }));
      EXPECT_EQ(relay_unit_.ThresholdAndDelay(), wanted);
      EXPECT_TRUE(WaitFor([&] { return outputs_.First() == i % 2; }));
    }
    for (SimulatedUnit* unit : Units()) unit->Misbehave(SimulatedUnit::kHealthy);
    WaitUntilAllCommunicate();
  }

 private:
  std::vector<SimulatedUnit*> Units() { return {&outputs_, &relay_unit_}; }
  std::vector<QDDriverDevice*> Devices() { return {&module_, &relay_}; }
  void WaitUntilAllCommunicate() {
    EXPECT_TRUE(WaitFor([this] {
      return std::ranges::all_of(
          Devices(), [](auto* device) { return device->Status() == kStatusCommunicating; });
    }));
  }

  Outputs outputs_;
  Relay relay_unit_;
  SimulatedLine line_;
  QDDriverDeviceFennick module_;
  QDDriverDeviceOstrak relay_;
  std::unique_ptr<QDDriverConnection> connection_;
};

}  // namespace

// Late, twice, in pieces, damaged, with noise, for another unit, or not at all: whatever replies
// do.
TEST(TroubledLines, ShowAndStoreNoValueThatTheirInstrumentsNeverHad) {
  constexpr unsigned kSeed = 42;
  constexpr int kRequests = 15;
  QDMeridaneSetup setup;
  TemporaryRoot root;
  TroubledLine lines[] = {{kTcp, root}, {kUdp, root}, {kSerial, root}};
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

// What is read to be written back, and commands whose answers come late.
TEST(TroubledLines, SwitchAndSetNothingButWhatUsersAskFor) {
  QDMeridaneSetup setup;
  TemporaryRoot root;
  CommandedLine lines[] = {{kTcp, root}, {kUdp, root}, {kSerial, root}};
  std::vector<std::jthread> users;
  for (CommandedLine& line : lines) users.emplace_back([&] { line.Command(4); });
}
