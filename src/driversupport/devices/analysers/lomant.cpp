#include "driversupport/devices/analysers/lomant.h"

#include <thread>

#include "driversupport/devices/common/cfg_block.h"

namespace {

using Cfg = QDDriverDeviceLomant::CDeviceCfg;

constexpr int kNoReading = 1000;  // in place of an alarm's value or date

// The variables of an alarm: its value, state and relay; or the steps' states, whether they are
// shut, and the relay.
struct VariableRun {
  int first, count;
};
VariableRun VariablesOf(int alarm) {
  constexpr int kOfMeasured = 3, kOfSteps = 2 * kLomantSteps + 1;
  const ModelTables& tables = LomantTables();
  if (alarm < kLomantMeasuredAlarms) {
    return {tables.Place(L"ALARM_TEMP_VALUE") + alarm * kOfMeasured, kOfMeasured};
  }
  const bool leakage = alarm == kLomantMeasuredAlarms;
  return {tables.Place(leakage ? L"ALARM_LEAKAGE_C1_OUT" : L"ALARM_LOSTIC_C1_OUT"), kOfSteps};
}

bool WriteClock(ModbusStation& station) {
  const QDDateTime now = QDDateTime::LTC();
  return station.WriteRegisters(
      0xE300, {LowWord(now.Day()), LowWord(now.Month()), LowWord(now.Year()), LowWord(now.Hour()),
               LowWord(now.Minute()), LowWord(now.Second())});
}

// Small differences are left alone.
bool CheckClock(ModbusStation& station) {
  constexpr int kClock = 0x30A0;
  constexpr QDDateTimeSpan kTolerated(0, 0, 5, 0, 0, 0);
  if (!station.ReadRegisters(kClock, 6)) return false;
  const auto field = [&](int place) { return station.Register(kClock + place); };
  const QDDateTime theirs(field(2), field(1), field(0), field(3), field(4), field(5), 0, 0);
  return (theirs.Valid() && (QDDateTime::LTC() - theirs).Abs() <= kTolerated) ||
         WriteClock(station);
}

constexpr CfgField<Cfg> kAlarmFields[] = {
    CFG_REGISTER(Cfg, AlarmHigh, 0x3200, kCfgPair),
    CFG_REGISTER(Cfg, AlarmLow, 0x3202, kCfgPair),
    CFG_REGISTER(Cfg, AlarmDelay, 0x3204, kCfgPair),
    CFG_REGISTER(Cfg, AlarmOutput, 0x3206, kCfgPair),
    CFG_REGISTER(Cfg, AlarmRelay, 0x3208, kCfgPair),
};
constexpr CfgBlock<Cfg> kAlarm = {0x3200, 10, kAlarmFields, 16};

bool WriteDeviceCfg(ModbusStation& station, QDProgress& progress, const Cfg& cfg) {
  // The regulator needs it to keep what was written.
  constexpr std::chrono::milliseconds kPause(100);
  for (int alarm = 0; alarm < kLomantAlarms; ++alarm) {
    progress.SetPos(alarm);
    if (!WriteCfgBlock(station, kAlarm, cfg, alarm)) return false;
    std::this_thread::sleep_for(kPause);
  }
  return true;
}

constexpr CfgField<Cfg> kFields[] = {
    CFG_REGISTER(Cfg, Version, 0x3010, kCfgWord),
    CFG_REGISTER(Cfg, PrimaryVoltage, 0x3070, kCfgPair),
    CFG_REGISTER(Cfg, SecondaryVoltage, 0x3072, kCfgPair),
    CFG_REGISTER(Cfg, PrimaryCurrent, 0x3074, kCfgPair),
    CFG_REGISTER(Cfg, SecondaryCurrent, 0x3076, kCfgPair),
    CFG_REGISTER(Cfg, PrimaryCurrent_C, 0x30C0, kCfgWord),
    CFG_REGISTER(Cfg, SecondaryCurrent_C, 0x30C1, kCfgWord),
    CFG_REGISTER(Cfg, CurrentConfig, 0x30D0, kCfgWord, 3),
    CFG_REGISTER(Cfg, CurrentDir, 0x30D3, kCfgWord, 3),
    CFG_REGISTER(Cfg, CurrentSequence, 0x30D6, kCfgWord),
    CFG_REGISTER(Cfg, DisplayContrast, 0x30E0, kCfgWord),
    CFG_REGISTER(Cfg, DisplayLcdOff, 0x30E1, kCfgWord),
    CFG_REGISTER(Cfg, DisplayBacklight, 0x30E2, kCfgWord),
    CFG_REGISTER(Cfg, DisplayLanguage, 0x30E3, kCfgWord),
    CFG_REGISTER(Cfg, CapacitorPower, 0x30F0, kCfgWord, Cfg::kCapacitors),
    CFG_REGISTER(Cfg, CapacitorPowerDecimal, 0x30FE, kCfgWord, Cfg::kCapacitors),
    CFG_REGISTER(Cfg, CapacitorPowerUnit, 0x310C, kCfgWord),
    CFG_REGISTER(Cfg, CapacitorVoltage, 0x310D, kCfgWord),
    CFG_REGISTER(Cfg, CapacitorVoltageDecimal, 0x310E, kCfgWord),
    CFG_REGISTER(Cfg, CapacitorVoltageUnit, 0x310F, kCfgWord),
    CFG_REGISTER(Cfg, CapacitorConnection, 0x3110, kCfgWord),
    CFG_REGISTER(Cfg, CapacitorCompensation, 0x3111, kCfgWord),
    CFG_REGISTER(Cfg, TimeOn, 0x3120, kCfgWord),
    CFG_REGISTER(Cfg, TimeOff, 0x3121, kCfgWord),
    CFG_REGISTER(Cfg, TimeRec, 0x3122, kCfgWord),
    CFG_REGISTER(Cfg, CosineValue, 0x3130, kCfgWord),
    CFG_REGISTER(Cfg, CosineType, 0x3131, kCfgWord),
};
// What is read of the set-up before the alarms, in this order.
constexpr CfgBlock<Cfg> kSetupBlocks[] = {
    {0x3010, 1, kFields},  {0x3070, 8, kFields}, {0x30C0, 2, kFields}, {0x30E0, 4, kFields},
    {0x30F0, 34, kFields}, {0x3120, 3, kFields}, {0x3130, 2, kFields}, {0x30D0, 7, kFields},
};

bool ReadDeviceCfg(ModbusStation& station, QDProgress& progress, Cfg& cfg) {
  int position = 0;
  for (const CfgBlock<Cfg>& block : kSetupBlocks) {
    if (!ReadCfgBlock(station, block, cfg) || !Reach(progress, ++position)) return false;
  }
  for (int alarm = 0; alarm < kLomantAlarms; ++alarm) {
    if (!ReadCfgBlock(station, kAlarm, cfg, alarm) || !Reach(progress, ++position)) return false;
  }
  return true;
}

}  // namespace

