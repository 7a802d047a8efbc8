#include <arpa/inet.h>

#include "deviceconfig/advanced_dialog.h"
#include "deviceconfig/connection_dialogs.h"
#include "deviceconfig/converter_mode.h"
#include "deviceconfig/converter_pages.h"
#include "deviceconfig/device_dialogs.h"
#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "driversupport/devices/common/korvex_testing.h"
#include "testing/simulated_converter.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/progress_dialogs.h"

namespace {

using Fields = std::vector<std::pair<int, QDWString>>;

// Fields of a connection, and of a device.
enum { kLineName = 5460, kPort, kAdvanced = 5464, kAddress = 5467, kSetupPort = 5470, kConverter };
enum { kName = 5600, kDescription = 5602, kStation = 5606, kOwnAddress = 5728, kOwnPort = 5730 };
// Of the converter's pages.
enum { kMask = 5505, kGateway = 5507, kDhcp, kMac = 5510, kIp };

// A message that begins as the text does, with the name of a type in it.
QDWString About(int text, const wchar_t* type) { return QDFormat(QDLoadString(text), type); }

class DeviceForms : public SetupTest {
 protected:
  XmlNode* New(const wchar_t* type, const wchar_t* line = nullptr) {
    new_.Create(L"Device");
    new_.Root()->SetValue(L"Id", L"new");
    new_.Root()->SetValue(L"Driver", type);
    if (line) new_.Root()->SetValue(L"Type", line);
    return new_.Root();
  }
  bool EditChild(XmlNode* device) {
    return EditChildDriver(nullptr, device, Named(L"Bus"), Root());
  }
  bool EditParent(XmlNode* driver) { return EditParentDriver(nullptr, driver, Root()); }

  XmlDocument new_;
};

TEST_F(DeviceForms, RefuseWhatCannotBeStoredAndLeaveTheNodeAlone) {
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>", Child("Arvel", "Meter", 7)) +
            Parent("JandoralRS", "Own", "<Type>RS</Type><Port>4</Port>") +
            Parent("COM_GTCP", "Net", "<Address>host</Address><Socket>0502</Socket>"));
  const struct {
    const wchar_t* type;
    Fields fields;
    QDWString message;
    int focus;
  } cases[] = {
      {L"COM_RS", {}, QDLoadString(359), kLineName},
      {L"COM_RS", {{kLineName, L"A/B"}}, QDLoadString(32764), kLineName},
      {L"COM_RS", {{kLineName, L"A[1"}}, QDLoadString(64755), kLineName},
      {L"COM_RS", {{kLineName, L"A"}, {kPort, L"0"}}, QDLoadString(364), kPort},
      {L"COM_RS", {{kLineName, L"METER"}, {kPort, L"1"}}, QDLoadString(360), kLineName},
      {L"COM_RS", {{kLineName, L"A"}, {kPort, L"03"}}, QDLoadString(34520), kPort},
      {L"COM_RS", {{kLineName, L"A"}, {kPort, L"4"}}, QDLoadString(34520), kPort},
      {L"JandorinRS", {{kName, L"A"}, {kOwnPort, L"3"}}, QDLoadString(34520), kOwnPort},
      {L"COM_GUDP", {{kLineName, L"A"}}, QDLoadString(873), kAddress},
      {L"COM_GUDP", {{kLineName, L"A"}, {kAddress, L"h"}, {kPort, L"0"}}, QDLoadString(366), kPort},
      {L"COM_GTCP",
       {{kLineName, L"A"}, {kAddress, L"h"}, {kPort, L"70000"}},
       QDLoadString(366),
       kPort},
      {L"COM_GMBTCP", {{kLineName, L"A"}, {kAddress, L"host"}}, QDLoadString(33941), kAddress},
      {L"COM_UDP",
       {{kLineName, L"A"}, {kAddress, L"h"}, {kSetupPort, L"0"}},
       QDLoadString(32918),
       kSetupPort},
      {L"ArvelTCP",
       {{kName, L"A"}, {kStation, L"0"}},
       QDFormat(QDLoadString(529), 1, 255),
       kStation},
      {L"Arvel", {{kName, L"A"}, {kStation, L"07"}}, QDLoadString(362), kStation},
  };
  for (const auto& c : cases) {
    XmlNode* node = New(c.type);
    const std::string before = XmlOf(node);
    ui::Script script;
    script.On<QDDeviceForm>(Enters(c.fields))
        .OnMessage(c.message)
        .On<QDDeviceForm>([&](ui::User& user) {
          EXPECT_TRUE(user.Window().GetDlgItem(c.focus)->HasFocus()) << c.focus;
          user.Click(IDCANCEL);
        });
    EXPECT_FALSE(c.type == std::wstring_view(L"Arvel") ? EditChild(node) : EditParent(node));
    EXPECT_EQ(XmlOf(node), before);
  }
}

