#pragma once

#include "plugins/brannoc/modules.h"
#include "usrsupport/selection_dialog.h"

// The inputs of the concentrator and of its modules that serve every kind of use asked for.
class CDlgSelectVarBrannoc : public SelectionDialog {
 public:
  explicit CDlgSelectVarBrannoc(const SelectionCall& call)
      : SelectionDialog(call, kEveryKindAsked) {}

  LRESULT OnNotify(const ui::Notice& notice) override;

  // The id of the modules' tabs behind a main tab; 0 for the concentrator's.
  int ModuleTabsOf(size_t main_tab) const { return ranges_.at(main_tab).tabs; }

 private:
  // What lies behind a main tab.
  struct Range {
    int tabs = 0;
    std::vector<std::vector<int>> controls = {};  // ids by module
    size_t shown = 0;
  };

  Words Note() const override { return {}; }
  void AddPages() override;
  void AddRange(const ModuleRange& modules);
  ui::Arrangement AddModule(const BrannocModule& module, std::vector<int>& controls);
  void ShowModule(const Range& range);

  std::vector<Range> ranges_;
};
