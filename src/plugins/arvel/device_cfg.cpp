#include "plugins/arvel/device_cfg.h"

#include "core/ui/wait_behind.h"
#include "platform/ui/message_box.h"
#include "platform/ui/value_controls.h"
#include "plugins/arvel/tariff_dialogs.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDeviceCfgArvel;
enum { kInputLabel = 5072, kChangeLabel = 5074 };
constexpr Control kControls[] = {
    {5084, kGroupBox, Text(825)},
    {5092, kLabel, Text(33052)},
    {Dialog::kModuleName, kEdit, {}, {.limit = 10}},
    {5087, kLabel, Text(174)},
    {Dialog::kRegisterPeriod, kEdit, {}, {.limit = 3, .digits = true}},
    {Dialog::kReset, kImageButton, Text(34407), {.image = 102}},
    {Dialog::kSendClock, kImageButton, Text(32920), {.image = 156}},

    {5017, kGroupBox, Text(287)},
    {5018, kLabel, Text(288)},
    {5019, kLabel, Text(289)},
    {5020, kLabel, Text(122)},
    {Dialog::kPrimaryVoltage, kEdit, {}, {.limit = 7, .digits = true}},
    {Run(5064, 2), kLabel, L"/", {.centred = true}},
    {Dialog::kSecondaryVoltage, kEdit, {}, {.limit = 3, .digits = true}},
    {5021, kLabel, Text(126)},
    {Dialog::kPrimaryCurrent, kEdit, {}, {.limit = 5, .digits = true}},
    {Dialog::kSecondaryCurrent, kComboBox},
    {5031, kLabel, Text(169)},
    {Dialog::kPrimaryNeutral, kEdit, {}, {.limit = 5, .digits = true}},

    {5026, kGroupBox, Text(294)},
    {5027, kLabel, Text(63282)},
    {Dialog::kDemandPeriod, kEdit, {}, {.limit = 2, .digits = true}},
    {5029, kLabel, Text(172)},
    {Dialog::kWindow, kComboBox},
    {Dialog::kResetDemand, kImageButton, Text(296), {.image = 102}},

    {5089, kGroupBox, Text(33044)},
    {Dialog::kFrequency, kRadioButton, L"50 Hz", {.group = true}},
    {Dialog::kFrequency + 1, kRadioButton, L"60 Hz"},
    {5034, kGroupBox, Text(298)},
    {Dialog::kDistortion, kRadioButton, L"RMS", {.group = true}},
    {Dialog::kDistortion + 1, kRadioButton, Text(816)},
    {5039, kGroupBox, Text(32750)},
    {Dialog::kTemperatureUnit, kRadioButton, L"\u00B0C", {.group = true}},
    {Dialog::kTemperatureUnit + 1, kRadioButton, L"\u00B0F"},

    {5066, kGroupBox, Text(34176)},
    {5067, kLabel, Text(34177)},
    {Dialog::kByClock, kRadioButton, Text(34178), {.group = true}},
    {Dialog::kByInput, kRadioButton, Text(570)},
    {kInputLabel, kLabel, Text(34180)},
    {Dialog::kInput, kComboBox},
    {5070, kLabel, Text(34179)},
    {Dialog::kTariffs, kComboBox},
    {kChangeLabel, kLabel, Text(34181)},
    {Dialog::kChangeDate, kDatePicker},
    {Dialog::kChangeTime, kTimePicker},
    {Dialog::kCalendar, kImageButton, Text(32685), {.image = 1007}},
};
constexpr int kWidth = 680;

// Fields and radio buttons, with what they show of the set-up.
struct Shown {
  int id;
  const wchar_t* path;
};
constexpr Shown kNumbers[] = {
    {Dialog::kPrimaryVoltage, L"transformationRelation/primaryVoltage"},
    {Dialog::kSecondaryVoltage, L"transformationRelation/secondaryVoltage"},
    {Dialog::kPrimaryCurrent, L"transformationRelation/primaryCurrent"},
    {Dialog::kPrimaryNeutral, L"transformationRelation/primaryCurrentNeutral"},
    {Dialog::kDemandPeriod, L"maxDemand/period"},
    {Dialog::kRegisterPeriod, L"registerPeriod"},
};
constexpr Shown kChoices[] = {
    {Dialog::kDistortion, L"THD"},
    {Dialog::kTemperatureUnit, L"temperatureUnit"},
    {Dialog::kFrequency, L"nominalFrequency"},
    {Dialog::kByClock, L"tariff/synchronism"},
};
constexpr wchar_t kSecondaryCurrentPath[] = L"transformationRelation/secondaryCurrent";

