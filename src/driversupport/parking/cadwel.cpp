#include "driversupport/parking/cadwel.h"

#include "driversupport/devices/common/modbus_station.h"
#include "driversupport/devices/common/model_tables.h"
#include "driversupport/devices/common/variable_places.h"
#include "driversupport/parking/bus_rows.h"
#include "driversupport/parking/heights.h"
#include "driversupport/variable_titles.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/xml/xml_nodes.h"

using namespace bus_command;

namespace {

using Cadwel = QDDriverDeviceCadwel;

constexpr SampleModes kEvents = {kSampleDiscrete, 0, 0};
constexpr VariableRow kRows[] = {
    PlainRow(L"STATE", "33980"),
    Forcible(PlainRow(L"MODE", "33979")),
    Measured(kUnitsDateTime, 6, PlainRow(L"BUSYDATE", "33986")),
    Measured(kUnitsSecond, 0, PlainRow(L"BUSYTIME", "33985")),
    Measured(kUnitsSecond, 0, PlainRow(L"ALARMTIME", "33984")),
    PlainRow(L"ALARM", "33983"),
    PlainRow(L"HANDICAPPED", "33971"),
    StoredAs(0x1000, kMovementsCode, kMovementsRow),
    OccupancyRow(2),
    kBrightnessRow,
    OfferedFor(kFlagDeviceEvents, PlainRow(L"TEVE", "32680", kEvents)),
    OfferedFor(kFlagMovements, PlainRow(L"TMOV", "33982", kEvents)),
};
constexpr VariableGroup kVariables[] = {{kRows}, {kTimeAndStatus}};
enum Index {
  kState = PlaceOf(kVariables, L"STATE"),
  kMode = PlaceOf(kVariables, L"MODE"),
  kBusyDate = PlaceOf(kVariables, L"BUSYDATE"),
  kBusyTime = PlaceOf(kVariables, L"BUSYTIME"),
  kAlarmTime = PlaceOf(kVariables, L"ALARMTIME"),
  kAlarm = PlaceOf(kVariables, L"ALARM"),
  kHandicapped = PlaceOf(kVariables, L"HANDICAPPED"),
  kBright = PlaceOf(kVariables, L"BRIGHT"),
};
constexpr DeviceModel kModel = {driver_type::kCadwel, 0x307E, {}, kVariables, {}};

constexpr QDDateTimeSpan kRecordPeriod(0, 0, 5, 0, 0, 0);

// By Mode.
constexpr struct {
  const wchar_t* word;
  int lamp;  // while the place is free
} kModes[] = {{L"NORMAL", kShowFree}, {L"RESERVED", kShowReserved}, {L"FORBIDDEN", kShowOccupied}};

constexpr KeptNumber::Kind kForcedMode = {
    L"vpm", L"its place of the car park is again of the kind that it is configured for",
    L"its place of the car park may lose the kind that was forced"};

bool IsMode(int mode) { return mode >= 0 && mode < std::ssize(kModes); }
int ModeOrNormal(double value) {
  return IsMode(Truncated(value)) ? Truncated(value) : Cadwel::kNormal;
}

bool HasBrightness(int model, int firmware) { return model == Cadwel::kCadwel3 && firmware >= 12; }

bool HasHeight(int model) { return model == Cadwel::kCadwel2 || model == Cadwel::kCadwel3; }
int Highest(int model) { return model == Cadwel::kCadwel3 ? 400 : 300; }

bool SendDeviceHeight(BusStation& station, int code) {
  return station.Send(kWriteHeight, code) && station.Reply()[0] == 0;
}

}  // namespace

QDDriverDeviceCadwel::QDDriverDeviceCadwel() : QDParkingDevice(TheFamily()) {
  QDDriverDevice::SetPeriod(kRecordPeriod);
  SetNumber(kAlarmTime, 0);
  SetNumber(kAlarm, 0);
}

// Drops the mode that the sensor has by itself. No user has forced it, so it must not be logged as
// a forced value that has not arrived.
QDDriverDeviceCadwel::~QDDriverDeviceCadwel() {
  for (const ForcedValue& forced : TakeForcedValues()) {
    if (forced.index != kMode || forced.value != Number(kMode)) RetryForcedValue(forced);
  }
}

QDParkingDevice::Family QDDriverDeviceCadwel::TheFamily() {
  static constexpr KnownModel kModels[] = {
      {kCadwel1, L"Cadwel1"}, {kCadwel2, L"Cadwel2"}, {kCadwel3, L"Cadwel3"}};
  return {TablesOf<kModel>(), BusStation::kWide, kModels, 1};
}

