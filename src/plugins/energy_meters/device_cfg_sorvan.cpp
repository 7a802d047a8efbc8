#include <cmath>

#include "plugins/energy_meters/device_cfg.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/locale_information.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDeviceCfgSorvan;
enum { kInputsBox = 8100, kDirectionBox = 8122, kPulsesBox = 8124, kWorkingModeLabel };
constexpr Control kDirectionControls[] = {
    {kDirectionBox, kGroupBox, Text(34526)},
    {Dialog::kDirection, kRadioButton, Text(34539), {.group = true}},
    {Dialog::kDirection + 1, kRadioButton, Text(34540)},
};
constexpr Control kModeControls[] = {
    {kInputsBox, kGroupBox, Text(665)},
    {kWorkingModeLabel, kLabel, Text(32197)},
    {Dialog::kWorkingMode, kRadioButton, Text(34176), {.group = true}},
    {Dialog::kWorkingMode + 1, kRadioButton, Text(570)},
    {kPulsesBox, kGroupBox, Text(34541)},
    {Dialog::kResetPulses, kImageButton, Text(302), {.image = 176}},
};

constexpr int kMostDecimals = 4, kMostPulses = 99'999;

QDWString WeightText(int pulses, int decimals, bool thousands) {
  return NumberText(pulses / std::pow(10, decimals), decimals, thousands);
}

int DecimalsOf(const QDWString& number) {
  const QDWString& separator = LocaleInformationWide().decimalSeparator;
  const int at = number.Find(separator.Text());
  return at < 0 ? 0 : number.GetLength() - at - separator.GetLength();
}

QDWString WeightRange(int decimals) {
  if (decimals == 0) return QDFormat(Words(32926_text).text.Text(), 0, kMostPulses);
  return QDFormat(Words(34495_text).text.Text(), decimals, WeightText(0, decimals, false).Text(),
                  WeightText(kMostPulses, decimals, false).Text());
}

}  // namespace

QDDeviceCfgSorvan::QDDeviceCfgSorvan(const OptionsCall& call)
    : EnergyMeterSetupDialog(call, cfg_), meter_(static_cast<QDDriverDeviceSorvan&>(call.device)) {
  for (const int first : {+kWorkingMode, InputId(0, kCounts), InputId(1, kCounts)}) {
    OnClick(Run(first, 2), &Dialog::OnWorkingMode);
  }
  OnClick(kResetPulses, &Dialog::OnResetPulseCounters);
}

void QDDeviceCfgSorvan::AddPages() {
  constexpr int kWidth = 720;
  loaded_ = {cfg_.CurrentDirection(),
             cfg_.WorkingMode(),
             {{{cfg_.Input1Mode(), cfg_.Input1Pulses(), cfg_.Input1Decimals()},
               {cfg_.Input2Mode(), cfg_.Input2Pulses(), cfg_.Input2Decimals()}}}};
  BeginPage({});
  const Cell information = AddIdentity();
  Add(kDirectionControls);
  CheckRadio(kDirection, !loaded_.direct);
  AddCommon();
  const Cell direction = Box(kDirectionBox, {Row{Put(kDirection), Put(kDirection + 1)}});
  EndPage({Column{Layout(information, direction, kBelowDisplay), AddInputs()}, kWidth});
  OnWorkingMode();
}

Cell QDDeviceCfgSorvan::AddInputs() {
  Add(kModeControls);
  CheckRadio(kWorkingMode, !loaded_.tariffs);
  const Column mode{Put(kWorkingModeLabel), kLabelEditGap,
                    Put(kWorkingMode),      kLabelEditGap,
                    Put(kWorkingMode + 1),  Box(kPulsesBox, {Put(kResetPulses)})};
  return Box(kInputsBox, {Row{Sized(26, mode), AddInput(0), AddInput(1)}});
}

