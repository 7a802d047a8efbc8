#include "app/status_view.h"

#include <cmath>

#include "app/main_frame.h"
#include "core/driver_services.h"
#include "driversupport/codes.h"
#include "driversupport/locked_driver.h"
#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "tools/encodings.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/layout.h"
#include "user/internal_requests.h"
#include "user/security_manager.h"

namespace {

enum {
  ID_COLLAPSE_ALL = 5002,
  ID_EXPAND_ALL = 5003,
  ID_TREE_TYPE_FIRST = 5010,
  ID_TREE_TYPE_LAST = 5100,
  kTree = 10235,
  kText = 10236,
  kPicture = 10237,
  kSplitter = 10238,
  kNotice = 10239,
};
constexpr ui::Kind kDescription{&ui::Make<CScrollMultilineEditCtrl>, CEdit::kWrapped};
constexpr ui::Control kControls[] = {
    {kTree, ui::kTree, {}, {.sorted = true}},
    {kNotice, kDescription, {}, {.readOnly = true, .hidden = true}},
    {kSplitter, ui::kPanel},
    {kPicture, ui::kPicture, {}, {.hidden = true}},
    {kText, kDescription, {}, {.readOnly = true, .hidden = true}},
};
constexpr ui::Template kPage{{186, 94}, ui::kChildPage, kControls};

constexpr int kAskTimer = 1554;
constexpr int kAskEvery = 1000;
constexpr int kAskFirst = 200;  // until there is a tree: the web server has only just started

constexpr int kWatermark = 1720;
constexpr int kIconSide = 16;
constexpr int kPictureSide = 100;
constexpr int kTextMargin = 5;

// A tree of no more nodes first shows with all of them open.
constexpr size_t kSmallTree = 25;

// In the user's settings: the tree's share of the width in percent, how it is arranged, and the
// node that was selected. Every change of the configuration makes a new view.
constexpr wchar_t kTreeShare[] = L"QDVSSize";
constexpr wchar_t kTreeType[] = L"QDVSType";
constexpr wchar_t kTreeSelection[] = L"QDVSSelection";
constexpr size_t kLongestType = 31;
constexpr size_t kLongestId = 259;
constexpr int kSmallestShare = 10;
constexpr int kLargestShare = 90;

// Begins the id of a node that stands for a type of devices, and so has no state.
constexpr wchar_t kTypeNode[] = L"NODE_BYDRIVER_";

// The nodes that were open in the last view, for the next one: it is made anew with each change of
// mode and of the devices.
std::set<QDWString>& LastOpen() {
  static std::set<QDWString> nodes;
  return nodes;
}

void AddStates(const std::vector<StatusTree::Node>& nodes, std::map<QDWString, QDWString>& states) {
  for (const StatusTree::Node& node : nodes) {
    states[node.id] = node.state;
    AddStates(node.nodes, states);
  }
}

}  // namespace

// A question to the web server. Its thread ends with it.
struct QDViewStatus::Question {
  QDViewStatus* asker;  // good as long as the window exists
  HWND window;
  QDWString view;
  bool all;
  bool is_answered = false;
  StatusTree answer = {};

  static void Run(void* data) {
    const std::shared_ptr<Question> question(static_cast<Question*>(data));
    QDString view;
    Utf16ToUtf8(view, question->view);
    QDString uri = "/services/devices/statusTree.xml?info=";
    uri += question->all ? "ALL" : "VALUES";
    uri += "?type=";
    uri += view;
    QDString xml;
    question->is_answered = HttpGet(QDSecurityManager::kSystem, L"SYSTEM", uri, xml) &&
                            ReadStatusTree(xml, question->answer);
    ui::Post(question->window, [question] { question->asker->OnAnswer(*question); });
  }
};

// The page uses the driver as long as it is there.
struct QDViewStatus::Options {
  explicit Options(const wchar_t* device) : driver(device), was_heard(IsHeard()) {}
  bool IsHeard() const { return driver && (driver->Status() & kStatusCommunicating); }

  LockedDriver driver;
  const bool was_heard;  // before the page was made
  std::unique_ptr<CDialog> page;
};

