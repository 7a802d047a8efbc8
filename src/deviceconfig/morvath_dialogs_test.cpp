#include "deviceconfig/morvath_dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "support/protected_password.h"
#include "testing/simulated_morvath.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

namespace {

using ui::Script, ui::User;
using Below = QDDlgNewModifyMorvath;
using Serial = QDDlgRSMorvathDeviceCfg;
using Network = QDDlgXportMorvathDeviceCfg;
using Fields = std::vector<std::pair<int, QDWString>>;

enum { kName = 5600, kDescription = 5602, kLink = 5605, kMeasure = 5607, kKey = 5609, kStation };
enum { kOwnName = 5746, kOwnStation = 5750, kAddress = 5752, kPort = 5754, kOwnKey = 5611 };
enum { kZone = 6522, kDownload = 6388 };

class MorvathForms : public SetupTest {
 protected:
  MorvathForms() { line_.Add(meter_); }

  XmlNode* New(const wchar_t* type, const wchar_t* line = L"") {
    new_.Create(L"Device");
    new_.Root()->SetValue(L"Id", L"new");
    new_.Root()->SetValue(L"Driver", type);
    new_.Root()->SetValue(L"Type", line);
    return new_.Root();
  }
  bool EditChild(XmlNode* node) { return EditChildDriver(nullptr, node, Named(L"Bus"), Root()); }
  static std::string Meter(const std::string& name, const std::string& more) {
    return Driver("ChildDevice", "Morvath", name, more);
  }
  static auto WithDownload(const Fields& fields) {
    return [fields](User& user) {
      user.Click(kDownload);
      Enters(fields)(user);
    };
  }
  static std::string KeyOf(const XmlNode* node) {
    QDString key;
    EXPECT_TRUE(IsProtectedPassword(node->Value(L"Access")));
    EXPECT_TRUE(UnprotectPassword(node->Value(L"Access"), key));
    return key.Text();
  }

  XmlDocument new_;
  SimulatedMorvath meter_{3};
  SimulatedLine line_{kUnframed};
};

TEST_F(MorvathForms, Walk) {
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>"));
  ui::Walk(
      {{"Morvath new", [&] { EditChild(New(L"Morvath")); }},
       {"Morvath serial", [&] { EditParentDriver(nullptr, New(L"MorvathRS", L"RS"), Root()); }},
       {"Morvath network",
        [&] { EditParentDriver(nullptr, New(L"MorvathTCP", L"UDP"), Root()); }}});
}

TEST_F(MorvathForms, ANewMeterIsTriedWithItsKeyWhichTheConfigurationHides) {
  meter_.With([](auto& state) { state.key = 12345678; });
  PlugIn(line_, "COM3");
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>"));
  UserSettings().WriteString(L"DefaultMeterAccessKey", L"77");
  Script script;
  script
      .On<Below>([](User& user) {
        EXPECT_FALSE(user.Window().GetDlgItem(kKey)->IsWindowEnabled());
        EXPECT_EQ(user.Text(kKey), L"77");
        user.Click(kDownload);
        user.Pick(kZone, TimeZoneList().Find(L"Europe/Brussels"));
      })
      .On<Below>(Enters({{kName, L"Mains"}, {kStation, L"3"}, {kKey, L"1234x5678"}}));
  ASSERT_TRUE(EditChild(New(L"Morvath")));
  EXPECT_EQ(meter_.With([](auto& state) { return state.last_key; }), 12345678u);
  EXPECT_EQ(KeyOf(new_.Root()), "12345678");
  EXPECT_EQ(XmlOf(new_.Root()).find("12345678"), std::string::npos);
  EXPECT_EQ(new_.Value(L"DownloadIEC"), L"T");
  EXPECT_EQ(new_.Value(L"OlsonZone"), L"Europe/Brussels");

  const std::string stored = XmlOf(new_.Root());
  script.On<Below>(Clicks(IDOK)).On<Below>([](User& user) {
    user.Type(kKey, L"5");
    user.Click(IDCANCEL);
  });
  EXPECT_FALSE(EditChild(new_.Root())) << "nothing was changed";
  EXPECT_FALSE(EditChild(new_.Root()));
  EXPECT_EQ(XmlOf(new_.Root()), stored);
}

TEST_F(MorvathForms, AChangedStationIsTriedAtItsNewNumber) {
  PlugIn(line_, "COM3");
  Configure(
      Parent("COM_RS", "Bus", "<Port>3</Port>",
             Meter("Mains", "<StNum>2</StNum><Access>9</Access><OlsonZone>Mars</OlsonZone>")));
  Script script;
  script.On<Below>(Enters({{kStation, L"3"}}));
  ASSERT_TRUE(EditChild(Named(L"Mains")));
  EXPECT_EQ(Named(L"Mains")->Value(L"StNum"), L"3");
  EXPECT_EQ(Named(L"Mains")->Value(L"OlsonZone"), L"Mars");
  EXPECT_EQ(KeyOf(Named(L"Mains")), "9");
}

TEST_F(MorvathForms, RefuseWhatTheMeterOrItsNeighboursCannotTake) {
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>",
                   Meter("Other", "<StNum>1</StNum><AddressLink>4</AddressLink>")));
  const struct {
    Fields fields;
    QDWString message;
  } cases[] = {
      {{{kLink, L"65536"}}, QDFormat(QDLoadString(533), 0, 65535)},
      {{{kLink, L"65535"}, {kMeasure, L"65536"}}, QDFormat(QDLoadString(535), 0, 65535)},
      {{{kKey, L"4294967296"}}, L"The access key must lie between 0 and 4294967295."},
      {{{kKey, L"4294967295"}, {kStation, L"01"}}, QDLoadString(362)},
      {{{kStation, L"2"}, {kLink, L"04"}}, QDLoadString(201)},
  };
  for (auto c : cases) {
    c.fields.emplace_back(kName, L"Mains");
    Script script;
    script.On<Below>(WithDownload(c.fields)).OnMessage(c.message).On<Below>(Clicks(IDCANCEL));
    EXPECT_FALSE(EditChild(New(L"Morvath")));
  }
}

