#pragma once

#include <optional>
#include <string>
#include <vector>

#include "driversupport/connections/transaction_port.h"
#include "platform/system/network/sockets.h"

// What TCP and UDP have in common: one peer, by address or name.
class SocketTransactionPort : public TransactionPort {
 public:
  using TransactionPort::TransactionPort;
  ~SocketTransactionPort() override { Close(); }

  // The peer of the next Open.
  void SetPeer(std::string host, WORD port);

  bool Open() override;
  void Close() override;
  bool IsOpen() const override { return socket_ != INVALID_SOCKET; }

 protected:
  // Opens a socket to the peer, or answers INVALID_SOCKET.
  virtual SOCKET OpenSocket(const SocketAddress& peer) = 0;
  // Reads what has come: 0 when it is not for us, -1 when the connection has ended.
  virtual int ReadSocket(BYTE* buffer, int size) = 0;

  void DiscardInput();
  int Receive(BYTE* buffer, int size, Clock::time_point deadline) override;
  SOCKET Socket() const { return socket_; }
  const SocketAddress& Peer() const { return peer_; }
  // False when its name leads nowhere: the peer then stays as it is.
  bool FindPeer();

 private:
  std::string host_;
  WORD port_ = 0;
  SocketAddress peer_;
  SOCKET socket_ = INVALID_SOCKET;
};

// A TCP connection. It connects anew when the peer has gone, or leaves all unanswered: some
// gateways take the requests of a connection that they have forgotten.
class TcpTransactionPort : public SocketTransactionPort {
 public:
  using SocketTransactionPort::SocketTransactionPort;

 protected:
  SOCKET OpenSocket(const SocketAddress& peer) override;
  int ReadSocket(BYTE* buffer, int size) override;
  bool PrepareToSend() override;
  bool Send(const BYTE* bytes, int n) override;
  int Receive(BYTE* buffer, int size, Clock::time_point deadline) override;
  void ReplyMissed(const QDDeviceTransaction& transaction) override;

  // How long to miss all replies before it connects anew. Longer while others are still to be
  // asked: a living instrument may stand behind many that are switched off.
  std::chrono::milliseconds patience_ = std::chrono::seconds(30);

 private:
  bool Reconnect();

  int connect_limit_ = 20'000;  // milliseconds

  // The first reply that was missed since the last one came: when, and from which station.
  struct Miss {
    Clock::time_point time;
    int station;
  };
  std::optional<Miss> first_miss_;
};

// Wraps Modbus requests into Modbus/TCP frames, and repeats one that finds the device busy.
class ModbusTcpTransactionPort : public TcpTransactionPort {
 public:
  using TcpTransactionPort::TcpTransactionPort;

  bool Open() override;

 protected:
  bool SendRequest(QDDeviceTransaction& transaction) override;
  void Judge(QDDeviceTransaction& transaction, const BYTE* bytes, int n) override;
  int ReplyTime(const QDDeviceTransaction& transaction) const override;
  // Its frames are numbered.
  int LateStation(const QDDeviceTransaction&) const override {
    return QDDeviceTransaction::kRepliesDiffer;
  }

 private:
  bool SendFrame();

  WORD transaction_id_ = 0;
  // Kept for a repetition: the reply overwrites the transaction's own request.
  std::vector<BYTE> frame_;
};

// Datagrams to the peer; what others send is dropped. While nobody answers, its name is looked up
// again.
class UdpTransactionPort : public SocketTransactionPort {
 public:
  using SocketTransactionPort::SocketTransactionPort;

 protected:
  SOCKET OpenSocket(const SocketAddress& peer) override;
  int ReadSocket(BYTE* buffer, int size) override;
  bool PrepareToSend() override;
  bool Send(const BYTE* bytes, int n) override;
  void ReplyMissed(const QDDeviceTransaction& transaction) override;

 private:
  int missed_in_a_row_ = 0;
};
