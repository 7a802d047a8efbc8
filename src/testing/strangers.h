#pragma once

#include <arpa/inet.h>

#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "platform/system/network/sockets.h"

// Connections that try to keep a web server of this machine busy, for as long as this lives. They
// come from other addresses than other clients of this machine.
class Strangers {
 public:
  enum Kind {
    kSilent,
    kSlowBodies,   // announce 4 MB, and send ten bytes a second
    kSlowReaders,  // ask for `path`, and take a little of it ten times a second
    kTireless,     // ask for `path` ten times a second, and take all of it
    kTalkative,    // take their answer, and go on sending instead of ending
  };

  // All have connected and sent their heads when it returns.
  Strangers(int port, Kind kind, int count, const std::string& path, int addresses = 1) {
    const std::string get = "GET " + path + " HTTP/1.1\r\nHost: x\r\n\r\n";
    const std::string heads[] = {
        "", "PUT /x HTTP/1.1\r\nHost: x\r\nContent-Length: 4194304\r\n\r\n", get, get,
        "GET " + path + " HTTP/1.1\r\nHost: x\r\nConnection: close\r\n\r\n"};
    again_ = get;
    for (int i = 0; i < count; ++i) {
      const SOCKET socket = sockets_.emplace_back(OpenTcpSocket());
      const std::string address = "127.0.0." + std::to_string(2 + i % addresses);
      BindSocket(socket, {inet_addr(address.c_str()), 0});
      ConnectSocket(socket, {inet_addr("127.0.0.1"), static_cast<uint16_t>(port)});
      SendBytes(socket, heads[kind].data(), static_cast<int>(heads[kind].size()));
    }
    thread_ = std::jthread([this, kind](const std::stop_token& stop) {
      for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(100))) {
        for (const SOCKET socket : sockets_) Trickle(socket, kind);
      }
    });
  }
  ~Strangers() {
    for (const SOCKET socket : sockets_) closesocket(socket);
  }

 private:
  void Trickle(SOCKET socket, Kind kind) const {
    // Enough for the sender to see progress: this machine's packets are that large.
    char taken[16 << 10];
    if (kind == kSlowBodies || kind == kTalkative) SendBytes(socket, "x", 1);
    if (kind == kTireless) SendBytes(socket, again_.data(), static_cast<int>(again_.size()));
    if (kind >= kSlowReaders && PendingBytes(socket) > 0) ReceiveBytes(socket, taken, sizeof taken);
  }

  std::string again_;
  std::vector<SOCKET> sockets_;
  std::jthread thread_;
};
