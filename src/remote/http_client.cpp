#include "remote/http_client.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "platform/system/text/text.h"
#include "remote/http_request.h"

namespace {

constexpr int kPieceSize = 8192;

template <typename Number>
Number ReadNumber(std::string_view text, int base) {
  Number number = 0;
  return std::from_chars(text.data(), text.data() + text.size(), number, base).ec == std::errc()
             ? number
             : 0;
}

// Calls `use` with the value of each header of that name.
template <typename Use>
void ForEachHeader(std::string_view head, std::string_view name, Use use) {
  for (size_t end = head.find('\n'); end != head.npos; end = head.find('\n')) {
    head.remove_prefix(end + 1);
    const std::string line(head.substr(0, head.find('\r')));
    if (CompareNoCase(line.c_str(), name.data(), name.size()) != 0) continue;
    const size_t value = line.find_first_not_of(' ', name.size());
    if (value != line.npos) use(line.substr(value));
  }
}

}  // namespace

struct QDHttpClient::Request {
  int method;
  const QDString& host;
  int port;
  const QDString& uri;
  const void* body;
  int length;
  const char* user;
  const char* password;
};

int QDHttpClient::Get(const QDString& host, int port, const QDString& uri, const char* user,
                      const char* password) {
  return Ask({QDHttpRequest::kGet, host, port, uri, nullptr, 0, user, password});
}

int QDHttpClient::Put(const QDString& host, int port, const QDString& uri, const void* body,
                      int length, const char* user, const char* password) {
  return Ask({QDHttpRequest::kPut, host, port, uri, body, length, user, password});
}

int QDHttpClient::Ask(const Request& request) {
  CSingleLock lock(&lock_);
  if (!lock.Lock()) return kBusy;
  const bool has_login = request.user != nullptr && request.password != nullptr;
  QDString target;
  URI2Web(target, request.uri);
  const auto answer_challenge = [&](const char* entity_digest) {
    QDString line;
    authorization_.SetMethod(request.method);
    authorization_.UpdateDigest(target, entity_digest, request.user, request.password);
    authorization_.DigestOutput(line);
    return line;
  };

  // Answers the last challenge again, so that the server need not refuse first.
  const bool was_challenged = authorization_.Scheme() == QDHttpAuthorization::kDigest;
  int status =
      DoRequest(request, has_login && was_challenged ? answer_challenge(nullptr) : QDString());
  if (status == 401 && has_login) {
    DropBody();
    char digest[33];
    authorization_.H(request.body, request.length, digest);
    const bool has_body = request.method == QDHttpRequest::kPut;
    // A new connection for the PUT with the login: a busy server may close this one between two
    // requests, and a PUT is never sent twice.
    if (has_body) socket_.Close();
    status = TakeChallenge() ? DoRequest(request, answer_challenge(has_body ? digest : nullptr))
                             : kNoReply;
  }
  if (status < 0) Cancel();
  return status;
}

int QDHttpClient::DoRequest(const Request& request, const QDString& authorization) {
  const bool is_put = request.method == QDHttpRequest::kPut;
  QDString target;
  URI2Web(target, request.uri);
  std::string head = is_put ? "PUT " : "GET ";
  head.append(target.View()).append(" HTTP/1.1\r\n");
  AppendFormat(head, "Host: %s:%d\r\n", request.host.View(), request.port);
  // Compressing costs more than it saves within one machine.
  if (!is_put && !(request.host == "127.0.0.1")) head += "Accept-Encoding: deflate\r\n";
  head += "User-Agent: QDHttpClient/1.0\r\n";
  if (is_put) AppendFormat(head, "Content-Length: %d\r\n", request.length);
  if (!authorization.IsEmpty()) head.append(authorization.View()).append("\r\n");
  head += "\r\n";

  const bool was_connected = socket_.Valid();
  int status = Exchange(request, head);
  // A server may close a kept connection in the very moment in which we ask. To ask again is safe
  // for GET only: a PUT may have been carried out.
  if (status < 0 && was_connected && !is_put && head_.Text().empty() && PeerHasEnded(socket_)) {
    Cancel();
    status = Exchange(request, head);
  }
  return status;
}

