#pragma once

#include <sys/socket.h>

#include <deque>
#include <functional>

#include "platform/system/network/dde.h"
#include "platform/system/network/local_socket.h"
#include "testing/wait_for.h"

// A program that follows items of a DDE service. Where the server runs on the same thread, `serve`
// lets it work while the client waits.
class DdeClient {
 public:
  explicit DdeClient(std::function<void()> serve = [] {}) : serve_(std::move(serve)) {}

  bool Connect(const wchar_t* service, const wchar_t* topic) {
    socket_ = ConnectLocal(DdeSocketName({service}));
    return socket_.IsOpen() && Ask({.type = XTYP_CONNECT, .topic = {topic}});
  }
  void Disconnect() { socket_.Close(); }

  // Whether the server accepts it.
  bool Ask(uint32_t type, const wchar_t* item, uint32_t format = CF_TEXT) {
    return Ask({.type = type, .format = format, .item = {item}});
  }

  // The oldest data that have come and were not taken yet. It does not wait.
  std::optional<DdeMessage> TakeData() {
    Receive();
    if (data_.empty()) return std::nullopt;
    DdeMessage oldest = std::move(data_.front());
    data_.pop_front();
    return oldest;
  }

 private:
  bool Ask(const DdeMessage& message) {
    const std::string bytes = message.Bytes();
    answer_ = 0;
    if (send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) < 0) return false;
    WaitFor([&] {
      serve_();
      Receive();
      return answer_ != 0;
    });
    return answer_ == kDdeAccepted;
  }

  void Receive() {
    char piece[4096];
    for (ssize_t got; (got = recv(socket_, piece, sizeof piece, MSG_DONTWAIT)) > 0;) {
      received_.append(piece, got);
    }
    for (DdeMessage message; message.Take(received_) == DdeMessage::kWhole;) {
      message.type == XTYP_ADVDATA ? data_.push_back(message) : void(answer_ = message.type);
    }
  }

  const std::function<void()> serve_;
  ScopedFile socket_;
  std::string received_;
  std::deque<DdeMessage> data_;
  uint32_t answer_ = 0;
};
