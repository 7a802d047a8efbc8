#include "driversupport/devices/protection/ostrak.h"

#include <cmath>

#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/protection/ostrak_registers.h"
#include "support/driver_types.h"
#include "tools/texts/text_id.h"

using namespace ostrak_register;

namespace {

using enum Raw;

constexpr int kCount = QDLoggingRelay::kChannels;
constexpr int kResetCommand = 16;  // what a state is forced to

// The variables begin with these, eight of each.
enum Kind { kLeakage, kState, kDetected, kOutput, kRemoteTrip, kTrip };
constexpr VariableRow kChannelRows[] = {
    LeakageRow(L"AELI#", "32165 32147#"),        Forcible(PlainRow(L"ST#", "32177 32147#")),
    CurrentRow(L"AELD#", "32167 32147#", 1),     PlainRow(L"DO#", "32203 32147#"),
    Forcible(PlainRow(L"RFC#", "32210 32147#")),
};
constexpr QDLeakageRelay::Family kFamilies[] = {{L"AELI", "IDS_32165"}, {L"ST", "IDS_32177"},
                                                {L"AELD", "IDS_32167"}, {L"DO", "IDS_32203"},
                                                {L"RFC", "IDS_32210"},  {L"HST", "IDS_64431"}};
// The logged trips, which have values in the history only.
constexpr VariableRow Trips(VariableRow row) {
  row.flags = kFlagReport | kFlagStandard;
  return row;
}
constexpr VariableRow kOstrakTrips[] = {
    Trips(CurrentRow(L"HST#", "64431 32147#", 3, kMaximumOnly))};
constexpr VariableRow kPelmarTrips[] = {Trips(PlainRow(L"HST#", "64431 32147#", kMaximumOnly, 3))};
constexpr VariableRow kGeneralRows[] = {PlainRow(L"DO0", "32190"), PlainRow(L"WM", "32197")};

constexpr std::array<VariableGroup, 4> VariablesWith(std::span<const VariableRow> trips) {
  return {{{kChannelRows, ValueKind::kInstant, 1, kCount},
           {trips, ValueKind::kInstant, 1, kCount},
           {kGeneralRows},
           {kTimeAndStatusForEvents}}};
}
constexpr auto kOstrakVariables = VariablesWith(kOstrakTrips);
constexpr auto kPelmarVariables = VariablesWith(kPelmarTrips);

constexpr Field kChannelFields[] = {{2, L"AELI#", kU16, 0.001},
                                    {10, L"ST#", kU16},
                                    {19, L"AELD#", kU16, 0.001},
                                    {31, L"DO#", kU16}};
constexpr Field kGeneralFields[] = {{18, L"DO0", kU16}, {28, L"WM", kU16}};
constexpr Field kRemoteTripField[] = {{kRemoteTrips, L"RFC#", kU16}};
constexpr int kTripBlock = 2;  // the log of trips says what it reads
constexpr Block kBlocks[] = {
    {4, 0, 39, {{RunAt(kChannelFields, 0, kCount, 1), {kGeneralFields}}}},
    {4, kRemoteTrips, kCount, {{RunAt(kRemoteTripField, 0, kCount, 1)}}},
    {4, 0, 0},
};

constexpr int kRates[] = {4800, 9600, 19200};
constexpr UnitGroup kUnits[] = {{L"AEL", true, 0, L"AELI# AELD#"}};

constexpr DeviceModel Describe(const wchar_t* type, uint32_t code,
                               std::span<const VariableGroup> variables, const char* file_tag,
                               std::span<const UnitGroup> units) {
  return {.type = type,
          .flags = kRelayFlags,
          .rates = kRates,
          .variables = variables,
          .blocks = kBlocks,
          .identity = {4, kModelCode, 1'000'000, code},
          .file_tag = file_tag,
          .header = kRelayHeader,
          .units = units,
          .switches = L"DO0 DO#"};
}
constexpr DeviceModel kOstrak =
    Describe(driver_type::kOstrak, 395, kOstrakVariables, "DrvOstrak", kUnits);
constexpr DeviceModel kPelmar =
    Describe(driver_type::kPelmar, 338, kPelmarVariables, "DrvPelmar", {});

}  // namespace

