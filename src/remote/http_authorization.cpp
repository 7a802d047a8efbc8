#include "remote/http_authorization.h"

#include <charconv>
#include <initializer_list>
#include <random>

#include "remote/md5.h"
#include "tools/base64.h"

namespace {

constexpr const char* kMethodNames[] = {"", "HEAD", "GET", "PUT", "POST"};
constexpr const char* kQOpNames[] = {"", "auth", "auth-int"};
constexpr int kMd5 = 1;

constexpr int kHexSize = 33;  // of an MD5, with its zero

void ToHex(MD5_CTX& context, char* out) {
  static constexpr char kDigits[] = "0123456789abcdef";
  unsigned char digest[16];
  MD5Final(digest, &context);
  for (const unsigned char byte : digest) {
    *out++ = kDigits[byte >> 4];
    *out++ = kDigits[byte & 15];
  }
  *out = 0;
}

// The MD5 of the parts with colons between them.
void Hash(std::initializer_list<std::string_view> parts, char* out) {
  MD5_CTX context;
  MD5Init(&context);
  bool first = true;
  for (const std::string_view part : parts) {
    if (!first) MD5Update(&context, ":", 1);
    first = false;
    MD5Update(&context, part.data(), static_cast<unsigned>(part.size()));
  }
  ToHex(context, out);
}

// Takes the value in double quotes off the front of `rest`. Without a whole one nothing is left.
std::string_view TakeQuoted(std::string_view& rest) {
  const size_t begin = rest.find('"');
  const size_t end = begin == rest.npos ? rest.npos : rest.find('"', begin + 1);
  if (end == rest.npos) {
    rest = {};
    return {};
  }
  const std::string_view value = rest.substr(begin + 1, end - begin - 1);
  rest.remove_prefix(end + 1);
  return value;
}

}  // namespace

void QDHttpAuthorization::Parse(const char* value) {
  const std::string_view text(value);
  constexpr std::string_view kBasicWord = "Basic ";
  constexpr std::string_view kDigestWord = "Digest ";
  if (text.starts_with(kBasicWord)) {
    scheme_ = kBasic;
    ParseBasic(value + kBasicWord.size());
  } else if (text.starts_with(kDigestWord)) {
    scheme_ = kDigest;
    ParseDigest(value + kDigestWord.size());
  } else {
    scheme_ = kOtherScheme;
  }
}

void QDHttpAuthorization::ParseBasic(const char* text) {
  char decoded[512];
  if (!DecodeBase64String(decoded, text, sizeof decoded)) return;
  const std::string_view both(decoded);
  const size_t colon = both.find(':');
  if (colon == both.npos) return;
  user_name_.Assign(both.substr(0, colon));
  nonce_.Assign(both.substr(colon + 1));
}

void QDHttpAuthorization::ParseDigest(const char* text) {
  const struct {
    std::string_view name;
    QDString* value;
  } quoted[] = {{"cnonce=", &cnonce_},     {"nonce=", &nonce_}, {"opaque=", &opaque_},
                {"realm=", &realm_},       {"uri=", &uri_},     {"response=", &response_},
                {"username=", &user_name_}};
  qop_ = kNoQOp;
  algorithm_ = kMd5;
  nc_ = 0;
  for (std::string_view rest(text); !rest.empty();) {
    for (const auto& item : quoted) {
      if (!rest.starts_with(item.name)) continue;
      item.value->Assign(TakeQuoted(rest));
      break;
    }
    if (rest.starts_with("nc=")) {
      const std::string_view digits = rest.substr(3, 8);
      std::from_chars(digits.data(), digits.data() + digits.size(), nc_, 16);
    } else if (rest.starts_with("qop=")) {
      // The item may be the last one, and in quotes, as Java's clients write it. A quoted list, as
      // in a challenge, chooses none.
      const std::string_view value = rest.substr(0, rest.find(',')).substr(4);
      if (value == "auth" || value == "\"auth\"") qop_ = kAuth;
      if (value == "auth-int" || value == "\"auth-int\"") qop_ = kAuthInt;
    }
    const size_t comma = rest.find(',');
    if (comma == rest.npos) return;
    rest.remove_prefix(comma + 1);
    if (rest.starts_with(' ')) rest.remove_prefix(1);
  }
}

bool QDHttpAuthorization::Check(const char* password, const char* entity_digest,
                                int schemes) const {
  if (scheme_ == kBasic) return (schemes & 2) != 0 && nonce_ == password;
  if (scheme_ != kDigest || (schemes & 3) == 0) return false;
  char expected[kHexSize];
  DigestCalcResponse(password, entity_digest, expected);
  return response_ == expected;
}

void QDHttpAuthorization::UpdateDigest(const char* uri, const char* entity_digest, const char* user,
                                       const char* password) {
  uri_ = uri;
  user_name_ = user;
  // No two clients may make the same: a server takes the second PUT for one that was overheard.
  std::random_device random;
  char text[17];
  snprintf(text, sizeof text, "%08x%08x", random(), random());
  cnonce_ = text;
  qop_ = entity_digest != nullptr ? kAuthInt : kAuth;
  ++nc_;
  char response[kHexSize];
  DigestCalcResponse(password, entity_digest, response);
  response_ = response;
}

void QDHttpAuthorization::DigestOutput(QDString& out) const {
  char count[16];
  snprintf(count, sizeof count, "%08x", nc_);
  std::string line = "Authorization: Digest";
  const auto add = [&](std::string_view name, std::string_view value) {
    line.append(name).append(value);
  };
  add(" username=\"", user_name_.View());
  add("\", realm=\"", realm_.View());
  add("\", nonce=\"", nonce_.View());
  add("\", uri=\"", uri_.View());
  add("\", qop=\"", qop_ == kAuthInt ? "auth-int" : "auth");
  add("\", nc=", count);
  add(", cnonce=\"", cnonce_.View());
  add("\", response=\"", response_.View());
  add("\", opaque=\"", opaque_.View());
  line += '"';
  out.Assign(line);
}

void QDHttpAuthorization::DigestCalcResponse(const char* password, const char* entity_digest,
                                             char* out) const {
  char ha1[kHexSize];
  char ha2[kHexSize];
  Hash({user_name_.View(), realm_.View(), password}, ha1);
  if (qop_ == kAuthInt) {
    Hash({kMethodNames[method_], uri_.View(), entity_digest != nullptr ? entity_digest : ""}, ha2);
  } else {
    Hash({kMethodNames[method_], uri_.View()}, ha2);
  }
  if (qop_ == kNoQOp) {
    Hash({ha1, nonce_.View(), ha2}, out);
  } else {
    char count[16];
    snprintf(count, sizeof count, "%08x", nc_);
    Hash({ha1, nonce_.View(), count, cnonce_.View(), kQOpNames[qop_], ha2}, out);
  }
}

void QDHttpAuthorization::H(const void* data, unsigned length, char* out) const {
  MD5_CTX context;
  MD5Init(&context);
  MD5Update(&context, data, length);
  ToHex(context, out);
}
