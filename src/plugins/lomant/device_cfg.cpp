#include "plugins/lomant/device_cfg.h"

#include "core/ui/password_dialog.h"
#include "plugins/lomant/quantities.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "toolsmfc/image_button.h"

using namespace ui;
using lomant::kAlarms, lomant::Unscaled;

namespace {

using Dialog = QDDeviceCfgLomant;
using Cfg = QDDriverDeviceLomant::CDeviceCfg;

constexpr int kWidth = 900;

// What an alarm's limits may be, in the regulator's whole numbers, and how its messages begin.
struct AlarmRule {
  int prefix;
  int highest;
  int lowest_maximum = 0, lowest_minimum = 0;
  int title = 0;  // 0: that of the screen
};
constexpr AlarmRule kRules[kLomantAlarms] = {
    {34482_text, 100, 0, -100},
    {34484_text, 999'999},
    {34485_text, 999},
    {34718_text, 200'000},
    {34719_text, 999},
    {34721_text, 999},
    {.prefix = 34720_text, .highest = 99, .title = 34717_text},
    {34488_text, 100, -100, -100},
    {34487_text, 200'000},
    {34483_text, 99},
    {34724_text, 999},
};

constexpr int LabelId(int alarm, Dialog::AlarmField field) {
  return Dialog::AlarmId(alarm, field) + 200;
}

QDWString Whole(int number) { return QDFormat(L"%d", number); }

QDWString Scaled(int number, int decimals, bool thousands) {
  return NumberText(Unscaled(number, decimals), std::abs(decimals), thousands);
}

QDWString RangeText(int lowest, int highest, int decimals) {
  if (decimals == 0) return QDFormat(Words(32926_text).text.Text(), lowest, highest);
  return QDFormat(Words(10177_text).text.Text(), Scaled(lowest, decimals, false).Text(),
                  Scaled(highest, decimals, false).Text());
}

// A value that the list lacks shows as its first entry.
void Fill(CComboBox& list, std::initializer_list<Words> choices, int value) {
  for (const Words& choice : choices) list.AddString(choice.text);
  list.SetCurSel(value >= 0 && value < list.GetCount() ? value : 0);
}

}  // namespace

QDDeviceCfgLomant::QDDeviceCfgLomant(const OptionsCall& call)
    : DeviceSetupDialog(call), regulator_(static_cast<QDDriverDeviceLomant&>(call.device)) {
  OnSelect(Run(AlarmId(0, kOutput), kLomantAlarms), &Dialog::OnSelchangeAlarmOutput);
  OnClick(kResetEnergy, &Dialog::OnResetEnergy);
  OnClick(kSendClock, &Dialog::OnSendClock);
}

bool QDDeviceCfgLomant::KnowsPassword(bool confirms) {
  constexpr int kDigits = 4;
  return !cfg_.HasPassword() ||
         CPasswordDlg(Owner(), cfg_.Password(), kDigits, confirms).DoModal() == IDOK;
}

void QDDeviceCfgLomant::AddPages() {
  BeginPage({825_text});
  const QDWString version = QDFormat(L"%.2f", cfg_.Version() / 100.0);
  EndPage({Column{AddInformation({cfg_.StNum(), cfg_.Id(), ModelText(), version}),
                  Row{Sized(60, AddTransformers()), Column{AddPhases(), AddCommands()}},
                  Row{Sized(60, AddTimes()), AddCosine()}},
           kWidth});

  BeginPage({303_text});
  std::vector<Cell> lines;
  for (int alarm = 0; alarm < kLomantAlarms; alarm += 2) {
    lines.push_back(Row{Sized(50, AddAlarm(alarm)), kSmallGap,
                        alarm + 1 < kLomantAlarms ? Sized(50, AddAlarm(alarm + 1)) : 50});
  }
  edited_ = read_;
  EndPage({Column(std::move(lines)), kWidth});

  BeginPage({34478_text});
  EndPage({Row{Sized(70, AddSteps()), AddBank()}, kWidth});
}

QDWString QDDeviceCfgLomant::ModelText() const {
  constexpr const wchar_t* kSuffixes[] = {L" KX1",    L" KX2",   L" KX3",   L" KX1-JW", L" KX2-JW",
                                          L" KX3-JW", L" KX1-J", L" KX2-J", L" KX3-J"};
  const size_t model = cfg_.Model();
  if (model >= std::size(kSuffixes)) return L"???";
  return TypeName() += kSuffixes[model];
}

Cell QDDeviceCfgLomant::AddShown(const QDWString& value) {
  const int id = Add(kEdit, {}, {.disabled = true});
  Added(id).SetWindowText(value);
  return Put(id);
}

Cell QDDeviceCfgLomant::AddShownChoice(std::initializer_list<Words> choices, int value) {
  const int id = Add(kComboBox, {}, {.disabled = true});
  Fill(Item<CComboBox>(id), choices, value);
  return Put(id);
}

Cell QDDeviceCfgLomant::Labelled(const Words& label, const Cell& value) {
  return Column{Put(Add(kLabel, label)), kLabelEditGap, value};
}

Cell QDDeviceCfgLomant::AddTransformers() {
  const auto centred = [this](const Words& text) {
    return Put(Add(kLabel, text, {.centred = true}));
  };
  const auto ratio = [&](int name, int primary, int secondary) {
    return Row{Sized(40, Put(Add(kLabel, name))), 0, Sized(25, AddShown(Whole(primary))),  0,
               Sized(10, centred(L"/")),          0, Sized(25, AddShown(Whole(secondary)))};
  };
  return Box(Add(kGroupBox, 287_text),
             {Row{40, Sized(25, centred(288_text)), 10, Sized(25, centred(289_text))},
              ratio(122_text, cfg_.PrimaryVoltage(), cfg_.SecondaryVoltage()),
              ratio(126_text, cfg_.PrimaryCurrent(), cfg_.SecondaryCurrent()),
              ratio(34470_text, cfg_.PrimaryCurrent_C(), cfg_.SecondaryCurrent_C())});
}

// For each voltage the current input that is wired to it, and its direction.
Cell QDDeviceCfgLomant::AddPhases() {
  constexpr int kPhases = 3;
  const int box = Add(kGroupBox, 34476_text);
  const Control labels[] = {{Run(kPhaseLabels, kPhases), kLabel}};
  Add(labels);
  for (int input = 0; input < kPhases; ++input) {
    const int voltage = cfg_.CurrentConfig(input), direction = cfg_.CurrentDir(input);
    if (voltage < 0 || voltage >= kPhases) continue;
    SetDlgItemText(kPhaseLabels + voltage, QDFormat(L"V%d  I%d     %s", voltage + 1, input + 1,
                                                    direction == 0   ? L"S1 - S2"
                                                    : direction == 1 ? L"S2 - S1"
                                                                     : L""));
  }
  const int sequence = cfg_.CurrentSequence();
  const int order = Add(kLabel, sequence == 0   ? 34730_text
                                : sequence == 1 ? Words(34731_text)
                                                : Words());
  return Box(box, {Row{Column{Put(kPhaseLabels), kHalfSmallGap, Put(kPhaseLabels + 1),
                              kHalfSmallGap, Put(kPhaseLabels + 2)},
                       Column{Put(order)}}});
}

Cell QDDeviceCfgLomant::AddTimes() {
  const bool has_steps = cfg_.Model() % 3 != 0;
  return Box(Add(kGroupBox, has_steps ? 34741_text : 32971_text),
             {Row{Labelled(34474_text, AddShown(Whole(cfg_.TimeOff()))),
                  Labelled(34475_text, AddShown(Whole(cfg_.TimeRec())))}});
}

Cell QDDeviceCfgLomant::AddCosine() {
  return Box(
      Add(kGroupBox, 32961_text),
      {Row{Labelled(32110_text, AddShown(Whole(cfg_.CosineValue()))),
           Labelled(544_text, AddShownChoice({34471_text, 34472_text}, cfg_.CosineType()))}});
}

Cell QDDeviceCfgLomant::AddCommands() {
  static constexpr Control kButtons[] = {
      {kResetEnergy, kImageButton, Text(34407), {.image = 102}},
      {kSendClock, kImageButton, Text(32920), {.image = 156}},
  };
  const int box = Add(kGroupBox, 301_text);
  Add(kButtons);
  return Box(box, {Put(kResetEnergy), Put(kSendClock)});
}

Cell QDDeviceCfgLomant::AddSteps() {
  const int box = Add(kGroupBox, 34518_text);
  const Control edits[] = {{Run(kStepPowers, Cfg::kCapacitors), kEdit, {}, {.disabled = true}}};
  Add(edits);
  std::vector<Cell> columns[2];
  for (int i = 0; i < Cfg::kCapacitors; ++i) {
    SetDlgItemText(kStepPowers + i,
                   Scaled(cfg_.CapacitorPower(i), cfg_.CapacitorPowerDecimal(i), true));
    const int number = Add(kLabel, Whole(i + 1), {.centred = true});
    columns[i / (kLomantSteps / 2)].push_back(Row{Sized(20, Put(number)), Put(kStepPowers + i)});
  }
  return Box(box, {Row{Column(std::move(columns[0])), Column(std::move(columns[1]))}});
}

Cell QDDeviceCfgLomant::AddBank() {
  return Box(
      Add(kGroupBox, 10056_text),
      {Labelled(63283_text, AddShownChoice({L"KVAr", L"MVAr"}, cfg_.CapacitorPowerUnit())),
       Labelled(122_text,
                AddShown(Scaled(cfg_.CapacitorVoltage(), cfg_.CapacitorVoltageDecimal(), true))),
       Labelled(63284_text, AddShownChoice({L"V", L"kV"}, cfg_.CapacitorVoltageUnit())),
       Labelled(357_text, AddShownChoice({L"DELTA", L"WYE"}, cfg_.CapacitorConnection())),
       Labelled(34477_text, AddShownChoice({L"PH-PH", L"TRIPH"}, cfg_.CapacitorCompensation()))});
}

Cell QDDeviceCfgLomant::AddAlarm(int alarm) {
  const int box = Add(kGroupBox, kRules[alarm].title ? kRules[alarm].title : kAlarms[alarm].title);
  constexpr Traits kNumber{.number = true};
  const Control controls[] = {
      {LabelId(alarm, kOutput), kLabel, Text(33994)},
      {AlarmId(alarm, kOutput), kComboBox},
      {LabelId(alarm, kMaximum), kLabel, Text(307)},
      {AlarmId(alarm, kMaximum), kEdit, {}, kNumber},
      {LabelId(alarm, kMinimum), kLabel, Text(308)},
      {AlarmId(alarm, kMinimum), kEdit, {}, kNumber},
      {LabelId(alarm, kRelay), kLabel, Text(34519)},
      {AlarmId(alarm, kRelay), kComboBox},
  };
  Add(controls);
  const AlarmRow& row = read_[alarm] = {cfg_.AlarmOutput(alarm), cfg_.AlarmHigh(alarm),
                                        cfg_.AlarmLow(alarm), cfg_.AlarmRelay(alarm)};
  Fill(Item<CComboBox>(AlarmId(alarm, kOutput)), {32034_text, 32131_text, 32132_text}, row.output);
  Fill(Item<CComboBox>(AlarmId(alarm, kRelay)), {32180_text, 32179_text}, row.relay);
  SetDlgItemText(AlarmId(alarm, kMaximum), Scaled(row.high, kAlarms[alarm].decimals, false));
  SetDlgItemText(AlarmId(alarm, kMinimum), Scaled(row.low, kAlarms[alarm].decimals, false));
  UpdateAlarmControls(alarm);

  const auto cell = [alarm](AlarmField field) {
    return LabelAbove(LabelId(alarm, field), AlarmId(alarm, field));
  };
  return Box(box, {Row{Sized(40, cell(kOutput)), cell(kMaximum), cell(kMinimum), cell(kRelay)}});
}

bool QDDeviceCfgLomant::IsOn(int alarm) const {
  return Item<CComboBox>(AlarmId(alarm, kOutput)).GetCurSel() > 0;
}

void QDDeviceCfgLomant::UpdateAlarmControls(int alarm) {
  for (const AlarmField field : {kMaximum, kMinimum, kRelay}) {
    EnableDlgItem(AlarmId(alarm, field), IsOn(alarm));
    EnableDlgItem(LabelId(alarm, field), IsOn(alarm));
  }
}

void QDDeviceCfgLomant::TakeChoice(int alarm, AlarmField field, int& value) const {
  const int id = AlarmId(alarm, field);
  if (IsTouched(id)) value = Item<CComboBox>(id).GetCurSel();
}

// False after a message. An alarm that is off keeps its limit in place of a bad one, and one that
// was on before keeps a limit that the user has left alone, whatever it is.
bool QDDeviceCfgLomant::TakeLimit(int alarm, AlarmField field, int& limit) {
  const AlarmRule& rule = kRules[alarm];
  const int decimals = kAlarms[alarm].decimals, id = AlarmId(alarm, field);
  const auto refuse = [&](const QDWString& reason) {
    return !IsOn(alarm) || Refuse(id, Words(rule.prefix).text += reason);
  };
  const QDWString text = GetDlgItemText(id);
  if (read_[alarm].output != 0 && !IsTouched(id)) return true;
  if (!IsValidNumber(text.Text(), decimals)) return refuse(Words(551_text, decimals).text);
  const double whole = std::round(ReadUserNumber(text) * std::pow(10.0, decimals));
  const int lowest = field == kMaximum ? rule.lowest_maximum : rule.lowest_minimum;
  if (whole < lowest || whole > rule.highest) {
    return refuse(QDFormat(L"%s\n\n%s", Words(field == kMaximum ? 659_text : 660_text).text.Text(),
                           RangeText(lowest, rule.highest, decimals).Text()));
  }
  limit = static_cast<int>(whole);
  return true;
}

bool QDDeviceCfgLomant::IsValid() {
  edited_ = read_;
  for (int alarm = 0; alarm < kLomantAlarms; ++alarm) {
    AlarmRow& row = edited_[alarm];
    TakeChoice(alarm, kOutput, row.output);
    if (IsOn(alarm)) TakeChoice(alarm, kRelay, row.relay);
    if (!TakeLimit(alarm, kMaximum, row.high) || !TakeLimit(alarm, kMinimum, row.low)) return false;
  }
  return true;
}

bool QDDeviceCfgLomant::WriteConfiguration() {
  for (int alarm = 0; alarm < kLomantAlarms; ++alarm) {
    cfg_.SetAlarmOutput(alarm, edited_[alarm].output);
    cfg_.SetAlarmHigh(alarm, edited_[alarm].high);
    cfg_.SetAlarmLow(alarm, edited_[alarm].low);
    cfg_.SetAlarmRelay(alarm, edited_[alarm].relay);
  }
  return regulator_.SetDeviceCfg(cfg_);
}

void QDDeviceCfgLomant::OnResetEnergy() {
  constexpr int kEnergiesCoil = 0x3020;
  Reset(kEnergyReset, [this] { return regulator_.SendDeviceReset(kEnergiesCoil); });
}

void QDDeviceCfgLomant::OnSendClock() {
  SendClock([this] { return regulator_.SendDeviceClock(); });
}