TEST_F(DeviceForms, KeepAConnectionWithItsAdvancedSettings) {
  Configure(
      Parent("COM_RS", "Bus", "<Port>3</Port><TimeOut>50</TimeOut><BaudRate>2400</BaudRate>"));
  ui::Script script;
  script.On<QDDlgConnectionRSCfg>(Clicks(kAdvanced))
      .On<QDDlgConnectionAdvancedCfg>([](ui::User& user, CDialog& dialog) {
        EXPECT_TRUE(dialog.IsDlgButtonChecked(5505));
        user.Type(5501, L"0"), user.Click(5506), user.Click(IDOK);
      })
      .On<QDDlgConnectionRSCfg>(Enters({{kLineName, L"BUS"}, {5466, L"Cellar"}}))
      .On<QDDlgConnectionGenericTcpUdpCfg>(Enters({{kLineName, L"A"}, {kAddress, L"h"}}));
  EXPECT_TRUE(EditParent(Named(L"Bus")));  // its own name and port are no obstacle
  ASSERT_TRUE(Named(L"BUS"));
  EXPECT_FALSE(Named(L"BUS")->Node(L"TimeOut"));
  EXPECT_EQ(Named(L"BUS")->Value(L"BaudRate"), L"9600");
  EXPECT_EQ(Named(L"BUS")->Value(L"Description"), L"Cellar");
  EXPECT_TRUE(EditParent(New(L"COM_GMBTCP")));
  EXPECT_EQ(new_.Value(L"Socket"), L"502");
  EXPECT_FALSE(EditParent(New(L"Wendra")));  // is never at the top

  // Cancelled, they stay as they were.
  script.On<QDDlgConnectionRSCfg>(Clicks(kAdvanced))
      .On<QDDlgConnectionAdvancedCfg>(Enters({{5501, L"70"}}))
      .On<QDDlgConnectionRSCfg>(Clicks(IDCANCEL));
  const std::string before = XmlOf(Named(L"BUS"));
  EXPECT_FALSE(EditParent(Named(L"BUS")));
  EXPECT_EQ(XmlOf(Named(L"BUS")), before);
}

TEST_F(DeviceForms, SearchADeviceAndAskWhenItIsNotFound) {
  SimulatedArvel meter(5), other(6);
  other.Misbehave(SimulatedUnit::kException, 2);
  SimulatedLine line(kModbusRtu);
  line.Add(meter), line.Add(other);
  PlugIn(line, "COM3");
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>"));
  ui::Script script(60000);
  script.On<QDDlgChildDeviceCfg>(Enters({{kName, L"Meter"}, {kStation, L"6"}}))
      .OnMessage(375, IDNO)
      .On<QDDlgChildDeviceCfg>(Enters({{kStation, L"5"}}));
  ASSERT_TRUE(EditChild(New(L"Arvel")));
  EXPECT_EQ(other.Requests(), 8 * 3);
  EXPECT_EQ(new_.Value(L"StNum"), L"5");

  // Without a change, and with another name, the line is left alone.
  const int asked = meter.Requests();
  script.On<QDDlgChildDeviceCfg>(Clicks(IDOK)).On<QDDlgChildDeviceCfg>(Enters({{kName, L"Main"}}));
  EXPECT_FALSE(EditChild(new_.Root()));
  EXPECT_TRUE(EditChild(new_.Root()));
  EXPECT_EQ(meter.Requests(), asked);

  // It is found at its old number, and given the new one.
  script.On<QDDlgChildDeviceCfg>(Enters({{kStation, L"9"}}));
  EXPECT_TRUE(EditChild(new_.Root()));
  EXPECT_EQ(meter.Get(meter.kHoldingRegisters, meter.kStation), 9);
  EXPECT_EQ(new_.Value(L"StNum"), L"9");

  // One that has replaced it, and has the number already, is found without a question. Nothing
  // listens at 9, as this instrument only notes its number.
  script.On<QDDlgChildDeviceCfg>(Enters({{kStation, L"5"}}));
  EXPECT_TRUE(EditChild(new_.Root()));
  EXPECT_EQ(meter.Get(meter.kHoldingRegisters, meter.kStation), 9);
  EXPECT_EQ(new_.Value(L"StNum"), L"5");

  // Another instrument has the number 6. Once it tells its model it is taken for the device, and
  // this one keeps its number.
  script.On<QDDlgChildDeviceCfg>(Enters({{kStation, L"6"}}))
      .OnMessage(365, IDNO)
      .On<QDDlgChildDeviceCfg>([&](ui::User& user) {
        other.Misbehave(SimulatedUnit::kHealthy);
        user.Click(IDOK);
      });
  EXPECT_TRUE(EditChild(new_.Root()));
  EXPECT_EQ(meter.Get(meter.kHoldingRegisters, meter.kStation), 9);
  EXPECT_EQ(new_.Value(L"StNum"), L"6");
}

