#include "events/ui/select_dialog.h"

#include "tools/texts/string_table.h"

namespace {

using namespace ui;

enum { kNames = 5600, kBox = 5601 };
constexpr Control kControls[] = {
    {kBox, kGroupBox},
    ListOf(kNames, kNameColumn),
    kOkButton,
    kCancelButton,
};
constexpr Template kDialog{{220, 200}, kSizingFrame, kControls};

constexpr struct {
  int title, box, picture;
} kModes[] = {{32784_text, 32782_text, kEventPicture}, {32785_text, 382_text, kEventGroupPicture}};

}  // namespace

QDDlgSelect::QDDlgSelect(CWnd* parent, std::list<QDWString>& names, Mode mode)
    : QDEventEditor(kDialog, parent),
      names_(names),
      mode_(mode),
      list_(ElementList::kAscending, kModes[mode].picture) {
  BindChoice(kNames, list_);
}

bool QDDlgSelect::OnInitDialog() {
  SetWindowText(QDLoadString(kModes[mode_].title));
  SetDlgItemText(kBox, QDLoadString(kModes[mode_].box));
  ElementList::Rows rows;
  for (const QDWString& name : names_) rows.push_back({nullptr, {name}});
  list_.Show(std::move(rows));
  ArrangeAtLeast(Column{Box(kBox, {Put(kNames)}), OkCancel()});
  return true;
}

void QDDlgSelect::OnOK() {
  names_.clear();
  for (int row = -1; (row = list_.GetNextSelected(row)) >= 0;) {
    names_.push_back(list_.GetItemText(row));
  }
  EndDialog(names_.empty() ? IDCANCEL : IDOK);
}
