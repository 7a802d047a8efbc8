#include "plugins/bosk/device_cfg.h"

#include "tools/format.h"
#include "tools/numbers.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = TariffAnalyserSetupDialog;
using Cfg = TariffAnalyserCfg;
using enum AlarmFields::Field;

constexpr int kWidth = 820;
constexpr int kCounterDigits = 9;
constexpr double kUnbounded = std::numeric_limits<double>::max();
constexpr int AlarmHeading(int alarm, AlarmFields::Field field) {
  return Dialog::AlarmId(alarm, field) + kFields;
}

const wchar_t* NameOf(int code, std::initializer_list<std::pair<int, const wchar_t*>> names,
                      const wchar_t* other = L"") {
  for (const auto& [its_code, name] : names) {
    if (its_code == code) return name;
  }
  return other;
}

}  // namespace

Dialog::TariffAnalyserSetupDialog(const OptionsCall& call, Cfg& record)
    : DeviceSetupDialog(call),
      analyser_(static_cast<QDTariffAnalyser&>(call.device)),
      record_(record),
      alarms_{MakeAlarm(0), MakeAlarm(1)},
      outputs_{OutputFields(*this, 0), OutputFields(*this, 1)} {
  for (const int i : {0, 1}) {
    OnSelect(AlarmId(i, kVariable), &Dialog::OnAlarmVariableChanged);
    OnSelect(OutputFields::Id(i, OutputFields::kVariable), &Dialog::OnOutputVariableChanged);
  }
  OnSelect(kDemandVariable, &Dialog::OnMaxDemandUnitChanged);
  OnClick(kResetDemand, &Dialog::OnResetMaxDemand);
}

AlarmFields Dialog::MakeAlarm(int alarm) {
  AlarmFields::Setup setup{{}, {}, {313_text, alarm + 1}};
  setup.tells_ranges = setup.drops_zeros = true;
  for (const AlarmFields::Field field : {kVariable, kMaximum, kMinimum, kDelay}) {
    setup.ids[field] = AlarmId(alarm, field);
    setup.headings[field] = AlarmHeading(alarm, field);
  }
  return {*this, setup};
}

void Dialog::AddPages() {
  BeginPage({});
  const Cell information =
      AddInformation({record_.StNum(), record_.Id(), ModelText(), record_.Version()});
  const Words scale = record_.Scale() == 0   ? Words(626_text)
                      : record_.Scale() == 1 ? Words(627_text)
                                             : Words(L"?");
  const Cell ratios = Column{Row{Sized(40, Put(Add(kLabel, 625_text))), Put(Add(kLabel, scale))},
                             RatioFields::Layout()};
  Add(RatioFields::Controls(HighestVoltage()));
  read_ratios_ = RatioFields::Ratios::Of(record_);
  RatioFields::Show(*this, read_ratios_, L"5");
  const Cell middle = Row{Sized(35, ShowMaxDemand()), ShowEnergyCounters()};
  const int alarm_box =
      Add(kGroupBox, 303_text, {.disabled = !record_.IsAlarm(0) && !record_.IsAlarm(1)});
  const Cell alarms = Box(alarm_box, {ShowAlarm(0), ShowAlarm(1)});
  const int output_box = Add(kGroupBox, 541_text, {.disabled = !record_.IsAnalogOutput(0)});
  std::vector<Cell> outputs{ShowOutput(0)};
  if (Options().dunmar) outputs.push_back(ShowOutput(1));
  EndPage({Column{Row{Sized(55, information), ratios}, middle, alarms,
                  Box(output_box, {Column(std::move(outputs))})},
           kWidth});
}

Cell Dialog::ShowMaxDemand() {
  constexpr std::pair<int, int> kUnits[] = {{237_text, 21}, {238_text, 26}, {239_text, 20}};
  Add(DemandFields::Controls());
  read_demand_ = {record_.MaxDemandVar(), record_.MaxDemandPeriod()};
  auto& units = Item<CComboBox>(kDemandVariable);
  for (const auto& [text, code] : kUnits) units.AddString(Words(text).text, code);
  units.SetCurSel(units.FindItemData(record_.MaxDemandVar()));
  DemandFields::Show(*this, record_.MaxDemandPeriod(), analyser_.MaxDemandWindow());
  OnMaxDemandUnitChanged();
  using Demand = DemandFields;
  return Box(Demand::kBox,
             {LabelAbove(Demand::kPeriodLabel, kPeriod), LabelAbove(Demand::kWindowLabel, kWindow),
              LabelAbove(Demand::kVariableLabel, kDemandVariable), Put(kResetDemand)});
}

void Dialog::OnMaxDemandUnitChanged() {
  const bool chosen = Item<CComboBox>(kDemandVariable).GetCurSel() >= 0;
  for (const int id : {kPeriod, kWindow, kResetDemand}) EnableDlgItem(id, chosen);
}

void Dialog::OnResetMaxDemand() {
  Reset(kDemandReset, [this] { return analyser_.SendDeviceReset(0); });
}

