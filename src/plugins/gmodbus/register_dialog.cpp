#include "plugins/gmodbus/register_dialog.h"

#include "platform/ui/controls.h"
#include "plugins/common/variable_nodes.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

using Dialog = CDlgNewModifyVariableGMODBUS;
constexpr int kLastAddress = 65535;

constexpr Control kPlace[] = {
    {Dialog::kAddress - 1, kLabel, Text(34280)},
    {Dialog::kAddress, kEdit, {}, {.limit = 5, .digits = true}},
    {Dialog::kRegisters - 1, kLabel, Text(34281)},
    {Dialog::kRegisters, kComboBox},
};

bool IsBinary(const XmlNode& variable) { return variable.Value(L"type") != L"NUMERIC"; }

}  // namespace

CDlgNewModifyVariableGMODBUS::CDlgNewModifyVariableGMODBUS(CWnd* parent, XmlNode& variable,
                                                           const XmlNode& variables)
    : MeasuredVariableDialog(parent, variable, variables, true), binary_(IsBinary(variable)) {
  OnSelect(kRegisters, &Dialog::OnFormat);
  OnClick(kIeee754, &Dialog::OnFormat);
}

Cell CDlgNewModifyVariableGMODBUS::AddFields() {
  constexpr int kTitles[2][2] = {{34210_text, 34209_text}, {34212_text, 34211_text}};
  SetWindowText(QDLoadString(kTitles[binary_][variable_.Value(L"id").IsEmpty()]));

  AddControls(kPlace);
  const int address = ReadInt(variable_.Value(L"initAddress"));
  SetDlgItemText(kAddress, QDFormat(L"%d", address < 0 || address > kLastAddress ? 0 : address));
  auto& registers = Item<CComboBox>(kRegisters);
  for (const int count : {1, 2, 4}) registers.AddString(QDFormat(L"%d", count), count);
  registers.SetCurSel(std::max(registers.FindItemData(ReadInt(variable_.Value(L"registers"))), 0));

  const Cell access = AddAccess(), sample_mode = AddSampleMode();
  AddControl({kIeee754, kCheckBox, L"IEE754"});
  CheckDlgButton(kIeee754, IsTrue(variable_, L"iee754"));
  const Row boxes{Column{access, sample_mode}, Column{AddFormat(Put(kIeee754)), AddUnits()},
                  AddOthers()};
  OnFormat();

  const Column head{Row{Sized(25, Labelled(kName)), Labelled(kDescription)},
                    Row{Labelled(kId), Labelled(kAddress), Labelled(kRegisters)}};
  if (!binary_) return Column{head, boxes, UsesBox()};
  HideNumberFields();
  for (const int id : {int{kIeee754}, kRegisters - 1, int{kRegisters}}) ShowDlgItem(id, false);
  return Column{head, Row{Sized(40, access), UsesBox()}};
}

void CDlgNewModifyVariableGMODBUS::OnFormat() {
  const bool several = ReadInt(GetDlgItemText(kRegisters)) > 1;
  if (!several) CheckDlgButton(kIeee754, false);
  EnableDlgItem(kIeee754, several);
  EnableSignAndDecimals(!IsDlgButtonChecked(kIeee754));
}

uint32_t CDlgNewModifyVariableGMODBUS::Uses() const {
  const uint32_t uses = MeasuredVariableDialog::Uses();
  return binary_ ? uses & (kFlagEvent | kFlagScreen | kFlagForcible) : uses;
}

UserVariableDialog::Record CDlgNewModifyVariableGMODBUS::Shown() const {
  Record record = MeasuredVariableDialog::Shown();
  record.insert(record.end(), {{L"initAddress", QDFormat(L"%d", ReadInt(GetDlgItemText(kAddress)))},
                               {L"registers", GetDlgItemText(kRegisters)},
                               {L"iee754", TrueOrFalse(IsDlgButtonChecked(kIeee754))}});
  return record;
}

// Registers and coils have addresses of their own.
bool CDlgNewModifyVariableGMODBUS::CheckAddress() {
  const int first = ReadInt(GetDlgItemText(kAddress));
  const int end = first + ReadInt(GetDlgItemText(kRegisters));
  if (first < 0 || end > kLastAddress) return Refuse(kAddress, QDLoadString(34221));
  for (const XmlNode* other : variables_.Childs()) {
    if (other == &variable_ || other->Tag() != L"variable" || IsBinary(*other) != binary_) continue;
    const int64_t its_first = ReadInt(other->Value(L"initAddress"));
    const int64_t its_end = its_first + ReadInt(other->Value(L"registers"));
    if (std::max<int64_t>(first, its_first) < std::min<int64_t>(end, its_end)) {
      return Refuse(kAddress, QDLoadString(34222));
    }
  }
  return true;
}

bool CDlgNewModifyVariableGMODBUS::IsValid() {
  return CheckNames(true) && CheckAddress() && CheckAnalogInput();
}