QDViewStatus::QDViewStatus() : CDialog(kPage) {
  Bind(kTree, tree_control_);
  Bind(kNotice, notice_);
  Bind(kSplitter, splitter_);
  Bind(kPicture, picture_);
  Bind(kText, text_);
  splitter_.on_drag = [this](int x) { OnDragSplitter(x); };
  OnSelect(kTree, &QDViewStatus::ShowSelected);
  On(ui::Event::kRightClick, kTree, &QDViewStatus::OnTreeMenu);
  OnClick(ui::FromTo(ID_TREE_TYPE_FIRST, ID_TREE_TYPE_LAST), &QDViewStatus::OnChooseView);
  OnClick(ui::FromTo(ID_COLLAPSE_ALL, ID_EXPAND_ALL), &QDViewStatus::OnExpandAll);
  OnClick(ID_DEVICE_OPTIONS, &QDViewStatus::OnDeviceOptions);
  OnMessage(WM_QUERY_DEVICE_OPTIONS, [this](WPARAM, LPARAM) { return HasOptions(); });
  OnMessage(WM_STOP_VIEW_UPDATES, [this](WPARAM, LPARAM) {
    KillTimer(kAskTimer);
    return is_stopped_ = true;
  });
}

QDViewStatus::~QDViewStatus() {
  if (HasWindow()) DestroyWindow();
}

std::unique_ptr<CWnd> QDViewStatus::Open(CWnd& frame, const QDWString&) {
  auto view = std::make_unique<QDViewStatus>();
  return view->Create(&frame) ? std::move(view) : nullptr;
}

bool QDViewStatus::OnInitDialog() {
  SetBackColor(ui::SystemColour(ui::Colour::kWindow));
  text_.SetMargins(kTextMargin, kTextMargin);
  text_.SetTransparent(true);
  notice_.SetMargins(kTextMargin, kTextMargin);
  notice_.SetTransparent(true);
  watermark_ = CBitmap::Load(kWatermark);

  const int share = static_cast<int>(UserSettings().ReadDword(kTreeShare).value_or(0));
  if (share >= kSmallestShare && share <= kLargestShare) tree_share_ = share / 100.0;
  view_ = UserSettings().ReadString(kTreeType, kLongestType).value_or(L"").c_str();
  SetLayout([this](const RECT& client) { Layout(client); });

  SetTimer(kAskTimer, kAskFirst);
  Ask();
  return true;
}

void QDViewStatus::OnDestroy() {
  options_.reset();
  UserSettings().WriteDword(kTreeShare, static_cast<DWORD>(std::lround(tree_share_ * 100)));
  UserSettings().WriteString(kTreeType, view_);
  if (const Row* row = Selected()) UserSettings().WriteString(kTreeSelection, row->id);
  if (!rows_.empty()) LastOpen() = OpenNodes();
}

bool QDViewStatus::IsWatched() const {
  const auto* frame = dynamic_cast<const CFrameWnd*>(GetParent());
  return !frame || (frame->IsWindowVisible() && !frame->IsMinimized());
}

void QDViewStatus::OnTimer(int) {
  if (wants_all_ || IsWatched()) Ask();
}

void QDViewStatus::Ask() {
  if (is_asking_ || is_stopped_) return;
  auto question = std::make_unique<Question>(Question{this, Handle(), view_, wants_all_});
  is_asking_ = _beginthread(&Question::Run, 0, question.get()) != -1;
  if (is_asking_) static_cast<void>(question.release());  // the thread has it
}

void QDViewStatus::OnAnswer(const Question& question) {
  is_asking_ = false;
  if (is_stopped_) return;
  if (question.view != view_) return Ask();  // the user has chosen another one meanwhile
  if (!question.is_answered) return ExplainSilence();
  if (!question.all) {
    wants_all_ = question.answer.id != tree_.id;
    return wants_all_ ? Ask() : ShowStates(question.answer.nodes);
  }
  // A dialog that the options have opened would lose them: the tree is asked for again.
  if (options_ && ui::ModalDepth() > 0) return;
  ShowTree(question.answer);
}

// Without the web server there are no devices to be seen: tells why in their place.
void QDViewStatus::ExplainSilence() {
  if (!rows_.empty() || QDMeridaneSetup::Get().HttpServerListens()) return;
  const QDWString text = QDLoadString(33847);
  notice_.SetWindowText(text.Left(text.Find(L'\n')));  // the rest is a tip
  notice_.ShowWindow();
  tree_control_.ShowWindow(false);
}