// The record has capacitive energy before inductive; users see them the other way round.
Cell Dialog::ShowEnergyCounters() {
  constexpr int kOfBosk[] = {566_text, 567_text, 568_text},
                kOfDunmar[] = {166_text, 168_text, 167_text};
  constexpr int kGenerated = 3;
  const TariffOptions options = Options();
  const auto counts = [&](int tariff) {
    return options.energy && (tariff == 0 || options.three_tariffs);
  };
  const int box = Add(kGroupBox, 301_text, {.disabled = !options.energy});
  std::vector<Cell> heads{40};
  for (int tariff = 0; tariff < Cfg::kTariffs; ++tariff) {
    heads.push_back(
        Put(Add(kLabel, {622_text, tariff + 1}, {.disabled = !counts(tariff), .centred = true})));
  }
  std::vector<Cell> lines{Row(std::move(heads))};
  for (const int type : {0, 2, 1, 3, 5, 4}) {
    const bool has = options.energy && (type < kGenerated || record_.HasFourQuadrant());
    Words name = (options.dunmar ? kOfDunmar : kOfBosk)[type % kGenerated];
    if (type >= kGenerated) name.text += L" (-)";
    std::vector<Cell> cells{Sized(40, Put(Add(kLabel, name, {.disabled = !has})))};
    for (int tariff = 0; tariff < Cfg::kTariffs; ++tariff) {
      const int id = CounterId(type, tariff);
      const Control field[] = {
          {id, kEdit, {}, {.limit = kCounterDigits, .disabled = !has || !counts(tariff)}}};
      Add(field);
      read_counters_[id] = QDFormat(L"%d", record_.EnergyCounter(type, tariff));
      SetDlgItemText(id, read_counters_[id]);
      cells.push_back(Put(id));
    }
    lines.insert(lines.end(), {kHalfSmallGap, Row(std::move(cells))});
  }
  const Control load[] = {{kLoad, kCheckBox, Text(229), {.disabled = !options.energy}}};
  Add(load);
  return Box(box, {Column(std::move(lines)), Put(kLoad)});
}

Cell Dialog::ShowAlarm(int i) {
  constexpr int kCaption = 9, kShares[] = {40, 17, 17, 17}, kThresholdLength = 6;
  const bool present = record_.IsAlarm(i);
  const int caption = Add(kLabel, {304_text, i + 1}, {.disabled = !present});
  Add(alarms_[i].Controls(kThresholdLength, present));
  if (present) {
    alarms_[i].Show(TariffAlarmVariables(record_, Options()), AlarmValues::Of(record_, i));
  } else {
    alarms_[i].Disable();
  }
  return alarms_[i].Line(caption, kCaption, kShares);
}

Cell Dialog::ShowOutput(int i) {
  const bool present = record_.IsAnalogOutput(i);
  Add(outputs_[i].Controls(present));
  return outputs_[i].Show(
      present ? TariffOutputVariables(record_, Options()) : std::vector<AlarmVariable>(),
      {record_.AnalogOutputCode(i), record_.AnalogOutputType(i), record_.AnalogOutputZero(i),
       record_.AnalogOutputFullScale(i)});
}

// A variable that the list lacks, and what the user has left alone, stay as they were read.
bool Dialog::ValidateMaxDemand() {
  const auto& units = Item<CComboBox>(kDemandVariable);
  demand_ = {read_demand_.first, ReadInt(GetDlgItemText(kPeriod))};
  if (units.GetCurSel() >= 0)
    demand_.first = static_cast<int>(units.GetItemData(units.GetCurSel()));
  return demand_ == read_demand_ || DemandFields::CheckPeriod(*this, demand_.second);
}

bool Dialog::ValidateOutput(OutputFields& output) {
  return output.Check([&](const AlarmVariable& variable) {
    if (variable.kind == AlarmVariable::kPowerFactor) {
      return output.Holds(-kUnbounded, 1, 557_text) &&
             output.Holds(std::nextafter(-1.0, 0), 1, 556_text);
    }
    return (variable.kind == AlarmVariable::kSigned || output.Holds(0, kUnbounded, 555_text)) &&
           CheckOutputMaximum(output, variable);
  });
}

// A slip of the finger must not end in a meter's counter.
bool Dialog::ValidateCounters() {
  if (!IsDlgButtonChecked(kLoad)) return true;
  for (int id = CounterId(0, 0); id < CounterId(0, Cfg::kTariffs); ++id) {
    const QDWString text = GetDlgItemText(id);
    const bool whole =
        !text.IsEmpty() && text.View().find_first_not_of(L"0123456789") == std::wstring_view::npos;
    if (!whole && GetDlgItem(id)->IsWindowEnabled()) {
      return Refuse(id, QDFormat(Words(32926_text).text.Text(), 0, 999'999'999));
    }
  }
  return true;
}

bool Dialog::IsValid() {
  return ValidateRatios() && ValidateMaxDemand() && alarms_[0].Check() && alarms_[1].Check() &&
         ValidateOutput(outputs_[0]) && ValidateOutput(outputs_[1]) && ValidateCounters();
}