QDDriverDeviceLomant::QDDriverDeviceLomant() : QDModelDevice(LomantTables()) {
  constexpr std::pair<const wchar_t*, const wchar_t*> kOwnUnits[] = {
      {L"ALARM_TEMP_VALUE", L"\u00B0C"},
      {L"ALARM_THDV_VALUE", L"%"},
      {L"ALARM_THDIXI_VALUE", L"A"},
      {L"ALARM_THDISTEP_VALUE", L"%"},
      {L"ALARM_THDIC_VALUE", L"%"}};
  for (const auto& [name, units] : kOwnUnits)
    Variable(name)->SetMeasureUnits(RegisterUnitsText(units));
  EnableVariables(L"ARM#AC* ARMAC*", false);
  for (int alarm = 0; alarm < kLomantMeasuredAlarms; ++alarm)
    Variable(Tables().Place(L"ALARM_TEMP_DT") + alarm)->SetValue(0);
  Variable(L"ALARM_RELAY")->SetValue(2);
  Variable(L"VDTTM")->SetValue(0);
}

bool QDDriverDeviceLomant::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(0x3030, 20)) return false;
  if (probe) return true;
  if (station.Byte(3) != '4' || station.Byte(4) != '7' || station.Byte(5) != '4')
    return RefuseModel();
  if (!ReadModelClass(station)) return false;
  has_harmonics_ = true;
  constexpr int kTries = 3;  // one lost reply is no silence
  for (int alarm = 0; alarm < kLomantAlarms; ++alarm) {
    if (!Attempt(kTries, [&] { return ReadAlarmSetup(station, alarm); })) return false;
  }
  return Attempt(kTries, [&] { return CheckClock(station); });
}

