#pragma once

#include "driversupport/formulas/evaluator.h"
#include "driversupport/formulas/named_formulas.h"
#include "driversupport/formulas/operations.h"

// What the formulas of a report or a screen may use.
struct FormulaRules {
  // Sets the evaluator up for them.
  void ApplyTo(QDEvaluator& evaluator) const;
  // The kinds of variables that the formula wizard offers.
  int WizardFlags() const;

  int flags;                              // QDDriverFlags: a variable must have one
  bool discriminators;                    // whether it may have a tariff filter
  const XmlDocument* formulas = nullptr;  // the named ones
};

// What a formula gives now, with the present values and without a period.
struct FormulaTrial {
  enum Fault { kNone, kEmpty, kSyntax, kCyclic };

  // `wanted` is kNumericOperand or kBooleanOperand; the other one is a fault of syntax. A named
  // formula gives its name, which the rules' formulas must not hold.
  FormulaTrial(const QDWString& text, int wanted, const FormulaRules& rules,
               const wchar_t* name = nullptr);

  bool HasResult() const { return fault == kNone && (code == 0 || code == kProvisional); }
  // For the user: why it has none.
  QDWString Reason() const;

  Fault fault = kNone;
  int syntax_text = 0;  // why, for kSyntax
  // Of the evaluation, when there is no fault.
  int code = 0;  // FormulaError
  double value = 0;
  int type = kNoOperand;
  int unknown_names = 0;
  std::vector<QDToken> variables;  // also those of the named formulas that it uses

 private:
  void AddVariables(const QDEvaluator& formula, NamedFormulas& named);
};
