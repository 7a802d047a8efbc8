#include "plugins/energy_meters/device_cfg.h"

#include "tools/format.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = EnergyMeterSetupDialog;
enum {
  kEnergyBox = 5037,
  kBacklightBox = 8071,
  kSeconds,
  kQuadrantsBox = 8091,
  kDisplayBox,
  kActiveBox,  // and two labels
  kReactiveBox = 8096,
};
constexpr Control kControls[] = {
    {kDisplayBox, kGroupBox, Text(33870)},
    {Dialog::kHideReactive, kCheckBox, Text(33871)},
    {Dialog::kHidePartial, kCheckBox, Text(33872)},
    {kBacklightBox, kGroupBox, Text(32231)},
    {Dialog::kBacklight, kEdit, {}, {.limit = 2, .digits = true}},
    {kSeconds, kLabel, Text(32232)},
    {kEnergyBox, kGroupBox, Text(33868)},
    {Dialog::kResetEnergy, kImageButton, Text(302), {.image = 176}},
    {kQuadrantsBox, kGroupBox, Text(33869)},
    {Dialog::kQuadrants, kRadioButton, L"2", {.group = true}},
    {Dialog::kQuadrants + 1, kRadioButton, L"4"},
    {kActiveBox, kGroupBox, Text(33873)},
    {kActiveBox + 1, kLabel},
    {Dialog::kActivePulses, kEdit, {}, {.limit = 6, .digits = true}},
    {kActiveBox + 2, kLabel, Text(774)},
    {Dialog::kActiveFunction, kRadioButton, {}, {.group = true}},
    {Dialog::kActiveFunction + 1, kRadioButton},
    {kReactiveBox, kGroupBox, Text(33877)},
    {kReactiveBox + 1, kLabel},
    {Dialog::kReactivePulses, kEdit, {}, {.limit = 6, .digits = true}},
    {kReactiveBox + 2, kLabel, Text(774)},
    {Dialog::kReactiveFunction, kRadioButton, {}, {.group = true}},
    {Run(Dialog::kReactiveFunction + 1, 3), kRadioButton},
};

// Which energy an output's pulses count.
struct Function {
  int energy, code;
};
// Its buttons: those of imported energy, then as many of exported.
struct PulseOutput {
  int box, pulses, first_button;
  const wchar_t* unit;
  std::span<const Function> functions;

  int Count() const { return static_cast<int>(functions.size()); }
  bool IsExported(int button) const { return button >= Count() / 2; }
};
constexpr Function kActiveFunctions[] = {{129_text, 0}, {129_text, 1}};
constexpr Function kReactiveFunctions[] = {
    {131_text, 0}, {130_text, 3}, {131_text, 2}, {130_text, 1}};
constexpr PulseOutput kActive{kActiveBox, Dialog::kActivePulses, Dialog::kActiveFunction, L"Wh",
                              kActiveFunctions};
constexpr PulseOutput kReactive{kReactiveBox, Dialog::kReactivePulses, Dialog::kReactiveFunction,
                                L"VArh", kReactiveFunctions};

Cell OutputBox(const PulseOutput& output) {
  std::vector<Cell> functions{Put(output.box + 2)};
  for (int i = 0; i < output.Count(); ++i) {
    functions.insert(functions.end(), {kHalfSmallGap, Put(output.first_button + i)});
  }
  return Box(output.box, {LabelAbove(output.box + 1, output.pulses), Column(std::move(functions))});
}

// A code without a button chooses none.
void ShowOutput(CDialog& dialog, const PulseOutput& output, int pulses, int code) {
  dialog.SetDlgItemText(output.box + 1, Words(32248_text, output.unit).text);
  dialog.SetDlgItemText(output.pulses, QDFormat(L"%d", pulses));
  for (int i = 0; i < output.Count(); ++i) {
    const Words direction = output.IsExported(i) ? 32270_text : 32271_text;
    dialog.SetDlgItemText(output.first_button + i,
                          (Words(output.functions[i].energy).text += L" - ") += direction.text);
  }
  const auto chosen = std::ranges::find(output.functions, code, &Function::code);
  if (chosen != output.functions.end()) {
    dialog.CheckRadio(output.first_button, static_cast<int>(chosen - output.functions.begin()));
  }
}

}  // namespace

EnergyMeterSetupDialog::EnergyMeterSetupDialog(const OptionsCall& call,
                                               QDEnergyMeter::CMeterCfg& record)
    : DeviceSetupDialog(call), meter_(static_cast<QDEnergyMeter&>(call.device)), record_(record) {
  saves_node_ = false;
  OnClick(Run(kQuadrants, 2), &Dialog::OnQuadrants);
  OnClick(kResetEnergy, &Dialog::OnResetEnergy);
}

Cell EnergyMeterSetupDialog::AddIdentity() {
  return AddInformation(
      {record_.StNum(), record_.Id(), TypeName(), QDFormat(L"%.2f", record_.Version() / 100.0)});
}

void EnergyMeterSetupDialog::AddCommon() {
  Add(kControls);
  ShowValues();
  EnableFunctions();
}

