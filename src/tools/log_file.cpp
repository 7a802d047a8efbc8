#include "tools/log_file.h"

#include "platform/system/storage/files.h"

namespace {

constexpr wchar_t kPath[] = L"C:\\log.txt";
constexpr size_t kLongestText = 4095;

bool AppendToFile(std::string_view text) {
  const ScopedFile file(_wopen(kPath, O_WRONLY | O_CREAT | O_APPEND));
  return file.IsOpen() && _write(file, text.data(), text.size()) == int64_t(text.size());
}

}  // namespace

void AppendToLog(std::string_view text) {
  text = text.substr(0, kLongestText);
  if (!AppendToFile(text)) std::fwrite(text.data(), 1, text.size(), stderr);
}

void AnnounceInLog(std::wstring_view text) {
  const std::string line = WideToUtf8(text.substr(0, kLongestText));
  AppendToFile(line);
  std::fwrite(line.data(), 1, line.size(), stderr);
}

void AppendToLog(std::wstring_view text) { AppendToLog(WideToUtf8(text.substr(0, kLongestText))); }