bool QDDriverDeviceCadwel::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDParkingDevice::VariableValueInfo(index, info)) return false;
  if (index == kBright) info.maximum = 100;
  if (index != kMode) return true;
  const auto offer = [&info](Mode mode, const char* name, const char* colour) {
    info.enum_codes.push_back(mode);
    JoinVarTitle(info.enum_texts.emplace_back(), name, "(", colour, ")");
  };
  const bool handicapped = Number(kHandicapped) > 0;
  offer(kNormal, "IDS_00714", handicapped ? "IDS_33978" : "IDS_33975");
  if (!handicapped) offer(kReserved, "IDS_33973", "IDS_33977");
  offer(kForbidden, "IDS_33974", "IDS_33976");
  return true;
}

bool QDDriverDeviceCadwel::TakesValue(unsigned index, double number) {
  return index != kMode || IsMode(Truncated(number));
}

bool QDDriverDeviceCadwel::CanSetBaudRate() const {
  return Model() == kUnknown || Model() == kCadwel3;
}

bool QDDriverDeviceCadwel::LoadCfg(const XmlNode& node) {
  const bool loaded = QDParkingDevice::LoadCfg(node);
  SetPeriod(kRecordPeriod);
  SetSTDPath(QDMeridaneSetup::Get().DataPath());

  const bool handicapped = IsTrue(node, L"Handicapped");
  const QDWString word = node.Value(L"Mode");
  const Mode mode = word == kModes[kForbidden].word                  ? kForbidden
                    : word == kModes[kReserved].word && !handicapped ? kReserved
                                                                     : kNormal;
  const CSingleLock lock(&mutex_, TRUE);
  usual_mode_ = mode;
  forced_mode_.emplace(kForcedMode, Id(), 2 * mode + handicapped);
  SetNumber(kHandicapped, handicapped);
  SetNumber(kMode, mode);
  AskToForce(kMode, mode);
  SetNumber(kAlarmTime, 0);
  group_.clear();
  for (const XmlNode* address : ChildrenAt(&node, L"Addresses")) {
    group_.push_back(static_cast<WORD>(ReadInt(address->Value())));
  }
  return loaded;
}

bool QDDriverDeviceCadwel::SaveCfg(XmlNode& node) {
  const bool saved = QDParkingDevice::SaveCfg(node);
  SetFlag(node, L"Handicapped", Number(kHandicapped) > 0);
  node.SetValue(L"Mode", kModes[ModeOrNormal(Number(kMode))].word);
  node.EraseTag(L"Addresses");
  for (const int address : Group()) {
    NodeOrNew(node, L"Addresses").NewChild(L"Address")->SetValue(QDFormat(L"%d", address));
  }
  return saved;
}

std::vector<int> QDDriverDeviceCadwel::Group() {
  const CSingleLock lock(&mutex_, TRUE);
  return group_;
}

bool QDDriverDeviceCadwel::IsVirtual() { return !Group().empty(); }

std::vector<int> QDDriverDeviceCadwel::Addresses(const QDDriverConnection& connection) {
  std::vector<int> addresses = IsBehindController(connection) ? std::vector<int>() : Group();
  addresses.insert(addresses.begin(), StNum());
  return addresses;
}

int QDDriverDeviceCadwel::GenerateParkingSetup(std::vector<BYTE>& out) {
  const std::vector<int> group = Group();
  const size_t before = out.size();
  out.push_back(static_cast<BYTE>(group.size() + 1));
  QDParkingDevice::GenerateParkingSetup(out);
  for (const int address : group) {
    out.insert(out.end(), {static_cast<BYTE>(address >> 8), static_cast<BYTE>(address)});
  }
  return static_cast<int>(out.size() - before);
}

bool QDDriverDeviceCadwel::SetAlarmTime(int seconds) {
  if (seconds < 0) return false;
  SetNumber(kAlarmTime, seconds);
  return true;
}

bool QDDriverDeviceCadwel::Start() {
  const CSingleLock lock(&mutex_, TRUE);
  const double handicapped = Number(kHandicapped), alarm_time = Number(kAlarmTime);
  const std::optional<int> forced = forced_mode_ ? forced_mode_->Read() : std::nullopt;
  const double mode = forced && IsMode(*forced) ? *forced : Number(kMode);
  QDParkingDevice::Start();
  SetNumber(kState, kNotAsked);
  ClearStay();
  stay_begin_.Invalidate();
  lost_at_.Invalidate();
  SetNumber(kHandicapped, handicapped);
  SetNumber(kAlarmTime, alarm_time);
  SetNumber(kMode, mode);
  AskToForce(kMode, mode);
  sums_ = {};
  sums_.Restart(Now());
  mode_orders_.Done(OrderTime());
  is_started_ = true;
  return true;
}