Cell QDDeviceCfgSorvan::AddInput(int input) {
  const auto id = [input](InputField field) { return InputId(input, field); };
  const Input& shown = loaded_.inputs[input];
  const Words title(32066_text, input + 1);
  const Control controls[] = {
      {id(kInputBox), kGroupBox, title.text.Text()},
      {id(kModeLabel), kLabel, Text(33979)},
      {id(kCounts), kRadioButton, Text(34530), {.group = true}},
      {id(kHasState), kRadioButton, Text(34531)},
      {id(kWeightLabel), kLabel, Text(34534)},
      {id(kWeight), kEdit, {}, {.limit = 6, .number = true}},
  };
  Add(controls);
  CheckRadio(id(kCounts), !shown.counts);
  SetDlgItemText(id(kWeight), WeightText(shown.pulses, shown.decimals, true));
  return Box(id(kInputBox), {Put(id(kModeLabel)), kLabelEditGap,
                             Row{Sized(62, Put(id(kCounts))), Put(id(kHasState))},
                             LabelAbove(id(kWeightLabel), id(kWeight))});
}

// Inputs that choose the tariff have no settings; only one that counts has a weight.
void QDDeviceCfgSorvan::OnWorkingMode() {
  const bool free = !IsDlgButtonChecked(kWorkingMode);
  GetDlgItem(kPulsesBox)->EnableWindow(free);
  GetDlgItem(kResetPulses)->EnableWindow(free);
  for (int input = 0; input < kInputs; ++input) {
    const bool counts = IsDlgButtonChecked(InputId(input, kCounts));
    for (int id = InputId(input, kInputBox); id <= InputId(input, kWeight); ++id) {
      GetDlgItem(id)->EnableWindow(free && (counts || id < InputId(input, kWeightLabel)));
    }
  }
}

bool QDDeviceCfgSorvan::CheckInput(int input) {
  const int id = InputId(input, kWeight);
  // What is not in use stays as it was.
  Input& edited = edited_.inputs[input] = loaded_.inputs[input];
  if (edited_.tariffs) return true;
  edited.counts = IsDlgButtonChecked(InputId(input, kCounts));
  if (!edited.counts) return true;
  const auto refuse = [&](const QDWString& reason) {
    return Refuse(id, (Words(32066_text, input + 1).text += L"\n\n") += reason);
  };
  const QDWString text = GetDlgItemText(id);
  const Input& loaded = loaded_.inputs[input];
  const bool counted = loaded.counts && !loaded_.tariffs;
  if (counted && text == WeightText(loaded.pulses, loaded.decimals, true)) return true;
  if (!IsValidNumber(text.Text(), kMostDecimals))
    return refuse(Words(551_text, kMostDecimals).text);
  const int decimals = DecimalsOf(text);
  const double pulses = std::round(ReadUserNumber(text) * std::pow(10, decimals));
  if (text.IsEmpty() || pulses < 0 || pulses > kMostPulses) {
    return refuse((Words(32254_text).text += L"\n\n") += WeightRange(decimals));
  }
  edited.pulses = static_cast<int>(pulses);
  edited.decimals = decimals;
  return true;
}

bool QDDeviceCfgSorvan::IsValid() {
  constexpr int kLongestBacklight = 99;
  edited_.direct = IsDlgButtonChecked(kDirection);
  edited_.tariffs = IsDlgButtonChecked(kWorkingMode);
  return CheckInput(0) && CheckInput(1) && CheckCommon(kLongestBacklight);
}

DeviceSetupDialog::Change QDDeviceCfgSorvan::IsModified() {
  return edited_ != loaded_ || IsCommonModified() ? kInstrumentChange : kNoChange;
}

bool QDDeviceCfgSorvan::WriteConfiguration() {
  const auto& [first, second] = edited_.inputs;
  WriteCommon();
  cfg_.SetCurrentDirection(edited_.direct);
  cfg_.SetWorkingMode(edited_.tariffs);
  cfg_.SetInput1Mode(first.counts);
  cfg_.SetInput1Pulses(first.pulses);
  cfg_.SetInput1Decimals(first.decimals);
  cfg_.SetInput2Mode(second.counts);
  cfg_.SetInput2Pulses(second.pulses);
  cfg_.SetInput2Decimals(second.decimals);
  return meter_.SetDeviceCfg(cfg_);
}

void QDDeviceCfgSorvan::OnResetPulseCounters() {
  constexpr int kCoil = 2103;
  ResetCounters({34542_text, 34600_text, 34601_text}, kCoil);
}