int QDHttpClient::Exchange(const Request& request, const std::string& head) {
  head_.Clear();
  const int length = static_cast<int>(head.size());
  if (!Connect(request.host, request.port) || socket_.Send(head.data(), length) != length ||
      (request.length > 0 && socket_.Send(request.body, request.length) != request.length)) {
    return kNoConnection;
  }
  socket_.LimitReceiving(reply_limit_ms_);
  return head_.ReceiveAll(socket_) == HttpHead::kWhole ? ParseResponse() : kNoReply;
}

bool QDHttpClient::Connect(const QDString& host, int port) {
  const bool is_open = host_ == host && port_ == port && !PeerHasEnded(socket_);
  // Unread bytes of an earlier body would be taken for the next reply.
  if (is_open && ahead_next_ == ahead_.size() && PendingBytes(socket_) == 0) return true;
  Cancel();
  if (!socket_.Connect(host, port)) return false;
  host_ = host;
  port_ = port;
  return true;
}

void QDHttpClient::Cancel() {
  socket_.Close();
  host_.Empty();
  port_ = 0;
  content_length_ = 0;
  chunked_ = false;
  more_chunks_ = false;
  remaining_ = 0;
  ahead_.clear();
  ahead_next_ = 0;
  inflater_.reset();
  ready_.clear();
  next_ = 0;
}

// Reads the head and makes ready for its body.
int QDHttpClient::ParseResponse() {
  const std::string& head = head_.Text();
  constexpr size_t kStatusAt = 9;  // HTTP/1.1 200 OK
  if (!head.starts_with("HTTP/") || head.size() < kStatusAt + 1) return kNoReply;

  content_length_ = 0;
  chunked_ = false;
  bool has_length = false;
  bool is_deflated = false;
  ForEachHeader(head, "Content-Length:", [&](const std::string& value) {
    content_length_ = std::max(0, ReadNumber<int>(value, 10));
    has_length = true;
  });
  ForEachHeader(head, "Transfer-Encoding:", [&](const std::string& value) {
    chunked_ |= value.starts_with("chunked");
  });
  ForEachHeader(head, "Content-Encoding:", [&](const std::string& value) {
    is_deflated |= value.starts_with("deflate");
  });

  more_chunks_ = chunked_;
  first_chunk_ = true;
  remaining_ = chunked_ ? 0 : is_deflated && !has_length ? kToTheEnd : content_length_;
  inflater_ = is_deflated ? std::make_unique<QDInflateStream>() : nullptr;
  inflated_ = false;
  ready_.clear();
  next_ = 0;
  return ReadNumber<int>(std::string_view(head).substr(kStatusAt), 10);
}

bool QDHttpClient::TakeChallenge() {
  bool is_digest = false;
  ForEachHeader(head_.Text(), "WWW-Authenticate:", [&](const std::string& value) {
    if (is_digest || !value.starts_with("Digest ")) return;
    authorization_.Parse(value.c_str());
    is_digest = true;
  });
  return is_digest;
}

// Reads the rest of a refusal, to keep the connection. When it is long or does not end, the
// connection is closed.
void QDHttpClient::DropBody() {
  constexpr size_t kLongestRefusal = 64 << 10;
  constexpr uint32_t kRefusalLimitMs = 5000;
  socket_.LimitReceiving(kRefusalLimitMs);
  size_t dropped = 0;
  while (dropped <= kLongestRefusal && Fill()) dropped += ready_.size();
  if (dropped > kLongestRefusal) Cancel();
}

int QDHttpClient::Read(unsigned char* buffer, int count) {
  int done = 0;
  while (done < count && (next_ < ready_.size() || Fill())) {
    const size_t taken = std::min<size_t>(count - done, ready_.size() - next_);
    std::copy_n(ready_.data() + next_, taken, buffer + done);
    next_ += taken;
    done += static_cast<int>(taken);
  }
  return done;
}

void QDHttpClient::Unread() {
  if (next_ > 0) --next_;
}

// Replaces what has been handed out by the next piece of the body; false at its end.
bool QDHttpClient::Fill() {
  next_ = 0;
  if (inflater_) return FillInflated();
  ready_.resize(kPieceSize);
  ready_.resize(ReceiveBody(ready_.data(), kPieceSize));
  return !ready_.empty();
}

