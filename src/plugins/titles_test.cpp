#include "driversupport/devices/common/name_pattern.h"
#include "plugins/testing/documents.h"
#include "support/driver_types.h"
#include "usrsupport/probe.h"

namespace {

TEST(EveryPlugin, ShowsEachVariableWithATitleAndNoFractionOfAState) {
  PluginPlant plant(driver_type::kTamrik);
  ForEachTypeWithDocuments([&](QDDriver& driver) {
    for (int i = 0; i < driver.NVars(); ++i) {
      tagSVariableValueInfo info;
      if (!driver.VariableValueInfo(i, info)) continue;
      const std::string name = WideToUtf8(driver.Class()) + " " + WideToUtf8(info.name);
      EXPECT_FALSE(VariableTitle(info).IsEmpty()) << name;
      EXPECT_TRUE(info.decimals == 0 || !NameMatchesAny(L"DI# DO# DOP#", info.name)) << name;
    }
  });
}

}  // namespace
