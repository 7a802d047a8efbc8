#pragma once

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
    return {GetGuid(bytes + kActivation), GetBig32(bytes + kSeconds), GetGuid(bytes + kEvent),
            bytes[kStatus], GetBig32(bytes + kAnnotation)};
  }
  void AppendTo(std::string& file) const {
    uint8_t bytes[kSize];
    PutGuid(bytes + kActivation, activation);
    PutBig32(bytes + kSeconds, seconds);
    PutGuid(bytes + kEvent, event);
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
  static GUID GetGuid(const uint8_t* bytes) {
    GUID id{GetBig32(bytes), GetBig16(bytes + 4), GetBig16(bytes + 6)};
    std::copy_n(bytes + 8, sizeof id.Data4, id.Data4);
    return id;
  }
  static void PutGuid(uint8_t* bytes, const GUID& id) {
    PutBig32(bytes, id.Data1);
    PutBig16(bytes + 4, id.Data2);
    PutBig16(bytes + 6, id.Data3);
    std::ranges::copy(id.Data4, bytes + 8);
  }
};

}  // namespace old_event_file
