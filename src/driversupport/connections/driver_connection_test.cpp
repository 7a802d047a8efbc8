#include "driversupport/connections/driver_connection.h"

#include <gtest/gtest.h>

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/device.h"
#include "driversupport/transactions/modbus_transaction.h"
#include "driversupport/variable.h"
#include "platform/system/threads.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "testing/silent_host.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

// An instrument with one register, polled as all models are.
class Meter : public QDDriverDevice {
 public:
  explicit Meter(int station) : QDDriverDevice(2) {
    for (const wchar_t* name : {L"V", L"STATUS"}) {
      SetVariable(*name == L'V' ? 0 : 1,
                  std::make_unique<CVariable>(name, nullptr, kSampleLast, 0, 0, 0, kNotStored,
                                              uint16_t{0}, 0u));
    }
    SetId(std::to_wstring(station).c_str());
    st_num_ = station;
  }
  const wchar_t* Class() const override { return L"Tamrik"; }
  bool ReadVersion(QDDriverConnection&, bool) override { return true; }
  bool CanSetBaudRate() const override { return false; }
  void OneHzCall(const QDDateTime& now) override { last_call = now.Seconds(); }

  int Work(QDDriverConnection& connection) override {
    if (!connection.CanDoTransaction()) {
      SetStatus(kStatusNotOpen);
      return 2;
    }
    if (failures_ >= 2) {
      failures_ = 1;
      SetStatus(kStatusNoCommunication);
      return 2;
    }
    ask_.ReadRegisters(st_num_, 0, 1, 4);
    connection.DoTransaction(ask_, true);
    if (ask_.State() != QDDeviceTransaction::kComplete) {
      ++failures_;
      return 1;
    }
    failures_ = 0;
    {
      const CSingleLock lock(&mutex_, TRUE);
      Variable(0)->SetValue(ask_.RegisterValue(0));
    }
    SetStatus(kStatusCommunicating);
    return 2;
  }

  double Reading() {
    QDValue value;
    return ReadValue(0, value) ? value.Numeric() : -1;
  }

  std::atomic<uint32_t> last_call{0};

 private:
  int failures_ = 0;
  QDModBusTransaction ask_;
};

// A plant of two meters on one line. The second can be muted, the line can be cut.
template <typename Connection>
class Plant {
 public:
  explicit Plant(const SimulatedFraming& framing) : line(framing) {
    line.Add(units[0]);
    line.Add(units[1]);
    for (SimulatedModbusUnit& unit : units) {
      unit.Compute(SimulatedModbusUnit::kInputRegisters, 0, 1, [this, &unit](int) {
        if (std::exchange(asked_last, &unit) == &unit) ++asked_again[&unit - units];
        return ++count % 0x8000;
      });
    }
    Join();
    XmlDocument configuration;
    configuration.Create(L"Connection");
    configuration.Root()->SetValue(L"Name", L"Line");
    configuration.Root()->SetValue(L"Port", 2);
    configuration.Root()->SetValue(L"BaudRate", L"115200");
    configuration.Root()->SetValue(L"Address", L"127.0.0.1");
    configuration.Root()->SetValue(L"Socket", line.Port());
    configuration.Root()->SetValue(L"TimeOut", kShorter);
    EXPECT_TRUE(connection.LoadCfg(*configuration.Root()));
    for (Meter& meter : meters) connection.Add(&meter);
  }

  // Joins the far end; a terminal stands for an adapter that is plugged in.
  void Join() {
    if constexpr (std::is_same_v<Connection, QDDriverConnectionRS>) {
      std::filesystem::create_directories(root.Path() + "/serial");
      EXPECT_TRUE(line.OpenTerminal(root.Path() + "/serial/COM2"));
    } else {
      EXPECT_TRUE(line.OpenTcp(line.Port()));
    }
  }
  bool Moves(Meter& meter) {
    const double before = meter.Reading();
    return WaitFor([&] { return meter.Reading() > before; });
  }

  // Replies come at once here: a mute device need not cost its usual time.
  static constexpr int kShorter = std::is_same_v<Connection, QDDriverConnectionRS> ? -700 : -4900;

  TemporaryRoot root;
  QDMeridaneSetup setup;
  std::atomic<int> count{0};
  const SimulatedModbusUnit* asked_last = nullptr;  // the simulated line's own
  std::atomic<int> asked_again[2]{};  // how often a unit was asked twice without the other between
  SimulatedModbusUnit units[2] = {SimulatedModbusUnit(1), SimulatedModbusUnit(2)};
  SimulatedLine line;
  Meter meters[2] = {Meter(1), Meter(2)};
  Connection connection;
};

