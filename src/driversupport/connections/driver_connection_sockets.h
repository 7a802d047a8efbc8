#pragma once

#include "driversupport/connections/port_connection.h"
#include "driversupport/connections/socket_transaction_port.h"
#include "support/driver_types.h"

// What the connections over the network have in common: the peer's address and port.
class QDSocketConnection : public QDPortConnection {
 public:
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;

 protected:
  // Whether a converter's UDP set-up port is kept beside the peer's.
  enum SetupPort { kNoSetupPort, kKeepsSetupPort };

  template <typename Port>
  QDSocketConnection(const wchar_t* type, SetupPort setup_port, std::type_identity<Port>)
      : QDPortConnection(type), port_(MakePort<Port>()), keeps_setup_port_(setup_port) {}

 private:
  SocketTransactionPort& port_;
  const SetupPort keeps_setup_port_;
  std::string address_;
  WORD peer_port_ = 0;
  WORD setup_port_ = 0;
};

// One kind of connection. The generic ones reach devices that have no converter of ours.
#define SOCKET_CONNECTION(class_name, type, port_class, setup_port)                              \
  class class_name : public QDSocketConnection {                                                 \
    RUNTIME_CLASS_OF(class_name, QDDriverConnection)                                             \
    class_name()                                                                                 \
        : QDSocketConnection(driver_type::type, setup_port, std::type_identity<port_class>()) {} \
    ~class_name() override { StopAndWait(); }                                                    \
  };

SOCKET_CONNECTION(QDDriverConnectionTCP, kComTcp, TcpTransactionPort, kKeepsSetupPort)
SOCKET_CONNECTION(QDDriverConnectionTCPJandor, kComTcpJandor, TcpTransactionPort, kKeepsSetupPort)
SOCKET_CONNECTION(QDDriverConnectionGTCP, kComGenericTcp, TcpTransactionPort, kNoSetupPort)
SOCKET_CONNECTION(QDDriverConnectionUDP, kComUdp, UdpTransactionPort, kKeepsSetupPort)
SOCKET_CONNECTION(QDDriverConnectionGUDP, kComGenericUdp, UdpTransactionPort, kNoSetupPort)
SOCKET_CONNECTION(QDDriverConnectionModbusTCP, kComModbusTcp, ModbusTcpTransactionPort,
                  kKeepsSetupPort)
SOCKET_CONNECTION(QDDriverConnectionGMBTCP, kComGenericModbusTcp, ModbusTcpTransactionPort,
                  kNoSetupPort)
#undef SOCKET_CONNECTION
