#include "driversupport/devices/protection/rastel.h"

#include "driversupport/devices/common/cfg_block.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

using enum Raw;
using Cfg = QDDriverDeviceRastel::CDeviceCfg;
using Sequence = QDTableRelay::QDReconnectionSequence;

enum Register {
  kWorkHz = 3,
  kThreshold = 4,
  kDelay = 5,
  kInductivePolarity = 6,
  kPreAlarm = 7,  // in the plain variant
  kState = 7,     // in the other
  kPreAlarmDelay = 8,
  kPolarity = 9,
  kWorkMode = 10,
  kModelCode = 11,
  kVersion = 13,
  kCutElement = 14,
  kDifferential = 16,
  kShortCircuit = 17,
  kOutputs = 20,
  kCommand = 25,
  kFrame = 26,
  kThresholdTable = 34,
  kDelayTable = 35,
  kStatusWord = 36,
  kOwnDifferential = 45,
  kOwnShortCircuit = 46,
};
// From it on the plain variant tells its tables, and has the special pre-alarm.
constexpr int kNewerVersion = 11;
constexpr int kTableWords = 32;

constexpr VariableRow kRows[] = {
    LeakageRow(L"AELI", "546"), CurrentRow(L"AELD", "32295", 1),
    PlainRow(L"DO1", "32896"),  PlainRow(L"ST", "32896"),
    PlainRow(L"DO0", "32203"),  Forcible(PlainRow(L"RST", "33815")),
    PlainRow(L"RCPD", "32982"), PlainRow(L"RCTD", "32983"),
    PlainRow(L"RCPM", "32984"), PlainRow(L"RCTM", "32985"),
};
constexpr VariableGroup kVariables[] = {ShownInThousandths(kRows),
                                        ShownInThousandths(kTimeAndStatus)};

constexpr Field kFields[] = {
    {18, L"RCPD", kU16},        {19, L"RCPM", kU16},        BitField(kOutputs, L"DO0", 4),
    {21, L"AELI", kU16, 0.001}, {22, L"AELD", kU16, 0.001}, {23, L"RCTD", kU16},
    {24, L"RCTM", kU16},
};
constexpr Block kBlocks[] = {
    {4, kStatusWord, 1},
    {.function = 4, .start = kState, .count = 1, .only_with = L"ST"},
    {4, 18, 7, {{{kFields}}}},
};

constexpr DeviceModel kModel = {
    .type = driver_type::kRastel,
    .flags = kRelayFlags,
    .rates = kTableRelayRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .file_tag = "DrvRastel",
    .header = kRelayHeader,
    .switches = L"DO0 DO1 ST",
};

std::vector<int> DefaultThresholds() { return {30, 100, 300, 500, 1000, 3000, 5000, 10000, 30000}; }

// Makes the table's register show that word.
bool PointAt(ModbusStation& station, int table, int word) {
  return station.WriteRegister(table, TwoBytes(8 * word + 7, 255));
}

// Adds the sequence that the user has entered at the relay, unless it is malformed. False without
// an answer.
bool ReadCustomReconnectionSequence(ModbusStation& station, int address,
                                    QDTableRelay::Sequences& table) {
  constexpr int kPause = 10;
  std::vector<int> words;  // their number, count, final time, then the steps
  do {
    if (!PointAt(station, address, static_cast<int>(words.size()))) return false;
    station.Pause(kPause);
    if (!station.ReadToWriteBack(address, 1)) return false;
    words.push_back(station.Register(address));
    if (words[0] != 0 && (words[0] >= kTableWords || words[0] % 2 == 0)) return true;
  } while (std::ssize(words) < words[0]);

  Sequence& sequence = table.emplace_back();
  if (words.size() > 1) sequence = {words[1], words[2]};
  for (size_t i = 3; i < words.size(); i += 2) sequence.steps.push_back({words[i], words[i + 1]});
  return true;
}

constexpr CfgField<Cfg> kPlainFields[] = {
    CFG_REGISTER(Cfg, WorkHz, kWorkHz, kCfgLowByte),
    CFG_REGISTER(Cfg, FiredCurrent, kThreshold, kCfgWord),
    CFG_REGISTER(Cfg, FiredDelay, kDelay, kCfgWord),
    CFG_REGISTER(Cfg, InductivePolarity, kInductivePolarity, kCfgLowByte),
    CFG_REGISTER(Cfg, PreAlarmThreshold, kPreAlarm, kCfgLowByte),
    CFG_REGISTER(Cfg, PreAlarmDelay, kPreAlarmDelay, kCfgWord),
    CFG_REGISTER(Cfg, PreAlarmPolarity, kPolarity, kCfgLowByte),
    CFG_REGISTER(Cfg, PreAlarmWorkMode, kWorkMode, kCfgLowByte),
};
constexpr CfgBlock<Cfg> kPlain = {kWorkHz, 8, kPlainFields};
constexpr CfgBlock<Cfg> kChannel = {kThreshold, 2, kPlainFields};