template <typename Connection>
void PollsAndRecovers(const SimulatedFraming& framing) {
  Plant<Connection> plant(framing);
  auto& living = plant.meters[0];
  auto& mute = plant.meters[1];
  ASSERT_TRUE(plant.connection.Start());
  ASSERT_TRUE(plant.Moves(living) && plant.Moves(mute));
  EXPECT_EQ(plant.connection.Status(), kStatusCommunicating);

  plant.units[1].Misbehave(SimulatedUnit::kSilent);
  ASSERT_TRUE(WaitFor([&] { return mute.Status() == kStatusNoCommunication; }));
  EXPECT_EQ(mute.Reading(), -1);
  ASSERT_TRUE(plant.Moves(living));
  const int asked_again = plant.asked_again[1];
  ASSERT_TRUE(plant.units[1].WaitForRequests(plant.units[1].Requests() + 5));
  EXPECT_EQ(plant.asked_again[1], asked_again) << "more than one request a pass";
  EXPECT_TRUE(plant.Moves(living));
  plant.units[1].Misbehave(SimulatedUnit::kHealthy);
  EXPECT_TRUE(plant.Moves(mute));

  plant.line.Close();
  ASSERT_TRUE(WaitFor([&] { return plant.connection.Status() == kStatusNoCommunication; }));
  ASSERT_TRUE(WaitFor([&] { return living.Status() == kStatusNotOpen; }));
  plant.Join();
  EXPECT_TRUE(WaitFor([&] { return plant.connection.Status() == kStatusCommunicating; }));
  EXPECT_TRUE(plant.Moves(living) && plant.Moves(mute));
  EXPECT_TRUE(WaitFor([&] { return living.Status() == kStatusCommunicating; }));

  plant.connection.Stop();
  EXPECT_TRUE(WaitFor([&] { return plant.connection.Stopped(); }));
  EXPECT_FALSE(plant.connection.CanDoTransaction());
}

int OpenDescriptors() {
  const std::filesystem::directory_iterator all("/proc/self/fd");
  return static_cast<int>(std::distance(begin(all), end(all)));
}

}  // namespace

TEST(QDDriverConnection, PollsOverASerialLineThatIsPulledAndPluggedIn) {
  PollsAndRecovers<QDDriverConnectionRS>(kModbusRtu);
}
TEST(QDDriverConnection, PollsOverModbusTcpThatIsCutAndMended) {
  PollsAndRecovers<QDDriverConnectionModbusTCP>(kModbusTcp);
}

TEST(QDDriverConnection, GivesItsLineTheConfiguredSpeedBackAfterADevicesTurn) {
  class OfOneSpeed : public Meter {
   public:
    using Meter::Meter;
    int Work(QDDriverConnection& connection) override {
      connection.SetOutput(19200, 8, 0, 0);
      return Meter::Work(connection);
    }
  };
  Plant<QDDriverConnectionRS> plant(kModbusRtu);
  OfOneSpeed other(3);
  plant.connection.Add(&other);
  ASSERT_TRUE(plant.connection.Start());
  for (const int speed : {19200, 115200, 19200}) {
    EXPECT_TRUE(WaitFor([&] { return plant.line.Speed() == speed; })) << speed;
  }
  plant.connection.Stop();
  EXPECT_TRUE(WaitFor([&] { return plant.connection.Stopped(); }));
}

TEST(QDDriverConnection, StopsDuringAnyWaitAndLeavesNothingOpen) {
  const int descriptors = OpenDescriptors();
  {
    Plant<QDDriverConnectionGMBTCP> plant(kModbusTcp);
    plant.units[0].Misbehave(SimulatedUnit::kSilent);
    ASSERT_TRUE(plant.connection.Start());
    ASSERT_TRUE(plant.units[0].WaitForRequests(1));
    plant.connection.Stop();
    ASSERT_TRUE(WaitFor([&] { return plant.connection.Stopped(); }));

    plant.units[0].Misbehave(SimulatedUnit::kHealthy);
    ASSERT_TRUE(plant.connection.Start());
    EXPECT_TRUE(plant.Moves(plant.meters[0]));
  }  // the destructor stops it
  EXPECT_TRUE(WaitForThreads(10000));
  EXPECT_EQ(OpenDescriptors(), descriptors);
}

// After a power cut a plant's hosts are silent for minutes, and all lines start in turn.
TEST(QDDriverConnection, StartsWithoutWaitingForASilentHost) {
  const SilentHost host;
  ASSERT_NE(host.Port(), 0);
  Plant<QDDriverConnectionGMBTCP> plant(kModbusTcp);
  XmlDocument configuration;
  configuration.Create(L"Connection");
  configuration.Root()->SetValue(L"Address", L"127.0.0.1");
  configuration.Root()->SetValue(L"Socket", int{host.Port()});
  ASSERT_TRUE(plant.connection.LoadCfg(*configuration.Root()));
  ASSERT_TRUE(plant.connection.Start());
  EXPECT_EQ(plant.meters[0].Status(), kStatusStarting) << "it still tries to connect";
  plant.connection.Stop();
  EXPECT_TRUE(WaitFor([&] { return plant.connection.Stopped(); }));
}

