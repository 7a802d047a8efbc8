#include "driversupport/devices/modules/hadrel.h"

#include <cmath>

#include "driversupport/devices/common/name_pattern.h"
#include "driversupport/devices/modules/write_together.h"
#include "driversupport/forcing.h"
#include "driversupport/history/std_file.h"
#include "driversupport/variable_titles.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "tools/hex.h"

namespace {

// By Variant.
constexpr struct {
  std::string_view code;
  const wchar_t* after_name;
  const wchar_t* lacks;
} kVariants[] = {
    {"T5", L" ANALOG", L"DI1 DI2 DI3 DI4 DI5 DI6 DO1 DO2 DO3 DO4 DO5 DO6 DO7 DO8"},
    {"5T", L"", L"AII3 AII4 AII5 AII6 AII7 AII8 AOI#"},
    {"K2", L" ALARM", L"AII# AOI#"},
};

// The blocks, and the variables that each of them begins with.
enum Step { kDigitalInputs, kDigitalOutputs, kAnalogInputs, kAnalogOutputs };
constexpr int kFirstVariables[] = {kHadrelDigitalInput, kHadrelDigitalOutput, kHadrelAnalogInput,
                                   kHadrelAnalogOutput};

constexpr int kValuesAt = 4, kAnalogDigits = 8;

}  // namespace

QDDriverDeviceHadrel::QDDriverDeviceHadrel() : QDModelDevice(HadrelTables()) {
  Variable(L"VDTTM")->SetValue(0);
}

bool QDDriverDeviceHadrel::LoadCfg(const XmlNode& node) {
  if (!QDModelDevice::LoadCfg(node)) return false;
  UpdateUserInputsOutputs(node.Node(L"Inputs"), node.Node(L"Outputs"));
  return true;
}

void QDDriverDeviceHadrel::UpdateUserInputsOutputs(const XmlNode* inputs, const XmlNode* outputs) {
  CSingleLock lock(&mutex_, TRUE);
  if (inputs) UpdateChannels(*inputs, inputs_, kHadrelAnalogInput, "IDS_00565");
  if (outputs) UpdateChannels(*outputs, outputs_, kHadrelAnalogOutput, "IDS_00661");
}

void QDDriverDeviceHadrel::UpdateChannels(const XmlNode& list, std::span<Channel> channels,
                                          int first_variable, const char* unnamed) {
  for (const XmlNode* element : list.Childs()) {
    const int number = ReadInt(element->Value(L"Num"));
    if (number < 1 || number > std::ssize(channels)) continue;
    CVariable& variable = *Variable(first_variable + number - 1);
    const QDWString description = element->Value(L"Description");
    QDString title = LiteralTitle(description);
    if (description.IsEmpty()) JoinVarParamTitle(title, unnamed, number);
    variable.SetTitleXml(title);
    variable.SetMeasureUnits(RegisterUnitsText(element->Value(L"Unit", L"?")));

    const double zero = ReadDouble(element->Value(L"Zero"));
    const double top = ReadDouble(element->Value(L"FullScale", L"100"));
    // Counts begin at 0 mA, a quarter of the span below the zero of a 4-20 mA input.
    const bool live_zero = element->Value(L"Type") == L"4-20 mA";
    channels[number - 1].zero = live_zero ? zero - (top - zero) / 4 : zero;
    channels[number - 1].full_scale = top;
  }
}

const QDDriverDeviceHadrel::Channel* QDDriverDeviceHadrel::ChannelOf(unsigned index) const {
  if (const unsigned input = index - kHadrelAnalogInput; input < inputs_.size())
    return &inputs_[input];
  const unsigned output = index - kHadrelAnalogOutput;
  return output < outputs_.size() ? &outputs_[output] : nullptr;
}

double QDDriverDeviceHadrel::Scaled(unsigned index, double counts) const {
  const Channel* channel = ChannelOf(index);
  if (!channel) return counts;
  return channel->zero + counts * (channel->full_scale - channel->zero) / FullCounts();
}

bool QDDriverDeviceHadrel::ReadLast(unsigned index, QDValue& last, bool& is_present) {
  if (!QDModelDevice::ReadLast(index, last, is_present)) return false;
  last.SetNumeric(Scaled(index, last.Numeric()));
  return true;
}

bool QDDriverDeviceHadrel::SetValue(unsigned index, const QDValue& value) {
  const Channel* channel = ChannelOf(index);
  if (!channel) return QDModelDevice::SetValue(index, value);
  const double zero = channel->zero, span = channel->full_scale - zero;
  const double exact = (value.Numeric() - zero) * kFullOutput / span;
  if (!MayHaveAnalogOutputs() || span == 0 || std::isnan(exact)) return false;
  QDValue counts;
  counts.SetNumeric(std::clamp<double>(std::round(exact), 0, kFullOutput));
  return QDModelDevice::SetValue(index, counts);
}

bool QDDriverDeviceHadrel::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDModelDevice::VariableValueInfo(index, info)) return false;
  const Channel* channel = ChannelOf(index);
  if (!channel || index < kHadrelAnalogOutput) return true;
  info.minimum = channel->zero;
  info.maximum = channel->full_scale;
  const double count = (channel->full_scale - channel->zero) / kFullOutput;
  if (info.forcing) info.user_decimals = std::max(info.user_decimals, DecimalsOf(count));
  return MayHaveAnalogOutputs();
}

int QDDriverDeviceHadrel::GetHadrelVersion(std::string_view text) {
  for (int variant = 0; variant < std::ssize(kVariants); ++variant) {
    if (text.starts_with(kVariants[variant].code)) return variant;
  }
  return kUnknown;
}

