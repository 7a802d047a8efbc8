#include "plugins/common/output_fields.h"

#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/text_id.h"

using namespace ui;

void FillRanges(CComboBox& list, bool current, int type) {
  list.AddString(current ? L"0 - 20 mA" : L"0 - 10 V");
  list.AddString(current ? L"4 - 20 mA" : L"2 - 10 V");
  list.SetCurSel(type == 1 ? 1 : 0);
}

std::vector<Control> OutputFields::Controls(bool present) const {
  constexpr int kHeadings[] = {306_text, 542_text, 543_text, 544_text};
  const Traits traits{.disabled = !present};
  std::vector<Control> controls{{Caption(), kLabel, {}, traits}};
  for (const Field field : {kVariable, kZero, kFullScale, kType}) {
    controls.push_back({Heading(field), kLabel, Text(kHeadings[field]), traits});
    const bool is_list = field == kVariable || field == kType;
    controls.push_back(
        {Id(field), is_list ? kComboBox : kEdit, {}, {.number = !is_list, .disabled = !present}});
  }
  return controls;
}

Cell OutputFields::Show(std::vector<AlarmVariable> variables, const OutputValues& values,
                        bool current) {
  variables_ = std::move(variables);
  read_ = values_ = values;
  dialog_.SetDlgItemText(Caption(), Words(624_text, output_ + 1).text);
  auto& list = dialog_.Item<CComboBox>(Id(kVariable));
  for (const AlarmVariable& row : variables_) {
    list.AddString(
        QDFormat(L"%s %s %s", Words(row.name).text.Text(), Words(row.phase).text.Text(), row.unit),
        row.code);
  }
  if (!variables_.empty()) {
    list.SetCurSel(std::max(list.FindItemData(values.code), 0));
    FillRanges(dialog_.Item<CComboBox>(Id(kType)), current, values.type);
    ShowNumbers();
    UpdateControls();
  }
  const auto labelled = [this](Field field) { return LabelAbove(Heading(field), Id(field)); };
  return Row{Sized(9, Column{kTextHeightGap, kHalfSmallGap, Put(Caption())}),
             Sized(40, labelled(kVariable)), labelled(kZero), labelled(kFullScale),
             labelled(kType)};
}

void OutputFields::ShowNumbers() {
  has_unit_ = Selected().code != 0;
  for (const auto& [field, raw] : {std::pair(kZero, read_.zero), {kFullScale, read_.full_scale}}) {
    dialog_.SetDlgItemText(Id(field),
                           NumberText(1.0 * raw / Selected().factor, -Selected().Decimals()));
  }
}

const AlarmVariable& OutputFields::Selected() const {
  return variables_[dialog_.Item<CComboBox>(Id(kVariable)).GetCurSel()];
}

void OutputFields::UpdateControls() {
  for (const Field field : {kZero, kFullScale, kType})
    dialog_.EnableDlgItem(Id(field), Selected().code != 0);
}

void OutputFields::OnSelected() {
  // Without a variable the numbers were the instrument's own.
  if (!has_unit_ && Selected().code != 0) ShowNumbers();
  UpdateControls();
}

double OutputFields::Number(Field field) const {
  return ReadUserNumber(dialog_.GetDlgItemText(Id(field)));
}

bool OutputFields::Refuse(Field field, const QDWString& complaint) {
  return dialog_.Refuse(Id(field), Words(548_text, output_ + 1).text += complaint);
}

bool OutputFields::Holds(double lowest, double highest, const Words& complaint, bool lowered) {
  for (const Field field : {kZero, kFullScale}) {
    if ((IsTouched(field) || lowered) && (Number(field) < lowest || Number(field) > highest))
      return Refuse(field, complaint.text);
  }
  return true;
}

bool OutputFields::Check(const std::function<bool(const AlarmVariable&)>& rules) {
  values_ = read_;
  if (variables_.empty()) return true;
  const AlarmVariable& variable = Selected();
  if (dialog_.IsTouched(Id(kVariable))) values_.code = variable.code;
  if (variable.code == 0) return true;

  const int decimals = variable.Decimals();
  for (const auto& [field, text] :
       {std::pair<Field, int>(kZero, 550_text), {kFullScale, 552_text}}) {
    if (IsValidNumber(dialog_.GetDlgItemText(Id(field)).Text(), decimals)) continue;
    return Refuse(field, (Words(text).text += L"\n") += Words(551_text, decimals).text);
  }
  if (!rules(variable)) return false;
  if (IsTouched(kZero) || IsTouched(kFullScale)) {
    if (Number(kFullScale) < Number(kZero)) return Refuse(kZero, Words(553_text).text);
    // A variable that was just chosen has 0 for both.
    if (Number(kFullScale) == Number(kZero)) return Refuse(kFullScale, Words(64600_text).text);
  }
  // Instruments take nine characters, with the sign.
  const int lowest = -99'999'999 / variable.factor, highest = 999'999'999 / variable.factor;
  if (!Holds(lowest, highest, QDFormat(Words(32926_text).text.Text(), lowest, highest)))
    return false;

  values_.zero = static_cast<LONG>(std::lround(Number(kZero) * variable.factor));
  values_.full_scale = static_cast<LONG>(std::lround(Number(kFullScale) * variable.factor));
  if (dialog_.IsTouched(Id(kType))) values_.type = dialog_.Item<CComboBox>(Id(kType)).GetCurSel();
  return true;
}
