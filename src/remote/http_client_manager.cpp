#include "remote/http_client_manager.h"

#include <algorithm>

int QDHttpClientManager::Get(QDHttpClient*& client, const QDString& host, int port,
                             const QDString& uri, const char* user, const char* password) {
  return Request(client, host, port,
                 [&](QDHttpClient& ask) { return ask.Get(host, port, uri, user, password); });
}

int QDHttpClientManager::Put(QDHttpClient*& client, const QDString& host, int port,
                             const QDString& uri, const void* body, int length, const char* user,
                             const char* password) {
  return Request(client, host, port, [&](QDHttpClient& ask) {
    return ask.Put(host, port, uri, body, length, user, password);
  });
}

template <typename Ask>
int QDHttpClientManager::Request(QDHttpClient*& client, const QDString& host, int port, Ask ask) {
  auto found = std::find_if(clients_.begin(), clients_.end(), [&](const auto& kept) {
    return kept->ConnectedHost() == host && kept->ConnectedPort() == port;
  });
  if (found == clients_.end()) {
    found = clients_.insert(clients_.end(), std::make_unique<QDHttpClient>());
  }
  const int result = ask(**found);
  client = result >= 0 ? found->get() : nullptr;
  if (result == QDHttpClient::kNoConnection || result == QDHttpClient::kNoReply) {
    clients_.erase(found);
  }
  return result;
}

void QDHttpClientManager::Cancel(const char* host) {
  clients_.remove_if(
      [&](const auto& kept) { return host == nullptr || kept->ConnectedHost() == host; });
}

void QDHttpClientManager::ClearDisconnected() {
  clients_.remove_if([](const auto& kept) { return !kept->Connected(); });
}
