#include "administration/line_warnings_dialog.h"

#include <algorithm>
#include <array>

#include "administration/lists_dialog.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;
using Warning = QDSetupCommSystem::QDSetupConnectionWarning;

enum { kWarnings = 5666, kIntroduction, kWarningPicture = 5671, kErrorPicture };
enum { kWarningBitmap = 186, kErrorBitmap = 108 };

constexpr ListColumn kColumns[] = {
    {Text(355), 130}, {Text(356), 100}, {Text(357)}, {Text(33889), 130}};
constexpr Control kControls[] = {
    {kIntroduction, kLabel},
    {kWarnings, kList, {}, {.columns = kColumns, .columnCount = 4}},
    {kErrorPicture, kPicture},
    {5674, kLabel, Text(33891)},
    {5675, kLabel, Text(33892)},
    {kWarningPicture, kPicture},
    {5668, kLabel, Text(33890)},
    {5669, kLabel, Text(33886)},
    {5670, kLabel, Text(33887)},
    {5673, kLabel, Text(33888)},
    {IDOK, kImageButton, Text(33884), {.image = 187, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(191), {.image = 95}},
};
constexpr Template kDialog{{400, 240}, kSizingFrame, kControls};

std::array<QDWString, 4> Texts(const Warning& warning) {
  constexpr int kReasons[] = {0, 61704_text, 61705_text, 61707_text};  // in their order
  QDWString line = warning.connectionName;
  if (const int reason = kReasons[warning.reason]) (line += L": ") += QDLoadString(reason);
  const bool has_new_speed = warning.formerBaudRate != warning.baudRate;
  return {warning.deviceName, QDMeridaneSetup::Get().DriverName(warning.driverIndex), line,
          has_new_speed ? QDFormat(QDLoadString(61708), warning.baudRate, warning.formerBaudRate)
                        : QDFormat(L"%d", warning.baudRate)};
}

}  // namespace

QDDlgSetupCommSystemWarnings::QDDlgSetupCommSystemWarnings(CWnd* parent,
                                                           const QDSetupCommSystem* checker)
    : CDialog(kDialog, parent), checker_(checker) {
  On(Event::kHeader, kWarnings, &QDDlgSetupCommSystemWarnings::OnColumnclickList);
  OnDoubleClick(kWarnings, &QDDlgSetupCommSystemWarnings::OnChoose);
}

bool QDDlgSetupCommSystemWarnings::OnInitDialog() {
  const QDWString& program = QDMeridaneSetup::Get().ProgramName();
  SetWindowText(program);
  SetDlgItemText(kIntroduction, QDFormat(QDLoadString(33885), program.Text()));
  Item<CStatic>(kWarningPicture).SetBitmap(CBitmap::Load(kWarningBitmap));
  Item<CStatic>(kErrorPicture).SetBitmap(CBitmap::Load(kErrorBitmap));
  Item<CListCtrl>(kWarnings).SetImageList(Pictures({kWarningBitmap, kErrorBitmap}));
  bool has_errors = false;
  for (int i = 0; i < checker_->WarningsSize(); ++i) {
    has_errors |= checker_->Warning(i)->canSetBaudRate;
  }
  EnableDlgItem(IDOK, has_errors);
  ShowDlgItem(IDOK, has_errors);
  UpdateList();
  Layout();
  return true;
}

void QDDlgSetupCommSystemWarnings::Layout() {
  constexpr int kPictureSize = -5;  // millimetres
  const auto legend = [](int picture, std::initializer_list<int> labels) {
    std::vector<Cell> lines;
    for (const int label : labels) lines.insert(lines.end(), {Put(label), kLabelEditGap});
    return Row{kSmallGap, Sized(kPictureSize, Column{Sized(kPictureSize, Put(picture))}),
               Column(std::move(lines))};
  };
  Arrange(*this, Column{Put(kIntroduction), Put(kWarnings), legend(kErrorPicture, {5674, 5675}),
                        legend(kWarningPicture, {5668, 5669, 5670, 5673}), OkCancel()});
}

void QDDlgSetupCommSystemWarnings::UpdateList() {
  std::vector<const Warning*> warnings;
  for (int i = 0; i < checker_->WarningsSize(); ++i) warnings.push_back(checker_->Warning(i));
  std::ranges::stable_sort(warnings, [this](const Warning* a, const Warning* b) {
    int order = CompareNoCase(Texts(*a)[sort_column_], Texts(*b)[sort_column_]);
    if (order == 0) order = CompareNoCase(a->deviceName, b->deviceName);
    return sort_descending_ ? order > 0 : order < 0;
  });
  CListCtrl& list = Item<CListCtrl>(kWarnings);
  list.DeleteAllItems();
  for (const Warning* warning : warnings) {
    const auto texts = Texts(*warning);
    const int row =
        AddRow(list, nullptr, warning->canSetBaudRate, {texts[0], texts[1], texts[2], texts[3]});
    list.SetItemData(row, reinterpret_cast<LPARAM>(warning));
  }
}

void QDDlgSetupCommSystemWarnings::OnColumnclickList(const Notice& notice) {
  sort_descending_ = notice.column == sort_column_ && !sort_descending_;
  sort_column_ = notice.column;
  UpdateList();
}

void QDDlgSetupCommSystemWarnings::OnChoose(const Notice& notice) {
  const LPARAM warning = Item<CListCtrl>(kWarnings).GetItemData(notice.item);
  chosen_ = reinterpret_cast<const Warning*>(warning)->deviceId;
  EndDialog(IDCANCEL);
}
