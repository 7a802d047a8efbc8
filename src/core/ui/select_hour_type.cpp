#include "core/ui/select_hour_type.h"

#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "support/discriminator_index.h"
#include "support/text_block.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum { kBox = 5570 };
constexpr ListColumn kColumns[] = {{Text(355)}, {Text(32355)}};
template <bool kMultiple>
constexpr Control kControls[4] = {
    {kBox, kGroupBox, Text(3329)},
    {QDSelectDiscriminatorVarDlg::kRows,
     kList,
     {},
     {.multiple = kMultiple, .columns = kColumns, .columnCount = 2}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
template <bool kMultiple>
constexpr Template kDialog{{280, 190}, kFixedFrame, kControls<kMultiple>, Text(32356)};

}  // namespace

void ShowVariableLimit(CWnd* parent, int max_count) {
  AfxMessageBox(
      max_count == 1 ? QDLoadString(32336) : QDFormat(QDLoadString(197).Text(), max_count), MB_OK,
      parent);
}

QDSelectDiscriminatorVarDlg::QDSelectDiscriminatorVarDlg(CWnd* parent, QDDriver& driver,
                                                         const QDWString& discriminator,
                                                         std::list<QDWString>& selection,
                                                         int max_count)
    : CDialog(max_count == 1 ? kDialog<false> : kDialog<true>, parent),
      driver_(driver),
      discriminator_(discriminator),
      selection_(selection),
      max_count_(max_count) {
  On(Event::kHeader, kRows, &QDSelectDiscriminatorVarDlg::OnHeader);
  OnItem(kRows, &QDSelectDiscriminatorVarDlg::UpdateOk);
}

bool QDSelectDiscriminatorVarDlg::OnInitDialog() {
  XmlDocument index;
  if (LoadDiscriminatorIndex(discriminator_, index)) {
    for (const XmlNode* hour : index.Root()->Childs()) {
      const QDWString name = hour->Value(L"name");
      if (hour->Tag() == L"hour" && !name.IsEmpty()) hour_types_.push_back(name);
    }
  }
  for (const QDWString& name : selection_) {
    QDDriverVariable variable(name);
    tagSVariableInfo info;
    if (variable.Lock() && variable.Info(info)) AddChoices(info);
  }
  if (choices_.empty()) {
    ForEachVariable(driver_, [this](unsigned, const tagSVariableInfo& info) { AddChoices(info); });
  }
  ShowChoices();
  Arrange(*this, Column{Box(kBox, {Put(kRows)}), OkCancel()});
  return true;
}

void QDSelectDiscriminatorVarDlg::AddChoices(const tagSVariableInfo& variable) {
  if (!(variable.flags & kFlagDiscriminable)) return;
  QDWString title;
  ParseXMLText(QDString(variable.title_xml), title);
  for (const QDWString& hour_type : hour_types_) {
    const QDWString name =
        JoinFilterDriverVariable(discriminator_, hour_type, driver_.Name(), variable.name);
    if (std::ranges::count(choices_, name, &Choice::name)) continue;
    choices_.push_back({name, {title, hour_type}});
  }
}

void QDSelectDiscriminatorVarDlg::ShowChoices() {
  std::ranges::stable_sort(choices_, [this](const Choice& a, const Choice& b) {
    int order = CompareNoCase(a.columns[sort_column_], b.columns[sort_column_]);
    if (order == 0) order = CompareNoCase(a.columns[1 - sort_column_], b.columns[1 - sort_column_]);
    return sort_descending_ ? order > 0 : order < 0;
  });
  auto& list = Item<CListCtrl>(kRows);
  list.DeleteAllItems();
  for (const Choice& choice : choices_) {
    list.SetItemText(list.InsertItem(list.GetItemCount(), choice.columns[0]), 1, choice.columns[1]);
  }
  UpdateOk();
}

void QDSelectDiscriminatorVarDlg::OnHeader(const Notice& notice) {
  sort_descending_ = notice.column == sort_column_ && !sort_descending_;
  sort_column_ = notice.column == 1 ? 1 : 0;
  ShowChoices();
}

void QDSelectDiscriminatorVarDlg::UpdateOk() {
  EnableDlgItem(IDOK, Item<CListCtrl>(kRows).GetSelectedCount() > 0);
}

void QDSelectDiscriminatorVarDlg::OnOK() {
  const auto& list = Item<CListCtrl>(kRows);
  if (max_count_ != 0 && list.GetSelectedCount() > max_count_) {
    return ShowVariableLimit(this, max_count_);
  }
  selection_.clear();
  for (int row = -1; (row = list.GetNextSelected(row)) >= 0;) {
    selection_.push_back(choices_[row].name);
  }
  EndDialog(IDOK);
}
