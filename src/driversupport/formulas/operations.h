#pragma once

#include <span>

#include "driversupport/formulas/token.h"

// What an operation accepts as operands.
enum class FormulaOperands : uint8_t {
  kNumbers,
  kConditions,
  kAlike,   // two of one kind, whichever
  kChoice,  // a condition and two numbers
};

// Of what stands before its operands: signs, and functions above them.
constexpr int8_t kPrefixPriority = 7;
constexpr int8_t kFunctionPriority = 8;

// An operator or a function: how it is written, how it binds and what it takes. One row says it
// all, but for what it computes.
struct FormulaOperation {
  int type = kTokenNone;  // a QDTokenType
  const wchar_t* name = nullptr;
  int8_t priority = 0;  // what binds more has a higher one
  int8_t operands = 0;
  FormulaOperands accepts = FormulaOperands::kNumbers;
  // The error code when operands are missing; the next one means that they are of the wrong kind.
  int8_t error = 0;
  // Whether the result may be another one each time.
  bool changes = false;
};

// The codes that are not those of missing or wrong operands. QDEvaluator::ErrorMsg has their texts.
enum FormulaError : int {
  kUnusableVariable = 1,
  kDivisionByZero = 10,
  kNegativeRoot = 17,
  kLogarithmOfNothing = 20,
  kArcSineDomain = 31,
  kArcCosineDomain = 34,
  kUndefinedNames = 40,
  kNothingLeft = 41,
  kWrongFormula = 43,
  kProvisional = 62,
  kNoCondition = 71,
  kModuloZero = 74,
  kNotFinite = 81,
};

// Of that QDTokenType; one of kTokenNone for what is no operator or function.
const FormulaOperation& OperationOf(int type);

// The functions in the order in which they are offered.
std::span<const FormulaOperation> FormulaFunctions();
