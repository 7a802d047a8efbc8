#include "administration/security/profile_dialog.h"

#include <algorithm>
#include <numeric>

#include "administration/lists_dialog.h"
#include "support/meridane_setup.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"

using namespace ui;

struct QDDlgAuthentifiedProfileSetupTab::Description {
  int text, icon;  // of its tab
  Template table;
  RightKinds first_kind;
  int kinds;
  bool sorts;  // by a click on a column's title

  // The tabs that choose the kind, or the box around the lists.
  int Frame() const { return table.controls[0].ids.first; }
};

namespace {

using Page = QDDlgAuthentifiedProfileSetupTab;

// The ids of a page follow that of its frame: for each role in turn, one for each kind of right.
enum Role { kGrantedLabel, kGranted, kGrant, kRevoke, kAvailableLabel, kAvailable, kRoles };
constexpr Ids IdsOf(Role role, int frame, int kinds) {
  return Run(frame + 1 + role * kinds, kinds);
}

template <int kFrame, int kKinds, bool kBox>
constexpr Control kPageControls[] = {
    {kFrame,
     kKinds > 1 ? kTabs : kGroupBox,
     kBox ? Text(32641) : Caption(),
     {.hidden = kKinds == 1 && !kBox}},
    {IdsOf(kGrantedLabel, kFrame, kKinds), kLabel, Text(33802)},
    {IdsOf(kGranted, kFrame, kKinds), kList, {}, {.multiple = true}},
    {IdsOf(kGrant, kFrame, kKinds), kPushButton, L"<<"},
    {IdsOf(kRevoke, kFrame, kKinds), kPushButton, L">>"},
    {IdsOf(kAvailableLabel, kFrame, kKinds), kLabel, Text(33803)},
    {IdsOf(kAvailable, kFrame, kKinds), kList, {}, {.multiple = true}},
};

template <int kFrame, int kKinds = 1, bool kBox = false>
constexpr Page::Description Describe(int text, int icon, RightKinds first, bool sorts = false) {
  return {text,  icon,   {{500, 240}, kChildPage, kPageControls<kFrame, kKinds, kBox>},
          first, kKinds, sorts};
}

// The pictures of the tool bar, and two more.
enum { kSpecialIcon = 23, kCalculatedIcon };

constexpr Page::Description kPages[] = {
    Describe<5650, 3>(223_text, 4, kDeviceRight, true),
    Describe<5700, 2>(731_text, 6, kScreenRight),
    Describe<5690, 1, true>(32528_text, 17, kReportRight),
    Describe<5680>(32782_text, 19, kEventRight),
    Describe<6100, 1, true>(34089_text, kCalculatedIcon, kCalculatedRight),
    Describe<5713>(33896_text, kSpecialIcon, kSpecialRight, true),
};

enum { kName = 5009, kPageTabs = 5629, kNameLabel = 5720 };

constexpr Control kControls[] = {
    {kNameLabel, kLabel, Text(355)},
    {kName, kEdit, {}, {.limit = 50}},
    {kPageTabs, kTabs},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{740, 340}, kSizingFrame, kControls};

}  // namespace

Page::QDDlgAuthentifiedProfileSetupTab(const Description& description, const GuardedThings& things,
                                       const XmlNode* resources)
    : CDialog(description.table), description_(description) {
  for (int set = 0; set < description.kinds; ++set) {
    const RightKind& kind = KindOfRight(description.first_kind + set);
    sets_.push_back({&kind, {Id(kGranted, set)}, {Id(kAvailable, set), kind.list(things)}});
    LoadResources(sets_.back(), resources);
  }
  for (int set = 0; set < description.kinds; ++set) Bind(set);
  OnSelect(description.Frame(), &Page::ShowSet);
}

int Page::Id(int role, int set) const {
  return IdsOf(static_cast<Role>(role), description_.Frame(), description_.kinds).first + set;
}

