// Installations in braces, and when a migration runs at all.
#include "core/damaged_file.h"
#include "migration/migration_testing.h"
#include "support/protected_password.h"
#include "tools/progress.h"

using namespace old_installations;

namespace {

class BraceInstallation : public testing::Test, protected Plant {
 protected:
  BraceInstallation() { PutBraceInstallation("1502", "8080"); }

  IdNumbers ids;
};

TEST_F(BraceInstallation, KeepsItsDevicesHistoryAndUsers) {
  ASSERT_TRUE(Start());
  EXPECT_EQ(ids(TextsOfFile(L"default.xcfg")),
            "Name=Link Type=ModbusTCP Address=127.0.0.1 Socket=1502 Id=#1 Driver=COM_MBTCP "
            "Id=#2 Driver=Arvel StNum=1 Name=Meter1 Port=8080 Authentication=T StartScreen=Main "
            "Program=Meridane Version=2.7.2a ");
  EXPECT_EQ(root.Read(Data(L"2009\\03\\Meter1 03-2009.std").c_str()),
            root.Read(L"..\\DATA\\Meter1 03-2009.std"));
  EXPECT_EQ(Listing(Cfg(L"Images\\")), "Hall.img|Hall.limg|Hall.ximg|");

  const std::string screen = ids(TextsOfFile(L"*.Main.xscn", L"id")).substr(3);
  EXPECT_EQ(ids(TextsOfFile(L"Security.xcfg", L"Security/Profiles")),
            "Name=All Type=Device Id=#2 Type=Screen Id=" + screen +
                "Type=Event Id=Logger Type=Event Id=Notified ");
  XmlDocument security;
  ASSERT_TRUE(security.Load(Cfg(L"Security.xcfg").c_str()));
  const QDWString stored = security.Value(L"Security/Users/User/Password");
  QDString password;
  EXPECT_TRUE(IsProtectedPassword(stored) && UnprotectPassword(stored, password));
  EXPECT_EQ(password, "secret");
}

TEST_F(BraceInstallation, IsReadAsWindowsWroteItInTheLanguageOfTheSystem) {
  const char* const found = std::getenv("LC_ALL");
  const std::string usual = found ? found : "";
  for (const bool is_polish : {false, true}) {
    Plant plant;
    Put(L"..\\cfg\\Default.cfg",
        Braces("CommSystem { Connections { C { Name='Link' Type='ModbusTCP' } } Devices { "
               "D { Id='G\xB3\xF3wny' Driver='Arvel' Connection='Link' } } }"));
    Put(L"..\\DATA\\G\u0142\u00F3wny 01-2009.std", "");
    Put(L"..\\DATA\\Alarms 01-2009.alm", AlarmLog({}));
    setenv("LC_ALL", is_polish ? "pl_PL.UTF-8" : "es_ES.UTF-8", 1);
    const bool starts = plant.Start();
    setenv("LC_ALL", usual.c_str(), 1);
    ASSERT_TRUE(starts);
    EXPECT_EQ(Listing(Data(L"2009\\01\\")), is_polish ? "G\u0142\u00F3wny 01-2009.std|" : "");
    EXPECT_EQ(plant.Logs("G\u0142\u00F3wny 01-2009.std\" is not copied"), !is_polish);
    EXPECT_FALSE(plant.Logs("Alarms 01-2009.alm"));
  }
}

TEST_F(BraceInstallation, GetsEventsForItsAlarms) {
  // The key 9 is free again once its alarm has come, gone and been acknowledged.
  Put(L"..\\DATA\\Alarms 02-2009.alm", AlarmLog({{9, 60, 26, 4}, {9, 120, 26, 2}}) + "cut");
  Put(L"..\\DATA\\Alarms 03-2009.alm", AlarmLog({{5, 60, 99, 2}}));
  Put(L"..\\DATA\\Alarms 04-2009.alm", "of another kind");
  Put(Data(L"Events 02-2009.eve"), "");
  ASSERT_TRUE(Start());
  EXPECT_EQ(ids(TextsOfFile(L"default.xeve")),
            "id=#1 name=Mains id=#2 name=Over_under description=Look condition=[Meter1.VI1]>250 "
            "notify=T record=T delayToActivate=5 delayToDeactivate=0 eventsGroup=#1 ");
  EXPECT_EQ(ids(RecordsOf(Data(L"2008\\12\\Over_under 12-2008.suc"))), "#3 31 12:00 1 |");
  EXPECT_EQ(ids(RecordsOf(Data(L"2009\\01\\Over_under 01-2009.suc"))), "#3 1 12:00 2 |");
  EXPECT_EQ(ids(RecordsOf(Data(L"2009\\02\\Over_under 02-2009.suc"))),
            "#3 1 00:01 4 |#4 1 00:02 1 |");
  EXPECT_EQ(Listing(Data(L"")), "Events 03-2009.eve|");  // of an alarm that is gone
  EXPECT_TRUE(Logs("Events 03-2009.eve") && Logs("Alarms 04-2009.alm"));
}

TEST_F(BraceInstallation, GetsDiscriminatorsForItsTariffs) {
  Put(L"..\\cfg\\Tarifs\\Bad.trf", "no braces");
  ASSERT_TRUE(Start());
  EXPECT_EQ(ids(TextsOfFile(L"Day.XDCT")),
            "id=#1 name=Day description=Two rates id=#2 name=Peak color=FF id=#3 name=Low "
            "id=#4 name=Peak id=#5 name=A color=C0 id=#2 from=08:00 to=22:00 id=#6 name=B "
            "year=2009 day1=#5 day3=#6 day5=#5 ");
  EXPECT_EQ(TextsOfFile(L"Day.XDCT", L"calendar/year/month2"), "no node");
  EXPECT_EQ(ids(TextsOfFile(L"Day.XDCT", L"calendar/year/month3/day3")), "day3=#6 ");
  EXPECT_EQ(TextsOfFile(L"Day.XDCTI"), "name=Peak name=Low name=Peak ");
  EXPECT_TRUE(Logs("Bad.trf"));
}

TEST_F(BraceInstallation, KeepsItsScreensPixelsOnAnyDisplay) {
  display = {{1280, 100, 320}, {960, 100, 240}};  // a pixel is drawn as 0.254 mm
  ASSERT_TRUE(Start());
  EXPECT_EQ(ids(TextsOfFile(L"*.Big.xsty")),
            "id=#1 version=2.7 name=Arial style=ITALICBOLD size=10 color=0080FF orientation=0.00 "
            "name=Big ");
  EXPECT_EQ(ids(TextsOfFile(L"default.xeve", L"eventsGroups")), "id=#2 name=Mains ");
  const std::string nowhere = "x=0.00 y=0.00 width=0.00 height=0.00 ";
  const std::string kept = "maintainAspectRatio=T maintainRealSize=T imageId=Hall ";
  const std::string centred = "horizontalAlign=CENTER verticalAlign=CENTER ";
  const std::string left = "horizontalAlign=LEFT verticalAlign=CENTER ";
  const struct {
    const wchar_t* tag;
    std::string texts;
  } elements[] = {
      {L"backgroundImage",
       "x=0.00 y=0.00 width=7.62 height=5.08 color=000000 " + left + kept + left},
      {L"formule",
       "x=25.40 y=10.16 width=20.32 height=5.08 color=0080FF horizontalAlign=RIGHT "
       "verticalAlign=CENTER style=#1 name=Arial style=ITALICBOLD size=10 color=0080FF "
       "orientation=0.00 value=[Meter1.VI1] integers=-1 decimals=2 leftPadding=-1 "
       "rightPadding=-1 thousandSeparator=F "},
      {L"showScada", nowhere + "color=FF0000 scada=Main "},
      {L"forceValues", nowhere + "color=FF7F00 id=Plc.O1 value=1 "},
      {L"showDevice", nowhere + "color=7F7F00 device=Meter1 "},
      {L"showGraph", nowhere + "color=7F7F00 type=GSTD groupBy=WEEK id=Meter1.AE "},
      {L"showHistoricEvents", nowhere + "color=7F7F00 group=#2 groupBy=WEEK totalized=F "},
      {L"conditioned/control/staticImage",
       "x=0.00 y=0.00 width=1.02 height=0.00 color=C06060 " + centred + kept + centred},
  };
  for (const auto& element : elements) {
    const std::wstring path = std::wstring(L"page/") + element.tag;
    const std::string texts = ids(TextsOfFile(L"*.Main.xscn", path.c_str()));
    EXPECT_EQ(texts.substr(texts.find(' ') + 1), element.texts);
  }
  EXPECT_NE(TextsOfFile(L"*.Main.xscn", L"page/floodFill")
                .find("x=2.03 y=1.02 width=5.08 height=2.03 color=7F3C00 condition=1 color=0080FF"),
            std::string::npos);
  EXPECT_TRUE(Logs("Gone.scr"));
}

TEST_F(BraceInstallation, IsNeverConvertedAgain) {
  ASSERT_TRUE(Start());
  Put(Cfg(L"Day.XDCT"), "changed since");
  const std::string files = Listing(Cfg(L"")), events = TextsOfFile(L"default.xeve");
  Put(Cfg(L"default.xcfg"), "<main><dama");
  ASSERT_TRUE(Start());
  EXPECT_FALSE(configuration.IsOK());
  EXPECT_EQ(Listing(Cfg(L"")), files);
  EXPECT_EQ(TextsOfFile(L"default.xeve"), events);
  EXPECT_EQ(root.Read(Cfg(L"Day.XDCT").c_str()), "changed since");
}

TEST_F(BraceInstallation, IsNotConvertedInPlaceOfALaterConfigurationThatIsDamaged) {
  Put(Cfg(L"Day.XDCT"), "changed since");
  Put(Cfg(L"default.xcfg"), "<main><dama");
  PutAside(Cfg(L"default.xcfg").c_str());
  ASSERT_TRUE(Start());
  EXPECT_EQ(Listing(Cfg(L"")), "Day.XDCT|default.xcfg.1|");
  EXPECT_EQ(root.Read(Cfg(L"Day.XDCT").c_str()), "changed since");
  EXPECT_TRUE(Logs("Default.cfg"));
}

TEST(Migration, ThatFailsLeavesTheOldInstallationToBeCorrected) {
  Plant plant;
  Put25Installation("1502", "8080");
  Put(L"C:\\Own\\2009", "in the way of the year's folder");
  const auto files = [] { return Listing(Cfg(L"")) + Listing(Data(L"")) + Listing(L"C:\\Own\\"); };
  const std::string before = files();
  ASSERT_FALSE(plant.Start());
  EXPECT_EQ(files(), before);

  XmlDocument corrected;
  ASSERT_TRUE(corrected.Load(Cfg(L"default.xcfg").c_str()));
  for (XmlNode* device : corrected.Node(L"CommSystem/Devices")->Childs()) {
    device->EraseTag(L"STDPath");
  }
  ASSERT_TRUE(corrected.Save());
  EXPECT_TRUE(plant.Start());
}

TEST(Migration, EndsBetweenTwoFilesWhenTheProgramIsAskedToEnd) {
  for (const auto put : {&Put25Installation, &PutBraceInstallation}) {
    Plant plant;
    put("1502", "8080");
    const auto files = [] {
      return Listing(Cfg(L"")) + Listing(Data(L"")) + Listing(L"C:\\Own\\");
    };
    const std::string before = files();
    struct : QDSilentProgress {
      bool Cancelled() const override { return true; }
    } asked_to_end;
    QDSetJobRunner([&](const QDJobTexts& texts, const QDJob& job) {
      EXPECT_TRUE(texts.button && texts.cancel_text);
      return job(asked_to_end);
    });
    EXPECT_FALSE(plant.Start());
    EXPECT_EQ(files(), before);
    QDSetJobRunner({});
    EXPECT_TRUE(plant.Start());
    EXPECT_TRUE(plant.Logs("converts stored files"));
  }
}

TEST(Migration, RunsTheStepsThatAVersionLacks) {
  const std::string devices = "<CommSystem><Devices><D/></Devices></CommSystem>";
  const auto version = [](const std::string& text) {
    return "<Information><Version>" + text + "</Version></Information>";
  };
  const std::string untouched = "name=Big font=Arial ";
  const std::string both =
      "id=#1 version=2.7 name=Arial style=NORMAL size=3 color=000000 "
      "orientation=0.00 name=Big ";
  const struct {
    std::string content, style;
  } cases[] = {
      {"", untouched},
      {version("2.70"), untouched},
      {version("2.6.9"), "font=Arial version=2.7 id=#1 "},
      {version("2.4"), both},
      {"<Information/>", both},
      {devices, both},
      {version("2.7.2a") + devices, both},
  };
  for (const auto& c : cases) {
    Plant plant;
    const std::string file = "<main>" + c.content + "</main>";
    Put(Cfg(L"default.xcfg"), file);
    Put(Cfg(L"Big.xsty"), "<design><name>Big</name><font>Arial</font></design>");
    ASSERT_TRUE(plant.Start() && plant.Start());
    EXPECT_EQ(IdNumbers()(TextsOfFile(L"*.xsty")), c.style) << c.content;
    const bool ran = c.style != untouched;
    EXPECT_EQ(Listing(Cfg(L"BeforeMigration\\")), ran ? "Big.xsty|default.xcfg|" : "");
    EXPECT_EQ(
        plant.root.Read(Cfg(ran ? L"BeforeMigration\\default.xcfg" : L"default.xcfg").c_str()),
        file);
  }
}

}  // namespace
