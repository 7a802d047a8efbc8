#include "app/tariff_names.h"

#include <gtest/gtest.h>

#include "core/main_cfg.h"
#include "platform/ui/testing/script.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

TEST(TariffNames, AreCarriedToWhereverTheyAreUsed) {
  const TemporaryRoot root;
  QDMeridaneSetup setup;
  setup.SetCfgPath(L"C:\\Cfg\\");
  QDMainCfg configuration;
  configuration.Parse(
      "<main><CommSystem><D><Id>1</Id><Discriminator>DAY</Discriminator></D></CommSystem></main>");
  configuration.SetFileName(L"C:\\Cfg\\default.xcfg");
  root.Write(L"C:\\Cfg\\7.Bill.XRPT",
             "<r><value>[DAY.XDCT@Peak:M.AE]*2+[Day.XDCT@Valley:M.AE]</value>"
             "<id>Day.XDCT@Peak:M.AE</id></r>");
  // Peak and Valley have changed places; then the tariff got another name.
  CarryTariffNames({L"Day", L"Day", {{L"Peak", L"Valley"}, {L"Valley", L"Peak"}}});
  CarryTariffNames({L"Day", L"Night", {}});
  XmlDocument report;
  ASSERT_TRUE(report.Load(L"C:\\Cfg\\7.Bill.XRPT"));
  EXPECT_EQ(report.Value(L"value"), L"[Night.XDCT@Valley:M.AE]*2+[Night.XDCT@Peak:M.AE]");
  EXPECT_EQ(report.Value(L"id"), L"Night.XDCT@Valley:M.AE");
  ASSERT_TRUE(report.Load(L"C:\\Cfg\\default.xcfg"));
  EXPECT_EQ(report.Value(L"CommSystem/D/Discriminator"), L"Night");

  // Who cannot store it is told.
  ui::Script script;
  script.OnMessage(61702, IDCANCEL).OnMessage(61702, IDCANCEL);
  std::filesystem::create_directory(root.Path() + "/drive_c/Cfg/7.Bill.XRPT~");
  configuration.SetFileName(L"C:\\Cfg");  // a folder cannot be written
  CarryTariffNames({L"Night", L"Day", {}});

  // Those of other tariffs and devices stay.
  for (const wchar_t* other :
       {L"[Holi Day.XDCT@Peak:M.AE]", L"[Day.XDCT2:M.AE]", L"[Day.AE]", L""}) {
    EXPECT_STREQ(WithNewNames(other, {L"Day", L"Night", {{L"Peak", L"Top"}}}), other);
  }
}

}  // namespace
