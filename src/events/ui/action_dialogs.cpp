#include "events/ui/action_dialogs.h"

#include "events/ui/annotation_wizards.h"
#include "platform/ui/application.h"
#include "platform/ui/common_dialogs.h"
#include "platform/ui/message_box.h"
#include "tools/texts/string_table.h"
#include "user/internal_requests.h"
#include "user/security_manager.h"

namespace {

using namespace ui;

enum {
  kAddress = 5009,
  kAddressBox = 5010,
  kRows = 5600,
  kNamesBox = 5601,
  kCommand = 5714,
  kParameter = 5715,
  kCommandLabel = 5716,
  kParameterLabel = 5717,
  kAdd = 5726,
  kModify = 5727,
  kDelete = 5728,
  kMessage = 5729,
  kInsert = 5730,
  kRecipientsBox = 5731,
  kMessageBox = 5732,
  kBrowse = 5733,
};

constexpr Control kProgramControls[] = {
    {kCommandLabel, kLabel, Text(32345)},
    {kCommand, kEdit, {}, {.limit = 128}},
    WizardButton(kBrowse),
    {kParameterLabel, kLabel, Text(32346)},
    {kParameter, kEdit, {}, {.limit = 512}},
    WizardButton(kInsert),
    kOkButton,
    kCancelButton,
};
constexpr Template kProgramDialog{{320, 100}, kFixedFrame, kProgramControls};

constexpr ListColumn kAddressColumn[] = {{Text(34143)}};
constexpr Control kMailControls[] = {
    {kMessageBox, kGroupBox, Text(34162)},
    {kMessage, kMultiline},
    {kInsert, kImageButton, Text(34158), {.image = 1209}},
    {kRecipientsBox, kGroupBox, Text(34161)},
    ListOf(kRows, kAddressColumn),
    AddButton(kAdd, 1402),
    ModifyButton(kModify, 1403),
    DeleteButton(kDelete, 1404),
    kOkButton,
    kCancelButton,
};
constexpr Template kMailDialog{{300, 290}, kFixedFrame, kMailControls};

constexpr Control kAddressControls[] = {
    {kAddressBox, kGroupBox, Text(34143)},
    {kAddress, kEdit, {}, {.limit = 511}},
    kOkButton,
    kCancelButton,
};
constexpr Template kAddressDialog{{240, 70}, kFixedFrame, kAddressControls};

constexpr Control kShowControls[] = {
    {kNamesBox, kGroupBox},
    ListOf(kRows, kNameColumn, false),
    kOkButton,
    kCancelButton,
};
constexpr Template kShowDialog{{240, 200}, kFixedFrame, kShowControls};

// What screens and reports differ in.
struct Showable {
  int new_title, modify_title, box;
  const char* uri;
  const wchar_t* root;
  const wchar_t* list;
};
constexpr Showable kScreens{34115_text,          34116_text,
                            32107_text,          "/services/scadas/information.xml",
                            L"scadaInformation", L"screens"};
constexpr Showable kReports{34113_text,           34114_text,
                            32382_text,           "/services/reports/information.xml",
                            L"reportInformation", L"reports"};

// None when the server gives no such list.
std::vector<QDWString> ListedNames(const Showable& kind, const wchar_t* tag) {
  const CWaitCursor waiting;
  QDString body;
  XmlDocument answer;
  std::vector<QDWString> names;
  if (HttpGet(QDSecurityManager::kSystem, L"SYSTEM", kind.uri, body) && answer.Parse(body) &&
      answer.Root()->Tag() == kind.root) {
    for (const XmlNode* name : ChildrenAt(answer.Root(), kind.list, tag)) {
      names.push_back(name->Value());
    }
  }
  return names;
}

}  // namespace

QDEDlgEventActionShellExecuteCfg::QDEDlgEventActionShellExecuteCfg(CWnd* parent, XmlNode* action,
                                                                   const XmlNode* transition)
    : QDEventEditor(kProgramDialog, parent), action_(*action), transition_(*transition) {
  OnClick(kBrowse, &QDEDlgEventActionShellExecuteCfg::OnBrowse);
  OnClick(kInsert, &QDEDlgEventActionShellExecuteCfg::OnArgument);
}

bool QDEDlgEventActionShellExecuteCfg::OnInitDialog() {
  SetTitle(action_, L"command", 32854_text, 32855_text);
  SetDlgItemText(kCommand, action_.Value(L"command"));
  SetDlgItemText(kParameter, action_.Value(L"parameter"));
  Arrange(*this, Column{LabelAbove(kCommandLabel, kCommand, kBrowse),
                        LabelAbove(kParameterLabel, kParameter, kInsert), OkCancel()});
  return true;
}

void QDEDlgEventActionShellExecuteCfg::OnBrowse() {
  if (QDWString path; AskOpenFile(this, L"", {}, path)) SetDlgItemText(kCommand, path);
}

void QDEDlgEventActionShellExecuteCfg::OnArgument() {
  InsertAnnotationCode(*this, kParameter, *Owner());
}

void QDEDlgEventActionShellExecuteCfg::OnOK() {
  if (!IsFilled(kCommand, 32848_text)) return;
  const QDWString command = GetDlgItemText(kCommand);
  const QDWString parameter = GetDlgItemText(kParameter);
  for (const XmlNode* other : ChildrenAt(&transition_, L"", action_.Tag())) {
    if (other != &action_ && other->Value(L"command") == command &&
        other->Value(L"parameter") == parameter) {
      return RefuseField(kCommand, 32849_text);
    }
  }
  Store(action_, L"command", command);
  Store(action_, L"parameter", parameter);
  QDEventEditor::OnOK();
}

