#include "plugins/arvel/device_cfg.h"

#include "core/ui/wait_behind.h"
#include "platform/ui/message_box.h"
#include "platform/ui/value_controls.h"
#include "plugins/arvel/tariff_dialogs.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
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
    : DeviceSetupDialog(call), analyser_(static_cast<QDDriverDeviceArvel&>(call.device)) {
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
  LoadValues();
  ShowValues();
  ShowTariffValues();
  EndPage({Layout(information), kWidth});
}

void QDDeviceCfgArvel::LoadValues() {
  initial_ = {.transformers = {Number(L"transformationRelation/primaryVoltage"),
                               Number(L"transformationRelation/secondaryVoltage"),
                               Number(L"transformationRelation/primaryCurrent"),
                               Number(L"transformationRelation/secondaryCurrent"),
                               Number(L"transformationRelation/primaryCurrentNeutral")},
              .period = Number(L"maxDemand/period"),
              .fixed_window = Root().Value(L"maxDemand/MDWindow") == L"Fixed",
              .distortion = Number(L"THD") != 0,
              .temperature_unit = Number(L"temperatureUnit") != 0,
              .nominal_frequency = Number(L"nominalFrequency") != 0,
              .register_period = Number(L"registerPeriod"),
              .module_name = Root().Value(L"moduleName"),
              .synchronism = Number(L"tariff/synchronism"),
              .tariff_number = Number(L"tariff/tariffNumber"),
              .input = Number(L"tariff/input"),
              .date_change = {}};
  // The analyser's clock shows UTC, this dialog local time.
  QDDateTime change;
  const bool has_change = String2DateTime(change, Root().Value(L"tariff/dateChange"));
  initial_.date_change = has_change ? change.UTC2LTC() : QDDateTime::LTC();
}

void QDDeviceCfgArvel::ShowValues() {
  const Transformers& transformers = initial_.transformers;
  const std::pair<int, int> numbers[] = {{kPrimaryVoltage, transformers.primary_voltage},
                                         {kSecondaryVoltage, transformers.secondary_voltage},
                                         {kPrimaryCurrent, transformers.primary_current},
                                         {kPrimaryNeutral, transformers.primary_neutral},
                                         {kDemandPeriod, initial_.period},
                                         {kRegisterPeriod, initial_.register_period}};
  for (const auto& [id, number] : numbers) SetDlgItemText(id, QDFormat(L"%d", number));
  SetDlgItemText(kModuleName, initial_.module_name);

  auto& secondary = Item<CComboBox>(kSecondaryCurrent);
  for (const wchar_t* amperes : {L"1", L"5"}) secondary.AddString(amperes);
  secondary.SetCurSel(transformers.secondary_current != 1);
  auto& window = Item<CComboBox>(kWindow);
  for (const int text : {518_text, 519_text}) window.AddString(Words(text).text);
  window.SetCurSel(initial_.fixed_window);

  CheckRadio(kDistortion, initial_.distortion);
  CheckRadio(kTemperatureUnit, initial_.temperature_unit);
  CheckRadio(kFrequency, initial_.nominal_frequency);
}

