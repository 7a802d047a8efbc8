#pragma once

#include "events/event_file.h"
#include "platform/system/guid.h"
#include "support/data_bytes.h"

// "Events MM-YYYY.eve" of the data folder: a month of all events, as releases before 2.7 kept it.
// After the header follow the records; numbers are big-endian.
namespace old_event_file {

constexpr char kHeader[] = "EVENTv2.00";     // with its zero
constexpr std::string_view kMark = "EVENT";  // all that readers ask of it
constexpr size_t kHeaderSize = sizeof kHeader;

struct Record {
  static constexpr size_t kSize = 41;
  // Where its fields begin.
  enum { kActivation = 0, kSeconds = 16, kEvent = 20, kStatus = 36, kAnnotation = 37 };

  static Record Read(const uint8_t* bytes) {
    return {GetBigGuid(bytes + kActivation), GetBig32(bytes + kSeconds), GetBigGuid(bytes + kEvent),
            bytes[kStatus], GetBig32(bytes + kAnnotation)};
  }
  void AppendTo(std::string& file) const {
    uint8_t bytes[kSize];
    PutBigGuid(bytes + kActivation, activation);
    PutBig32(bytes + kSeconds, seconds);
    PutBigGuid(bytes + kEvent, event);
    bytes[kStatus] = status;
    PutBig32(bytes + kAnnotation, annotation);
    file.append(std::begin(bytes), std::end(bytes));
  }

  GUID activation;
  uint32_t seconds = 0;  // since the month began
  GUID event;
  uint8_t status = 0;       // an EventStatus
  uint32_t annotation = 0;  // its place in "Annotations MM-YYYY.dat", or 0

 private:
};

}  // namespace old_event_file
