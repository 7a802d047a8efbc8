#include "driversupport/devices/meters/varrow.h"

#include <cmath>

#include "driversupport/history/std_file.h"
#include "support/driver_types.h"
#include "tools/texts/text_id.h"

namespace {

using Varrow = QDDriverDeviceVarrow;
using enum Phases;
using enum ValueKind;
using enum Raw;

constexpr uint32_t kLogged = 0x74, kCount = 0x76, kAtEnds = 0x60;
constexpr double kLargestCount = 99'999;

// name, phases, title, samples, units, factor, decimals, user decimals, flags, type, codes
constexpr VariableRow kValues[] = {
    {L"V$", kNone, "157/158/159", kMean, kUnitsVolt, 0, 1, -1, kLogged, 0x1000, {3}},
    {L"A$", kNone, "160/161/162", kMean, kUnitsAmpere, 0, 3, -1, kLogged, 0x1000, {11}},
    {L"AP$", kNone, "148/149/150", kMean, kUnitsWatt, 3, 3, -1, kLogged, 0x1000, {18}},
};
constexpr VariableRow kEnergy[] = {
    {L"AE", kNone, "166", kCounted, kUnitsWattHour, 3, 3, -1, kCount, kStdDouble, {46}}};
constexpr VariableRow kMeasures[] = {
    {L"ME", kNone, "796", kMean, kUnitsVolt, 0, 3, -1, kLogged, kStdDouble, {1016}},
    {L"PK", kNone, "797", kMaximumOnly, kUnitsVolt, 0, 3, -1, kLogged, kStdDouble, {1116}},
    {L"VL", kNone, "798", {kSampleMin, 0, 0}, kUnitsVolt, 0, 3, -1, kLogged, kStdDouble, {1216}},
};
constexpr VariableRow kPulses[] = {
    {L"C1", kNone, "668", kCounted, kUnitsNone, 0, 3, -1, kCount, 0x1000, {1750}}};
constexpr VariableRow kFlow[] = {{.name = L"F1",
                                  .phases = kNone,
                                  .title = "669",
                                  .samples = kMean,
                                  .units = kUnitsNone,
                                  .units_factor = 0,
                                  .decimals = 3,
                                  .user_decimals = -1,
                                  .flags = kLogged,
                                  .variable_class = VariableClass::kFlow}};
constexpr VariableGroup kVariables[] = {
    {kValues},
    {kValues, kMaximum},
    {kValues, kMinimum},
    {kEnergy},
    {.rows = kEnergy, .kind = kBegin, .flags = kAtEnds},
    {.rows = kEnergy, .kind = kEnd, .flags = kAtEnds},
    {kMeasures},
    {kPulses},
    {.rows = kPulses, .kind = kBegin, .flags = kAtEnds},
    {.rows = kPulses, .kind = kEnd, .flags = kAtEnds},
    {kFlow},
    {kTimeAndStatusForEvents},
};
constexpr wchar_t kPowerVariables[] = L"V$ A$ AP$ AE AEB AEE";
constexpr wchar_t kMeasureVariables[] = L"ME PK VL";
constexpr wchar_t kPulseVariables[] = L"C1 C1B C1E";

constexpr Field kFixedPointFields[] = {
    {2, L"ME", kU16, kOwnScale}, {4, L"VL", kU16, kOwnScale}, {6, L"PK", kU16, kOwnScale}};
constexpr Field kPowerFields[] = {{1, L"VI", kU16, kOwnScale},   {2, L"AI", kU16, kOwnScale},
                                  {8, L"VMX", kU16, kOwnScale},  {9, L"VMN", kU16, kOwnScale},
                                  {10, L"AMX", kU16, kOwnScale}, {11, L"AMN", kU16, kOwnScale}};

// A number whose decimals are in a register of their own.
struct Pointed {
  const wchar_t* variable;
  int at, decimals_at;
};
constexpr Pointed kEachPointed[] = {{L"ME", 1, 3}, {L"PK", 4, 6}, {L"VL", 7, 9}};
constexpr Pointed kAllPointed[] = {{L"ME", 1, 3}, {L"VL", 4, 3}, {L"PK", 6, 3}};

constexpr uint32_t kExtremes = 1;
constexpr Block Registers(int start, int count, std::span<const Field> fields = {}) {
  return {3, start, count, {{{fields}}}, 0, kExtremes};
}

// The kinds of meters. What is neither in fields nor pointed, DecodeMore reads.
struct Kind {
  std::array<uint32_t, 3> codes;  // a 0 ends them, and the registers of the extremes
  Block block;
  std::array<int, 8> extremes_at;
  std::span<const Pointed> pointed = {};
  bool is_signed = false;
};
constexpr Kind kKinds[] = {
    {{1, 2, 7}, Registers(2, 6, kFixedPointFields), {4, 6}},
    {{Varrow::kPowerMeter}, Registers(1, 15, kPowerFields), {8, 9, 10, 11, 12, 13, 14, 15}},
    {{Varrow::kPulseCounter}, Registers(1, 2), {}},
    {{4}, Registers(1, 9), {4, 5, 7, 8}, kEachPointed},
    {{9}, Registers(1, 7), {4, 5, 6, 7}, kAllPointed, true},
    {{10}, Registers(1, 7), {4, 5, 6, 7}, kAllPointed},
};
// Null for a model that is none of them.
const Kind* KindOf(uint32_t code) {
  const Kind* kind = std::ranges::find_if(
      kKinds, [code](const Kind& one) { return std::ranges::count(one.codes, code) > 0; });
  return code == 0 || kind == std::end(kKinds) ? nullptr : kind;
}
constexpr auto kBlocks = [] {
  std::array<Block, std::size(kKinds)> blocks = {};
  std::ranges::transform(kKinds, blocks.begin(), &Kind::block);
  return blocks;
}();
constexpr Reset kResets[] = {{kExtremes, {}}};

constexpr int kRates[] = {1200, 2400, 4800, 9600, 19200};
constexpr StdHeader kHeader[] = {{0x2000, 392, 1}, {0x5000, 310, kSavePeriod}};
// One register has the thousands of the energy.
constexpr double kLargestEnergy = 65'535'999;
// Its registers were all FFFF, or in turn 7FFF and FFFF, or 8000 and 0.
constexpr double kStoredForNone[] = {65'600'600.535, 32'832'567.767, 32'768'032.768};
constexpr CounterRange kCounters[] = {
    {L"AE", kLargestEnergy, 0.98 * kLargestEnergy, 1, kEnergyAnHour, kStoredForNone},
    {L"C1", kLargestCount, 89'999.1, 1, kPulsesAnHour}};
// The order matters: "C1" and "F1" also belong to "ME", and their own units hold.
constexpr UnitGroup kUnits[] = {
    {L"V", true, 0, L"V$"},
    {L"A", true, 0, L"A$"},
    {L"AP", true, 0, L"AP$"},
    {L"AE", true, 0, L"AE"},
    {L"ME", true, 0, L"ME PK VL C1 F1"},
    {L"C1", true, 0, L"C1"},
    {L"F1", true, 0, L"F1"},
};

constexpr DeviceModel kModel = {
    .type = driver_type::kVarrow,
    .flags = 0x77,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = kResets,
    .file_tag = "DrvVarrow",
    .header = kHeader,
    .counters = kCounters,
    .units = kUnits,
};

constexpr wchar_t kMeasureKey[] = L"DeviceMeasureDecimals";
constexpr wchar_t kVoltageKey[] = L"DeviceVoltageDecimals";
constexpr wchar_t kCurrentKey[] = L"DeviceCurrentDecimals";
constexpr int kHour = 3600;

double Scale(int decimals) { return std::pow(10.0, -static_cast<double>(decimals)); }

}  // namespace

QDDriverDeviceVarrow::QDDriverDeviceVarrow()
    : QDPulseDevice(TablesOf<kModel>(), {668_text, 669_text, false}, kHour) {}

bool QDDriverDeviceVarrow::LoadCfg(const XmlNode& node) {
  if (!QDPulseDevice::LoadCfg(node)) return false;
  const auto decimals = [&node](const wchar_t* key, int most) {
    const int given = ReadInt(node.Value(key, L"-1"));
    return given < 0 || given > most ? most : given;
  };
  measure_decimals_ = decimals(kMeasureKey, 3);
  voltage_decimals_ = decimals(kVoltageKey, 1);
  current_decimals_ = decimals(kCurrentKey, 3);
  if (const XmlNode* counter = node.Node(L"Counter")) UpdateUserCounter(*counter);
  if (const XmlNode* flow = node.Node(L"Flow")) UpdateUserFlow(*flow);
  return UpdateUserUnit(node.Value(L"UserUnit"));
}

bool QDDriverDeviceVarrow::SaveCfg(XmlNode& node) {
  if (!QDPulseDevice::SaveCfg(node)) return false;
  const Kind* kind = KindOf(code_);
  const bool power = code_ == kPowerMeter;
  const auto set_or_erase = [&](const wchar_t* key, int decimals, bool used) {
    used ? node.SetValue(key, decimals) : void(node.Erase(key));
  };
  if (kind) {
    set_or_erase(kMeasureKey, measure_decimals_, !power && kind->pointed.empty());
    set_or_erase(kVoltageKey, voltage_decimals_, power);
    set_or_erase(kCurrentKey, current_decimals_, power);
  }
  CSingleLock lock(&mutex_, TRUE);
  node.SetValue(L"UserUnit", user_unit_);
  if (code_ == kPulseCounter) {
    node.EraseTag(L"Counter");
    node.EraseTag(L"Flow");
    SaveCounter(0, *node.NewChild(L"Counter"));
    SaveFlow(0, *node.NewChild(L"Flow"));
  }
  return true;
}

bool QDDriverDeviceVarrow::UpdateUserUnit(const wchar_t* text) {
  const int units = RegisterUnitsText(text);
  CSingleLock lock(&mutex_, TRUE);
  user_unit_ = text;
  for (int index : Tables().Matching(kMeasureVariables)) Variable(index)->SetMeasureUnits(units);
  return true;
}

void QDDriverDeviceVarrow::SetMxMnInstUnits(int index, int factor, int decimals) {
  for (int kind = 0; kind < 3; ++kind) {
    CVariable* variable = Variable(index + kind * static_cast<int>(std::size(kValues)));
    if (variable) variable->SetUserUnits(factor, decimals);
  }
}

bool QDDriverDeviceVarrow::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, request_tries_ + 1, [&](auto& connection, auto&) {
    if (version_pending_ && !ReadVersion(connection, false)) return false;
    cfg.SetModel(code_);
    cfg.SetDeviceMeasureDecimals(measure_decimals_);
    cfg.SetDeviceVoltageDecimals(voltage_decimals_);
    cfg.SetDeviceCurrentDecimals(current_decimals_);
    CSingleLock lock(&mutex_, TRUE);
    cfg.SetUserUnit(user_unit_);
    return true;
  });
}

