#include "platform/system/storage/protected_storage.h"

#include <sys/stat.h>

#include <fstream>

#include "testing/temporary_root.h"

namespace {

std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (size_t i = 0; i + 1 < hex.size(); i += 2) {
    bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

TEST(ProtectedStorage, GivesBackWhatWasStoredLongAgo) {
  const TemporaryRoot root;
  std::ofstream(root.Path() + "/protection.key")
      << FromHex("808182838485868788898a8b8c8d8e8f909192939495969798999a9b9c9d9e9f");
  std::string plain;
  EXPECT_TRUE(UnprotectData(
      FromHex("0102030405060708090a0b0ce8ed76c251e599cf6796e1bc695a6c9ddeb060b77f4b03"), plain));
  EXPECT_EQ(plain, "s\xC3\xA9same");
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

TEST(ProtectedStorage, ReplacesAKeyThatWasCutShort) {
  const TemporaryRoot root;
  const std::string key = root.Path() + "/protection.key";
  std::ofstream(key) << "cut short";
  std::string sealed, plain;
  EXPECT_TRUE(ProtectData("x", sealed) && UnprotectData(sealed, plain));
  EXPECT_EQ(std::filesystem::file_size(key), 32u);
}

}  // namespace
