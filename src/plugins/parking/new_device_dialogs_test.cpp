#include "plugins/parking/new_device_dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "platform/ui/testing/steps.h"
#include "plugins/parking/simulated.h"
#include "plugins/testing/dialogs.h"
#include "tools/xml/xml_nodes.h"

namespace {

using ui::User;
using Sensor = QDDlgNewModifyCadwel;
using Board = QDDlgNewModifyIlvane;

class NewBusDevice : public SimulatedCarPark {
 protected:
  XmlNode& Bus() { return *configuration_.Node(L"CommSystem/Device"); }
  bool Edit(XmlNode* device) {
    return EditChildDriver(nullptr, device, &Bus(), configuration_.Root());
  }
  bool Add(const wchar_t* type) {
    added_.Create(L"ChildDevice");
    added_.Root()->SetValue(L"Id", L"new");
    added_.Root()->SetValue(L"Driver", type);
    return Edit(added_.Root());
  }
  static std::string Values(const XmlNode& node, std::initializer_list<const wchar_t*> keys) {
    std::string texts;
    for (const wchar_t* key : keys) texts += WideToUtf8(node.Value(key, L"-").View()) + "|";
    return texts;
  }
  void GivePlaceTheAddress(int address) {
    configuration_.DeviceNode(L"Place")->SetValue(L"Addresses/Address", address);
  }