TEST_F(MorvathForms, OfferDownloadsOnlyOnLinesThatCarryThem) {
  SetVerifiesChildDevices(false);
  Configure(Parent("COM_MBTCP", "Bus", "<Address>host</Address>",
                   Meter("Other", "<StNum>2</StNum><AddressLink>1</AddressLink>")));
  Script script;
  script.On<Below>([](User& user) {
    EXPECT_FALSE(user.Window().GetDlgItem(kDownload)->IsWindowEnabled());
    Enters({{kName, L"Mains"}})(user);
  });
  ASSERT_TRUE(EditChild(New(L"Morvath")));
  EXPECT_EQ(new_.Value(L"DownloadIEC"), L"F");

  script.On<Below>(WithDownload({{kName, L"Alone"}})).OnMessage(375, IDYES);
  EXPECT_TRUE(EditChildDriver(nullptr, New(L"Morvath"), nullptr, Root()));
}

TEST_F(MorvathForms, AMeterOnItsOwnPortIsGivenItsNewNumber) {
  meter_.With([](auto& state) { state.key = 42; });
  PlugIn(line_, "COM4");
  Configure(Parent("MorvathRS", "Mains", "<Type>RS</Type><Port>4</Port><StNum>3</StNum>"));
  Script script;
  script.On<Serial>(WithDownload({{kOwnStation, L"8"}, {kOwnKey, L"42"}}));
  ASSERT_TRUE(EditParentDriver(nullptr, Named(L"Mains"), Root()));
  EXPECT_EQ(meter_.modbus.Get(SimulatedModbusUnit::kHoldingRegisters, 8), 8);
  EXPECT_EQ(Named(L"Mains")->Value(L"StNum"), L"8");
  EXPECT_EQ(KeyOf(Named(L"Mains")), "42");
}

TEST_F(MorvathForms, AMeterOnItsOwnPortKeepsTheSpeedAtWhichItWasFound) {
  meter_.Misbehave([this] {
    return std::pair(line_.Speed() == 9600 ? SimulatedUnit::kHealthy : SimulatedUnit::kSilent, 0);
  });
  PlugIn(line_, "COM4");
  Script script(60000);
  script.On<Serial>(Enters({{kOwnName, L"Mains"}, {kOwnStation, L"3"}, {kPort, L"4"}}));
  ASSERT_TRUE(EditParentDriver(nullptr, New(L"MorvathRS", L"RS"), Root()));
  EXPECT_EQ(new_.Value(L"ComBaudRate"), L"9600");
}

TEST_F(MorvathForms, AMeterBehindAConverterIsStoredInTheComputersZone) {
  ASSERT_TRUE(SetLocalTimeZone("Europe/Brussels"));
  Script script;
  script.On<Network>(Enters({{kOwnName, L"Mains"}, {kAddress, L"host"}}))
      .OnMessage(QDFormat(QDLoadString(33942), L"MorvathTCP"), IDNO)
      .OnMessage(375, IDYES);
  ASSERT_TRUE(EditParentDriver(nullptr, New(L"MorvathTCP", L"UDP"), Root()));
  EXPECT_EQ(KeyOf(new_.Root()), "1");
  new_.Root()->Erase(L"Access");
  EXPECT_EQ(XmlOf(new_.Root()),
            "<Device><Id>new</Id><Driver>MorvathTCP</Driver><Type>UDP</Type><Name>Mains</Name>"
            "<Description></Description><StNum>1</StNum><AddressLink>1</AddressLink>"
            "<Measure>1</Measure><Address>host</Address><Socket>10001</Socket>"
            "<SocketCfg>30718</SocketCfg><DownloadIEC>F</DownloadIEC>"
            "<OlsonZone>Europe/Brussels</OlsonZone></Device>");
}

TEST(TimeZoneList, RunsFromWestToEastAndKnowsNamesExactly) {
  const TimeZoneList list;
  EXPECT_GT(list.Zones().front().rules.Bias, 0);
  EXPECT_LT(list.Zones().back().rules.Bias, 0);
  EXPECT_EQ(list.Zones().at(list.Find(L"Europe/Brussels")).rules.Bias, -60);
  EXPECT_EQ(list.Find(L"europe/brussels"), -1);
  EXPECT_TRUE(LessTimeZone({{}, {}, {}, L"Z"}, {{}, {}, {}, L"a"}));
}

}  // namespace