void QDDriverDeviceCadwel::Stop() {
  QDParkingDevice::Stop();
  is_started_ = false;
}

bool QDDriverDeviceCadwel::Identified(QDDriverConnection&) {
  if (HasBrightness(Model(), Firmware())) {
    Variable(kBright)->Enable();
  } else {
    Variable(kBright)->Disable();
    SetFlags(Flags() & ~kFlagForcible);
  }
  return true;
}

QDDateTime QDDriverDeviceCadwel::OrderTime() const {
  constexpr int kSecondsBetweenOrders = 7;
  return Now() + QDDateTimeSpan(0, 0, 0, kSecondsBetweenOrders * StNum(), 0, 0);
}

int QDDriverDeviceCadwel::Work(QDDriverConnection& connection) {
  if (const std::optional<int> answer = PrepareWork(connection)) {
    if (Status() == kStatusNotOpen) LoseSight(Now());
    return *answer;
  }
  if (ForcePending()) WorkForceVariables(connection);
  const std::vector<int> addresses = Addresses(connection);
  const std::optional<int> state = AskState(connection, addresses);
  if (!state) return CountFailure();
  // Without power it forgets its mode, and shows a reserved place as free. Nobody notices some
  // seconds of that, so it is told again every five minutes, too.
  const QDDateTime time = OrderTime();
  const bool is_due = mode_orders_.IsDue(time) && Number(kMode) != double{kNormal};
  mode_orders_.Done(time);
  const bool may_have_forgotten = !IsHeard() || is_due;
  TakeState(*state);
  const int answer = CompletePass();
  // The sensors of a group are told the lamp's colour: each would otherwise show what it sees
  // itself.
  if (addresses.size() > 1) {
    const int lamp = *state == kFree ? kModes[ModeOrNormal(Number(kMode))].lamp : kShowOccupied;
    for (const int address : addresses) Station(connection, address).Send(lamp);
  } else if (may_have_forgotten) {
    // The next pass tells it, unless users have asked for another one.
    RetryForcedValue({kMode, Number(kMode)});
  }
  return answer;
}

void QDDriverDeviceCadwel::WorkForceVariables(QDDriverConnection& connection) {
  const auto taken = TakeForcedValues();
  const auto brightness = std::ranges::find(taken, unsigned{kBright}, &ForcedValue::index);
  const bool has_brightness = brightness == taken.end() || !Variable(kBright)->Enabled() ||
                              ForceBrightness(connection, *brightness);
  const auto mode = std::ranges::find(taken, unsigned{kMode}, &ForcedValue::index);
  if (mode == taken.end()) return;
  const int lamp = kModes[Truncated(mode->value)].lamp;
  const bool sent = SendToAll(connection, [lamp](BusStation& one) { return one.Send(lamp); });
  if (Settle(*mode, sent && has_brightness)) KeepMode(Truncated(mode->value));
}

void QDDriverDeviceCadwel::KeepMode(int mode) {
  if (!forced_mode_) return;
  mode == usual_mode_ ? forced_mode_->Forget() : forced_mode_->Write(mode);
}

// Empty when a sensor does not answer.
std::optional<int> QDDriverDeviceCadwel::AskState(QDDriverConnection& connection,
                                                  const std::vector<int>& addresses) {
  for (const int address : addresses) {
    BusStation station = Station(connection, address);
    if (!station.Send(kReadState)) return std::nullopt;
    const int seen = station.Reply()[0];
    if (IsBehindController(connection)) return seen;
    if (seen != 0) return seen + 1;
  }
  return kFree;
}

void QDDriverDeviceCadwel::TakeState(int state) {
  const QDDateTime now = Now();
  const bool was_occupied = HasStay(now);
  const bool comes = state == kOccupied && !was_occupied;
  const bool leaves = state == kFree && was_occupied;
  // The time that nobody has watched does not count as free.
  if (!was_occupied && !fresh_values_ && !IsHeard()) sums_.Restart(now);
  if (state == kOccupied || state == kFree) {
    lost_at_.Invalidate();
  } else {
    LoseSight(now);
  }
  if (comes) {
    stay_begin_ = now;
    sums_.Come(now);
  } else if (leaves) {
    stay_begin_.Invalidate();
    sums_.Leave(now);
  }
  if (comes || leaves) SaveEveRegister(static_cast<State>(state), now);

  const CSingleLock lock(&mutex_, TRUE);
  if (state == kOccupied) ShowStay(now);
  if (state == kFree) ClearStay();
  SetNumber(kState, state);
}