constexpr CfgField<Cfg> kReconnectingFields[] = {
    kPlainFields[0],
    kPlainFields[1],
    kPlainFields[2],
    CFG_REGISTER(Cfg, ReconnectionLatchPolarity, kPolarity, kCfgLowByte),
    CFG_REGISTER(Cfg, ReconnectionWorkMode, kWorkMode, kCfgLowByte),
    CFG_REGISTER(Cfg, ReconnectionCutElement, kCutElement, kCfgLowByte),
    CFG_REGISTER(Cfg, ReconnectionDifferentialTime, kDifferential, kCfgLowByte),
    CFG_REGISTER(Cfg, ReconnectionShortCircuitTime, kShortCircuit, kCfgLowByte),
};
constexpr CfgBlock<Cfg> Reconnecting(int start, int count) {
  return {start, count, kReconnectingFields};
}

bool WriteReconnecting(ModbusStation& station, QDProgress& progress, const Cfg& cfg) {
  return Reach(progress, 0) && WriteCfgBlock(station, Reconnecting(kWorkHz, 3), cfg) &&
         Reach(progress, 1) && WriteCfgBlock(station, Reconnecting(kPolarity, 2), cfg) &&
         Reach(progress, 2) && station.WriteRegister(kCutElement, cfg.ReconnectionCutElement()) &&
         Reach(progress, 3) && WriteCfgBlock(station, Reconnecting(kDifferential, 2), cfg);
}

}  // namespace

QDDriverDeviceRastel::QDDriverDeviceRastel() : QDTableRelay(TablesOf<kModel>(), {kFrame, 500}) {
  Variable(L"ST")->Disable();
}

bool QDDriverDeviceRastel::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  return QDTableRelay::VariableValueInfo(index, info) &&
         static_cast<int>(index) <= Tables().Find(L"RST");
}

QDWString& QDDriverDeviceRastel::ReconnectionCutElementString(int element, QDWString& text) {
  switch (element) {
    case 0:
      return text = QDLoadString(32945_text);
    case 1:
      return text = QDLoadString(32941_text);
    case 2:
      return text = QDFormat(L"%s + %s", QDLoadString(32941_text), QDLoadString(32946_text));
    default:
      return text = L"?";
  }
}

bool QDDriverDeviceRastel::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(kModelCode, 2)) return false;
  if (probe) return true;
  const uint32_t code = station.Pair(kModelCode) / kModelDivisor;
  if (code != 150 && code != 151) return RefuseModel();
  driver_type_ = code == 150 ? 1 : kReconnecting;

  if (!station.ReadToWriteBack(kThreshold, kCutElement + 1 - kThreshold)) return false;
  const bool newer = station.Register(kVersion) >= kNewerVersion;
  threshold_index_ = station.Register(kThreshold);
  delay_index_ = station.Register(kDelay);
  reconnection_enabled_ = station.Register(kWorkMode) != 0;
  SetPreAlarm(Reconnects() ? 0 : station.Register(kPreAlarm), newer);
  if (Reconnects()) cut_element_ = station.Register(kCutElement);
  EnableVariables(L"DO0 DO1", !Reconnects());
  EnableVariables(L"ST RCPD RCTD RCPM RCTM", Reconnects());

  tells_tables_ = newer || Reconnects();
  LearnTables(connection);
  return true;
}

bool QDDriverDeviceRastel::ReadTables(ModbusStation& station) {
  if (Copy(thresholds_).empty() && !ReadThresholdDelayTables(station)) return false;
  return !Reconnects() || ReadSequenceTables(station);
}

void QDDriverDeviceRastel::ForgetTables() {
  Replace(thresholds_, {});
  Replace(delays_, {});
}

// Reads both tables side by side, each up to its first 0. A relay without tables has the usual
// ones.
bool QDDriverDeviceRastel::ReadThresholdDelayTables(ModbusStation& station) {
  constexpr int kPause = 50;
  struct {
    int address;
    bool open = true;
    std::vector<int> values = {};
  } tables[] = {{kThresholdTable}, {kDelayTable}};
  const auto read_row = [&](int word) {
    for (const auto& table : tables) {
      if (table.open && !PointAt(station, table.address, word)) return false;
    }
    station.Pause(kPause);
    for (auto& table : tables) {
      if (!station.ReadToWriteBack(table.address, 1)) return false;
      table.open = table.open && station.Register(table.address) != 0;
      if (table.open) table.values.push_back(station.Register(table.address));
    }
    return true;
  };
  for (int word = 0; tells_tables_ && word < kTableWords; ++word) {
    if (!tables[0].open && !tables[1].open) break;
    if (read_row(word)) continue;
    if (!station.Lacks()) return false;
    break;
  }
  Replace(thresholds_, tables[0].values.empty() ? DefaultThresholds() : tables[0].values);
  Replace(delays_, tables[1].values.empty() ? DefaultDelays() : tables[1].values);
  return true;
}

