#pragma once

#include <list>

#include "driversupport/devices/common/korvex_testing.h"
#include "support/driver_types.h"
#include "testing/simulated_analyser.h"
#include "testing/simulated_car_park.h"
#include "testing/simulated_morvath.h"

// The least of each instrument that its driver takes for one, and a line that suits it. Together
// the rows use every type of connection. A new type is a new row.
namespace every_type {

using namespace driver_type;
using Instrument = std::function<std::shared_ptr<SimulatedUnit>()>;

// Of input registers and holding registers alike.
struct Number {
  int address;
  uint32_t value;
  int registers = 1;
};
constexpr Number Identity(uint32_t value, int address = 10000) { return {address, value, 2}; }

// Remembers what was written into it.
class WrittenUnit : public SimulatedModbusUnit {
 public:
  WrittenUnit() : SimulatedModbusUnit(1) {}
  // Since the last call: "544=1 coil 9=on ", the high register first.
  std::string TakeWritten() {
    const std::lock_guard lock(mutex_);
    return std::exchange(written_, "");
  }
  Bytes Answer(const Bytes& request) override {
    constexpr int kWriteCoil = 5, kWriteRegister = 6, kWriteCoils = 15, kWriteRegisters = 16;
    const auto word = [&](size_t at) { return request[at] << 8 | request[at + 1]; };
    const std::lock_guard lock(mutex_);
    constexpr uint8_t kException = 0x80, kIllegalValue = 3;
    if (refuses_writes && request[0] >= kWriteCoil) {
      return {static_cast<uint8_t>(request[0] | kException), kIllegalValue};
    }
    switch (request[0]) {
      case kWriteCoil:
        AppendFormat(written_, "coil %d=%s ", word(1), word(3) ? "on" : "off");
        break;
      case kWriteCoils:
        AppendFormat(written_, "coil %d=%s ", word(1), request[6] & 1 ? "on" : "off");
        break;
      case kWriteRegister:
        AppendFormat(written_, "%d=%d ", word(1), word(3));
        break;
      case kWriteRegisters:
        for (int i = 0; i < word(3); ++i) {
          AppendFormat(written_, "%d=%d ", word(1) + i, word(6 + 2 * i));
        }
        break;
      default:
        break;
    }
    return SimulatedModbusUnit::Answer(request);
  }

  std::atomic<bool> refuses_writes = false;

