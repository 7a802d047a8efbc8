#pragma once

#include <cstdint>
#include <string>

#include "remote/http_authorization.h"
#include "tools/dates/date_time.h"
#include "tools/string.h"

// A request that the server has received.
class QDHttpRequest {
 public:
  enum MethodCode { kUnknownMethod = 0, kHead = 1, kGet = 2, kPut = 3, kPost = 4 };
  static constexpr size_t kLongestTarget = 4094;
  // Of a body; a longer one is left in the socket.
  static constexpr uint32_t kLongestBody = 4 << 20;

  // Reads a head up to and including its empty line; a length of -1 means up to the zero. False,
  // and nothing changed, when the empty line is missing; false too for two lengths that differ. Of
  // GET, PUT and POST it reads all that is below; of other methods, which are kUnknownMethod, only
  // the length of the body.
  bool Parse(const char* text, int length);

  // Tells this request from every other of the process, also from one with the same bytes.
  uint64_t Number() const { return number_; }
  int Method() const { return method_; }
  // The target with its query, decoded, and cut after kLongestTarget characters.
  const QDString& URI() const { return uri_; }
  void SetURI(const QDString& uri) { uri_ = uri; }
  // 11 is HTTP/1.1; 0 when there is none or the target was cut.
  int Version() const { return version_; }
  const QDString& UserAgent() const { return user_agent_; }
  const QDString& Referer() const { return referer_; }
  const QDHttpAuthorization& Authorization() const { return authorization_; }
  bool HasIfModifiedSince() const { return flags_ & kHasIfModifiedSince; }
  // In UTC; invalid when the header named a date that no file can have.
  const QDDateTime& IfModifiedSince() const { return if_modified_since_; }
  bool AcceptDeflate() const { return flags_ & kAcceptDeflate; }
  bool AcceptGZip() const { return flags_ & kAcceptGZip; }
  // Always empty.
  const QDString& AcceptLanguage() const { return language_; }
  uint32_t ContentLength() const { return content_length_; }
  // The server fills it in: ContentLength() bytes, unless they are more than kLongestBody.
  std::string& Body() { return body_; }
  const std::string& Body() const { return body_; }
  // Frees what can be megabytes.
  void DropBody() { std::string().swap(body_); }
  // The client waits for the connection to close; or nobody knows where its body ends and a next
  // request begins: it comes in chunks, which are not read here, or its length is in doubt.
  bool IsLast() const { return flags_ & kIsLast; }

 private:
  static constexpr uint32_t kHasIfModifiedSince = 1;
  static constexpr uint32_t kAcceptDeflate = 2;
  static constexpr uint32_t kAcceptGZip = 4;
  static constexpr uint32_t kIsLast = 8;
  static constexpr uint32_t kHasLength = 16;
  static constexpr uint32_t kHasTwoLengths = 32;

  void ParseHeader(std::string_view line);
  void ParseLength(std::string_view value);

  QDString uri_;
  QDString referer_;
  QDString language_;
  QDString user_agent_;
  QDHttpAuthorization authorization_;
  std::string body_;
  uint64_t number_ = 0;
  uint32_t flags_ = 0;
  uint32_t content_length_ = 0;
  QDDateTime if_modified_since_;
  int method_ = kUnknownMethod;
  int version_ = 0;
};

// The text that a target's escapes stand for: "%%" is a percent sign, "%41" an A. What is no escape
// stands for itself, and so does "%00": a decoded target has no zero inside.
QDString DecodeTarget(std::string_view target);