bool QDDriverDeviceLomant::ReadModelClass(ModbusStation& station) {
  constexpr int kModel = 0x3050, kClasses = 9;
  constexpr int kStepsOfClass[] = {0, 8, 14};
  if (!station.ReadToWriteBack(kModel, 1)) return false;
  if (const int found = station.Register(kModel) / 10; found < kClasses) model_class_ = found;
  for (int step = 0; step < kLomantSteps; ++step) {
    EnableVariable(Tables().Place(L"C1") + step, step < kStepsOfClass[model_class_ % 3]);
  }
  return true;
}

bool QDDriverDeviceLomant::ReadAlarmSetup(ModbusStation& station, int alarm) {
  Cfg cfg;
  if (!ReadCfgBlock(station, kAlarm, cfg, alarm)) return false;
  const int found[] = {cfg.AlarmHigh(alarm), cfg.AlarmLow(alarm), cfg.AlarmOutput(alarm),
                       cfg.AlarmRelay(alarm)};
  auto& known = alarms_[alarm].setup;
  const bool changed = !std::equal(known.begin(), known.end(), found);
  std::ranges::copy(found, known.begin());

  const VariableRun variables = VariablesOf(alarm);
  if (changed && alarm < kLomantMeasuredAlarms) {
    CSingleLock lock(&mutex_, TRUE);
    Variable(variables.first)->ResetValue();
    alarms_[alarm].last_reading = NAN;
  }
  for (int i = 0; i < variables.count; ++i) {
    EnableVariable(variables.first + i, cfg.AlarmOutput(alarm) != 0);
  }
  return true;
}

// The screen shows how the alarms are set.
size_t QDDriverDeviceLomant::Offer() const {
  size_t offer = QDModelDevice::Offer();
  for (const Alarm& alarm : alarms_) {
    for (const int setting : alarm.setup) offer = 31 * offer + setting;
  }
  return offer;
}

void QDDriverDeviceLomant::LoseValues() {
  for (Alarm& alarm : alarms_) alarm.last_reading = NAN;
  QDModelDevice::LoseValues();
}

bool QDDriverDeviceLomant::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                     int baud) {
  constexpr int kTries = 3, kLine = 0x3090, kFallback = 1;
  const int wanted = RateCode(baud);
  if (baud != 0 && wanted < 0) return false;
  ModbusStation regulator = Station(connection);
  if (!Attempt(kTries, [&] { return regulator.ReadToWriteBack(kLine, 6); })) return false;
  const int present = regulator.Register(kLine + 2);
  if (station < 1 && (baud == 0 || wanted == present)) return true;

  int code = baud == 0 ? present : wanted;
  if (code >= std::ssize(Model().rates)) code = kFallback;
  const uint16_t settings[] = {0, TwoBytes(0, station < 1 ? StNum() : station), LowWord(code), 0, 0,
                               0};
  return Attempt(kTries, [&] { return regulator.WriteRegisters(kLine, settings); });
}

void QDDriverDeviceLomant::DecodeMore(int block, const ModbusStation& reply) {
  const int at = Model().blocks[block].start, id = Model().blocks[block].id;
  if (id >= kLomantDateBlock) {
    DecodeAlarmDate(reply, at, id - kLomantDateBlock);
  } else if (const int alarm = id - kLomantAlarmBlock; alarm >= 0) {
    alarm < kLomantMeasuredAlarms ? DecodeMeasuredAlarm(reply, at, alarm)
                                  : DecodeStepAlarm(reply, at, alarm);
  }
}

