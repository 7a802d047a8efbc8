#include "driversupport/logged/discriminator.h"
#include "fuzz/fuzz.h"
#include "support/discriminator_index.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

// Who sums up by hour types goes from stretch to stretch: each must hold the time asked for.
TEST(Fuzz, Tariff) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(setup.CfgFile(L"Day.XDCT"), bytes);
        const TariffDiscriminator tariff(L"Day.XDCT");
        for (const int hour : {0, 8, 23}) {
          const QDDateTime time(2025, 1, 2, hour, 30, 0, 0, 0);
          const TariffDiscriminator::Hours hours = tariff.At(time);
          EXPECT_TRUE(hours.type.IsEmpty() || (hours.from <= time && time < hours.to));
        }
        for (const QDWString& prefix : TariffPrefixes(L"Day")) EXPECT_TRUE(prefix.EndsWith(L":"));
      },
      {"<main><hourTypes><hour><id>P</id><name>Peak</name></hour></hourTypes><dayTypes><day>"
       "<id>W</id><name>W</name><slot><id>P</id><from>-1:00</from><to>08:45</to></slot><slot>"
       "<id>P</id><from>20:00</from><to>24:00</to></slot></day></dayTypes><calendar><year>"
       "<year>2025</year><month1><day2>W</day2></month1></year></calendar></main>"});
}
