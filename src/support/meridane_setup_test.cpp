#include "support/meridane_setup.h"

#include <filesystem>

#include "platform/system/time/time.h"
#include "support/driver_types.h"
#include "testing/temporary_root.h"
#include "tools/base64.h"

namespace {

class MeridaneSetup : public testing::Test {
 protected:
  const TemporaryRoot root_;
};

TEST_F(MeridaneSetup, KeepsTheRunModeOverARestart) {
  {
    QDMeridaneSetup setup;
    EXPECT_EQ(&QDMeridaneSetup::Get(), &setup);
    setup.ReadRuntime();
    EXPECT_FALSE(setup.Runtime());
    setup.SetRuntime(false);
    EXPECT_FALSE(
        std::filesystem::exists(root_.Path() + "/user.reg"));  // nothing new, nothing written
    setup.SetRuntime(true);
  }
  QDMeridaneSetup setup;
  setup.SetVersion(0x10);  // another product has a key of its own
  setup.ReadRuntime();
  EXPECT_FALSE(setup.Runtime());
  setup.SetVersion(1);
  setup.ReadRuntime();
  EXPECT_TRUE(setup.Runtime());
}

// A browser knows zones by their names alone.
TEST_F(MeridaneSetup, NamesAZoneForAComputerThatHasARuleInstead) {
  for (const auto& [rule, zone] : {std::pair{"CET-1CEST", L"Europe/Belgrade"},
                                   {"CET-1CEST,M3.5.0,M10.5.0/3", L"Europe/Belgrade"},
                                   {"AEST-10AEDT,M9.2.0,M4.2.0", L"Australia/Sydney"},
                                   {"UTC0", L""}}) {
    ASSERT_TRUE(SetLocalTimeZone(rule));
    EXPECT_STREQ(QDMeridaneSetup().OlsonTimeZone(), zone) << rule;
  }
  SetLocalTimeZone("UTC");
}

TEST_F(MeridaneSetup, GivesTheMailPasswordBackAfterARestart) {
  QDWString stored;
  ASSERT_TRUE(QDMeridaneSetup::ProtectSmtpPassword("s\xC3\xA9same", stored));
  XmlDocument document;
  document.Create(L"SMTP");
  document.Root()->SetValue(L"Server", L"mail.example.org");
  document.Root()->SetValue(L"From", L"Caf\x00E9");
  document.Root()->SetValue(L"Authenticated", L"T");
  document.Root()->SetValue(L"Password", stored);
  QDString code;
  document.CreateXmlCode(code);
  EXPECT_EQ(code.Find("same"), -1);
  QDString base64;
  EncodeBase64(base64, "s\xC3\xA9same", 7);
  EXPECT_EQ(code.Find(base64.Left(8)), -1);

  QDMeridaneSetup setup;
  EXPECT_FALSE(setup.SmtpValid());
  EXPECT_TRUE(setup.ReadSmtpSetup(document.Root()));
  EXPECT_TRUE(setup.SmtpValid() && setup.SmtpAuthenticated());
  EXPECT_STREQ(setup.SmtpPassword(), "s\xC3\xA9same");
  EXPECT_STREQ(setup.SmtpFrom(), "Caf\xC3\xA9");

  // Earlier releases stored the plain Base64; what cannot be read is no password.
  const std::string longest(511, 'p');
  QDWString old, too_long;
  EncodeBase64(old, longest.data(), 511);
  EncodeBase64(too_long, std::string(512, 'p').data(), 512);
  EXPECT_EQ(QDMeridaneSetup::UnprotectSmtpPassword(old).GetLength(), 511);
  for (const wchar_t* bad : {L"", L"***", L"$1$", L"$1$AAAA", too_long.Text()}) {
    EXPECT_TRUE(QDMeridaneSetup::UnprotectSmtpPassword(bad).IsEmpty());
  }
  EXPECT_FALSE(setup.ReadSmtpSetup(nullptr));
  EXPECT_FALSE(setup.SmtpValid());
}

TEST_F(MeridaneSetup, RenewsOneChangeIdentifierAtATime) {
  QDMeridaneSetup setup;
  const GUID device = setup.DeviceId(), scada = setup.ScadaId();
  EXPECT_FALSE(device == scada);
  setup.InvalidateDeviceId();
  EXPECT_FALSE(setup.DeviceId() == device);
  EXPECT_TRUE(setup.ScadaId() == scada);
}

TEST_F(MeridaneSetup, AnswersForTypesInsideAndOutsideTheCatalogue) {
  const QDMeridaneSetup setup;
  EXPECT_EQ(QDMeridaneSetup::DriverIndex(L"arvel"), -1);
  EXPECT_EQ(QDMeridaneSetup::DriverIndex(L"Arvel"), 25);
  EXPECT_STREQ(setup.DriverType(kDriverTypes - 1), L"R$SYS");
  EXPECT_EQ(setup.getAllowedMax(L"COM_PARKING", 2), 128);
  EXPECT_EQ(setup.getAllowedType(L"COM_PARKING", 2), QDMeridaneSetup::DriverIndex(L"Cadwel"));
  EXPECT_EQ(setup.getAllowedMax(L"COM_RS", 0), 0xFFFF);
  for (int outside : {-1, kDriverTypes}) {
    EXPECT_STREQ(setup.DriverType(outside), L"");
    EXPECT_STREQ(setup.DriverName(outside), L"");
    EXPECT_STREQ(setup.getDriverFamily(outside), L"OTHERS");
    EXPECT_EQ(setup.DriverImage(outside, true), 157);
    EXPECT_EQ(setup.getAllowedSize(outside), 0);
    EXPECT_FALSE(setup.HasDisplayedView(outside));
  }
  for (int n : {-1, 0, 36}) EXPECT_EQ(setup.getAllowedType(L"COM_TCP", n), -1);
  // Every child that a row names is itself in the catalogue.
  for (int row = 0; row < kDriverTypes; ++row) {
    EXPECT_EQ(QDMeridaneSetup::DriverIndex(setup.DriverType(row)), row);
    for (int n = 0; n < setup.getAllowedSize(row); ++n) EXPECT_GE(setup.getAllowedType(row, n), 0);
  }
}

TEST_F(MeridaneSetup, GivesTheCarParkPicturesOnlyThere) {
  QDMeridaneSetup setup;
  EXPECT_EQ(setup.getMediumImage(driver_type::kComUdp), 1712);
  setup.SetVersion(0x10);
  EXPECT_EQ(setup.getMediumImage(driver_type::kComUdp), 1734);
  EXPECT_EQ(setup.getLargeImage(driver_type::kComUdp), 1733);
  EXPECT_EQ(setup.getMediumImage(driver_type::kComTcp), 1712);
}

TEST_F(MeridaneSetup, OffersTheTypesThatTheProductNames) {
  XmlDocument document;
  ASSERT_TRUE(document.Parse(
      "<Drivers><Driver><Id>Arvel</Id><Name>Arvel 3</Name></Driver>"
      "<Driver><Id>Falko</Id><Name></Name></Driver><Driver><Id>None</Id><Name>x</Name></Driver>"
      "<Other><Id>Bosk</Id><Name>x</Name></Other></Drivers>"));
  QDMeridaneSetup setup;
  EXPECT_TRUE(setup.ReadDriversSetup(document.Root()));
  EXPECT_STREQ(setup.DriverName(L"Arvel"), L"Arvel 3");
  EXPECT_STREQ(setup.DriverName(L"GMODBUS"), L"Generic Modbus");
  EXPECT_STREQ(setup.DriverName(L"R$CAL"), L"R$CAL");
  EXPECT_TRUE(setup.IsDriverEnabled(25));
  EXPECT_FALSE(setup.IsDriverEnabled(L"Falko") || setup.IsDriverEnabled(L"Bosk"));
  EXPECT_FALSE(setup.ReadDriversSetup(nullptr));
  EXPECT_STREQ(setup.DriverName(L"Arvel"), L"");
}

}  // namespace
