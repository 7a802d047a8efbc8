#pragma once

#include <string>

#include "remote/http_client.h"

// Where another installation listens, and who asks it. Texts are UTF-8.
struct HttpLogin {
  QDString host;
  int port = 0;
  QDString user;
  QDString password;
};

// A server that nobody vouches for: whatever it sends, a request ends in time and costs bounded
// memory. The connection is kept from one request to the next. One thread asks.
class HttpPeer {
 public:
  static constexpr size_t kLongestBody = 32 << 20;

  HttpPeer();

  // True, with the body, when it answered 200. A body beyond the limit is a failure.
  bool Get(const HttpLogin& login, const QDString& uri, std::string& body,
           size_t limit = kLongestBody);
  // Whether the last request failed because the server, which answers, does not give its user that.
  bool Refused() const { return status_ == 401 || status_ == 403; }
  // True when it answered 204.
  bool Put(const HttpLogin& login, const QDString& uri, std::string_view body);

  // From any thread: closes the connection, so that a request that waits for it fails.
  void Interrupt() { client_.Interrupt(); }

 private:
  bool Answered(int status, int wanted);

  QDHttpClient client_;
  int status_ = 0;  // of the last request, or a QDHttpClient::Failure
};
