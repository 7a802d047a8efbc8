#include "platform/system/storage/protected_storage.h"

#include <sys/stat.h>

#include "platform/system/storage/chacha20_poly1305.h"
#include "testing/temporary_root.h"

namespace {

std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (size_t i = 0; i + 1 < hex.size(); i += 2) {
    bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

template <typename Bytes>
Bytes FromHexInto(std::string_view hex) {
  Bytes bytes;
  const std::string text = FromHex(hex);
  std::copy(text.begin(), text.end(), bytes.begin());
  return bytes;
}

// RFC 8439, 2.8.2 and A.5.
TEST(ChaCha20Poly1305, AgreesWithTheStandard) {
  struct {
    const char *key, *nonce, *associated;
    std::string plain;
    const char* sealed;
  } const cases[] = {
      {"808182838485868788898a8b8c8d8e8f909192939495969798999a9b9c9d9e9f",
       "070000004041424344454647", "50515253c0c1c2c3c4c5c6c7",
       "Ladies and Gentlemen of the class of '99: If I could offer you only one tip for the "
       "future, sunscreen would be it.",
       "d31a8d34648e60db7b86afbc53ef7ec2a4aded51296e08fea9e2b5a736ee62d63dbea45e8ca9671282fafb69da"
       "92728b1a71de0a9e060b2905d6a5b67ecd3b3692ddbd7f2d778b8c9803aee328091b58fab324e4fad675945585"
       "808b4831d7bc3ff4def08e4b7a9de576d26586cec64b61161ae10b594f09e26a7e902ecbd0600691"},
      {"1c9240a5eb55d38af333888604f6b5f0473917c1402b80099dca5cbc207075c0",
       "000000000102030405060708", "f33388860000000000004e91",
       "Internet-Drafts are draft documents valid for a maximum of six months and may be updated, "
       "replaced, or obsoleted by other documents at any time. It is inappropriate to use "
       "Internet-Drafts as reference material or to cite them other than as /\xE2\x80\x9Cwork in "
       "progress./\xE2\x80\x9D",
       "64a0861575861af460f062c79be643bd5e805cfd345cf389f108670ac76c8cb24c6cfc18755d43eea09ee94e38"
       "2d26b0bdb7b73c321b0100d4f03b7f355894cf332f830e710b97ce98c8a84abd0b948114ad176e008d33bd60f9"
       "82b1ff37c8559797a06ef4f0ef61c186324e2b3506383606907b6a7c02b0f9f6157b53c867e4b9166c767b804d"
       "46a59b5216cde7a4e99040c5a40433225ee282a1b0a06c523eaf4534d7f83fa1155b0047718cbc546a0d072b04"
       "b3564eea1b422273f548271a0bb2316053fa76991955ebd63159434ecebb4e466dae5a1073a6727627097a1049"
       "e617d91d361094fa68f0ff77987130305beaba2eda04df997b714d6c6f2c29a6ad5cb4022b02709beead9d6789"
       "0cbb22392336fea1851f38"},
  };
  for (const auto& c : cases) {
    const auto key = FromHexInto<chacha20_poly1305::Key>(c.key);
    const auto nonce = FromHexInto<chacha20_poly1305::Nonce>(c.nonce);
    const std::string sealed = chacha20_poly1305::Seal(key, nonce, FromHex(c.associated), c.plain);
    EXPECT_EQ(sealed, FromHex(c.sealed));
    std::string plain;
    EXPECT_TRUE(chacha20_poly1305::Open(key, nonce, FromHex(c.associated), sealed, plain));
    EXPECT_EQ(plain, c.plain);
  }
}

TEST(ProtectedStorage, GivesSecretsBackToTheirUserOnly) {
  const TemporaryRoot root;
  std::string sealed, plain;
  ASSERT_TRUE(ProtectData("s\xC3\xA9same", sealed));
  EXPECT_EQ(sealed.find("same"), std::string::npos);
  EXPECT_TRUE(UnprotectData(sealed, plain));
  EXPECT_EQ(plain, "s\xC3\xA9same");

  struct stat key;
  ASSERT_EQ(stat((root.Path() + "/protection.key").c_str(), &key), 0);
  EXPECT_EQ(key.st_mode & 0777, 0600u);

  plain = "unchanged";
  for (size_t i = 0; i < sealed.size(); ++i) {
    std::string changed = sealed;
    changed[i] ^= 1;
    EXPECT_FALSE(UnprotectData(changed, plain)) << i;
  }
  EXPECT_FALSE(UnprotectData("", plain));
  // Another user has another root folder and with it another key.
  const TemporaryRoot other;
  std::string ignored;
  EXPECT_FALSE(UnprotectData(sealed, plain));
  EXPECT_TRUE(ProtectData("x", ignored));
  EXPECT_FALSE(UnprotectData(sealed, plain));
  EXPECT_EQ(plain, "unchanged");
}

}  // namespace