TEST_F(DeviceForms, GiveNoInstrumentANumberAtWhichAnotherAnswers) {
  struct Module : SimulatedUnit {
    using SimulatedUnit::SimulatedUnit;
    Bytes Answer(const Bytes& request) override {  // the first reply is lost
      return request == ToBytes("VER") && ++heard > 1 ? ToBytes("5T10") : Bytes();
    }
    int heard = 0;
  } module(7);
  SimulatedArvel meter(5);
  const BothFramings framing;
  SimulatedLine line(framing);
  // The factory's speed, while the line has got a higher one.
  ScriptedUnit is_new(8, [&](const Bytes&) {
    return line.Speed() == 9600 ? Bytes{4, 2, 0, 0} : Bytes();
  });
  int heard = 0;
  ScriptedUnit bad_wire(9, [&](const Bytes& request) {  // each second reply is lost
    const bool hears = line.Speed() == 19200 && request[0] == 4;
    return hears && ++heard % 2 == 1 ? Bytes{4, 2, 0, 0} : Bytes();
  });
  line.Add(meter), line.Add(module), line.Add(is_new), line.Add(bad_wire);
  PlugIn(line, "COM3");
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>", Child("Arvel", "Meter", 5)));
  const int number = meter.Get(meter.kHoldingRegisters, meter.kStation);
  ui::Script script(60000);
  for (const wchar_t* station : {L"7", L"8", L"9"}) {
    script.On<QDDlgChildDeviceCfg>(Enters({{kStation, station}})).OnMessage(365, IDNO);
  }
  script.On<QDDlgChildDeviceCfg>(Clicks(IDCANCEL));
  EXPECT_FALSE(EditChild(Named(L"Meter")));
  EXPECT_EQ(meter.Get(meter.kHoldingRegisters, meter.kStation), number);
}

TEST_F(DeviceForms, StopAskingForANumberAfterACancel) {
  SimulatedArvel meter(5);
  ScriptedUnit silent(9, [](const Bytes&) { return Bytes(); });
  SimulatedLine line(kModbusRtu);
  line.Add(meter), line.Add(silent);
  PlugIn(line, "COM3");
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>", Child("Arvel", "Meter", 5)));
  constexpr int kModel = 1, kAnybody = 8 + 2;  // how often a silent number is asked for each
  const int number = meter.Get(meter.kHoldingRegisters, meter.kStation);
  ui::Script script(60000);
  script.On<QDDlgChildDeviceCfg>(Enters({{kStation, L"9"}}))
      .On<CDlgProgress>([&](ui::User& user) {
        EXPECT_TRUE(silent.WaitForRequests(kModel + 1));
        user.Click(IDCANCEL);
      })
      .OnMessage(581, IDNO)
      .On<QDDlgChildDeviceCfg>(Clicks(IDCANCEL));
  EXPECT_FALSE(EditChild(Named(L"Meter")));
  EXPECT_LT(silent.Requests(), kModel + kAnybody);
  EXPECT_EQ(meter.Get(meter.kHoldingRegisters, meter.kStation), number);
}

