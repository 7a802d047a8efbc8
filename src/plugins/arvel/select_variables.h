#pragma once

#include "driversupport/devices/arvel/arvel.h"
#include "plugins/arvel/quantities.h"
#include "usrsupport/selection_dialog.h"

// The analyser's variables, on a page for each family.
class CDlgSelectVarArvel : public SelectionDialog {
 public:
  // Without `lock_initial` it edits the list of the memory card: it offers all that the card can
  // store, and gives back all that are ticked.
  explicit CDlgSelectVarArvel(const SelectionCall& call, bool lock_initial = true);

  // Cancelled at once when no page has the kinds asked for.
  int DoModal() override;

 private:
  void AddPages() override;
  bool IsOffered(const wchar_t* code) const override;

  Grid GeneralGrid() const;
  Grid TariffGrid(std::span<const arvel::Quantity> rows, const std::vector<int>& kinds) const;
  void AddInputs(const Words& caption, std::initializer_list<std::pair<int, Words>> families);
  Group AddInputBoxes(const std::vector<VariableChoice>& inputs, const Words& title);

  QDDriverDeviceArvel& analyser_;
};
