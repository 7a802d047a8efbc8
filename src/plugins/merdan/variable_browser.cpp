#include "plugins/merdan/variable_browser.h"

#include <set>

#include "core/ui/wait_behind.h"
#include "driversupport/outside/merdan.h"
#include "imagesupport/image_text.h"
#include "platform/ui/message_box.h"
#include "plugins/merdan/selection_screen.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"
#include "user/internal_requests.h"

using namespace ui;

namespace {

constexpr int kBox = 6603;
constexpr Control kControls[] = {
    {kBox, kGroupBox, Text(34737)},
    {CDlgAddVarMerdan::kTree, kTreeEx},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{208, 257}, kFixedFrame, kControls, Text(196)};

constexpr char kUses[] = "?type=EVENT?type=SCADA?type=REPORT?type=FORCED?type=GSTD";
constexpr int kPictureSide = 16;
enum { kClosedGroup, kOpenGroup };
constexpr COLORREF kGrey = 0x99A8AC;

// -1 for a text that is no picture. Its corner has the colour that is left out.
int AddDeviceImage(CImageList& list, const QDWString& text) {
  CBitmap picture;
  COLORREF corner = kMagenta;
  if (!DecodeBase64Image(text, picture, corner)) return -1;
  return list.Add(picture.WithKey(corner).Scaled(kPictureSide, kPictureSide));
}

// Appends variables of one remote device to a list, under ids and names that are free in it.
class VariableAdder {
 public:
  VariableAdder(XmlNode& variables, const QDWString& device) : list_(variables), device_(device) {
    for (const XmlNode* variable : ChildrenAt(&variables, L"", L"variable")) {
      remote_ids_.insert(variable->Value(L"idMerdan"));
      ids_.insert(variable->Value(L"id"));
      names_.insert(variable->Value(L"name"));
    }
  }

  // Of an element of varInfo.xml. Does nothing when the list has that variable already.
  void Add(const XmlNode& info, const std::function<int()>& new_code) {
    const QDWString remote_id = info.Value(L"id");
    if (!remote_ids_.insert(remote_id).second) return;
    const auto has = [&info](const wchar_t* flag) { return IsTrue(info, flag); };
    XmlNode& variable = *list_.NewChild(L"variable");
    variable.SetValue(L"guid", NewGuidText());
    variable.SetValue(L"id", TakeId(remote_id));
    variable.SetValue(L"idMerdan", remote_id);
    variable.SetValue(L"name", TakeName(XmlText(info.Node(L"title")), remote_id));
    variable.SetValue(L"description", L"");
    variable.SetValue(L"sampleMode", info.Value(L"sampleMode"));
    variable.SetValue(L"units", info.Value(L"measureUnits"));
    SetFlag(variable, L"save", has(L"hasGSTD") || has(L"hasReport"));
    variable.SetValue(L"wr", !has(L"hasForced")                     ? L"READ"
                             : has(L"hasScada") || has(L"hasEvent") ? L"READ_WRITE"
                                                                    : L"WRITE");
    variable.SetValue(L"precision", info.Value(L"decimals", L"0"));
    variable.SetValue(L"unitsFactor", info.Value(L"unitsFactor", L"0"));
    for (const RemoteFlag& flag : kRemoteFlags) {
      SetFlag(variable, flag.element, has(flag.element));
    }
    variable.SetValue(L"varCode", new_code());
  }

 private:
  // The text itself, or with the first number that makes it a new one.
  static QDWString Take(std::set<QDWString>& taken, const QDWString& text, const wchar_t* between) {
    QDWString free = text;
    for (int number = 2; !taken.insert(free).second; ++number) {
      free = QDFormat(L"%s%s%d", text.View(), between, number);
    }
    return free;
  }

  QDWString TakeId(QDWString id) {
    for (int i = 0; i < id.GetLength(); ++i) {
      if (id[i] == L' ' || id[i] == L'.') id.SetAt(i, L'_');
    }
    NormalizeId(id);
    return Take(ids_, id, L"_");
  }

  QDWString TakeName(QDWString title, const QDWString& remote_id) {
    if (title.IsEmpty()) title = remote_id;
    if (names_.contains(title)) title = QDFormat(L"%s %s", device_.View(), title.View());
    // A name that begins with a tag would go into this installation's documents as XML.
    while (title.StartsWith(L"<text")) title = title.Mid(1);
    return Take(names_, title, L" ");
  }

  XmlNode& list_;
  const QDWString device_;
  std::set<QDWString> remote_ids_, names_;
  std::set<QDWString> ids_ = {L"VDTTM", L"STATUS"};
};

}  // namespace

CDlgAddVarMerdan::CDlgAddVarMerdan(CWnd* parent, XmlNode& variables, const HttpLogin& login,
                                   std::function<int()> new_code)
    : CDialog(kDialog, parent),
      variables_(variables),
      login_(login),
      new_code_(std::move(new_code)) {
  Bind(kTree, tree_);
  On(Event::kExpand, kTree, &CDlgAddVarMerdan::OnItemExpanding);
  OnDoubleClick(kTree, &CDlgAddVarMerdan::OnDblClk);
}

