// The cards in the analyser's slots, and the variables that they give it.
#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/arvel/arvel_registers.h"
#include "driversupport/devices/common/user_titles.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kMostDecimals = 10;
constexpr int kOutputsOfMixedCard = 4;
// From a counter to itself, and to its readings at both ends of a period.
constexpr int kCounterKinds[] = {0, kArvelInputs, 2 * kArvelInputs};

// A name or a unit without the spaces that fill it up, and fit to stand in a document.
QDWString Label(const XmlNode& input, const wchar_t* element) {
  std::wstring text(input.Value(element).View());
  std::ranges::replace_if(
      text, [](wchar_t ch) { return ch < L' '; }, L' ');
  text.erase(text.find_last_not_of(L' ') + 1);
  return text.c_str();
}

int Decimals(const XmlNode& input) {
  return std::min(ReadInt(input.Value(L"decimals")), kMostDecimals);
}

void TakeUnits(QDDriver::CVariable& variable, const XmlNode& input) {
  const QDWString unit = Label(input, L"unit");
  variable.SetMeasureUnits(unit.IsEmpty() ? kUnitsNone : QDDriver::RegisterUnitsText(unit));
  variable.SetUnits(0, Decimals(input));
}

// Calls use(number, input) for the first `count` inputs of a card; false when one does not come.
template <typename Use>
bool ReadInputs(ModbusStation& station, const arvel::Entries& inputs, int slot, int count,
                Use use) {
  XmlDocument input;
  input.Create(L"input");
  for (int i = 0; i < count; ++i) {
    if (!arvel::ReadElements(station, inputs.Start(slot, i), inputs.elements, *input.Root())) {
      return false;
    }
    use(i, *input.Root());
  }
  return true;
}

}  // namespace

QDWString& QDDriverDeviceArvel::SlotText(int kind, int options, QDWString& out, bool line_break) {
  const auto counts = [options](int high, int low) {
    return QDFormat(L" %d %s / %d %s", options >> 8 & 0x0F, QDLoadString(high), options & 0x0F,
                    QDLoadString(low));
  };
  switch (kind) {
    case kDigitalCard:
    case kAnalogCard:
      out = QDLoadString(kind == kDigitalCard ? 34373_text : 340_text);
      if (line_break) out += L'\r';
      return out += counts(33882_text, 33883_text);
    case kMemoryCard:
      return out = QDLoadString(34374_text);
    case kMixedCard:
      return out = counts(571_text, 541_text);
    default:
      return out = L"???";
  }
}

bool QDDriverDeviceArvel::HasMemoryCard() const {
  return std::ranges::any_of(slots_, [](const Slot& slot) { return slot.code == kMemoryCard; });
}

QDDateTimeSpan QDDriverDeviceArvel::Period() const {
  const int minutes = card_minutes_;
  return minutes > 0 ? QDDateTimeSpan(0, 0, minutes, 0, 0, 0) : QDModelDevice::Period();
}

bool QDDriverDeviceArvel::ReadSlotTable(QDDriverConnection& connection) {
  constexpr int kFirstSlot = 12004, kSlotRegisters = 6;
  ModbusStation station = Station(connection);
  if (!station.ReadToWriteBack(12000, 18)) return false;
  digital_card_ = analog_card_ = false;
  bool memory_card = false;
  for (int i = 0; i < kSlots; ++i) {
    int code = station.Register(kFirstSlot + i * kSlotRegisters);
    if (code > kMixedCard) code = kNoCard;
    if (code == kNoCard) KeepChannels(i, 0, 0, 0);
    // There is one memory at most.
    if (code == kMemoryCard && std::exchange(memory_card, true)) code = kNoCard;
    slots_[i].options = station.Register(kFirstSlot + i * kSlotRegisters + 1);
    slots_[i].code = code;
    slots_[i].read_pending = code != kNoCard;
  }
  // A memory card tells later what it stores. Until then the history is that of before.
  if (!memory_card) {
    OfferStdVariables(true);
    card_minutes_ = 0;
  }
  return true;
}

bool QDDriverDeviceArvel::PreparePolling(QDDriverConnection& connection) {
  for (int i = 0; i < kSlots; ++i) {
    if (!slots_[i].read_pending) continue;
    if (!ReadSlot(i, connection)) return false;
    slots_[i].read_pending = false;
    SetStatus(kStatusCommunicating);
    InvalidateDriverGUID();
  }
  return true;
}

