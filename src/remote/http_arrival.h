#pragma once

#include "remote/http_head.h"
#include "remote/http_request.h"

// What the peer of a connection has sent of its next request: the head, and the body behind it.
class HttpArrival {
 public:
  // Forgets all of it, and begins to count its time.
  void Clear();
  // Takes what the socket has, and waits when it has nothing. kWhole also with a body that is too
  // long to be taken: it stays in the socket, and nothing after it can be read.
  HttpHead::State Receive(QDTcpSocket& socket);

  // Whether it takes longer than a request may.
  bool IsLate() const;
  size_t BodySize() const { return request_.Body().size(); }
  // Once it is whole.
  QDHttpRequest& Request() { return request_; }

 private:
  HttpHead head_{kLongestRequestHead};
  QDHttpRequest request_;
  bool has_head_ = false;
  uint32_t begin_ = 0;  // ticks
  uint32_t limit_ms_ = 0;
};