void QDViewStatus::ShowTree(StatusTree tree) {
  notice_.ShowWindow(false);
  tree_control_.ShowWindow();
  // What the user has selected and opened stays so, also in another arrangement.
  const bool is_first = rows_.empty();
  QDWString selected;
  if (is_first)
    selected = UserSettings().ReadString(kTreeSelection, kLongestId).value_or(L"").c_str();
  SelectedDevice(selected);
  const std::set<QDWString> open = is_first ? LastOpen() : OpenNodes();
  tree_control_.DeleteAllItems();
  rows_.clear();
  icons_.clear();

  SetTimer(kAskTimer, kAskEvery);
  wants_all_ = false;
  tree_ = std::move(tree);
  view_ = tree_.view;
  CImageList icons(kIconSide, kIconSide);
  for (const auto& [id, picture] : tree_.pictures) {
    if (picture.Width() == kIconSide && picture.Height() == kIconSide) {
      icons_[id] = icons.Add(picture);
    }
  }
  tree_control_.SetImageList(icons);
  AddNodes(tree_.nodes, nullptr, open);
  const auto same =
      std::find_if(rows_.begin(), rows_.end(), [&](const Row& row) { return row.id == selected; });
  if (rows_.empty()) return ShowSelected();
  if (is_first && rows_.size() <= kSmallTree) OnExpandAll(ID_EXPAND_ALL);
  const HTREEITEM item = same == rows_.end() ? tree_control_.GetRootItem() : same->item;
  tree_control_.SelectItem(item);
  if (is_first) tree_control_.EnsureVisible(item);
}

std::set<QDWString> QDViewStatus::OpenNodes() const {
  std::set<QDWString> open;
  for (const Row& row : rows_) {
    if (tree_control_.IsExpanded(row.item)) open.insert(row.id);
  }
  return open;
}

void QDViewStatus::AddNodes(const std::vector<StatusTree::Node>& nodes, HTREEITEM parent,
                            const std::set<QDWString>& open) {
  for (const StatusTree::Node& node : nodes) {
    const int icon = IconOf(node.state);
    const auto index = static_cast<LPARAM>(rows_.size());
    const HTREEITEM item = tree_control_.InsertItem(node.label, parent, icon, icon, index);
    rows_.push_back({item, node.id, node.state});
    AddNodes(node.nodes, item, open);
    if (open.contains(node.id)) tree_control_.Expand(item);
  }
}

void QDViewStatus::ShowStates(const std::vector<StatusTree::Node>& nodes) {
  std::map<QDWString, QDWString> states;
  AddStates(nodes, states);
  // While the devices are edited, what they told last is no longer so.
  if (!QDCommSystem::Get().Running()) {
    for (auto& [id, state] : states) {
      if (!id.StartsWith(kTypeNode)) state = L"STATUS_STOP";
    }
  }
  for (Row& row : rows_) {
    const auto state = states.find(row.id);
    if (state == states.end() || state->second == row.state) continue;
    row.state = state->second;
    tree_control_.SetItemImage(row.item, IconOf(row.state), IconOf(row.state));
  }
  // Only a device that has answered tells which cards it has, and so what it offers.
  const bool tells_more = options_ && !options_->was_heard && options_->IsHeard();
  if (tells_more && ui::ModalDepth() == 0) ShowSelected();
}

int QDViewStatus::IconOf(const QDWString& picture) const {
  const auto icon = icons_.find(picture);
  return icon == icons_.end() ? -1 : icon->second;
}

const QDViewStatus::Row* QDViewStatus::Selected() const {
  const HTREEITEM item = tree_control_.GetSelectedItem();
  return item ? &rows_[static_cast<size_t>(tree_control_.GetItemData(item))] : nullptr;
}

const StatusTree::Device* QDViewStatus::SelectedDevice(QDWString& id) const {
  const Row* row = Selected();
  if (!row) return nullptr;
  id = row->id;
  const auto device = tree_.devices.find(id);
  return device == tree_.devices.end() ? nullptr : &device->second;
}

bool QDViewStatus::HasOptions() const {
  QDWString id;
  const StatusTree::Device* device = SelectedDevice(id);
  return device && QDDriver::HasConfig(device->type);
}

void QDViewStatus::ShowSelected() {
  options_.reset();
  QDWString id;
  const StatusTree::Device* device = SelectedDevice(id);
  if (device) {
    picture_.SetBitmap(tree_.pictures[device->picture]);
    text_.SetWindowText(device->text);
  }
  picture_.ShowWindow(device);
  text_.ShowWindow(device);
  if (HasOptions() && !QDMeridaneSetup::Get().Runtime()) ShowOptions(id);
  Layout(GetClientRect());
}

