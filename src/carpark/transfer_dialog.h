#pragma once

#include <span>

#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/arrange.h"

// A dialog or page whose buttons move the selected rows from one list to another. A row stands for
// an item, which is an index into what the derived class keeps.
class TransferDialog : public CDialog {
 public:
  struct Transfer {
    int from, button, to;
    bool by_double_click = true;
  };

  bool IsChanged() const { return changed_; }

 protected:
  // The transfers outlive the dialog.
  TransferDialog(const ui::Template& table, CWnd* parent, std::span<const Transfer> transfers);

  // Appends the item's row, with the item as its data.
  virtual void AddRow(int list, size_t item) = 0;
  // After the user has moved these.
  virtual void OnMoved(const Transfer&, const std::vector<size_t>& /*items*/) {}

  CListCtrl& List(int id) const { return Item<CListCtrl>(id); }
  // In the order of the rows.
  std::vector<size_t> ItemsOf(int list) const;
  // False when it is not in the first list.
  bool MoveItem(size_t item, int from, int to);
  void UpdateButtons();

  bool changed_ = false;

 private:
  void MoveSelected(const Transfer& transfer);

  const std::span<const Transfer> transfers_;
};

// One whose items are the counters of the car park.
class CounterChoice : public TransferDialog {
 public:
  // Whether a list that it shows names a counter that is gone. OK then writes it without that one.
  bool NamesGoneCounter() const { return names_gone_counter_; }

 protected:
  CounterChoice(const ui::Template& table, CWnd* parent, std::span<const Transfer> transfers,
                const XmlDocument& document, const QDWString& except_id = {});

  void AddRow(int list, size_t item) override;
  // The items that these elements name, but for counters that are gone.
  std::vector<size_t> Referred(const std::vector<XmlNode*>& references);
  // Fills both lists anew: the second with the chosen ones, the first with the others.
  void ShowChoice(int others, int list, const std::vector<size_t>& chosen);
  // Appends an element with the id of each.
  void Refer(XmlNode& parent, const wchar_t* tag, const std::vector<size_t>& items) const;

 private:
  std::vector<const XmlNode*> counters_;
  bool names_gone_counter_ = false;
};

// The element of that tag, made or emptied.
XmlNode& Emptied(XmlNode& parent, const wchar_t* tag);

// Two buttons in the middle of a narrow column between lists.
ui::Cell MoveButtons(int forth, int back);

// Where the pages of a tab control lie in its dialog.
RECT PageArea(const CTabCtrl& tabs);
// Lays controls of that dialog out there.
void ArrangeOnTabs(const CTabCtrl& tabs, const ui::Cell& cells);
void SetTabPictures(CTabCtrl& tabs, std::initializer_list<int> pictures);
