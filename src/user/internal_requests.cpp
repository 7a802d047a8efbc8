#include "user/internal_requests.h"

#include <map>
#include <mutex>

#include "remote/http_client_manager.h"
#include "remote/http_peer.h"
#include "support/meridane_setup.h"
#include "tools/encodings.h"
#include "user/built_in_users.h"
#include "user/security_manager.h"
#include "user/user_context.h"

namespace {

constexpr char kOwnHost[] = "127.0.0.1";
constexpr int kOk = 200;
constexpr int kNoContent = 204;
constexpr int kUnauthorized = 401;
constexpr int kTries = 3;

// Connections to the program's own server, used under the login lock. Who cancels them holds no
// lock, so the next request does it.
struct OwnClients {
  QDHttpClientManager pool;
  std::atomic<bool> is_cancelled = false;
};
OwnClients& Clients() {
  static OwnClients clients;
  return clients;
}

void ReadBody(QDHttpClient& client, QDString* out) {
  char piece[8192];
  while (const int got = client.Read(reinterpret_cast<unsigned char*>(piece), sizeof piece)) {
    if (out != nullptr) out->Append(piece, got);
  }
}

// A text that grows by what is appended.
void Begin(QDString& out) {
  out.Empty();
  if (out.GrowPolicy() == 0) out.SetGrowPolicy(kGrowBy65535);
}

// Sends the request until it gives the wanted status, after a login if need be. `send` is called
// with the client that it sets, and with a user and a password.
template <typename Send>
bool AskOwnServer(int type, const wchar_t* name, QDUserContext::Login login, int wanted,
                  int most_failures, QDString* out, Send send) {
  if (!QDMeridaneSetup::Get().HttpServerListens()) return false;
  QDHttpClientManager& pool = Clients().pool;
  if (Clients().is_cancelled.exchange(false)) pool.Cancel(nullptr);
  QDUserContext& context = QDUserContext::Get();
  bool is_pending = false;
  int failures = 0;
  for (int i = 1; i <= kTries; ++i) {
    QDString user;
    QDString password;
    Utf16ToUtf8(user, login.name);
    Utf16ToUtf8(password, login.password);
    QDHttpClient* client = nullptr;
    const int status = send(pool, client, user, password);
    if (client != nullptr) ReadBody(*client, status == wanted ? out : nullptr);
    if (status == wanted) {
      if (is_pending) context.Validate();
      return true;
    }
    if (status != kUnauthorized) {
      if (++failures > most_failures) return false;
    } else if (i == kTries || login.name == kSystemUserName || !context.AskForLogin(type, name)) {
      return false;
    } else {
      login = context.Pending();
      is_pending = true;
    }
  }
  return false;
}

// The lock of all requests to one server.
CMutex& RemoteLock(const QDString& host, int port) {
  static std::mutex mutex;
  static std::map<std::pair<std::string, int>, CMutex> locks;
  const std::lock_guard lock(mutex);
  return locks[{std::string(host.View()), port}];
}

}  // namespace

bool HttpGet(int type, const wchar_t* name, const QDString& uri, QDString& out) {
  Begin(out);
  const QDLoginLock lock;
  if (!lock) return false;
  const QDUserContext::Login login =
      type == QDSecurityManager::kSystem
          ? QDUserContext::Login{kSystemUserName, SystemUserPassword()}
          : QDUserContext::Get().Accepted();
  return AskOwnServer(type, name, login, kOk, 1, &out,
                      [&](QDHttpClientManager& pool, QDHttpClient*& client, const char* user,
                          const char* password) {
                        return pool.Get(client, kOwnHost, QDMeridaneSetup::Get().HttpServerPort(),
                                        uri, user, password);
                      });
}

bool HttpPut(int type, const wchar_t* name, const QDString& uri, const void* body, int length) {
  const QDLoginLock lock;
  if (!lock) return false;
  return AskOwnServer(type, name, QDUserContext::Get().Accepted(), kNoContent, 0, nullptr,
                      [&](QDHttpClientManager& pool, QDHttpClient*& client, const char* user,
                          const char* password) {
                        return pool.Put(client, kOwnHost, QDMeridaneSetup::Get().HttpServerPort(),
                                        uri, body, length, user, password);
                      });
}

bool HttpGet(const QDString& host, int port, const QDString& uri, const char* user,
             const char* password, QDString& out) {
  Begin(out);
  const CSingleLock lock(&RemoteLock(host, port), TRUE);
  std::string body;
  if (!HttpPeer().Get({host, port, user, password}, uri, body)) return false;
  out.Append(body);
  return true;
}

bool HttpPut(const QDString& host, int port, const QDString& uri, const char* user,
             const char* password, const void* body, int length) {
  const CSingleLock lock(&RemoteLock(host, port), TRUE);
  return HttpPeer().Put({host, port, user, password}, uri,
                        std::string_view(static_cast<const char*>(body), length));
}

void CancelClientManager(const char* host) {
  if (host == nullptr || std::string_view(host) == kOwnHost) Clients().is_cancelled = true;
}
