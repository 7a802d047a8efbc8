#pragma once

#include "reports/graph_element.h"
#include "reports/ui/field_page.h"
#include "reports/ui/font_controls.h"

class QDCardReportGraphProperties : public FieldPage {
 public:
  enum { kList = 1350, kAdd, kRemove, kPeriodLabel, kPeriod, kValuesLabel, kValues };
  enum { kBackLabel = 1357, kBack, kForeLabel, kFore, kTransparent };
  enum { kTypeLabel = 1362, kType, kColorLabel, kColor, kTextStyle = 1367 };
  enum { kStyleLabel = 1369, kStyle, kWidthLabel, kWidth, kLegends };

  explicit QDCardReportGraphProperties(const PageContext& context);

 private:
  using Graph = QDCardReportGraph;

  void InitializeFields() override;
  void ChangeVisibility() override;
  ui::Cell Rows() const override;
  PageField::Options OptionsOf(const PageField& field) const override;
  bool AddRows(QDCardControl& element) override;
  const Graph::Variable* SelectedVariable() const;  // or null
  void TakeChosenStyle(Graph& graph);

  StyleControls styles_;
};

// The choice of the seconds that one value of a graph stands for; `automatic` is what an element
// stores in place of them.
PageField::Options GraphPeriods(const wchar_t* automatic);
