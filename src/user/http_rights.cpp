#include "user/http_rights.h"

#include <charconv>

#include "platform/system/text/text.h"
#include "remote/md5.h"
#include "tools/crc16.h"
#include "tools/encodings.h"
#include "tools/guid.h"
#include "tools/xml/xml_elements.h"
#include "user/spent_logins.h"
#include "user/wrong_logins.h"

namespace {

using QDResource = QDSecurityManager::QDResource;

constexpr int kNonceSeconds = 120;
constexpr size_t kMostSpentLogins = 100000;

// Nonces count their seconds from here.
QDDateTime NonceEpoch() { return QDDateTime::FromSeconds(0); }

// The time of the challenge, a sum, and digits that only this run of the program can make: who has
// seen one nonce cannot tell that of a later time.
std::string MakeNonce(int32_t time) {
  constexpr size_t kDigits = 16;
  static const std::string key = WideToUtf8(NewGuidText().View());
  const QDSecurityManager& manager = QDSecurityManager::Get();
  const uint32_t secret[] = {static_cast<uint32_t>(time), manager.FirstServerValue(),
                             manager.SecondServerValue()};
  QDCRC16 sum;
  sum.Add(secret, sizeof secret);
  const std::string nonce = Format("%08X%04X", time, sum.Value());
  return nonce + HmacMd5(key, nonce).substr(0, kDigits);
}

// Ties the challenge to the client program that asked.
std::string MakeOpaque(const QDString& user_agent) {
  const QDSecurityManager& manager = QDSecurityManager::Get();
  QDCRC16 sum;
  sum.Add(user_agent.Text(), user_agent.GetLength());
  return Format("%04X%08X", sum.Value(), manager.FirstServerValue() + manager.SecondServerValue());
}

int32_t SecondsNow() { return (QDDateTime::UTC() - NonceEpoch()).TotalSeconds(); }

// A login that changes something is fresh for one request only.
bool IsFresh(const QDHttpRequest& request) {
  const QDHttpAuthorization& login = request.Authorization();
  const std::string_view nonce = login.Nonce().View();
  const std::string_view digits = nonce.substr(0, 8);
  uint32_t time = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), time, 16);
  const auto made = static_cast<int32_t>(time);
  const int32_t now = SecondsNow();
  const int32_t oldest = now - kNonceSeconds + 1;
  if (made > now || made < oldest || nonce != MakeNonce(made) ||
      login.Opaque().View() != MakeOpaque(request.UserAgent())) {
    return false;
  }
  static SpentLogins spent(kMostSpentLogins);
  return request.Method() == QDHttpRequest::kGet ||
         spent.Spend(login.Response().View(), request.Number(), made, oldest);
}

// Whether the login was made for this very target. Our own client names the target as people write
// it, others as they send it.
bool IsForThisTarget(const QDHttpRequest& request) {
  const QDString& uri = request.Authorization().URI();
  return uri == request.URI() || DecodeTarget(uri.View()) == request.URI();
}

QDWString UserNameOf(const QDHttpRequest& request) {
  QDWString name;
  Utf8ToUtf16(name, request.Authorization().UserName());
  return name;
}

// The user who has logged in with this request, or null.
const QDSecurityManager::QDUser* FindUser(const QDHttpRequest& request) {
  const QDHttpAuthorization& login = request.Authorization();
  if (login.Scheme() != QDHttpAuthorization::kDigest || !IsForThisTarget(request)) return nullptr;
  const QDSecurityManager::QDUser* const user = QDSecurityManager::Get().User(UserNameOf(request));
  if (user == nullptr) return nullptr;
  char body_digest[33] = "";
  if (login.QOp() == QDHttpAuthorization::kAuthInt) {
    const std::string& body = request.Body();
    login.H(body.data(), static_cast<unsigned>(body.size()), body_digest);
  }
  QDString password;
  Utf16ToUtf8(password, user->Password());
  return login.Check(password, body_digest, 1) ? user : nullptr;
}

// Lets the request wait until its login may be answered. False when its connection was closed.
bool AwaitTurn(const QDHttpRequest& request, QDHttpResponse& response, bool is_right) {
  static WrongLogins logins;
  // A request may ask for several rights.
  static thread_local uint64_t answered = 0;
  if (request.Number() == answered) return true;
  WrongLogins::Login login(logins, response.PeerAddress(), UserNameOf(request).Text(), is_right,
                           [&response] { response.Close(); });
  for (;;) {
    const auto now = WrongLogins::Clock::now();
    const WrongLogins::Turn turn = login.Ask(now);
    const auto wait = std::chrono::ceil<std::chrono::milliseconds>(turn.at - now);
    if (wait.count() > 0 && !response.Rest(static_cast<uint32_t>(wait.count()))) return false;
    if (turn.has_come) break;
  }
  answered = request.Number();
  return true;
}

void Refuse(const QDResource& resource, const QDHttpRequest& request, QDHttpResponse& response,
            bool is_applet, bool is_stale) {
  std::string challenge = "Digest realm=\"Meridane\", qop=\"auth,auth-int\", nonce=\"" +
                          MakeNonce(SecondsNow()) + "\", opaque=\"" +
                          MakeOpaque(request.UserAgent()) + "\"";
  if (is_stale) challenge += ", stale=true";

  // Both names can come from a link that somebody else has made.
  std::string body = "<HTML>Acess to resource ";
  AppendEscaped(body, WideToUtf8(resource.Name().View()));
  body += " not granted";
  if (const QDString& user = request.Authorization().UserName(); !user.IsEmpty()) {
    body += " to user '";
    AppendEscaped(body, user.View());
    body += "'";
  }
  body += ".</HTML>\n";

  response.Setup(is_applet ? 203 : 401, QDHttpResponse::kLength | QDHttpResponse::kChallenge,
                 static_cast<int>(body.size()), challenge.c_str());
  response.Send(body);
}

}  // namespace

bool CanAccessResourcesFromHttp(int type, const wchar_t* name, QDHttpRequest& request,
                                QDHttpResponse& response, bool is_applet) {
  const QDResource resource(type, name);
  return CanAccessResourcesFromHttp({&resource, 1}, request, response, is_applet);
}

bool CanAccessResourcesFromHttp(std::span<const QDResource> resources, QDHttpRequest& request,
                                QDHttpResponse& response, bool is_applet) {
  const QDSecurityManager& manager = QDSecurityManager::Get();
  if (!manager.Enabled()) return true;
  const QDSecurityManager::QDUser* const user = FindUser(request);
  if (user == nullptr) request.DropBody();  // it may wait for long
  const bool has_login = request.Authorization().Scheme() == QDHttpAuthorization::kDigest;
  const bool has_turn = !has_login || AwaitTurn(request, response, user != nullptr);
  // Also one that lacks the right spends its login: another body could name what it has one to.
  const bool is_fresh = user != nullptr && IsFresh(request);
  const bool may_access =
      user != nullptr && has_turn && manager.CanAccessResources(resources, *user);
  if (may_access && is_fresh) return true;
  // A wrong login has waited already.
  if (user != nullptr || !has_login) response.Rest(WrongLogins::kRefusal.count());
  // Only the nonce is wrong: the client may repeat the request without asking its user again.
  Refuse(resources.front(), request, response, is_applet, may_access);
  return false;
}

bool IsLoggedIn(const QDHttpRequest& request) {
  return FindUser(request) != nullptr && IsFresh(request);
}

bool QDSecurityManagerEnabled() { return QDSecurityManager::Get().Enabled(); }
