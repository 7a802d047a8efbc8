#include "web/configuration/calls.h"

#include "reports/report_server.h"
#include "scada/scada_server.h"
#include "systemevents/system_event_file.h"
#include "tools/guid.h"
#include "tools/pictures.h"
#include "web/plant_testing.h"

namespace {

std::string Ids(const GUID& guid) {
  return Format("<id>%s</id><idEngine>%s</idEngine>", guidtoc(guid).Text(), guidtoc(guid).Text());
}

class ConfigurationApi : public testing::Test {
 protected:
  ConfigurationApi() { plant_.setup.SetImagesPath(L"C:\\Cfg\\Images\\"); }

  void Store(const std::wstring& file, const std::string& text) {
    plant_.root.Write((L"C:\\Cfg\\" + file).c_str(), text);
  }
  WebPlant::Answer Ask(const std::string& path, const char* user = nullptr) const {
    return plant_.AskPath("/3.0/services/" + path, "", user);
  }
  // The root element of the answer.
  std::string Get(const std::string& path) const {
    const WebPlant::Answer answer = Ask(path);
    EXPECT_EQ(answer.status, 200) << path;
    if (!answer.body.starts_with(kXmlDeclaration)) return "no document: " + answer.body;
    plant_.root.Write(L"C:\\answer.xml", answer.body);
    EXPECT_EQ(RunCommand("xmllint --noout '" + plant_.root.Path() + "/drive_c/answer.xml' 2>&1"),
              "");
    return answer.body.substr(kXmlDeclaration.size());
  }