// True when each answer is a document.
bool CDlgAddVarMerdan::Request(const std::vector<QDString>& requests,
                               std::vector<XmlDocument>& answers) {
  CWnd* const parent = HasWindow() ? this : Owner();
  answers.assign(requests.size(), XmlDocument());
  const bool answered = WaitBehind(parent, QDLoadString(34773), [&](QDProgress&) {
    for (size_t i = 0; i < requests.size(); ++i) {
      QDString body;
      if (!HttpGet(login_.host, login_.port, requests[i], login_.user, login_.password, body) ||
          !answers[i].Parse(body)) {
        return false;
      }
    }
    return true;
  });
  if (!answered) AfxMessageBox(34774_text, MB_OK, parent);
  return answered;
}

int CDlgAddVarMerdan::DoModal() {
  std::vector<XmlDocument> answers;
  if (!Request(
          {QDFormat("/services/devices/devicesSelectionInfo.xml%s?notDeviceType=IPCAM", kUses)},
          answers)) {
    return IDCANCEL;
  }
  reply_ = answers.front();
  return CDialog::DoModal();
}

bool CDlgAddVarMerdan::OnInitDialog() {
  LoadDevices();
  InsertGroup(nullptr, QDLoadString(383), reply_.Node(L"root"));
  tree_.Expand(tree_.GetRootItem());
  Arrange(*this, Column{Box(kBox, {Put(kTree)}), OkCancel()});
  return true;
}

void CDlgAddVarMerdan::LoadDevices() {
  CImageList pictures(kPictureSide, kPictureSide);
  for (const int group : {103, 104}) pictures.Add(CBitmap::Load(group));
  std::map<QDWString, int> indexes;
  for (const XmlNode* image : ChildrenAt(reply_.Root(), L"", L"image")) {
    indexes[image->Value(L"imageId")] = AddDeviceImage(pictures, image->Value(L"image64"));
  }
  tree_.SetImageList(pictures);
  for (const XmlNode* device : ChildrenAt(reply_.Root(), L"devices", L"device")) {
    const QDWString id = device->Value(L"id");
    const auto image = indexes.find(device->Value(L"image/imageId"));
    devices_.emplace(id, RemoteDevice{id, device->Node(L"text") ? XmlText(device) : id,
                                      IsTrue(*device, L"enabled"), IsTrue(*device, L"visible"),
                                      image == indexes.end() ? -1 : image->second});
  }
}

void CDlgAddVarMerdan::InsertGroup(HTREEITEM parent, const wchar_t* text, const XmlNode* group) {
  const HTREEITEM item = tree_.InsertItem(text, parent, kClosedGroup, kOpenGroup);
  tree_.SetHasChildren(item, true);
  groups_[item] = group;
}

void CDlgAddVarMerdan::InsertDevice(HTREEITEM parent, const RemoteDevice& device) {
  if (!device.enabled && !device.visible) return;
  const HTREEITEM item = tree_.InsertItem(device.text, parent, device.image);
  if (device.enabled) {
    choices_[item] = &device;
  } else {
    tree_.SetItemColor(item, kGrey);
    tree_.DisableItem(item);
  }
}

void CDlgAddVarMerdan::OnItemExpanding(const Notice& notice) {
  const XmlNode* group = groups_[notice.node];
  for (const XmlNode* inner : ChildrenAt(group, L"", L"group")) {
    const QDWString name = inner->Value(L"name"), text = name.IsEmpty() ? XmlText(inner) : name;
    if (!text.IsEmpty()) InsertGroup(notice.node, text, inner);
  }
  for (const XmlNode* member : ChildrenAt(group, L"", L"device")) {
    const auto device = devices_.find(member->Value());
    if (device != devices_.end()) InsertDevice(notice.node, device->second);
  }
  tree_.SetHasChildren(notice.node, tree_.GetChildItem(notice.node) != nullptr);
}

void CDlgAddVarMerdan::OnDblClk(const Notice& notice) {
  if (choices_.contains(notice.node)) PostMessage(WM_COMMAND, IDOK);
}

void CDlgAddVarMerdan::OnOK() {
  const auto choice = choices_.find(tree_.GetSelectedItem());
  if (choice == choices_.end()) return RefuseField(kTree, 34771_text);
  const RemoteDevice& device = *choice->second;
  std::vector<XmlDocument> answers;
  if (!Request(
          {QDFormat("/services/devices/varsSelection.xml%s?id=%s?cxDpi=96?cyDpi=96?fontHeight=12",
                    kUses, WideToUtf8(device.id.View()))},
          answers)) {
    return;
  }
  CDlgVarSelection selection(this, *answers.front().Root());
  if (selection.DoModal() == IDOK && AddVariables(device, selection.Variables())) CDialog::OnOK();
}

// Adds all of them, or none.
bool CDlgAddVarMerdan::AddVariables(const RemoteDevice& device,
                                    const std::vector<QDWString>& names) {
  std::vector<QDString> requests;
  for (const RemoteNames some : InRequests(names)) {
    requests.push_back(VariablesRequest("/services/user/varInfo.xml", some) += "?mode=raw");
  }
  std::vector<XmlDocument> answers;
  if (!Request(requests, answers)) return false;
  const std::set<QDWString> asked(names.begin(), names.end());
  VariableAdder adder(variables_, device.text);
  for (const XmlDocument& answer : answers) {
    for (const XmlNode* info : ChildrenAt(answer.Root(), L"", L"var")) {
      if (asked.contains(info->Value(L"id"))) adder.Add(*info, new_code_);
    }
  }
  return true;
}
