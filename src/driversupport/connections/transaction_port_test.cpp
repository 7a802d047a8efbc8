#include <gtest/gtest.h>

#include <semaphore>

#include "driversupport/connections/serial_transaction_port.h"
#include "driversupport/connections/socket_transaction_port.h"
#include "driversupport/transactions/korvex_transaction.h"
#include "driversupport/transactions/modbus_transaction.h"
#include "platform/system/threads.h"
#include "testing/silent_host.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

enum Kind { kSerial, kTcp, kModbusTcpKind, kUdp };
constexpr int kStation = 5;
constexpr int kValue = 0x1234;
constexpr int kPatience = 10000;  // milliseconds: on a busy machine healthy devices are late too

// A port of any kind and one device at its other end.
class Line {
 public:
  explicit Line(Kind kind)
      : kind_(kind), device_(kStation), line_(kind == kModbusTcpKind ? kModbusTcp : kModbusRtu) {
    line_.Add(device_);
    device_.Set(SimulatedModbusUnit::kHoldingRegisters, 7, kValue);
    Connect();
    if (kind == kSerial) {
      auto port = std::make_unique<SerialTransactionPort>(stop_);
      port->Configure(3, 19200);
      port_ = std::move(port);
    } else {
      std::unique_ptr<SocketTransactionPort> port;
      if (kind == kTcp) port = std::make_unique<TcpTransactionPort>(stop_);
      if (kind == kUdp) port = std::make_unique<UdpTransactionPort>(stop_);
      if (kind == kModbusTcpKind) port = std::make_unique<ModbusTcpTransactionPort>(stop_);
      port->SetPeer("127.0.0.1", static_cast<WORD>(line_.Port()));
      port_ = std::move(port);
    }
    EXPECT_TRUE(port_->Open());
  }

  // Joins the device's end after it was cut.
  void Connect() {
    const std::string folder = root_.Path() + "/serial";
    std::filesystem::create_directories(folder);
    const bool joined = kind_ == kSerial ? line_.OpenTerminal(folder + "/COM3")
                        : kind_ == kUdp  ? line_.OpenUdp(line_.Port())
                                         : line_.OpenTcp(line_.Port());
    EXPECT_TRUE(joined);
  }

  int Ask(int time_out = kPatience) {
    ask_.ReadRegisters(kStation, 7, 1, 3);
    port_->Exchange(ask_, true, time_out);
    if (ask_.State() == QDDeviceTransaction::kComplete) {
      EXPECT_EQ(ask_.RegisterValue(7), kValue);
    }
    return ask_.State();
  }

  TransactionPort& Port() { return *port_; }
  SimulatedLine& OtherEnd() { return line_; }
  SimulatedModbusUnit& Device() { return device_; }
  WakeSignal& Stop() { return stop_; }

 private:
  const Kind kind_;
  TemporaryRoot root_;
  WakeSignal stop_;
  SimulatedModbusUnit device_;
  SimulatedLine line_;
  std::unique_ptr<TransactionPort> port_;
  QDModBusTransaction ask_;
};

class TransactionPorts : public testing::TestWithParam<Kind> {};

std::string NameOf(const testing::TestParamInfo<Kind>& kind) {
  constexpr const char* kNames[] = {"Serial", "Tcp", "ModbusTcp", "Udp"};
  return kNames[kind.param];
}

INSTANTIATE_TEST_SUITE_P(, TransactionPorts, testing::Values(kSerial, kTcp, kModbusTcpKind, kUdp),
                         &NameOf);

}  // namespace

TEST_P(TransactionPorts, GiveWhatTheDeviceSays) {
  const bool tcp_frames = GetParam() == kModbusTcpKind;
  struct {
    SimulatedUnit::Fault fault;
    int value;
    int state;
  } cases[] = {
      {SimulatedUnit::kHealthy, 0, QDDeviceTransaction::kComplete},
      {SimulatedUnit::kLate, 100, QDDeviceTransaction::kComplete},
      {SimulatedUnit::kSplit, 20, QDDeviceTransaction::kComplete},
      {SimulatedUnit::kException, 2, QDDeviceTransaction::kException},
      {SimulatedUnit::kDamaged, 0, QDDeviceTransaction::kBadChecksum},
      {SimulatedUnit::kSilent, 0, QDDeviceTransaction::kTimeout},
      {SimulatedUnit::kForeign, kStation + 1,
       tcp_frames ? QDDeviceTransaction::kError : QDDeviceTransaction::kTimeout},
      {SimulatedUnit::kHealthy, 0, QDDeviceTransaction::kComplete},
  };
  Line line(GetParam());
  for (const auto& c : cases) {
    // Modbus/TCP has no checksum, and it waits five seconds.
    if (tcp_frames && c.state == QDDeviceTransaction::kBadChecksum) continue;
    line.Device().Misbehave(c.fault, c.value);
    const int time_out = c.state != QDDeviceTransaction::kTimeout ? kPatience
                         : tcp_frames                             ? -4500
                                                                  : -400;
    EXPECT_EQ(line.Ask(time_out), c.state) << c.fault;
  }
}

