#pragma once

#include <functional>
#include <optional>

#include "driversupport/devices/common/once_per_period.h"
#include "driversupport/devices/quality/downloaded_file.h"

class AnalyserStation;

// Keeps up with one of a quality analyser's files, a window of time after the other. It moves on
// only when all of a window is stored. On the polling thread.
class FileDownload {
 public:
  using Save = std::function<DownloadedFile::Result(DownloadedFile& file)>;

  // It is due at once, and begins at the newest record that the device has stored.
  explicit FileDownload(QDDriverDevice::FileType type);

  QDDriverDevice::FileType Type() const { return type_; }
  bool IsDue(const QDDateTime& now) const { return rounds_.IsDue(now); }
  // Fetches the next window. Once there is no more, it is not due for an hour, a day or a week.
  void Continue(QDModelDevice& device, AnalyserStation& analyser, const QDDateTime& now,
                const Save& save);

 private:
  struct Window {
    QDDateTime start, end;
    bool told = false;  // the analyser has said how far its records reach
    bool more = false;  // lies behind it
  };

  std::optional<Window> NextWindow(QDModelDevice& device, AnalyserStation& analyser,
                                   const QDDateTime& now) const;
  bool Fetch(QDModelDevice& device, AnalyserStation& analyser, const Window& window,
             const Save& save);
  DownloadedFile::Result Store(QDModelDevice& device, const std::string& image,
                               const QDDateTime& since, const Save& save);

  QDDriverDevice::FileType type_;
  OncePerPeriod rounds_;
  QDDateTime done_;      // where the next window begins; invalid before the first
  int factor_ = 1;       // windows grow while they bring nothing
  std::string refused_;  // the last file, if it was damaged
  int refusals_ = 0;     // of those very bytes, in a row
};
