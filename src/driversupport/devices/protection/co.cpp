#include "driversupport/devices/protection/co.h"

#include <map>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/counters/counter_readings.h"
#include "driversupport/devices/protection/co_tables.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace co;

namespace {

constexpr int kColdest = -40;  // what a temperature's byte of 0 means
constexpr int kFirstSetting = 15;

// Empty unless each of them is a number in its range.
std::vector<uint16_t> SettingsOf(const XmlDocument& document) {
  std::vector<uint16_t> values;
  for (const auto& setting : kSettings) {
    const XmlNode* node = document.IsOK() ? document.Root()->Node(setting.element) : nullptr;
    const std::optional<int> value = node ? setting.Read(node->Value(L"value")) : std::nullopt;
    if (!value) return {};
    values.push_back(static_cast<uint16_t>(*value));
  }
  return values;
}

bool ReadInformation(ModbusStation station, QDProgress& progress, XmlNode& node) {
  if (!Reach(progress, 0) || !station.ReadRegisters(0, 4)) return false;
  node.SetValue(L"serial", station.SignedPair(0));
  node.SetValue(L"version", QDFormat(L"%.1f", station.HighByte(2) / 10.0).Text());
  node.SetValue(L"sensors", int{station.LowByte(2)});
  node.SetValue(L"analogicSensors", int{station.HighByte(3)});
  node.SetValue(L"conventionalSensors", int{station.LowByte(3)});
  if (!Reach(progress, 1) || !station.ReadToWriteBack(kFirstSetting, kSettingCount)) {
    return false;
  }
  int address = kFirstSetting;
  for (const auto& setting : kSettings) {
    node.SetValue(setting.element, int{station.Register(address++)});
  }
  if (!station.ReadRegisters(kStatusWord, 3)) return false;
  node.SetValue(L"status", int{station.Register(kStatusWord)});
  node.SetValue(L"pwm", int{station.Register(21)});
  return Reach(progress, 2);
}

}  // namespace

QDDriverDeviceCO::QDDriverDeviceCO() : QDModelDevice(TablesOf<co::kModel>()) {
  const int ppm = RegisterUnitsText(L"ppm");
  for (int index : {kGas, kMaxGas, kMinGas, kAlarmLevel, kExt1Level, kExt2Level}) {
    Variable(index)->SetMeasureUnits(ppm);
  }
  for (int sensor = 1; sensor <= kSensors; ++sensor) {
    Variable(IndexOf(kSensorGas, sensor))->SetMeasureUnits(ppm);
    for (int family = 0; family < kFamilies; ++family) Variable(IndexOf(family, sensor))->Disable();
  }
  Variable(kFan)->SetMeasureUnits(RegisterUnitsText(L"%"));
  SetTemperatureUnit(false);
}

void QDDriverDeviceCO::SetTemperatureUnit(bool fahrenheit) {
  fahrenheit_ = fahrenheit;
  const int units = RegisterUnitsText(fahrenheit ? L"°F" : L"°C");
  for (int i = 0; i < NVars(); ++i) {
    if (IsTemperature(i)) Variable(i)->SetMeasureUnits(units);
  }
}

void QDDriverDeviceCO::UpdateUserUnits(const XmlNode& node) {
  const XmlNode* unit = node.Node(L"Unit?Name=TI?");
  if (!unit) return;
  const int factor = ReadInt(unit->Value(L"Factor", L"500"));
  if (factor == 0 || factor == 1) SetTemperatureUnit(factor == 1);
}

double QDDriverDeviceCO::InUsersUnit(int index, double value) const {
  return fahrenheit_ && IsTemperature(index) ? value * 9 / 5 + 32 : value;
}

bool QDDriverDeviceCO::ReadLast(unsigned index, QDValue& last, bool& is_present) {
  if (!QDModelDevice::ReadLast(index, last, is_present)) return false;
  last.SetNumeric(InUsersUnit(index, last.Numeric()));
  return true;
}

