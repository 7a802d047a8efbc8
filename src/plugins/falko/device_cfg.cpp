#include "plugins/falko/device_cfg.h"

#include "plugins/common/analyser_variants.h"
#include "tools/format.h"
#include "tools/numbers.h"

using namespace ui;

namespace {

constexpr int kWidth = 760;
constexpr int kMostDecimals = 6;

}  // namespace

QDDeviceCfgFalko::QDDeviceCfgFalko(const OptionsCall& call)
    : AlarmAnalyserSetupDialog(call, cfg_, {.with_delay_off = false}),
      falko_(static_cast<Falko&>(call.device)) {
  for (int i = 0; i < Falko::kAnalogOutputs; ++i) {
    outputs_.emplace_back(*this, i);
    OnSelect(OutputFields::Id(i, OutputFields::kVariable),
             &QDDeviceCfgFalko::OnSelchangeOutputVariable);
  }
}

// Every variant has three phases.
std::vector<AlarmVariable> QDDeviceCfgFalko::Variables() const {
  AnalyserCfg three_phases;
  three_phases.SetModel(1);
  three_phases.SetMaxDemand(cfg_.HasMaxDemand());
  return AlarmVariablesOf(three_phases, {Falko::HasCurrentNeutral(cfg_.Version(), cfg_.IsFlash()),
                                         Falko::HasAlarmsL123(cfg_.Version(), cfg_.IsFlash())});
}

void QDDeviceCfgFalko::AddPages() {
  const bool leakage = Falko::HasEarthLeakage(cfg_.CardType());
  const bool has_card = leakage || cfg_.IsAnalogIn(0) || cfg_.IsAnalogOut(0);
  BeginPage(has_card ? Tab{3329_text} : Tab{});
  const Cell top = Row{Sized(60, AddIdentity(TypeName())), AddPassword()};
  const Cell ratios = AddRatios(HighestVoltage(cfg_), cfg_.ProgramVTransformation());
  const Cell demand =
      AddDemand(ThreePhaseDemands(Falko::HasMdCurrentIII(cfg_.Version(), cfg_.IsFlash()),
                                  Falko::HasMaxDemandByPhase(cfg_.Version(), cfg_.IsFlash())),
                HasSlicingWindow());
  if (!HasSlicingWindow()) HideWindow();
  EndPage({Column{top, Row{Sized(60, ratios), demand}, Row{Sized(60, AddDistortion()), AddEnergy()},
                  AddAlarms(303_text, Variables())},
           kWidth});
  if (leakage) AddLeakagePage();
  if (cfg_.IsAnalogIn(0)) AddInputsPage();
  if (cfg_.IsAnalogOut(0)) AddOutputsPage();
}

void QDDeviceCfgFalko::AddLeakagePage() {
  read_.leakage = {cfg_.NeutralCurrentTransformation(), cfg_.EarthLeakage()};
  BeginPage({546_text});
  const Control fields[] = {{Run(kNeutralRatio, 2), kEdit, {}, {.limit = 5, .digits = true}}};
  Add(fields);
  for (const int i : {0, 1}) SetDlgItemText(kNeutralRatio + i, QDFormat(L"%d", read_.leakage[i]));
  EndPage({Row{20, LabelAbove(Add(kLabel, 272_text), kNeutralRatio),
               LabelAbove(Add(kLabel, 546_text), kEarthLeakage), 20},
           kWidth});
}

void QDDeviceCfgFalko::AddInputsPage() {
  BeginPage({540_text});
  std::vector<Cell> lines;
  for (int i = 0; i < Falko::kAnalogInputs && cfg_.IsAnalogIn(i); ++i) lines.push_back(AddInput(i));
  EndPage({Column(std::move(lines)), kWidth});
}

