#include "reports/ui/page_setup_dialog.h"

#include <cmath>

#include "reports/ui/dialog_buttons.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"

using namespace ui;

namespace {

using Self = CDlgGlobalProperties;

constexpr Control kControls[] = {
    {Self::kPaperBox, kGroupBox, Text(32541)},
    {Self::kPaperLabel, kLabel, Text(32540)},
    {Self::kPaper, kComboBox},
    {Self::kGridBox, kGroupBox, Text(32542)},
    {Self::kAcrossLabel, kLabel, Text(32539)},
    {Self::kAcross, kEdit, {}, {.number = true}},
    {Self::kDownLabel, kLabel, Text(32538)},
    {Self::kDown, kEdit, {}, {.number = true}},
    kEditorOk,
    kEditorCancel,
};
constexpr Template kDialog{{210, 130}, kFixedFrame, kControls, Text(32537)};

// The long sides of A0 to A11 in millimetres: each is the short side of the one before.
constexpr double kSides[] = {1189, 841, 594, 420, 297, 210, 148, 105, 74, 52, 37, 26};
constexpr int kPapers = 11;
constexpr int kTextOfA0 = 32553_text;  // the others count down
constexpr int kA4 = 4;

int PaperOf(const QDGlobalProperties& page) {
  const auto [short_side, long_side] = std::minmax(page.width, page.height);
  for (int paper = 0; paper < kPapers; ++paper) {
    if (long_side == kSides[paper] && short_side == kSides[paper + 1]) return paper;
  }
  return -1;
}

QDWString StepText(double step) { return NumberText(step == 0 ? 1 : std::abs(step), 1, false); }

}  // namespace

CDlgGlobalProperties::CDlgGlobalProperties(CWnd* parent) : CDialog(kDialog, parent) {}

void CDlgGlobalProperties::SetGlobalProperties(QDGlobalProperties* page) {
  page_ = page;
  if (HasWindow()) InitializeFields();
}

bool CDlgGlobalProperties::OnInitDialog() {
  for (int paper = 0; paper < kPapers; ++paper) {
    Item<CComboBox>(kPaper).AddString(QDLoadString(kTextOfA0 - paper));
  }
  InitializeFields();
  const auto beside = [](int label, int control) {
    return Row{Put(label), Sized(40, Put(control))};
  };
  Arrange(*this, Column{Box(kPaperBox, {beside(kPaperLabel, kPaper)}),
                        Box(kGridBox, {beside(kAcrossLabel, kAcross), beside(kDownLabel, kDown)}),
                        OkCancel()});
  return true;
}

void CDlgGlobalProperties::InitializeFields() {
  SetDlgItemText(kAcross, StepText(page_ ? page_->xgrid : 0));
  SetDlgItemText(kDown, StepText(page_ ? page_->ygrid : 0));
  Item<CComboBox>(kPaper).SetCurSel(page_ ? PaperOf(*page_) : kA4);
}

bool CDlgGlobalProperties::CheckGridStep(const QDWString& text) {
  const double step = ReadUserNumber(text);
  return IsValidNumber(text, 1) && step >= 0.1 && step <= 20;
}

void CDlgGlobalProperties::OnOK() {
  QDGlobalProperties edited = page_ ? *page_ : QDGlobalProperties();
  for (const auto& [id, refusal, step] :
       {std::tuple(kAcross, 32554_text, &edited.xgrid), {kDown, 32555_text, &edited.ygrid}}) {
    const QDWString text = GetDlgItemText(id);
    if (text == StepText(*step)) continue;  // it may have more decimals than it shows
    if (!CheckGridStep(text)) return RefuseField(id, refusal);
    *step = ReadUserNumber(text) * (*step < 0 ? -1 : 1);
  }
  const int paper = Item<CComboBox>(kPaper).GetCurSel();
  if (paper >= 0 && paper != PaperOf(edited)) {
    const bool is_tall = edited.height > edited.width;
    edited.SetSize(kSides[paper + is_tall], kSides[paper + !is_tall]);
    edited.rounded = 0;
  }
  if (page_) *page_ = edited;
  EndDialog(IDOK);
}
