#include "driversupport/formulas/program.h"

#include <algorithm>

namespace {

// + - * and /, which Run does itself.
bool IsBasic(int type) { return type >= kTokenAdd && type <= kTokenDivide; }

}  // namespace

void FormulaProgram::Clear() {
  steps_.clear();
  values_.clear();
  left_.clear();
  operands_.clear();
  kept_.clear();
  has_choices_ = false;
  is_wrong_ = false;
}

void FormulaProgram::Add(const QDToken& token, int place) {
  // No token leaves more than one value, and Run begins with an unused one.
  values_.resize(place + 2);
  const int type = token.GetType();
  const FormulaOperation& operation = OperationOf(type);
  if (operation.type != kTokenNone) {
    if (const int error = WrongOperands(operation)) {
      // The program ends at this step, so no branch may lead past it.
      is_wrong_ = true;
      return AddStep(kRaise, error);
    }
    AddOperation(operation, place);
  } else if (type == kTokenNumber) {
    left_.push_back({kNumericOperand, StepCount()});
    AddStep(type, place, token.GetDoubleValue());
  } else if (type == kTokenName || type == kTokenVariable) {
    const auto [known, is_new] = operands_.try_emplace({type, token.GetValue().Text()}, place);
    left_.push_back({kNumericOperand, StepCount()});
    AddStep(is_new ? type : kAgain, known->second);
    kept_.resize(place + 1);
  }
}

// Whether it is a number and nothing else.
bool FormulaProgram::IsNumber(const Operand& operand) const {
  const auto next = &operand == &left_.back() ? StepCount() : (&operand + 1)->first_step;
  return next == operand.first_step + 1 && steps_[operand.first_step].type == kTokenNumber;
}

void FormulaProgram::AddOperation(const FormulaOperation& operation, int place) {
  const auto operands = left_.end() - operation.operands;
  const int first_step = operands == left_.end() ? StepCount() : operands->first_step;
  const bool is_condition = operation.type >= kTokenLess && operation.type <= kTokenNot;
  const auto is_number = [this](const Operand& operand) { return IsNumber(operand); };
  const bool all_numbers = std::all_of(operands, left_.end(), is_number);
  const bool last_is_number = operands != left_.end() && IsNumber(left_.back());
  if (operation.type == kTokenIf && !all_numbers && !is_wrong_) AddBranches(&*operands);
  left_.erase(operands, left_.end());
  left_.push_back(
      {static_cast<int8_t>(is_condition ? kBooleanOperand : kNumericOperand), first_step});

  if (operation.changes) return AddStep(kAsk, operation.type);
  if (all_numbers) {
    double numbers[3] = {};
    std::transform(steps_.begin() + first_step, steps_.end(), numbers,
                   [](const Step& step) { return step.number; });
    if (CalculateOperation(operation.type, numbers) == 0) {
      steps_.erase(steps_.begin() + first_step, steps_.end());
      return AddStep(kTokenNumber, place, numbers[0]);
    }
  } else if (last_is_number && IsBasic(operation.type)) {
    const double number = steps_.back().number;
    if (operation.type != kTokenDivide || number != 0) {
      steps_.pop_back();
      return AddStep(operation.type + kByNumber, place, number);
    }
  }
  if (operation.type != kTokenIf || is_wrong_)
    AddStep(operation.type, place, 0, operation.operands);
}

// Behind the condition a step leads to the second branch, and behind the first one to its end.
void FormulaProgram::AddBranches(const Operand* operands) {
  const int first = operands[1].first_step, second = operands[2].first_step;
  const auto passing = [](int type, int steps) {
    return Step{static_cast<int16_t>(type), 0, steps, 0};
  };
  steps_.insert(steps_.begin() + second, passing(kLeave, StepCount() - second));
  steps_.insert(steps_.begin() + first, passing(kChoose, second - first + 1));
  has_choices_ = true;
}

void FormulaProgram::AddStep(int type, int place, double number, int operands) {
  steps_.push_back({static_cast<int16_t>(type), static_cast<int16_t>(operands), place, number});
}

int FormulaProgram::WrongOperands(const FormulaOperation& operation) const {
  if (left_.size() < static_cast<size_t>(operation.operands)) return operation.error;
  const auto first = left_.end() - operation.operands;
  const auto conditions = std::ranges::count(first, left_.end(), kBooleanOperand, &Operand::type);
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
      if (first->type != kBooleanOperand) return kNoCondition;
      accepted = conditions == 1;
      break;
  }
  return accepted ? 0 : operation.error + 1;
}