Cell QDDeviceCfgFalko::AddInput(int i) {
  constexpr int kHeadings[] = {544_text, 355_text, 295_text, 542_text, 543_text, 736_text};
  const Scale& scale = read_.scales[i] = {cfg_.AnalogInType(i), cfg_.AnalogInZero(i),
                                          cfg_.AnalogInFullScale(i), cfg_.AnalogInDecimalPoint(i)};
  const int box = Add(kGroupBox, {565_text, i + 1});
  const Control fields[] = {{InputId(i, kRange), kComboBox},
                            {InputId(i, kName), kEdit},
                            {InputId(i, kUnit), kEdit},
                            {Run(InputId(i, kZero), 2), kEdit, {}, {.limit = 7, .number = true}},
                            {InputId(i, kDecimals), kComboBox, {}, {.disabled = !ScalesInputs()}}};
  Add(fields);
  FillRanges(Item<CComboBox>(InputId(i, kRange)), cfg_.HasCurrentInAnalogIn(), scale.type);
  SetDlgItemText(InputId(i, kName), cfg_.AnalogInVar(i));
  SetDlgItemText(InputId(i, kUnit), cfg_.AnalogInUnit(i));
  SetDlgItemText(InputId(i, kZero), QDFormat(L"%d", scale.zero));
  SetDlgItemText(InputId(i, kFullScale), QDFormat(L"%d", scale.full_scale));
  auto& decimals = Item<CComboBox>(InputId(i, kDecimals));
  for (int n = 0; n <= std::max(kMostDecimals, scale.decimals); ++n)
    decimals.AddString(QDFormat(L"%d", n));
  decimals.SetCurSel(scale.decimals);

  std::vector<Cell> cells;
  for (const InputField field : {kRange, kName, kUnit, kZero, kFullScale, kDecimals}) {
    cells.push_back(LabelAbove(Add(kLabel, kHeadings[field]), InputId(i, field)));
  }
  return Box(box, {Row(std::move(cells))});
}

void QDDeviceCfgFalko::AddOutputsPage() {
  std::vector<AlarmVariable> variables = Variables();
  std::erase_if(variables,
                [](const AlarmVariable& row) { return row.kind == AlarmVariable::kCounter; });
  BeginPage({541_text});
  // Only the mixed card can tell of outputs that give a voltage.
  const bool current = cfg_.HasCurrentInAnalogOut() || cfg_.CardType() == Falko::kOutputsCard;
  std::vector<Cell> lines;
  for (int i = 0; i < Falko::kAnalogOutputs && cfg_.IsAnalogOut(i); ++i) {
    Add(outputs_[i].Controls(true));
    lines.push_back(outputs_[i].Show(variables,
                                     {cfg_.AnalogOutCode(i), cfg_.AnalogOutType(i),
                                      cfg_.AnalogOutZero(i), cfg_.AnalogOutFullScale(i)},
                                     current));
  }
  EndPage({Column(std::move(lines)), kWidth});
}

void QDDeviceCfgFalko::OnSelchangeOutputVariable(int id) {
  for (int i = 0; i < Falko::kAnalogOutputs; ++i) {
    if (id == OutputFields::Id(i, OutputFields::kVariable)) outputs_[i].OnSelected();
  }
}

// A number that stays as it was read is not judged.
bool QDDeviceCfgFalko::TakeWhole(int id, int lowest, int highest, const Words& prefix,
                                 int& number) {
  const QDWString text = GetDlgItemText(id);
  const double typed = ReadUserNumber(text);
  if (!IsValidNumber(text.Text(), 0))
    return Refuse(id, QDWString(prefix.text) += Words(34398_text).text);
  if (typed != number && (typed < lowest || typed > highest)) {
    return Refuse(
        id, QDWString(prefix.text) += QDFormat(Words(32255_text).text.Text(), lowest, highest));
  }
  number = static_cast<int>(typed);
  return true;
}

bool QDDeviceCfgFalko::CheckLeakage() {
  constexpr int kHighestCurrent = 10000;
  return !GetDlgItem(kNeutralRatio) ||
         (TakeWhole(kNeutralRatio, 1, kHighestCurrent, {}, typed_.leakage[0]) &&
          TakeWhole(kEarthLeakage, 0, UINT16_MAX, {}, typed_.leakage[1]));
}