TEST(QDDriverConnection, TellsAllItsDevicesAtOnceThatTheLineIsDead) {
  class DeadLine : public QDDriverConnection {
   public:
    const wchar_t* Class() const override { return L"COM_RS"; }
    bool CanDoTransaction() const override { return false; }
    void DoTransaction(QDDeviceTransaction&, bool) override {}
    bool Open() override { return false; }
    void Close() override {}
    bool CanSetOutput() const override { return false; }
    void SetOutput(int, int, int, int) override {}
  } line;
  QDMeridaneSetup setup;
  Meter second(2);
  class First : public Meter {
   public:
    explicit First(Meter& next) : Meter(1), next_(next) {}
    int Work(QDDriverConnection&) override {
      seen = next_.Status();
      return 2;
    }
    int seen = 0;

   private:
    Meter& next_;
  } first(second);
  line.Add(&first);
  line.Add(&second);
  line.DoWork();
  EXPECT_EQ(first.seen, kStatusNotOpen);
}

TEST(QDDriverConnection, CallsItsDevicesOnceASecondFromItsOwnThread) {
  Plant<QDDriverConnectionGMBTCP> plant(kModbusTcp);
  ASSERT_TRUE(plant.connection.Start());
  for (const uint32_t second : {1000u, 1001u}) {
    plant.connection.OneHzCall(QDDateTime::FromSeconds(second));
    EXPECT_TRUE(WaitFor([&] { return plant.meters[1].last_call == second; }));
    EXPECT_EQ(plant.meters[0].last_call, second);
  }
  QDValue value;
  EXPECT_TRUE(plant.connection.ReadValue(1, value));
  EXPECT_NEAR(value.Numeric(), QDDateTime::LTC().OleDateTime(), 60.0 / 86400);
  plant.connection.OneHzCall(QDDateTime::FromSeconds(1002));
  plant.connection.Stop();
  EXPECT_TRUE(WaitFor([&] { return plant.connection.Stopped(); }));
  EXPECT_EQ(plant.meters[1].last_call, 1002u) << "for the record of a period that has just ended";
}

TEST(QDDriverConnection, HasNothingToDoWithoutDevices) {
  QDMeridaneSetup setup;
  QDDriverConnectionTCP connection;
  EXPECT_TRUE(connection.Start() && connection.Stopped());
  EXPECT_FALSE(connection.Open());
  EXPECT_EQ(connection.Status(), kStatusStarting);
  connection.SetId(L"Line");
  Meter meter(7), other(8), same_id(7);
  connection.Add(&meter);
  EXPECT_EQ(QDDriver::getParentDriver(&same_id), &connection);
  EXPECT_FALSE(connection.isChild(&other));
  connection.Remove(&meter);
  EXPECT_EQ(connection.ChildsSize(), 0);
}

TEST(QDDriverConnection, ReadsAndWritesItsConfiguration) {
  constexpr char kCommon[] = "<Id>1</Id><Name>L</Name><Description></Description>";
  struct {
    std::unique_ptr<QDDriverConnection> connection;
    const char* read;
    const char* written;
  } cases[] = {
      {std::make_unique<QDDriverConnectionRS>(),
       "<Port>65537</Port><BaudRate>AUTO</BaudRate><ComBaudRate>57600</ComBaudRate>",
       "<Port>1</Port><BaudRate>AUTO</BaudRate><ComBaudRate>57600</ComBaudRate>"
       "<TimeOut>0</TimeOut>"},
      {std::make_unique<QDDriverConnectionRS>(),
       "<TimeOut>250</TimeOut><BaudRate>9600</BaudRate><ComBaudRate>57600</ComBaudRate>",
       "<TimeOut>250</TimeOut><BaudRate>9600</BaudRate><ComBaudRate>9600</ComBaudRate>"
       "<Port>0</Port>"},
      {std::make_unique<QDDriverConnectionRS>(), "<BaudRate>300</BaudRate>",
       "<BaudRate>300</BaudRate><TimeOut>0</TimeOut><Port>0</Port>"
       "<ComBaudRate>19200</ComBaudRate>"},
      {std::make_unique<QDDriverConnectionUDP>(),
       "<Address>h\xC3\xB6st</Address><Socket>65538</Socket><SocketCfg>30718</SocketCfg>",
       "<Address>h\xC3\xB6st</Address><Socket>2</Socket><SocketCfg>30718</SocketCfg>"
       "<TimeOut>0</TimeOut>"},
      {std::make_unique<QDDriverConnectionGUDP>(), "<Socket>502</Socket>",
       "<Socket>502</Socket><TimeOut>0</TimeOut><Address></Address>"},
  };
  for (const auto& c : cases) {
    const auto document = [&](const char* own) {
      XmlDocument parsed;
      EXPECT_TRUE(parsed.Parse(("<C>" + std::string(kCommon) + own + "</C>").c_str()));
      return parsed;
    };
    XmlDocument configuration = document(c.read);
    EXPECT_TRUE(c.connection->LoadCfg(*configuration.Root()));
    EXPECT_TRUE(c.connection->SaveCfg(*configuration.Root()));
    QDString written, expected;
    configuration.CreateXmlCode(written);
    document(c.written).CreateXmlCode(expected);
    EXPECT_STREQ(written, expected);
  }
}