TEST_F(DeviceForms, AskAtOneSpeedWhereAConverterKeepsItsOwn) {
  SimulatedArvel meter(5), nobody(9);
  nobody.Misbehave(SimulatedUnit::kException, 11);  // what a gateway says of a silent number
  SimulatedLine line(kModbusTcp);
  line.Add(meter), line.Add(nobody);
  ASSERT_TRUE(line.OpenTcp(0));
  const std::string place = Format("<Address>127.0.0.1</Address><Socket>%d</Socket>", line.Port());
  Configure(Parent("COM_GMBTCP", "Bus", place, Child("Arvel", "Meter", 5)));
  ui::Script script(60000);
  script.On<QDDlgChildDeviceCfg>(Enters({{kName, L"New"}, {kStation, L"9"}}))
      .OnMessage(375, IDNO)
      .On<QDDlgChildDeviceCfg>(Clicks(IDCANCEL));
  EXPECT_FALSE(EditChild(New(L"Arvel")));
  EXPECT_EQ(nobody.Requests(), 3);

  // Whether anybody has a number is asked as often, once its model has not answered.
  script.On<QDDlgChildDeviceCfg>(Enters({{kStation, L"9"}}));
  EXPECT_TRUE(EditChild(Named(L"Meter")));
  EXPECT_EQ(nobody.Requests(), 3 + 1 + 3);
  EXPECT_EQ(meter.Get(meter.kHoldingRegisters, meter.kStation), 9);
}

TEST_F(DeviceForms, TakeHexadecimalStationsAndNeedNotSearch) {
  Configure(Parent("COM_RS", "Bus", "<Port>9</Port>", Child("GMODBUS", "Plc", 1)));
  SetVerifiesChildDevices(false);
  ui::Script script;
  script
      .On<QDDlgChildDeviceCfg>([](ui::User& user) {
        user.Type(kName, L"Panel"), user.Type(kStation, L"1xa");
        EXPECT_EQ(user.Text(kStation), L"1A");
        user.Click(IDOK);
      })
      .On<QDDlgChildDeviceCfg>(Enters({{kName, L"Plc 2"}, {kStation, L"1"}}))
      .On<QDDlgChildDeviceCfg>(Enters({{kName, L"Server"}, {kStation, L"1"}}));
  EXPECT_TRUE(EditChild(New(L"Harrow")));
  EXPECT_EQ(new_.Value(L"StNum"), L"26");
  // These may share a number.
  EXPECT_TRUE(EditChild(New(L"GMODBUS")));
  EXPECT_TRUE(EditChild(New(L"OPCCLIENT")));
}

TEST_F(DeviceForms, LetAModelBringSettingsAndGiveANumber) {
  struct Own : QDDlgChildDeviceCfg {
    using QDDlgChildDeviceCfg::QDDlgChildDeviceCfg;
    bool GetModbusTCPCfg(XmlNode* device) override {
      device->SetValue(L"Ratio", 40);
      return true;
    }
    bool AssignDeviceStnum(int station, QDDriverConnection* line) override {
      return station == 4 && line;
    }
  };
  SetChildDialog<Own>(L"Novrel");
  Configure(Parent("COM_MBTCP", "Bus", "<Address>127.0.0.1</Address><Socket>1</Socket>"));
  ui::Script script;
  script.On<Own>(Enters({{kName, L"Meter"}, {kStation, L"4"}}));
  EXPECT_TRUE(EditChild(New(L"Novrel")));
  EXPECT_EQ(new_.Value(L"Ratio"), L"40");
}

class ConverterForms : public DeviceForms {
 protected:
  void Install(int port = 0) {
    converter_.emplace(port);
    client_.Setup("127.0.0.1", static_cast<WORD>(converter_->Port()));
    present_ = {inet_addr("127.0.0.1"),
                inet_addr("255.0.0.0"),
                0,
                4000,
                QDCarvix::kTcp,
                52,
                38400,
                7,
                1,
                2,
                1,
                1};
    ASSERT_TRUE(client_.PutCfg(present_, true, 5000));
    present_ = Read();
  }
  QDCarvix::Cfg Read() const {
    QDCarvix::Cfg setup;
    EXPECT_TRUE(client_.GetCfg(setup, 5000));
    return setup;
  }
  Fields Reaching() const {
    return {{kLineName, L"Line"},
            {kAddress, L"127.0.0.1"},
            {kSetupPort, QDFormat(L"%d", converter_->Port())}};
  }

  std::optional<SimulatedConverter> converter_;
  QDCarvix client_;
  QDCarvix::Cfg present_;
};

