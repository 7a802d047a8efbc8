#include "tools/log_file.h"

#include <atomic>
#include <chrono>
#include <system_error>
#include <thread>

#include "platform/system/storage/files.h"
#include "tools/dates/date_time.h"

namespace {

constexpr wchar_t kPath[] = L"C:\\log.txt";
constexpr size_t kLongestText = 4095;

// The open file, while it has lines that may not be on the disk; else -1.
std::atomic<int> unflushed = -1;

// Brings new lines to the disk, at most once a second, while nobody waits for it: after a power cut
// one looks for the last ones.
void FlushForEver() {
  for (;;) {
    unflushed.wait(-1);
    const ScopedFile file(unflushed.exchange(-1));
    _commit(file);
    std::this_thread::sleep_for(std::chrono::seconds(1));
  }
}

bool StartFlushing() {
  try {
    std::thread(FlushForEver).detach();
    return true;
  } catch (const std::system_error&) {
    return false;  // the lines reach the disk some time later
  }
}

bool AppendToFile(std::string_view text) {
  ScopedFile file(_wopen(kPath, O_WRONLY | O_CREAT | O_APPEND));
  if (!file.IsOpen() || !WriteWhole(file, text)) return false;
  static const bool is_flushed = StartFlushing();
  if (is_flushed) {
    file = ScopedFile(unflushed.exchange(file.Release()));
    unflushed.notify_one();
  }
  return true;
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
