#include "driversupport/devices/arvel/arvel_registers.h"

#include "support/packed_date.h"
#include "tools/dates/date_text.h"

namespace arvel {
namespace {

using enum Form;

constexpr int kBaseYear = 2000;

constexpr Element kAlarm[] = {{L"code"},    {L"max", kPair}, {L"min", kPair},
                              {L"delayOn"}, {L"delayOff"},   {L"module"}};
constexpr Element kDigitalOutput[] = {{L"record0"},  {L"record1"},  {L"record2"},  {L"record3"},
                                      {L"record4"},  {L"record5"},  {L"record6"},  {L"record7"},
                                      {L"record8"},  {L"record9"},  {L"record10"}, {L"record11"},
                                      {L"record12"}, {L"record13"}, {L"record14"}, {L"record15"}};
constexpr Element kDigitalInput[] = {
    {L"factor"}, {L"decimals"}, {L"name", kText, 8}, {L"unit", kText, 5}};
constexpr Element kAnalogOutput[] = {
    {L"code"}, {L"type"}, {L"zero", kPair}, {L"fullScale", kPair}, {L"module"}};
constexpr Element kAnalogInput[] = {{L"type"},     {L"zero", kPair},    {L"fullScale", kPair},
                                    {L"decimals"}, {L"name", kText, 8}, {L"unit", kText, 5}};

int Registers(const Element& element) {
  if (element.bytes > 0) return (element.bytes + 1) / 2;
  return element.form == kPair || element.form == kDate ? 2 : 1;
}

int Registers(Elements elements) {
  int count = 0;
  for (const Element& element : elements) count += Registers(element);
  return count;
}

// Also of what is no date: it goes back as it came, or as 0.
std::wstring DateText(uint32_t packed) {
  return Format(L"%02d%02d%04d%02d%02d%02d", packed >> 17 & 0x1F, packed >> 22 & 0x0F,
                kBaseYear + (packed >> 26), packed >> 12 & 0x1F, packed >> 6 & 0x3F, packed & 0x3F);
}

uint32_t PackedDate(const wchar_t* text) {
  QDDateTime date;
  const uint32_t packed = String2DateTime(date, text) ? PackStdDate(date, kBaseYear) : 0;
  return IsStdDate(packed) ? packed : 0;
}

// Cut at a whole character.
std::string TextBytes(const QDWString& text, size_t room) {
  std::string bytes = WideToUtf8(text.View());
  while (room > 0 && room < bytes.size() && (bytes[room] & 0xC0) == 0x80) --room;
  return bytes.substr(0, room);
}

std::wstring Decode(const Element& element, const ModbusStation& reply, int at,
                    const XmlNode& node) {
  std::string bytes;
  for (int i = 0; i < element.bytes; ++i) {
    bytes += static_cast<char>(i % 2 == 0 ? reply.HighByte(at + i / 2) : reply.LowByte(at + i / 2));
  }
  switch (element.form) {
    case kPair:
      return Format(L"%d", reply.SignedPair(at));
    case kText:
      return Utf8ToWide(bytes.c_str());
    case kDigits: {
      std::wstring digits(node.Value(element.path).Left(element.first).View());
      for (char byte : bytes) digits += static_cast<wchar_t>(L'0' + static_cast<uint8_t>(byte));
      return digits;
    }
    case kDate:
      return DateText(reply.Pair(at));
    case kWindow:
      return reply.Register(at) == 0 ? L"Slicing" : L"Fixed";
    default:
      return Format(L"%d", reply.Register(at));
  }
}

void Encode(const Element& element, const QDWString& text, std::vector<uint16_t>& registers) {
  if (element.bytes == 0) {
    int64_t number = ReadInt(text);
    if (element.form == kDate) number = PackedDate(text);
    if (element.form == kWindow) number = text != L"Slicing";
    if (Registers(element) == 2) registers.push_back(HighWord(number));
    registers.push_back(LowWord(number));
    return;
  }
  std::string bytes;
  if (element.form == kText) bytes = TextBytes(text, element.bytes);
  for (int i = element.first; element.form == kDigits && i < text.GetLength(); ++i) {
    bytes += static_cast<char>(text[i] - L'0');
  }
  bytes.resize(2 * Registers(element));
  for (size_t i = 0; i < bytes.size(); i += 2)
    registers.push_back(TwoBytes(bytes[i], bytes[i + 1]));
}

}  // namespace

const Entries kAlarms = {0, kAlarm};
const Entries kDigitalOutputs = {200, kDigitalOutput};
const Entries kDigitalInputs = {400, kDigitalInput};
const Entries kAnalogOutputs = {500, kAnalogOutput};
const Entries kAnalogInputs = {600, kAnalogInput};

int Entries::Start(int slot, int number) const {
  return 20000 + 5000 * slot + offset + number * Registers(elements);
}

bool ReadElements(ModbusStation& station, int start, Elements elements, XmlNode& node, int pace) {
  if (!station.ReadToWriteBack(start, Registers(elements), 4, pace)) return false;
  for (const Element& element : elements) {
    if (element.form != kUnused) {
      node.SetValue(element.path, Decode(element, station, start, node).c_str());
    }
    start += Registers(element);
  }
  return true;
}

bool WriteElements(ModbusStation& station, int start, Elements elements, const XmlNode& node) {
  std::vector<uint16_t> registers;
  for (const Element& element : elements) Encode(element, node.Value(element.path), registers);
  return station.WriteRegisters(start, registers);
}

bool WriteClock(ModbusStation& station) {
  const QDDateTime now = QDDateTime::UTC();
  return station.WriteRegisters(
      kClock, {LowWord(now.Day()), LowWord(now.Month()), LowWord(now.Year()), LowWord(now.Hour()),
               LowWord(now.Minute()), LowWord(now.Second())});
}

void sendReset(ModbusStation& station) {
  constexpr int kRestartTime = 5000;
  station.WriteCoil(kRestart);
  station.Pause(kRestartTime);
}

bool AskOrRestart(ModbusStation& station, const std::function<bool()>& ask) {
  constexpr int kTries = 3;
  if (Attempt(kTries, ask)) return true;
  sendReset(station);
  return false;
}

bool ReadRecordedCodes(ModbusStation& station, int count, std::vector<uint16_t>& codes,
                       const std::function<bool()>& go_on) {
  const int end = kRecordedCodes + std::min(count, kMostCodes);
  for (int start = kRecordedCodes; start < end; start += kCodesOfBlock) {
    if (!station.ReadToWriteBack(start, kCodesOfBlock, 4, kPace)) return false;
    for (int at = start; at < std::min(start + kCodesOfBlock, end); ++at) {
      codes.push_back(station.Register(at));
    }
    if (!go_on()) return false;
  }
  return true;
}

}  // namespace arvel
