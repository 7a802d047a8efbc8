#pragma once

#include <array>
#include <functional>
#include <map>
#include <string>

#include "driversupport/devices/common/modbus_station.h"
#include "driversupport/devices/common/model_device.h"

// History that an instrument keeps itself, in files of our STD layout: fetching them, and storing
// their records in the device's monthly files. On the polling thread.

// A file as the instrument describes it. It is a run of words; one Modbus file holds 10000 of them,
// and the next numbers hold the rest.
struct InstrumentFile {
  int number = 0;
  int64_t words = 0;
};

// Blocks that have come, each by what was asked for: file number, first word, words.
using FetchedBlocks = std::map<std::array<int, 3>, std::string>;

// One turn of a transfer. It asks for what is not among the fetched blocks, and pauses after some
// of them: the others on the line wait. The next turn does the same with the blocks that are there.
class FileTransfer {
 public:
  // Each block has so many attempts. `stopped` is asked after each request.
  FileTransfer(ModbusStation& station, int attempts, std::function<bool()> stopped,
               FetchedBlocks& fetched)
      : station_(station), attempts_(attempts), stopped_(std::move(stopped)), fetched_(fetched) {}

  // Both append to `image`, and are false when it pauses, a block did not come or the transfer was
  // stopped.
  bool DownloadModbusFile(const InstrumentFile& file, std::string& image);
  // The header, and the words from `from` on: a file that has only the later records.
  bool DownloadModbusPartialFile(const InstrumentFile& file, int64_t from, std::string& image);

 private:
  bool FetchBlock(const std::array<int, 3>& place, int attempts, std::string& block);
  bool Fetch(int number, int64_t from, int64_t to, int attempts, std::string& bytes);

  ModbusStation& station_;
  const int attempts_;
  const std::function<bool()> stopped_;
  FetchedBlocks& fetched_;
  int asked_for_ = 0;  // blocks of this turn
};

enum class Saved { kAll, kFailed, kTooEarly };
// Stores the image's records from `since` on in the device's files of that type, each in its month.
// The file of a month takes their layout (see OpenToContinue). Fails when a record could not be
// stored, as on a full disk; one that is there already counts as stored, and an image that is
// damaged has none.
//
// With a valid `now`, they are the records of a day. While one of them is dated later, a clock was
// wrong, and it is too early to tell which records are right: none is stored. Later, those are
// left out with which readings would stand in a wrong order.
Saved SaveStdFileDownloaded(QDModelDevice& device, int type, std::string_view image,
                            const QDDateTime& since, const QDDateTime& now);

// The date of the newest record in the device's files of that type, of this month and the ten
// before it; without one, the beginning of the month before those.
QDDateTime NewestStoredDate(const QDDriverDevice& device, int type);
// The date of the newest event in such files of events (QDEveFile).
QDDateTime NewestStoredEvent(const QDDriverDevice& device, int type);