// An instrument that scales its inputs has one register for each end.
bool QDDeviceCfgFalko::CheckInput(int i) {
  if (!cfg_.IsAnalogIn(i)) return true;
  const int highest = ScalesInputs() ? UINT16_MAX : 999999, lowest = ScalesInputs() ? 0 : -highest;
  Words prefix(560_text, i + 1);
  Scale& scale = typed_.scales[i];
  if (!TakeWhole(InputId(i, kZero), lowest, highest, prefix, scale.zero) ||
      !TakeWhole(InputId(i, kFullScale), lowest, highest, prefix, scale.full_scale))
    return false;
  const int range = InputId(i, kRange);
  if (IsTouched(range)) scale.type = Item<CComboBox>(range).GetCurSel();
  scale.decimals = Item<CComboBox>(InputId(i, kDecimals)).GetCurSel();
  return scale.full_scale >= scale.zero || scale == read_.scales[i] ||
         Refuse(InputId(i, kFullScale), prefix.text += Words(553_text).text);
}

bool QDDeviceCfgFalko::IsValid() {
  typed_ = read_;
  if (!CheckLeakage() || !CheckInput(0) || !CheckInput(1) || !CheckInput(2)) return false;
  for (OutputFields& output : outputs_) {
    if (!output.Check([](const AlarmVariable&) { return true; })) return false;
  }
  return CheckPassword() && CheckRatios() && CheckMaxDemand() && CheckAlarms();
}

// The inputs' names are the driver's alone, and so are the scales of an old instrument.
DeviceSetupDialog::Change QDDeviceCfgFalko::IsModified() {
  Change change = AlarmAnalyserSetupDialog::IsModified();
  if (typed_.leakage != read_.leakage || std::ranges::any_of(outputs_, &OutputFields::IsModified))
    change = std::max(change, kInstrumentChange);
  if (typed_.scales != read_.scales)
    change = std::max(change, ScalesInputs() ? kInstrumentChange : kNodeChange);
  for (int i = 0; i < Falko::kAnalogInputs && cfg_.IsAnalogIn(i); ++i) {
    if (GetDlgItemText(InputId(i, kName)) != cfg_.AnalogInVar(i) ||
        GetDlgItemText(InputId(i, kUnit)) != cfg_.AnalogInUnit(i))
      change = std::max(change, kNodeChange);
  }
  return change;
}

bool QDDeviceCfgFalko::SendRecord() {
  cfg_.SetNeutralCurrentTransformation(typed_.leakage[0]);
  cfg_.SetEarthLeakage(typed_.leakage[1]);
  for (int i = 0; i < Falko::kAnalogInputs && cfg_.IsAnalogIn(i); ++i) {
    const Scale& scale = typed_.scales[i];
    cfg_.SetAnalogInType(i, scale.type);
    cfg_.SetAnalogInZero(i, scale.zero);
    cfg_.SetAnalogInFullScale(i, scale.full_scale);
    cfg_.SetAnalogInDecimalPoint(i, scale.decimals);
  }
  for (int i = 0; i < Falko::kAnalogOutputs && cfg_.IsAnalogOut(i); ++i) {
    const OutputValues& output = outputs_[i].Values();
    cfg_.SetAnalogOutCode(i, output.code);
    cfg_.SetAnalogOutType(i, output.type);
    cfg_.SetAnalogOutZero(i, output.zero);
    cfg_.SetAnalogOutFullScale(i, output.full_scale);
  }
  return falko_.SetDeviceCfg(cfg_);
}

void QDDeviceCfgFalko::KeepInDevice() {
  AlarmAnalyserSetupDialog::KeepInDevice();
  for (int i = 0; i < Falko::kAnalogInputs && cfg_.IsAnalogIn(i); ++i) {
    falko_.SetAnalogInputVar(i, GetDlgItemText(InputId(i, kName)));
    falko_.SetAnalogInputUnit(i, GetDlgItemText(InputId(i, kUnit)));
    falko_.SetAnalogInputType(i, typed_.scales[i].type);
    falko_.SetAnalogInputZero(i, typed_.scales[i].zero);
    falko_.SetAnalogInputFullScale(i, typed_.scales[i].full_scale);
  }
  if (cfg_.IsAnalogIn(0)) falko_.InvalidateDriverGUID();
}
