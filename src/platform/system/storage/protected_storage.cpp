#include "platform/system/storage/protected_storage.h"

#include <sodium.h>
#include <sys/random.h>

#include "platform/system/storage/file_lock.h"

namespace {

// ChaCha20 and Poly1305 after RFC 8439. A nonce must never be used twice with one key.
using Key = std::array<unsigned char, crypto_aead_chacha20poly1305_ietf_KEYBYTES>;
using Nonce = std::array<unsigned char, crypto_aead_chacha20poly1305_ietf_NPUBBYTES>;
constexpr size_t kTagSize = crypto_aead_chacha20poly1305_ietf_ABYTES;

unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }
const unsigned char* Bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

template <typename Bytes>
bool FillRandom(Bytes& bytes) {
  return getrandom(bytes.data(), bytes.size(), 0) == static_cast<ssize_t>(bytes.size());
}

bool ReadKey(const std::string& path, Key& key) {
  if (sodium_init() < 0) return false;  // the library wants it before its first use
  const ScopedFile file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  return file.IsOpen() && _read(file, key.data(), key.size()) == static_cast<int64_t>(key.size());
}

bool ReadOrMakeKey(Key& key) {
  const std::string path = RootFolder() + "/protection.key";
  FileLock lock("protection.lock");  // two processes would make two keys
  if (!lock.Lock()) return false;
  if (ReadKey(path, key)) return true;
  // A whole key is never replaced. One that a crash left cut short has protected nothing yet.
  const std::wstring stored = StoredPath(path);
  FileInfo present;
  if (GetFileInfo(stored.c_str(), present) && present.size >= static_cast<int64_t>(key.size())) {
    return false;
  }
  // It gets its name once it is whole: nobody sees that zeros in its place are no key.
  const std::string next = path + '~';
  const ScopedFile file(open(next.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
  return file.IsOpen() && FillRandom(key) &&
         WriteWhole(file, {reinterpret_cast<const char*>(key.data()), key.size()}) &&
         _commit(file) == 0 && std::rename(next.c_str(), path.c_str()) == 0 &&
         CommitFolder(StoredPath(RootFolder()).c_str());
}

}  // namespace

// What is protected begins with its nonce; the encrypted text and its tag follow.
bool ProtectData(std::string_view plain, std::string& sealed) {
  Key key;
  Nonce nonce;
  if (!ReadOrMakeKey(key) || !FillRandom(nonce)) return false;
  std::string result(nonce.begin(), nonce.end());
  result.resize(nonce.size() + plain.size() + kTagSize);
  crypto_aead_chacha20poly1305_ietf_encrypt(Bytes(result) + nonce.size(), nullptr, Bytes(plain),
                                            plain.size(), nullptr, 0, nullptr, nonce.data(),
                                            key.data());
  sealed = std::move(result);
  return true;
}

bool UnprotectData(std::string_view sealed, std::string& plain) {
  Key key;
  if (sealed.size() < sizeof(Nonce) + kTagSize) return false;
  if (!ReadKey(RootFolder() + "/protection.key", key)) return false;
  const std::string_view text = sealed.substr(sizeof(Nonce));
  std::string opened(text.size() - kTagSize, '\0');
  if (crypto_aead_chacha20poly1305_ietf_decrypt(Bytes(opened), nullptr, nullptr, Bytes(text),
                                                text.size(), nullptr, 0, Bytes(sealed),
                                                key.data()) != 0) {
    return false;
  }
  plain = std::move(opened);
  return true;
}
