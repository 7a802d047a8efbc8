#include "carpark/transfer_dialog.h"

using namespace ui;

TransferDialog::TransferDialog(const Template& table, CWnd* parent,
                               std::span<const Transfer> transfers)
    : CDialog(table, parent), transfers_(transfers) {
  for (const Transfer& transfer : transfers) {
    const Handler move = [this, &transfer](const Notice&) {
      MoveSelected(transfer);
      return 0;
    };
    OnClick(transfer.button, move);
    if (transfer.by_double_click) OnDoubleClick(transfer.from, move);
    OnItem(transfer.from, &TransferDialog::UpdateButtons);
  }
}

std::vector<size_t> TransferDialog::ItemsOf(int list) const {
  std::vector<size_t> items;
  for (int row = 0; row < List(list).GetItemCount(); ++row) {
    items.push_back(List(list).GetItemData(row));
  }
  return items;
}

bool TransferDialog::MoveItem(size_t item, int from, int to) {
  const int row = List(from).FindItemData(static_cast<LPARAM>(item));
  if (row < 0) return false;
  List(from).DeleteItem(row);
  AddRow(to, item);
  return true;
}

void TransferDialog::UpdateButtons() {
  for (const Transfer& transfer : transfers_) {
    EnableDlgItem(transfer.button, List(transfer.from).GetSelectedCount() > 0);
  }
}

void TransferDialog::MoveSelected(const Transfer& transfer) {
  const CListCtrl& from = List(transfer.from);
  std::vector<size_t> items;
  for (int row = -1; (row = from.GetNextSelected(row)) >= 0;)
    items.push_back(from.GetItemData(row));
  if (items.empty()) return;
  for (const size_t item : items) MoveItem(item, transfer.from, transfer.to);
  changed_ = true;
  OnMoved(transfer, items);
  UpdateButtons();
}

CounterChoice::CounterChoice(const Template& table, CWnd* parent,
                             std::span<const Transfer> transfers, const XmlDocument& document,
                             const QDWString& except_id)
    : TransferDialog(table, parent, transfers),
      counters_(ChildrenAt(document.Root(), L"counters", L"counter")) {
  std::erase_if(counters_, [&](const XmlNode* one) { return one->Value(L"id") == except_id; });
}

void CounterChoice::AddRow(int list, size_t item) {
  List(list).InsertItem(-1, counters_[item]->Value(L"name"), -1, static_cast<LPARAM>(item));
}

std::vector<size_t> CounterChoice::Referred(const std::vector<XmlNode*>& references) {
  std::vector<size_t> items;
  for (const XmlNode* reference : references) {
    const auto found = std::ranges::find(counters_, reference->Value(),
                                         [](const XmlNode* one) { return one->Value(L"id"); });
    if (found != counters_.end()) {
      items.push_back(found - counters_.begin());
    } else {
      names_gone_counter_ = true;
    }
  }
  return items;
}

void CounterChoice::ShowChoice(int others, int list, const std::vector<size_t>& chosen) {
  for (const int id : {others, list}) List(id).DeleteAllItems();
  for (size_t item = 0; item < counters_.size(); ++item) {
    AddRow(std::ranges::count(chosen, item) ? list : others, item);
  }
  UpdateButtons();
}

void CounterChoice::Refer(XmlNode& parent, const wchar_t* tag,
                          const std::vector<size_t>& items) const {
  for (const size_t item : items) parent.NewChild(tag)->SetValue(counters_[item]->Value(L"id"));
}

XmlNode& Emptied(XmlNode& parent, const wchar_t* tag) {
  XmlNode& node = NodeOrNew(parent, tag);
  node.Reset();
  return node;
}

Cell MoveButtons(int forth, int back) {
  constexpr int kWidth = -12;  // millimetres
  return Sized(kWidth, Column{50, Put(forth), Put(back), 50});
}

RECT PageArea(const CTabCtrl& tabs) {
  const RECT around = tabs.GetRectIn(*tabs.GetParent());
  RECT area = tabs.PageRect();
  area.Offset(around.left, around.top);
  return area;
}

void ArrangeOnTabs(const CTabCtrl& tabs, const Cell& cells) {
  RECT room = PageArea(tabs);
  room.Inflate(-QDLayout::smallGap.cx, -QDLayout::smallGap.cy);
  ArrangePart(*tabs.GetParent(), cells).place(room);
}

void SetTabPictures(CTabCtrl& tabs, std::initializer_list<int> pictures) {
  const CBitmap first = CBitmap::Load(*pictures.begin());
  CImageList images(first.Width(), first.Height());
  for (const int picture : pictures) images.Add(CBitmap::Load(picture));
  tabs.SetImageList(images);
}