 private:
  std::mutex mutex_;
  std::string written_;
};

inline Instrument Modbus(const std::vector<Number>& numbers = {},
                         const std::vector<int>& coils = {}) {
  return [=] {
    const auto unit = std::make_shared<WrittenUnit>();
    for (const auto table : {unit->kInputRegisters, unit->kHoldingRegisters}) {
      for (const auto& [address, value, registers] : numbers) {
        registers == 2 ? unit->Set32(table, address, value)
                       : unit->Set(table, address, static_cast<int>(value));
      }
    }
    for (const int coil : coils) unit->Set(unit->kCoils, coil, 1);
    return unit;
  };
}

// With firmware "F1.04", a demand of the active power, and these option bits.
inline Instrument PanelAnalyser(uint32_t identity, std::vector<int> options) {
  for (int& option : options) option ^= 7;
  return Modbus({Identity(identity), {1400, 0x46312E30, 2}, {1402, 0x3420}, {1250, 16}, {1251, 15}},
                options);
}

// It begins in Korvex: in Modbus it would leave the first question unanswered, which takes seconds.
inline Instrument Korvex(const std::map<std::string, std::string>& answers) {
  return [=] {
    const auto unit = std::make_shared<KorvexUnit>();
    unit->in_korvex = true;
    for (const auto& [command, data] : answers) unit->Say(command, data);
    return unit;
  };
}

inline Instrument Quality(SimulatedAnalyser::Model model) {
  return [=] {
    const auto analyser = std::make_shared<SimulatedAnalyser>(model);
    analyser->KeepRecording(1);
    return analyser;
  };
}

inline Instrument OnBus(SimulatedParkingBus::Kind kind) {
  return [=] {
    const auto bus = std::make_shared<SimulatedParkingBus>();
    bus->Add(kind, 1);
    return bus;
  };
}

inline Instrument BehindController(SimulatedParkingBus::Kind kind) {
  struct Both {
    SimulatedParkingBus bus;
    SimulatedParkingController controller{bus};
  };
  return [=] {
    const auto both = std::make_shared<Both>();
    both->bus.Add(kind, 1);
    return std::shared_ptr<SimulatedUnit>(both, &both->controller);
  };
}

struct Line {
  enum Medium { kSerial, kTcp, kUdp, kModbusOverTcp };
  Medium medium;
  const wchar_t* connection;  // null: the device's own, of that "Type"
  const char* own_type = "";
};
constexpr Line kRS{Line::kSerial, kComSerial}, kTcp{Line::kTcp, kComTcp}, kUdp{Line::kUdp, kComUdp},
    kGenericTcp{Line::kTcp, kComGenericTcp}, kGenericUdp{Line::kUdp, kComGenericUdp},
    kGateway{Line::kModbusOverTcp, kComModbusTcp},
    kGenericGateway{Line::kModbusOverTcp, kComGenericModbusTcp},
    kJandorTcp{Line::kTcp, kComTcpJandor}, kController{Line::kUdp, kComParking},
    kOwnRS{Line::kSerial, nullptr, "RS"}, kOwnTcp{Line::kTcp, nullptr, "TCP"},
    kOwnUdp{Line::kUdp, nullptr, "UDP"}, kOwnModbusTcp{Line::kModbusOverTcp, nullptr, "ModbusTCP"};

struct Row {
  const wchar_t* type;
  Line line;
  Instrument instrument;
  const char* elements = "";  // more of its configuration
};

inline std::vector<Row> Rows() {
  using Bus = SimulatedParkingBus;
  const Instrument arvel =
                       Modbus({Identity(0x30343330, 11100), {10031, 1}, {10072, 3}, {12161, 1}}),
                   eskel = PanelAnalyser(297'000'000, {10095, 10002, 10003, 10006, 10079, 10084}),
                   falko = PanelAnalyser(343'000'000, {10091, 10002, 10003, 10006}),
                   morvath = [] { return std::make_shared<SimulatedMorvath>(); },
                   jandoral = Quality(SimulatedAnalyser::kJandoral),
                   jandorin = Quality(SimulatedAnalyser::kJandorin);
  const auto relay = [](uint32_t identity) {
    return Modbus({Identity(identity), {30, 512}, {256, 50}, {259, 1}, {267, 30}, {275, 1}});
  };
  const auto meter = [](uint32_t identity) {
    return Modbus({Identity(identity), {1101, 1}, {1102, 1}, {1104, 1}, {1106, 1}, {1109, 1}},
                  {10004, 10005});
  };
  const auto tariffs = [](const char* version) {
    return Korvex({{"VER", version}, {"RPE", "1521"}, {"TAR", "00060"}});
  };
  return {
      {kArvel, kGateway, arvel},
      {kArvelTCP, kOwnModbusTcp, arvel},
      {kEskel, kRS, eskel},
      {kEskelTCP, kOwnUdp, eskel},
      {kVestrin, kUdp, PanelAnalyser(353'000'000, {10095, 10006})},
      {kFalko, kGenericUdp, falko},
      {kFalkoTCP, kOwnModbusTcp, falko},
      {kGorran, kGenericTcp, PanelAnalyser(306'000'000, {10094, 10002, 10003, 10006})},
      {kIstrel, kGateway, PanelAnalyser(3'980'000'000, {10094, 10087, 10002, 10003})},
      {kMorquel, kRS, PanelAnalyser(4'090'000'000, {10094, 10087, 10002, 10003})},
      {kNovrel, kUdp, PanelAnalyser(386'123'123, {10095})},
      {kBosk, kRS, tariffs("E431")},
      {kDunmar, kGenericTcp, tariffs("Bi31")},
      {kCorrin, kUdp, Korvex({{"VER", "r405"}})},
      {kMorvath, kGenericTcp, morvath},
      {kMorvathRS, kOwnRS, morvath},
      {kMorvathTCP, kOwnUdp, morvath},
      {kTamrik, kTcp, Modbus({Identity(326'000'000)}, {10001, 10008, 10048})},
      {kUlvane, kRS, meter(4'260'000'000)},
      {kSorvan, kGenericGateway, meter(1'010'000'000)},
      {kVarrow, kGenericUdp, Modbus({Identity(3)})},
      {kBrannoc, kGateway, Modbus({Identity(1'110'000'000), {2100, 1}, {21, 12}})},

      {kJandoral, kJandorTcp, jandoral},
      {kJandoralRS, kOwnRS, jandoral},
      {kJandoralTCP, kOwnTcp, jandoral},
      {kJandorin, kRS, jandorin},
      {kJandorinRS, kOwnRS, jandorin},
      {kJandorinTCP, kOwnTcp, jandorin},
      {kKestrom, kOwnTcp, Quality(SimulatedAnalyser::kKestrom)},

      {kOstrak, kGateway, relay(395'000'000)},
      {kPelmar, kRS, relay(338'000'000)},
      {kQuenby, kUdp, Modbus({Identity(1'760'000'000, 19), {3, 50}, {4, 1}})},
      {kRastel, kGenericTcp, Modbus({Identity(1'500'000'000, 11), {3, 50}, {4, 2}, {13, 10}})},
      {kDovrin, kGateway, Modbus({Identity(901'000'000)})},
      {kWendra, kRS, Modbus({{101, 500}, {110, 6}})},
      {kLomant, kGateway, Modbus({{0x3031, '4'}, {0x3032, '7' << 8 | '4'}, {0x3050, 47}})},
      {kCO, kGenericUdp,
       Modbus({{2, 1}, {3, 0x100}, {15, 120}, {16, 80}, {17, 40}, {18, 1}, {4117, 0x100}})},

      {kAbrel, kRS, Modbus({{4, 15}})},
      {kYalden, kUdp, Modbus({Identity(903'000'000, 0x3503)})},
      {kXarel, kOwnModbusTcp, Modbus({Identity(904'000'000, 0x3503)})},
      {kZephan, kOwnUdp, Modbus({Identity(900'000'000)})},
      {kElmara, kOwnModbusTcp, Modbus()},
      {kFennick, kGateway, Modbus({{1000, 0x1B0C}})},
      {kHadrel, kGenericTcp,
       Korvex({{"VER", "T510"},
               {"RRW000118", "0001" + std::string(18, '0')},
               {"RRW010018", "0100" + std::string(18, '0')},
               {"RDW008008", "0080" + std::string(64, '0')},
               {"RDW009008", "0090" + std::string(64, '0')},
               {"RDW009802", "0098" + std::string(16, '0')}})},
      {kGenericModbus, kGenericGateway, Modbus({{0, 4711}}),
       "<forcedAsShown>T</forcedAsShown><variables><variable><id>V</id><name>V</name>"
       "<type>NUMERIC</type><wr>READ_WRITE</wr><precision>1</precision>"
       "<initAddress>0</initAddress><registers>1</registers><sampleMode>average</sampleMode>"
       "<save>T</save><varCode>1</varCode></variable></variables>"},

      {kCadwel, kController, BehindController(Bus::kSensor)},
      {kHarrow, kRS, OnBus(Bus::kDisplay)},
      {kTalvery, kGenericTcp, OnBus(Bus::kMultiDisplay)},
      {kGaldor, kUdp, OnBus(Bus::kModule)},
  };
}

// The instruments of all rows, each on an open line, and the elements "Device" that lead to them. A
// device has its type as its id and its name. Needs a TemporaryRoot.
class Instruments {
 public:
  Instruments() {
    std::filesystem::create_directories(RootFolder() + "/serial");
    for (const Row& row : Rows()) Add(row);
  }
  const std::string& Configuration() const { return configuration_; }

  // What the instrument of that type was told since the last call.
  std::string TakeWritten(std::wstring_view type) {
    const std::vector<Row> rows = Rows();
    const auto row = std::ranges::find(rows, type, &Row::type);
    SimulatedUnit* const unit = units_.at(row - rows.begin()).get();
    if (auto* modbus = dynamic_cast<WrittenUnit*>(unit)) return modbus->TakeWritten();
    if (auto* bus = dynamic_cast<SimulatedParkingBus*>(unit)) return bus->TakeRequests();
    auto* korvex = dynamic_cast<KorvexUnit*>(unit);
    return korvex ? korvex->TakeCommands() : std::string();
  }

  // Those that speak Modbus, and the Hadrel's output.
  void RefuseWrites(bool refuse) const {
    for (const auto& unit : units_) {
      if (auto* modbus = dynamic_cast<WrittenUnit*>(unit.get())) modbus->refuses_writes = refuse;
      if (auto* korvex = dynamic_cast<KorvexUnit*>(unit.get())) {
        korvex->Say("WDW009801000007D0", refuse ? "ERR" : "ACK");
      }
    }
  }

  static std::string Named(const wchar_t* type) {
    const std::string word = WideToUtf8(type);
    return Format("<Driver>%s</Driver><Id>%s</Id><Name>%s</Name>", word, word, word);
  }

 private:
  void Add(const Row& row) {
    const std::string place =
        Open(*units_.emplace_back(row.instrument()), row.line.medium) + "<TimeOut>60000</TimeOut>";
    const std::string device = Named(row.type) + "<StNum>1</StNum>" + row.elements;
    if (!row.line.connection) {
      AppendFormat(configuration_, "<Device>%s<Type>%s</Type>%s</Device>", device,
                   row.line.own_type, place);
      return;
    }
    AppendFormat(configuration_,
                 "<Device><Driver>%s</Driver><Id>%d</Id><Name>Line %d</Name>%s"
                 "<ChildDevices><ChildDevice>%s</ChildDevice></ChildDevices></Device>",
                 WideToUtf8(row.line.connection), lines_.size(), lines_.size(), place, device);
  }

  // Gives the elements that tell where the line is.
  std::string Open(SimulatedUnit& unit, Line::Medium medium) {
    constexpr int kThinkingMs = 40;  // or so many lines would take all processors
    unit.SetDelay(kThinkingMs);
    const SimulatedFraming& serial = unit.Station() == 0 ? kUnframed : both_;
    SimulatedLine& line = lines_.emplace_back(medium == Line::kModbusOverTcp ? kModbusTcp : serial);
    line.Add(unit);
    if (medium == Line::kSerial) {
      EXPECT_TRUE(line.OpenTerminal(Format("%s/serial/COM%d", RootFolder(), lines_.size())));
      return Format("<Port>%d</Port><BaudRate>19200</BaudRate>", lines_.size());
    }
    EXPECT_TRUE(medium == Line::kUdp ? line.OpenUdp() : line.OpenTcp());
    return Format("<Address>127.0.0.1</Address><Socket>%d</Socket>", line.Port());
  }

  const BothFramings both_;
  std::vector<std::shared_ptr<SimulatedUnit>> units_;
  std::list<SimulatedLine> lines_;
  std::string configuration_;
};

}  // namespace every_type