// False when one of the relay's own sequences could not be read; the tables then lack it.
bool QDDriverDeviceRastel::ReadSequenceTables(ModbusStation& station) {
  Sequences differential = DefaultSequences({1, 2, 13, 4, 5, 6, 7, 8, 9, 10, 11, 12, 3});
  Sequences short_circuit = {{0, 30},
                             {2, 60, {{2, 60}}},
                             {2, 30, {{2, 60}}},
                             {2, 60, {{2, 90}}},
                             {2, 30, {{2, 90}}},
                             {2, 30, {{2, 180}}},
                             {2, 30, {{2, 30}}},
                             {6, 30, {{6, 30}}}};
  const auto read = [&](int address, Sequences& table) {
    return ReadCustomReconnectionSequence(station, address, table) || station.Lacks();
  };
  const bool arrived =
      read(kOwnDifferential, differential) && read(kOwnShortCircuit, short_circuit);
  Replace(differential_, std::move(differential));
  Replace(short_circuit_, std::move(short_circuit));
  return arrived;
}

std::vector<int> QDDriverDeviceRastel::Settings() const {
  return {threshold_index_,      delay_index_,   cut_element_,
          reconnection_enabled_, PreAlarmType(), static_cast<int>(PreAlarmValue())};
}

void QDDriverDeviceRastel::DecodeMore(int, const ModbusStation& reply) {
  constexpr int kStatusFlag = 1 << 12;
  const bool flagged = status_word_ & kStatusFlag;
  if (reply.SaysNothing(0)) return;
  if (reply.Has(kStatusWord)) {
    status_word_ = reply.Register(kStatusWord);
  } else if (reply.Has(kState)) {
    reconnection_state_ = reply.Register(kState);
  } else if (Reconnects()) {
    Variable(L"ST")->SetValue(flagged ? 6 : reconnection_state_);
  } else {
    Variable(L"DO1")->SetValue(reply.Register(kOutputs) & 1 ? 1 + flagged : 0);
  }
}

bool QDDriverDeviceRastel::WriteCommand(ModbusStation& station, unsigned, bool trip) {
  return station.WriteRegister(kCommand, trip ? 0xFFFF : 0);
}

bool QDDriverDeviceRastel::ReadDeviceCfg(QDDriverConnection& connection, CDeviceCfg& cfg) const {
  cfg.SetHasPrealarm(!Reconnects());
  cfg.SetHasInductivePolarity(!Reconnects());
  cfg.SetHasReconnection(Reconnects());
  ModbusStation station = Station(connection);
  constexpr int kWhole = kShortCircuit + 1 - kWorkHz;
  if (!station.ReadToWriteBack(kWorkHz, kWhole)) return false;
  TakeCfgBlock(station, Reconnects() ? Reconnecting(kWorkHz, kWhole) : kPlain, cfg);
  cfg.SetVersion(station.LowByte(kVersion));
  cfg.SetHasPreAlarmMain(!Reconnects() && cfg.Version() >= kNewerVersion);
  return true;
}

bool QDDriverDeviceRastel::WriteChannelCfg(QDDriverConnection& connection, const CDeviceCfg& cfg) {
  return WriteSetup(connection, [&](ModbusStation& station) {
    return Attempt(kTries, [&] { return WriteCfgBlock(station, kChannel, cfg); });
  });
}

bool QDDriverDeviceRastel::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 1,
                       [&](auto& connection, auto&) { return ReadDeviceCfg(connection, cfg); });
}

bool QDDriverDeviceRastel::SetDeviceCfg(CDeviceCfg& cfg) {
  return RequestWrite(4, [&](QDDriverConnection& connection, QDProgress& progress) {
    return WriteSetup(connection, [&](ModbusStation& station) {
      return Attempt(request_tries_, [&] {
        return Reconnects() ? WriteReconnecting(station, progress, cfg)
                            : WriteCfgBlock(station, kPlain, cfg);
      });
    });
  });
}

bool QDDriverDeviceRastel::SetChannelCfg(CDeviceCfg& cfg) {
  return RequestWrite(1, [&](auto& connection, auto&) { return WriteChannelCfg(connection, cfg); });
}

bool QDDriverDeviceRastel::ServiceReadChannel(CDeviceCfg& cfg) {
  return Request([&](QDDriverConnection& connection, QDProgress&) {
    cfg.SetStNum(StNum());
    cfg.SetId(Id());
    return Attempt(request_tries_, [&] { return ReadDeviceCfg(connection, cfg); });
  });
}

bool QDDriverDeviceRastel::ServiceWriteChannel(CDeviceCfg& cfg) {
  constexpr int kSettling = 5000;
  if (!Offers(cfg.FiredCurrent(), cfg.FiredDelay())) return false;
  return Request([&](QDDriverConnection& connection, QDProgress&) {
    if (!WriteChannelCfg(connection, cfg)) return false;
    Station(connection).Pause(kSettling);
    return true;
  });
}
