#include "fuzz/fuzz.h"
#include "platform/ui/testing/script.h"
#include "plugins/arvel/simulated.h"
#include "plugins/arvel/tariff_dialogs.h"
#include "tools/texts/string_table.h"

// Whatever a tariff file holds: once loaded, the analyser gets a day type for each day of the year
// and a tariff that it has for each hour.
TEST(Fuzz, ArvelTariff) {
  using Calendar = QDDeviceTariffCfgArvel;
  using Files = QDDeviceTariffSelectionDlgArvel;
  using Profiles = QDDeviceTariffDaysProfilesDlgArvel;
  ArvelPlant plant;
  constexpr wchar_t kFile[] = L"C:\\Cfg\\Arvel Tariff\\Winter.XTAR";
  const auto expect_digits = [](const QDWString& text, int length, int limit) {
    EXPECT_EQ(text, SoundDigits(text, length, limit));
  };
  ThrowAt(
      [&](std::string_view bytes) {
        plant.root.Write(kFile, bytes);
        XmlDocument tariff;
        tariff.Create(L"tariff");
        Calendar calendar(nullptr, plant.Device(), *tariff.Root(), 3, {2024, 3, 1, 0, 0, 0, 0, 0});
        ui::Script script;
        script.On<Calendar>([](ui::User& user) { user.Click(Calendar::kLoad); });
        script.On<Files>([](ui::User& user) { user.DoubleClick(Files::kFiles, 0); });
        if (!XmlDocument().Load(kFile)) script.OnMessage(34191);
        script.On<Calendar>([](ui::User& user) { user.Click(Calendar::kProfiles); });
        script.On<Profiles>([](ui::User& user) { user.Click(IDOK); });
        script.On<Calendar>([](ui::User& user) { user.Click(IDOK); });
        calendar.DoModal();
        EXPECT_TRUE(calendar.TariffNumber() >= 1 && calendar.TariffNumber() <= 9);
        expect_digits(tariff.Value(L"calendar"), 366, kDayTypes);
        for (int type = 0; type < kDayTypes; ++type) {
          expect_digits(tariff.Value(ProfileElement(type)), kHoursOfDay, calendar.TariffNumber());
        }
      },
      {"<tariff><tariffNumber>2</tariffNumber><calendar>01234567890</calendar>"
       "<day0>0101</day0><day9>000000001111222211110000</day9></tariff>"});
}