bool QDDriverDeviceArvel::ReadSlot(int slot, QDDriverConnection& connection) {
  ModbusStation station = Station(connection);
  switch (SlotCode(slot)) {
    case kDigitalCard:
      return ReadSlotDigital(slot, station);
    case kAnalogCard:
      return ReadSlotAnalog(slot, station);
    case kMemoryCard:
      KeepChannels(slot, 0, 0, 0);
      return ReadSlotMemory(station);
    case kMixedCard:
      KeepChannels(slot, 0, std::min(SlotOptions(slot) >> 8, kOutputsOfMixedCard), 0);
      return true;
    default:
      return true;
  }
}

// The slot has the variables of so many channels. Which of its variables a digital input has, it
// tells itself.
void QDDriverDeviceArvel::KeepChannels(int slot, int inputs, int outputs, int analog_inputs) {
  for (int i = 0; i < kSlotChannels; ++i) {
    const int channel = slot * kSlotChannels + i;
    EnableVariable(kArvelOutput + channel, i < outputs);
    EnableVariable(kArvelAnalog + channel, i < analog_inputs);
    if (i >= analog_inputs) analog_decimals_[channel] = 0;
    if (i < inputs) continue;
    EnableVariable(kArvelDigital + channel, false);
    for (int kind : kCounterKinds) EnableVariable(kArvelCounter + channel + kind, false);
    counter_decimals_[channel] = 0;
  }
}

bool QDDriverDeviceArvel::ReadSlotDigital(int slot, ModbusStation& station) {
  digital_card_ = true;
  const int inputs = std::min(SlotOptions(slot) >> 8, kSlotChannels);
  KeepChannels(slot, inputs, SlotOptions(slot) & 0xFF, 0);
  return ReadInputs(station, arvel::kDigitalInputs, slot, inputs, [&](int i, const XmlNode& input) {
    DescribeInput(slot * kSlotChannels + i, input);
  });
}

void QDDriverDeviceArvel::DescribeInput(int channel, const XmlNode& input) {
  const bool counts = ReadInt(input.Value(L"factor")) != 0;
  Variable((counts ? kArvelCounter : kArvelDigital) + channel)
      ->SetTitleXml(
          ChannelTitle(Label(input, L"name"), counts ? 32065_text : 572_text, channel + 1));
  EnableVariable(kArvelDigital + channel, !counts);
  for (int kind : kCounterKinds) {
    if (counts) TakeUnits(*Variable(kArvelCounter + channel + kind), input);
    EnableVariable(kArvelCounter + channel + kind, counts);
  }
  counter_decimals_[channel] = counts ? Decimals(input) : 0;
  ShowDecimals(channel);
}

bool QDDriverDeviceArvel::ReadSlotAnalog(int slot, ModbusStation& station) {
  analog_card_ = true;
  const int inputs = std::min(SlotOptions(slot) >> 8, kSlotChannels);
  KeepChannels(slot, 0, 0, inputs);
  return ReadInputs(station, arvel::kAnalogInputs, slot, inputs, [&](int i, const XmlNode& input) {
    DescribeAnalogInput(slot * kSlotChannels + i, input);
  });
}

void QDDriverDeviceArvel::DescribeAnalogInput(int channel, const XmlNode& input) {
  CVariable& variable = *Variable(kArvelAnalog + channel);
  variable.SetTitleXml(ChannelTitle(Label(input, L"name"), 565_text, channel + 1));
  TakeUnits(variable, input);
  analog_decimals_[channel] = Decimals(input);
  ShowDecimals(channel);
}

// Those that the user chose, or else the card's.
void QDDriverDeviceArvel::ShowDecimals(int channel) {
  const auto shown = [channel](const auto& chosen, const auto& read) {
    return chosen[channel] < 0 ? read[channel].load() : chosen[channel].load();
  };
  CSingleLock lock(&mutex_, TRUE);
  Variable(kArvelAnalog + channel)
      ->SetUserUnits(0, shown(chosen_analog_decimals_, analog_decimals_));
  for (int kind : kCounterKinds) {
    Variable(kArvelCounter + channel + kind)
        ->SetUserUnits(0, shown(chosen_counter_decimals_, counter_decimals_));
  }
}

bool QDDriverDeviceArvel::ReadSlotMemory(ModbusStation& station) {
  constexpr int kRecordingPeriod = 11120;
  const auto read = [&station](int start, int count) {
    return station.ReadToWriteBack(start, count, kReadInputRegisters, arvel::kPace);
  };
  if (!read(kRecordingPeriod, 2)) return false;
  const int minutes = station.Register(kRecordingPeriod);
  if (!arvel::AskOrRestart(station, [&] { return read(arvel::kRecordedCount, 1); })) return false;
  std::vector<uint16_t> codes;
  if (!arvel::ReadRecordedCodes(station, station.Register(arvel::kRecordedCount), codes,
                                [] { return true; })) {
    return false;
  }
  UpdateStdVariablesFlag(&codes);
  card_minutes_ = minutes;
  return true;
}
