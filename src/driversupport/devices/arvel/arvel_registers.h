#pragma once

#include <functional>
#include <span>
#include <vector>

#include "driversupport/devices/common/modbus_station.h"
#include "tools/dates/date_time.h"
#include "tools/xml/xml_document.h"

// What the analyser's set-up, its cards and its downloads share of its registers.
namespace arvel {

constexpr int kRestart = 2000;  // the coil that makes new settings effective
constexpr int kClock = 10060;
constexpr int kCardStatus = 18524;  // of the memory card; 0 is good
constexpr int kRecordedCount = 18000, kRecordedCodes = 18001;
constexpr int kCodesOfBlock = 10, kMostCodes = 400;
// So much may its clock differ from ours.
constexpr QDDateTimeSpan kClockTolerance{0, 0, 6, 0, 0, 0};
constexpr int kPace = 75;  // milliseconds that a card needs between two requests

// Sets its clock to the present time in UTC.
bool WriteClock(ModbusStation& station);
// Restarts its communication, and waits until that is over: the whole line is silent for seconds.
void sendReset(ModbusStation& station);
// Asks three times before it takes the instrument for silent, and sends the reset.
bool AskOrRestart(ModbusStation& station, const std::function<bool()>& ask);
// Appends so many words of the memory card's list, as long as `go_on` allows it after each block.
bool ReadRecordedCodes(ModbusStation& station, int count, std::vector<uint16_t>& codes,
                       const std::function<bool()>& go_on);

// Elements of a document, and the registers that hold them

enum class Form {
  kWord,
  kPair,    // signed, the high word first
  kText,    // UTF-8, filled with zeros
  kDigits,  // a byte for each character, "0" being 0
  kDate,    // packed into two registers; as a text DDMMYYYYhhmmss
  kWindow,  // "Slicing" is 0, "Fixed" anything else
  kUnused,
};

struct Element {
  const wchar_t* path;
  Form form = Form::kWord;
  int bytes = 0;  // of a text, digits, or what is unused
  int first = 0;  // digits that an earlier request has carried
};
using Elements = std::span<const Element>;

// Elements that follow one another from `start` on. A missing one is written as 0. `pace`: see
// ModbusStation::ReadToWriteBack.
bool ReadElements(ModbusStation& station, int start, Elements elements, XmlNode& node,
                  int pace = 0);
bool WriteElements(ModbusStation& station, int start, Elements elements, const XmlNode& node);

// Equal entries in the registers of a card.
struct Entries {
  int offset;  // from the card's first register
  Elements elements;

  int Start(int slot, int number) const;
};
extern const Entries kAlarms, kDigitalOutputs, kDigitalInputs, kAnalogOutputs, kAnalogInputs;

}  // namespace arvel
