#include "driversupport/devices/analysers/falko.h"

#include <cmath>

#include "driversupport/descriptions.h"
#include "driversupport/devices/analysers/falko_tables.h"
#include "driversupport/devices/common/name_pattern.h"
#include "driversupport/history/std_file.h"
#include "driversupport/variable_titles.h"

using namespace analyser;

QDDriverDeviceFalko::QDDriverDeviceFalko() : QDAnalyserDevice(FalkoTables()) {}

bool QDDriverDeviceFalko::LoadCfg(const XmlNode& node) {
  if (!QDAnalyserDevice::LoadCfg(node)) return false;
  const XmlNode* inputs = node.Node(L"AnalogInputs");
  if (!inputs) return true;
  for (const XmlNode* element : inputs->Childs()) {
    const QDWString number = element->Value(L"Input");
    const int input = ReadInt(number);
    if (number.IsEmpty() || input < 0 || input >= kAnalogInputs) continue;
    SetAnalogInputVar(input, element->Value(L"VarName"));
    SetAnalogInputUnit(input, element->Value(L"VarUnit"));
    SetAnalogInputType(input, ReadInt(element->Value(L"Type")));
    SetAnalogInputZero(input, ReadInt(element->Value(L"ZeroValue")));
    SetAnalogInputFullScale(input, ReadInt(element->Value(L"FullScale")));
  }
  return true;
}

bool QDDriverDeviceFalko::SaveCfg(XmlNode& node) {
  if (!QDAnalyserDevice::SaveCfg(node)) return false;
  for (int input = 0; input < kAnalogInputs; ++input) {
    const auto path = [input](const wchar_t* key) {
      return Format(L"AnalogInputs/AnalogInput?Input=%d?/%s", input, key);
    };
    const auto keep_unless_scaled = [&](const wchar_t* key, int value) {
      scales_inputs_ ? void(node.Erase(path(key).c_str()))
                     : node.SetValue(path(key).c_str(), value);
    };
    node.SetValue(path(L"VarName").c_str(), AnalogInputVar(input));
    node.SetValue(path(L"VarUnit").c_str(), AnalogInputUnit(input));
    keep_unless_scaled(L"Type", AnalogInputType(input));
    keep_unless_scaled(L"ZeroValue", AnalogInputZero(input));
    keep_unless_scaled(L"FullScale", AnalogInputFullScale(input));
  }
  return true;
}

QDDriver::CVariable& QDDriverDeviceFalko::InputVariable(int input, ValueKind kind) const {
  return *Variable(Tables().Find(ExpandName(L"AI$#", kind, L"", input + 1)));
}

bool QDDriverDeviceFalko::HasAnalogInput() const {
  return std::ranges::any_of(inputs_,
                             [](const AnalogInput& input) { return input.present.load(); });
}

void QDDriverDeviceFalko::SetAnalogInputVar(int input, const wchar_t* name) {
  // By kind: the title without a name, and what follows a name.
  constexpr const char* kUnnamed[] = {"IDS_00565", "IDS_00576", "IDS_00578"};
  constexpr const char* kEndings[] = {nullptr, "IDS_00614", "IDS_00615"};
  inputs_.at(input).name = SharedText(name);
  const QDString literal = LiteralTitle(name);
  CSingleLock lock(&mutex_, TRUE);
  for (ValueKind kind : kKinds) {
    const char* ending = kEndings[static_cast<int>(kind)];
    QDString title;
    *name ? JoinVarTitle(title, literal.Text(), ending ? " " : nullptr, ending)
          : JoinVarParamTitle(title, kUnnamed[static_cast<int>(kind)], input + 1);
    InputVariable(input, kind).SetTitleXml(title);
  }
}

void QDDriverDeviceFalko::SetAnalogInputUnit(int input, const wchar_t* unit) {
  inputs_.at(input).unit = SharedText(unit);
  ShowInputUnit(input);
}

void QDDriverDeviceFalko::ShowInputUnit(int input) {
  const int units = RegisterUnitsText(AnalogInputUnit(input));
  CSingleLock lock(&mutex_, TRUE);
  for (ValueKind kind : kKinds) InputVariable(input, kind).SetMeasureUnits(units);
}

double QDDriverDeviceFalko::CalcAnalogInput(int input, double raw) const {
  constexpr int kLiveZero = 1, kRange = 4096;
  const AnalogInput& analog = inputs_.at(input);
  if (scales_inputs_) return raw * std::pow(10, -analog.decimals);
  const double top = analog.full_scale, zero = analog.zero;
  // 4 mA are a fifth of the range.
  const double bottom = analog.type == kLiveZero ? zero - (top - zero) / 4 : zero;
  return bottom + raw * (top - bottom) / kRange;
}