void Page::LoadResources(RightSet& set, const XmlNode* resources) {
  std::vector<Guarded>& available = set.available.entries;
  for (const XmlNode* resource : ChildrenAt(resources, L"", L"Resource")) {
    if (resource->Value(L"Type") != set.kind->type) continue;
    const auto entry = std::ranges::find(available, resource->Value(L"Id"), &Guarded::id);
    if (entry == available.end()) continue;
    set.granted.entries.push_back(std::move(*entry));
    available.erase(entry);
  }
}

void Page::SaveResources(XmlNode* resources) const {
  for (const RightSet& set : sets_) {
    for (const Guarded& entry : set.granted.entries) {
      XmlNode& resource = *resources->NewChild(L"Resource");
      resource.SetValue(L"Type", set.kind->type);
      resource.SetValue(L"Id", entry.id);
    }
  }
}

void Page::Bind(int set) {
  const auto bind = [this](Side& from, Side& to, int button) {
    const auto move = [this, &from, &to](const Notice&) -> LRESULT { return Move(from, to), 0; };
    OnClick(button, move);
    OnDoubleClick(from.list, move);
    if (!description_.sorts) return;
    On(Event::kHeader, from.list, [this, &from](const Notice& notice) -> LRESULT {
      from.descending = notice.column == from.sort_column && !from.descending;
      from.sort_column = notice.column;
      Fill(from);
      return 0;
    });
  };
  bind(sets_[set].available, sets_[set].granted, Id(kGrant, set));
  bind(sets_[set].granted, sets_[set].available, Id(kRevoke, set));
}

bool Page::OnInitDialog() {
  const bool devices = sets_[0].kind->picture == 0;
  const CImageList device_pictures = devices ? DevicePictures() : CImageList();
  for (const RightSet& set : sets_) {
    if (sets_.size() > 1) {
      CTabCtrl& tabs = Item<CTabCtrl>(description_.Frame());
      tabs.InsertItem(tabs.GetItemCount(), QDLoadString(set.kind->verb));
    }
    for (const Side* side : {&set.granted, &set.available}) {
      CListCtrl& list = Item<CListCtrl>(side->list);
      list.SetImageList(devices ? device_pictures : Pictures({set.kind->picture}));
      list.InsertColumn(0, QDLoadString(355), 0);
      if (devices) list.InsertColumn(1, QDLoadString(356), 0);
      Fill(*side);
    }
  }
  ShowSet();
  return false;
}

void Page::ShowSet() {
  const int frame = description_.Frame();
  const bool tabs = sets_.size() > 1;
  const int shown = tabs ? std::max(Item<CTabCtrl>(frame).GetCurSel(), 0) : 0;
  for (int role = 0; role < kRoles; ++role) {
    for (int set = 0; set < description_.kinds; ++set) ShowDlgItem(Id(role, set), set == shown);
  }
  constexpr int kButtonWidth = -10;  // millimetres
  const Row lists{
      LabelAbove(Id(kGrantedLabel, shown), Id(kGranted, shown)),
      Sized(kButtonWidth, Column{50, Put(Id(kGrant, shown)), Put(Id(kRevoke, shown)), 50}),
      LabelAbove(Id(kAvailableLabel, shown), Id(kAvailable, shown))};
  if (tabs) {
    Arrange(*this, Column{kBigGap, Row{kSmallGap, lists, kSmallGap}, kSmallGap});
  } else {
    Arrange(*this, GetDlgItem(frame)->IsWindowVisible() ? Box(frame, {lists}) : Cell(lists));
  }
}

// The page's own tabs lie behind its lists.
void Page::OnSize(int width, int height) {
  if (sets_.size() == 1) return;
  RECT place{0, 0, width, height};
  place.Inflate(-QDLayout::smallGap.cx, -QDLayout::smallGap.cy);
  GetDlgItem(description_.Frame())->MoveWindow(place);
}

