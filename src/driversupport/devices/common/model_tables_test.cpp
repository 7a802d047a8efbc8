#include "driversupport/devices/common/model_tables.h"

#include <gtest/gtest.h>

#include "driversupport/devices/analysers/eskel_tables.h"
#include "driversupport/devices/analysers/falko_tables.h"
#include "driversupport/devices/analysers/gorran_tables.h"
#include "driversupport/devices/analysers/istrel_tables.h"
#include "driversupport/devices/analysers/lomant_tables.h"
#include "driversupport/devices/analysers/novrel_tables.h"
#include "driversupport/devices/common/analyser_tables.h"
#include "driversupport/devices/common/name_pattern.h"

namespace {

// An average of the extremes that an instrument told within a save period is no extreme.
TEST(ModelTables, StoreExtremesAsExtremes) {
  for (const ModelTables* tables : std::initializer_list<const ModelTables*>{
           &EskelTables(), &FalkoTables(), &GorranTables(), &IstrelTables(), &NovrelTables(),
           &LomantTables()}) {
    for (int i = 0; i < tables->Size(); ++i) {
      const auto variable = tables->MakeVariable(i);
      const std::wstring_view name = variable->Name();
      const bool extreme = name.find(L"MX") != name.npos || name.find(L"MN") != name.npos;
      if (!extreme || !variable->Stored()) continue;
      const int mode = variable->SampleMode();
      EXPECT_TRUE(mode != kSampleAverage && mode != kSamplePfAverage)
          << WideToUtf8(tables->Model().type) << " " << WideToUtf8(variable->Name());
    }
  }
}

// If they did not, the tests that try every type would pass, and bills be wrong.
TEST(ModelTables, NameTheRowThatIsForgottenOrMisspelt) {
  static constexpr VariableRow kRows[] = {quantity::kActiveEnergy, quantity::kActivePower,
                                          quantity::kFrequency};
  static constexpr VariableGroup kVariables[] = {{kRows}};
  static constexpr CounterRange kCounters[] = {quantity::NineDigits(L"AE")};
  static constexpr Field kSound[] = {{0, L"AE", Raw::kU32}, IfThere({2, L"AE2", Raw::kU32})},
                         kMisspelt[] = {{0, L"HZ", Raw::kU16}},
                         kNegative[] = {{0, L"AP$1", Raw::kS32}};
  const struct {
    std::span<const Field> fields;
    std::span<const CounterRange> counters;
    std::string named;
  } cases[] = {{kSound, kCounters, ""},
               {kSound, {}, "Meter, AE: "},
               {kMisspelt, kCounters, "Meter, HZ: "},
               {kNegative, kCounters, "Meter, API1: "}};
  for (const auto& c : cases) {
    const Block blocks[] = {{.function = 4, .start = 0, .count = 4, .groups = {{{c.fields}}}}};
    const DeviceModel model = {.type = L"Meter",
                               .flags = 0,
                               .rates = {},
                               .variables = kVariables,
                               .blocks = blocks,
                               .file_tag = "DrvMeter",
                               .counters = c.counters};
    std::string problem;
    try {
      const ModelTables tables(model);
    } catch (const std::logic_error& error) {
      problem = error.what();
    }
    EXPECT_TRUE(c.named.empty() ? problem.empty() : problem.starts_with(c.named))
        << c.named << problem;
  }
}

}  // namespace
