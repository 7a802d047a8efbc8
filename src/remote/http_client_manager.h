#pragma once

#include <list>
#include <memory>

#include "remote/http_client.h"

// Clients kept for further requests, one for each host and port. Its user lets one request at a
// time run, from the call to the end of the body.
class QDHttpClientManager {
 public:
  virtual ~QDHttpClientManager() = default;

  // As QDHttpClient's. After an HTTP status `client` is the one to read from, until the next call
  // here; after a failure it is null.
  int Get(QDHttpClient*& client, const QDString& host, int port, const QDString& uri,
          const char* user, const char* password);
  int Put(QDHttpClient*& client, const QDString& host, int port, const QDString& uri,
          const void* body, int length, const char* user, const char* password);

  // Drops the clients of the host, or all when it is null.
  void Cancel(const char* host);
  void ClearDisconnected();

 private:
  template <typename Ask>
  int Request(QDHttpClient*& client, const QDString& host, int port, Ask ask);

  std::list<std::unique_ptr<QDHttpClient>> clients_;
};
