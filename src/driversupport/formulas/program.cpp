#include "driversupport/formulas/program.h"

#include <algorithm>

namespace {

// + - * and /, which Run does itself.
bool IsBasic(int type) { return type >= kTokenAdd && type <= kTokenDivide; }

}  // namespace

void FormulaProgram::Clear() {
  steps_.clear();
  values_.clear();
  types_.clear();
  operands_.clear();
  kept_.clear();
}

void FormulaProgram::Add(const QDToken& token, int place) {
  // No token leaves more than one value; Run begins with one that means nothing.
  values_.resize(place + 2);
  const int type = token.GetType();
  const FormulaOperation& operation = OperationOf(type);
  if (operation.type != kTokenNone) {
    const int error = WrongOperands(operation);
    // Nobody gets to the steps behind an error.
    error == 0 ? AddOperation(operation, place) : AddStep(kRaise, error);
  } else if (type == kTokenNumber) {
    AddStep(type, place, token.GetDoubleValue());
    types_.push_back(kNumericOperand);
  } else if (type == kTokenName || type == kTokenVariable) {
    const auto [known, is_new] = operands_.try_emplace({type, token.GetValue().Text()}, place);
    AddStep(is_new ? type : kAgain, known->second);
    types_.push_back(kNumericOperand);
    kept_.resize(place + 1);
  }
}

void FormulaProgram::AddOperation(const FormulaOperation& operation, int place) {
  const int operands = operation.operands;
  types_.resize(types_.size() - operands);
  const bool condition = operation.type >= kTokenLess && operation.type <= kTokenNot;
  types_.push_back(condition ? kBooleanOperand : kNumericOperand);
  if (operation.changes) return AddStep(kAsk, operation.type);

  const auto is_number = [](const Step& step) { return step.type == kTokenNumber; };
  const auto first = steps_.end() - operands;
  if (std::all_of(first, steps_.end(), is_number)) {
    double numbers[3] = {};
    std::transform(first, steps_.end(), numbers, [](const Step& step) { return step.number; });
    if (CalculateOperation(operation.type, numbers) == 0) {
      steps_.erase(first, steps_.end());
      return AddStep(kTokenNumber, place, numbers[0]);
    }
  } else if (is_number(steps_.back()) && IsBasic(operation.type)) {
    const double number = steps_.back().number;
    if (operation.type != kTokenDivide || number != 0) {
      steps_.pop_back();
      return AddStep(operation.type + kByNumber, place, number);
    }
  }
  AddStep(operation.type, place, 0, operands);
}

void FormulaProgram::AddStep(int type, int place, double number, int operands) {
  steps_.push_back({static_cast<int16_t>(type), static_cast<int16_t>(operands), place, number});
}

int FormulaProgram::WrongOperands(const FormulaOperation& operation) const {
  if (types_.size() < static_cast<size_t>(operation.operands)) return operation.error;
  const auto first = types_.end() - operation.operands;
  const auto conditions = std::count(first, types_.end(), kBooleanOperand);
  bool accepted = false;
  switch (operation.accepts) {
    case FormulaOperands::kNumbers:
      accepted = conditions == 0;
      break;
    case FormulaOperands::kConditions:
      accepted = conditions == operation.operands;
      break;
    case FormulaOperands::kAlike:
      accepted = conditions != 1;
      break;
    case FormulaOperands::kChoice:
      if (*first != kBooleanOperand) return kNoCondition;
      accepted = conditions == 1;
      break;
  }
  return accepted ? 0 : operation.error + 1;
}
