#include "remote/http_response.h"

#include <cstdarg>

#include "platform/system/text/text.h"
#include "platform/system/threads.h"
#include "remote/http_date.h"
#include "remote/http_server.h"

namespace {

constexpr size_t kUsualAnswer = 4096;
constexpr size_t kChunkSize = 4096;
// An answer goes out in pieces of about this size, or after this time, so that the peer of a slow
// producer hears from it.
constexpr size_t kPieceSize = 64 << 10;
constexpr uint32_t kLongestHoldMs = 1000;

constexpr std::string_view kLineEnd = "\r\n";

// One line of a head. The value can come from a request: it must not begin a line of its own.
void AddLine(std::string& head, std::string_view name, std::string_view value) {
  head += name;
  for (const char ch : value) {
    if (static_cast<unsigned char>(ch) >= ' ') head += ch;
  }
  head += kLineEnd;
}

}  // namespace

QDHttpResponse::~QDHttpResponse() {
  // A chunk that End() has not closed has no size yet.
  if (flags_ & kChunked) out_.resize(chunk_begin_);
  Flush();
}

bool QDHttpResponse::Setup(int status, int flags, ...) {
  has_begun_ = true;
  flags_ = knows_chunks_ ? flags : flags & ~kChunked;
  last_sent_ = GetTickCount();
  QDString reason;
  QDHttpServer::ReasonPhrase(status, reason);

  out_.reserve(kUsualAnswer);
  AppendFormat(out_, "HTTP/1.1 %03d %s\r\n", status, reason.View());
  AddLine(out_, "Server: ", QDHttpServer::NameVersion().View());
  out_ += knows_chunks_ ? "Connection: keep-alive\r\n" : "Connection: close\r\n";
  AddLine(out_, "Date:", HttpDate(QDDateTime::UTC()));

  va_list extra;
  va_start(extra, flags);
  if (flags & kLength) {
    AddLine(out_, "Content-Length: ", std::to_string(va_arg(extra, int)));
  } else if (flags & kDeflated) {
    out_ += "Content-Encoding: deflate\r\n";
    deflate_ = std::make_unique<QDDeflateStream>();
  } else if (flags & kChunked) {
    if (knows_chunks_) out_ += "Transfer-Encoding: chunked\r\n";
  } else if (flags & kMultipart) {
    out_ += "Content-type: multipart/mixed; boundary=simple boundary\r\n";
  } else {
    out_ += "Content-Length: 0\r\n";
  }
  if (flags & kNoCache) out_ += "Cache-control: no-cache\r\nPragma: no-cache\r\n";
  if (flags & kLocation) AddLine(out_, "Location:", va_arg(extra, const char*));
  if (flags & kLastModified) {
    AddLine(out_, "Last-Modified:", HttpDate(*va_arg(extra, const QDDateTime*)));
  }
  if (flags & kExpires) AddLine(out_, "Expires:", HttpDate(*va_arg(extra, const QDDateTime*)));
  if (flags & kChallenge) AddLine(out_, "WWW-Authenticate:", va_arg(extra, const char*));
  if (flags & kType) AddLine(out_, "Content-Type: ", va_arg(extra, const char*));
  va_end(extra);
  out_ += kLineEnd;
  chunk_begin_ = out_.size();
  return true;
}

bool QDHttpResponse::Send(const QDString& text) { return Send(text, text.GetLength()); }

bool QDHttpResponse::Send(const char* text, int length) {
  if (length < 0) length = QDChar::Length(text);
  return Send(reinterpret_cast<const unsigned char*>(text), length);
}

bool QDHttpResponse::Send(const unsigned char* data, int length) {
  if (broken_) return false;
  if (flags_ & kDeflated) {
    deflate_->next_in = const_cast<Bytef*>(data);
    deflate_->avail_in = length;
    return Deflate(false);
  }
  std::string_view rest(reinterpret_cast<const char*>(data), length);
  if (!(flags_ & kChunked)) return Write(rest);
  while (!rest.empty()) {
    const std::string_view taken = rest.substr(0, kChunkSize - ChunkSize());
    out_ += taken;
    rest.remove_prefix(taken.size());
    if (ChunkSize() == kChunkSize && !SendChunck()) return false;
  }
  return true;
}

bool QDHttpResponse::End() {
  if (flags_ & kChunked) {
    if (ChunkSize() > 0 && !SendChunck()) return false;
    Write("0\r\n\r\n");
  } else if (flags_ & kDeflated) {
    return Deflate(true) && Flush() && (flags_ & kKeepAfterDeflated);
  }
  return Flush();
}

bool QDHttpResponse::Forget() {
  if (has_sent_) return false;
  has_begun_ = false;
  flags_ = 0;
  out_.clear();
  chunk_begin_ = 0;
  deflate_.reset();
  return true;
}

uint32_t QDHttpResponse::PeerAddress() const {
  SocketAddress peer;
  return socket_ && GetPeerAddress(*socket_, peer) ? peer.address : 0;
}

bool QDHttpResponse::SendBeginBoundary() {
  return Write("\r\n--simple boundary\r\nContent-type: text/xml\r\n\r\n");
}
bool QDHttpResponse::SendEndBoundary() { return Write("\r\n--simple boundary--"); }

bool QDHttpResponse::SendChunck() {
  char size[16];
  snprintf(size, sizeof size, "%zX\r\n", ChunkSize());
  out_.insert(chunk_begin_, size);
  const bool written = Write(kLineEnd);
  chunk_begin_ = out_.size();
  return written;
}

// Compresses what the stream was given, and all that it still holds when it is to finish.
bool QDHttpResponse::Deflate(bool finish) {
  unsigned char room[8192];
  int result;
  do {
    deflate_->next_out = room;
    deflate_->avail_out = sizeof room;
    result = finish ? deflate_->Flush() : deflate_->Deflate();
    const size_t done = sizeof room - deflate_->avail_out;
    if (result != 0 && !(finish && result == 1)) return false;
    if (done > 0 && !Write({reinterpret_cast<char*>(room), done})) return false;
  } while (finish ? result == 0 : deflate_->avail_out == 0);
  return true;
}

bool QDHttpResponse::Write(std::string_view bytes) {
  // Not copied: a slow reader would keep the copy for long.
  if (bytes.size() >= kPieceSize) return Flush() && SendNow(bytes);
  out_ += bytes;
  const bool is_due = out_.size() >= kPieceSize || GetTickCount() - last_sent_ >= kLongestHoldMs;
  return is_due ? Flush() : !broken_;
}

bool QDHttpResponse::Flush() {
  if (!out_.empty()) SendNow(out_);
  out_.clear();
  chunk_begin_ = 0;
  return !broken_;
}

bool QDHttpResponse::SendNow(std::string_view bytes) {
  const int length = static_cast<int>(bytes.size());
  has_sent_ = true;
  broken_ = broken_ || !socket_ || socket_->Send(bytes.data(), length) != length;
  last_sent_ = GetTickCount();
  return !broken_;
}

bool QDHttpResponseText::Setup(int, int, ...) { return true; }
bool QDHttpResponseText::Send(const QDString& more) { return Send(more, more.GetLength()); }
bool QDHttpResponseText::Send(const char* more, int length) {
  text.Append(more, length < 0 ? QDChar::Length(more) : length);
  return true;
}
bool QDHttpResponseText::Send(const unsigned char* data, int length) {
  return Send(reinterpret_cast<const char*>(data), length);
}
bool QDHttpResponseText::End() { return true; }