bool QDDriverDeviceCO::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  // Its outputs are commands, not switches.
  if (!QDDriverDevice::VariableValueInfo(index, info)) return false;
  if (index >= kAlarmLevel && index <= kExt2Level) {
    info.minimum = kLowestLevel;
    info.maximum = kHighestLevel;
  }
  const auto offer = [&info](int code, int text) {
    info.enum_codes.push_back(code);
    info.enum_texts.push_back(QDFormat("<textId>IDS_%05d</textId>", text));
  };
  for (int mode = 0; index == kMode && mode < kModes; ++mode) offer(mode, kModeTexts[mode]);
  if (index == kTest) offer(1, 34606_text);
  if (index == kResetCounters) offer(1, 34608_text);
  return true;
}

bool QDDriverDeviceCO::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  // One that is away is asked once: its line waits for each question.
  if (!station.ReadIdentity(0, 4)) return false;
  if (probe) {
    TakeSerialNumber(station.Pair(0));
    return true;
  }
  if (!station.ReadToWriteBack(0, 4)) return false;
  // A gateway that has not heard it would leave it without sensors, and count all of its alarms.
  if (station.Pair(2) == 0 || IsNoReading(station.Register(2), 16, true)) return RefuseModel();
  TakeSerialNumber(station.Pair(0));
  entries_ = station.LowByte(2);
  analogue_count_ = station.HighByte(3);
  conventional_count_ = station.LowByte(3);

  std::map<int, bool> conventional;  // by the sensor's number
  for (int block = 1; !SkipsBlock(block); ++block) {
    const int start = Model().blocks[block].start;
    if (!station.ReadIdentity(start, BlockCount(block))) return false;
    for (int at = start; station.Has(at); at += kEntrySize) {
      conventional[station.HighByte(at)] = station.LowByte(at) != 0;
    }
  }
  for (int sensor = 1; sensor <= kSensors; ++sensor) {
    CSingleLock lock(&mutex_, TRUE);
    const bool present = conventional.contains(sensor);
    if (present) Variable(IndexOf(kSensorType, sensor))->SetValue(conventional[sensor]);
    for (int family = 0; family < kFamilies; ++family) {
      EnableVariable(IndexOf(family, sensor), present);
    }
  }
  QDMeridaneSetup::Get().InvalidateStatusTreeId();
  return true;
}

bool QDDriverDeviceCO::IsPresent(int sensor) const {
  return Variable(IndexOf(kSensorType, sensor))->Enabled();
}

bool QDDriverDeviceCO::SetupStnumFromSerialNumber(QDDriverConnection& connection, int station,
                                                  uint32_t serial_number, int) {
  constexpr int kEverybody = 0, kAssignStation = 100;
  const auto byte = [serial_number](int shift) {
    return static_cast<BYTE>(serial_number >> shift);
  };
  const BYTE data[] = {0, byte(24), byte(16), byte(8), byte(0), static_cast<BYTE>(station)};
  QDModBusTransaction broadcast;
  broadcast.WriteRegisters(kEverybody, 0, sizeof data / 2, data, kAssignStation);
  connection.DoTransaction(broadcast, true);
  return true;
}

int QDDriverDeviceCO::BlockCount(int block) const {
  if (block == 0) return QDModelDevice::BlockCount(block);
  return kEntrySize * std::min(kBlockEntries, entries_ - kBlockEntries * (block - 1));
}

void QDDriverDeviceCO::DecodeMore(int block, const ModbusStation& reply) {
  if (reply.SaysNothing()) return;
  if (block == 0) return DecodeGeneral(reply);
  for (int at = Model().blocks[block].start; reply.Has(at); at += kEntrySize)
    DecodeSensor(reply, at);
}

void QDDriverDeviceCO::DecodeGeneral(const ModbusStation& reply) {
  constexpr int kNoSensor = 1 << 6;
  Variable(L"CPALARM")->SetValue(reply.HighByte(6));
  Variable(L"CPFAIL")->SetValue(reply.LowByte(6));
  Variable(L"CPEXT1")->SetValue(reply.HighByte(9));
  Variable(L"CPEXT2")->SetValue(reply.LowByte(9));
  const int status = reply.Register(kStatusWord);
  Variable(L"MUTE_CO")->SetValue(status == 0 ? 2 : status & 1);
  // Without a sensor these registers tell nothing, and what the period has measured stays. Users
  // see the extremes of this moment; only the record has those of the period.
  const auto measure = [&](int index, int value) {
    const bool is_measured = (status & kNoSensor) == 0;
    is_measured ? Variable(index)->SetValueAnew(value) : Variable(index)->ResetValue();
  };
  measure(kMaxTemperature, kColdest + reply.HighByte(13));
  measure(kTemperature, kColdest + reply.LowByte(13));
  measure(kMinTemperature, kColdest + reply.LowByte(14));
  measure(kMaxGas, reply.Register(10));
  measure(kGas, reply.Register(11));
  measure(kMinGas, reply.Register(12));
}

