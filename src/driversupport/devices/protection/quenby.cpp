#include "driversupport/devices/protection/quenby.h"

#include "driversupport/devices/common/cfg_block.h"
#include "driversupport/devices/common/variable_places.h"
#include "support/driver_types.h"

namespace {

using enum Raw;
using Cfg = QDDriverDeviceQuenby::CDeviceCfg;
using Sequence = QDTableRelay::QDReconnectionSequence;

constexpr int kCount = QDDriverDeviceQuenby::kChannels;

enum Register {
  kWorkHz = 3,
  kThresholds = 4,
  kDelays = 8,
  kReconnectionBits = 12,
  kPolarityBits = 13,
  kPreAlarm = 14,
  kSequences = 15,
  kModelCode = 19,
  kVersion = 21,
  kOutputs = 25,
  kCommand = 34,
  kFrame = 35,
  kPointer = 40,
  kPointed = 41,
  kStatusWord = 42,
};

constexpr VariableRow kChannelRows[] = {
    LeakageRow(L"AELI#", "546 32147#"),
    CurrentRow(L"AELD#", "32295 32147#", 1),
    PlainRow(L"DO#", "32896 32147#"),
    PlainRow(L"ST#", "32198 32147#"),
    Forcible(PlainRow(L"RST#", "33815 32147#")),
};
constexpr VariableRow kPreAlarmRow[] = {PlainRow(L"DO0", "32203")};
constexpr VariableGroup kVariables[] = {ShownInThousandths(kChannelRows, kCount),
                                        ShownInThousandths(kPreAlarmRow),
                                        ShownInThousandths(kTimeAndStatus)};
constexpr int kFirstState = PlaceOf(kVariables, L"ST#"),
              kFirstCommand = PlaceOf(kVariables, L"RST#");

constexpr Field kCurrents[] = {{26, L"AELI#", kU16, 0.001}, {30, L"AELD#", kU16, 0.001}};
constexpr Field kPreAlarmBit[] = {BitField(kOutputs, L"DO0", 4)};
constexpr Block kBlocks[] = {
    {4, kStatusWord, 1},
    {4,
     kOutputs,
     9,
     {{RunAt(kCurrents, 0, kCount, 1), RunAt(kOutputBits, kOutputs, kCount), {kPreAlarmBit}}}},
};

constexpr DeviceModel kModel = {
    .type = driver_type::kQuenby,
    .flags = kRelayFlags,
    .rates = kTableRelayRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .file_tag = "DrvQuenby",
    .header = kRelayHeader,
    .switches = L"DO0 DO1 DO2 DO3 DO4",
};

// A register with a bit for each channel.
template <auto kGet, auto kSet>
constexpr CfgField<Cfg> Bits(int address) {
  return {address, kCfgWord,
          [](const Cfg& cfg, int) {
            int32_t bits = 0;
            for (int i = 0; i < kCount; ++i) bits |= ((cfg.*kGet)(i) != 0) << i;
            return bits;
          },
          [](Cfg& cfg, int, int32_t bits) {
            for (int i = 0; i < kCount; ++i) (cfg.*kSet)(i, bits >> i & 1);
          }};
}
constexpr CfgField<Cfg> kSetupFields[] = {
    CFG_REGISTER(Cfg, WorkHz, kWorkHz, kCfgLowByte),
    CFG_REGISTER(Cfg, ChannelThresholdIndex, kThresholds, kCfgLowByte, kCount),
    CFG_REGISTER(Cfg, ChannelDelayIndex, kDelays, kCfgLowByte, kCount),
    Bits<&Cfg::ChannelReconnectionEnabled, &Cfg::SetChannelReconnectionEnabled>(kReconnectionBits),
    Bits<&Cfg::ChannelPolarity, &Cfg::SetChannelPolarity>(kPolarityBits),
    CFG_REGISTER(Cfg, PreAlarmThresholdIndex, kPreAlarm, kCfgLowByte),
    CFG_REGISTER(Cfg, ChannelReconnectionSequenceIndex, kSequences, kCfgLowByte, kCount),
};
constexpr CfgBlock<Cfg> kSetup = {kWorkHz, kModelCode - kWorkHz, kSetupFields};

// A word of the memory that holds the sequences.
bool ReadWord(ModbusStation& station, int address, int& word) {
  constexpr int kPause = 100;
  if (!station.WriteRegister(kPointer, LowWord(address))) return false;
  station.Pause(kPause);
  if (!station.ReadToWriteBack(kPointed, 1)) return false;
  word = station.Register(kPointed);
  return true;
}

// Without any steps when there is none at that address. False without an answer.
bool ReadSequence(ModbusStation& station, int address, Sequence& sequence) {
  constexpr int kMostIntervals = 8;
  if (!ReadWord(station, address, sequence.count)) return false;
  if (sequence.count == 0) return true;
  if (!ReadWord(station, address + 2, sequence.final_time)) return false;
  for (int i = 0; i < std::min(sequence.count, kMostIntervals); ++i) {
    int seconds = 0;
    if (!ReadWord(station, address + 4 + 2 * i, seconds)) return false;
    if (seconds == 0) break;
    sequence.steps.push_back({1, seconds});
  }
  // The last interval serves all attempts that are left.
  if (!sequence.steps.empty()) {
    sequence.steps.back().attempts += sequence.count - static_cast<int>(sequence.steps.size());
  }
  return true;
}

constexpr QDLeakageRelay::Family kFamilies[] = {{L"AELI", "IDS_00546"},
                                                {L"AELD", "IDS_32295"},
                                                {L"DO", "IDS_32896"},
                                                {L"ST", "IDS_32198"},
                                                {L"RST", "IDS_33815"}};

}  // namespace

