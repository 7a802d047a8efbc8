#pragma once

#include <string>
#include <string_view>

#include "remote/tcp_socket.h"

// Room for the longest address with every character escaped, for the login, which repeats it, and
// for all else.
constexpr int kLongestRequestHead = 32768;
// How long a connection to the server may take from nothing to a whole head.
constexpr uint32_t kRequestHeadLimitMs = 20000;

// Reads text up to and including an end mark, in as few pieces as it comes: a head up to its empty
// line, or a line. What follows stays in the socket.
class HttpHead {
 public:
  enum State { kPartial, kWhole, kTooLong, kEnded };

  explicit HttpHead(int limit, std::string_view end = "\r\n\r\n") : limit_(limit), end_(end) {}

  void Clear() { text_.clear(); }
  // Takes what the socket has, and waits when it has nothing. kEnded: the peer has ended, or the
  // connection failed.
  State Receive(QDTcpSocket& socket);
  // Takes all of it, unless that lasts longer than 20 s: kPartial.
  State ReceiveAll(QDTcpSocket& socket);
  const std::string& Text() const { return text_; }

 private:
  const size_t limit_;
  const std::string_view end_;
  std::string text_;
};