constexpr int kSlots = 3, kInputsOfCard = 8, kInputsOfSlot = 1000;
constexpr int kEnergyCoil = 2100, kDemandCoil = 2110;

Cell Ratio(int label, const Cell& primary, const Cell& stroke, const Cell& secondary) {
  return Row{Sized(40, Put(label)), Sized(25, primary), Sized(10, stroke), Sized(25, secondary)};
}

Cell Layout(const Cell& information) {
  const auto choice = [](int box, int first) { return Box(box, {Put(first), Put(first + 1)}); };
  const Cell device = Box(
      5084, {Row{LabelAbove(5092, Dialog::kModuleName), LabelAbove(5087, Dialog::kRegisterPeriod)},
             Put(Dialog::kReset), Put(Dialog::kSendClock)});
  const Cell transformers =
      Box(5017,
          {Row{40, kSmallGap, Sized(25, Put(5018)), kSmallGap, 10, kSmallGap, Sized(25, Put(5019))},
           Ratio(5020, Put(Dialog::kPrimaryVoltage), Put(5064), Put(Dialog::kSecondaryVoltage)),
           Ratio(5021, Put(Dialog::kPrimaryCurrent), Put(5065), Put(Dialog::kSecondaryCurrent)),
           Row{Sized(40, Put(5031)), Sized(25, Put(Dialog::kPrimaryNeutral)), kSmallGap, kSmallGap,
               35}});
  const Cell demand =
      Box(5026, {Row{LabelAbove(5027, Dialog::kDemandPeriod), LabelAbove(5029, Dialog::kWindow)},
                 Put(Dialog::kResetDemand)});
  const Cell switching = Column{Put(5067), Put(Dialog::kByClock), Put(Dialog::kByInput),
                                LabelAbove(kInputLabel, Dialog::kInput)};
  const Cell calendar =
      Column{LabelAbove(5070, Dialog::kTariffs), Put(kChangeLabel), kLabelEditGap,
             Row{Put(Dialog::kChangeDate), Put(Dialog::kChangeTime)}, Put(Dialog::kCalendar)};
  return Column{Row{Sized(55, information), device}, Row{Sized(55, transformers), demand},
                Row{choice(5089, Dialog::kFrequency), choice(5034, Dialog::kDistortion),
                    choice(5039, Dialog::kTemperatureUnit)},
                Box(5066, {Row{switching, calendar}})};
}

template <typename... Values>
Words Filled(int text, Values... values) {
  return QDFormat(Words(text).text.Text(), values...);
}

}  // namespace

QDDeviceCfgArvel::QDDeviceCfgArvel(const OptionsCall& call)
    : KeepsChanges(call), analyser_(static_cast<QDDriverDeviceArvel&>(call.device)) {
  OnClick(kReset, &Dialog::OnReset);
  OnClick(kResetDemand, &Dialog::OnResetMaxDemand);
  OnClick(kSendClock, &Dialog::OnSendClock);
  OnClick(FromTo(kByClock, kByInput), &Dialog::OnSynchronism);
  OnClick(kCalendar, &Dialog::OnTariffCalendar);
  OnSelect(kTariffs, &Dialog::OnSelchangeTariffNumber);
}

void QDDeviceCfgArvel::AddPages() {
  BeginPage({});
  const Cell information =
      AddInformation({Number(L"information/stNum"), Root().Value(L"information/id"),
                      Root().Value(L"information/model"), Root().Value(L"information/version")});
  Add(kControls);
  ShowValues();
  ShowTariffValues();
  EndPage({Layout(information), kWidth});
}

void QDDeviceCfgArvel::ShowValues() {
  for (const auto& [id, path] : kNumbers) SetDlgItemText(id, QDFormat(L"%d", Number(path)));
  for (const auto& [id, path] : kChoices) CheckRadio(id, Number(path) != 0);
  SetDlgItemText(kModuleName, Root().Value(L"moduleName"));

  auto& secondary = Item<CComboBox>(kSecondaryCurrent);
  for (const wchar_t* amperes : {L"1", L"5"}) secondary.AddString(amperes);
  secondary.SetCurSel(Number(kSecondaryCurrentPath) != 1);
  auto& window = Item<CComboBox>(kWindow);
  for (const int text : {518_text, 519_text}) window.AddString(Words(text).text);
  window.SetCurSel(Root().Value(L"maxDemand/MDWindow") == L"Fixed");
}

