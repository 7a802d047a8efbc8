#pragma once

#include <vector>

#include "driversupport/formulas/evaluator.h"
#include "driversupport/variable.h"

// What a calculated variable can be used for, as far as all variables can that it is computed of.
constexpr uint32_t kCalculatedVariableUses =
    kFlagDiscriminable | kFlagEvent | kFlagScreen | kFlagReport | kFlagStandard;

// What the variables of a formula lead to, also by way of calculated ones.
struct FormulaReferences {
  // Adds those of an analysed formula. False when a driver or a calculated variable is missing or
  // wrong, or needs itself; what follows it is left out.
  bool Follow(const QDPolaca& formula);

  uint32_t flags = kCalculatedVariableUses;  // that all variables have
  bool devices = false;
  bool starting = false;            // one of them
  bool time = false;                // a formula asks for the hour or the like
  std::vector<QDWString> path;      // the calculated variables on the way to the present one
  std::vector<QDWString> followed;  // and those whose references are known already

 private:
  bool AddReferenceFlags(const QDWString& name);
};