TEST_P(TransactionPorts, ForgetAReplyThatComesTooLate) {
  std::binary_semaphore may_answer(0);
  int asked = 0;
  Line line(GetParam());
  line.Device().Compute(SimulatedModbusUnit::kHoldingRegisters, 7, 1, [&](int) {
    if (++asked > 1) return kValue;
    may_answer.acquire();
    return kValue + 1;
  });
  const int shorten = GetParam() == kModbusTcpKind ? -4990 : -740;
  EXPECT_EQ(line.Ask(shorten), QDDeviceTransaction::kTimeout);
  may_answer.release();
  ASSERT_TRUE(WaitFor([&] { return line.OtherEnd().Replies() == 1; }));
  EXPECT_EQ(line.Ask(), QDDeviceTransaction::kComplete);
}

// An instrument that thinks for a while: without care each request would take the reply to the one
// before it, for good.
TEST_P(TransactionPorts, GiveEachRequestItsOwnReplyAfterALateOne) {
  const bool tcp_frames = GetParam() == kModbusTcpKind;
  Line line(GetParam());
  for (const int address : {1, 2, 3}) {
    line.Device().Set(SimulatedModbusUnit::kHoldingRegisters, address, 11 * address);
  }
  line.Device().SetDelay(60);
  line.Device().Misbehave(SimulatedUnit::kLate, 350, 1);
  QDModBusTransaction ask;
  for (int i = 0; i < 9; ++i) {
    const int address = 1 + i % 3;
    const auto answered = [&] {
      ask.ReadRegisters(kStation, address, 1, 3);
      line.Port().Exchange(ask, true, tcp_frames ? -4700 : -450);
      return ask.State() == QDDeviceTransaction::kComplete;
    };
    ASSERT_TRUE(WaitFor(answered));
    EXPECT_EQ(ask.RegisterValue(address), 11 * address);
  }
}

TEST_P(TransactionPorts, WaitAsLongAsPiecesOfAReplyCome) {
  if (GetParam() == kModbusTcpKind) return;  // five seconds are enough for its frames
  Line line(GetParam());
  line.Device().SetDelay(500);
  line.Device().Misbehave(SimulatedUnit::kSplit, 500);
  EXPECT_TRUE(WaitFor([&] { return line.Ask(0) == QDDeviceTransaction::kComplete; }));
}

// Only its own replies could be mistaken: the neighbours of a silent instrument name themselves.
TEST_P(TransactionPorts, MakeNobodyWaitForASilentNeighbour) {
  Line line(GetParam());
  QDModBusTransaction neighbour;
  neighbour.ReadRegisters(kStation + 1, 7, 1, 3);
  line.Port().Exchange(neighbour, true, 250);
  EXPECT_EQ(neighbour.State(), QDDeviceTransaction::kTimeout);
  const DWORD begin = GetTickCount();
  EXPECT_EQ(line.Ask(), QDDeviceTransaction::kComplete);
  EXPECT_LT(GetTickCount() - begin, 1000u);
}

TEST_P(TransactionPorts, WorkAgainWhenACutLineIsMended) {
  Line line(GetParam());
  line.OtherEnd().Close();
  EXPECT_NE(line.Ask(GetParam() == kUdp ? -700 : 0), QDDeviceTransaction::kComplete);
  line.Connect();
  // As the polling thread does before each device's turn.
  EXPECT_TRUE(line.Port().IsOpen() || line.Port().Open());
  EXPECT_EQ(line.Ask(), QDDeviceTransaction::kComplete);
}

TEST_P(TransactionPorts, EndTheirWaitsAtAStop) {
  Line line(GetParam());
  line.Device().Misbehave(SimulatedUnit::kSilent);
  std::thread stop([&] {
    EXPECT_TRUE(line.Device().WaitForRequests(1));
    line.Stop().Raise();
  });
  const DWORD begin = GetTickCount();
  EXPECT_EQ(line.Ask(60000), QDDeviceTransaction::kTimeout);
  EXPECT_LT(GetTickCount() - begin, 30000u);
  stop.join();
  EXPECT_EQ(line.Ask(60000), QDDeviceTransaction::kTimeout);
}

