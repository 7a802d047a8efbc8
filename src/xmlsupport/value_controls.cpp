#include "xmlsupport/value_controls.h"

#include <cmath>

#include "driversupport/variable.h"
#include "driversupport/variable_names.h"

using namespace screen;

namespace {

constexpr uint32_t kSelectable = kFlagsLogged & ~kFlagReport;  // for tables and graphs

void WriteIdentity(QDScreenWriter& out, const Shown& variable) {
  out.Text("id", variable.name);
  out.Number("type", static_cast<int>(variable.flags));
  out.Flag("isSelectionable", variable.flags & kSelectable);
}

void WriteScale(QDScreenWriter& out, const Shown& variable) {
  out.Number("factor", variable.factor);
  out.Number("decimals", variable.decimals);
}

// Three decimals, and more where these would move it: 2.7 kW shown in MW are 0.0027.
void WriteBound(QDScreenWriter& out, std::string_view tag, double bound) {
  constexpr int kMostDecimals = 12;
  int decimals = 3;
  for (double digits = bound * 1000; decimals < kMostDecimals; ++decimals, digits *= 10) {
    if (std::abs(digits - std::round(digits)) <= std::abs(digits) / 1000) break;
  }
  out.Real(tag, bound, decimals);
}

void WriteZones(QDScreenWriter& out, const std::vector<Zone>& zones, int mode, bool is_bar) {
  for (const Zone& one : zones) {
    const auto zone = out.Open("zone");
    if (one.begin) WriteBound(out, "begin", *one.begin);
    if (one.end) WriteBound(out, "end", *one.end);
    if (one.bar && is_bar) out.Colour("barColor", *one.bar);
    if (one.text) out.Colour("textColor", *one.text);
    if (one.back) out.Colour("backColor", *one.back);
  }
  if (!zones.empty()) return;
  const auto zone = out.Open("zone");
  if (mode & kPowerFactor) {
    out.Word("begin", "0.0");
    out.Word("end", "2.0");
  }
  if (is_bar) out.Colour("barColor", kGreen);
  out.Colour("textColor", kBlack);
}

// A bar needs ends. A number has none: it is red however far out it lies.
void AddLimitZones(std::vector<Zone>& zones, const Limits& limits, int factor, bool is_bar) {
  if (limits.nominal == 0) return;
  const bool power_factor = limits.kinds & kPowerFactor;
  const double scale = power_factor ? 1 : std::pow(10.0, factor);
  const double nominal = limits.nominal * scale;
  const auto bound = [&](double limit, int side) {
    if (power_factor) return FoldPowerFactor(limit);
    return limits.kinds & kInPercent ? nominal + side * std::abs(nominal) * limit / 100
                                     : limit * scale;
  };
  const auto outer = [&](double danger, double end_of_scale) -> std::optional<double> {
    if (power_factor) return end_of_scale;
    return is_bar ? std::optional(danger + 0.25 * (danger - nominal)) : std::nullopt;
  };
  const bool lower = power_factor || limits.kinds & kLowerLimits;
  const bool upper = power_factor || limits.kinds & kUpperLimits;
  const double low = bound(limits.min_danger, -1), warn_low = bound(limits.min_warning, -1);
  const double high = bound(limits.max_danger, 1), warn_high = bound(limits.max_warning, 1);

  if (lower) zones.push_back({outer(low, 0), low, kRed, kWhite, kRed});
  if (lower && warn_low != low) zones.push_back({low, warn_low, kYellow, kBlack, kYellow});
  if (upper && warn_high != high) zones.push_back({warn_high, high, kYellow, kBlack, kYellow});
  if (upper) zones.push_back({high, outer(high, 2), kRed, kWhite, kRed});
  if (!lower && !upper) return;
  zones.push_back({lower ? warn_low : warn_high - 0.25 * std::abs(warn_high),
                   upper ? warn_high : warn_low + 0.25 * std::abs(warn_low), kGreen, kBlack});
}

}  // namespace

void QDDriverControlValue::AddVariable(const Shown& variable, bool numeric) {
  if (variable.name.IsEmpty()) return;
  QDWString filter, parameter, device, code;
  SplitFilterDriverVariable(variable.name, filter, parameter, device, code);
  variable_ = variable;
  digital_ = !numeric && (code.StartsWith(L"DO") || code.StartsWith(L"DI"));
}

void QDDriverControlValue::AddDigitalVariable(const QDWString& name, uint32_t flags) {
  if (name.IsEmpty()) return;
  variable_ = {name, flags, 0, 0};
  digital_ = true;
}

bool QDDriverControlValue::AddCondition(const QDWString& variable, std::optional<double> begin,
                                        std::optional<double> end) {
  if (variable.IsEmpty()) return false;
  if (begin || end) conditions_.push_back({variable, begin, end});
  return true;
}

void QDDriverControlValue::SetLimits(const Limits& limits) {
  AddLimitZones(zones, limits, variable_.factor, false);
}

void QDDriverControlValue::WriteFirst(QDScreenWriter& out) const {
  const int kind = digital_ ? 0 : mode;
  out.Word("type", kind == kTextMode ? "TEXT" : kind == kPowerFactor ? "PF" : "NORMAL");
  if (!pattern.IsEmpty()) out.Text("pattern", pattern);
}

void QDDriverControlValue::WriteLast(QDScreenWriter& out) const {
  {
    const auto variable = out.Open("variable");
    WriteIdentity(out, variable_);
    if (digital_) return;
    WriteScale(out, variable_);
  }
  WriteZones(out, zones, mode, false);
  for (const Condition& one : conditions_) {
    const auto condition = out.Open("condition");
    WriteRange(out, one.variable, one.begin, one.end);
  }
}

void QDDriverControlBar::AddVariable(const Shown& variable, int position, int align) {
  if (!variable.name.IsEmpty()) variables_.push_back({variable, position, align});
}

void QDDriverControlBar::SetLimits(const Limits& limits) {
  AddLimitZones(zones, limits, variables_.empty() ? 0 : variables_[0].variable.factor, true);
}

void QDDriverControlBar::WriteLast(QDScreenWriter& out) const {
  out.Word("orientation", horizontal ? "HORIZONTAL" : "VERTICAL");
  out.Number("margin", margin);
  horizontal ? out.Number("height", height) : out.Number("width", width);
  out.Word("type", mode == kPowerFactor ? "PF" : "NORMAL");
  if (!level_variable.IsEmpty()) out.Text("levelVariable", level_variable);
  for (const Placed& placed : variables_) {
    const auto variable = out.Open("variable");
    WriteIdentity(out, placed.variable);
    WriteScale(out, placed.variable);
    out.Align("position", placed.position);
    out.Align("align", placed.align);
  }
  WriteZones(out, zones, mode, true);
  for (const SAnnotation& one : annotations) {
    const auto annotation = out.Open("annotation");
    out.Real("value", one.value, 3);
    out.Texts(one.text);
    out.Align("position", one.position);
    out.Align("align", one.align);
  }
}