QDDriverDeviceOstrak::QDDriverDeviceOstrak()
    : QDLoggingRelay(TablesOf<kOstrak>(),
                     {.lowest_version = 0, .attempts = 2, .has_work_modes = true}) {}

QDDriverDevicePelmar::QDDriverDevicePelmar()
    : QDLoggingRelay(TablesOf<kPelmar>(),
                     {.lowest_version = 510, .attempts = 3, .has_work_modes = false}) {}

QDLoggingRelay::QDLoggingRelay(const ModelTables& tables, const Variant& variant)
    : QDLeakageRelay(tables, variant.attempts, kChannels, kFamilies),
      variant_(variant),
      trips_(*this, Model().file_tag, kTrip * kChannels) {}

bool QDLoggingRelay::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDLeakageRelay::VariableValueInfo(index, info)) return false;
  const unsigned kind = index / kChannels;
  if (!info.forcing) {
    if (kind == kState) {
      int code = 0;
      for (int text : {32262_text, 32263_text, 32264_text, 32265_text})
        AddChoice(info, code++, text);
    }
    return kind == kLeakage || kind == kDetected || !info.enum_codes.empty();
  }
  if (kind == kState) AddChoice(info, kResetCommand, 32168_text);
  if (kind == kRemoteTrip) {
    AddChoice(info, 0, 712_text);
    AddChoice(info, 1, 711_text);
  }
  return kind == kState || kind == kRemoteTrip;
}

bool QDLoggingRelay::TakesValue(unsigned index, double number) {
  return index / kChannels == kState ? std::trunc(number) == kResetCommand : !std::isnan(number);
}

bool QDLoggingRelay::Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) {
  const std::vector<WantedVariable> wanted = WantedVariables(data.Info(), *this);
  const auto is_trip = [this](const WantedVariable& v) { return trips_.IsTripVariable(v.index); };
  if (std::ranges::any_of(wanted, is_trip)) trips_.LoadHistoric(data, from, to);
  return std::ranges::all_of(wanted, is_trip) || QDLeakageRelay::Load(data, from, to);
}

bool QDLoggingRelay::ReadVersion(QDDriverConnection& connection, bool probe) {
  if (!QDLeakageRelay::ReadVersion(connection, probe)) return false;
  if (probe) return true;
  ModbusStation station = Station(connection);
  // It has just answered, and one lost reply is no silence.
  const auto ask = [&station](int address) {
    return Attempt(2, [&] { return station.ReadRegisters(address, 1); });
  };
  if (variant_.lowest_version > 0 &&
      (!ask(kVersion) || station.Register(kVersion) < variant_.lowest_version)) {
    return false;
  }

  if (!station.ReadToWriteBack(kReconnection, kReconnectionSize)) return false;
  has_reconnection_ = station.Register(kReconnection) == kReconnectionOn;
  for (int i = 0; i < kChannels; ++i) {
    found_[i].reconnects = has_reconnection_ && station.Register(kReconnectionNumbers + i) != 0;
  }
  if (!ask(kWriteIndex)) return false;
  trips_.SetWriteIndex(station.Register(kWriteIndex));

  const auto read = [&](int address, std::atomic<int>& value) {
    if (!station.ReadToWriteBack(address, 1)) return false;
    value = station.Register(address);
    return true;
  };
  if (!read(kUserCurrent, user_current_) || !read(kUserDelay, user_delay_)) return false;
  if (!station.ReadToWriteBack(kTypes, 2 * kChannels)) return false;
  for (int i = 0; i < kChannels; ++i) {
    TakeChannel(i, station.Register(kTypes + i), station.Register(kThresholdValues + i));
  }
  if (!read(kPreAlarmThreshold, pre_alarm_)) return false;
  if (variant_.has_work_modes) {
    if (!station.ReadToWriteBack(kWorkModes, 2 * kChannels)) return false;
    for (int i = 0; i < kChannels; ++i) {
      found_[i].work_mode = station.Register(kWorkModes + i) != 0;
      found_[i].latch = station.Register(kLatches + i) == 0;
    }
  }
  return true;
}

