#include "web/pictures.h"

#include <map>
#include <mutex>

namespace {

std::string (*encode_file)(const wchar_t* path) = nullptr;

}  // namespace

void SetWebPictures(std::string (*from_file)(const wchar_t* path)) { encode_file = from_file; }

const std::string& PictureFile(const wchar_t* path) {
  static std::mutex mutex;
  // Entries are never removed, so what was handed out stays.
  static std::map<std::wstring, std::string> pictures;
  const std::lock_guard lock(mutex);
  const auto [entry, is_new] = pictures.try_emplace(path);
  if (is_new && encode_file) entry->second = encode_file(path);
  return entry->second;
}
