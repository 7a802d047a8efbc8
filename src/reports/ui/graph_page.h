#pragma once

#include "reports/graph_element.h"
#include "reports/ui/font_controls.h"

class QDCardReportGraphProperties : public PropertyPage {
 public:
  enum { kList = 1350, kAdd, kRemove, kPeriodLabel, kPeriod, kValuesLabel, kValues };
  enum { kBackLabel = 1357, kBack, kForeLabel, kFore, kTransparent };
  enum { kTypeLabel = 1362, kType, kColorLabel, kColor, kTextStyle = 1367 };
  enum { kStyleLabel = 1369, kStyle, kWidthLabel, kWidth, kLegends };

  explicit QDCardReportGraphProperties(const PageContext& context);
  bool OnInitDialog() override;

 private:
  using Graph = QDCardReportGraph;

  void BindGraph();
  void BindVariable();
  void InitializeFields() override;
  void ChangeVisibility() override;
  ui::Cell Rows() const override;

  Graph::Variable* SelectedVariable() const;  // or null
  void ShowVariables(int selected);
  void ShowVariable(const Graph::Variable& variable);
  void FillGraphStyle(int type);
  bool AddVariables(Graph& graph);
  void TakeChosenStyle(Graph& graph);
  bool ChooseColor(int swatch, uint32_t& color);
  int ChosenData(int box) const;

  StyleControls styles_;
};

// The seconds that one value of a graph may stand for, below 0 for automatic, and their names.
std::vector<std::pair<int, QDWString>> GraphPeriods();