DeviceSetupDialog::Change Dialog::IsModified() {
  if (ratios_ != read_ratios_) return kScaleChange;
  if (demand_ != read_demand_ || IsDlgButtonChecked(kLoad) ||
      std::ranges::any_of(alarms_, &AlarmFields::IsModified) ||
      std::ranges::any_of(outputs_, &OutputFields::IsModified)) {
    return kInstrumentChange;
  }
  return DemandFields::Window(*this) != analyser_.MaxDemandWindow() ? kNodeChange : kNoChange;
}

bool Dialog::WriteConfiguration() {
  ratios_.WriteTo(record_);
  record_.SetMaxDemandVar(demand_.first);
  record_.SetMaxDemandPeriod(demand_.second);
  for (const int i : {0, 1}) {
    if (record_.IsAlarm(i)) alarms_[i].Values().WriteTo(record_, i);
    if (record_.IsAnalogOutput(i)) {
      const OutputValues& output = outputs_[i].Values();
      record_.SetAnalogOutputCode(i, output.code);
      record_.SetAnalogOutputType(i, output.type);
      record_.SetAnalogOutputZero(i, output.zero);
      record_.SetAnalogOutputFullScale(i, output.full_scale);
    }
  }
  record_.SetEnergyCounterLoad(IsDlgButtonChecked(kLoad));
  for (int type = 0; type < Cfg::kEnergyTypes; ++type) {
    for (int tariff = 0; tariff < Cfg::kTariffs; ++tariff) {
      const int id = CounterId(type, tariff);
      const bool runs_on = GetDlgItemText(id) == read_counters_[id];
      record_.SetEnergyCounter(type, tariff, runs_on ? Cfg::kRunsOn : ReadInt(GetDlgItemText(id)));
    }
  }
  return SendRecord();
}

QDWString QDDeviceCfgBosk::ModelText() const {
  constexpr const wchar_t* kModels[] = {L"",  L"4",   L"3N",   L"3N4", L"3",
                                        L"3", L"3HN", L"3HN4", L"3H",  L"3H4"};
  const size_t model = cfg_.Model();
  QDWString text = L"???";
  if (model < std::size(kModels)) text = TypeName() += kModels[model];
  return text += NameOf(cfg_.Card(), {{0, L" (232)"},
                                      {1, L" (RED)"},
                                      {3, L" (485)"},
                                      {4, L" (ER_232)"},
                                      {5, L" (ER-485)"},
                                      {231, L" (RED-MAX)"},
                                      {242, L" (RED C-2)"},
                                      {251, L" (RED 420-1)"}});
}

bool QDDeviceCfgBosk::ValidateRatios() {
  constexpr int kLargestRatio = 9090;
  if (!RatioFields::CheckEach(*this, HighestVoltage(), read_ratios_, ratios_)) return false;
  const auto ratio = [](const RatioFields::Ratios& of) {
    return of.primary_voltage / std::max(of.secondary_voltage, 1);
  };
  return ratio(ratios_) == ratio(read_ratios_) || ratio(ratios_) <= kLargestRatio ||
         Refuse(RatioFields::kPrimaryVoltage, {658_text, kLargestRatio});
}

bool QDDeviceCfgBosk::CheckOutputMaximum(OutputFields& output, const AlarmVariable& variable) {
  constexpr double kDirectVolts = 500, kHertz = 65;
  const std::wstring_view unit = variable.unit;
  const auto highest = [&](const RatioFields::Ratios& ratios) {
    const double volts = ratios.primary_voltage, amperes = ratios.primary_current;
    if (unit == L"(A)") return amperes;
    if (unit == L"(Hz)") return kHertz;
    if (unit == L"(V)")
      return volts < kDirectVolts ? volts * kDirectVolts / ratios.secondary_voltage : volts;
    return (variable.phase == 156_text ? 3 : 1) * amperes * volts / 1000;
  };
  const double maximum = highest(ratios_);
  return output.Holds(-kUnbounded, maximum,
                      QDFormat(Words(558_text).text.Text(), NumberText(maximum, 2, false)),
                      maximum < highest(read_ratios_));
}

QDWString QDDeviceCfgDunmar::ModelText() const {
  return QDFormat(
      L"%s%s%s", TypeName().Text(),
      NameOf(cfg_.Model(), {{0, L" 2"}, {1, L" 4"}, {2, L" 4H"}, {3, L" 4HN"}}, L" ?"),
      NameOf(cfg_.Card(),
             {{0, L" (RED)"}, {1, L" (RED-420)"}, {2, L" (RED-C2)"}, {3, L" (RED-C420)"}}));
}

int QDDeviceCfgDunmar::HighestVoltage() const {
  return cfg_.VoltageInput() == 1 ? 99999 : cfg_.VoltageInput() == 3 ? 70000 : 40000;
}

bool QDDeviceCfgDunmar::CheckOutputMaximum(OutputFields& output, const AlarmVariable& variable) {
  return variable.kind != AlarmVariable::kPercentage || output.Holds(0, 100, 554_text);
}