void Page::Fill(const Side& side) {
  const std::vector<Guarded>& entries = side.entries;
  std::vector<int> order(entries.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, [&](int a, int b) {
    int first = side.sort_column ? CompareNoCase(TypeName(entries[a]), TypeName(entries[b])) : 0;
    if (first == 0) first = CompareNoCase(entries[a].name, entries[b].name);
    return side.descending ? first > 0 : first < 0;
  });
  CListCtrl& list = Item<CListCtrl>(side.list);
  list.DeleteAllItems();
  for (const int index : order) {
    const Guarded& entry = entries[index];
    const bool device = !entry.type.IsEmpty();
    const int row = list.InsertItem(-1, entry.name,
                                    device ? QDMeridaneSetup::DriverIndex(entry.type) : 0, index);
    if (device) list.SetItemText(row, 1, TypeName(entry));
  }
}

void Page::Move(Side& from, Side& to) {
  const CListCtrl& list = Item<CListCtrl>(from.list);
  std::vector<LPARAM> moved;
  for (int row = -1; (row = list.GetNextSelected(row)) >= 0;) {
    moved.push_back(list.GetItemData(row));
    to.entries.push_back(from.entries[moved.back()]);
  }
  if (moved.empty()) return;
  std::ranges::sort(moved, std::greater());
  for (const LPARAM index : moved) from.entries.erase(from.entries.begin() + index);
  modified_ = true;
  Fill(from);
  Fill(to);
}

QDDlgAuthentifiedProfileSetup::QDDlgAuthentifiedProfileSetup(CWnd* parent, XmlNode* profile,
                                                             const XmlNode* profiles,
                                                             const GuardedThings& things)
    : KeepsChanges(kDialog, parent), profile_(profile), profiles_(profiles), things_(things) {
  OnSelect(kPageTabs, &QDDlgAuthentifiedProfileSetup::OnTabChange);
}

bool QDDlgAuthentifiedProfileSetup::OnInitDialog() {
  const QDWString name = profile_->Value(L"Name");
  SetWindowText(QDLoadString(name.IsEmpty() ? 892_text : 893_text));
  SetDlgItemText(kName, name);
  CTabCtrl& tabs = Item<CTabCtrl>(kPageTabs);
  tabs.SetImageList(Pictures({70, 1001, 1638}, 24));
  for (const Page::Description& page : kPages) {
    pages_.Add(tabs, QDLoadString(page.text), page.icon,
               std::make_unique<Page>(page, things_, profile_->Node(L"Resources")));
  }
  Arrange(*this, Column{LabelAbove(kNameLabel, kName), Put(kPageTabs), OkCancel()});
  pages_.ShowSelected();
  return true;
}

bool QDDlgAuthentifiedProfileSetup::IsNameTaken(const wchar_t* name) const {
  return std::ranges::any_of(ChildrenAt(profiles_, L""), [&](const XmlNode* other) {
    return other != profile_ && CompareNoCase(other->Value(L"Name"), name) == 0;
  });
}

bool QDDlgAuthentifiedProfileSetup::HasChanges() const {
  return GetDlgItemText(kName) != profile_->Value(L"Name") ||
         std::ranges::any_of(pages_.All(), &Page::IsModified);
}

void QDDlgAuthentifiedProfileSetup::OnOK() {
  const QDWString name = GetDlgItemText(kName);
  if (name.IsEmpty()) return RefuseField(kName, 894_text);
  if (!IsValidId(name, true)) return RefuseField(kName, 32764_text);
  if (IsNameTaken(name)) return RefuseField(kName, 895_text);
  if (!HasChanges()) return OnCancel();
  profile_->SetValue(L"Name", name);
  profile_->EraseTag(L"Resources");
  XmlNode* resources = profile_->NewChild(L"Resources");
  for (const auto& page : pages_.All()) page->SaveResources(resources);
  EndDialog(IDOK);
}
