#include "platform/system/storage/protected_storage.h"

#include <sys/random.h>

#include <algorithm>

#include "platform/system/storage/chacha20_poly1305.h"
#include "platform/system/storage/file_lock.h"

namespace {

using chacha20_poly1305::Key;
using chacha20_poly1305::Nonce;

template <typename Bytes>
bool FillRandom(Bytes& bytes) {
  return getrandom(bytes.data(), bytes.size(), 0) == static_cast<ssize_t>(bytes.size());
}

bool ReadKey(const std::string& path, Key& key) {
  const ScopedFile file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  return file.IsOpen() && _read(file, key.data(), key.size()) == static_cast<int64_t>(key.size());
}

bool ReadOrMakeKey(Key& key) {
  const std::string path = RootFolder() + "/protection.key";
  FileLock lock("protection.lock");  // two processes would make two keys
  if (!lock.Lock()) return false;
  if (ReadKey(path, key)) return true;
  // A whole key is never replaced. One that a crash left cut short has protected nothing yet.
  const ScopedFile file(open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600));
  return file.IsOpen() && _filelength(file) < static_cast<int64_t>(key.size()) && FillRandom(key) &&
         _write(file, key.data(), key.size()) == static_cast<int64_t>(key.size()) &&
         _commit(file) == 0;
}

}  // namespace

bool ProtectData(std::string_view plain, std::string& sealed) {
  Key key;
  Nonce nonce;
  if (!ReadOrMakeKey(key) || !FillRandom(nonce)) return false;
  sealed = std::string(nonce.begin(), nonce.end()) + chacha20_poly1305::Seal(key, nonce, {}, plain);
  return true;
}

bool UnprotectData(std::string_view sealed, std::string& plain) {
  Key key;
  Nonce nonce;
  if (sealed.size() < nonce.size() || !ReadKey(RootFolder() + "/protection.key", key)) return false;
  std::copy_n(sealed.begin(), nonce.size(), nonce.begin());
  return chacha20_poly1305::Open(key, nonce, {}, sealed.substr(nonce.size()), plain);
}
