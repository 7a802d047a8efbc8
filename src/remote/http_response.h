#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "remote/deflate_stream.h"
#include "remote/tcp_socket.h"
#include "tools/string.h"

// Writes one answer to a connection: Setup once, Send any number of times, End once. The answer is
// gathered and goes out in few large pieces, at the latest when the response is destroyed. Once
// the connection has refused a piece, all that follows is false.
class QDHttpResponse {
 public:
  enum Flags {
    kNoCache = 1,
    // The form of the body, at most one; without one there is none.
    kChunked = 2,
    kDeflated = 4,
    kLength = 8,  // int length
    kMultipart = 512,

    kLocation = 16,      // const char*
    kLastModified = 32,  // const QDDateTime*, in UTC
    kExpires = 64,       // const QDDateTime*, in UTC
    kChallenge = 128,    // const char*
    kKeepAfterDeflated = 256,
    kType = 1024,  // const char*, of the body
  };

  QDHttpResponse() = default;
  // The socket outlives the response. Who knows no chunks gets their content alone, and the
  // connection has to end after it.
  explicit QDHttpResponse(QDTcpSocket* socket, bool knows_chunks = true)
      : socket_(socket), knows_chunks_(knows_chunks) {}
  QDHttpResponse(const QDHttpResponse&) = delete;
  QDHttpResponse& operator=(const QDHttpResponse&) = delete;
  virtual ~QDHttpResponse();

  // Writes the head. What the flags name follows in the order of their values, each with the type
  // given there.
  virtual bool Setup(int status, int flags, ...);
  virtual bool Send(const QDString& text);
  bool Send(std::string_view text) { return Send(text.data(), static_cast<int>(text.size())); }
  // A length of -1 means up to the zero.
  virtual bool Send(const char* text, int length);
  virtual bool Send(const unsigned char* data, int length);
  // True when the connection can carry another request. The end of a deflated body shows only by
  // closing the connection, unless the head had kKeepAfterDeflated.
  virtual bool End();
  // Whether there is a head already.
  bool HasBegun() const { return has_begun_; }
  // Begins anew, for another Setup. False when something has been sent already.
  bool Forget();

  // The peer's, in network byte order; 0 without one.
  uint32_t PeerAddress() const;
  // Lets the peer wait, while the server answers others. False when the connection was closed
  // meanwhile, or there is none.
  bool Rest(uint32_t milliseconds) { return socket_ && socket_->Rest(milliseconds); }
  // Any thread may close the connection, which ends a Rest.
  void Close() {
    if (socket_) socket_->Close();
  }

  // Around the parts of a multipart body.
  bool SendBeginBoundary();
  bool SendEndBoundary();

 private:
  bool SendChunck();
  size_t ChunkSize() const { return out_.size() - chunk_begin_; }
  bool Deflate(bool finish);
  bool Write(std::string_view bytes);
  bool Flush();
  bool SendNow(std::string_view bytes);

  QDTcpSocket* socket_ = nullptr;
  bool knows_chunks_ = true;
  int flags_ = 0;
  bool has_begun_ = false;
  bool has_sent_ = false;
  bool broken_ = false;
  uint32_t last_sent_ = 0;  // ticks
  std::string out_;         // not yet sent
  size_t chunk_begin_ = 0;  // in out_: the chunk that is being filled, which ends it
  std::unique_ptr<QDDeflateStream> deflate_;
};

// Collects the body as text for a caller within the program.
class QDHttpResponseText : public QDHttpResponse {
 public:
  bool Setup(int status, int flags, ...) override;
  using QDHttpResponse::Send;
  bool Send(const QDString& text) override;
  bool Send(const char* text, int length) override;
  bool Send(const unsigned char* data, int length) override;
  bool End() override;

  QDString text{kGrowBy65535};
};
