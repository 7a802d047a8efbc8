#include "tools/log_file.h"

#include "platform/system/files.h"

namespace {

constexpr size_t kLongestText = 4095;

std::wstring& LogPath() {
  static std::wstring path = L"C:\\log.txt";
  return path;
}

}  // namespace

void SetLogFile(const wchar_t* path) { LogPath() = path; }

void AppendToLog(std::string_view text) {
  text = text.substr(0, kLongestText);
  const ScopedFile file(_wopen(LogPath().c_str(), O_WRONLY | O_CREAT | O_APPEND));
  if (file.IsOpen() && _write(file, text.data(), text.size()) == int64_t(text.size())) return;
  std::fwrite(text.data(), 1, text.size(), stderr);
}

void AppendToLog(std::wstring_view text) { AppendToLog(WideToUtf8(text.substr(0, kLongestText))); }
