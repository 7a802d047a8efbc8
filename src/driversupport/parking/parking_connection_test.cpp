#include "driversupport/parking/parking_connection.h"

#include "driversupport/parking/bus_testing.h"
#include "driversupport/parking/galdor.h"
#include "driversupport/parking/harrow.h"
#include "driversupport/parking/ilvane.h"
#include "driversupport/transactions/modbus_transaction.h"
#include "testing/wait_for.h"

namespace {

// The test makes the passes itself.
class ParkingConnection : public BusTest {
 protected:
  ParkingConnection() {
    udp_.Add(controller_);
    EXPECT_TRUE(udp_.OpenUdp());
    Connect("127.0.0.1");
  }
  void Connect(const char* address) {
    Configure(connection_, 1,
              Format("<Address>%s</Address><Socket>%d</Socket><TimeOut>60000</TimeOut>"
                     "<parkId>0A0B0C0D</parkId>",
                     address, udp_.Port()));
  }
  void Add(QDDriver& device, Bus::Kind kind, int address, const std::string& elements = "") {
    Start(device, kind, address, elements);
    connection_.Add(&device);
  }

  SimulatedParkingController controller_{bus_};
  SimulatedLine udp_{kUnframed};
  std::list<Served<QDDriverDeviceCadwel>> sensors_;
  Served<QDDriverDeviceHarrow> display_;
  Served<QDDriverDeviceGaldor> module_;
  QDDriverConnectionParking connection_;
};

TEST_F(ParkingConnection, SendsItsSetupUnlessTheControllerHasIt) {
  QDDriverDeviceIlvane stranger;
  Add(module_, Bus::kModule, 9);
  Add(stranger, Bus::kMultiDisplay, 8);
  Add(sensors_.emplace_back(), Bus::kSensor, 0x0105);
  Add(display_, Bus::kDisplay, 7);
  Add(sensors_.emplace_back(), Bus::kSensor, 0x0104,
      "<Addresses><Address>513</Address></Addresses>");
  EXPECT_EQ(connection_.ChildsSize(), 4);
  bus_.Module(9)->both_ways = true;
  connection_.DoWork();
  EXPECT_EQ(controller_.Setup(), (Bytes{0x0A, 0x0B, 0x0C, 0x0D, 2, 1, 1, 0x57, 0xBD,  //
                                        2,    1,    4,    2,    1, 1, 1, 5,    0,    7, 0, 9, 1}));
  connection_.Start();
  ASSERT_TRUE(WaitFor([&] { return controller_.Heard(0x30).size() > 3; }));
  EXPECT_EQ(controller_.Heard(0x20).size(), 1u);
}

TEST_F(ParkingConnection, SendsALongSetupInPiecesAndAsksForStatesInParts) {
  // Their turns would take long.
  struct IdleSensor : QDDriverDeviceCadwel {
    int Work(QDDriverConnection&) override { return kTurnOver; }
  };
  std::vector<IdleSensor> sensors(82);
  for (int address = 1000; IdleSensor & sensor : sensors) Add(sensor, Bus::kSensor, address--);
  bus_.Sensor(1000)->occupied = true;
  connection_.DoWork();
  const std::vector<Bytes> pieces = controller_.Heard(0x21);
  ASSERT_EQ(pieces.size(), 2u);
  EXPECT_EQ(Bytes(pieces[0].begin(), pieces[0].begin() + 6), (Bytes{0x21, 0, 0, 0, 3, 248}));
  EXPECT_EQ(Bytes(pieces[1].begin(), pieces[1].begin() + 6), (Bytes{0x21, 0, 0, 0, 4, 7}));
  EXPECT_EQ(controller_.Heard(0x30), (std::vector<Bytes>{{0x30, 2, 0, 0}, {0x30, 2, 0, 63}}));
  BusStation station(connection_, 1000, BusStation::kWide);
  ASSERT_TRUE(station.Send(16));
  EXPECT_EQ(station.Reply()[0], 2);
}

TEST_F(ParkingConnection, ServesItsDevicesInTheBusesPlace) {
  Add(sensors_.emplace_back(), Bus::kSensor, 260,
      "<Mode>RESERVED</Mode><Addresses><Address>261</Address></Addresses>");
  Add(display_, Bus::kDisplay, 7);
  Add(module_, Bus::kModule, 9);
  bus_.Add(Bus::kSensor, 261)->occupied = true;
  bus_.Display(7)->model = 46;  // of four digits
  bus_.Module(9)->both_ways = true;
  bus_.Module(9)->inputs = 0x80;
  bus_.Module(9)->outputs = 0x03;
  bus_.Module(9)->pulses = {70000, 0, 0, 0, 0, 0, 0, 4'000'000'000};
  connection_.DoWork();
  Force(L"D260.BRIGHT", 0);
  Force(L"D7.VALUE", 1042);
  Force(L"D9.DO1", 1);
  Force(L"D9.DO2", 0);
  connection_.DoWork();
  EXPECT_EQ(Read(L"D260.STATE"), 2);
  EXPECT_EQ(Read(L"D9.CDP1"), 70000);
  EXPECT_EQ(Read(L"D9.CDP8"), 4e9);
  EXPECT_EQ(Read(L"D9.DI8"), 1);
  EXPECT_EQ(controller_.Heard(0x40),
            (std::vector<Bytes>{{0x40, 3, 1, 1, 4}, {0x40, 3, 2, 0, 7}, {0x40, 3, 4, 0, 9}}));
  EXPECT_EQ(controller_.Heard(0x10), (std::vector<Bytes>{{0x10, 3, 1, 4, 27}}));
  EXPECT_EQ(controller_.Heard(0x41), (std::vector<Bytes>{{0x41, 3, 10, 1, 4}}));
  EXPECT_EQ(controller_.Heard(0x11), (std::vector<Bytes>{{0x11, 4, 0, 9, 2, 0}}));
  EXPECT_EQ(controller_.Heard(0x12).back(), (Bytes{0x12, 4, 0, 7, 0x04, 0x12}));
  EXPECT_EQ(Read(L"D7.VALUE"), 1042);

  auto& sensor = sensors_.front();
  EXPECT_TRUE(Serve(sensor, connection_, [&] { return sensor.SetDeviceHeight(200); }));
  EXPECT_EQ(controller_.Heard(0x23), (std::vector<Bytes>{{0x23, 4, 0, 190, 1, 4}}));
  EXPECT_TRUE(Serve(sensor, connection_, [&] { return sensor.GetDeviceCfg(cfg_); }));
  EXPECT_EQ(cfg_.Document().Value(L"brightness/value"), L"10");

  for (const int address : {7, 9}) bus_.Display(address)->silent = true;
  bus_.Sensor(260)->silent = true;
  connection_.DoWork();
  for (const wchar_t* status : {L"D260.STATUS", L"D7.STATUS", L"D9.STATUS"})
    EXPECT_EQ(Read(status), 34);
  EXPECT_EQ(connection_.Status(), kStatusCommunicating);
}

TEST_F(ParkingConnection, RefusesFramesThatAreNotForItsDevices) {
  Add(display_, Bus::kDisplay, 7);
  const auto state_of = [&](QDDeviceTransaction& frame) {
    connection_.DoTransaction(frame, true);
    return frame.State();
  };
  QDModBusTransaction modbus;
  modbus.ReadRegisters(7, 0, 1, 3);
  EXPECT_EQ(state_of(modbus), QDDeviceTransaction::kError);
  QDParkingDeviceTransaction frame;
  frame.BuildWideRequest(7, 16, nullptr, 0);
  EXPECT_EQ(state_of(frame), QDDeviceTransaction::kError);
  frame.BuildRequest(7, 80, nullptr, 0);
  EXPECT_EQ(state_of(frame), QDDeviceTransaction::kBusy);
}

TEST_F(ParkingConnection, FindsAControllerThatIsAwayAtTheStart) {
  Add(sensors_.emplace_back(), Bus::kSensor, 1000);
  Connect("");
  for (int pass = 0; pass < 3; ++pass) connection_.DoWork();
  EXPECT_EQ(connection_.Status(), kStatusNoCommunication);
  Connect("127.0.0.1");
  connection_.DoWork();
  EXPECT_EQ(connection_.Status(), kStatusCommunicating);
  EXPECT_EQ(Read(L"D1000.STATE"), 1);
}

TEST_F(ParkingConnection, SendsItsSetupToAControllerThatTakesThePlaceOfTheFormer) {
  Add(sensors_.emplace_back(), Bus::kSensor, 1000);
  connection_.DoWork();
  udp_.Close();
  SimulatedParkingController successor(bus_);
  SimulatedLine line(kUnframed);
  line.Add(successor);
  ASSERT_TRUE(line.OpenUdp(udp_.Port()));
  for (int pass = 0; pass < 2; ++pass) connection_.DoWork();
  EXPECT_EQ(successor.Setup(), controller_.Setup());
  EXPECT_EQ(Read(L"D1000.STATE"), 1);
}

TEST_F(ParkingConnection, TakesStatesThatAreCutShortOrNoneForAFailure) {
  Add(sensors_.emplace_back(), Bus::kSensor, 1000);
  for (const uint8_t count : Bytes{2, 0}) {
    controller_.Spoil({});
    connection_.DoWork();
    EXPECT_EQ(Read(L"D1000.STATE"), 1);
    controller_.Spoil([count](Bytes& reply) { reply[2] = count; });
    for (int pass = 0; pass < 3; ++pass) connection_.DoWork();
    EXPECT_EQ(connection_.Status(), kStatusNoCommunication);
  }
  connection_.DoWork();
  EXPECT_EQ(Read(L"D1000.STATE"), 0);
}

}  // namespace