QDEDlgEventActionsMailCfg::QDEDlgEventActionsMailCfg(CWnd* parent, XmlNode* mail)
    : KeepsChanges(kMailDialog, parent), mail_(*mail) {
  using Self = QDEDlgEventActionsMailCfg;
  BindList(kRows, list_, {kAdd, &Self::OnAdd}, {kModify, &Self::OnModify},
           {kDelete, &Self::OnDelete});
  OnClick(kInsert, &Self::OnArgument);
}

bool QDEDlgEventActionsMailCfg::OnInitDialog() {
  SetTitle(mail_, L"message", 34159_text, 34160_text);
  SetDlgItemText(kMessage, mail_.Value(L"message"));
  UpdateList();
  Arrange(*this,
          Column{Box(kMessageBox, {Put(kMessage), Row{33, Put(kInsert), 33}}),
                 Box(kRecipientsBox, {Put(kRows), Row{Put(kAdd), Put(kModify), Put(kDelete)}}),
                 OkCancel()});
  return true;
}

bool QDEDlgEventActionsMailCfg::HasChanges() const {
  return modified_ || !IsSameText(mail_.Value(L"message"), GetDlgItemText(kMessage));
}

void QDEDlgEventActionsMailCfg::UpdateList() {
  ElementList::Rows rows;
  for (XmlNode* address : ChildrenAt(&mail_, L"", L"address")) {
    rows.push_back({address, {address->Value()}});
  }
  list_.Show(std::move(rows));
}

void QDEDlgEventActionsMailCfg::EditAddress(XmlNode* recipient) {
  QDWString address = recipient ? recipient->Value() : QDWString();
  while (true) {
    QDEDlgEventActionsMailNewModifyAddressCfg dialog(this, address);
    if (dialog.DoModal() != IDOK) return;
    address = dialog.Address();
    if (std::ranges::count(list_.Names(), address) == 0) break;
    AfxMessageBox(34168_text, MB_OK, this);
  }
  (recipient ? recipient : mail_.NewChild(L"address"))->SetValue(address);
  modified_ = true;
  UpdateList();
}

void QDEDlgEventActionsMailCfg::OnDelete() {
  if (RemoveSelected(list_, mail_, 34165_text)) UpdateList();
}

void QDEDlgEventActionsMailCfg::OnArgument() { InsertAnnotationCode(*this, kMessage, *Owner()); }

void QDEDlgEventActionsMailCfg::OnOK() {
  if (!IsFilled(kMessage, 34164_text)) return;
  if (list_.GetItemCount() == 0) return RefuseField(kAdd, 34163_text);
  Store(mail_, L"message", GetDlgItemText(kMessage));
  QDEventEditor::OnOK();
}

QDEDlgEventActionsMailNewModifyAddressCfg::QDEDlgEventActionsMailNewModifyAddressCfg(
    CWnd* parent, const QDWString& address)
    : QDEventEditor(kAddressDialog, parent), address_(address) {}

bool QDEDlgEventActionsMailNewModifyAddressCfg::OnInitDialog() {
  SetWindowText(QDLoadString(address_.IsEmpty() ? 34166_text : 34167_text));
  SetDlgItemText(kAddress, address_);
  Arrange(*this, Column{Box(kAddressBox, {Put(kAddress)}), OkCancel()});
  return true;
}

void QDEDlgEventActionsMailNewModifyAddressCfg::OnOK() {
  if (!IsFilled(kAddress, 34151_text)) return;
  modified_ = std::exchange(address_, GetDlgItemText(kAddress)) != GetDlgItemText(kAddress);
  QDEventEditor::OnOK();
}

QDEDlgEventActionsScreenReportCfg::QDEDlgEventActionsScreenReportCfg(CWnd* parent, XmlNode* action,
                                                                     const XmlNode* transition)
    : QDEventEditor(kShowDialog, parent), action_(*action), transition_(*transition) {
  BindChoice(kRows, list_);
}

bool QDEDlgEventActionsScreenReportCfg::OnInitDialog() {
  const Showable& kind = action_.Tag() == L"report" ? kReports : kScreens;
  SetTitle(action_, L"name", kind.new_title, kind.modify_title);
  SetDlgItemText(kNamesBox, QDLoadString(kind.box));
  ElementList::Rows rows;
  for (const QDWString& name : ListedNames(kind, action_.Tag())) {
    if (!IsShownByAnother(name)) rows.push_back({nullptr, {name}});
  }
  list_.Show(std::move(rows));
  list_.SelectRow(list_.FindItem(action_.Value(L"name")));
  Arrange(*this, Column{Box(kNamesBox, {Put(kRows)}), OkCancel()});
  return true;
}

bool QDEDlgEventActionsScreenReportCfg::IsShownByAnother(const QDWString& name) const {
  return std::ranges::any_of(ChildrenAt(&transition_, L"", action_.Tag()), [&](auto* other) {
    return other != &action_ && other->Value(L"name") == name;
  });
}

void QDEDlgEventActionsScreenReportCfg::OnOK() {
  const ElementList::Row* row = list_.OnlySelected();
  if (!row) return;
  Store(action_, L"name", row->cells[0]);
  QDEventEditor::OnOK();
}
