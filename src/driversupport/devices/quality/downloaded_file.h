#pragma once

#include "driversupport/devices/common/model_device.h"
#include "driversupport/devices/quality/file_transfer.h"

// A piece of one of a quality analyser's files, on its way into the device's monthly files. Those
// of measurements take the analyser's layout (see OpenToContinue); one of events that has another
// is moved aside, and read from there. A record that is there already counts as stored. On the
// polling thread.
class DownloadedFile {
 public:
  enum Result {
    kStored,
    kNoRecords,
    kDamaged,    // or cut short, or too long: nothing of it is stored
    kNotStored,  // not all of it, as on a full disk
  };

  // Records before `since` are passed over; with `skip_damaged` also those that are damaged, while
  // a damaged block leaves its record without one.
  DownloadedFile(QDModelDevice& device, QDDriverDevice::FileType type, std::string_view image,
                 const QDDateTime& since, bool skip_damaged = false)
      : device_(device), type_(type), image_(image), since_(since), skip_damaged_(skip_damaged) {}

  QDDriverDevice::FileType Type() const { return type_; }

  // Records of our STD layout, as they are.
  Result SaveStdFileDownloaded();
  // A Kestrom's events: what counts half cycles becomes milliseconds, checked by the waveform.
  Result SaveEvqFileDownloaded();
  // The analyser's diary.
  Result SaveEveFileDownloaded();

 private:
  Result SaveRecords(QDStdFile& source, const std::function<bool(const QDDateTime&)>& store,
                     const std::function<bool()>& close) const;

  QDModelDevice& device_;
  const QDDriverDevice::FileType type_;
  const TemporaryImage image_;
  const QDDateTime since_;
  const bool skip_damaged_;
};

// The second of the newest record in the device's files of that type; without one, some eleven
// months ago.
QDDateTime NewestDownloaded(const QDDriverDevice& device, QDDriverDevice::FileType type);
