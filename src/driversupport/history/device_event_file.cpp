#include "driversupport/history/device_event_file.h"

#include <cstring>

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"
#include "tools/crc16.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_elements.h"

namespace {

// Where the fields of a header stand, and their sizes; the base year and a check end it.
constexpr int kSerialNumber = 0, kSerialNumberSize = 10;
constexpr int kVersion = 10, kVersionSize = 6;
constexpr int kHeaderFileName = 16, kHeaderFileNameSize = 12;
constexpr int kCheckKind = 28;
constexpr int kHeaderSize = 34;

// Where the fields of a record stand, after its date.
constexpr int kEvent = 4;
constexpr int kDescription = 6;

void PutText(uint8_t* bytes, int size, const char* text) {
  std::copy_n(text, strnlen(text, size), bytes);
}

int16_t Signed16(const uint8_t* bytes) { return static_cast<int16_t>(GetBig16(bytes)); }

constexpr int kUnknownEvent = 33800_text;

// What the codes of a memory card mean, with a range of their descriptions. The texts of a range
// follow each other.
struct CardEvent {
  int code, first, last, text;
};
constexpr CardEvent kCardEvents[] = {
    {0, 0, 1, 33200_text},        {1, 0, 0, 33222_text},           {1, 1, 1, 33225_text},
    {1, 2, 2, 33223_text},        {1, 3, 3, 33226_text},           {1, 6, 6, 33224_text},
    {1, 7, 7, 33227_text},        {3, 0, 2, 33204_text},           {3, 3, 3, 34424_text},
    {4, 0, 0, 33207_text},        {4, 1, 1, 33213_text},           {4, 2, 2, 33215_text},
    {4, 3, 3, 33218_text},        {4, 4, 4, 33221_text},           {4, 5, 5, 33289_text},
    {4, 6, 7, 33370_text},        {4, 0x8000, 0x8000, 33220_text}, {5, 0, 1, 33208_text},
    {6, 0, 0, 33210_text},        {7, 0, 1, 33211_text},           {8, 0, 1, 34438_text},
    {9, 0, 2, 34435_text},        {9, 3, 4, 33287_text},           {10, 0, 1, 33202_text},
    {12, 0, 3, 34430_text},       {13, 0, 7, 33290_text},          {13, 4096, 4103, 33298_text},
    {13, 8192, 8199, 33306_text}, {13, 8448, 8455, 33314_text},    {13, 8704, 8711, 33322_text},
    {13, 8960, 8967, 33330_text}, {13, 9216, 9223, 33338_text},    {13, 9472, 9479, 33346_text},
    {13, 9728, 9735, 33354_text}, {13, 9984, 9991, 33362_text},    {14, 0, 0, 34434_text},
};

// Code 11 has a number in the low bits of its description. With the highest bit set it is one of
// twenty events with a text each for both states of the next bit.
int StateText(int description) {
  const int number = description & 31;
  if (!(description & 0x8000)) return number <= 4 ? 34425_text + number : kUnknownEvent;
  if (number >= 20) return kUnknownEvent;
  return (number < 2 ? 33373_text : 33374_text) + 2 * number + (description >> 14 & 1);
}

}  // namespace

DeviceEventFile::CNewFileTemplate::CNewFileTemplate(const char* serial_number, const char* version,
                                                    const char* header_file_name, int base_year) {
  PutText(&header_[kSerialNumber], kSerialNumberSize, serial_number);
  PutText(&header_[kVersion], kVersionSize, version);
  PutText(&header_[kHeaderFileName], kHeaderFileNameSize, header_file_name);
  SealHeader(header_.data(), kHeaderSize, base_year);
}

bool DeviceEventFile::CNewFileTemplate::Create(int file) const {
  return _write(file, header_.data(), kHeaderSize) == kHeaderSize;
}

DeviceEventFile::DeviceEventFile(int record_size, int last_check_kind, bool no_repeat)
    : EventRecordFile(kHeaderSize, record_size, no_repeat ? Repeats::kRefused : Repeats::kTaken),
      last_check_kind_(last_check_kind) {}

bool DeviceEventFile::ReadHeader(const uint8_t* header) {
  const int check_kind = GetBig16(header + kCheckKind);
  if (check_kind > last_check_kind_) return false;
  if (check_kind == 0) {
    if (!EventRecordFile::ReadHeader(header)) return false;
  } else {
    QDCRC16 crc;
    crc.Add(header, kHeaderSize - 2);
    if (GetBig16(header + kHeaderSize - 2) != crc.Value()) return false;
    SetCheck(Check::kCrc16);
  }
  std::copy_n(header + kSerialNumber, kSerialNumberSize, serial_number_);
  std::copy_n(header + kVersion, kVersionSize, version_);
  std::copy_n(header + kHeaderFileName, kHeaderFileNameSize, header_file_name_);
  return true;
}

bool DeviceEventFile::Create(const wchar_t* path, const CNewFileTemplate& header) {
  return CreateDataFile(path, [&](int file) { return header.Create(file); });
}

bool DeviceEventFile::DeleteFileW(const wchar_t* path) { return _wremove(path) == 0; }

void DeviceEventFile::EventStringXmlValue(QDValue& value) const {
  std::string xml;
  AppendTextId(xml, EventText());
  value.SetXmlString(xml.c_str());
}

double QDEveFile::EventValue() const { return Bytes()[kEvent]; }
void QDEveFile::SetEventValue(double event) {
  Change()[kEvent] = static_cast<uint8_t>(static_cast<int64_t>(event));
}

int QDEveFile::EventText() const {
  const int event = Bytes()[kEvent];
  if (CompareNoCase(SerialNumber(), "DrvCadwel") == 0) {
    return event <= 2 ? 33990_text + event : kUnknownEvent;
  }
  return event <= 222 ? 33200_text + event : kUnknownEvent;
}

double QDEvaFile::EventCode() const { return Signed16(Bytes() + kEvent); }
void QDEvaFile::SetEventCode(double code) {
  PutBig16(Change() + kEvent, static_cast<uint32_t>(static_cast<int64_t>(code)));
}
double QDEvaFile::EventDescription() const { return Signed16(Bytes() + kDescription); }
void QDEvaFile::SetEventDescription(double description) {
  PutBig16(Change() + kDescription, static_cast<uint32_t>(static_cast<int64_t>(description)));
}

int QDEvaFile::EventText() const {
  const int code = GetBig16(Bytes() + kEvent);
  const int description = GetBig16(Bytes() + kDescription);
  if (code == 11) return StateText(description);
  for (const CardEvent& event : kCardEvents) {
    if (code == event.code && description >= event.first && description <= event.last) {
      return event.text + description - event.first;
    }
  }
  return kUnknownEvent;
}