// A download streams: what came while nobody listened is the next data.
TEST_P(TransactionPorts, KeepTheInputForARequestWithoutBytes) {
  class Listen : public QDKorvexTransaction {
   public:
    Listen() { SetState(kBusy); }
    void Receive(const BYTE*, int n) override {
      received += n;
      if (received == 7) SetState(kComplete);
    }
    int PendingBytes() const override { return 1; }
    int received = 0;
  };
  if (GetParam() == kModbusTcpKind) return;
  Line line(GetParam());
  QDModBusTransaction ask;
  ask.ReadRegisters(kStation, 7, 1, 3);
  line.Port().Exchange(ask, false, 0);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kBusy);
  EXPECT_TRUE(line.Device().WaitForRequests(1));
  Listen listen;
  line.Port().Exchange(listen, true, 0);
  EXPECT_EQ(listen.State(), QDDeviceTransaction::kComplete);
}

// A line on which the same is heard again and again, whatever is asked.
class BusyPort : public TransactionPort {
 public:
  BusyPort(WakeSignal& stop, std::vector<BYTE> heard)
      : TransactionPort(stop), heard_(std::move(heard)) {}
  bool Open() override { return true; }
  void Close() override {}
  bool IsOpen() const override { return true; }
  int sent = 0;

 protected:
  bool PrepareToSend() override { return true; }
  bool Send(const BYTE*, int) override { return ++sent > 0; }
  int Receive(BYTE* buffer, int, Clock::time_point) override {
    constexpr int kForEver = 20000;
    if (++pieces_ == kForEver) Stop().Raise();
    Stop().Sleep(1);
    std::ranges::copy(heard_, buffer);
    return static_cast<int>(heard_.size());
  }

 private:
  const std::vector<BYTE> heard_;
  int pieces_ = 0;
};

// Stray bytes spoil a reply now and then, and would leave the instrument unasked for good.
TEST(TransactionPort, GoesOnAskingOnALineThatIsNeverQuiet) {
  WakeSignal stop;
  BusyPort port(stop, {0x55});
  QDModBusTransaction ask;
  for (const int address : {1, 2}) {
    ask.ReadRegisters(kStation, address, 1, 3);
    port.Exchange(ask, true, -740);
    EXPECT_NE(ask.State(), QDDeviceTransaction::kComplete);
  }
  EXPECT_GT(port.sent, 2);
}

// Some converters hand each reply to all who are connected, also those that another program gets.
TEST(TransactionPort, GivesUpASilentInstrumentWhileOthersTalk) {
  WakeSignal stop;
  BusyPort port(stop, {1, 3, 2, 0x00, 0x0A, 0x38, 0x43});
  QDModBusTransaction ask;
  ask.ReadRegisters(kStation, 7, 1, 3);
  port.Exchange(ask, true, -700);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kTimeout);
  EXPECT_FALSE(stop.IsRaised());
}

TEST(ModbusTcpTransactionPort, RepeatsARequestThatFindsTheDeviceBusy) {
  Line line(kModbusTcpKind);
  line.Device().Misbehave(SimulatedUnit::kException, 6, 2);
  EXPECT_EQ(line.Ask(), QDDeviceTransaction::kComplete);
  EXPECT_EQ(line.Device().Requests(), 3);
}

TEST(TcpTransactionPort, ConnectsAnewWhenThePeerHasClosed) {
  Line line(kTcp);
  line.Device().Misbehave(SimulatedUnit::kClosed, 0, 1);
  EXPECT_EQ(line.Ask(0), QDDeviceTransaction::kTimeout);
  EXPECT_EQ(line.Ask(), QDDeviceTransaction::kComplete);
  EXPECT_EQ(line.OtherEnd().Connections(), 2);
}

TEST(TcpTransactionPort, WaitsForAPeerThatRefusesForAMomentAfterItHasClosed) {
  struct Port : TcpTransactionPort {
    using TcpTransactionPort::TcpTransactionPort;
    SOCKET OpenSocket(const SocketAddress& peer) override {
      return refusals > 0 && refusals-- ? INVALID_SOCKET : TcpTransactionPort::OpenSocket(peer);
    }
    int refusals = 0;
  };
  Line line(kTcp);
  Port port(line.Stop());
  port.SetPeer("127.0.0.1", static_cast<WORD>(line.OtherEnd().Port()));
  ASSERT_TRUE(port.Open());
  line.OtherEnd().Close();
  line.Connect();
  port.refusals = 2;
  QDModBusTransaction ask;
  ask.ReadRegisters(kStation, 7, 1, 3);
  port.Exchange(ask, true, kPatience);
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kComplete);
}

