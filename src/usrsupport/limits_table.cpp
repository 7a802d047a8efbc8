#include "usrsupport/limits_table.h"

#include "driversupport/variable.h"
#include "tools/format.h"

namespace {

// Keeps the first fault of those it is asked to look for.
class Checker {
 public:
  Checker(const LimitsRow& row, const LimitsRules& rules, const TypedLimits& typed)
      : row_(row), rules_(rules), typed_(typed) {}

  std::optional<LimitFault> Check() {
    if (row_.sides == Sides::kPowerFactor) {
      CheckPowerFactorGroup();
    } else {
      SideBySide() ? CheckSideBySide() : CheckRuleByRule();
    }
    return fault_;
  }

 private:
  bool SideBySide() const { return rules_.side_by_side || row_.side_by_side; }
  double Value(int field) const { return typed_[field].value; }
  double Folded(int field) const { return FoldPowerFactor(Value(field)); }
  void Require(bool holds, int field, int reason) {
    if (!holds && !fault_) fault_ = {static_cast<LimitField>(field), reason};
  }

  void Number(int field) { Require(typed_[field].is_number, field, 349_text); }
  void Percentage(int field) {
    const double value = Value(field);
    Require(value > 0 && (value < 100 || (rules_.accepts_100 && value == 100)), field, 351_text);
  }
  // A side's danger is the field behind its warning.
  void Order(int warning) { Require(Value(warning) <= Value(warning + 1), warning, 352_text); }
  void NominalRange() {
    const double value = Value(kNominal);
    if (row_.nominal == Nominal::kBelow100) Require(value < 100, kNominal, 353_text);
    if (row_.nominal == Nominal::kNotNegative) Require(value >= 0, kNominal, 817_text);
    if (row_.nominal == Nominal::kHarmonic) Require(value >= 0 && value < 100, kNominal, 563_text);
  }

  void CheckRuleByRule() {
    const int fields = FieldsOf(row_.sides);
    for (int field = kNominal; field < fields; ++field) Number(field);
    NominalRange();
    for (int field = kMaxW; field < fields; ++field) Percentage(field);
    for (int warning = kMaxW; warning < fields; warning += 2) Order(warning);
  }

  void CheckSideBySide() {
    Number(kNominal);
    NominalRange();
    for (int warning = kMaxW; warning < FieldsOf(row_.sides); warning += 2) {
      for (const int field : {warning + 1, warning}) {
        Number(field);
        Percentage(field);
      }
      Order(warning);
    }
  }

  // From inductive over 1 to capacitive: MinD, MinW, MaxW, MaxD.
  void CheckPowerFactorGroup() {
    const auto thresholds = [this](int danger, int warning) {
      for (const int field : {danger, warning}) {
        Number(field);
        Require(std::abs(Value(field)) <= 1, field, row_.range_text);
      }
    };
    Number(kNominal);
    if (!SideBySide()) {
      for (int field = kMaxW; field < kLimitFields; ++field) Number(field);
    }
    Require(Value(kNominal) == 0 || Value(kNominal) == 1, kNominal, row_.nominal_text);
    thresholds(kMaxD, kMaxW);
    if (!SideBySide()) thresholds(kMinD, kMinW);
    Require(Folded(kMaxW) <= Folded(kMaxD), kMaxW, 352_text);
    thresholds(kMinD, kMinW);
    Require(Folded(kMinD) <= Folded(kMinW), kMinW, 352_text);
    Require(Folded(kMinW) <= Folded(kMaxW), kMinW, 915_text);
  }

  const LimitsRow& row_;
  const LimitsRules& rules_;
  const TypedLimits& typed_;
  std::optional<LimitFault> fault_;
};

}  // namespace

std::optional<LimitFault> CheckLimitsGroup(const LimitsRow& row, const LimitsRules& rules,
                                           const TypedLimits& typed) {
  return Checker(row, rules, typed).Check();
}

LimitsPage HarmonicLimits(const FormDialog::Tab& tab, const wchar_t* key, int orders,
                          const wchar_t* unit, const LimitsRules& rules) {
  LimitsPage page{tab, {}, L"fundamental=50|low high", rules};
  page.rows.push_back({.key = QDFormat(key, 1),
                       .title = 816_text,
                       .unit = unit,
                       .nominal = Nominal::kNotNegative,
                       .head = 816_text,
                       .block = L"fundamental"});
  for (int order = 2; order <= orders; ++order) {
    page.rows.push_back({.key = QDFormat(key, order),
                         .title = {564_text, order},
                         .unit = L"(%)",
                         .nominal = Nominal::kHarmonic,
                         .head = 562_text,
                         .block = order <= orders / 2 + 1 ? L"low" : L"high"});
  }
  return page;
}