bool QDHttpClient::FillInflated() {
  ready_.clear();
  while (!inflated_) {
    // The stream may still hold output when all its input is used.
    ready_.resize(2 * kPieceSize);
    inflater_->next_out = reinterpret_cast<Bytef*>(ready_.data());
    inflater_->avail_out = static_cast<uInt>(ready_.size());
    const int result = inflater_->Inflate();
    ready_.erase(ready_.size() - inflater_->avail_out);
    inflated_ = result != 0;
    if (result == 1) {
      // What follows is framing. A body without any ends only with the connection.
      if (remaining_ == kToTheEnd) socket_.Close();
      packed_.resize(kPieceSize);
      while (ReceiveBody(packed_.data(), kPieceSize) > 0) continue;
    } else if (result != 0) {
      Cancel();
      return false;
    }
    if (!ready_.empty()) return true;
    if (inflated_) return false;
    packed_.resize(kPieceSize);
    inflater_->next_in = reinterpret_cast<Bytef*>(packed_.data());
    inflater_->avail_in = static_cast<uInt>(ReceiveBody(packed_.data(), kPieceSize));
    inflated_ = inflater_->avail_in == 0;
  }
  return false;
}

// Bytes of the body as they are sent, without the chunks' frames; 0 at the end.
size_t QDHttpClient::ReceiveBody(char* buffer, int size) {
  if (remaining_ == 0 && !BeginChunk()) return 0;
  const int wanted = remaining_ == kToTheEnd ? size : std::min(size, remaining_);
  const int got = chunked_ ? TakeAhead(buffer, wanted) : socket_.Receive(buffer, wanted);
  if (got <= 0) {
    socket_.Close();
    remaining_ = 0;
    more_chunks_ = false;
    return 0;
  }
  if (remaining_ != kToTheEnd) remaining_ -= got;
  return static_cast<size_t>(got);
}

// Waits for more bytes, and puts them behind those that are not taken yet.
bool QDHttpClient::ReceiveAhead() {
  char room[32 << 10];
  const int got = socket_.Receive(room, sizeof room);
  if (got <= 0) return false;
  ahead_.erase(0, std::exchange(ahead_next_, 0));
  ahead_.append(room, got);
  return true;
}

int QDHttpClient::TakeAhead(char* buffer, int size) {
  if (ahead_next_ == ahead_.size() && !ReceiveAhead()) return 0;
  const size_t taken = ahead_.copy(buffer, size, ahead_next_);
  ahead_next_ += taken;
  return static_cast<int>(taken);
}

// A line of the chunks' frames with its end; empty when it is too long or does not come.
std::string QDHttpClient::TakeLine() {
  constexpr size_t kLongestLine = 65;
  for (;;) {
    const std::string_view seen = std::string_view(ahead_).substr(ahead_next_, kLongestLine);
    if (const size_t end = seen.find("\r\n"); end != seen.npos) {
      ahead_next_ += end + 2;
      return std::string(seen.substr(0, end + 2));
    }
    if (seen.size() == kLongestLine || !ReceiveAhead()) return {};
  }
}

bool QDHttpClient::BeginChunk() {
  if (!more_chunks_) return false;
  std::string line;
  const auto next_line = [&] { return !(line = TakeLine()).empty(); };
  const auto is_empty = [&] { return line.size() == 2; };

  bool is_sound = first_chunk_ || (next_line() && is_empty());
  first_chunk_ = false;
  uint32_t size = 0;
  if (is_sound && next_line()) size = ReadNumber<uint32_t>(line, 16);
  if (size > 0 && size <= INT32_MAX) {
    remaining_ = static_cast<int>(size);
    return true;
  }
  // The last chunk, whose trailer is dropped, or a broken one, after which nothing can be read.
  is_sound = is_sound && line.starts_with('0');
  while (is_sound && next_line() && !is_empty()) continue;
  if (!is_sound || !is_empty()) socket_.Close();
  more_chunks_ = false;
  return false;
}

void URI2Web(QDString& out, const QDString& uri) {
  constexpr std::string_view kEscaped = " \"#%<>[\\]^`{|}";
  std::string target;
  for (const char ch : uri.View()) {
    const auto byte = static_cast<unsigned char>(ch);
    if (byte < ' ' || byte == 127 || kEscaped.find(ch) != kEscaped.npos) {
      AppendFormat(target, "%%%02x", byte);
    } else {
      target += ch;
    }
  }
  out.Append(target);
}
