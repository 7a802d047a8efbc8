#include "reports/ui/style_dialogs.h"

#include "core/ui/edited_document.h"
#include "platform/system/storage/files.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "reports/ui/dialog_buttons.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

using namespace ui;

namespace {

using List = CDlgAddRemoveStyle;

constexpr ListColumn kColumns[] = {{Text(32435)}};
constexpr Control kListControls[] = {
    {List::kBox, kGroupBox, Text(710)},
    {List::kList, kList, {}, {.columns = kColumns, .columnCount = 1}},
    {List::kAdd, kImageButton, Text(32438), {.image = 1227}},
    {List::kModify, kImageButton, Text(32440), {.image = 151}},
    {List::kDelete, kImageButton, Text(32439), {.image = 153}},
    kEditorOk,
};
constexpr Template kListDialog{{230, 200}, kSizingFrame, kListControls, Text(710)};

// Viewers have the fonts of the styles in the layouts that they were given.
void RenewLayouts() {
  QDMeridaneSetup::Get().InvalidateReportId();
  QDMeridaneSetup::Get().InvalidateScadaId();
}

using ElementChange = std::function<void(XmlNode&)>;

// Whether elements in the node follow the style of that id. Each is changed.
bool ChangeFollowers(XmlNode& node, const QDWString& id, const ElementChange& change) {
  bool follows = node.Value(L"style") == id;
  if (follows) change(node);
  for (XmlNode* child : node.Childs()) follows |= ChangeFollowers(*child, id, change);
  return follows;
}

// Those of all reports and screens. False when one of these cannot be saved.
bool ChangeFollowers(CWnd* parent, const QDWString& id, const ElementChange& change) {
  if (id.IsEmpty()) return true;  // that of elements without a style
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  for (const wchar_t* documents : {L"*.XRPT", L"*.XSCN"}) {
    for (const FoundFile& file : FindFiles(setup.CfgFile(documents))) {
      XmlDocument document;
      if (file.is_folder || !document.Load(setup.CfgFile(file.name.c_str()))) continue;
      if (ChangeFollowers(*document.Root(), id, change) && !SaveEdited(parent, document)) {
        return false;
      }
    }
  }
  return true;
}

Template AsDialog(Template table) {
  table.size = {200, 200};
  table.frame = kFixedFrame;
  return table;
}

}  // namespace

CDlgNewModifyStyle::CDlgNewModifyStyle(CWnd* parent, TextStyle style)
    : PageControls(
          PageControls{{kNameLabel, kLabel, Text(32435)}, {kName, kEdit, {}, {.limit = 64}}} +
          FontControls::Controls(kFamily) + PageControls{kEditorOk, kEditorCancel}),
      CDialog(AsDialog(AsTemplate()), parent),
      style_(std::move(style)) {
  for (const FontControls::Event done : font_.Events()) {
    On(done.event, done.id,
       [this, done](const Notice&) { return font_.Edit(done, style_.font, style_.color); });
  }
}

bool CDlgNewModifyStyle::OnInitDialog() {
  SetWindowText(QDLoadString(is_new ? 721_text : 723_text));
  SetDlgItemText(kName, style_.name);
  EnableDlgItem(kName, is_new);
  font_.Show(style_.font, style_.color);
  Arrange(*this, Column{LabelAbove(kNameLabel, kName), font_.Rows(), OkCancel()});
  return true;
}

bool CDlgNewModifyStyle::MayUseName() {
  if (!IsValidId(style_.name, true)) {
    RefuseField(kName, 32764_text);
    return false;
  }
  if (QDWString id; !StyleName2Id(style_.name, id)) return true;
  if (may_replace) return Confirm(this, 32644_text);
  RefuseField(kName, 717_text);
  return false;
}

void CDlgNewModifyStyle::OnOK() {
  style_.name = GetDlgItemText(kName);
  if (is_new && !MayUseName()) return;
  XmlDocument file;
  style_.Write(file);
  if (!SaveEdited(this, file)) return;
  RenewLayouts();
  EndDialog(IDOK);
}

CDlgAddRemoveStyle::CDlgAddRemoveStyle(CWnd* parent, std::function<void()> on_change)
    : CDialog(kListDialog, parent), on_change_(std::move(on_change)) {
  OnClick(kAdd, &List::OnAdd);
  OnClick(kModify, &List::OnModify);
  OnClick(kDelete, &List::OnDelete);
  OnDoubleClick(kList, &List::OnModify);
  OnItem(kList, &List::UpdateButtons);
}

bool CDlgAddRemoveStyle::OnInitDialog() {
  ShowStyles({});
  Arrange(*this,
          Column{Box(kBox, {Put(kList), Row{Put(kAdd), Put(kModify), Put(kDelete)}}), OkCancel()});
  return true;
}

void CDlgAddRemoveStyle::ShowStyles(const QDWString& selected) {
  auto& list = Item<CListCtrl>(kList);
  list.DeleteAllItems();
  for (const QDWString& name : TextStyle::Names()) list.InsertItem(list.GetItemCount(), name);
  if (list.GetItemCount() > 0) list.Select(std::max(list.FindItem(selected), 0));
  UpdateButtons();
}

QDWString CDlgAddRemoveStyle::SelectedName() const {
  const auto& list = Item<CListCtrl>(kList);
  return list.GetNextSelected() < 0 ? QDWString() : list.GetItemText(list.GetNextSelected());
}

void CDlgAddRemoveStyle::UpdateButtons() {
  for (const int id : {kModify, kDelete}) EnableDlgItem(id, !SelectedName().IsEmpty());
}

void CDlgAddRemoveStyle::Edit(const TextStyle& style, bool is_new) {
  CDlgNewModifyStyle dialog(this, style);
  dialog.is_new = is_new;
  if (dialog.DoModal() == IDOK) OnChanged(dialog.Style().name);
}

void CDlgAddRemoveStyle::OnModify() {
  if (SelectedName().IsEmpty()) return;
  if (const std::optional<TextStyle> style = TextStyle::Load(SelectedName()))
    return Edit(*style, false);
  AfxMessageBox(61903_text, MB_ICONERROR, this);
}

// The elements that follow it keep its font, and follow none once it has gone.
void CDlgAddRemoveStyle::OnDelete() {
  const QDWString name = SelectedName();
  QDWString id;
  if (!Confirm(this, 61904_text)) return;
  StyleName2Id(name, id);
  std::optional<TextStyle> style = TextStyle::Load(name);
  const auto give_font = [&style](XmlNode& element) {
    ElementFields fields = ElementFields::Writing(element);
    style->font.Exchange(fields, style->color);
  };
  if (style && !ChangeFollowers(this, id, give_font)) return;
  if (!TextStyle::Remove(name)) {
    AfxMessageBox(61905_text, MB_ICONERROR, this);
    return;
  }
  ChangeFollowers(this, id, [](XmlNode& element) { element.EraseTag(L"style"); });
  RenewLayouts();
  OnChanged({});
}

void CDlgAddRemoveStyle::OnChanged(const QDWString& selected) {
  has_changed_ = true;
  on_change_();
  ShowStyles(selected);
}