void QDLoggingRelay::TakeChannel(int i, int type, int threshold) {
  if (type > 2) type = 1;
  // The register of a channel of type 2 holds a threshold either as it is or as a tenth of it, but
  // the user's own current always as it is.
  const auto is_tenfold = [threshold](int entry) { return 10 * entry == threshold; };
  if (type == 2 && threshold != user_current_ && std::ranges::none_of(kThresholds, is_tenfold)) {
    threshold *= 10;
  }
  found_[i].type = type;
  found_[i].milliamperes = threshold;
  for (int kind = kLeakage; kind < kTrip; ++kind) EnableVariable(kind * kChannels + i, type != 0);
  for (int kind : {kLeakage, kDetected}) {
    Variable(kind * kChannels + i)->SetUserUnits(type == 1 ? -3 : 0, type == 1 ? 0 : 2);
  }
}

std::vector<int> QDLoggingRelay::Settings() const {
  std::vector<int> settings = {pre_alarm_, user_current_, user_delay_};
  for (const FoundChannel& channel : found_) {
    settings.insert(settings.end(), {channel.type, channel.milliamperes, channel.work_mode,
                                     channel.reconnects, channel.latch});
  }
  return settings;
}

void QDLoggingRelay::WriteForcedOutputs(QDDriverConnection& connection) {
  ModbusStation station = Station(connection);
  std::vector<ForcedValue> remote_trips;
  const auto taken = TakeForcedValues();
  for (const ForcedValue& forced : taken) {
    if (forced.index / kChannels == kRemoteTrip) {
      remote_trips.push_back(forced);
    } else if (!station.WriteRegister(kResets + forced.index % kChannels, kCommand)) {
      NotForced(forced, station.Lacks());
    }
  }
  if (remote_trips.empty()) return;
  // The writes that have arrived are taken over, even when others have failed.
  std::vector<std::pair<ForcedValue, bool>> missed;  // and whether the relay has refused it
  const bool taken_over = Edit(connection, 1, [&](ModbusStation& edited) {
    for (const ForcedValue& forced : remote_trips) {
      const auto value = static_cast<int>(std::clamp<double>(forced.value, INT16_MIN, UINT16_MAX));
      if (edited.WriteRegister(kRemoteTrips + forced.index % kChannels, LowWord(value))) continue;
      missed.emplace_back(forced, edited.Lacks());
    }
    return true;
  });
  if (taken_over) {
    for (const auto& [forced, refused] : missed) NotForced(forced, refused);
  } else {
    for (const ForcedValue& forced : remote_trips) NotForced(forced, edit_refused_);
  }
}

bool QDLoggingRelay::SkipsBlock(int block) const {
  return block == kTripBlock && trips_.BatchSize() < 1;
}

int QDLoggingRelay::ReadBlock(QDDriverConnection& connection) {
  ModbusStation station = Station(connection);
  if (reset_all_.exchange(false) && !station.WriteRegister(kResetAll, kCommand)) reset_all_ = true;
  if (step_ != kTripBlock) return QDLeakageRelay::ReadBlock(connection);
  return trips_.ReadEvents(station) ? BlockDone(connection) : CountFailure();
}

void QDLoggingRelay::DecodeMore(int, const ModbusStation& reply) {
  if (reply.Has(kWriteIndex)) trips_.SetWriteIndex(reply.Register(kWriteIndex));
}

bool QDLoggingRelay::EndCycle(QDDriverConnection&, int&) {
  trips_.SaveEvents();
  return true;
}
