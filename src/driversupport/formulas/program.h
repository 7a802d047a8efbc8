#pragma once

#include <map>
#include <vector>

#include "driversupport/formulas/arithmetic.h"
#include "driversupport/formulas/operations.h"

// A formula as the steps that compute it. What can be known beforehand is worked out when the steps
// are added: parts of constants alone, and whether each operation gets the operands that it takes.
// A name or variable that comes several times is asked for once, and so has one value throughout.
class FormulaProgram {
 public:
  void Clear();
  // Adds the next token in Polish notation. `place` is what Run will call it by.
  void Add(const QDToken& token, int place);

  // Whether the value is known without Run; gives it then.
  bool IsConstant(double& value, int& type) const {
    if (steps_.size() != 1 || steps_[0].type != kTokenNumber) return false;
    value = steps_[0].number;
    type = types_[0];
    return true;
  }
  // Computes the value and its QDTokenValueType, or returns an error code and leaves both alone.
  // What comes from outside the formula is asked of
  //   int Operand(int place, double& number): a name or variable. Ends with the code unless 0.
  //   double Function(int type): a function whose result changes.
  //   int OutsideDomain(int code, int place): the code to end with, when an operation cannot take
  //     its operands.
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

  void AddOperation(const FormulaOperation& operation, int place);
  void AddStep(int type, int place, double number = 0, int operands = 0);
  int WrongOperands(const FormulaOperation& operation) const;

  std::vector<Step> steps_;
  std::vector<double> values_;
  std::vector<int8_t> types_;                             // of the values that the steps leave
  std::map<std::pair<int, std::wstring>, int> operands_;  // the first place of each
  std::vector<double> kept_;                              // their values, by place
};

template <typename Outside>
int FormulaProgram::Run(Outside& outside, double& value, int& type) {
  // The last value is kept apart from those below it.
  double* below = values_.data();
  double last = 0;
  for (const Step& step : steps_) {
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
      case kTokenName:
      case kTokenVariable: {
        *below++ = last;
        const int code = outside.Operand(step.place, last);
        if (code != 0) return code;
        kept_[step.place] = last;
        break;
      }
      case kAgain:
        *below++ = last;
        last = kept_[step.place];
        break;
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
  if (types_.empty()) return kNothingLeft;
  value = last;
  type = types_.back();
  return 0;
}
