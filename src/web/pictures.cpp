#include "web/pictures.h"

#include <map>
#include <mutex>

namespace {

WebPictures source;

// Entries are never removed, so what was handed out stays.
template <typename Key>
class Cache {
 public:
  template <typename Encode>
  const std::string& Get(const Key& key, Encode encode) {
    const std::lock_guard lock(mutex_);
    const auto [entry, is_new] = pictures_.try_emplace(key);
    if (is_new) entry->second = encode();
    return entry->second;
  }

 private:
  std::mutex mutex_;
  std::map<Key, std::string> pictures_;
};

}  // namespace

void SetWebPictures(const WebPictures& pictures) { source = pictures; }

const std::string& PictureFile(const wchar_t* path) {
  static Cache<std::wstring> cache;
  return cache.Get(path, [path] { return source.from_file ? source.from_file(path) : ""; });
}

const std::string& PictureResource(int id) {
  static Cache<int> cache;
  return cache.Get(id, [id] { return source.from_resource ? source.from_resource(id) : ""; });
}
