#pragma once

#include "plugins/virtual/documents.h"
#include "usrsupport/selection_dialog.h"

// The choice among the variables of one group that have every kind of use asked for. Its lines
// scroll when there are more than fit.
class CDlgSelectVarVIRTUAL : public SelectionDialog {
 public:
  enum { kScroll = 4500 };

  explicit CDlgSelectVarVIRTUAL(const SelectionCall& call);

  // -1, without a window, when there is no such variable.
  int DoModal() override;
  bool OnInitDialog() override;
  bool OnMouseWheel(POINT point, int steps) override;

 private:
  struct Line {
    int button, box;
  };

  void AddPages() override;
  void PlaceLines();

  const VariableList variables_;
  std::vector<Line> lines_;
};