bool QDDriverDeviceVarrow::SetDeviceCfg(CDeviceCfg& cfg) {
  const auto changed = [](std::atomic<int>& decimals, int chosen) {
    return decimals.exchange(chosen) != chosen;
  };
  const bool measure = changed(measure_decimals_, cfg.DeviceMeasureDecimals()),
             voltage = changed(voltage_decimals_, cfg.DeviceVoltageDecimals()),
             current = changed(current_decimals_, cfg.DeviceCurrentDecimals());
  // The period's samples had the former scale.
  if (measure || voltage || current) RestartValues();
  return UpdateUserUnit(cfg.UserUnit());
}

bool QDDriverDeviceVarrow::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(10000, 2)) return false;
  if (probe) return true;
  const uint32_t code = station.Pair(10000);
  if (!KindOf(code)) return RefuseModel();
  code_ = static_cast<int>(code);

  const bool power = code == kPowerMeter, pulses = code == kPulseCounter;
  EnableVariables(kPowerVariables, power);
  EnableVariables(kPulseVariables, pulses);
  EnableVariables(L"F1", pulses && FlowWanted(0));
  EnableVariables(kMeasureVariables, !power && !pulses);
  SetFlags(power    ? kModel.flags
           : pulses ? kModel.flags & ~kFlagMaxMin
                    : kModel.flags & ~kFlagDiscriminable);
  return true;
}