QDDriverDeviceQuenby::QDDriverDeviceQuenby()
    : QDTableRelay(TablesOf<kModel>(), {kFrame, 1000}, kChannels, kFamilies) {
  thresholds_ = {0, 30, 100, 300, 500, 1000, 3000};
  delays_ = DefaultDelays();
}

bool QDDriverDeviceQuenby::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(kModelCode, 2)) return false;
  if (probe) return true;
  const uint32_t code = station.Pair(kModelCode) / kModelDivisor;
  if (code < 176 || code > 179) return RefuseModel();
  driver_type_ = code % 2 == 0 ? 1 : kReconnecting;

  Cfg cfg;
  if (!ReadCfgBlock(station, kSetup, cfg)) return false;
  SetPreAlarm(station.Register(kPreAlarm), true);
  Replace(identified_, cfg);
  LearnTables(connection);
  return true;
}

// Each word takes long to read, so an attempt goes on where the last one has ended.
bool QDDriverDeviceQuenby::ReadTables(ModbusStation& station) {
  constexpr int kMost = 12, kSize = 20;
  if (driver_type_ != kReconnecting) return true;
  while (std::ssize(arrived_) <= kMost) {
    Sequence sequence;
    const int address = kSize * (static_cast<int>(arrived_.size()) - 1);
    const bool answered = ReadSequence(station, address, sequence);
    if (!answered && !station.Lacks()) return false;
    if (!answered || sequence.steps.empty()) break;
    arrived_.push_back(std::move(sequence));
  }
  Replace(sequences_, arrived_.size() > 1
                          ? arrived_
                          : DefaultSequences({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}));
  return true;
}

void QDDriverDeviceQuenby::ForgetTables() {
  arrived_ = Sequences(1);  // the first row is none
  Replace(sequences_, {});
}

std::optional<double> QDDriverDeviceQuenby::Threshold(int channel) const {
  return ThresholdAt(Copy(identified_).ChannelThresholdIndex(channel));
}
std::optional<int> QDDriverDeviceQuenby::DelayTime(int channel) const {
  return Row(delays_, Copy(identified_).ChannelDelayIndex(channel));
}
bool QDDriverDeviceQuenby::ChannelReconnectionEnabled(int channel) const {
  return Copy(identified_).ChannelReconnectionEnabled(channel) != 0;
}
int QDDriverDeviceQuenby::ChannelReconnectionSequenceIndex(int channel) const {
  return Copy(identified_).ChannelReconnectionSequenceIndex(channel);
}

std::vector<int> QDDriverDeviceQuenby::Settings() const {
  const Cfg found = Copy(identified_);
  std::vector<int> settings = {PreAlarmType(), static_cast<int>(PreAlarmValue())};
  for (int i = 0; i < kChannels; ++i) {
    settings.insert(settings.end(), {found.ChannelThresholdIndex(i), found.ChannelDelayIndex(i),
                                     found.ChannelReconnectionEnabled(i),
                                     found.ChannelReconnectionSequenceIndex(i)});
  }
  return settings;
}

