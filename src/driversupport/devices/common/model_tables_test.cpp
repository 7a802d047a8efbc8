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

}  // namespace
