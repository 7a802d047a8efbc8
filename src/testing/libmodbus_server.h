#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <thread>
// Last, as it makes TRUE and FALSE macros.
#include <modbus/modbus.h>

// A Modbus server that others have written: station 9, with its tables from address 0 on. It
// answers one client until it is destroyed.
class LibmodbusServer {
 public:
  static constexpr int kStation = 9;
  static constexpr int kRegisters = 20;

  // On a free TCP port, or on a serial one.
  LibmodbusServer() : LibmodbusServer(modbus_new_tcp("127.0.0.1", 0)) {
    listener_ = modbus_tcp_listen(context_, 1);
    Serve();
  }
  explicit LibmodbusServer(const char* terminal)
      : LibmodbusServer(modbus_new_rtu(terminal, 19200, 'N', 8, 1)) {
    modbus_connect(context_);
    Serve();
  }
  LibmodbusServer(const LibmodbusServer&) = delete;
  LibmodbusServer& operator=(const LibmodbusServer&) = delete;
  ~LibmodbusServer() {
    stop_ = true;
    if (listener_ >= 0) shutdown(listener_, SHUT_RDWR);  // it may still wait for its client
    thread_.join();
    if (listener_ >= 0) close(listener_);
    modbus_mapping_free(values_);
    modbus_close(context_);
    modbus_free(context_);
  }

  int Port() const {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
  }
  // Set before the client asks, or read after it has.
  modbus_mapping_t& Values() { return *values_; }

 private:
  explicit LibmodbusServer(modbus_t* context)
      : context_(context), values_(modbus_mapping_new(kRegisters, 0, kRegisters, kRegisters)) {
    modbus_set_slave(context_, kStation);
    modbus_set_indication_timeout(context_, 0, 50000);
    modbus_set_byte_timeout(context_, 10, 0);  // a busy machine may deliver a request in pieces
  }

  void Serve() {
    thread_ = std::thread([this] {
      if (listener_ >= 0 && modbus_tcp_accept(context_, &listener_) < 0) return;
      uint8_t request[MODBUS_TCP_MAX_ADU_LENGTH];
      while (!stop_) {
        const int n = modbus_receive(context_, request);
        if (n > 0) modbus_reply(context_, request, n, values_);
      }
    });
  }

  modbus_t* const context_;
  modbus_mapping_t* const values_;
  int listener_ = -1;
  std::atomic<bool> stop_{false};
  std::thread thread_;
};
