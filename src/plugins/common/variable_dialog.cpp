#include "plugins/common/variable_dialog.h"

#include "platform/ui/controls.h"
#include "plugins/common/variable_nodes.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/radio_box.h"

using namespace ui;

namespace {

using Plain = UserVariableDialog;
constexpr int kUsesBox = 6006;

constexpr Control kIdLabel = {Plain::kId - 1, kLabel, Text(290)},
                  kIdEdit = {Plain::kId, kEdit, {}, {.limit = 10}},
                  kNameLabel = {Plain::kName - 1, kLabel, Text(355)},
                  kNameEdit = {Plain::kName, kEdit, {}, {.limit = 20}},
                  kAboutLabel = {Plain::kDescription - 1, kLabel, Text(284)},
                  kAboutEdit = {Plain::kDescription, kEdit, {}, {.limit = 60}},
                  kUsesFrame = {kUsesBox, kGroupBox, Text(34208)};
constexpr Control kIdFirst[] = {kIdLabel,    kIdEdit,    kNameLabel, kNameEdit,
                                kAboutLabel, kAboutEdit, kUsesFrame};
constexpr Control kNameFirst[] = {kNameLabel, kNameEdit, kAboutLabel, kAboutEdit,
                                  kIdLabel,   kIdEdit,   kUsesFrame};
constexpr Control kButtons[] = {
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr struct {
  int id, text;
  uint32_t flag;
} kUses[] = {
    {Plain::kForTariffs, 32355_text, kFlagDiscriminable},
    {Plain::kForEvents, 32782_text, kFlagEvent},
    {Plain::kForScreens, 731_text, kFlagScreen},
    {Plain::kForReports, 32382_text, kFlagReport},
    {Plain::kForGraphs, 34214_text, kFlagStandard},
    {Plain::kForForcing, 34213_text, kFlagForcible},
};

QDWString WithForbiddenCharacters(int text) { return QDLoadString(text) += L"#, ., :, @"; }

}  // namespace

UserVariableDialog::UserVariableDialog(CWnd* parent, XmlNode& variable, const XmlNode& variables,
                                       int width, bool name_first)
    : CDialog({{width, 100}, kSizingFrame, name_first ? kNameFirst : kIdFirst}, parent),
      variable_(variable),
      variables_(variables) {}

bool UserVariableDialog::OnInitDialog() {
  SetDlgItemText(kId, variable_.Value(L"id"));
  SetDlgItemText(kName, variable_.Value(L"name"));
  SetDlgItemText(kDescription, variable_.Value(L"description"));
  for (const auto& use : kUses) AddControl({use.id, kLabel, Text(use.text)});
  const Cell fields = AddFields();
  AddControls(kButtons);
  UpdateUses();
  initial_ = Shown();
  Arrange(*this, Column{fields, OkCancel()});
  return true;
}

void UserVariableDialog::AddControls(std::span<const Control> controls) {
  for (const Control& control : controls) AddControl(control);
}

Cell UserVariableDialog::UsesBox() {
  return Box(kUsesBox, {Row{Put(kForTariffs), Put(kForScreens), Put(kForGraphs)},
                        Row{Put(kForEvents), Put(kForReports), Put(kForForcing)}});
}

void UserVariableDialog::UpdateUses() {
  const uint32_t flags = Uses();
  for (const auto& use : kUses) EnableDlgItem(use.id, (flags & use.flag) != 0);
}

UserVariableDialog::Record UserVariableDialog::Shown() const {
  return {{L"id", GetDlgItemText(kId)},
          {L"name", GetDlgItemText(kName)},
          {L"description", GetDlgItemText(kDescription)}};
}

bool UserVariableDialog::Refuse(int id, const QDWString& message) {
  RefuseField(id, message.Text());
  return false;
}

bool UserVariableDialog::CheckNames(bool plain_name) {
  const QDWString id = GetDlgItemText(kId), name = GetDlgItemText(kName);
  if (id.IsEmpty()) return Refuse(kId, QDLoadString(34215));
  if (!IsValidVariablePart(id, false)) return Refuse(kId, WithForbiddenCharacters(34216_text));
  if (name.IsEmpty()) return Refuse(kName, QDLoadString(34217));
  if (plain_name && !IsValidId(name, true)) {
    return Refuse(kName, WithForbiddenCharacters(34218_text));
  }
  // The driver has these two of its own.
  if (id == L"STATUS" || id == L"VDTTM") return Refuse(kId, QDLoadString(34219));

  const bool new_id = id != variable_.Value(L"id"), new_name = name != variable_.Value(L"name");
  return std::ranges::all_of(variables_.Childs(), [&](const XmlNode* other) {
    return other->Tag() != L"variable" ||
           PassesChecks(*this, {{!new_id || other->Value(L"id") != id, kId, 34219_text},
                                {!new_name || other->Value(L"name") != name, kName, 34220_text}});
  });
}

void UserVariableDialog::OnOK() {
  if (!IsValid()) return;
  const Record record = Shown();
  if (std::ranges::equal(record, initial_, {}, &Record::value_type::second,
                         &Record::value_type::second)) {
    return EndDialog(IDCANCEL);
  }
  RenewGuid(variable_);
  for (const auto& [element, text] : record) variable_.SetValue(element, text.Text());
  OnWritten();
  EndDialog(IDOK);
}

namespace {

using Measured = MeasuredVariableDialog;
enum {
  kSampleModeBox = 6015,
  kDecimalsLabel = 6606,
  kOthersBox = 6614,
  kAnalogTypeLabel,
  kZeroLabel,
  kFullScaleLabel,
  kAnalogBitsLabel,
  kFormatBox = 6723,
  kUnitsBox = 6728,
  kAccessBox,
};

constexpr Control kAccessControls[] = {
    {kAccessBox, kGroupBox, Text(544)},
    {Measured::kAccess, kRadioButton, Text(34277), {.group = true}},
    {Measured::kAccess + 1, kRadioButton, Text(34278)},
    {Measured::kAccess + 2, kRadioButton},
};
constexpr Control kSampleModeControls[] = {
    {kSampleModeBox, kGroupBox, Text(33831)},
    {Measured::kSampleMode, kRadioButton, Text(33832), {.group = true}},
    {Measured::kSampleMode + 1, kRadioButton, Text(33833)},
    {Measured::kSampleMode + 2, kRadioButton, Text(33834)},
    {Measured::kSampleMode + 3, kRadioButton, Text(33835)},
    {Measured::kSampleMode + 4, kRadioButton, Text(33836)},
};
constexpr Control kFormatControls[] = {
    {kFormatBox, kGroupBox, Text(34339)},
    {Measured::kSign, kCheckBox, Text(34279)},
    {kDecimalsLabel, kLabel, Text(736)},
    {Measured::kDecimals, kComboBox},
};
constexpr Control kUnitsControls[] = {
    {kUnitsBox, kGroupBox, Text(407)},
    {Measured::kUnits, kComboBox},
    {Measured::kOwnUnit, kEdit, {}, {.limit = 32}},
};
constexpr Control kOtherControls[] = {
    {kOthersBox, kGroupBox, Text(33896)},
    {Measured::kSave, kCheckBox, Text(64403)},
    {Measured::kIncremental, kCheckBox, Text(34457)},
    {Measured::kAnalog, kCheckBox, Text(34775)},
};
constexpr Control kAnalogControls[] = {
    {kAnalogTypeLabel, kLabel, Text(544)},
    {Measured::kAnalogType, kComboBox},
    {kAnalogBitsLabel, kLabel},
    {Measured::kAnalogBits, kComboBox},
    {kZeroLabel, kLabel, Text(542)},
    {Measured::kZero, kEdit, {}, {.limit = 10, .number = true}},
    {kFullScaleLabel, kLabel, Text(543)},
    {Measured::kFullScale, kEdit, {}, {.limit = 10, .number = true}},
};

// By radio button.
constexpr int kSampleModes[] = {kSampleMax, kSampleMin, kSampleAverage, kSampleLast,
                                kSampleDifferential};
constexpr int kAverageButton = 2, kSumButton = 4;
constexpr int kSymbolUnits[] = {kUnitsVolt,
                                kUnitsAmpere,
                                kUnitsVoltAmpere,
                                kUnitsWatt,
                                kUnitsVarInductive,
                                kUnitsVarCapacitive,
                                kUnitsHertz,
                                kUnitsPercent,
                                kUnitsWattHour,
                                kUnitsVarHourInductive,
                                kUnitsVarHourCapacitive,
                                kUnitsVoltAmpereHour};
constexpr int kAnalogDecimals = 3;
constexpr int kMeasuredWidth = 440;

// The first item, where there is none of that index.
void Fill(CComboBox& box, std::initializer_list<const wchar_t*> items, int selected) {
  for (const wchar_t* item : items) box.AddString(item);
  box.SetCurSel(selected >= 0 && selected < box.GetCount() ? selected : 0);
}

}  // namespace

MeasuredVariableDialog::MeasuredVariableDialog(CWnd* parent, XmlNode& variable,
                                               const XmlNode& variables, bool name_first)
    : UserVariableDialog(parent, variable, variables, kMeasuredWidth, name_first),
      sample_mode_chosen_(!variable.Value(L"sampleMode").IsEmpty()) {
  OnClick(Run(kAccess, std::size(kAccessWords)), &MeasuredVariableDialog::OnAccess);
  OnClick(Run(kSampleMode, std::size(kSampleModes)), &MeasuredVariableDialog::OnSampleMode);
  OnClick(kIncremental, &MeasuredVariableDialog::OnIncremental);
  OnClick(kSave, &MeasuredVariableDialog::UpdateUses);
  OnClick(kAnalog, &MeasuredVariableDialog::OnAnalog);
  OnSelect(kUnits, &MeasuredVariableDialog::OnUnits);
  On(Event::kSelect, kDecimals, Handler([this](const Notice& notice) {
       decimals_ = std::max(notice.item, 0);
       return 0;
     }));
}

Cell MeasuredVariableDialog::AddAccess() {
  AddControls(kAccessControls);
  SetDlgItemText(kAccess + 2, (QDLoadString(34277) += L"/") += QDLoadString(34278));
  CheckRadio(kAccess, UserVariable(variable_).access);
  return RadioBox(kAccessBox, kAccess, std::size(kAccessWords));
}

Cell MeasuredVariableDialog::AddSampleMode() {
  AddControls(kSampleModeControls);
  const int* mode =
      std::ranges::find(kSampleModes, QDDriver::SampleModeFromText(variable_.Value(L"sampleMode")));
  CheckRadio(kSampleMode, mode == std::end(kSampleModes) ? kAverageButton : mode - kSampleModes);
  return RadioBox(kSampleModeBox, kSampleMode, std::size(kSampleModes));
}

Cell MeasuredVariableDialog::AddFormat(const Cell& above_sign) {
  AddControls(kFormatControls);
  CheckDlgButton(kSign, IsTrue(variable_, L"sign"));
  decimals_ = ReadInt(variable_.Value(L"precision"));
  Fill(Item<CComboBox>(kDecimals), {L"0", L"1", L"2", L"3"}, decimals_);
  return Box(kFormatBox,
             {above_sign, kHalfSmallGap, Put(kSign), LabelAbove(kDecimalsLabel, kDecimals)});
}

Cell MeasuredVariableDialog::AddUnits() {
  AddControls(kUnitsControls);
  auto& list = Item<CComboBox>(kUnits);
  list.AddString(QDFormat(L"< %s >", QDLoadString(34282).Text()), kUnitsNone);
  for (const int code : kSymbolUnits) {
    QDWString symbol;
    QDDriver::MeasureUnitsText(symbol, code, 0);
    list.AddString(symbol, code);
  }
  list.AddString(QDLoadString(32232), kUnitsSecond);
  list.AddString(QDLoadString(32627), kUnitsRegistered);

  const QDWString unit = variable_.Value(L"units");
  int code = unit.IsEmpty() ? kUnitsNone : QDDriver::MeasureUnitsCode(unit);
  if (code >= kUnitsRegistered) {  // the user's own
    code = kUnitsRegistered;
    SetDlgItemText(kOwnUnit, unit);
  }
  list.SetCurSel(std::max(list.FindItemData(code), 0));
  OnUnits();
  return Box(kUnitsBox, {Put(kUnits), Put(kOwnUnit)});
}

Cell MeasuredVariableDialog::AddOthers(const Cell& below_incremental) {
  AddControls(kOtherControls);
  CheckDlgButton(kSave, IsTrue(variable_, L"save"));
  CheckDlgButton(kIncremental, IsTrue(variable_, L"incremental"));
  EnableDlgItem(kSave, GetCheckedRadio(kAccess) != UserVariable::kWrite);
  AddControls(kAnalogControls);
  ShowAnalogInput();
  return Box(
      kOthersBox,
      {Put(kSave), Put(kIncremental), below_incremental, Put(kAnalog),
       Row{LabelAbove(kAnalogTypeLabel, kAnalogType), LabelAbove(kAnalogBitsLabel, kAnalogBits)},
       Row{LabelAbove(kZeroLabel, kZero), LabelAbove(kFullScaleLabel, kFullScale)}});
}

void MeasuredVariableDialog::ShowAnalogInput() {
  const AnalogInput input(variable_);
  CheckDlgButton(kAnalog, input.used);
  Fill(Item<CComboBox>(kAnalogType), {L"0 - 20", L"4 - 20", L"0 - ?"}, input.range);

  SetDlgItemText(kAnalogBitsLabel, QDLoadString(408) += L" (bits)");
  auto& bits = Item<CComboBox>(kAnalogBits);
  Fill(bits, {L"8", L"10", L"12", L"14", L"16"}, 1);
  // Another resolution that is in use stays: all its values would change with it.
  const QDWString stored = QDFormat(L"%d", input.bits);
  if (input.used && input.bits > 0 && bits.FindStringExact(stored) < 0) bits.AddString(stored);
  if (const int item = bits.FindStringExact(stored); item >= 0) bits.SetCurSel(item);

  for (const auto& [id, value] : {std::pair(kZero, input.zero), {kFullScale, input.full_scale}}) {
    SetDlgItemText(id, NumberText(value, -kAnalogDecimals));
  }
  OnAnalog();
}

void MeasuredVariableDialog::HideNumberFields() {
  using Controls = std::span<const Control>;
  for (const Controls box :
       {Controls(kSampleModeControls), Controls(kFormatControls), Controls(kUnitsControls),
        Controls(kOtherControls), Controls(kAnalogControls)}) {
    for (const Control& control : box) ShowDlgItem(control.ids.first, false);
  }
}

void MeasuredVariableDialog::EnableSignAndDecimals(bool enable) {
  for (const int id : {int{kSign}, int{kDecimalsLabel}, int{kDecimals}}) EnableDlgItem(id, enable);
}

void MeasuredVariableDialog::OnAccess() {
  EnableDlgItem(kSave, GetCheckedRadio(kAccess) != UserVariable::kWrite);
  UpdateUses();
}

void MeasuredVariableDialog::OnSampleMode() {
  sample_mode_chosen_ = true;
  UpdateUses();
}

// What a counter has added is summed up, unless the user wants something else.
void MeasuredVariableDialog::OnIncremental() {
  if (sample_mode_chosen_) return;
  CheckRadio(kSampleMode, IsDlgButtonChecked(kIncremental) ? kSumButton : kAverageButton);
  UpdateUses();
}

void MeasuredVariableDialog::OnUnits() {
  const auto& list = Item<CComboBox>(kUnits);
  EnableDlgItem(kOwnUnit, list.GetItemData(list.GetCurSel()) == kUnitsRegistered);
}

void MeasuredVariableDialog::OnAnalog() {
  for (const Control& control : kAnalogControls) {
    EnableDlgItem(control.ids.first, IsDlgButtonChecked(kAnalog));
  }
}

uint32_t MeasuredVariableDialog::Uses() const {
  const int access = GetCheckedRadio(kAccess);
  if (access == UserVariable::kWrite) return kFlagForcible;
  uint32_t flags = kFlagEvent | kFlagScreen;
  if (access == UserVariable::kReadWrite) flags |= kFlagForcible;
  if (!IsDlgButtonChecked(kSave)) return flags;
  if (kSampleModes[GetCheckedRadio(kSampleMode)] == kSampleDifferential)
    flags |= kFlagDiscriminable;
  return flags | kFlagReport | kFlagStandard;
}

QDWString MeasuredVariableDialog::ShownUnit() const {
  const auto& list = Item<CComboBox>(kUnits);
  const int code = static_cast<int>(list.GetItemData(list.GetCurSel()));
  if (code == kUnitsRegistered) return GetDlgItemText(kOwnUnit);
  QDWString unit;
  QDDriver::MeasureUnitsTextCode(unit, code);
  return unit;
}

UserVariableDialog::Record MeasuredVariableDialog::Shown() const {
  const auto flag = [this](int id) { return TrueOrFalse(IsDlgButtonChecked(id)); };
  const auto real = [this](int id) { return QDFormat(L"%f", ReadUserNumber(GetDlgItemText(id))); };
  QDWString sample_mode;
  QDDriver::SampleModeText(sample_mode, kSampleModes[GetCheckedRadio(kSampleMode)]);
  Record record = UserVariableDialog::Shown();
  record.insert(record.end(), {{L"sampleMode", sample_mode},
                               {L"units", ShownUnit()},
                               {L"save", flag(kSave)},
                               {L"incremental", flag(kIncremental)},
                               {L"sign", flag(kSign)},
                               {L"wr", kAccessWords[GetCheckedRadio(kAccess)]},
                               {L"precision", QDFormat(L"%d", decimals_)},
                               {L"analog", flag(kAnalog)}});
  if (!IsDlgButtonChecked(kAnalog)) return record;
  record.insert(record.end(),
                {{L"analogType", QDFormat(L"%d", Item<CComboBox>(kAnalogType).GetCurSel())},
                 {L"analogZero", real(kZero)},
                 {L"analogFullScale", real(kFullScale)},
                 {L"analogPrecision", GetDlgItemText(kAnalogBits)}});
  return record;
}

void MeasuredVariableDialog::OnWritten() { WriteAnalogInput(variable_, AnalogInput(variable_)); }

bool MeasuredVariableDialog::CheckBits(int id, int lowest, int highest) {
  const int bits = ReadInt(GetDlgItemText(id));
  if (bits >= lowest && bits <= highest) return true;
  return Refuse(id, (QDLoadString(34776) += L"\n") +=
                    QDFormat(QDLoadString(34399).Text(), QDFormat(L"%d", lowest).Text(),
                             QDFormat(L"%d", highest).Text()));
}

bool MeasuredVariableDialog::CheckAnalogInput() {
  if (!IsDlgButtonChecked(kAnalog)) return true;
  if (!CheckBits(kAnalogBits, 8, 20)) return false;
  for (const auto& [id, text] : {std::pair(kZero, 550_text), {kFullScale, 552_text}}) {
    if (IsValidNumber(GetDlgItemText(id).Text(), kAnalogDecimals)) continue;
    return Refuse(
        id, (QDLoadString(text) += L"\n") += QDFormat(QDLoadString(551).Text(), kAnalogDecimals));
  }
  return ReadUserNumber(GetDlgItemText(kFullScale)) >= ReadUserNumber(GetDlgItemText(kZero)) ||
         Refuse(kFullScale, QDLoadString(553));
}