void QDDeviceCfgArvel::ShowTariffValues() {
  auto& tariffs = Item<CComboBox>(kTariffs);
  for (int n = 1; n <= kArvelTariffs; ++n) tariffs.AddString(QDFormat(L"%d", n), n);
  tariffs.SetCurSel(std::max(tariffs.FindItemData(Number(L"tariff/tariffNumber")), 0));
  const int input = Number(L"tariff/input");
  FillInputList(input);
  auto& inputs = Item<CComboBox>(kInput);
  const bool by_input = Number(L"tariff/synchronism") == 1;
  // One that its cards no longer offer shows as none.
  if (by_input) inputs.SetCurSel(inputs.FindItemData(input));
  EnableDlgItem(kByInput, inputs.GetCount() > 0);
  CheckRadio(kByClock, by_input);
  // The analyser's clock shows UTC, this dialog local time.
  QDDateTime change;
  const bool has_change = String2DateTime(change, Root().Value(L"tariff/dateChange"));
  for (const int id : {kChangeDate, kChangeTime}) {
    Item<CDateTimeCtrl>(id).SetTime(has_change ? change.UTC2LTC() : QDDateTime::LTC());
  }
  OnSynchronism();
}

// Every tariff but the first takes an input, from the chosen one on and into the next card.
void QDDeviceCfgArvel::FillInputList(int selected) {
  const auto is_digital = [this](int slot) {
    return Number(QDFormat(L"slot/code%d", slot)) == QDDriverDeviceArvel::kDigitalCard;
  };
  auto& list = Item<CComboBox>(kInput);
  list.ResetContent();
  for (int slot = 1; slot <= kSlots; ++slot) {
    for (int n = 1; n <= kInputsOfCard && is_digital(slot); ++n) {
      if (TariffNumber() + n - 2 > kInputsOfCard && !is_digital(slot + 1)) break;
      list.AddString(QDFormat(L"%s %d - %s", Words(33838_text).text, slot, Words(572_text, n).text),
                     slot * kInputsOfSlot + n);
    }
  }
  if (list.GetCount() > 0) list.SetCurSel(std::max(list.FindItemData(selected), 0));
}

int QDDeviceCfgArvel::TariffNumber() const { return Item<CComboBox>(kTariffs).GetCurSel() + 1; }

int QDDeviceCfgArvel::SelectedInput() const {
  const auto& list = Item<CComboBox>(kInput);
  return list.GetCurSel() < 0 ? 0 : static_cast<int>(list.GetItemData(list.GetCurSel()));
}

void QDDeviceCfgArvel::OnSynchronism() {
  const bool by_clock = IsDlgButtonChecked(kByClock);
  for (const int id : std::initializer_list<int>{kInputLabel, kInput}) EnableDlgItem(id, !by_clock);
  for (const int id :
       std::initializer_list<int>{kChangeLabel, kChangeDate, kChangeTime, kCalendar}) {
    EnableDlgItem(id, by_clock);
  }
}

void QDDeviceCfgArvel::OnTariffCalendar() {
  XmlNode& tariff = *Root().Node(L"tariff");
  XmlDocument copy(tariff);
  QDDeviceTariffCfgArvel dialog(this, analyser_, *copy.Root(), TariffNumber());
  if (dialog.DoModal() != IDOK) return;
  tariff = *copy.Root();
  tariff_modified_ = true;
  Item<CComboBox>(kTariffs).SetCurSel(dialog.TariffNumber() - 1);
  OnSelchangeTariffNumber();
}

void QDDeviceCfgArvel::SendReset(const ResetTexts& texts, int coil) {
  Reset(texts, [&] {
    return WaitBehind(this, Words(601_text).text,
                      [&](QDProgress&) { return analyser_.SendDeviceReset(coil); });
  });
}

void QDDeviceCfgArvel::OnReset() { SendReset(kEnergyReset, kEnergyCoil); }
void QDDeviceCfgArvel::OnResetMaxDemand() { SendReset(kDemandReset, kDemandCoil); }

void QDDeviceCfgArvel::OnSendClock() {
  SendClock([this] { return analyser_.SendDeviceClock(); });
}