  XmlDocument added_;
};

TEST_F(NewBusDevice, Walk) {
  GivePlaceTheAddress(5);
  ui::Walk({{"Cadwel new", [this] { Add(L"Cadwel"); }},
            {"Cadwel virtual", [this] { Edit(configuration_.DeviceNode(L"Place")); }},
            {"Ilvane new", [this] { Add(L"Talvery"); }}});
}

TEST_F(NewBusDevice, SeveralSensorsPassOverAddressesAndNamesInUse) {
  GivePlaceTheAddress(5);
  configuration_.DeviceNode(L"Board")->SetValue(L"Name", L"p 0008");
  ui::Script script;
  script.On<Sensor>([](User& user) {
    user.Click(Sensor::kAddMore);
    user.Click(Sensor::kMode + 2);
    EXPECT_FALSE(user.Window().GetDlgItem(Sensor::kVirtual)->IsWindowEnabled());
    EXPECT_EQ(user.Window().Item<CComboBox>(Sensor::kCount).GetCount(), 126);
    user.Pick(Sensor::kCount, L"4");
    ui::Inspect(user.Window(), "Cadwel several");
    Enters({{Sensor::kName, L"P"}, {Sensor::kDescription, L"D"}, {Sensor::kStation, L"4"}})(user);
  });
  ASSERT_TRUE(Add(L"Cadwel"));
  AppendCopy(*Bus().Node(L"ChildDevices"), *added_.Root());
  for (const int station : {4, 6, 7, 9}) {
    const XmlNode* sensor = Bus().NodeV(L"ChildDevices/ChildDevice?StNum=%d?", station);
    ASSERT_NE(sensor, nullptr) << station;
    EXPECT_EQ(Values(*sensor, {L"Name", L"Description", L"Mode", L"Handicapped"}),
              Format("P %04X|D|FORBIDDEN|F|", station));
    bus_.Add(SimulatedParkingBus::kSensor, station);
  }
  EXPECT_EQ(configuration_.Node(L"DeviceGroups/Groups/Group?Id=Bus?/Devices")->Size(), 3);

  bus_.Add(SimulatedParkingBus::kSensor, 5);
  system_.LoadCfg(*configuration_.Node(L"CommSystem"));
  system_.Start();
  for (const wchar_t* name : {L"P 0004", L"P 0006", L"P 0007", L"P 0009"}) AwaitAnswer(name);
}

TEST_F(NewBusDevice, AddressesAreCheckedAndThenSearched) {
  GivePlaceTheAddress(5);
  for (const int address : {0xA1F, 0x30}) bus_.Add(SimulatedParkingBus::kSensor, address);
  bus_.Add(SimulatedParkingBus::kSensor, 0x31)->model = 99;  // no sensor
  constexpr int kSecond = Sensor::kAddresses + 1, kFourth = Sensor::kAddresses + 3;
  ui::Script script;
  script.On<Sensor>(Enters({{Sensor::kName, L"Van"}, {Sensor::kStation, L"0"}}))
      .OnMessage(L"The station number must lie between 0001 and FFFF")
      .On<Sensor>(Enters({{Sensor::kStation, L"5"}}))
      .OnMessage(362)
      .On<Sensor>([](User& user) {
        user.Type(Sensor::kStation, L"a1-f");
        EXPECT_STREQ(user.Text(Sensor::kAddresses), L"A1F");
        user.Click(Sensor::kMode + 1);
        user.Click(Sensor::kHandicapped);
        Clicks(Sensor::kVirtual, IDOK)(user);
      })
      .OnMessage(34026)
      .On<Sensor>(Enters({{kSecond, L"30"}, {kFourth, L"0"}}))
      .OnMessage(L"Address 4 must lie between 0001 and FFFF")
      .On<Sensor>(Enters({{kFourth, L"1a"}}))
      .OnMessage(L"Another device on this connection has address 4")
      .On<Sensor>(Enters({{kFourth, L"31"}}))
      .OnMessage(L"The sensor at address 4 does not answer", IDYES);
  ASSERT_TRUE(Add(L"Cadwel"));
  EXPECT_EQ(Values(*added_.Root(), {L"Name", L"StNum", L"Mode", L"Handicapped"}),
            "Van|2591|NORMAL|T|");
  std::string further;
  for (const XmlNode* one : ChildrenAt(added_.Root(), L"Addresses")) further += Values(*one, {L""});
  EXPECT_EQ(further, "48|49|");

  // Neither of these needs the bus.
  line_.Close();
  script.On<Sensor>(PressOk).On<Sensor>(Enters({{Sensor::kDescription, L"Wide"}}));
  EXPECT_FALSE(Edit(added_.Root()));
  EXPECT_TRUE(Edit(added_.Root()));

  script.On<Sensor>(Clicks(Sensor::kVirtual, IDOK)).OnMessage(581, IDNO).On<Sensor>([](User& user) {
    SetVerifiesChildDevices(false);
    user.Click(IDOK);
  });
  EXPECT_TRUE(Edit(added_.Root()));
  EXPECT_EQ(added_.Node(L"Addresses"), nullptr);
}

TEST_F(NewBusDevice, AControllerFindsSensorsAndDisplaysAndAConverterNoSensor) {
  bus_.Add(SimulatedParkingBus::kSensor, 9);
  const auto naming = Enters({{Sensor::kName, L"Van"}, {Sensor::kStation, L"9"}});
  Bus().SetValue(L"Driver", L"COM_TCP");
  ui::Script script;
  script.On<Sensor>(naming).OnMessage(375, IDYES);
  EXPECT_TRUE(Add(L"Cadwel"));

  SimulatedParkingController controller(bus_);
  SimulatedLine datagrams(kUnframed);
  datagrams.Add(controller);
  ASSERT_TRUE(datagrams.OpenUdp());
  Bus().SetValue(L"Driver", L"COM_PARKING");
  Bus().SetValue(L"Socket", datagrams.Port());
  script.On<Sensor>(naming);
  EXPECT_TRUE(Add(L"Cadwel"));

  constexpr int kName = 5600, kStation = 5606;
  bus_.Add(SimulatedParkingBus::kDisplay, 0x21);
  script.On<QDDlgChildDeviceCfg>(Enters({{kName, L"Exit"}, {kStation, L"21"}}));
  EXPECT_TRUE(Add(L"Harrow"));
}

TEST_F(NewBusDevice, AMultiDisplayIsSearchedAtItsNewNumber) {
  bus_.Add(SimulatedParkingBus::kMultiDisplay, 0xAB);
  XmlNode* board = configuration_.DeviceNode(L"Board");
  ui::Script script;
  script
      .On<Board>([](User& user) {
        EXPECT_STREQ(user.Text(Board::kStation), L"1A");
        EXPECT_STREQ(user.Text(Board::kDigits), L"4");
        user.Pick(Board::kDigits, L"2");
        Enters({{Board::kStation, L"20"}})(user);
      })
      .OnMessage(362)
      .On<Board>(Enters({{Board::kStation, L"ab"}}));
  EXPECT_TRUE(Edit(board));
  EXPECT_EQ(Values(*board, {L"StNum", L"numDigits"}), "171|2|");

  line_.Close();
  script.On<Board>(PressOk)
      .On<Board>(Enters({{Board::kStation, L"AC"}}))
      .OnMessage(581, IDNO)
      .On<Board>([](User& user) { user.Click(IDCANCEL); });
  EXPECT_FALSE(Edit(board));
  EXPECT_FALSE(Edit(board));
  EXPECT_EQ(Values(*board, {L"StNum"}), "171|");
}

}  // namespace
