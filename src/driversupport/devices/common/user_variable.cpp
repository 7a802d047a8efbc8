#include "driversupport/devices/common/user_variable.h"

#include <cmath>
#include <string_view>

#include "driversupport/descriptions.h"
#include "driversupport/variable_titles.h"
#include "platform/system/text/text.h"
#include "tools/xml/xml_nodes.h"

namespace {

UserVariable::Access AccessOf(std::wstring_view text) {
  if (text == L"READ") return UserVariable::kRead;
  return text == L"WRITE" ? UserVariable::kWrite : UserVariable::kReadWrite;
}

uint32_t FlagsOf(std::wstring_view access, bool saved, int sample_mode) {
  if (access == L"WRITE") return kFlagForcible;
  uint32_t flags = kFlagEvent | kFlagScreen;
  if (access == L"READ_WRITE") flags |= kFlagForcible;
  if (saved) flags |= kFlagReport | kFlagStandard;
  if (saved && sample_mode == kSampleDifferential) flags |= kFlagDiscriminable;
  return flags;
}

int SampleModeOf(const wchar_t* text) {
  const int mode = QDDriver::SampleModeFromText(text);
  return mode == kSampleNone ? kSampleAverage : mode;
}

// A counter: whatever its grouping is, its last reading counts.
template <typename Kind>
struct Counting : Kind {
  using Kind::Kind;
  void SetValue(double reading) override { this->TakeAsIs(reading); }
};

template <typename Kind>
std::unique_ptr<QDDriver::CVariable> New(const QDVariableDescription& description, bool counting) {
  if (counting) return std::make_unique<Counting<Kind>>(description);
  return std::make_unique<Kind>(description);
}

}  // namespace

UserVariable::UserVariable(const XmlNode& node)
    : id(SharedText(node.Value(L"id"))),
      name(SharedText(node.Value(L"name"))),
      description(SharedText(node.Value(L"description"))),
      sample_mode(SampleModeOf(node.Value(L"sampleMode"))),
      units(QDDriver::MeasureUnitsCode(node.Value(L"units"))),
      decimals(ReadInt(node.Value(L"precision"))),
      shown_decimals(decimals),
      access(AccessOf(node.Value(L"wr").View())),
      saved(IsTrue(node, L"save")),
      incremental(IsTrue(node, L"incremental")),
      history_code(ReadInt(node.Value(L"varCode"))),
      flags(FlagsOf(node.Value(L"wr").View(), saved, sample_mode)) {}

std::unique_ptr<QDDriver::CVariable> UserVariable::Make(bool output) const {
  QDString title;
  JoinVarTitle(title, WideToUtf8(name).c_str());
  const QDVariableDescription& shared =
      *SharedDescription({.name = id,
                          .title_xml = SharedText(title),
                          .sample_mode = sample_mode,
                          .measure_units = units,
                          .units_factor = units_factor,
                          .decimals = shown_decimals,
                          .user_unit_factor = units_factor,
                          .user_decimals = shown_decimals,
                          .flags = output ? flags : flags & ~kFlagForcible,
                          .std_type = kNotStored,
                          .std_code = 0});
  return output ? New<QDDriver::COutputVariable>(shared, incremental)
                : New<QDDriver::CVariable>(shared, incremental);
}

AnalogInput::AnalogInput(const XmlNode& node)
    : used(IsTrue(node, L"analog")),
      range(ReadInt(node.Value(L"analogType"))),
      zero(ReadDouble(node.Value(L"analogZero"))),
      full_scale(ReadDouble(node.Value(L"analogFullScale"))),
      bits(ReadInt(node.Value(L"analogPrecision"))) {}

// At 4 mA the input reads a fifth of its range: 0 mA lies a quarter of the span below the zero.
double AnalogInput::AtNothing() const {
  return range == kLiveZero ? zero - (full_scale - zero) / 4 : zero;
}

double AnalogInput::Scale(double raw) const {
  if (!used) return raw;
  return AtNothing() + std::ldexp(raw * (full_scale - AtNothing()), -bits);
}

double AnalogInput::Unscale(double quantity) const {
  if (!used) return quantity;
  return std::ldexp((quantity - AtNothing()) / (full_scale - AtNothing()), bits);
}
