#include "reports/ui/report_name_dialog.h"

#include "platform/ui/item_controls.h"
#include "reports/ui/dialog_buttons.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/arrange.h"

using namespace ui;

namespace {

using Self = CDlgInformesList;

constexpr ListColumn kColumns[] = {{Text(32435)}};
constexpr Control kControls[] = {
    {Self::kBox, kGroupBox},
    {Self::kList, kList, {}, {.columns = kColumns, .columnCount = 1}},
    {Self::kNameLabel, kLabel, Text(32435)},
    {Self::kName, kEdit},
    kEditorOk,
    kEditorCancel,
};
constexpr Template kDialog{{280, 190}, kSizingFrame, kControls};

}  // namespace

CDlgInformesList::CDlgInformesList(CWnd* parent, const EditorKind& kind)
    : CDialog(kDialog, parent), kind_(kind) {
  OnItem(kList, &Self::OnSelection);
}

void CDlgInformesList::GetName(QDWString& name) const {
  if (!accepted_.IsEmpty()) name = accepted_;
}

bool CDlgInformesList::IsValidName(const QDWString& name) {
  return !name.IsEmpty() && std::ranges::all_of(name.View(), [](wchar_t unit) {
    return IsLetterUnit(unit) || IsDigitUnit(unit);
  });
}

bool CDlgInformesList::OnInitDialog() {
  SetWindowText(QDLoadString(kind_.name_texts.title));
  SetDlgItemText(kBox, QDLoadString(kind_.name_texts.list));
  auto& list = Item<CListCtrl>(kList);
  for (const QDWString& title : DocumentTitles(kind_.document.extension)) {
    list.InsertItem(list.GetItemCount(), title);
  }
  if (list.GetItemCount() > 0) list.Select(0);
  Arrange(*this,
          Column{Box(kBox, {Put(kList)}), Row{Sized(16, Put(kNameLabel)), Put(kName)}, OkCancel()});
  GotoDlgCtrl(kName);
  return false;
}

void CDlgInformesList::OnSelection() {
  const auto& list = Item<CListCtrl>(kList);
  const int row = list.GetNextSelected();
  SetDlgItemText(kName, row < 0 ? QDWString() : list.GetItemText(row));
}

void CDlgInformesList::OnOK() {
  const QDWString name = GetDlgItemText(kName);
  if (!IsValidName(name)) return RefuseField(kName, kind_.name_texts.invalid);
  if (!FindDocumentFile(name, kind_.document.extension).IsEmpty()) {
    return RefuseField(kName, kind_.name_texts.taken);
  }
  accepted_ = name;
  EndDialog(IDOK);
}