TEST_F(ConverterForms, SetTheConverterUpForItsKindOfConnection) {
  const struct {
    const wchar_t* type;
    const wchar_t* rate;
    int port, protocol, packing, baud, flow, interface;
  } cases[] = {
      {L"COM_MBTCP", L"", 4000, 2, 52, 38400, 1, 3},
      {L"COM_TCP", L"", 10001, 2, 12, 38400, 2, 0},
      {L"COM_TCP_Jandor", L"", 10001, 2, 12, 9600, 0, 3},
      {L"COM_UDP", L"AUTO", 10001, 1, 12, 38400, 0, 3},
      {L"COM_UDP", L"9600", 10001, 1, 12, 9600, 0, 3},
      {L"COM_PARKING", L"", 10001, 1, 12, 19200, 0, 3},
  };
  for (const auto& c : cases) {
    Install();
    New(c.type)->SetValue(L"BaudRate", c.rate);
    ui::Script script;
    script.On<QDDlgConnectionCarvixCfg>(Enters(Reaching()))
        .On<QDDlgConnectionCarvixCfg>(Clicks(IDOK));
    EXPECT_TRUE(EditParent(new_.Root()));
    const QDCarvix::Cfg wanted{present_.ip, present_.netmask, 0, c.port, c.protocol,
                               c.packing,   c.baud,           8, 0,      1,
                               c.flow,      c.interface};
    EXPECT_TRUE(Read() == wanted) << WideToUtf8(c.type);
    const int asked = converter_->Unit().Requests();
    EXPECT_TRUE(EditParent(new_.Root()));
    EXPECT_EQ(converter_->Unit().Requests(), asked + 1);  // read, and not written again
  }
}

TEST_F(ConverterForms, WaitForAConverterThatRestarts) {
  Install();
  enum { kRead = 1, kWritten, kRestarting, kBack };
  converter_->Unit().Misbehave([asked = 0]() mutable {
    return std::pair(++asked == kRestarting ? SimulatedUnit::kSilent : SimulatedUnit::kHealthy, 0);
  });
  const int asked = converter_->Unit().Requests();
  ui::Script script(60000);
  script.On<QDDlgConnectionCarvixCfg>(Enters(Reaching()));
  EXPECT_TRUE(EditParent(New(L"COM_UDP")));
  EXPECT_EQ(converter_->Unit().Requests(), asked + kBack);
}

TEST_F(ConverterForms, FollowTheConverterToItsNewAddress) {
  Install();
  ui::Script script;
  script
      .On<QDDlgConnectionCarvixCfg>([&](ui::User& user) {
        for (const auto& [id, text] : Reaching()) user.Type(id, text);
        user.Click(kConverter);
      })
      .On<QDDlgConnectionCarvixAddressCfg>(Enters({{kIp, L"10.1.2"}}))
      .OnMessage(868)
      .On<QDDlgConnectionCarvixAddressCfg>(Enters({{kIp, L"10.1.2.3"}, {kPort, L"4001"}}))
      .OnMessage(871, IDYES)
      .On<QDDlgConnectionCarvixCfg>([](ui::User& user) {
        EXPECT_EQ(user.Text(kAddress), L"10.1.2.3");
        EXPECT_EQ(user.Text(kPort), L"4001");
        user.Type(kAddress, L"127.0.0.1"), user.Click(kConverter);
      })
      .On<QDDlgConnectionCarvixAddressCfg>([&](ui::User& user) {
        EXPECT_EQ(user.Text(kIp), L"10.1.2.3");
        user.Click(kDhcp), user.Click(IDOK);
      })
      .On<QDDlgConnectionCarvixCfg>(Clicks(IDCANCEL));
  EXPECT_FALSE(EditParent(New(L"COM_UDP")));
  EXPECT_EQ(Read().ip, 0u);  // it keeps what was written
  EXPECT_EQ(Read().netmask, inet_addr("255.255.255.0"));
}

