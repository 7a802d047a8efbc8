#pragma once

#include <cstdint>

#include "tools/string.h"

// One side of an HTTP login: the Authorization header of a request, or a client's answers to a
// server's challenge. Digest is that of RFC 2617 with MD5.
class QDHttpAuthorization {
 public:
  enum SchemeCode { kNoScheme = 0, kOtherScheme = 1, kBasic = 2, kDigest = 3 };
  enum QOpCode { kNoQOp = 0, kAuth = 1, kAuthInt = 2 };

  // A code of QDHttpRequest::MethodCode; its name goes into the Digest response.
  void SetMethod(int method) { method_ = method; }

  int Scheme() const { return scheme_; }
  int QOp() const { return qop_; }
  int Algorithm() const { return algorithm_; }
  uint32_t NC() const { return nc_; }
  const QDString& URI() const { return uri_; }
  const QDString& UserName() const { return user_name_; }
  const QDString& Realm() const { return realm_; }
  // Of Basic the password.
  const QDString& Nonce() const { return nonce_; }
  const QDString& CNonce() const { return cnonce_; }
  const QDString& Response() const { return response_; }
  const QDString& Opaque() const { return opaque_; }

  // Reads a header's value, of "Authorization:" or "WWW-Authenticate:". What it does not mention
  // stays as it was; what it does not know is skipped.
  void Parse(const char* value);

  // Whether the client knew the password. `schemes` has bit 1 for Digest, bit 2 for Digest and
  // Basic. The entity digest is H of the body under "auth-int", else empty.
  bool Check(const char* password, const char* entity_digest, int schemes) const;

  // Answers the challenge once more, for another request. The entity digest is H of the body that
  // is to be protected, else null.
  void UpdateDigest(const char* uri, const char* entity_digest, const char* user,
                    const char* password);
  // The header line that UpdateDigest has prepared, without its line end.
  void DigestOutput(QDString& out) const;

  // Both write 32 lower-case hexadecimal digits and a zero.
  void DigestCalcResponse(const char* password, const char* entity_digest, char* out) const;
  void H(const void* data, unsigned length, char* out) const;

 private:
  void ParseBasic(const char* text);
  void ParseDigest(const char* text);

  QDString uri_;
  QDString user_name_;
  QDString realm_;
  QDString nonce_;
  QDString cnonce_;
  QDString response_;
  QDString opaque_;
  uint32_t nc_ = 0;
  int scheme_ = kNoScheme;
  int qop_ = kNoQOp;
  int algorithm_ = 0;  // 1 is MD5
  int method_ = 0;
};
