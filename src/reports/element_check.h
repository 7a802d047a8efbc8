#pragma once

#include <set>

#include "reports/formula_trial.h"
#include "reports/text_style.h"

struct TemplateKind;

// The types of warning (QDDebugInfo) that the elements of reports give.
enum ElementWarning {
  kWarnBadDate = 1,
  kWarnNoFormula = 2,
  kWarnUnknownFormula = 3,
  kWarnFormulaSyntax = 4,
  kWarnFormulaVariable = 5,
  kWarnUnknownDateField = 6,
  kWarnNoCondition = 7,
  kWarnConditionSyntax = 8,
  kWarnConditionVariable = 9,
  kWarnNoImage = 10,
  kWarnUnknownImage = 11,
  kWarnEmptyGraph = 44,
  kWarnGraphVariable = 45,
};

// What an element tells its faults to. They become warnings that lead to it.
class ElementCheck {
 public:
  // The types of warning for what can be wrong with a formula.
  struct FormulaWarnings {
    int empty, syntax, unknown_formula, unknown_variable;
  };

  // Looks through every document of that kind behind a progress dialog.
  static void CheckAll(const TemplateKind& kind);

  void Warn(int type, const QDWString& extra = {});
  void WarnOf(int text_id);  // of something that has no type
  // Of a variable that does not exist, or whose own formula is wrong.
  void Variable(const QDWString& name, int warning);
  void Formula(const QDWString& text, int wanted, const FormulaWarnings& warnings);
  void Style(const StyleReference& style);

 private:
  // Years, each with the tariffs that have no day in it.
  using EmptyCalendars = std::set<std::pair<int, std::set<QDWString>>>;

  // The user is told of an empty calendar once, at the first element that needs it.
  ElementCheck(const TemplateKind& kind, QDWString name, EmptyCalendars& empty_calendars)
      : kind_(kind), name_(std::move(name)), empty_calendars_(empty_calendars) {}
  void CheckDocument();
  void Calendars(const std::vector<QDToken>& variables);

  const TemplateKind& kind_;
  const QDWString name_;
  EmptyCalendars& empty_calendars_;
  QDWString element_id_;
  FormulaRules rules_{};
  TextStyles styles_;
};

class QDReportDebugger {
 public:
  // Adds what is wrong with the reports to the list of warnings. Always true.
  bool Debug();
};
