#include "remote/http_authorization.h"

#include <gtest/gtest.h>

#include "remote/http_request.h"
#include "remote/md5.h"

namespace {

std::string Md5(std::string_view text) {
  char hex[33];
  QDHttpAuthorization().H(text.data(), static_cast<unsigned>(text.size()), hex);
  return hex;
}

// The example of RFC 2617.
constexpr char kExample[] =
    "Digest username=\"Mufasa\", realm=\"testrealm@host.com\", "
    "nonce=\"dcd98b7102dd2f0e8b11d0f600bfb0c093\", uri=\"/dir/index.html\", qop=auth, "
    "nc=00000001, cnonce=\"0a4f113b\", response=\"6629fae49393a05397450978507c4ef1\", "
    "opaque=\"5ccc069c403ebaf9f0171e9517f40e41\"";

}  // namespace

TEST(Md5, GivesThePublishedDigests) {
  EXPECT_EQ(Md5(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Md5("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");
  EXPECT_EQ(Md5("12345678901234567890123456789012345678901234567890123456789012345678901234567890"),
            "57edf4a22be3c955ac49da2e2107b67a");
}

TEST(Md5, DoesNotDependOnThePieces) {
  const std::string text(200, 'x');
  for (unsigned piece = 1; piece < 130; ++piece) {
    MD5_CTX context;
    MD5Init(&context);
    for (size_t at = 0; at < text.size(); at += piece) {
      MD5Update(&context, &text[at], std::min<unsigned>(piece, text.size() - at));
    }
    unsigned char digest[16];
    MD5Final(digest, &context);
    char hex[33];
    for (int i = 0; i < 16; ++i) snprintf(hex + 2 * i, 3, "%02x", digest[i]);
    ASSERT_EQ(hex, Md5(text)) << piece;
  }
}

TEST(QDHttpAuthorization, ChecksADigest) {
  QDHttpAuthorization login;
  login.SetMethod(QDHttpRequest::kGet);
  login.Parse(kExample);
  EXPECT_EQ(login.Scheme(), QDHttpAuthorization::kDigest);
  EXPECT_EQ(login.QOp(), QDHttpAuthorization::kAuth);
  EXPECT_EQ(login.NC(), 1u);
  EXPECT_STREQ(login.Opaque(), "5ccc069c403ebaf9f0171e9517f40e41");
  EXPECT_TRUE(login.Check("Circle Of Life", "", 1));
  EXPECT_FALSE(login.Check("Circle of Life", "", 1));
  EXPECT_FALSE(login.Check("Circle Of Life", "", 0));
  login.SetMethod(QDHttpRequest::kPut);
  EXPECT_FALSE(login.Check("Circle Of Life", "", 1));
}

// As the HTTP client of Java's library writes it.
TEST(QDHttpAuthorization, TakesItsItemsInAnyOrder) {
  QDHttpAuthorization login;
  login.SetMethod(QDHttpRequest::kGet);
  login.Parse(
      "Digest username=\"Mufasa\", realm=\"testrealm@host.com\", "
      "nonce=\"dcd98b7102dd2f0e8b11d0f600bfb0c093\", nc=00000001, uri=\"/dir/index.html\", "
      "response=\"6629fae49393a05397450978507c4ef1\", algorithm=MD5, "
      "opaque=\"5ccc069c403ebaf9f0171e9517f40e41\", cnonce=\"0a4f113b\", qop=auth");
  EXPECT_TRUE(login.Check("Circle Of Life", "", 1));
}

TEST(QDHttpAuthorization, ReadsBasicOnlyWhenAsked) {
  const struct {
    const char* header;
    const char* user;
    const char* password;
  } cases[] = {
      {"Basic dXNlcjpwYTpzcw==", "user", "pa:ss"},
      {"Basic dXNlcg==", "", ""},  // no colon
      {"Basic ****", "", ""},
  };
  for (const auto& c : cases) {
    QDHttpAuthorization login;
    login.Parse(c.header);
    EXPECT_EQ(login.Scheme(), QDHttpAuthorization::kBasic);
    EXPECT_STREQ(login.UserName(), c.user) << c.header;
    EXPECT_TRUE(login.Check(c.password, "", 2));
    EXPECT_FALSE(login.Check(c.password, "", 1));
  }
}

TEST(QDHttpAuthorization, ReadsDamagedHeaders) {
  const struct {
    const char* header;
    int scheme;
    int qop;
    const char* user;
  } cases[] = {
      {"digest username=\"a\"", QDHttpAuthorization::kOtherScheme, 0, ""},
      {"Digest username=\"a", QDHttpAuthorization::kDigest, 0, ""},
      {"Digest username=a, qop=auth, nc=1", QDHttpAuthorization::kDigest, 0, ""},
      {"Digest algorithm=MD5, username=\"a, b\", qop=\"auth-int\", nc=1",
       QDHttpAuthorization::kDigest, QDHttpAuthorization::kAuthInt, "a, b"},
      {"Digest username=\"a\", qop=\"auth,auth-int\"", QDHttpAuthorization::kDigest, 0, "a"},
      {"Digest ,,, ,", QDHttpAuthorization::kDigest, 0, ""},
      {"", QDHttpAuthorization::kOtherScheme, 0, ""},
  };
  for (const auto& c : cases) {
    QDHttpAuthorization login;
    login.Parse(c.header);
    EXPECT_EQ(login.Scheme(), c.scheme) << c.header;
    EXPECT_EQ(login.QOp(), c.qop) << c.header;
    EXPECT_STREQ(login.UserName(), c.user) << c.header;
  }
}

TEST(QDHttpAuthorization, AnswersAChallengeThatTheOtherSideAccepts) {
  for (const char* entity :
       {static_cast<const char*>(nullptr), "d41d8cd98f00b204e9800998ecf8427e"}) {
    QDHttpAuthorization client;
    client.SetMethod(QDHttpRequest::kPut);
    client.Parse("Digest realm=\"Meridane\", qop=\"auth,auth-int\", nonce=\"n\", opaque=\"o\"");
    for (uint32_t count = 1; count <= 2; ++count) {
      client.UpdateDigest("/x", entity, "ana", "pw");
      QDString line;
      client.DigestOutput(line);
      ASSERT_TRUE(line.StartsWith("Authorization: "));
      QDHttpAuthorization server;
      server.SetMethod(QDHttpRequest::kPut);
      server.Parse(line.Text() + 15);
      EXPECT_EQ(server.NC(), count);
      EXPECT_EQ(server.QOp(), entity ? QDHttpAuthorization::kAuthInt : QDHttpAuthorization::kAuth);
      EXPECT_TRUE(server.Check("pw", entity ? entity : "", 1));
      EXPECT_EQ(server.Check("pw", "another body's", 1), entity == nullptr);
    }
  }
}