bool QDDriverDeviceVarrow::SkipsBlock(int block) const { return &kKinds[block] != KindOf(code_); }

double QDDriverDeviceVarrow::PulseScale() const { return Scale(measure_decimals_); }

double QDDriverDeviceVarrow::FieldScale(int variable) const {
  if (code_ != kPowerMeter) return Scale(measure_decimals_);
  return Scale(Variable(variable)->MeasureUnits() == kUnitsVolt ? voltage_decimals_
                                                                : current_decimals_);
}

void QDDriverDeviceVarrow::DecodeMore(int block, const ModbusStation& reply) {
  const auto set = [this](const wchar_t* name, double value) { Variable(name)->SetValue(value); };
  const auto with_thousandths = [&](int at) {
    return reply.Register(at) + reply.Register(at + 1) * 0.001;
  };
  const Kind& kind = kKinds[block];
  for (const auto& [variable, at, decimals_at] : kind.pointed) {
    const double digits = kind.is_signed ? 1.0 * reply.SignedPair(at) : reply.Pair(at);
    set(variable, digits / std::pow(10, reply.Register(decimals_at)));
  }
  if (code_ == kPowerMeter) {
    // The energy's lower registers have three digits each: without a reading, a gateway says more.
    constexpr int kMostDigits = 999;
    const bool is_none = reply.Register(6) > kMostDigits || reply.Register(7) > kMostDigits;
    const auto take = [&](const wchar_t* name, double value) {
      is_none ? Variable(name)->invalidateInstantaneousValue() : set(name, value);
    };
    take(L"API", with_thousandths(3));
    take(L"AE", reply.Register(5) * 1000.0 + with_thousandths(6));
    take(L"APMX", with_thousandths(12));
    take(L"APMN", with_thousandths(14));
  } else if (code_ == kPulseCounter && reply.Pair(1) <= kLargestCount) {
    set(L"C1", reply.Pair(1));
  }
}

// A write that is lost only leaves the meter's extremes as they were.
bool QDDriverDeviceVarrow::WriteReset(QDDriverConnection& connection, const Reset&) {
  int lost = 0;  // in a row: a dead one's line would wait for each
  for (int address : KindOf(code_)->extremes_at) {
    if (address == 0 || lost == 2) break;
    ModbusStation station = Station(connection);
    lost = station.WriteRegister(address, 0) || station.Lacks() ? 0 : lost + 1;
  }
  return true;
}

void QDDriverDeviceVarrow::RecordStored() { AskResets(kExtremes); }

void QDDriverDeviceVarrow::AddHeader(StdFileTemplate& header) const {
  if (code_ == kPowerMeter) {
    header.AddHeaderVariable(kStdSigned8, 320, -1);
    header.AddHeaderVariable(kStdSigned8, 321, -3);
  } else {
    header.AddHeaderVariable(kStdSigned8, 480, -3);
  }
}
