#include "plugins/opc_client/browse_dialogs.h"

#include "core/ui/wait_behind.h"
#include "platform/ui/message_box.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

enum Picture { kComputer, kFolder, kLeaf };

CImageList Pictures() {
  constexpr int kStrip = 1896;
  CImageList pictures(16, 16);
  pictures.Add(CBitmap::Load(kStrip));
  return pictures;
}

constexpr std::pair<const wchar_t*, OpcSpecification> kSpecifications[] = {
    {L"Data Access V1", kOpcDa1}, {L"Data Access V2", kOpcDa2}, {L"Data Access V3", kOpcDa3}};

constexpr Control kServerControls[] = {
    {QDDlgSelectOPCServer::kTree, kTree, {}, {.editLabels = true}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kServerDialog{{220, 220}, kSizingFrame, kServerControls, Text(218)};

constexpr int kItemsBox = 6517;
constexpr Control kItemControls[] = {
    {kItemsBox, kGroupBox, Text(34737)},
    {CDlgAddVarOPCClient::kTree, kTree},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kItemDialog{{220, 257}, kSizingFrame, kItemControls, Text(196)};

}  // namespace

QDDlgSelectOPCServer::QDDlgSelectOPCServer(CWnd* parent) : CDialog(kServerDialog, parent) {
  Bind(kTree, tree_);
  On(Event::kExpand, kTree, &QDDlgSelectOPCServer::OnItemExpanding);
  On(Event::kEdit, kTree, &QDDlgSelectOPCServer::OnBeginLabelEdit);
  On(Event::kEdited, kTree, &QDDlgSelectOPCServer::OnEndLabelEdit);
}

bool QDDlgSelectOPCServer::OnInitDialog() {
  tree_.SetImageList(Pictures());
  local_ = tree_.InsertItem(L"Local", nullptr, kComputer);
  AddSpecifications(local_);
  const HTREEITEM manual = tree_.InsertItem(L"Manual", nullptr, kComputer);
  other_computer_ = tree_.InsertItem(L"<Computer address>", manual, kComputer);
  tree_.SetHasChildren(other_computer_, true);
  Arrange(*this, Column{Put(kTree), OkCancel()});
  return true;
}

void QDDlgSelectOPCServer::AddSpecifications(HTREEITEM computer) {
  for (const auto& [text, specification] : kSpecifications) {
    tree_.SetHasChildren(tree_.InsertItem(text, computer, kFolder, -1, specification), true);
  }
}

// One that has found no servers looks again the next time.
void QDDlgSelectOPCServer::OnItemExpanding(const Notice& notice) {
  const int specification = static_cast<int>(tree_.GetItemData(notice.node));
  if (specification == 0) return;
  const HTREEITEM parent = tree_.GetParentItem(notice.node);
  const std::wstring computer = parent == local_ ? L"localhost" : tree_.GetItemText(parent).Text();
  std::vector<ServerBrowserData> servers;
  WaitBehind(this, QDLoadString(34736), [&](QDProgress&) {
    servers = BrowseOpcServers(computer, specification);
    return true;
  });
  for (const ServerBrowserData& server : servers) {
    urls_[tree_.InsertItem(server.description.c_str(), notice.node, kLeaf)] = server.url.c_str();
  }
  if (!servers.empty()) return;
  tree_.Expand(notice.node, false);
  AfxMessageBox(34735_text, MB_OK, this);
}

bool QDDlgSelectOPCServer::OnEndLabelEdit(const Notice& notice) {
  if (!*notice.text) return false;
  std::erase_if(urls_, [this](const auto& server) {
    return tree_.GetParentItem(tree_.GetParentItem(server.first)) == other_computer_;
  });
  while (const HTREEITEM child = tree_.GetChildItem(other_computer_)) tree_.DeleteItem(child);
  AddSpecifications(other_computer_);
  return true;
}

void QDDlgSelectOPCServer::OnOK() {
  const auto server = urls_.find(tree_.GetSelectedItem());
  if (server == urls_.end()) return RefuseField(kTree, 34734_text);
  selected_url_ = server->second;
  CDialog::OnOK();
}

CDlgAddVarOPCClient::CDlgAddVarOPCClient(const wchar_t* server_url, CWnd* parent)
    : CDialog(kItemDialog, parent), url_(server_url), session_(server_url) {
  Bind(kTree, tree_);
  On(Event::kExpand, kTree, &CDlgAddVarOPCClient::OnItemExpanding);
}

int CDlgAddVarOPCClient::DoModal() {
  if (session_.connect(false) != kOpcOk) {
    AfxMessageBox(34740_text, MB_OK, Owner());
    return IDCANCEL;
  }
  const int result = CDialog::DoModal();
  session_.disconnect();
  return result;
}

bool CDlgAddVarOPCClient::OnInitDialog() {
  tree_.SetImageList(Pictures());
  Insert(nullptr, {}, url_, kComputer);
  Arrange(*this, Column{Box(kItemsBox, {Put(kTree)}), OkCancel()});
  return true;
}

void CDlgAddVarOPCClient::Insert(HTREEITEM parent, const DaAddressSpaceElement& element,
                                 const wchar_t* text, int image) {
  const HTREEITEM item = tree_.InsertItem(text, parent, image);
  tree_.SetHasChildren(item, image != kLeaf);
  elements_[item] = element;
}

void CDlgAddVarOPCClient::OnItemExpanding(const Notice& notice) {
  const DaAddressSpaceElement& parent = elements_.at(notice.node);
  for (const auto& branch : session_.browse(parent, DaAddressSpaceElement::kBranch)) {
    Insert(notice.node, branch, branch.item_id.c_str(), kFolder);
  }
  for (const auto& leaf : session_.browse(parent, DaAddressSpaceElement::kLeaf)) {
    Insert(notice.node, leaf, leaf.name.c_str(), kLeaf);
  }
  tree_.SetHasChildren(notice.node, tree_.GetChildItem(notice.node) != nullptr);
}

// What lies right below the root has no group.
void CDlgAddVarOPCClient::OnOK() {
  const HTREEITEM item = tree_.GetSelectedItem(), parent = tree_.GetParentItem(item);
  group_ = parent ? elements_.at(parent).item_id.c_str() : L"";
  item_ = item ? elements_.at(item).name.c_str() : L"";
  if (group_.IsEmpty() || item_.IsEmpty()) return RefuseField(kTree, 34738_text);
  CDialog::OnOK();
}