TEST(UdpTransactionPort, GetsInStepAgainAfterAReplyThatNobodyAwaited) {
  Line line(kUdp);
  for (const int address : {1, 2, 3}) {
    line.Device().Set(SimulatedModbusUnit::kHoldingRegisters, address, 11 * address);
  }
  line.Device().SetDelay(100);
  QDModBusTransaction ask;
  int address = 0;
  const auto exchange = [&](bool wait_reply) {
    address = 1 + address % 3;
    ask.ReadRegisters(kStation, address, 1, 3);
    line.Port().Exchange(ask, wait_reply, kPatience);
  };
  exchange(false);
  int right = 0;  // in a row
  EXPECT_TRUE(WaitFor([&] {
    exchange(true);
    right = ask.RegisterValue(address) == 11 * address ? right + 1 : 0;
    return right == 9;
  }));
}

TEST(UdpTransactionPort, FindsAPeerThatHasMoved) {
  SimulatedModbusUnit device(kStation);
  SimulatedLine line(kModbusRtu);
  line.Add(device);
  ASSERT_TRUE(line.OpenUdp());
  WakeSignal stop;
  UdpTransactionPort port(stop);
  const auto lead_to = [&](const char* host) {
    port.SetPeer(host, static_cast<WORD>(line.Port()));
  };
  lead_to("127.0.0.2");
  ASSERT_TRUE(port.Open());
  lead_to("127.0.0.1");
  QDModBusTransaction ask;
  EXPECT_TRUE(WaitFor([&] {
    ask.ReadRegisters(kStation, 7, 1, 3);
    port.Exchange(ask, true, -500);
    return ask.State() == QDDeviceTransaction::kComplete;
  }));
}

TEST(TcpTransactionPort, ConnectsAnewWhenAllRepliesAreMissed) {
  struct Impatient : ModbusTcpTransactionPort {
    explicit Impatient(WakeSignal& stop) : ModbusTcpTransactionPort(stop) {
      patience_ = std::chrono::milliseconds(0);
    }
  };
  SimulatedModbusUnit silent(1), other(2);
  silent.Misbehave(SimulatedUnit::kSilent);
  constexpr int kAbsent = 3;
  SimulatedLine gateway(kModbusTcp);
  gateway.Add(silent), gateway.Add(other);
  ASSERT_TRUE(gateway.OpenTcp());
  WakeSignal stop;
  Impatient port(stop);
  port.SetPeer("127.0.0.1", static_cast<WORD>(gateway.Port()));
  ASSERT_TRUE(port.Open());
  const auto ask = [&](int station) {
    QDModBusTransaction transaction;
    transaction.ReadRegisters(station, 0, 1, 3);
    port.Exchange(transaction, true, station == 2 ? kPatience : -4900);
    return transaction.State() == QDDeviceTransaction::kComplete;
  };
  // Some that are silent among others are no reason.
  for (const int station : {1, kAbsent, 2, 1, kAbsent, 2}) EXPECT_EQ(ask(station), station == 2);
  EXPECT_EQ(gateway.Connections(), 1);
  for (const int station : {1, 1, 2}) {
    EXPECT_EQ(ask(station), station == 2);
    EXPECT_TRUE(port.IsOpen()) << "its instruments would be shown as not connected";
  }
  EXPECT_EQ(gateway.Connections(), 2);
}

TEST(TcpTransactionPort, EndsAConnectToASilentHostAtAStop) {
  const SilentHost host;
  ASSERT_NE(host.Port(), 0);
  WakeSignal stop;
  TcpTransactionPort port(stop);
  port.SetPeer("127.0.0.1", host.Port());
  std::thread connecting([&] { EXPECT_FALSE(port.Open()); });
  const DWORD begin = GetTickCount();
  stop.Raise();
  connecting.join();
  EXPECT_LT(GetTickCount() - begin, 10000u);
}

TEST(SerialTransactionPort, HasItsPortForItself) {
  Line line(kSerial);
  SerialPort second;
  EXPECT_FALSE(second.Open(3));
  line.Port().Close();
  EXPECT_TRUE(second.Open(3));
  EXPECT_FALSE(SerialPort().Open(4));
}
