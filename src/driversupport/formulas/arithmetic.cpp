#include "driversupport/formulas/arithmetic.h"

#include <cmath>
#include <numbers>

#include "driversupport/formulas/operations.h"
#include "tools/numbers.h"

namespace {

// Rounding gives zeros with a minus sign; nobody wants to see it.
double PlainZero(double x) { return x + 0.0; }

}  // namespace

int CalculateOperation(int type, double* operands) {
  double& a = operands[0];
  switch (type) {
    case kTokenAdd:
      a += operands[1];
      break;
    case kTokenSubtract:
      a -= operands[1];
      break;
    case kTokenMultiply:
      a *= operands[1];
      break;
    case kTokenDivide:
      if (operands[1] == 0) return kDivisionByZero;
      a /= operands[1];
      break;
    case kTokenPower:
      a = std::pow(a, operands[1]);
      if (std::isnan(a)) return kNegativeRoot;
      break;
    case kTokenNegate:
      a = -a;
      break;

    case kTokenLess:
      a = a < operands[1];
      break;
    case kTokenGreater:
      a = a > operands[1];
      break;
    case kTokenLessEqual:
      a = a <= operands[1];
      break;
    case kTokenGreaterEqual:
      a = a >= operands[1];
      break;
    case kTokenEqual:
      a = a == operands[1];
      break;
    case kTokenNotEqual:
      a = a != operands[1];
      break;
    case kTokenAnd:
      a = a == 1 && operands[1] == 1;
      break;
    case kTokenOr:
      a = a == 1 || operands[1] == 1;
      break;
    case kTokenNot:
      a = a == 0;
      break;

    case kTokenSqrt:
      if (a < 0) return kNegativeRoot;
      a = std::sqrt(a);
      break;
    case kTokenLog:
    case kTokenLog10:
      if (a <= 0) return kLogarithmOfNothing;
      a = type == kTokenLog ? std::log(a) : std::log10(a);
      break;
    case kTokenExp:
      a = std::exp(a);
      break;
    case kTokenSin:
      a = std::sin(a);
      break;
    case kTokenCos:
      a = std::cos(a);
      break;
    case kTokenTan:
      a = std::tan(a);
      break;
    case kTokenAsin:
      if (a < -1 || a > 1) return kArcSineDomain;
      a = std::asin(a);
      break;
    case kTokenAcos:
      if (a < -1 || a > 1) return kArcCosineDomain;
      a = std::acos(a);
      break;
    case kTokenAtan:
      a = std::atan(a);
      break;
    case kTokenAtan2:
      a = std::atan2(a, operands[1]);
      break;
    case kTokenRound:
      a = PlainZero(FormatNumber(a, 0));
      break;
    case kTokenTrunc:
      a = PlainZero(std::trunc(a));
      break;
    case kTokenMod:
      if (std::trunc(operands[1]) == 0) return kModuloZero;
      a = PlainZero(std::fmod(std::trunc(a), std::trunc(operands[1])));
      break;
    case kTokenAbs:
      a = std::fabs(a);
      break;
    case kTokenMax:
      a = a > operands[1] ? a : operands[1];
      break;
    case kTokenMin:
      a = a < operands[1] ? a : operands[1];
      break;
    case kTokenIf:
      a = a == 1 ? operands[1] : operands[2];
      break;

    case kTokenPi:
      a = std::numbers::pi;
      break;
    case kTokenE:
      a = std::numbers::e;
      break;
  }
  return 0;
}