void QDDriverDeviceQuenby::DecodeMore(int, const ModbusStation& reply) {
  constexpr int kFirstStatusBit = 12;
  if (reply.SaysNothing(0)) return;
  if (reply.Has(kStatusWord)) {
    status_word_ = reply.Register(kStatusWord);
    return;
  }
  for (int i = 0; i < kChannels; ++i) {
    const bool flagged = status_word_ >> (kFirstStatusBit + i) & 1;
    Variable(kFirstState + i)->SetValue(flagged ? 2 : reply.Register(kOutputs) >> i & 1);
  }
}

bool QDDriverDeviceQuenby::WriteCommand(ModbusStation& station, unsigned variable, bool trip) {
  const int bit = 1 << (variable - kFirstCommand);
  return station.WriteRegister(kCommand, trip ? TwoBytes(bit, 0) : TwoBytes(0, bit));
}

bool QDDriverDeviceQuenby::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, request_tries_, [&](QDDriverConnection& connection, QDProgress&) {
    cfg.SetType(static_cast<uint8_t>(DriverType()));
    ModbusStation station = Station(connection);
    if (!station.ReadToWriteBack(kWorkHz, kVersion + 1 - kWorkHz)) return false;
    TakeCfgBlock(station, kSetup, cfg);
    cfg.SetVersion(station.LowByte(kVersion));
    return true;
  });
}

bool QDDriverDeviceQuenby::SetDeviceCfg(CDeviceCfg& cfg) {
  return RequestWrite(2, [&](QDDriverConnection& connection, QDProgress& progress) {
    return WriteSetup(connection, [&](ModbusStation& station) {
      return Attempt(request_tries_, [&] {
        return Reach(progress, 1) && WriteCfgBlock(station, kSetup, cfg) && Reach(progress, 2);
      });
    });
  });
}

bool QDDriverDeviceQuenby::ServiceReadChannel(CChannelCfg& cfg) {
  if (!IsChannel(cfg.Channel())) return false;
  return Request([&](QDDriverConnection& connection, QDProgress&) {
    ModbusStation station = Station(connection);
    Cfg all;
    if (!Attempt(request_tries_, [&] { return ReadCfgBlock(station, kSetup, all); })) return false;
    const int i = cfg.Channel() - 1;
    cfg.SetType(static_cast<uint8_t>(DriverType()));
    cfg.SetThresholdIndex(all.ChannelThresholdIndex(i));
    cfg.SetDelayIndex(all.ChannelDelayIndex(i));
    cfg.SetReconnectionEnabled(all.ChannelReconnectionEnabled(i) != 0);
    cfg.SetReconnectionSequenceIndex(all.ChannelReconnectionSequenceIndex(i));
    cfg.SetPolarity(all.ChannelPolarity(i));
    return true;
  });
}

bool QDDriverDeviceQuenby::ServiceWriteChannel(CChannelCfg& cfg) {
  if (!IsChannel(cfg.Channel())) return false;
  if (!Offers(cfg.ThresholdIndex(), cfg.DelayIndex())) {
    // Rows that the tables lack cannot be written, but a record that leaves them as they are
    // succeeds.
    CChannelCfg present(cfg.Channel());
    return !(Row(thresholds_, cfg.ThresholdIndex()) && Row(delays_, cfg.DelayIndex())) &&
           ServiceReadChannel(present) && present.ThresholdIndex() == cfg.ThresholdIndex() &&
           present.DelayIndex() == cfg.DelayIndex();
  }
  return Request([&](QDDriverConnection& connection, QDProgress&) {
    return WriteSetup(connection, [&](ModbusStation& station) {
      const auto write = [&](int first, uint16_t value) {
        const int address = first + cfg.Channel() - 1;
        return Attempt(kTries, [&] { return station.WriteRegister(address, value); });
      };
      const auto write_threshold = [&] { return write(kThresholds, cfg.ThresholdIndex()); };
      const auto write_delay = [&] { return write(kDelays, cfg.DelayIndex()); };
      // In this order a current that protects people never has a delay, even when the second write
      // fails.
      return cfg.DelayIndex() == 0 ? write_delay() && write_threshold()
                                   : write_threshold() && write_delay();
    });
  });
}
