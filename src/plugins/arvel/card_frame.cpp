#include <cmath>

#include "plugins/arvel/card_dialogs.h"
#include "plugins/arvel/output_dialogs.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Arvel = QDDriverDeviceArvel;

}  // namespace

bool SetupSlotCard(const OptionsCall& call, int slot) {
  if (!call.node) return false;
  switch (static_cast<Arvel&>(call.device).SlotCode(slot)) {
    case Arvel::kDigitalCard:
      return QDDeviceSlotDigitalCfgArvel(call, slot).DoModal() == IDOK;
    case Arvel::kAnalogCard:
      return QDDeviceSlotAnalogCfgArvel(call, slot).DoModal() == IDOK;
    case Arvel::kMemoryCard:
      return QDDeviceSlotMemoryCfgArvel(call, slot).DoModal() == IDOK;
    case Arvel::kMixedCard:
      return QDDeviceSlotAnalogDigitalCfgArvel(call, slot).DoModal() == IDOK;
    default:
      return false;
  }
}

QDWString CardCaption(const Arvel& analyser, int slot, bool in_lines) {
  QDWString card;
  Arvel::SlotText(analyser.SlotCode(slot), analyser.SlotOptions(slot), card, in_lines);
  std::wstring caption = Format(in_lines ? L"%s\r%s" : L"%s: %s", Words(34372_text).text, card);
  std::ranges::replace(caption, L'\r', L'\n');
  return caption.c_str();
}

NumberField::NumberField(const CWnd& dialog, int its_id)
    : id(its_id), text(dialog.GetDlgItemText(id)), value(ReadUserNumber(text)) {}

CardDialog::CardDialog(const OptionsCall& call, int slot)
    : KeepsChanges(call), analyser_(static_cast<Arvel&>(call.device)) {
  cfg_.SetSlot(slot);
  OnSelect(Run(kVariable, kMostAnalogOutputs), &CardDialog::OnSelchangeOutputVariable);
  OnClick(Run(kEditEquation, kMostRows), &CardDialog::OnEquation);
  OnClick(kAlarms, &CardDialog::OnAlarms);
}

bool CardDialog::ReadConfiguration() {
  if (!analyser_.GetDeviceSlotCfg(cfg_)) return false;
  read_ = cfg_.Document();
  return true;
}

bool CardDialog::OnInitDialog() {
  DeviceSetupDialog::OnInitDialog();
  SetWindowText(QDFormat(L"%s - %s", GetWindowText(), CardCaption(analyser_, cfg_.Slot(), false)));
  return true;
}

XmlNode* CardDialog::TouchedEntry(const wchar_t* list, const wchar_t* tag, int number,
                                  std::initializer_list<int> fields) {
  const auto is_touched = [&](int field) { return IsTouched(field + number); };
  XmlNode& entry = Entry(list, tag, number);
  if (std::ranges::any_of(fields, is_touched)) return &entry;
  if (const XmlNode* read = read_.Root()->NodeV(L"%s/%s?num=%d?", list, tag, number)) entry = *read;
  return nullptr;
}

bool CardDialog::HasChanges() const {
  return ContentOf(*cfg_.Document().Root()) != ContentOf(*read_.Root());
}

bool CardDialog::WriteConfiguration() {
  Arvel::CDeviceSlotCfg sent = cfg_;
  std_changed_ |= IsStdChanged();
  if (std_changed_) sent.Document().Root()->SetValue(L"stdChanged", L"T");
  return analyser_.SetDeviceSlotCfg(sent);
}

XmlNode& CardDialog::Entry(const wchar_t* list, const wchar_t* tag, int number) {
  return EntryOf(*Root().Node(list), tag, number);
}

int CardDialog::HighCount(int most) {
  return std::min(ReadInt(Root().Value(L"options")) >> 8 & 0x0F, most);
}

int CardDialog::LowCount(int most) {
  return std::min(ReadInt(Root().Value(L"options")) & 0x0F, most);
}

void CardDialog::FillList(int id, const std::vector<Words>& texts, int selected) {
  auto& list = Item<CComboBox>(id);
  for (const Words& text : texts) list.AddString(text.text);
  list.SetCurSel(selected >= 0 && selected < std::ssize(texts) ? selected : 0);
}

void CardDialog::FillRanges(int id, const XmlNode& entry) {
  FillList(id, {L"0/20 mA", L"4/20 mA"}, ReadInt(entry.Value(L"type")));
}

bool CardDialog::RefuseRow(int id, const Words& head, const Words& fault, const Words& reason) {
  QDWString message = QDWString(head.text) += fault.text;
  if (!reason.IsEmpty()) (message += L"\n\n") += reason.text;
  return Refuse(id, message);
}

