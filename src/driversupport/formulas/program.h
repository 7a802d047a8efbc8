#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <vector>

#include "driversupport/formulas/arithmetic.h"
#include "driversupport/formulas/operations.h"

// A formula as the steps that compute it. What can be known beforehand is worked out when the steps
// are added: parts of constants alone, and whether each operation gets the operands that it takes.
// A name or variable that comes several times is asked for once, and so has one value throughout.
// Of an "if" only the branch that is chosen is computed.
class FormulaProgram {
 public:
  void Clear();
  // Adds the next token in Polish notation. `place` is what Run will call it by.
  void Add(const QDToken& token, int place);

  // Whether the value is known without Run; gives it then.
  bool IsConstant(double& value, int& type) const {
    if (steps_.size() != 1 || steps_[0].type != kTokenNumber) return false;
    value = steps_[0].number;
    type = left_[0].type;
    return true;
  }
  // Whether each operation gets the operands that it takes, and one value is left.
  bool IsSound() const { return !is_wrong_ && left_.size() == 1; }
  // Computes the value and its QDTokenValueType, or returns an error code and leaves both alone.
  // What comes from outside the formula is asked of
  //   int Operand(int place, double& number): a name or variable. Ends with the code unless 0.
  //   double Function(int type): a function whose result changes.
  //   int OutsideDomain(int code, int place): the code to end with, when an operation cannot take
  //     its operands.
  //   int PassOver(int place): a name or variable of a branch that is not chosen. Ends with the
  //     code unless 0.
  template <typename Outside>
  int Run(Outside& outside, double& value, int& type);

 private:
  struct Step {
    int16_t type;  // a QDTokenType, or one of those below
    int16_t operands;
    int place;
    double number;
  };
  // Close to the other types, for Run to tell all of them apart by one table.
  static constexpr int kByNumber = 70;  // added to an operation whose second operand is `number`
  static constexpr int kAgain = 80;     // the name or variable of `place`
  static constexpr int kAsk = 81;       // for the function that `place` is
  static constexpr int kRaise = 82;     // the code that `place` is
  // The branches of an "if" begin with a step that passes over the `place` steps behind it:
  static constexpr int kChoose = 83;  // unless the condition holds
  static constexpr int kLeave = 84;   // always, as the first branch was chosen

  // A value that the steps leave, and the first step that it is computed with.
  struct Operand {
    int8_t type;
    int first_step;
  };

  void AddOperation(const FormulaOperation& operation, int place);
  int StepCount() const { return static_cast<int>(steps_.size()); }
  bool IsNumber(const Operand& operand) const;
  void AddBranches(const Operand* operands);
  void AddStep(int type, int place, double number = 0, int operands = 0);
  int WrongOperands(const FormulaOperation& operation) const;

  std::vector<Step> steps_;
  std::vector<double> values_;
  std::vector<Operand> left_;                             // what the steps leave
  std::map<std::pair<int, std::wstring>, int> operands_;  // the first place of each
  std::vector<double> kept_;                              // their values, by place
  bool has_choices_ = false;
  bool is_wrong_ = false;  // it ends with an error, whatever the values
};

template <typename Outside>
int FormulaProgram::Run(Outside& outside, double& value, int& type) {
  // The last value is kept apart from those below it.
  double* below = values_.data();
  double last = 0;
  // What is first asked for in a branch that is passed over has no value yet.
  constexpr double kNotAsked = std::numeric_limits<double>::quiet_NaN();
  if (has_choices_) std::ranges::fill(kept_, kNotAsked);
  const Step* const end = steps_.data() + steps_.size();
  for (const Step* at = steps_.data(); at != end; ++at) {
    const Step& step = *at;
    switch (step.type) {
      case kTokenNumber:
        *below++ = last;
        last = step.number;
        break;
      case kTokenAdd:
        last = *--below + last;
        break;
      case kTokenSubtract:
        last = *--below - last;
        break;
      case kTokenMultiply:
        last = *--below * last;
        break;
      case kTokenDivide:
        if (last == 0) return outside.OutsideDomain(kDivisionByZero, step.place);
        last = *--below / last;
        break;
      case kTokenSqrt:
        if (last < 0) return outside.OutsideDomain(kNegativeRoot, step.place);
        last = std::sqrt(last);
        break;
      case kTokenAbs:
        last = std::fabs(last);
        break;
      case kTokenAdd + kByNumber:
        last += step.number;
        break;
      case kTokenSubtract + kByNumber:
        last -= step.number;
        break;
      case kTokenMultiply + kByNumber:
        last *= step.number;
        break;
      case kTokenDivide + kByNumber:
        last /= step.number;
        break;
      case kAgain:
        if (!std::isnan(kept_[step.place])) {
          *below++ = last;
          last = kept_[step.place];
          break;
        }
        [[fallthrough]];
      case kTokenName:
      case kTokenVariable: {
        *below++ = last;
        const int code = outside.Operand(step.place, last);
        if (code != 0) return code;
        kept_[step.place] = last;
        break;
      }
      case kChoose:
      case kLeave: {
        const bool holds = last == 1;
        if (step.type == kChoose) last = *--below;
        if (step.type == kChoose && holds) break;
        for (const Step* const branch_end = at + step.place; at != branch_end;) {
          const bool is_operand = (++at)->type == kTokenName || at->type == kTokenVariable;
          if (const int code = is_operand ? outside.PassOver(at->place) : 0) return code;
        }
        break;
      }
      case kAsk:
        *below++ = last;
        last = outside.Function(step.place);
        break;
      case kRaise:
        return step.place;
      default: {
        *below = last;
        below += 1 - step.operands;
        const int code = CalculateOperation(step.type, below);
        if (code != 0) return outside.OutsideDomain(code, step.place);
        last = *below;
      }
    }
  }
  if (left_.empty()) return kNothingLeft;
  value = last;
  type = left_.back().type;
  return 0;
}
