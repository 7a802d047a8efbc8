#pragma once

#include <memory>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/connections/transaction_port.h"

// What the connections over a single port have in common: all but their configuration.
class QDPortConnection : public QDDriverConnection {
 public:
  const wchar_t* Class() const override { return type_; }
  bool CanDoTransaction() const override { return port_->IsOpen(); }
  void DoTransaction(QDDeviceTransaction& transaction, bool wait_reply) override {
    port_->Exchange(transaction, wait_reply, TimeOut());
    if (transaction.State() == transaction.kComplete || transaction.IsRefused()) {
      NoteAnswer();
    } else if (wait_reply) {
      NoteLoss();
    }
  }
  bool Open() override { return port_->Open(); }
  void Close() override { port_->Close(); }
  bool CanSetOutput() const override { return false; }
  void SetOutput(int, int, int, int) override {}

 protected:
  explicit QDPortConnection(const wchar_t* type) : type_(type) {}

  // Makes the port, once, in the constructor.
  template <typename Port>
  Port& MakePort() {
    auto port = std::make_unique<Port>(StopSignal());
    Port& made = *port;
    port_ = std::move(port);
    return made;
  }

 private:
  const wchar_t* const type_;
  std::unique_ptr<TransactionPort> port_;
};
