#include "platform/ui/item_controls.h"

#include <gtest/gtest.h>

#include "platform/ui/dialog.h"
#include "platform/ui/testing/script.h"

namespace {

using namespace ui;

constexpr ListColumn kColumns[] = {{L"Name", 0}, {L"Value", 60, true}};
constexpr Control kControls[] = {
    {1001,
     kList,
     {},
     {.multiple = true, .editLabels = true, .columns = kColumns, .columnCount = 2}},
    {1002, kTree, {}, {.sorted = true}},
    {1003, kTabs},
};
constexpr Template kTable{{300, 200}, kFixedFrame, kControls};

class Items : public CDialog {
 public:
  Items() : CDialog(kTable) {
    OnItem(1001, [this](const Notice& notice) -> LRESULT {
      told.push_back(notice.selected ? notice.item + 1 : -notice.item - 1);
      return 0;
    });
    OnDoubleClick(1001, [this](const Notice& notice) -> LRESULT { return opened = notice.item; });
    On(Event::kKey, 1001, [this](const Notice& notice) -> LRESULT {
      if (notice.key == VK_DELETE) list().DeleteItem(notice.item);
      return notice.key == VK_DELETE;
    });
    On(Event::kExpand, 1002, [this](const Notice& notice) -> LRESULT {
      tree().InsertItem(L"Filled", notice.node);
      return 0;
    });
    On(Event::kEdited, 1001,
       [](const Notice& notice) -> LRESULT { return notice.text[0] != L'.'; });
    OnSelect(Run(1002, 2), [this](const Notice&) -> LRESULT { return ++selections; });
  }
  CListCtrl& list() { return Item<CListCtrl>(1001); }
  CTreeCtrl& tree() { return Item<CTreeCtrl>(1002); }

  bool OnInitDialog() override {
    list().MoveWindow({0, 0, 200, 150});
    tree().MoveWindow({200, 0, 400, 150});
    GetDlgItem(1003)->MoveWindow({0, 150, 400, 300});
    for (int i = 0; i < 4; ++i) list().InsertItem(i, L"Row", -1, 3 - i);
    return true;
  }