void QDDeviceCfgArvel::ShowTariffValues() {
  auto& tariffs = Item<CComboBox>(kTariffs);
  for (int n = 1; n <= kArvelTariffs; ++n) tariffs.AddString(QDFormat(L"%d", n), n);
  tariffs.SetCurSel(std::max(tariffs.FindItemData(initial_.tariff_number), 0));
  FillInputList(initial_.input);
  auto& inputs = Item<CComboBox>(kInput);
  const bool by_input = initial_.synchronism == 1;
  // One that its cards no longer offer shows as none.
  if (by_input) inputs.SetCurSel(inputs.FindItemData(initial_.input));
  EnableDlgItem(kByInput, inputs.GetCount() > 0);
  CheckRadio(kByClock, by_input);
  for (const int id : {kChangeDate, kChangeTime}) {
    Item<CDateTimeCtrl>(id).SetTime(initial_.date_change);
  }
  OnSynchronism();
  shown_ = ReadControls();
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

// What the chosen synchronism has no use for stays as it was.
QDDeviceCfgArvel::SDeviceCfgValues QDDeviceCfgArvel::ReadControls() const {
  const auto number = [this](int id) { return ReadInt(GetDlgItemText(id)); };
  const bool by_clock = IsDlgButtonChecked(kByClock);
  const QDDateTime day = Item<CDateTimeCtrl>(kChangeDate).GetTime();
  const QDDateTime time = Item<CDateTimeCtrl>(kChangeTime).GetTime();
  const QDDateTime change(day.Year(), day.Month(), day.Day(), time.Hour(), time.Minute(),
                          time.Second(), 0, 0);
  return {
      .transformers = {number(kPrimaryVoltage), number(kSecondaryVoltage), number(kPrimaryCurrent),
                       Item<CComboBox>(kSecondaryCurrent).GetCurSel() == 0 ? 1 : 5,
                       number(kPrimaryNeutral)},
      .period = number(kDemandPeriod),
      .fixed_window = Item<CComboBox>(kWindow).GetCurSel() == 1,
      .distortion = GetCheckedRadio(kDistortion),
      .temperature_unit = GetCheckedRadio(kTemperatureUnit),
      .nominal_frequency = GetCheckedRadio(kFrequency),
      .register_period = number(kRegisterPeriod),
      .module_name = GetDlgItemText(kModuleName),
      .synchronism = !by_clock,
      .tariff_number = TariffNumber(),
      .input = by_clock ? initial_.input : SelectedInput(),
      .date_change = by_clock ? change : initial_.date_change};
}

// Only what the user has changed.
bool QDDeviceCfgArvel::IsValid() {
  constexpr int kMostAmperes = 30'000, kMostVolts = 1'000'000, kMostSecondary = 999;
  constexpr int kLargestProduct = 45'000'000, kLongestDemand = 60, kLongestPeriod = 240;
  const SDeviceCfgValues values = ReadControls();
  const Transformers &ratios = values.transformers, &before = shown_.transformers;
  const auto product = [](const Transformers& of) {
    return int64_t{of.primary_voltage} * of.primary_current;
  };
  const struct {
    int id;
    int64_t value, shown, least, most;
    Words message;
  } checks[] = {
      {kPrimaryCurrent, ratios.primary_current, before.primary_current, 1, kMostAmperes,
       Filled(323_text, 1, kMostAmperes)},
      {kPrimaryNeutral, ratios.primary_neutral, before.primary_neutral, 0, kMostAmperes,
       Filled(34408_text, 0, kMostAmperes)},
      {kPrimaryVoltage, ratios.primary_voltage, before.primary_voltage, 1, kMostVolts,
       Filled(324_text, double{kMostVolts})},
      {kSecondaryVoltage,
       ratios.secondary_voltage,
       before.secondary_voltage,
       1,
       kMostSecondary,
       {657_text, kMostSecondary}},
      {kPrimaryVoltage,
       product(ratios),
       product(before),
       1,
       kLargestProduct,
       {34628_text, kLargestProduct}},
      {kDemandPeriod, values.period, shown_.period, 1, kLongestDemand, 321_text},
      {kRegisterPeriod, values.register_period, shown_.register_period, 1, kLongestPeriod,
       Filled(34409_text, 1, kLongestPeriod)},
  };
  for (const auto& check : checks) {
    const bool fits = check.value >= check.least && check.value <= check.most;
    if (check.value != check.shown && !fits) return Refuse(check.id, check.message);
  }
  const bool same_tariffs = values.tariff_number == shown_.tariff_number && !tariff_modified_;
  return same_tariffs || CheckDayProfiles();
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
  const SDeviceCfgValues values = ReadControls();
  if (values.transformers != shown_.transformers) return kScaleChange;
  return tariff_modified_ || values != shown_ ? kInstrumentChange : kNoChange;
}

// What the user left alone goes back as it was read.
void QDDeviceCfgArvel::SaveValues(const SDeviceCfgValues& values, XmlNode& root) const {
  const Transformers &ratios = values.transformers, &before = shown_.transformers;
  const struct {
    const wchar_t* path;
    int number, shown;
  } numbers[] = {
      {L"transformationRelation/primaryVoltage", ratios.primary_voltage, before.primary_voltage},
      {L"transformationRelation/secondaryVoltage", ratios.secondary_voltage,
       before.secondary_voltage},
      {L"transformationRelation/primaryCurrent", ratios.primary_current, before.primary_current},
      {L"transformationRelation/secondaryCurrent", ratios.secondary_current,
       before.secondary_current},
      {L"transformationRelation/primaryCurrentNeutral", ratios.primary_neutral,
       before.primary_neutral},
      {L"maxDemand/period", values.period, shown_.period},
      {L"THD", values.distortion, shown_.distortion},
      {L"temperatureUnit", values.temperature_unit, shown_.temperature_unit},
      {L"nominalFrequency", values.nominal_frequency, shown_.nominal_frequency},
      {L"registerPeriod", values.register_period, shown_.register_period},
      {L"tariff/synchronism", values.synchronism, shown_.synchronism},
      {L"tariff/tariffNumber", values.tariff_number, shown_.tariff_number},
      {L"tariff/input", values.input, shown_.input}};
  for (const auto& [path, number, shown] : numbers) {
    if (number != shown) root.SetValue(path, number);
  }
  if (values.fixed_window != shown_.fixed_window) {
    root.SetValue(L"maxDemand/MDWindow", values.fixed_window ? L"Fixed" : L"Slicing");
  }
  root.SetValue(L"moduleName", values.module_name.Text());
  root.SetValue(L"tariff/modified", L"T");
  // An analyser may have no date as long as its calendar stays.
  QDDateTime held;
  const bool needs_date = (tariff_modified_ || values.synchronism != shown_.synchronism) &&
                          !String2DateTime(held, root.Value(L"tariff/dateChange"));
  if (values.date_change == shown_.date_change && !needs_date) return;
  QDWString change;
  DateTime2String(change, values.date_change.LTC2UTC(), false, false);
  root.SetValue(L"tariff/dateChange", change.Text());
}

bool QDDeviceCfgArvel::WriteConfiguration() {
  QDDriverDeviceArvel::CDeviceCfg sent = cfg_;
  SaveValues(ReadControls(), *sent.Document().Root());
  return analyser_.SetDeviceCfg(sent);
}