// "F5.10 " is 510: of the first digit the bits of '0' are taken away, so that a blank counts as 0.
bool QDDriverDeviceFalko::ReadFirmware(QDDriverConnection& connection) {
  ModbusStation station = Station(connection);
  if (!station.ReadToWriteBack(1400, 3)) return false;
  flash_ = station.Byte(0) == 'F';
  version_ = 100 * (station.Byte(1) & ~'0') + 10 * (station.Byte(3) - '0') + station.Byte(4) - '0';
  return true;
}

bool QDDriverDeviceFalko::TakeOptions(QDDriverConnection& connection,
                                      const ModbusStation& options) {
  constexpr int kVariant = 10091;
  if (!options.Option(kVariant)) return false;
  TakeCard(options);
  if (!TakeAnalogInputs(connection)) return false;
  CountOutputs(options);
  TakeHarmonics(CheckNewCardReadMode(version_, flash_) ? 15 : 0);
  TakeNeutralCurrent(HasCurrentNeutral(version_, flash_));
  EnableVariables(L"DI#", digital_inputs_);
  EnableVariables(L"AEL$", earth_leakage_);
  return true;
}

void QDDriverDeviceFalko::TakeCard(const ModbusStation& options) {
  constexpr int kHasInputs = 10036, kLacksThirdInput = 10035;
  const bool tells_card = CheckNewCardReadMode(version_, flash_);
  const int card = tells_card ? options.Options(10027, 5) : 0;
  int analog_inputs = tells_card ? 0 : std::min(options.Options(10029, 3), kAnalogInputs);
  if (card == kAnalogCard && options.Option(kHasInputs)) {
    analog_inputs = options.Option(kLacksThirdInput) ? 2 : 3;
  }
  for (int input = 0; input < kAnalogInputs; ++input) {
    inputs_[input].present = input < analog_inputs;
  }
  earth_leakage_ = card == kLeakageCard;
  digital_inputs_ = card == kDigitalCard && options.Option(kHasInputs);
}

bool QDDriverDeviceFalko::TakeAnalogInputs(QDDriverConnection& connection) {
  scales_inputs_ = HasAnalogInput() && HasAnalogInputVisualized(version_, flash_);
  ModbusStation station = Station(connection);
  for (int input = 0; input < kAnalogInputs; ++input) {
    const bool present = inputs_[input].present;
    EnableVariables(Format(L"AI$%d", input + 1), present);
    if (!present) continue;
    ShowInputUnit(input);
    if (!scales_inputs_) continue;
    if (!station.ReadToWriteBack(FalkoInputRegisters(input), 3)) return false;
    inputs_[input].decimals = station.HighByte(FalkoInputRegisters(input) + 2);
  }
  return true;
}

bool QDDriverDeviceFalko::IsCardBlock(int block) const {
  const int start = Model().blocks[block].start;
  return start < 3 * kSetSize && start % kSetSize == kFalkoCardAt;
}

// A card's block has three inputs, the leakage and two demands, in two registers each. It is read
// as far as the last value that the instrument has.
int QDDriverDeviceFalko::BlockCount(int block) const {
  if (!IsCardBlock(block)) return QDAnalyserDevice::BlockCount(block);
  return HasMaxDemandByPhase() ? 12 : earth_leakage_ ? 8 : 6;
}

void QDDriverDeviceFalko::DecodeMore(int block, const ModbusStation& reply) {
  QDAnalyserDevice::DecodeMore(block, reply);
  if (!IsCardBlock(block) || reply.SaysNothing()) return;
  const int start = Model().blocks[block].start;
  for (int input = 0; input < kAnalogInputs; ++input) {
    if (!inputs_[input].present) continue;
    InputVariable(input, kKinds[start / kSetSize])
        .SetValue(CalcAnalogInput(input, reply.SignedPair(start + 2 * input)));
  }
}

void QDDriverDeviceFalko::AddHeader(StdFileTemplate& header) const {
  AddMeasuresHeader(header);
  if (earth_leakage_) header.AddHeaderVariable(kStdSigned8, 479, -3.0);
  AddDemandHeader(header);
  for (int input = 0; input < kAnalogInputs; ++input) {
    if (!InputVariable(input, ValueKind::kInstant).Enabled()) continue;
    header.AddHeaderVariable(kStdSigned8, static_cast<uint16_t>(418 + input), -3.0);
  }
}
