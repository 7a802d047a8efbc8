#include "driversupport/devices/quality/file_download.h"

#include "driversupport/devices/quality/analyser_station.h"
#include "tools/log_file.h"

namespace {

constexpr QDDateTimeSpan Seconds(int seconds) { return {0, 0, 0, seconds, 0, 0}; }
constexpr QDDateTimeSpan kMinute = Seconds(60);

// By FileType.
struct Kind {
  const char* name;
  int unit;  // seconds: how often it is asked for, and half of its shortest window
  // Seconds by which a record may come after later ones: an event has the date of its beginning,
  // and is recorded at its end. So much is asked for again each time, in one window.
  int late = 0;
};
constexpr int kHour = 3600, kDay = 24 * kHour;
constexpr Kind kKinds[] = {{"STD-PROG.STD", kHour}, {"STD-PROG.EVQ", kHour, 7 * kDay},
                           {"STD-PROG.H24", kDay},  {"STD-PROG.STP", 7 * kDay},
                           {"STD-PROG.EVE", kHour}, {"STD-PROG.ZAB", kHour}};
constexpr int kLargestFactor = 5;
// Damage that comes so often unchanged lies in the analyser's memory, and asking will not mend it.
constexpr int kMostRefusals = 3;

// In the answer that tells the times of a file's first and last record.
constexpr int kFirstAt = 15, kLastAt = 32, kTimeLength = 17;

bool HasNoRecords(const AnalyserStation& reply) {
  return std::ranges::any_of(std::array{kFirstAt, kFirstAt + 3, kLastAt, kLastAt + 3},
                             [&](int day_or_month) { return reply.Decimal(day_or_month) == 0; });
}

std::string TimeText(const QDDateTime& time) {
  return Format("%02d/%02d/%02d %02d:%02d:%02d", time.Day(), time.Month(), time.Year() % 100,
                time.Hour(), time.Minute(), time.Second());
}

}  // namespace

FileDownload::FileDownload(QDDriverDevice::FileType type)
    : type_(type), rounds_(Seconds(kKinds[type].unit)) {}

void FileDownload::Continue(QDModelDevice& device, AnalyserStation& analyser, const QDDateTime& now,
                            const Save& save) {
  const std::optional<Window> window = NextWindow(device, analyser, now);
  if (window) {
    if (!Fetch(device, analyser, *window, save)) return;
    // The analyser's clock may be behind ours: a record of a time that has passed here may still
    // come.
    done_ = window->told ? window->end : std::max(window->start, window->end - kMinute);
    if (window->more) return;
  }
  rounds_.Done(now);
  const int late = kKinds[type_].late;
  if (late > 0 && done_.Valid()) done_ = std::min(done_, now - Seconds(late));
}

// None when the analyser has nothing newer.
std::optional<FileDownload::Window> FileDownload::NextWindow(QDModelDevice& device,
                                                             AnalyserStation& analyser,
                                                             const QDDateTime& now) const {
  Window window = {done_, now};
  if (!done_.Valid() || done_ > now) {  // the clock was set back
    window.start = NewestDownloaded(device, type_) - Seconds(kKinds[type_].late);
  }
  if (!analyser.Ask(std::string("DIF") + kKinds[type_].name) ||
      !analyser.Has(kLastAt, kTimeLength)) {
    return window;
  }
  if (HasNoRecords(analyser)) return {};
  const QDDateTime first = analyser.Time(kFirstAt), last = analyser.Time(kLastAt);
  if (!first.Valid() || !last.Valid()) return window;

  window.told = true;
  const int late = kKinds[type_].late;
  window.start = std::max(window.start, first - Seconds(std::max(late, 60)));
  if (now > last || now < first) window.end = last;
  if (window.end <= window.start) return {};
  if (late > 0) window.end = std::max(window.end, now);  // the last record may not be the latest
  const QDDateTime limit = window.start + Seconds(2 * kKinds[type_].unit * factor_ + late);
  window.more = window.end > limit;
  if (window.more) window.end = limit;
  return window;
}

bool FileDownload::Fetch(QDModelDevice& device, AnalyserStation& analyser, const Window& window,
                         const Save& save) {
  if (!analyser.Announce(std::string("SZP") + kKinds[type_].name +
                         TimeText(window.start - Seconds(1)) + TimeText(window.end + Seconds(1)))) {
    return false;
  }
  std::string image;
  const TransferResult transfer = analyser.ReceiveFile(image);
  if (transfer != TransferResult::kDone && transfer != TransferResult::kEmpty) return false;

  const DownloadedFile::Result result = transfer == TransferResult::kEmpty
                                            ? DownloadedFile::kNoRecords
                                            : Store(device, image, window.start, save);
  if (result == DownloadedFile::kDamaged || result == DownloadedFile::kNotStored) return false;
  refused_.clear();
  factor_ = result == DownloadedFile::kStored ? 1 : std::min(factor_ + 1, kLargestFactor);
  return true;
}

DownloadedFile::Result FileDownload::Store(QDModelDevice& device, const std::string& image,
                                           const QDDateTime& since, const Save& save) {
  const auto log = [&](const char* what_follows) {
    LogLine("\"%s\" has sent a damaged %s, with the records from %s UTC on; %s\n",
            WideToUtf8(device.Name()).c_str(), kKinds[type_].name, TimeText(since).c_str(),
            what_follows);
  };
  if (image != refused_) refusals_ = 0;
  const bool skip_damaged = refusals_ == kMostRefusals;
  DownloadedFile file(device, type_, image, since, skip_damaged);
  const DownloadedFile::Result result = save(file);
  if (result == DownloadedFile::kDamaged) {
    if (refused_.empty()) log("it is asked again");
    refused_ = image;
    refusals_ = std::min(refusals_ + 1, kMostRefusals);
  } else if (skip_damaged && result != DownloadedFile::kNotStored) {
    log("it stays so, and its sound records are taken");
  }
  return result;
}
