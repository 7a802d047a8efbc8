#pragma once

#include "usrsupport/selection_dialog.h"

class CDlgSelectVarCadwel : public SelectionDialog {
 public:
  explicit CDlgSelectVarCadwel(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override;
};

class CDlgSelectVarIlvane : public SelectionDialog {
 public:
  explicit CDlgSelectVarIlvane(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override;
  Words Note() const override { return {}; }
};

// The places of a counter by state and kind, counted and in percent, and what its history holds.
class CDlgParkingCounterSelectVar : public SelectionDialog {
 public:
  explicit CDlgParkingCounterSelectVar(const SelectionCall& call);

 private:
  void AddPages() override;
  bool IsOffered(const wchar_t* code) const override;

  bool Shows(size_t kind) const;
  ui::Cell AddPlaces(int title, const wchar_t* suffix);
  ui::Cell AddLine(const Words& label, const std::function<int(size_t kind)>& add_cell);
  ui::Cell AddHistory();

  const bool without_sensors_;
  const bool in_detail_;  // all states and kinds, of which no history is kept
  int widest_ = 0;        // of the labels
};
