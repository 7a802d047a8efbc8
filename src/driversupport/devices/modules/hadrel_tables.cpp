#include "driversupport/devices/modules/hadrel_tables.h"

#include "driversupport/devices/common/korvex_station.h"
#include "driversupport/devices/common/quantities.h"
#include "driversupport/devices/common/variable_places.h"
#include "support/driver_types.h"

namespace {

using namespace quantity;

constexpr Row kAnalogInput = Measured(L"AII#", Phases::kNone, "565#", kUnitsNone, 0, 3, {1774})
                                 .Decimals(3, 3)
                                 .StoredAs(0x0000);
constexpr Row kInput = kDigitalInput.Samples(kLastOne);
constexpr Row kOutput = kDigitalOutput.Samples(kLastOne);
constexpr Row kAnalogOutput = kOutput.Named(L"AOI#", "661#").Decimals(3, 3);

constexpr VariableGroup kVariables[] = {
    Run<kAnalogInput>(1, kHadrelAnalogInputs),
    Run<kInput>(1, kHadrelDigitals),
    Run<kOutput>(1, kHadrelDigitals),
    Run<kAnalogOutput>(1, kHadrelAnalogOutputs),
    {kTimeAndStatus},
};
// Where the header says that they are.
static_assert(PlaceOf(kVariables, L"AII#") == kHadrelAnalogInput &&
              PlaceOf(kVariables, L"DI#") == kHadrelDigitalInput &&
              PlaceOf(kVariables, L"DO#") == kHadrelDigitalOutput &&
              PlaceOf(kVariables, L"AOI#") == kHadrelAnalogOutput);

// Runs of Korvex addresses, which the driver reads itself.
constexpr Block kBlocks[] = {
    {.function = 0, .start = 1, .count = kHadrelDigitals},
    {.function = 0, .start = 100, .count = kHadrelDigitals},
    {.function = 0, .start = 90, .count = kHadrelAnalogInputs, .only_with = L"AII1"},
    {.function = 0, .start = 98, .count = kHadrelAnalogOutputs, .only_with = L"AOI1"},
};

constexpr StdHeader kHeader[] = {{0x2000, 392, 1}, {0x5000, 310, kSavePeriod}};

constexpr DeviceModel kModel = {
    .type = driver_type::kHadrel,
    .flags = 0x7C,
    .rates = KorvexStation::kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .file_tag = "DrvHadrel",
    .header = kHeader,
    .switches = L"DO#",
};

}  // namespace

const ModelTables& HadrelTables() {
  static const ModelTables tables(kModel);
  return tables;
}
