#include "events/ui/annotation_wizards.h"

#include "tools/format.h"
#include "tools/texts/string_table.h"

namespace {

using namespace ui;

enum { kRows = 5600, kBox = 5601, kChoices = 5688, kPreview = 5698, kQuestion = 5699 };

// What follows the percent sign, for each choice.
constexpr std::wstring_view kLetters = L"ncsbedtga%";

constexpr Control kControls[] = {
    {kQuestion, kLabel, Text(34170)},
    {kChoices, kRadioButton, Text(32817), {.group = true}},
    {kChoices + 1, kRadioButton, Text(32818)},
    {kChoices + 2, kRadioButton, Text(33137)},
    {kChoices + 3, kRadioButton, Text(32819)},
    {kChoices + 4, kRadioButton, Text(32820)},
    {kChoices + 5, kRadioButton, Text(32821)},
    {kChoices + 6, kRadioButton, Text(32822)},
    {kChoices + 7, kRadioButton, Text(32823)},
    {kChoices + 8, kRadioButton, Text(32824)},
    {kChoices + 9, kRadioButton, Text(32825)},
    {kPreview, kEdit, {}, {.readOnly = true, .centred = true}},
    kOkButton,
    kCancelButton,
};
constexpr Template kWizard{{240, 200}, kFixedFrame, kControls, Text(34169)};

constexpr Control kSelectControls[] = {
    {kBox, kGroupBox},
    ListOf(kRows, kNumberedNames, false),
    kOkButton,
    kCancelButton,
};
constexpr Template kSelectWizard{{240, 180}, kSizingFrame, kSelectControls};

}  // namespace

QDWString AnnotationText::With(const QDWString& code) const {
  const int length = text.GetLength();
  return (text.Left(std::min(start, length)) += code) += text.Mid(std::min(end, length));
}

void InsertAnnotationCode(CDialog& dialog, int field, CWnd& receiver) {
  auto& edit = dialog.Item<CEdit>(field);
  std::wstring lines(edit.GetWindowText().View());
  std::erase(lines, L'\r');  // a selection counts the end of a line as one character
  AnnotationText text{QDWString(lines)};
  edit.GetSel(text.start, text.end);
  const LRESULT length =
      receiver.SendMessage(WM_WORK_ANNOTATION_WIZZARD, reinterpret_cast<WPARAM>(&text));
  if (length <= 0) return;
  edit.SetWindowText(text.text);
  edit.SetFocus();
  const int caret = text.start + static_cast<int>(length);
  edit.SetSel(caret, caret);
}

QDEDlgAnnotationWizzard::QDEDlgAnnotationWizzard(CWnd* parent, bool has_stop_condition,
                                                 const AnnotationText& text)
    : CDialog(kWizard, parent), has_stop_condition_(has_stop_condition), text_(text) {
  BindRadio(kChoices, chosen_);
  OnClick(Run(kChoices, kLetters.size()), &QDEDlgAnnotationWizzard::Preview);
}

bool QDEDlgAnnotationWizzard::OnInitDialog() {
  ShowDlgItem(kChoices + int{kStopCondition}, has_stop_condition_);
  EnableDlgItem(kChoices + int{kStopCondition}, has_stop_condition_);
  std::vector<Cell> choices;
  for (int i = 0; i < std::ssize(kLetters); ++i) {
    choices.insert(choices.end(), {Put(kChoices + i), kHalfSmallGap});
  }
  Arrange(*this, Column{Put(kQuestion), Row{kBigGap, Column(choices)}, Put(kPreview), OkCancel()});
  Preview();
  return true;
}

QDWString QDEDlgAnnotationWizzard::Code(int number) const {
  QDWString code = L"%";
  code += kLetters[chosen_];
  if (chosen_ == kGroup || chosen_ == kArgument) code += QDFormat(L"%d", number);
  return code;
}

void QDEDlgAnnotationWizzard::Preview() {
  UpdateData();
  const QDWString code = Code(0);
  const int start = std::min(text_.start, text_.text.GetLength());
  SetDlgItemText(kPreview, text_.With(code));
  Item<CEdit>(kPreview).SetSel(start, start + code.GetLength());
}

QDEDlgAnnotationSelectWizzard::QDEDlgAnnotationSelectWizzard(CWnd* parent, ElementList::Rows rows,
                                                             Kind kind)
    : QDEventEditor(kSelectWizard, parent), rows_(std::move(rows)), kind_(kind) {
  BindChoice(kRows, list_);
}

bool QDEDlgAnnotationSelectWizzard::OnInitDialog() {
  SetWindowText(QDLoadString(kind_ == kArguments ? 32826_text : 32785_text));
  SetDlgItemText(kBox, QDLoadString(kind_ == kArguments ? 32807_text : 382_text));
  list_.Show(rows_);
  ArrangeAtLeast(Column{Box(kBox, {Put(kRows)}), OkCancel()});
  return true;
}

void QDEDlgAnnotationSelectWizzard::OnOK() {
  const ElementList::Row* row = list_.OnlySelected();
  if (row) result_ = row->number;
  EndDialog(row ? IDOK : IDCANCEL);
}
