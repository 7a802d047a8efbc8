// The program against a Modbus server that others have written.
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "driversupport/connections/serial_transaction_port.h"
#include "driversupport/connections/socket_transaction_port.h"
#include "driversupport/transactions/modbus_transaction.h"
#include "testing/serial_cable.h"
#include "testing/temporary_root.h"
// Last, as it makes TRUE and FALSE macros.
#include <modbus/modbus.h>

namespace {

constexpr int kStation = 9;
constexpr int kRegisters = 20;

// Answers one client until the test ends.
class ModbusServer {
 public:
  explicit ModbusServer(modbus_t* context)
      : context_(context), values_(modbus_mapping_new(kRegisters, 0, kRegisters, kRegisters)) {
    modbus_set_slave(context_, kStation);
    modbus_set_indication_timeout(context_, 0, 50000);
    for (int i = 0; i < kRegisters; ++i) values_->tab_input_registers[i] = 1000 + i;
  }
  ~ModbusServer() {
    stop_ = true;
    thread_.join();
    modbus_mapping_free(values_);
    modbus_close(context_);
    modbus_free(context_);
  }

  void Serve() {
    thread_ = std::thread([this] {
      uint8_t request[MODBUS_TCP_MAX_ADU_LENGTH];
      while (!stop_) {
        const int n = modbus_receive(context_, request);
        if (n > 0) modbus_reply(context_, request, n, values_);
      }
    });
  }

 private:
  modbus_t* const context_;
  modbus_mapping_t* const values_;
  std::atomic<bool> stop_{false};
  std::thread thread_;
};

void ExchangesEveryFunction(TransactionPort& port) {
  QDModBusTransaction ask;
  const auto done = [&] {
    port.Exchange(ask, true, 2000);
    return ask.State() == QDDeviceTransaction::kComplete;
  };
  ask.ReadRegisters(kStation, 3, 5, 4);
  ASSERT_TRUE(done());
  EXPECT_EQ(ask.RegisterValue(7), 1007);

  const BYTE data[] = {0x12, 0x34, 0x56, 0x78};
  ask.WriteRegisters(kStation, 10, 2, data, 16);
  EXPECT_TRUE(done());
  ask.WriteSingleRegister(kStation, 12, 0xABCD, 6);
  EXPECT_TRUE(done());
  ask.ReadRegisters(kStation, 10, 3, 3);
  ASSERT_TRUE(done());
  EXPECT_EQ(ask.RegisterValue(10), 0x1234);
  EXPECT_EQ(ask.RegisterValue(11), 0x5678);
  EXPECT_EQ(ask.RegisterValue(12), 0xABCD);

  ask.WriteCoil(kStation, 4, true, 5);
  EXPECT_TRUE(done());
  const BYTE one_coil[] = {0, 1, 1, 1};  // count, bytes, value
  ask.WriteRegisters(kStation, 13, 2, one_coil, 15);
  EXPECT_TRUE(done());
  ask.ReadCoils(kStation, 4, 10);
  ASSERT_TRUE(done());
  EXPECT_TRUE(ask.CoilValue(4) && !ask.CoilValue(5) && ask.CoilValue(13));

  ask.ReadRegisters(kStation, kRegisters, 1, 3);
  EXPECT_FALSE(done());
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kException);
  EXPECT_EQ(ask.Request()[2], MODBUS_EXCEPTION_ILLEGAL_DATA_ADDRESS);
}

}  // namespace

TEST(Libmodbus, IsUnderstoodOverTcp) {
  modbus_t* context = modbus_new_tcp("127.0.0.1", 0);
  int listener = modbus_tcp_listen(context, 1);
  sockaddr_in address{};
  socklen_t size = sizeof address;
  ASSERT_EQ(getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size), 0);

  WakeSignal stop;
  ModbusTcpTransactionPort port(stop);
  port.SetPeer("127.0.0.1", ntohs(address.sin_port));
  ASSERT_TRUE(port.Open());
  ModbusServer server(context);
  ASSERT_GE(modbus_tcp_accept(context, &listener), 0);
  server.Serve();
  ExchangesEveryFunction(port);
  close(listener);
}

TEST(Libmodbus, IsUnderstoodOverASerialLine) {
  TemporaryRoot root;
  const std::string far_end = root.Path() + "/far_end";
  const SerialCable cable(root, "COM1", "pty,raw,echo=0,link=" + far_end);
  ASSERT_TRUE(SerialCable::WaitForPort(far_end));
  modbus_t* context = modbus_new_rtu(far_end.c_str(), 19200, 'N', 8, 1);
  ModbusServer server(context);
  ASSERT_EQ(modbus_connect(context), 0);
  server.Serve();

  WakeSignal stop;
  SerialTransactionPort port(stop);
  port.Configure(1, 19200);
  ASSERT_TRUE(port.Open());
  ExchangesEveryFunction(port);
}
