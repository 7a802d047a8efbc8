#include "remote/http_peer.h"

namespace {

constexpr int kOk = 200;
constexpr int kNoContent = 204;
// Long enough for a day of records over a slow line.
constexpr uint32_t kLongestReplyMs = 300000;

}  // namespace

HttpPeer::HttpPeer() { client_.LimitReplies(kLongestReplyMs); }

bool HttpPeer::Answered(int status, int wanted) {
  status_ = status;
  if (status != wanted) client_.Cancel();  // its body is of no interest
  return status == wanted;
}

bool HttpPeer::Get(const HttpLogin& login, const QDString& uri, std::string& body, size_t limit) {
  body.clear();
  if (!Answered(client_.Get(login.host, login.port, uri, login.user, login.password), kOk)) {
    return false;
  }
  unsigned char piece[8192];
  while (const int got = client_.Read(piece, sizeof piece)) {
    if (body.size() + got > limit) {
      client_.Cancel();
      body.clear();
      return false;
    }
    body.append(reinterpret_cast<const char*>(piece), got);
  }
  return true;
}

bool HttpPeer::Put(const HttpLogin& login, const QDString& uri, std::string_view body) {
  return Answered(client_.Put(login.host, login.port, uri, body.data(),
                              static_cast<int>(body.size()), login.user, login.password),
                  kNoContent);
}