// Only what the user has changed.
bool QDDeviceCfgArvel::IsValid() {
  constexpr int kMostAmperes = 30'000, kMostVolts = 1'000'000, kMostSecondary = 999;
  constexpr int kLargestProduct = 45'000'000, kLongestDemand = 60, kLongestPeriod = 240;
  const struct {
    int id, least, most;
    Words message;
  } checks[] = {
      {kPrimaryCurrent, 1, kMostAmperes, Filled(323_text, 1, kMostAmperes)},
      {kPrimaryNeutral, 0, kMostAmperes, Filled(34408_text, 0, kMostAmperes)},
      {kPrimaryVoltage, 1, kMostVolts, Filled(324_text, double{kMostVolts})},
      {kSecondaryVoltage, 1, kMostSecondary, {657_text, kMostSecondary}},
      {kDemandPeriod, 1, kLongestDemand, 321_text},
      {kRegisterPeriod, 1, kLongestPeriod, Filled(34409_text, 1, kLongestPeriod)},
  };
  for (const auto& check : checks) {
    const int value = Typed(check.id);
    if (IsTouched(check.id) && (value < check.least || value > check.most))
      return Refuse(check.id, check.message);
  }
  if ((IsTouched(kPrimaryVoltage) || IsTouched(kPrimaryCurrent)) &&
      int64_t{Typed(kPrimaryVoltage)} * Typed(kPrimaryCurrent) > kLargestProduct) {
    return Refuse(kPrimaryVoltage, {34628_text, kLargestProduct});
  }
  return (!IsTouched(kTariffs) && !tariff_modified_) || CheckDayProfiles();
}

// Hours of tariffs that the analyser will no longer have get the first, if the user agrees.
bool QDDeviceCfgArvel::CheckDayProfiles() {
  XmlNode& tariff = *Root().Node(L"tariff");
  bool agreed = false;
  for (int type = 0; type < kDayTypes; ++type) {
    const QDWString stored = tariff.Value(ProfileElement(type));
    const QDWString sound = SoundDigits(stored, kHoursOfDay, TariffNumber());
    if (sound.StartsWith(stored.Left(kHoursOfDay))) continue;
    if (!agreed && !Confirm(this, 34188_text)) return false;
    agreed = tariff_modified_ = true;
    tariff.SetValue(ProfileElement(type), sound.Text());
  }
  return true;
}

DeviceSetupDialog::Change QDDeviceCfgArvel::IsModified() {
  XmlDocument edited(Root());
  SaveValues(*edited.Root());
  const auto differs = [&](const wchar_t* part) {
    return ContentOf(NodeOrNew(*edited.Root(), part)) != ContentOf(NodeOrNew(Root(), part));
  };
  if (differs(L"transformationRelation")) return kScaleChange;
  return tariff_modified_ || differs(L"") ? kInstrumentChange : kNoChange;
}

void QDDeviceCfgArvel::SaveValues(XmlNode& root) const {
  for (const auto& [id, path] : kNumbers) {
    if (IsTouched(id)) root.SetValue(path, Typed(id));
  }
  for (const auto& [id, path] : kChoices) {
    if (IsTouched(id)) root.SetValue(path, GetCheckedRadio(id));
  }
  if (IsTouched(kModuleName)) root.SetValue(L"moduleName", GetDlgItemText(kModuleName));
  if (IsTouched(kSecondaryCurrent)) root.SetValue(kSecondaryCurrentPath, Typed(kSecondaryCurrent));
  if (IsTouched(kWindow)) {
    const bool fixed = Item<CComboBox>(kWindow).GetCurSel() == 1;
    root.SetValue(L"maxDemand/MDWindow", fixed ? L"Fixed" : L"Slicing");
  }
  if (IsTouched(kTariffs)) root.SetValue(L"tariff/tariffNumber", TariffNumber());
  // What the chosen synchronism has no use for stays as it was.
  const bool by_clock = IsDlgButtonChecked(kByClock), switched = IsTouched(kByClock);
  if (!by_clock && (switched || IsTouched(kInput))) {
    root.SetValue(L"tariff/input", SelectedInput());
  }
  // An analyser may have no date as long as its calendar stays.
  QDDateTime held;
  const bool needs_date =
      (tariff_modified_ || switched) && !String2DateTime(held, root.Value(L"tariff/dateChange"));
  const bool has_new_date = by_clock && (IsTouched(kChangeDate) || IsTouched(kChangeTime));
  if (!has_new_date && !needs_date) return;
  const QDDateTime day = Item<CDateTimeCtrl>(kChangeDate).GetTime();
  const QDDateTime time = Item<CDateTimeCtrl>(kChangeTime).GetTime();
  const QDDateTime change(day.Year(), day.Month(), day.Day(), time.Hour(), time.Minute(),
                          time.Second(), 0, 0);
  QDWString text;
  DateTime2String(text, change.LTC2UTC(), false, false);
  root.SetValue(L"tariff/dateChange", text);
}

bool QDDeviceCfgArvel::WriteConfiguration() {
  QDDriverDeviceArvel::CDeviceCfg sent = cfg_;
  SaveValues(*sent.Document().Root());
  sent.Document().Root()->SetValue(L"tariff/modified", L"T");
  return analyser_.SetDeviceCfg(sent);
}