  std::vector<int> told;  // rows from 1 on, negative when they lost their selection
  int opened = -1;
  int selections = 0;
};

TEST(List, TellsEveryRowThatChangesItsSelection) {
  Items dialog;
  Script script;
  script.On<Items>([](User& user, Items& d) {
    d.list().Select(0);  // by the program, and told nevertheless
    d.list().Select(2);
    EXPECT_EQ(d.told, (std::vector<int>{1, 3}));
    d.told.clear();
    user.Pick(1001, 1);
    EXPECT_EQ(d.told, (std::vector<int>{-1, -3, 2}));
    user.DoubleClick(1001, 3);
    EXPECT_EQ(d.opened, 3);
    user.Press(VK_DELETE);
    EXPECT_EQ(d.list().GetItemCount(), 3);
    user.Press(VK_ESCAPE);
  });
  dialog.DoModal();
}

TEST(List, ShowsWhereTheKeyboardIsWithoutMakingItLookSelected) {
  Items dialog;
  Script script;
  script.On<Items>([](User& user, Items& d) {
    const auto colour = [&](int row) {
      const RECT place = d.list().GetItemRect(row);
      return d.list().Grab().Pixel(place.right - 10, (place.top + place.bottom) / 2);
    };
    d.list().SetFocus();
    d.list().SetFocusedRow(1);
    EXPECT_EQ(colour(1), colour(2));
    d.list().Select(1);
    EXPECT_NE(colour(1), colour(2));
    user.Press(VK_ESCAPE);
  });
  dialog.DoModal();
}

TEST(List, KeepsSelectionAndFocusWhenSorted) {
  Items dialog;
  ASSERT_TRUE(dialog.Create(nullptr));
  CListCtrl& list = dialog.list();
  list.SetItemText(0, 1, L"last");
  list.Select(0);
  dialog.told.clear();
  list.SortItems([](LPARAM a, LPARAM b) { return static_cast<int>(a - b); });
  EXPECT_EQ(list.GetItemData(0), 0);
  EXPECT_EQ(list.GetItemText(3, 1), L"last");
  EXPECT_EQ(list.GetNextSelected(), 3);
  EXPECT_TRUE(dialog.told.empty());
}

TEST(List, PutsRowsInTheirPlaceWhenSorted) {
  static constexpr Control kRows[] = {{1, kList, {}, {.sorted = true}}};
  CDialog dialog(Template{{100, 100}, kFixedFrame, kRows});
  ASSERT_TRUE(dialog.Create(nullptr));
  auto& list = dialog.Item<CListCtrl>(1);
  for (const wchar_t* text : {L"c", L"a", L"d", L"b", L"a"}) list.InsertItem(0, text);
  QDWString texts;
  for (int i = 0; i < list.GetItemCount(); ++i) texts += list.GetItemText(i);
  EXPECT_EQ(texts, L"aabcd");
}

TEST(List, SelectsNothingInPlaceOfADeletedRow) {
  static constexpr Control kRows[] = {{1, kList}};
  CDialog dialog(Template{{100, 100}, kFixedFrame, kRows});
  ASSERT_TRUE(dialog.Create(nullptr));
  auto& list = dialog.Item<CListCtrl>(1);
  for (int i = 0; i < 3; ++i) list.InsertItem(i, L"Row");
  list.Select(1);
  EXPECT_EQ(list.GetFocusedRow(), 1);
  list.DeleteItem(1);
  EXPECT_EQ(list.GetSelectedCount(), 0);
}

TEST(List, AsksBeforeItTakesAnEditedLabel) {
  Items dialog;
  Script script;
  script.On<Items>([](User& user, Items& d) {
    for (const wchar_t* text : {L"Boiler", L".hidden"}) {
      d.list().EditLabel(0);
      user.EditLabel(text);
      EXPECT_EQ(d.list().GetItemText(0), L"Boiler");
    }
    user.Press(VK_ESCAPE);
  });
  dialog.DoModal();
}

TEST(Tree, FillsAnItemWhenItOpensAndKeepsItsOrder) {
  Items dialog;
  ASSERT_TRUE(dialog.Create(nullptr));
  CTreeCtrl& tree = dialog.tree();
  HTREEITEM second = tree.InsertItem(L"b");
  HTREEITEM first = tree.InsertItem(L"a", nullptr, -1, -1, 7);
  EXPECT_EQ(dialog.selections, 0);
  EXPECT_EQ(tree.GetRootItem(), first);
  EXPECT_EQ(tree.GetNextSiblingItem(first), second);
  tree.SetHasChildren(second, true);
  tree.Expand(second);
  EXPECT_EQ(tree.GetItemText(tree.GetChildItem(second)), L"Filled");
  tree.SelectItem(first);
  EXPECT_EQ(dialog.selections, 1);
  EXPECT_EQ(tree.GetItemData(tree.GetSelectedItem()), 7);
}

TEST(Tree, KeepsItsSelectionWhenTheRoomBesideItIsClicked) {
  Items dialog;
  Script script;
  script.On<Items>([](User& user, Items& d) {
    const auto colour = [&] {
      return d.tree().Grab().Pixel(d.tree().GetClientRect().right - 5, 8);
    };
    const COLORREF plain = colour();
    d.tree().SelectItem(d.tree().InsertItem(L"a"));
    EXPECT_NE(colour(), plain);
    user.ClickAt(1002, {20, d.tree().GetClientRect().bottom - 5});
    EXPECT_NE(colour(), plain);
    user.Press(VK_ESCAPE);
  });
  dialog.DoModal();
}

// Its window goes while the mouse is dragging an item.
class VanishingTree : public CTreeCtrl {
 public:
  bool OnMouseMove(POINT, int) override {
    if (++moves == vanishes_at) GetParent()->DestroyWindow();
    return false;
  }
  bool OnReflect(const Notice& notice, LRESULT&) override {
    drags += notice.event == Event::kDrag;
    return false;
  }
  int vanishes_at = 0;
  int moves = 0;
  int drags = 0;
};

constexpr Kind kVanishingTree{&Make<VanishingTree>, 0};
constexpr Control kVanishing[] = {{1, kVanishingTree}};
constexpr Template kDialog{{100, 100}, kFixedFrame, kVanishing};

int DragsWhenItVanishesAt(int move) {
  CDialog dialog(kDialog);
  EXPECT_TRUE(dialog.Create(nullptr));
  auto& tree = dialog.Item<VanishingTree>(1);
  tree.vanishes_at = move;
  tree.MoveWindow({0, 0, 100, 100});
  tree.InsertItem(L"a");
  User user(dialog);
  user.MouseDown(1, {30, 8});
  user.MouseMove(1, {30, 30}, MK_LBUTTON);
  user.MouseMove(1, {30, 50}, MK_LBUTTON);
  return tree.drags;
}

TEST(Tree, TellsNoDragOnceItsWindowHasGone) {
  EXPECT_EQ(DragsWhenItVanishesAt(0), 1);
  EXPECT_EQ(DragsWhenItVanishesAt(2), 0);
}

TEST(Tabs, TellOnlyWhatTheUserChooses) {
  Items dialog;
  Script script;
  script.On<Items>([](User& user, Items& d) {
    auto& tabs = d.Item<CTabCtrl>(1003);
    tabs.InsertItem(0, L"One");
    tabs.InsertItem(1, L"Two");
    tabs.SetCurSel(1);
    EXPECT_EQ(d.selections, 0);
    user.Pick(1003, 0);
    EXPECT_EQ(d.selections, 1);
    EXPECT_EQ(tabs.GetCurSel(), 0);
    tabs.SetFocus();
    user.Press(VK_RIGHT);
    EXPECT_EQ(tabs.GetCurSel(), 1);
    user.Press(VK_ESCAPE);
  });
  dialog.DoModal();
}

}  // namespace