void QDViewStatus::ShowOptions(const QDWString& id) {
  auto options = std::make_unique<Options>(id);
  if (!options->driver) return;
  CWnd* const focus = GetFocus();
  options->page.reset(QDDriverServices::CreateChildOptionsDlg(this, &*options->driver));
  if (!options->page) return;
  options->page->SetTransparent(true);
  options->page->ShowWindow();
  (focus ? focus : &tree_control_)->SetFocus();  // the page took it
  options_ = std::move(options);
}

void QDViewStatus::OnDeviceOptions() {
  if (QDMeridaneSetup::Get().Runtime() || !HasOptions()) return;
  const LockedDriver driver(Selected()->id);
  if (driver) QDDriverServices::ShowOptionsDlg(this, &*driver);
}

void QDViewStatus::OnTreeMenu(const ui::Notice& notice) {
  CMenu menu;
  if (tree_.views.size() > 1) {
    int command = ID_TREE_TYPE_FIRST;
    for (const StatusTree::View& view : tree_.views) {
      menu.AppendMenu(command, view.text);
      menu.CheckMenuItem(command++, view.id == view_);
    }
    menu.AppendSeparator();
  }
  menu.AppendMenu(ID_EXPAND_ALL, QDLoadString(34079));
  menu.AppendMenu(ID_COLLAPSE_ALL, QDLoadString(34080));
  menu.TrackPopupMenu(notice.point, this);
}

void QDViewStatus::OnChooseView(int command) {
  const size_t index = static_cast<size_t>(command - ID_TREE_TYPE_FIRST);
  if (index >= tree_.views.size() || tree_.views[index].id == view_) return;
  view_ = tree_.views[index].id;
  wants_all_ = true;
  Ask();
}

void QDViewStatus::OnExpandAll(int command) {
  for (const Row& row : rows_) tree_control_.Expand(row.item, command == ID_EXPAND_ALL);
}

void QDViewStatus::Layout(const RECT& client) {
  const int tree = static_cast<int>(client.Width() * tree_share_);
  tree_control_.MoveWindow({0, 0, tree, client.bottom});
  notice_.MoveWindow({0, 0, tree, client.bottom});
  splitter_.MoveWindow({tree, 0, tree + Splitter::kWidth, client.bottom});
  LayoutDevice({tree + Splitter::kWidth, 0, client.right, client.bottom});
  Invalidate();
}

// The picture with the text beside it, in the middle of the panel's upper end; the options below.
void QDViewStatus::LayoutDevice(RECT panel) {
  const SIZE gap = QDLayout::smallGap;
  panel.Inflate(-gap.cx, 0);
  panel.top += QDLayout::mediumGap.cy;
  const int margins = 2 * (kTextMargin + ui::kEdge);
  const int room = std::max(panel.Width() - kPictureSide - gap.cx - margins, 1);
  const SIZE needed = text_.GetFont().TextSize(text_.GetWindowText(), room);
  const int width = std::min(needed.cx, room) + margins;
  const int height = std::min(needed.cy + margins, std::max(panel.Height(), kPictureSide));

  const int left = panel.left + (panel.Width() - kPictureSide - gap.cx - width) / 2;
  const int bottom = panel.top + std::max(kPictureSide, height);
  const int text_left = left + kPictureSide + gap.cx;
  const int text_top = (panel.top + bottom - height) / 2;
  picture_.MoveWindow({left, panel.top, left + kPictureSide, panel.top + kPictureSide});
  text_.MoveWindow({text_left, text_top, text_left + width, text_top + height});
  if (options_) {
    options_->page->MoveWindow({panel.left, bottom + gap.cy, panel.right, panel.bottom});
  }
}

void QDViewStatus::OnDragSplitter(int x) {
  const RECT client = GetClientRect();
  tree_share_ = std::clamp(static_cast<double>(x) / std::max(client.Width(), 1),
                           kSmallestShare / 100.0, kLargestShare / 100.0);
  Layout(client);
}

void QDViewStatus::OnPaint(CDC& dc) {
  const RECT client = GetClientRect();
  dc.DrawBitmap(client.right - watermark_.Width(), client.bottom - watermark_.Height(), watermark_);
}
