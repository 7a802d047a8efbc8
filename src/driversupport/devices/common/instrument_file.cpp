#include "driversupport/devices/common/instrument_file.h"

#include "driversupport/history/device_event_file.h"
#include "driversupport/history/std_file.h"
#include "platform/system/storage/files.h"

namespace {

constexpr int kBlockWords = 100, kWordsOfFileNumber = 10'000;
constexpr int kPause = 75;           // milliseconds before each request
constexpr int kHeaderLengthAt = 18;  // in bytes, as the length itself

bool OpenWithLayout(QDStdFile& file, const wchar_t* path, const QDStdFile& source) {
  const auto create = [&] { return CreateStd(path, source); };
  if (!OpenToAdd(file, path, create)) return false;
  if (SameStdFileLayout(file, source)) return true;
  file.Close();
  return create() && file.Open(path, false);
}

bool CopyRecords(const QDDriverDevice& device, int type, QDStdFile& source,
                 const QDDateTime& since) {
  QDStdFile target;
  QDWString open_path;
  for (int i = 0; i < source.NRecords(); ++i) {
    QDDateTime date;
    if (!source.GoRecord(i) || !source.RecordDate(date) || date < since) continue;
    QDWString path;
    device.FileName(path, date, type);
    if (path != open_path && !OpenWithLayout(target, path, source)) return false;
    open_path = path;

    const auto phase = static_cast<uint8_t>(source.RecordPhase());
    if (target.SearchByTimePhase(date, phase, kSearchExact) >= 0) continue;
    if (!target.NewRecord()) return false;
    target.SetValues(source);
    target.SetExtraValues(source.ExtraValues());
    if (!target.Update()) return false;
  }
  return true;
}

template <typename File>
QDDateTime NewestDate(const QDDriverDevice& device, int type) {
  constexpr int kMonths = 11;
  const QDDateTime now = QDDateTime::UTC();
  const auto month = [&](int back) {
    const int number = now.Year() * 12 + now.Month() - 1 - back;
    return QDDateTime(number / 12, number % 12 + 1, 1, 0, 0, 0, 0, 0);
  };
  for (int back = 0; back < kMonths; ++back) {
    QDWString path;
    device.FileName(path, month(back), type);
    File file;
    if (file.Open(path, true) && file.EndTime().Valid()) return file.EndTime();
  }
  return month(kMonths);
}

}  // namespace

// Blocks begin at whole hundreds, so that none reaches into the next file number.
bool FileTransfer::Fetch(int number, int64_t from, int64_t to, int attempts, std::string& bytes) {
  for (int64_t at = from - from % kBlockWords; at < to; at += kBlockWords) {
    const int words = static_cast<int>(std::min<int64_t>(kBlockWords, to - at));
    std::string block;
    for (int attempt = 0; block.empty(); ++attempt) {
      if (attempt >= attempts) return false;
      station_.Pause(kPause);
      station_.ReadFileRecord(number + static_cast<int>(at / kWordsOfFileNumber),
                              static_cast<int>(at % kWordsOfFileNumber), words, block);
      if (stopped_()) return false;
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

bool SaveStdFileDownloaded(const QDDriverDevice& device, int type, std::string_view image,
                           const QDDateTime& since) {
  const std::wstring path = GetTempFileNameW(GetTempPathW().c_str(), L"Qiv");
  if (path.empty()) return false;
  bool stored = false;
  if (QDStdFile source; ReplaceFile(path.c_str(), image)) {
    stored = source.Open(path.c_str(), true) ? CopyRecords(device, type, source, since)
                                             : source.MayBeReplaced();
  }
  QDStdFile::DeleteFileW(path.c_str());
  return stored;
}

bool CreateStd(const wchar_t* path, const QDStdFile& source) {
  StdFileTemplate header(source.SerialNumber(), source.Version(), -1);
  const auto word = [](int part) { return static_cast<uint16_t>(part); };
  for (int i = 0; i < source.NHdrVars(); ++i) {
    header.AddHeaderVariable(word(source.HdrVarStdType(i)), word(source.HdrVarStdCode(i)),
                             source.HdrVariable(i).value);
  }
  for (int i = 0; i < source.NVars(); ++i) {
    header.AddRecordVariable(word(source.VarStdType(i)), word(source.VarStdCode(i)));
  }
  return QDStdFile::Create(path, header);
}

QDDateTime NewestStoredDate(const QDDriverDevice& device, int type) {
  return NewestDate<QDStdFile>(device, type);
}

QDDateTime NewestStoredEvent(const QDDriverDevice& device, int type) {
  return NewestDate<QDEveFile>(device, type);
}