bool QDDriverDeviceCadwel::HasStay(const QDDateTime& now) {
  if (Number(kState) == double{kNotAsked}) FindStay(now);
  if (lost_at_.Valid() && lost_at_ <= now - Period() - Period()) {
    SaveEveRegister(kLost, lost_at_);
    sums_.Lose();
    lost_at_.Invalidate();
    stay_begin_.Invalidate();
    ClearStay();
  }
  return stay_begin_.Valid();
}

void QDDriverDeviceCadwel::LoseSight(const QDDateTime& now) {
  if (stay_begin_.Valid() && !lost_at_.Valid()) lost_at_ = now;
}

void QDDriverDeviceCadwel::FindStay(const QDDateTime& now) {
  const QDDateTime recent = now - Period() - Period();
  const QDDateTime recorded = RecordedUntil(recent, now);
  const std::optional<QDDateTime> begin = StayBefore(now, recorded);
  sums_.Lose();
  if (!begin) return;
  // Its last event or record tells until when it was watched.
  const QDDateTime watched = std::max(*begin, recorded);
  if (watched <= recent || watched > now) return;
  stay_begin_ = *begin;
  lost_at_ = watched;
  sums_.GoOn(*begin);
}

void QDDriverDeviceCadwel::ShowStay(const QDDateTime& now) {
  const int seconds = std::max(0, (now - stay_begin_).TotalSeconds());
  const double limit = Number(kAlarmTime);
  SetNumber(kBusyDate, stay_begin_.UTC2LTC().OleDateTime());
  SetNumber(kBusyTime, seconds);
  SetNumber(kAlarm, limit > 0 && seconds >= limit);
}

void QDDriverDeviceCadwel::ClearStay() {
  for (const Index index : {kBusyDate, kBusyTime, kAlarm}) SetNumber(index, 0);
}

void QDDriverDeviceCadwel::GiveUp(QDDriverConnection&) {
  const QDDateTime now = Now();
  const bool has_stay = HasStay(now);
  if (Number(kState) == double{kLost}) return;
  if (has_stay) {
    LoseSight(now);
  } else {
    SaveEveRegister(kLost, now);
  }
  SetNumber(kState, kLost);
}

bool QDDriverDeviceCadwel::ReadDeviceCfg(BusStation& station, int model, int firmware,
                                         XmlNode& root, QDProgress&) {
  if (HasBrightness(model, firmware) && !ReadBrightness(station, root)) return false;
  if (!HasHeight(model)) return true;
  if (!station.Send(kReadHeight)) return false;
  root.SetValue(L"height/value", ShownHeight(station.Reply()[0], Highest(model)));
  root.SetValue(L"height/minValue", kLowestHeight);
  root.SetValue(L"height/maxValue", Highest(model));
  return true;
}

bool QDDriverDeviceCadwel::SetDeviceCfg(const QDDeviceCfg& cfg) {
  if (!CanRequest() || !cfg.Document().IsOK()) return false;
  const int model = Model();
  const bool with_brightness = cfg.Document().Node(L"brightness");
  const bool with_height = cfg.Document().Node(L"height");
  const int brightness = CfgValue(cfg, L"brightness"), height = CfgValue(cfg, L"height");
  if (with_brightness && !(HasBrightness(model, Firmware()) && IsBrightness(brightness))) {
    return false;
  }
  if (with_height && (!HasHeight(model) || height < kLowestHeight || height > Highest(model))) {
    return false;
  }
  if (!with_brightness && !with_height) return true;
  const auto send_brightness = [&](BusStation& one) { return one.SendBrightness(brightness); };
  const auto send_height = [&](BusStation& one) {
    return SendDeviceHeight(one, HeightCode(height, Highest(model)));
  };
  return RequestWrite(2, [&](QDDriverConnection& connection, QDProgress&) {
    return (!with_brightness || SendToAll(connection, send_brightness)) &&
           (!with_height || SendToAll(connection, send_height));
  });
}

bool QDDriverDeviceCadwel::SetDeviceHeight(int centimetres) {
  return Request([&](QDDriverConnection& connection, QDProgress&) {
    const int code = HeightCode(centimetres, Highest(Model()));
    return SendToAll(connection, [&](BusStation& one) {
      return Attempt(request_tries_, [&] { return SendDeviceHeight(one, code); });
    });
  });
}