void CardDialog::AddDigitalOutputs(const wchar_t* list, int count) {
  constexpr Control kButton[] = {{kAlarms, kImageButton, Text(303), {.image = 1018}}};
  digital_list_ = list;
  BeginPage({571_text});
  const Cell rows = AddRows(count, {{34375_text, 90, kEquation, kEdit, {.readOnly = true}},
                                    {{}, 10, kEditEquation, kImageButton, {.image = 1017}}});
  Add(kButton);
  for (int i = 0; i < count; ++i) {
    SetDlgItemText(kEquation + i, EquationText(Entry(list, L"output", i)));
  }
  EndPage({Column{rows, Row{25, Put(kAlarms), 25}}, kWidth});
}

void CardDialog::OnEquation(int id) {
  const int number = id - kEditEquation;
  XmlNode& output = Entry(digital_list_, L"output", number);
  QDDeviceSlotDigitalOutputEquationCfgArvel(this, output).DoModal();
  SetDlgItemText(kEquation + number, EquationText(output));
}

void CardDialog::OnAlarms() {
  QDDeviceSlotDigitalOutputAlarmsCfgArvel(this, *Root().Node(L"alarms")).DoModal();
}

void CardDialog::AddAnalogOutputs(const wchar_t* list, int count, const ScaleTexts& texts,
                                  bool with_range) {
  analog_list_ = list;
  analog_outputs_ = count;
  scale_texts_ = texts;
  std::vector<FieldColumn> columns{
      {306_text, 45, kVariable, kComboBox},
      {texts.zero, 20, kZero, kEdit, {.limit = 8, .number = true}},
      {texts.full_scale, 20, kFullScale, kEdit, {.limit = 8, .number = true}}};
  if (with_range) columns.insert(columns.begin() + 1, {544_text, 15, kOutputType, kComboBox});
  BeginPage({541_text});
  const Cell rows = AddRows(count, columns);
  for (int i = 0; i < count; ++i) {
    const XmlNode& output = Entry(list, L"output", i);
    quantities_.Fill(Item<CComboBox>(kVariable + i), ReadInt(output.Value(L"code")));
    if (with_range) FillRanges(kOutputType + i, output);
    ShowScale(i);
    EnableScale(i);
  }
  EndPage({rows, kWidth});
}

const CardQuantity& CardDialog::Variable(int output) const {
  return quantities_.Selected(Item<CComboBox>(kVariable + output));
}

void CardDialog::ShowScale(int output) {
  const XmlNode& entry = Entry(analog_list_, L"output", output);
  const CardQuantity& variable = Variable(output);
  for (const auto& [field, element] : {std::pair(kZero, L"zero"), {kFullScale, L"fullScale"}}) {
    SetDlgItemText(field + output,
                   NumberText(variable.Shown(entry.Value(element)), variable.decimals));
  }
  has_unit_[output] = variable.code != 0;
}

// An output that was off keeps the card's own numbers, which mean nothing without a variable.
void CardDialog::OnSelchangeOutputVariable(int id) {
  const int output = id - kVariable;
  if (!has_unit_[output]) ShowScale(output);
  EnableScale(output);
}

void CardDialog::EnableScale(int output) {
  for (const int field : {kOutputType, kZero, kFullScale}) {
    if (CWnd* control = GetDlgItem(field + output))
      control->EnableWindow(Variable(output).code != 0);
  }
}

bool CardDialog::IsOutputValid(int output) {
  const CardQuantity& variable = Variable(output);
  const Words head(548_text, output + 1);
  const NumberField zero(*this, kZero + output), full_scale(*this, kFullScale + output);
  const std::pair<const NumberField&, int> ends[] = {{zero, scale_texts_.bad_zero},
                                                     {full_scale, scale_texts_.bad_full_scale}};
  for (const auto& [end, fault] : ends) {
    if (IsValidNumber(end.text.Text(), variable.decimals)) continue;
    return RefuseRow(end.id, head, fault, {551_text, variable.decimals});
  }
  if (full_scale.value < zero.value) return RefuseRow(full_scale.id, head, scale_texts_.reversed);
  // A variable that was just chosen has 0 for both.
  if (full_scale.value == zero.value) return RefuseRow(full_scale.id, head, 64600_text);
  const double largest = variable.Largest();
  for (const auto& [end, fault] : ends) {
    if (std::abs(end.value) <= largest) continue;
    return RefuseRow(
        end.id, head, fault,
        QDFormat(Words(34399_text).text.Text(), NumberText(-largest, variable.decimals, false),
                 NumberText(largest, variable.decimals, false)));
  }
  return true;
}

bool CardDialog::TakeAnalogOutputs() {
  for (int i = 0; i < analog_outputs_; ++i) {
    XmlNode* const output =
        TouchedEntry(analog_list_, L"output", i, {kVariable, kOutputType, kZero, kFullScale});
    if (!output) continue;
    const CardQuantity& variable = Variable(i);
    if (variable.code != 0 && !IsOutputValid(i)) return false;
    output->SetValue(L"code", variable.code);
    if (variable.code == 0) continue;
    if (GetDlgItem(kOutputType + i)) output->SetValue(L"type", Selection(kOutputType + i));
    output->SetValue(L"zero", variable.Held(NumberField(*this, kZero + i).value));
    output->SetValue(L"fullScale", variable.Held(NumberField(*this, kFullScale + i).value));
  }
  return true;
}