Cell EnergyMeterSetupDialog::Layout(const Cell& information, const Cell& own, OwnBox place) {
  const Cell display = Box(kDisplayBox, {Put(kHideReactive), Put(kHidePartial)});
  const Row bottom{Sized(40, Box(kBacklightBox, {Row{Sized(40, Put(kBacklight)),
                                                     Column{kHalfSmallGap, Put(kSeconds)}}})),
                   Box(kEnergyBox, {Put(kResetEnergy)})};
  const Column left = place == kAboveDisplay ? Column{information, own, display, bottom}
                                             : Column{information, display, own, bottom};
  const Column right{Box(kQuadrantsBox, {Row{20, Put(kQuadrants), Put(kQuadrants + 1)}}),
                     OutputBox(kActive), OutputBox(kReactive)};
  return Row{Sized(60, left), right};
}

void EnergyMeterSetupDialog::ShowValues() {
  loaded_ = {record_.BacklightTime(),     record_.Quadrants(),          record_.HideReactive(),
             record_.HidePartial(),       record_.ActiveOutPulses(),    record_.ActiveOutFunction(),
             record_.ReactiveOutPulses(), record_.ReactiveOutFunction()};
  SetDlgItemText(kBacklight, QDFormat(L"%d", loaded_.backlight));
  CheckRadio(kQuadrants, loaded_.quadrants != 0);
  CheckDlgButton(kHideReactive, loaded_.hide_reactive);
  CheckDlgButton(kHidePartial, loaded_.hide_partial);
  ShowOutput(*this, kActive, loaded_.active_pulses, loaded_.active_function);
  ShowOutput(*this, kReactive, loaded_.reactive_pulses, loaded_.reactive_function);
}

// In two quadrants nothing is exported. A meter may still have it so, until the user chooses.
void EnergyMeterSetupDialog::EnableFunctions() {
  for (const PulseOutput& output : {kActive, kReactive}) {
    for (int i = output.Count() / 2; i < output.Count(); ++i) {
      GetDlgItem(output.first_button + i)->EnableWindow(IsDlgButtonChecked(kQuadrants + 1));
    }
  }
}

void EnergyMeterSetupDialog::OnQuadrants() {
  for (const PulseOutput& output : {kActive, kReactive}) {
    const int chosen = GetCheckedRadio(output.first_button);
    if (IsDlgButtonChecked(kQuadrants) && output.IsExported(chosen)) {
      CheckRadio(output.first_button, chosen % (output.Count() / 2));
    }
  }
  EnableFunctions();
}

int EnergyMeterSetupDialog::TypedNumber(int id) const {
  const QDWString text = GetDlgItemText(id);
  return text.IsEmpty() ? -1 : ReadInt(text);
}

bool EnergyMeterSetupDialog::CheckCommon(int longest_backlight) {
  constexpr int kMostPulses = 999'999;
  const auto function = [this](const PulseOutput& output, int loaded) {
    const int chosen = GetCheckedRadio(output.first_button);
    return chosen < 0 ? loaded : output.functions[chosen].code;
  };
  // Every code but 0 means four quadrants: the meter keeps its own.
  const int quadrants = IsDlgButtonChecked(kQuadrants) ? 0 : std::max(loaded_.quadrants, 1);
  edited_ = {TypedNumber(kBacklight),           quadrants,
             IsDlgButtonChecked(kHideReactive), IsDlgButtonChecked(kHidePartial),
             TypedNumber(kActivePulses),        function(kActive, loaded_.active_function),
             TypedNumber(kReactivePulses),      function(kReactive, loaded_.reactive_function)};

  const auto within = [this](int id, int Settings::*setting, int most, int text) {
    const int value = edited_.*setting;
    return value == loaded_.*setting || (value >= 0 && value <= most) ||
           Refuse(id, QDFormat(Words(text).text.Text(), 0, most));
  };
  return within(kBacklight, &Settings::backlight, longest_backlight, 33878_text) &&
         within(kActivePulses, &Settings::active_pulses, kMostPulses, 33879_text) &&
         within(kReactivePulses, &Settings::reactive_pulses, kMostPulses, 33880_text);
}

void EnergyMeterSetupDialog::WriteCommon() const {
  record_.SetBacklightTime(edited_.backlight);
  record_.SetQuadrants(edited_.quadrants);
  record_.SetHideReactive(edited_.hide_reactive);
  record_.SetHidePartial(edited_.hide_partial);
  record_.SetActiveOutPulses(edited_.active_pulses);
  record_.SetActiveOutFunction(edited_.active_function);
  record_.SetReactiveOutPulses(edited_.reactive_pulses);
  record_.SetReactiveOutFunction(edited_.reactive_function);
}

void EnergyMeterSetupDialog::ResetCounters(const ResetTexts& texts, int coil) {
  Reset(texts, [&] { return meter_.SendDeviceReset(coil); });
}

void EnergyMeterSetupDialog::OnResetEnergy() {
  constexpr int kCoil = 2101;
  ResetCounters({33881_text, 34598_text, 34599_text}, kCoil);
}