void QDDriverDeviceCO::DecodeSensor(const ModbusStation& reply, int at) {
  const int sensor = reply.HighByte(at);
  if (sensor == 0) return;
  const auto set = [&](Family family, int value) {
    Variable(IndexOf(family, sensor))->SetValue(value);
  };
  const int status = reply.HighByte(at + 1), level = status & kAlarm;
  set(kSensorTemperature, kColdest + reply.LowByte(at + 1));
  set(kSensorGas, reply.Register(at + 2));
  set(kSensorSilent, (status & kSilent) != 0);
  set(kSensorFault, (status & kFault) != 0);
  set(kSensorAtRest, level == kAtRest);
  set(kSensorAlarm, level == kAlarm);
  set(kSensorExt2, level == kExt2);
  set(kSensorExt1, level == kExt1);
  set(kSensorStatus, status & kSilent ? int{kSilent} : status & kFault ? int{kFault} : level);
}

void QDDriverDeviceCO::WriteForcedOutputs(QDDriverConnection& connection) {
  if (!silence_.IsOver()) return;  // they wait until the controller answers again
  for (const ForcedValue& forced : TakeForcedValues()) {
    CVariable& variable = *Variable(forced.index);
    const auto output = std::ranges::find_if(Model().outputs, [&](const Output& candidate) {
      return Variable(candidate.variable) == &variable;
    });
    ModbusStation station = Station(connection);
    const bool on = forced.value >= 1;
    if (station.WriteCoil(output->coil, on)) {
      if (on && forced.index == kResetCounters) CountersWereSet(Tables().Counters());
      CSingleLock lock(&mutex_, TRUE);
      variable.SetValue(forced.value);
    } else {
      NotForced(forced, station.Lacks());
    }
  }
}

bool QDDriverDeviceCO::GetDeviceCfg(QDDeviceCfg& cfg) {
  return RequestRead(2, [&](QDDriverConnection& connection, QDProgress& progress) {
    cfg.Create();
    XmlNode& node = *cfg.Document().Root()->NewChild(L"information");
    node.SetValue(L"name", Name());
    node.SetValue(L"description", Description());
    node.SetValue(L"stNum", QDFormat(L"%02X", StNum()).Text());
    return Attempt(request_tries_,
                   [&] { return ReadInformation(Station(connection), progress, node); });
  });
}

bool QDDriverDeviceCO::WriteSettings(QDDriverConnection& connection, QDProgress& progress,
                                     const std::vector<uint16_t>& values) {
  ModbusStation station = Station(connection);
  const bool written = Attempt(request_tries_, [&] {
    for (int i = 0; i < std::ssize(values); ++i) {
      if (!Reach(progress, i) || !station.WriteRegisters(kFirstSetting + i, {values[i]})) {
        return false;
      }
    }
    progress.SetPos(static_cast<int>(values.size()));
    return true;
  });
  if (!written) return false;
  // Who sets the next one in a browser sees the variables, and sends all of them back.
  CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; i < std::ssize(values); ++i) Variable(kSettings[i].code)->SetValue(values[i]);
  return true;
}

bool QDDriverDeviceCO::SetDeviceCfg(QDDeviceCfg& cfg) {
  const std::vector<uint16_t> values = SettingsOf(cfg.Document());
  return !values.empty() && RequestWrite(std::ssize(values), [&](auto& connection, auto& progress) {
    return WriteSettings(connection, progress, values);
  });
}

bool QDDriverDeviceCO::ServiceWriteCfg(QDDeviceCfg& cfg) {
  const std::vector<uint16_t> values = SettingsOf(cfg.Document());
  return !values.empty() && Request([&](auto& connection, auto& progress) {
    return WriteSettings(connection, progress, values);
  });
}