bool QDDriverDeviceHadrel::ReadVersion(QDDriverConnection& connection, bool probe) {
  KorvexStation korvex(connection, StNum());
  if (!korvex.AskVersion()) return false;
  if (probe) return true;
  const int variant = GetHadrelVersion(korvex.Text(0, 4));
  if (variant == kUnknown) return RefuseModel();
  variant_ = variant;
  for (int i = 0; i < NVars(); ++i) {
    EnableVariable(i, !NameMatchesAny(kVariants[variant].lacks, Variable(i)->Name()));
  }
  return true;
}

bool QDDriverDeviceHadrel::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                     int baud) {
  if (baud != 0 && !CanBaudRateCommunicate(baud)) return false;
  KorvexStation korvex(connection, StNum());
  bool restarted = false;
  return korvex.AskVersion() && korvex.WriteLineSettings(station, baud, restarted);
}

bool QDDriverDeviceHadrel::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 2, [&](QDDriverConnection& connection, QDProgress& progress) {
    KorvexStation korvex(connection, StNum());
    if (!korvex.AskVersion() || !Reach(progress, 1)) return false;
    cfg.SetVersion(Utf8ToWide(korvex.Text(0, 4)).c_str());
    const int variant = GetHadrelVersion(korvex.Text(0, 4));
    const std::wstring name = QDMeridaneSetup::Get().DriverName(driver_type::kHadrel);
    cfg.SetModel(variant == kUnknown ? L"?" : (name + kVariants[variant].after_name).c_str());
    return true;
  });
}

bool QDDriverDeviceHadrel::SetDeviceCfg(CDeviceCfg&) {
  return RequestWrite(1, [](auto&, auto&) { return true; });
}

// Outputs that follow each other are written in one command.
void QDDriverDeviceHadrel::WriteForcedOutputs(QDDriverConnection& connection) {
  KorvexStation korvex(connection, StNum());
  const auto taken = TakeForcedValues();
  std::vector<ForcedValue> forced;
  // An output may have been forced before the module said that it does not have it.
  std::ranges::copy_if(taken, std::back_inserter(forced),
                       [this](const ForcedValue& f) { return Variable(f.index)->Enabled(); });
  const auto apart = [](const ForcedValue& one, const ForcedValue& next) {
    return next.index != one.index + 1 || next.index == kHadrelAnalogOutput;
  };
  for (auto first = forced.begin(); first != forced.end();) {
    auto end = std::adjacent_find(first, forced.end(), apart);
    if (end != forced.end()) ++end;
    const std::span run(std::exchange(first, end), end);
    WriteTogether(
        korvex, run, [&](std::span<const ForcedValue> some) { return WriteRun(korvex, some); },
        [this](const ForcedValue& output, bool refused) { NotForced(output, refused); });
  }
}

bool QDDriverDeviceHadrel::WriteRun(KorvexStation& korvex, std::span<const ForcedValue> run) const {
  const int first = static_cast<int>(run.front().index);
  const bool analog = first >= kHadrelAnalogOutput;
  const Step step = analog ? kAnalogOutputs : kDigitalOutputs;
  const int address = Model().blocks[step].start + first - kFirstVariables[step];
  std::string command =
      Format("%s%04d%02d", analog ? "WDW" : "WRW", address, static_cast<int>(run.size()));
  for (const ForcedValue& output : run) {
    command += analog                        ? Format("%08X", static_cast<int>(output.value))
               : std::abs(output.value) >= 1 ? "1"
                                             : "0";
  }
  return korvex.Order(command);
}

int QDDriverDeviceHadrel::ReadBlock(QDDriverConnection& connection) {
  constexpr int kInputsOfMixed = 80;
  const Block& block = Model().blocks[step_];
  const bool digital = step_ < kAnalogInputs;
  const int width = digital ? 1 : kAnalogDigits;
  const int start = step_ == kAnalogInputs && variant_ == kMixed ? kInputsOfMixed : block.start;
  KorvexStation korvex(connection, StNum());
  if (!korvex.ReadValues(digital ? "RRW" : "RDW", start, block.count, digital))
    return CountFailure();

  // The reply has characters for channels that the module lacks, too: they mean nothing.
  std::vector<std::pair<CVariable*, int>> readings;
  for (int i = 0; i < block.count; ++i) {
    CVariable* variable = Variable(kFirstVariables[step_] + i);
    if (!variable->Enabled()) continue;
    const std::string_view digits = korvex.Text(kValuesAt + i * width, width);
    if (digits.find_first_not_of(digital ? "0123456789" : "0123456789ABCDEF") != digits.npos) {
      return CountFailure();
    }
    readings.emplace_back(variable, HtoL(digits.data(), width));
  }
  {
    CSingleLock lock(&mutex_, TRUE);
    for (const auto& [variable, counts] : readings) variable->SetValue(counts);
  }
  return BlockDone(connection);
}

void QDDriverDeviceHadrel::AddHeader(StdFileTemplate& header) const {
  for (int input = 0; input < kHadrelAnalogInputs; ++input) {
    if (!Variable(kHadrelAnalogInput + input)->Enabled()) continue;
    header.AddHeaderVariable(kStdSigned8, static_cast<uint16_t>(418 + input), 0.0);
  }
}

// The stored counts, in the scale that the channel has at present.
RecordColumn QDDriverDeviceHadrel::OwnColumn(QDStdFile& file, int index) const {
  const int column = Variable(index)->Stored() ? StoredColumn(file, index) : -1;
  if (column < 0) return {};
  return [this, &file, index, column]() -> std::optional<double> {
    if (file.LacksValue(column)) return std::nullopt;
    return Scaled(index, file.VarValue(column));
  };
}