  WebPlant plant_;
  const QDMeridaneGuids& guids_ = QDMeridaneGuids::get();
};

TEST_F(ConfigurationApi, KnowsItsCallsByTheirBeginningAndAnswersThemToUsersOnly) {
  EXPECT_EQ(Ask("engine/getCommSystem.xmlX?info=ID").status, 200);
  EXPECT_EQ(Ask("engine/GetCommSystem.xml").status, 501);
  EXPECT_EQ(Ask("Engine/getCommSystem.xml").status, 404);
  EXPECT_EQ(plant_.AskPath("/3.0/engine/getCommSystem.xml").status, 404);
  EXPECT_EQ(plant_.AskPath("/services/3.0/services/engine/getCommSystem.xml").status, 200);
  EXPECT_EQ(plant_.AskPath("/3.0/services/commsystem/get.xml", "<main/>").status, 404);

  Store(L"1.Bill.XRPT", "<reportLayout><name>Bill</name></reportLayout>");
  Store(L"2.Bill.XSCN", "<scadaLayout><name>Bill</name></scadaLayout>");
  plant_.Secure();
  for (const ConfigurationCall& call : ConfigurationCalls()) {
    const std::string path = std::string(call.group).append(call.name) + "?id=Bill?isEditor=true";
    const WebPlant::Answer refused = Ask(path);
    EXPECT_EQ(refused.status, 401) << path;
    EXPECT_TRUE(refused.body.starts_with("<HTML>Acess to resource ")) << path;
    EXPECT_EQ(Ask(path + "?isApplet=true").status, 203) << path;
    // Every user has the system's right, but none to a report or screen.
    EXPECT_EQ(Ask(path, "owner").status, call.name.ends_with("Layout.xml") ? 401 : 200) << path;
  }
}

TEST_F(ConfigurationApi, DescribesTheTypesThatTheProductOffers) {
  XmlDocument drivers;
  drivers.Parse(
      "<d><Driver><Id>COM_PARKING</Id><Name>IDS_00001</Name></Driver>"
      "<Driver><Id>Cadwel</Id><Name>A &amp; B</Name></Driver>"
      "<Driver><Id>IPCAM</Id><Name>Camera</Name></Driver></d>");
  plant_.setup.ReadDriversSetup(drivers.Root());
  EXPECT_EQ(Get("engine/getCommSystem.xml?info=ALLOWED?info=ID"),
            "<commSystem>" + Ids(guids_.getCommSystemGuid()) +
                "<allowedDevices><driver><type>COM_PARKING</type><allowedDevices><driver>"
                "<type>Cadwel</type><max>128</max></driver></allowedDevices></driver>"
                "<driver><type>IPCAM</type></driver></allowedDevices></commSystem>");
  EXPECT_EQ(Get("engine/getCommSystem.xml?info=DEVICES"), "<commSystem></commSystem>");

  XmlDocument all;
  ASSERT_TRUE(all.Parse(Get("engine/getCommSystem.xml?info=supported").c_str()));
  EXPECT_TRUE(all.Node(L"idEngine") && all.Node(L"allowedDevices"));
  EXPECT_EQ(all.Value(L"families/family?type=INOUT?/text/textStr"), L"/");
  EXPECT_EQ(all.Node(L"supportedDevices")->Size(), 4) << "and the generic one; none of the virtual";
  EXPECT_EQ(all.Value(L"supportedDevices/driver?type=COM_PARKING?/text/textId"), L"IDS_00001");
  const XmlNode* sensor = all.Node(L"supportedDevices/driver?type=Cadwel?");
  ASSERT_TRUE(sensor);
  EXPECT_EQ(sensor->Value(L"text/textStr"), L"A & B");
  EXPECT_EQ(sensor->Value(L"family"), L"PARKING");
  QDWString large;  // stays empty in a build without windows, which draws no pictures
  EncodedBmpImage(large, plant_.setup.getLargeImage(L"Cadwel"));
  EXPECT_EQ(sensor->Value(L"imageLarge"), large);
}

TEST_F(ConfigurationApi, GivesThePublishedDevicesWithoutTheirSecrets) {
  ASSERT_TRUE(plant_.configuration.Parse(
      "<main><Information><Version></Version></Information><CommSystem><Other>x</Other>"
      "<Device><Name>A&amp;B\x01</Name><Password>secret</Password><Description></Description>"
      "<Uri>/img.cgi?user=a&amp;pwd=b</Uri>"
      "<ChildDevices><ChildDevice><StNum>1</StNum><Access>1234</Access></ChildDevice></"
      "ChildDevices>"
      "</Device></CommSystem><ViewSetups><ViewSetup><Id>2</Id>"
      "<A>\x02</A><B>\xEF\xBF\xBF</B></ViewSetup></ViewSetups></main>"));
  plant_.configuration.Publish();
  plant_.configuration.Root()->SetValue(L"CommSystem/Device/Name", L"being edited");
  EXPECT_EQ(
      Get("commsystem/get.xml"),
      "<systemConfiguration><information></information><childDevices><device>"
      "<name>A&amp;B "
      "</name><uri>/img.cgi</uri><childDevices><childDevice><stNum>1</stNum></childDevice>"
      "</childDevices></device></childDevices><deviceGroups></deviceGroups><viewSetups>"
      "<viewSetup><id>2</id><a> </a><b> </b></viewSetup></viewSetups><unitSetups></unitSetups>"
      "</systemConfiguration>");
}

TEST_F(ConfigurationApi, GivesTariffsFormulasAndEventsAsTheyAreStored) {
  const std::string tariff =
      "<d><id>7</id><name>D&lt;</name><calendar><y>1</y></calendar><hourTypes><h>2</h></"
      "hourTypes></d>";
  Store(L"Day.XDCT", tariff);
  Store(L"Day.XDCTI", tariff);
  Store(L"Broken.XDCT", "<d>");
  plant_.root.Write(L"C:\\Outside.XDCT", tariff);
  const std::string tariffs = "<discriminators>" + Ids(guids_.getDiscriminatorsGuid()) +
                              "<discriminator><id>7</id><idEngine>7</idEngine><name>D&lt;</name>";
  EXPECT_EQ(Get("discriminators/get.xml"), tariffs + "</discriminator></discriminators>");
  EXPECT_EQ(Get("discriminators/getDiscriminator.xml?name=None?name=..\\Outside?name=day"),
            tariffs +
                "<hourTypes><h>2</h></hourTypes><calendar><y>1</y></calendar></discriminator>"
                "</discriminators>");

  const std::string groups = "<variablesGroups>" + Ids(guids_.getCalculatedVariablesGuid());
  EXPECT_EQ(Get("calculated/getVariablesGroups.xml"), groups + "</variablesGroups>");
  Store(L"default.xcal", "<m><Group><f>1&lt;2</f></Group></m>");
  EXPECT_EQ(Get("calculated/getVariablesGroups.xml"),
            groups + "<group><f>1&lt;2</f></group></variablesGroups>");

  Store(L"default.xtmt", "<m><weeks>w</weeks><other>o</other><days>d</days></m>");
  EXPECT_EQ(Get("events/getCalendars.xml"), "<eventsCalendars>" +
                                                Ids(guids_.getEventsCalendarsGuid()) +
                                                "<days>d</days><weeks>w</weeks></eventsCalendars>");
  Store(L"default.xeve", "<m><events>e</events><eventsGroups>g</eventsGroups></m>");
  const std::pair<std::string, std::string> cases[] = {
      {"", "<eventsGroups>g</eventsGroups><events>e</events>"},
      {"?info=GROUPS?info=EVENTS", "<eventsGroups>g</eventsGroups>"},
      {"?info=EVENTS", "<events>e</events>"},
      {"?info=", ""}};
  for (const auto& [query, parts] : cases) {
    EXPECT_EQ(Get("events/get.xml" + query),
              "<systemEvents>" + Ids(guids_.getEventsGuid()) + parts + "</systemEvents>");
  }
}

TEST_F(ConfigurationApi, GivesPicturesAndStyles) {
  Store(L"Images\\A&B.ximg", "<i><id>1</id></i>");
  Store(L"Images\\A&B.img", "Zm9v");
  Store(L"Images\\Bad.ximg", "<i>");
  Store(L"Images\\C.ximg", "<i/>");
  Store(L"Images\\C.limg", "<Yg==");
  Store(L"Outside.ximg", "<i/>");
  Store(L"Images\\images.xcfg",
        "<g><nodes><n><name>A</name></n><n><name>B</name><images><i>C</i></images></n></nodes>"
        "<images><i>x</i><i>y</i></images></g>");
  const std::string first = "<image><id>1</id><idEngine>1</idEngine><name>A&amp;B</name>";
  EXPECT_EQ(Get("images/get.xml"),
            "<imagesGroups>" + Ids(guids_.getImagesGuid()) + "<images>" + first +
                "</image><image><name>C</name><image64>&lt;Yg==</image64></image></images>"
                "<group><name>/</name><image>x</image><image>y</image><group><name>B</name>"
                "<image>C</image></group><group><name>A</name></group></group></imagesGroups>");
  EXPECT_EQ(Get("images/getImage.xml?name=..\\Outside?name=A&B?name=Bad?name=A&B"),
            "<images>" + first + "<image64>Zm9v</image64></image></images>");

  Store(L"1.Head.XSTY",
        "<s><id>1</id><name>Head</name><font><name>Sans</name><style>ITALICBOLD</style>"
        "<color>FF</color><size>9.50</size><orientation>90</orientation></font></s>");
  Store(L"2.Plain.XSTY", "<s><font><style>Bold</style></font></s>");
  EXPECT_EQ(
      Get("styles/get.xml"),
      "<styles>" + Ids(guids_.getStylesGuid()) +
          "<style><id>1</id><idEngine>1</idEngine><name>Head</name><font>Sans</font>"
          "<bold>T</bold><italic>T</italic><size>9.50</size><orientation>90</orientation>"
          "<color>FF</color></style><style><bold>F</bold><italic>F</italic></style></styles>");
}

TEST_F(ConfigurationApi, GivesReportsAndScreensAsStoredOrAsLaidOut) {
  Store(L"1.a.b.XRPT", "<reportLayout><Name>a.b</Name><page><x></x></page></reportLayout>");
  Store(L"2.Hall.XSCN", "<scadaLayout><page><name>P</name></page></scadaLayout>");
  Store(L"3..XSCN", "<scadaLayout/>");
  EXPECT_EQ(Get("reports/information.xml"),
            "<reportInformation><reports><report>a.b</report></reports></reportInformation>");
  EXPECT_EQ(Get("scadas/information.xml"),
            "<scadaInformation><screens><screen>Hall</screen></screens></scadaInformation>");
  EXPECT_EQ(Get("reports/reportLayout.xml?isEditor=true?id=A.B?id=other"),
            "<reportLayout><name>a.b</name><page></page></reportLayout>");
  for (const char* id : {"", "b", "*"}) {
    EXPECT_EQ(Ask(std::string("reports/reportLayout.xml?isEditor=true?id=") + id).status, 404)
        << id;
  }

  const std::string report =
      "reports/reportLayout.xml?id=a.b?info=TOOLBAR?begin=01012024?end=01022024";
  EXPECT_EQ(Ask(report + "?isEditor=TRUE").status, 503);
  QDReportServer::instance->Start();
  QDScadaServer::instance->Start();
  EXPECT_EQ(Ask(report).body, plant_.Ask(report).body);
  EXPECT_NE(Get(report).find("01012024"), std::string::npos);
  EXPECT_TRUE(Get("scadas/scadaLayout.xml?x=1?id=Hall").starts_with("<scadaLayout>"));
  QDScadaServer::instance->Stop();
  QDReportServer::instance->Stop();
}

TEST_F(ConfigurationApi, NotesWhoAsksForALayoutButNotForItsFile) {
  QDSystemEventsServer diary;
  XmlDocument preferences;
  preferences.Parse("<p><SaveSystemEvents>T</SaveSystemEvents></p>");
  diary.loadCfg(preferences.Root());
  plant_.Secure();
  for (const char* path : {"reports/reportLayout.xml?id=Bill", "scadas/scadaLayout.xml?id=Hall",
                           "scadas/scadaLayout.xml?id=Hall?isEditor=true"}) {
    EXPECT_EQ(Ask(path, "owner").status, 401);
  }
  QDWString path;
  QDSystemEventFile file;
  ASSERT_TRUE(file.Open(diary.systemEventFileName(path, QDDateTime::UTC()), true));
  EXPECT_EQ(file.NRecords(), 4) << "each is asked without a login first";
}

TEST_F(ConfigurationApi, GivesPreferencesAndUsersWithoutPasswords) {
  Store(L"default.xcfg",
        "<main><Preferences><SMTP><User>me</User><Password>secret</Password></SMTP>"
        "<HTTP><Port>80</Port></HTTP><Authentication>F</Authentication></Preferences></main>");
  EXPECT_EQ(Get("system/getPreferences.xml"),
            "<preferences>" + Ids(guids_.getPreferencesGuid()) +
                "<authentication>F</authentication><http><port>80</port></http><client></client>"
                "<smtp><user>me</user></smtp><rss></rss></preferences>");

  const std::string beginning = "<authoritation>" + Ids(guids_.getAuthoritationGuid());
  EXPECT_EQ(Get("system/getAuthoritation.xml"), beginning + "</authoritation>");
  Store(L"Security.xcfg",
        "<m><Security><Profiles><P><Name>p</Name><Resources><R><Type>DeviceForce</Type><Id>Logger"
        "</Id></R><R><Type>device</Type><Id>Hall</Id></R></Resources></P></Profiles><Users><U>"
        "<Name>ana</Name><Password>secret</Password><CompleteName>A &lt;B&gt;</CompleteName></U>"
        "</Users><NoAuthenticatedUser><Enabled>T</Enabled><Profiles><P><Name>p</Name></P>"
        "</Profiles></NoAuthenticatedUser></Security></m>");
  EXPECT_EQ(
      Get("system/getAuthoritation.xml"),
      beginning +
          "<profiles><profile><name>p</name><resources><resource><type>DEVICEFORCE</type>"
          "<id>LOGGER</id></resource><resource><type>device</type><id>Hall</id></resource>"
          "</resources></profile></profiles><users><user><name>ana</name><completeName>"
          "A &lt;B&gt;</completeName><profiles></profiles></user></users><noAuthenticatedUser>"
          "<enabled>T</enabled><profiles><profile><name>p</name></profile></profiles>"
          "</noAuthenticatedUser></authoritation>");
}

}  // namespace
