// The program against a Modbus server that others have written.
#include <gtest/gtest.h>

#include "driversupport/connections/serial_transaction_port.h"
#include "driversupport/connections/socket_transaction_port.h"
#include "driversupport/transactions/modbus_transaction.h"
#include "testing/libmodbus_server.h"
#include "testing/serial_cable.h"
#include "testing/temporary_root.h"

namespace {

constexpr int kStation = LibmodbusServer::kStation;

void ExchangesEveryFunction(LibmodbusServer& server, TransactionPort& port) {
  server.Values().tab_input_registers[7] = 1007;
  QDModBusTransaction ask;
  const auto done = [&] {
    port.Exchange(ask, true, 20000);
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

  ask.ReadRegisters(kStation, LibmodbusServer::kRegisters, 1, 3);
  EXPECT_FALSE(done());
  EXPECT_EQ(ask.State(), QDDeviceTransaction::kException);
  EXPECT_EQ(ask.Request()[2], MODBUS_EXCEPTION_ILLEGAL_DATA_ADDRESS);
}

}  // namespace

TEST(Libmodbus, IsUnderstoodOverTcp) {
  LibmodbusServer server;
  WakeSignal stop;
  ModbusTcpTransactionPort port(stop);
  port.SetPeer("127.0.0.1", server.Port());
  ASSERT_TRUE(port.Open());
  ExchangesEveryFunction(server, port);
}

TEST(Libmodbus, IsUnderstoodOverASerialLine) {
  TemporaryRoot root;
  const std::string far_end = root.Path() + "/far_end";
  const SerialCable cable(root, "COM1", "pty,raw,echo=0,link=" + far_end);
  ASSERT_TRUE(SerialCable::WaitForPort(far_end));
  LibmodbusServer server(far_end.c_str());
  WakeSignal stop;
  SerialTransactionPort port(stop);
  port.Configure(1, 19200);
  ASSERT_TRUE(port.Open());
  ExchangesEveryFunction(server, port);
}
