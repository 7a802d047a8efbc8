// Containers and gateways, with real models in and behind them.
#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/devices/meters/tamrik.h"
#include "driversupport/history/record_search.h"
#include "driversupport/locked_driver.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

MODEL_CONTAINER(MeterContainer, QDDriverDeviceTamrik, L"MeterTCP", 38400)

class MeterGateway : public DeviceWithLine<QDDriverDeviceTamrik> {
 public:
  ~MeterGateway() override { EndLine(); }
};

class OwnLineTest : public testing::Test {
 protected:
  OwnLineTest() {
    for (SimulatedModbusUnit* unit : {&first_, &second_}) {
      unit->Set32(SimulatedModbusUnit::kInputRegisters, 10000, 326'000'000);
      unit->Set(SimulatedModbusUnit::kCoils, 10048, 1);
      unit->Set32(SimulatedModbusUnit::kInputRegisters, 0, 2300 + unit->Station());
      line_.Add(*unit);
    }
    EXPECT_TRUE(line_.OpenTcp());
    EXPECT_TRUE(
        cfg_.Parse("<Device><Driver>Xarel</Driver><Id>7</Id><Name>Hall</Name><StNum>1</StNum>"
                   "<STDPath>C:\\data\\</STDPath><Type>ModbusTCP</Type><Address>127.0.0.1</"
                   "Address></Device>"));
    Node().SetValue(L"Socket", line_.Port());
  }
  XmlNode& Node() { return *cfg_.Root(); }
  static bool Reaches(QDDriver& driver, int status) {
    return WaitFor([&] { return driver.Status() == status; });
  }
  static bool Shows(QDDriver& driver, const wchar_t* name) {
    unsigned index = 0;
    QDValue value;
    return WaitFor(
        [&] { return driver.LockVariable(name, index) && driver.ReadValue(index, value); });
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  SimulatedModbusUnit first_{1}, second_{2};
  SimulatedLine line_{kModbusTcp};
  XmlDocument cfg_;
};

TEST_F(OwnLineTest, AContainerIsItsDeviceAndComesBackWithItsLine) {
  MeterContainer container;
  ASSERT_TRUE(container.LoadCfg(Node()) && container.Start());
  ASSERT_TRUE(Shows(container, L"VI1") && Shows(container, L"PTIME"));
  ExpectReadings(container, {{L"VI1", 230.1}});
  unsigned index = 0;
  EXPECT_TRUE(container.LockVariable(L"PTIME", index));
  EXPECT_EQ(static_cast<int>(index), container.NVars());
  QDWString path;
  DriverFileName(&container, path, QDDateTime(2024, 3, 1, 0, 0, 0, 0, 0), 0);
  EXPECT_EQ(path, L"C:\\data\\2024\\03\\Hall 03-2024.std");

  const int port = line_.Port();
  const auto begin = std::chrono::steady_clock::now();
  line_.Close();
  EXPECT_TRUE(Reaches(container, kStatusNotOpen));
  QDValue value;
  container.LockVariable(L"VI1", index);
  EXPECT_TRUE(container.ReadValue(index, value) ||
              std::chrono::steady_clock::now() - begin > std::chrono::seconds(4))
      << "a short break leaves the values";
  EXPECT_TRUE(WaitFor([&] { return !container.ReadValue(index, value); }));
  EXPECT_EQ(container.Status(), kStatusNotOpen);
  ASSERT_TRUE(line_.OpenTcp(port));
  EXPECT_TRUE(Reaches(container, kStatusCommunicating));

  Node().SetValue(L"StNum", 2);
  ASSERT_TRUE(container.LoadCfg(Node()) && container.Start()) << "loaded while it runs";
  ASSERT_TRUE(Shows(container, L"VI1"));
  ExpectReadings(container, {{L"VI1", 230.2}});
}

TEST_F(OwnLineTest, OnlyTheContainerIsFoundAndSavedUnderItsName) {
  auto* container = new QDDriverContainerArvelTCP;
  ASSERT_TRUE(container->LoadCfg(Node()));
  EXPECT_EQ(&*LockedDriver(L"7"), container);
  container->SetName(L"Yard");
  EXPECT_FALSE(LockedDriver(L"Hall"));

  XmlDocument saved = cfg_;
  ASSERT_TRUE(container->SaveCfg(*saved.Root()));
  EXPECT_FALSE(saved.Root()->Node(L"TimeOut"));
  EXPECT_EQ(saved.Root()->Value(L"Name"), L"Yard");
  for (const wchar_t* key : {L"Type", L"StNum", L"Address", L"Socket"}) {
    EXPECT_EQ(saved.Root()->Value(key), Node().Value(key));
  }

  const LockedDriver held(L"Yard");
  QDDriver::DeleteDriver(container);
  EXPECT_FALSE(LockedDriver(L"Yard")) << "nor is its device";
}

TEST_F(OwnLineTest, TakesOnlyLinesAndSpeedsOfItsKind) {
  const struct {
    const wchar_t *driver, *type;
    bool container, gateway;
  } cases[] = {{L"Zephan", L"UDP", true, true},
               {L"Xarel", L"UDP", true, false},
               {L"MorvathRS", L"RS", true, false},
               {L"Nobody", L"TCP", true, false},
               {L"Zephan", L"udp", false, false}};
  MeterContainer container;
  MeterGateway gateway;
  for (const auto& c : cases) {
    Node().SetValue(L"Driver", c.driver);
    Node().SetValue(L"Type", c.type);
    EXPECT_EQ(container.LoadCfg(Node()), c.container) << WideToUtf8(c.type);
    EXPECT_EQ(gateway.LoadCfg(Node()), c.gateway) << WideToUtf8(c.driver);
    EXPECT_EQ(gateway.Connection() != nullptr, c.gateway);
  }
  EXPECT_FALSE(container.Start());
  EXPECT_TRUE(container.CanBaudRateCommunicate(38400));
  EXPECT_FALSE(container.CanBaudRateCommunicate(4800));
  EXPECT_TRUE(QDDriverContainerArvelTCP().CanBaudRateCommunicate(19200));
}

TEST_F(OwnLineTest, AGatewayIsPolledWithTheDevicesBehindIt) {
  QDDriverDeviceTamrik behind;
  XmlDocument station;
  ASSERT_TRUE(station.Parse("<Device><Id>8</Id><Name>Pump</Name><StNum>2</StNum></Device>"));
  ASSERT_TRUE(behind.LoadCfg(*station.Root()));
  MeterGateway gateway;
  ASSERT_TRUE(gateway.LoadCfg(Node()));
  gateway.Add(&behind);
  EXPECT_EQ(QDDriver::getParentDriver(&behind), &gateway);
  ASSERT_TRUE(gateway.Start() && gateway.Start());
  ASSERT_TRUE(Shows(behind, L"VI1") && Shows(gateway, L"VI1"));
  ExpectReadings(gateway, {{L"VI1", 230.1}});
  ExpectReadings(behind, {{L"VI1", 230.2}});

  gateway.Stop();
  EXPECT_TRUE(WaitFor([&] { return gateway.Stopped(); }));
  EXPECT_FALSE(gateway.Connection()->CanDoTransaction());
}

}  // namespace
