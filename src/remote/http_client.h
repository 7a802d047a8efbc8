#pragma once

#include <memory>
#include <string>

#include "platform/system/locks.h"
#include "remote/deflate_stream.h"
#include "remote/http_authorization.h"
#include "remote/http_head.h"
#include "remote/tcp_socket.h"
#include "tools/string.h"

// Asks one server at a time and keeps the connection, and the answer to a Digest challenge, for the
// next request. One thread uses it from a request to the end of the reply's body, which is read
// before the next request.
class QDHttpClient {
 public:
  // Results of a request beside the reply's HTTP status. After them there is nothing to read.
  enum Failure {
    kNoConnection = -1,  // or the request could not be sent
    kNoReply = -2,       // or none that can be used; the connection is closed
    kBusy = -3,          // another thread's request holds the client
  };

  QDHttpClient() = default;
  QDHttpClient(const QDHttpClient&) = delete;
  QDHttpClient& operator=(const QDHttpClient&) = delete;

  // The target is as people write it: it is escaped here. User and password may be null; they are
  // used when the server asks for Digest.
  int Get(const QDString& host, int port, const QDString& uri, const char* user,
          const char* password);
  int Put(const QDString& host, int port, const QDString& uri, const void* body, int length,
          const char* user, const char* password);

  // The next byte of the body, or -1 at its end and when the connection fails.
  int Read() {
    return next_ < ready_.size() || Fill() ? static_cast<unsigned char>(ready_[next_++]) : -1;
  }
  // Up to `count` bytes; the number read, fewer only at the end.
  int Read(unsigned char* buffer, int count);
  // Gives the last byte back; possible once after each byte, unless that began a new piece.
  void Unread();

  // Closes the connection.
  void Cancel();
  // Closes it from any other thread: a request or a read that waits fails.
  void Interrupt() { socket_.Close(); }
  // From now on a reply ends so long after its request, however much of it still comes.
  void LimitReplies(uint32_t milliseconds) { reply_limit_ms_ = milliseconds; }
  bool Connected() const { return socket_.Connected(); }
  // The server of the last reply; empty and 0 after Cancel and after a failure.
  const QDString& ConnectedHost() const { return host_; }
  int ConnectedPort() const { return port_; }
  // -1 when the body is chunked or compressed.
  int ContentLength() const { return chunked_ || inflater_ ? -1 : content_length_; }

 private:
  struct Request;
  static constexpr int kToTheEnd = -1;

  int Ask(const Request& request);
  int DoRequest(const Request& request, const QDString& authorization);
  int Exchange(const Request& request, const std::string& head);
  bool Connect(const QDString& host, int port);
  int ParseResponse();
  bool TakeChallenge();
  void DropBody();

  bool Fill();
  bool FillInflated();
  size_t ReceiveBody(char* buffer, int size);
  bool BeginChunk();
  bool ReceiveAhead();
  int TakeAhead(char* buffer, int size);
  std::string TakeLine();

  QDString host_;
  int port_ = 0;
  QDHttpAuthorization authorization_;
  QDTcpSocket socket_;
  HttpHead head_{16384};
  CMutex lock_;
  uint32_t reply_limit_ms_ = 0;

  int content_length_ = 0;
  bool chunked_ = false;
  bool more_chunks_ = false;
  bool first_chunk_ = false;
  // Bytes to come of the body, or of its present chunk.
  int remaining_ = 0;
  // Chunks are small, so many are received at once: these bytes, from ahead_next_ on, come first.
  std::string ahead_;
  size_t ahead_next_ = 0;

  std::unique_ptr<QDInflateStream> inflater_;  // while the body is compressed
  bool inflated_ = false;                      // the stream has ended
  std::string packed_;                         // the inflater's input

  std::string ready_;  // what is handed out, from next_ on
  size_t next_ = 0;
};

// Appends the target as a request line carries it.
void URI2Web(QDString& out, const QDString& uri);
