#include "driversupport/devices/arvel/arvel.h"

#include <gtest/gtest.h>

#include "support/meridane_setup.h"

using namespace std::string_literals;

namespace {

class TestArvel : public QDDriverDeviceArvel {
 public:
  using QDDriver::Variable;
};

// Places, names and storage codes are what files, screens and other installations know.
TEST(Arvel, LaysOutItsVariables) {
  QDMeridaneSetup setup;
  struct {
    int index;
    const wchar_t* name;
    int std_type, std_code, sample_mode;
    uint32_t flags;
    const char* title;
  } cases[] = {
      {0, L"VI1", 0x1000, 4, 3, 0x74,
       "<textId>IDS_00157</textId><textStr> </textStr><textId>IDS_00153</textId>"},
      {3, L"VI", 0x1000, 7, 3, 0x74,
       "<textId>IDS_00157</textId><textStr> </textStr><textId>IDS_00156</textId>"},
      {6, L"VI31", 0x1000, 2, 3, 0x74,
       "<textId>IDS_00157</textId><textStr> </textStr><textId>IDS_00155</textId>"
       "<textStr>1</textStr>"},
      {15, L"VAI", 0x0000, 45, 3, 0x74, nullptr},
      {35, L"COSI", 0x0000, 1033, 132, 0x74, nullptr},
      {43, L"NAPI", 0x1000, 19, 3, 0x74,
       "<textId>IDS_00148</textId><textStr> </textStr><textId>IDS_00156</textId>"
       "<textStr> </textStr><textStr>-</textStr>"},
      {74, L"HZI", 0x5000, 44, 3, 0x74, nullptr},
      {81, L"TI", 0xC000, 0, 3, 0x14, nullptr},
      {82, L"VMX1", 0x1000, 104, 1, 0x74, nullptr},
      {110, L"PFMX1", 0x0000, 136, 133, 0x74, nullptr},
      {157, L"KFAMX1", 0xC000, 0, 1, 0x14, nullptr},
      {245, L"TMN", 0xC000, 0, 3, 0x14, nullptr},
      {246, L"PST1", 0x1000, 63, 3, 0x74, nullptr},
      {254, L"FWA3", 0x1000, 184, 3, 0x74, nullptr},
      {258, L"ARM1VN", 0x1000, 1900, 3, 0x74, nullptr},
      {259, L"ARM2V1", 0x1000, 501, 3, 0x74,
       "<textParams><textId>IDS_00813</textId><paramInteger>2</paramInteger></textParams>"
       "<textStr> </textStr><textId>IDS_00153</textId>"},
      {454, L"ARM50VN", 0x1000, 1949, 3, 0x74, nullptr},
      {654, L"ARM50AN", 0x1000, 1999, 3, 0x74, nullptr},
      {662, L"ARMVN", 0xC000, 0, 9, 0x80, nullptr},
      {668, L"DEVQ3", 0xC000, 0, 10, 0x400, nullptr},
      {669, L"TEVE", 0xC000, 0, 10, 0x1000, nullptr},
      {677, L"NVAE", 0x8000, 2079, 8, 0x76, nullptr},
      {686, L"AET9", 0x8000, 2064, 8, 0x76, nullptr},
      {749, L"NVAET9", 0x8000, 2071, 8, 0x76, nullptr},
      {750, L"AEB", 0xC000, 0, 11, 0x60,
       "<textId>IDS_00166</textId><textStr> </textStr><textId>IDS_34452</textId>"},
      {829, L"NVAET9B", 0xC000, 0, 11, 0x60, nullptr},
      {909, L"NVAET9E", 0xC000, 0, 7, 0x60, nullptr},
      {910, L"MDAPIT1", 0x1000, 2080, 1, 0x76, nullptr},
      {963, L"MDAI3T9", 0x1000, 2133, 1, 0x76, nullptr},
      {981, L"NMDVAIT9", 0x1000, 2151, 1, 0x76, nullptr},
      {1053, L"NMDVAMXT9", 0xC000, 0, 1, 0x14, nullptr},
      {1101, L"DO24", 0xC000, 0, 7, 0, nullptr},
      {1125, L"C24", 0x1000, 1773, 8, 0x76, nullptr},
      {1173, L"C24E", 0xC000, 0, 7, 0x60, nullptr},
      {1197, L"AII24", 0xC000, 0, 3, 0x14, nullptr},
      {1199, L"STATUS", 0xC000, 0, 7, 0x14, "<textStr>STATUS</textStr>"},
  };
  TestArvel device;
  ASSERT_EQ(device.NVars(), 1200);
  for (const auto& c : cases) {
    const auto& variable = *device.Variable(c.index);
    EXPECT_STREQ(variable.Name(), c.name);
    EXPECT_EQ(variable.StdType(), c.std_type) << c.index;
    EXPECT_EQ(variable.StdCode(), c.std_code) << c.index;
    EXPECT_EQ(variable.SampleMode(), c.sample_mode) << c.index;
    EXPECT_EQ(variable.Flags(), c.flags) << c.index;
    EXPECT_STREQ(c.title ? variable.TitleXml() : "", c.title ? c.title : "");
  }
}

TEST(Arvel, EnablesTheVariablesOfItsTariffs) {
  QDMeridaneSetup setup;
  TestArvel device;
  const auto enabled = [&device](int tariff) {
    std::string which;
    for (const wchar_t* name :
         {L"AET%d", L"AET%dB", L"NVAET%dE", L"MDAPIT%d", L"MDAMX3T%d", L"NMDVAMXT%d"}) {
      which += device.Variable(Format(name, tariff).c_str())->Enabled() ? '+' : '-';
    }
    return which;
  };
  EXPECT_EQ(enabled(1) + " " + enabled(2), "++++++ -----+") << "before the first contact";
  device.EnableTariffVariables(3);
  EXPECT_EQ(enabled(3) + " " + enabled(4), "++++++ -++---");
  device.EnableTariffVariables(0);
  EXPECT_EQ(enabled(1), "-++---");
}

TEST(Arvel, OffersHistoryOfWhatItsMemoryCardStores) {
  QDMeridaneSetup setup;
  TestArvel device;
  const auto offered = [&device] {
    std::wstring names;
    for (int i = 0; i < device.NVars(); ++i) {
      if (device.Variable(i)->Flags() & kFlagStandard) names += device.Variable(i)->Name() + L" "s;
    }
    return names;
  };
  device.UpdateStdVariablesFlag(nullptr);
  EXPECT_EQ(offered(), L"HEVQ1 HEVQ2 HEVQ3 ");
  // Date, AE, PST2, C1, a word that says "not stored", and a code of nobody.
  const std::vector<uint16_t> list = {313,           0x8000 | 2072, 0x1000 | 64,
                                      0x1000 | 1750, 0xC000 | 4,    999};
  device.UpdateStdVariablesFlag(&list);
  EXPECT_EQ(offered(), L"PST2 PLT2 HEVQ1 HEVQ2 HEVQ3 AE AEB AEE C1 C1B C1E ");
}

}  // namespace
