#include "carpark/setup_dialog.h"

#include "carpark/counter_dialog.h"
#include "carpark/display_dialogs.h"
#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDlgParkingSetup;

constexpr ListColumn kColumns[] = {{Text(355)}, {Text(487)}};
constexpr Traits Columns(int count) {
  return {.sorted = true, .multiple = true, .columns = kColumns, .columnCount = count};
}
constexpr Control kControls[] = {
    {Dialog::kTabs, kTabs},
    {Dialog::kCounters, kList, {}, Columns(1)},
    {Dialog::kDisplays, kList, {}, Columns(2)},
    {Dialog::kAdd, kImageButton, Text(378), {.image = 152}},
    {Dialog::kModify, kImageButton, Text(379), {.image = 84}},
    {Dialog::kDelete, kImageButton, Text(380), {.image = 153}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{320, 260}, kSizingFrame, kControls, Text(34029)};

}  // namespace

Dialog::QDDlgParkingSetup(CWnd* parent, XmlDocument* document)
    : KeepsChanges(kDialog, parent),
      document_(*document),
      counters_(NodeOrNew(*document->Root(), L"counters")),
      displays_(NodeOrNew(*document->Root(), L"displays")),
      ilvanes_(NodeOrNew(*document->Root(), L"ilvanes")) {
  OnSelect(kTabs, &Dialog::OnSelchangeParkingTab);
  OnClick(kAdd, &Dialog::OnParkingAdd);
  OnClick(kModify, &Dialog::OnParkingModify);
  OnClick(kDelete, &Dialog::OnParkingRemove);
  for (const int list : {kCounters, kDisplays}) {
    OnItem(list, &Dialog::UpdateButtons);
    OnDoubleClick(list, &Dialog::OnParkingModify);
  }
}

bool Dialog::OnInitDialog() {
  auto& tabs = Item<CTabCtrl>(kTabs);
  SetTabPictures(tabs, {1812, 1811});
  tabs.InsertItem(0, QDLoadString(487), 0);
  tabs.InsertItem(1, QDLoadString(34000), 1);
  Arrange(*this, Column{Put(kTabs), OkCancel()});
  OnSelchangeParkingTab();
  return true;
}

void Dialog::OnSize(int, int) {
  if (!GetDlgItem(IDCANCEL)) return;
  const Row buttons =
      ShowsCounters() ? Row{Put(kAdd), Put(kModify), Put(kDelete)} : Row{33, Put(kModify), 33};
  ArrangeOnTabs(Item<CTabCtrl>(kTabs), Column{Put(kCounters), Put(kDisplays), buttons});
}

void Dialog::OnSelchangeParkingTab() {
  for (const int id : {kCounters, kAdd, kDelete}) ShowDlgItem(id, ShowsCounters());
  ShowDlgItem(kDisplays, !ShowsCounters());
  UpdateList();
  OnSize(0, 0);
}

QDWString Dialog::CountersOf(const XmlNode& display) const {
  std::vector<QDWString> names;
  for (const XmlNode* reference : ChildrenAt(&display, L"counters")) {
    const XmlNode* counter = counters_.NodeV(L"counter?id=%s?", reference->Value().Text());
    if (counter) names.push_back(counter->Value(L"name"));
  }
  if (names.size() < 2) return names.empty() ? QDWString() : names.front();
  return QDFormat(names.size() == 2 ? L"( %s + %s )" : L"( %s + ... + %s )", names.front().Text(),
                  names.back().Text());
}

void Dialog::UpdateList() {
  CListCtrl& list = List();
  const auto add = [&](XmlNode* element, const wchar_t* name) {
    return list.InsertItem(-1, element->Value(name), -1, reinterpret_cast<LPARAM>(element));
  };
  list.DeleteAllItems();
  if (ShowsCounters()) {
    for (XmlNode* counter : counters_.Childs()) add(counter, L"name");
  } else {
    for (XmlNode* one : displays_.Childs()) list.SetItemText(add(one, L"id"), 1, CountersOf(*one));
    for (XmlNode* one : ilvanes_.Childs()) {
      list.SetItemText(add(one, L"id"), 1, driver_type::kTalvery);
    }
  }
  UpdateButtons();
}

void Dialog::UpdateButtons() {
  const int selected = List().GetSelectedCount();
  EnableDlgItem(kModify, selected == 1);
  EnableDlgItem(kDelete, selected > 0);
}

std::vector<XmlNode*> Dialog::Selected() const {
  std::vector<XmlNode*> elements;
  for (int row = -1; (row = List().GetNextSelected(row)) >= 0;) {
    elements.push_back(reinterpret_cast<XmlNode*>(List().GetItemData(row)));
  }
  return elements;
}

void Dialog::NoteChange() {
  changed_ = true;
  UpdateList();
}

int Dialog::Edit(XmlNode* element) {
  if (ShowsCounters()) return QDDlgParkingCounterSetup(this, element, &document_).DoModal();
  if (std::ranges::count(ChildrenAt(&ilvanes_, L""), element)) {
    return QDDlgParkingIlvaneSetup(this, element, &document_).DoModal();
  }
  return QDDlgParkingDisplaySetup(this, element, &document_).DoModal();
}

void Dialog::OnParkingAdd() {
  XmlNode* counter = counters_.NewChild(L"counter");
  counter->SetValue(L"id", NewGuidText());
  counter->SetValue(L"parkId", QDFormat(L"%08X", GetNewId()));
  if (Edit(counter) == IDOK) return NoteChange();
  counters_.RemoveChild(counter);
}

void Dialog::OnParkingModify() {
  const std::vector<XmlNode*> selected = Selected();
  if (!selected.empty() && Edit(selected.front()) == IDOK) NoteChange();
}

void Dialog::OnParkingRemove() {
  if (!Confirm(this, 34056_text)) return;
  for (XmlNode* counter : Selected()) counters_.RemoveChild(counter);
  NoteChange();
}