// Two readings, of which one may be missing; then the state and the relay.
void QDDriverDeviceLomant::DecodeMeasuredAlarm(const ModbusStation& reply, int at, int alarm) {
  constexpr double kScales[kLomantMeasuredAlarms] = {1, 1, 0.1, 1, 0.1, 0.1, 1, 0.01, 1};
  constexpr uint32_t kRaised = 2;
  const int first = VariablesOf(alarm).first;
  Variable(first + 1)->SetValue(reply.Pair(at + 6));
  Variable(first + 2)->SetValue(reply.Pair(at + 8));
  if (reply.Pair(at + 6) != kRaised) return Variable(first)->Reset();

  const int32_t one = reply.SignedPair(at), other = reply.SignedPair(at + 2);
  const int32_t value = one == kNoReading ? other : one;
  if (value == kNoReading) return;
  Variable(first)->SetValue(value * kScales[alarm]);
  alarms_[alarm].last_reading = value * kScales[alarm];
}

// Two states of each step: 2 has raised the alarm, 1 is watched.
void QDDriverDeviceLomant::DecodeStepAlarm(const ModbusStation& reply, int at, int alarm) {
  const int first = VariablesOf(alarm).first;
  for (int step = 0; step < kLomantSteps; ++step) {
    const int one = reply.Register(at + step), other = reply.Register(at + kLomantSteps + step);
    const int shut = one == 2 ? 1 : other == 2 ? 2 : 0;
    Variable(first + step)->SetValue(shut != 0 ? 2 : one == 1 && other == 1);
    Variable(first + kLomantSteps + step)->SetValue(shut);
  }
  Variable(first + 2 * kLomantSteps)->SetValue(reply.Register(at + 2 * kLomantSteps) == 1);
}

void QDDriverDeviceLomant::DecodeAlarmDate(const ModbusStation& reply, int at, int alarm) {
  const uint32_t packed = reply.Pair(reply.Pair(at) == kNoReading ? at + 2 : at);
  if (packed == kNoReading) return;
  const auto bits = [packed](int lowest, int count) {
    return static_cast<int>(packed >> lowest & ((1u << count) - 1));
  };
  const QDDateTime date(2000 + bits(26, 6), bits(22, 4), bits(17, 5), bits(12, 5), bits(6, 6),
                        bits(0, 6), 0, 0);
  Variable(Tables().Place(L"ALARM_TEMP_DT") + alarm)
      ->SetValue((date.Valid() ? date : QDDateTime::LTC()).OleDateTime());
}

bool QDDriverDeviceLomant::GetDeviceCfg(CDeviceCfg& cfg) {
  constexpr int kSteps = std::ssize(kSetupBlocks) + kLomantAlarms;
  return RequestRecord(cfg, kSteps, [&](QDDriverConnection& connection, QDProgress& progress) {
    cfg.SetModel(model_class_);
    cfg.SetNumSerie(0);
    cfg.SetDataPeriod(Period().TotalSeconds() / 60);
    ModbusStation station = Station(connection);
    return ReadDeviceCfg(station, progress, cfg);
  });
}

bool QDDriverDeviceLomant::SetDeviceCfg(CDeviceCfg& cfg) {
  return RequestWrite(kLomantAlarms, [&](QDDriverConnection& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    version_pending_ = true;  // also when only a part arrives
    if (!Attempt(request_tries_, [&] { return WriteDeviceCfg(station, progress, cfg); }))
      return false;
    CSingleLock lock(&mutex_, TRUE);
    LoseValues();  // also what raised the alarms last
    ResetVariablesValue();
    SetStatus(kStatusStarting);
    step_ = 0;
    fresh_values_ = false;
    return true;
  });
}

bool QDDriverDeviceLomant::SendDeviceClock() {
  return Request([this](QDDriverConnection& connection, QDProgress&) {
    ModbusStation station = Station(connection);
    return Attempt(request_tries_, [&] { return WriteClock(station); });
  });
}

bool QDDriverDeviceLomant::SendDeviceReset(int) {
  return RequestReset(0x3020, Tables().Counters(), 15);
}
