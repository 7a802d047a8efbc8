#include "discriminator/discriminators_dialog.h"

#include "discriminator/tariff_elements.h"
#include "discriminator/tariff_files.h"
#include "platform/ui/application.h"
#include "platform/ui/menu.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"
#include "toolsmfc/xml_clipboard.h"

namespace {

using namespace ui;

enum {
  kAdd = 5003,
  kRemove = 5005,
  kModify = 5008,
  kBox = 5264,
  kTariffs = 5265,
  kCopy = 57634,
  kPaste = 57637,
};
constexpr ListColumn kColumns[] = {{Text(355)}, {Text(284)}};
constexpr Control kControls[] = {
    {kBox, kGroupBox, Text(32370)},
    {kTariffs, kList, {}, {.multiple = true, .columns = kColumns, .columnCount = 2}},
    {kAdd, kImageButton, Text(415), {.image = 83}},
    {kModify, kImageButton, Text(416), {.image = 84}},
    {kRemove, kImageButton, Text(420), {.image = 85}},
    {IDOK, kImageButton, Text(419), {.image = 95, .isDefault = true}},
};
constexpr Template kDiscriminatorsDialog{{300, 210}, kSizingFrame, kControls, Text(32367)};

constexpr wchar_t kClipboardRoot[] = L"discriminatorClipboard";

}  // namespace

CDlgSetupDiscriminators::CDlgSetupDiscriminators(CWnd* parent,
                                                 std::function<void(const TariffRename&)> renamed)
    : CDialog(kDiscriminatorsDialog, parent), renamed_(std::move(renamed)) {
  using Self = CDlgSetupDiscriminators;
  Bind(kTariffs, list_);
  OnClick(kAdd, &Self::OnAdd);
  OnClick(kModify, &Self::OnModify);
  OnClick(kRemove, &Self::OnRemove);
  OnClick(kCopy, &Self::CopyToClipboard);
  OnClick(kPaste, &Self::PasteFromClipboard);
  OnDoubleClick(kTariffs, &Self::OnModify);
  OnItem(kTariffs, &Self::EnableDisableButtons);
  On(Event::kRightClick, kTariffs, &Self::OnListMenu);
  On(Event::kKey, kTariffs, &Self::OnListKey);
}

bool CDlgSetupDiscriminators::OnInitDialog() {
  InitializeDiscriminatorsList(L"");
  Arrange(*this, Column{Box(kBox, {Put(kTariffs), Row{Put(kAdd), Put(kModify), Put(kRemove)}}),
                        OkCancel()});
  SetMinimumSize({320, 200});
  return true;
}

void CDlgSetupDiscriminators::InitializeDiscriminatorsList(const QDWString& selected) {
  list_.DeleteAllItems();
  paths_ = TariffPaths();
  int selected_row = 0;
  for (const QDWString& path : paths_) {
    XmlDocument tariff;
    tariff.Load(path);
    const int row = list_.InsertItem(-1, TariffName(path));
    list_.SetItemText(row, 1, tariff.Value(L"description"));
    if (TariffName(path) == selected) selected_row = row;
  }
  list_.Select(selected_row);
  EnableDisableButtons();
}

void CDlgSetupDiscriminators::EnableDisableButtons() {
  EnableDlgItem(kModify, list_.GetSelectedCount() == 1);
  EnableDlgItem(kRemove, list_.GetSelectedCount() > 0);
}

QDWString CDlgSetupDiscriminators::SelectedName() const {
  return list_.GetItemText(list_.GetNextSelected());
}

void CDlgSetupDiscriminators::Edit(const wchar_t* path) {
  CDlgAddModifyDiscriminator dialog(this, path);
  if (dialog.DoModal() != IDOK) return;
  if (renamed_ && !dialog.Rename().IsNone()) renamed_(dialog.Rename());
  changed_ = true;
  InitializeDiscriminatorsList(SelectedName());
}

void CDlgSetupDiscriminators::OnModify() {
  if (const int row = list_.GetNextSelected(); row >= 0) Edit(paths_[row]);
}

void CDlgSetupDiscriminators::OnRemove() {
  if (list_.GetSelectedCount() == 0) return;
  if (!Confirm(this, 32368_text)) return;
  int last = 0;
  for (int row = 0; (row = list_.GetNextSelected()) >= 0; last = row) {
    if (!RemoveTariff(paths_[row])) {
      AfxMessageBox(32369_text, MB_OK | MB_ICONWARNING, this);
      return EnableDisableButtons();
    }
    paths_.erase(paths_.begin() + row);
    list_.DeleteItem(row);
    changed_ = true;
  }
  list_.Select(std::min(last, list_.GetItemCount() - 1));
  EnableDisableButtons();
}

void CDlgSetupDiscriminators::CopyToClipboard() {
  if (list_.GetSelectedCount() == 0) return;
  const CWaitCursor busy;
  XmlDocument copied;
  copied.Create(kClipboardRoot);
  for (int row = list_.GetNextSelected(); row >= 0; row = list_.GetNextSelected(row)) {
    XmlDocument tariff;
    if (!tariff.Load(paths_[row])) continue;
    AppendCopy(*copied.Root()->NewChild(L"discriminator"), *tariff.Root());
  }
  PutXmlToClipboard(*copied.Root());
}

void CDlgSetupDiscriminators::PasteFromClipboard() {
  XmlDocument copied;
  if (!GetXmlFromClipboard(kClipboardRoot, copied)) return;
  bool stored = true;
  for (const XmlNode* entry : Tagged(*copied.Root(), L"discriminator")) {
    const CWaitCursor busy;
    const QDWString name = entry->Value(L"main/name");
    if (!IsValidId(name, true)) continue;
    XmlDocument tariff(*entry->Node(L"main"));
    tariff.Root()->SetValue(L"id", NewGuidText());
    stored = StoreTariff(tariff, FreeName(name, TariffExists));
    if (!stored) break;
    changed_ = true;
  }
  InitializeDiscriminatorsList(SelectedName());
  if (!stored) AfxMessageBox(32362_text, MB_OK | MB_ICONWARNING, this);
}

void CDlgSetupDiscriminators::OnListMenu(const Notice& notice) {
  CMenu menu;
  XmlDocument copied;
  if (list_.GetSelectedCount() > 0) menu.AppendMenu(kCopy, QDLoadString(732) += L"\tCtrl+C");
  if (GetXmlFromClipboard(kClipboardRoot, copied)) {
    menu.AppendMenu(kPaste, QDLoadString(742) += L"\tCtrl+V");
  }
  if (menu.GetMenuItemCount() > 0) menu.TrackPopupMenu(notice.point, this);
}

bool CDlgSetupDiscriminators::OnListKey(const Notice& notice) {
  const bool control = IsKeyDown(VK_CONTROL);
  const int command = notice.key == VK_DELETE        ? kRemove
                      : notice.key == VK_INSERT      ? kAdd
                      : notice.key == 'C' && control ? kCopy
                      : notice.key == 'V' && control ? kPaste
                                                     : 0;
  return command && OnCommand(command);
}
