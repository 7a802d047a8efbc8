#include "tools/log_file.h"

#include "platform/system/storage/files.h"
#include "tools/dates/date_time.h"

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

std::string Dated(std::string_view text) {
  const QDDateTime now = QDDateTime::UTC();
  return Format("%04d-%02d-%02d %02d:%02d UTC: ", now.Year(), now.Month(), now.Day(), now.Hour(),
                now.Minute())
      .append(text);
}

void AnnounceInLog(std::wstring_view text) {
  const std::string line = Dated(text.substr(0, kLongestText));
  AppendToFile(line);
  std::fwrite(line.data(), 1, line.size(), stderr);
}

void AppendToLog(std::wstring_view text) { AppendToLog(WideToUtf8(text.substr(0, kLongestText))); }
