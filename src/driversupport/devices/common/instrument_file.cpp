#include "driversupport/devices/common/instrument_file.h"

#include "driversupport/history/device_event_file.h"
#include "driversupport/history/monthly_files.h"
#include "driversupport/logged/month_files.h"
#include "platform/system/storage/files.h"

namespace {

constexpr int kBlockWords = 100, kWordsOfFileNumber = 10'000;
constexpr int kPause = 75;           // milliseconds before each request
constexpr int kBlocksATurn = 25;     // two seconds, and some eight at 9600 baud
constexpr int kHeaderLengthAt = 18;  // in bytes, as the length itself

// Goes through the records in the order in which they were written.
template <typename Use>
void ReadRecords(QDStdFile& image, const wchar_t* path, Use use) {
  image.ReadThrough(path, true, [&] {
    QDDateTime date;
    return !image.RecordDate(date) || use(date);
  });
}

// Where the last records of a day begin that follow each other period by period, up to now or the
// day's end. Their clock was right: what was written before them under their dates, or later ones,
// is of a clock that was ahead.
size_t LastRun(const std::vector<QDDateTime>& written, const QDDateTimeSpan& period,
               const QDDateTime& now) {
  if (written.empty()) return 0;
  constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0), kLag(0, 0, 15, 0, 0, 0);
  QDDateTime day = written.back();
  day.AdjustToPeriod(kDay);
  if (written.back() + period + kLag < std::min(day + kDay, now)) return 0;
  size_t begin = written.size() - 1;
  while (begin > 0 && written[begin] - written[begin - 1] == period) --begin;
  return begin;
}

Saved CopyRecords(QDModelDevice& device, int type, QDStdFile& source, const wchar_t* path,
                  const QDDateTime& since, const QDDateTime& now) {
  std::vector<QDDateTime> written;
  if (now.Valid()) {
    ReadRecords(source, path, [&](const QDDateTime& date) {
      written.push_back(date);
      return date <= now;
    });
    if (!written.empty() && written.back() > now) return Saved::kTooEarly;
  }
  const size_t last_run = LastRun(written, device.Period(), now);
  MonthlyRecords months(source, MonthPathOf(device, type),
                        std::bind_front(&QDModelDevice::MarksOfKept, &device));
  bool stored = true;
  size_t number = 0;
  QDDateTime newest = QDDateTime::FromSeconds(0);
  ReadRecords(source, path, [&](const QDDateTime& date) {
    const bool was_ahead = number++ < last_run && date >= written[last_run];
    // Its later reading would stand before those that were written earlier, and theirs count twice.
    const bool was_behind = now.Valid() && date < newest;
    if (was_ahead || was_behind) return true;
    newest = date;
    if (date >= since) stored = months.Store(date);
    return stored;
  });
  return months.Close() && stored ? Saved::kAll : Saved::kFailed;
}

template <typename File>
QDDateTime NewestDate(const QDDriverDevice& device, int type) {
  constexpr int kMonths = 11;
  const QDDateTime now = QDDateTime::UTC();
  File file;
  const QDDateTime newest = NewestMonth(now, kMonths, [&](const QDDateTime& month) {
    return file.Open(device.FilePath(month, type), true) && file.EndTime().Valid();
  });
  if (!newest.Valid()) return MonthAway(now, -kMonths);
  int ahead = 0;
  if constexpr (requires { file.Period(); }) {
    // When the device's period has become shorter than the file's, MonthlyRecords dates records
    // later by the difference.
    ahead = file.Period().TotalSeconds() - device.Period().TotalSeconds();
  }
  const bool is_ahead = type == QDDriverDevice::kFileStd && ahead > 0;
  return is_ahead ? file.EndTime() - QDDateTimeSpan(0, 0, 0, ahead, 0, 0) : file.EndTime();
}

}  // namespace

bool FileTransfer::FetchBlock(const std::array<int, 3>& place, int attempts, std::string& block) {
  if (const auto fetched = fetched_.find(place); fetched != fetched_.end()) {
    block = fetched->second;
    return true;
  }
  if (asked_for_++ == kBlocksATurn) return false;
  const auto& [number, first, words] = place;
  for (int attempt = 0; block.empty(); ++attempt) {
    if (attempt >= attempts) return false;
    station_.Pause(kPause);
    station_.ReadFileRecord(number, first, words, block);
    if (stopped_()) return false;
  }
  fetched_[place] = block;
  return true;
}

// Blocks begin at whole hundreds, so that none reaches into the next file number.
bool FileTransfer::Fetch(int number, int64_t from, int64_t to, int attempts, std::string& bytes) {
  for (int64_t at = from - from % kBlockWords; at < to; at += kBlockWords) {
    const int words = static_cast<int>(std::min<int64_t>(kBlockWords, to - at));
    const int file = number + static_cast<int>(at / kWordsOfFileNumber);
    std::string block;
    if (!FetchBlock({file, static_cast<int>(at % kWordsOfFileNumber), words}, attempts, block)) {
      return false;
    }
    bytes.append(block, 2 * std::max<int64_t>(from - at, 0));
  }
  return true;
}

bool FileTransfer::DownloadModbusFile(const InstrumentFile& file, std::string& image) {
  return Fetch(file.number, 0, file.words, attempts_, image);
}

bool FileTransfer::DownloadModbusPartialFile(const InstrumentFile& file, int64_t from,
                                             std::string& image) {
  if (from >= file.words) return false;
  std::string header;
  if (!Fetch(file.number, 0, std::min<int64_t>(file.words, kBlockWords), 1, header)) return false;
  const auto* bytes = reinterpret_cast<const uint8_t*>(header.data());
  const int64_t told = header.size() < kHeaderLengthAt + 2 ? 0 : GetBig16(bytes + kHeaderLengthAt);
  const int64_t header_words = std::min(told / 2, file.words);
  if (!Fetch(file.number, kBlockWords, header_words, 1, header)) return false;
  image.append(header, 0, 2 * header_words);
  from = std::max(from, header_words);
  return from == file.words || Fetch(file.number, from, file.words, attempts_, image);
}

Saved SaveStdFileDownloaded(QDModelDevice& device, int type, std::string_view image,
                            const QDDateTime& since, const QDDateTime& now) {
  const std::wstring path = GetTempFileNameW(GetTempPathW().c_str(), L"Qiv");
  if (path.empty()) return Saved::kFailed;
  Saved saved = Saved::kFailed;
  if (QDStdFile source; ReplaceFile(path.c_str(), image)) {
    if (source.Open(path.c_str(), true)) {
      saved = CopyRecords(device, type, source, path.c_str(), since, now);
    } else if (source.MayBeReplaced()) {
      saved = Saved::kAll;
    }
  }
  QDStdFile::DeleteFileW(path.c_str());
  return saved;
}

QDDateTime NewestStoredDate(const QDDriverDevice& device, int type) {
  return NewestDate<QDStdFile>(device, type);
}

QDDateTime NewestStoredEvent(const QDDriverDevice& device, int type) {
  return NewestDate<QDEveFile>(device, type);
}