TEST_F(ConverterForms, AskWhatToDoWithoutAConverter) {
  const QDWString give_address = About(33942, L"ArvelTCP");
  ui::Script script;
  script.On<QDDlgXportDeviceCfg>(Enters({{kName, L"Meter"}, {kOwnAddress, L"host"}}))
      .OnMessage(give_address, IDYES)
      .OnMessage(33943)
      .On<QDDlgXportDeviceCfg>(Clicks(IDOK))
      .OnMessage(give_address, IDNO)
      .OnMessage(375, IDYES);
  EXPECT_TRUE(EditParent(New(L"ArvelTCP", L"ModbusTCP")));
  EXPECT_EQ(XmlOf(new_.Root()),
            "<Device><Id>new</Id><Driver>ArvelTCP</Driver><Type>ModbusTCP</Type><Name>Meter</Name>"
            "<Description></Description><StNum>1</StNum><Address>host</Address><Socket>502</Socket>"
            "<SocketCfg>30718</SocketCfg></Device>");
  // It is there already.
  script.On<QDDlgXportDeviceCfg>(Enters({{kOwnAddress, L"other host"}}))
      .OnMessage(give_address, IDNO)
      .OnMessage(581, IDYES);
  EXPECT_TRUE(EditParent(new_.Root()));
}

// Changing the machine's network tables takes a right that a network of the test's own gives.
TEST_F(ConverterForms, FindAConverterByItsMacAddress) {
  constexpr char kInside[] = "MERIDANE_OWN_NETWORK";
  if (!getenv(kInside)) {
    // The simulated converter's address moves to an interface that knows MAC addresses.
    const std::string enter = Format(
        "%s=1 unshare -rn sh -c 'ip link set lo up && ip address flush dev lo && "
        "ip link add wire up type veth && echo 1 > /proc/sys/net/ipv4/conf/wire/route_localnet && "
        "ip address add 127.0.0.1/8 dev wire && ",
        kInside);
    if (std::system((enter + "true' 2>/dev/null").c_str()) != 0) GTEST_SKIP() << "no namespaces";
    const std::string again = "\"$0\" --gtest_brief=1 --gtest_filter=*ByItsMacAddress' \"" +
                              NativePath(GetModuleFileNameW().c_str()) + "\"";
    EXPECT_EQ(std::system((enter + again).c_str()), 0);
    return;
  }
  Install(QDCarvix::kUsualPort);
  ui::Script script(60000);
  script.On<QDDlgConnectionCarvixCfg>(Enters({{kLineName, L"Line"}, {kAddress, L"127.0.0.9"}}))
      .OnMessage(About(33942, L"COM_UDP"), IDYES)
      .On<QDDlgConnectionCarvixMACAddressCfg>(Enters({{kMac, L"000-1-02-03-04-05"}}))
      .OnMessage(867)
      .On<QDDlgConnectionCarvixMACAddressCfg>(
          Enters({{kMac, L"00-01-02-03-04-0f"}, {kIp, L"127.0.0.1"}}))
      .OnMessage(About(33946, L"COM_UDP"), IDNO)
      .On<QDDlgConnectionCarvixMACAddressCfg>(Enters({{kMac, L"00-01-02-03-04-05"}}))
      .On<QDDlgConnectionCarvixAddressCfg>(Enters({{kGateway, L"127.0.0.2"}}))
      .OnMessage(33948, IDYES);
  EXPECT_TRUE(EditParent(New(L"COM_UDP")));
  EXPECT_EQ(new_.Value(L"Address"), L"127.0.0.1");
  EXPECT_EQ(Read().gateway, inet_addr("127.0.0.2"));
  EXPECT_EQ(Read().port, 10001);
}

TEST_F(ConverterForms, Walk) {
  Configure(Parent("COM_RS", "Bus", "<Port>3</Port>"));
  const auto parent = [this](const wchar_t* type) { return [=, this] { EditParent(New(type)); }; };
  ui::Walk({
      {"serial connection", parent(L"COM_RS")},
      {"serial advanced", parent(L"COM_RS"), {kAdvanced}},
      {"gateway connection", parent(L"COM_GTCP")},
      {"gateway advanced", parent(L"COM_GTCP"), {kAdvanced}},
      {"converter connection", parent(L"COM_UDP")},
      {"serial device", parent(L"JandoralRS")},
      {"network device", parent(L"KESTROM")},
      {"child device", [this] { EditChild(New(L"Arvel")); }},
      {"converter address",
       [this] {
         QDDlgConnectionCarvixAddressCfg(nullptr, L"UDP", &client_, &present_, New(L"COM_UDP"))
             .DoModal();
       }},
      {"converter MAC address",
       [this] { QDDlgConnectionCarvixMACAddressCfg(nullptr, L"", New(L"COM_UDP")).DoModal(); }},
  });
}

}  // namespace
