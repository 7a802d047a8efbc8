#pragma once

#include <map>
#include <optional>

#include "documentsupport/calendar_period.h"
#include "driversupport/logged/logger_data.h"
#include "reports/formula_trial.h"

// The formulas of a document, each analysed once. Used by one thread at a time.
class AnalysedFormulas {
 public:
  struct Formula {
    QDEvaluator evaluator;
    int type;  // what AnalizeExpression said
  };

  explicit AnalysedFormulas(const FormulaRules& rules) : rules_(rules) {}
  Formula& Get(const QDWString& text);
  // The device variables of these formulas and of all named ones that they lead to, each once.
  std::vector<QDWString> VariablesOf(std::vector<QDWString> texts);

 private:
  const FormulaRules rules_;
  std::map<QDWString, Formula> formulas_;
};

// What the elements of a page get their values from, for one state.
class ElementValues {
 public:
  // The present values. The period may be invalid.
  explicit ElementValues(AnalysedFormulas& formulas, const TimeRange& period = {})
      : formulas_(formulas), period_(period) {}
  // From now on those stored for the period, summed up. They are loaded here, once.
  void UseStored(const std::vector<QDWString>& variables);

  const TimeRange& Period() const { return period_; }
  // Nothing when the formula has no result. With `missing_is_zero` a variable without a stored
  // value does not keep it from one.
  std::optional<double> Number(const QDWString& formula, bool missing_is_zero = false);
  bool Holds(const QDWString& condition);

 private:
  std::optional<double> Evaluate(const QDWString& text, int wanted, bool missing_is_zero);

  AnalysedFormulas& formulas_;
  const TimeRange period_;
  QDLoggerInfo places_;
  QDLoggerData::CRecordGroup sums_{&places_};
  std::optional<QDLoggerData::CDataRecord> record_;
};
