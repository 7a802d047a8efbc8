#include "driversupport/parking/ilvane.h"

#include "driversupport/devices/common/model_tables.h"
#include "driversupport/devices/common/variable_places.h"
#include "driversupport/parking/bus_rows.h"
#include "support/driver_types.h"
#include "support/value.h"
#include "tools/xml/xml_nodes.h"

using namespace bus_command;

namespace {

constexpr int kSlots = QDDriverDeviceIlvane::kSlots;

constexpr VariableRow kSlotRows[] = {
    ShownNumberRow(L"VALUE#", "32065#"),
    OfferedFor(0, PlainRow(L"ARROW#", "34543#")),
    OfferedFor(0, PlainRow(L"COLOR#", "34544#")),
};
constexpr VariableRow kOwnRows[] = {kBrightnessRow};
constexpr VariableGroup kVariables[] = {
    {kSlotRows, ValueKind::kInstant, 1, kSlots}, {kOwnRows}, {kTimeAndStatus}};
enum Index {
  kFirstValue = PlaceOf(kVariables, L"VALUE#"),
  kFirstArrow = PlaceOf(kVariables, L"ARROW#"),
  kBright = PlaceOf(kVariables, L"BRIGHT"),
};
constexpr DeviceModel kModel = {driver_type::kTalvery, 0x1C, {}, kVariables, {}};

constexpr int kModelCode = 55;
constexpr int kLargestNumber = 9999;

constexpr int kCross = 1;
constexpr const wchar_t* kGlyphs[QDDriverDeviceIlvane::kSymbols] = {
    L"0000000000000000", L"8142241818244281", L"1038541010101010", L"000402FF02040000",
    L"1010101010543810", L"002040FF40200000", L"10385410121F1210", L"081C2A0848F84808",
    L"10121F1210543810", L"0848F848082A1C08"};

constexpr struct {
  const wchar_t* text;
  int code;
} kColours[] = {{L"00FF00", 32}, {L"FF0000", 64}, {L"0000FF", 128}};

bool IsSymbol(int symbol) { return symbol >= 0 && symbol < std::ssize(kGlyphs); }

}  // namespace

const wchar_t* QDDriverDeviceIlvane::Glyph(int symbol) {
  return kGlyphs[IsSymbol(symbol) ? symbol : 0];
}

QDDriverDeviceIlvane::QDDriverDeviceIlvane()
    : QDParkingDisplay(TheFamily(), kSlots), maximum_(kLargestNumber) {}

QDParkingDevice::Family QDDriverDeviceIlvane::TheFamily() {
  static constexpr KnownModel kModels[] = {{kModelCode, L"Talvery"}};
  return {TablesOf<kModel>(), BusStation::kNarrow, kModels, 2};
}

bool QDDriverDeviceIlvane::CanSetBaudRate() const { return Model() == kModelCode; }

bool QDDriverDeviceIlvane::IsText(unsigned index) {
  return index >= kFirstArrow && index < kBright;
}

bool QDDriverDeviceIlvane::ReadLast(unsigned index, QDValue& last, bool& is_present) {
  if (!IsText(index)) return QDParkingDisplay::ReadLast(index, last, is_present);
  const CSingleLock lock(&mutex_, TRUE);
  const QDWString& text = texts_[index - kFirstArrow];
  is_present = !text.IsEmpty();
  is_present ? last.SetString(text) : last.SetNumeric(0);
  return true;
}

bool QDDriverDeviceIlvane::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDParkingDisplay::VariableValueInfo(index, info)) return false;
  if (index < kFirstArrow) info.maximum = kLargestNumber;
  if (index == kBright) info.maximum = 100;
  return true;
}

void QDDriverDeviceIlvane::Colour::Set(const QDWString& colour) {
  text = colour;
  for (const auto& known : kColours) {
    if (colour == known.text) code = known.code;
  }
}

bool QDDriverDeviceIlvane::LoadCfg(const XmlNode& node) {
  constexpr int kLargestByDigits[] = {0, 9, 99, 999, kLargestNumber};
  const bool loaded = QDParkingDisplay::LoadCfg(node);
  maximum_ = kLargestByDigits[std::clamp(ReadInt(node.Value(L"numDigits", L"4")), 0, 4)];
  const CSingleLock lock(&mutex_, TRUE);
  slots_ = {};
  if (const XmlNode* counters = node.Node(L"Counters")) UpdateCountersCfg(*counters);
  return loaded;
}

void QDDriverDeviceIlvane::UpdateCountersCfg(const XmlNode& counters) {
  const CSingleLock lock(&mutex_, TRUE);
  for (const XmlNode* counter : ChildrenAt(&counters, L"", L"Counter")) {
    const int number = ReadInt(counter->Value(L"Num"));
    const int symbol = ReadInt(counter->Value(L"Symbol"));
    const int zero_symbol = ReadInt(counter->Value(L"ZeroSymbol"));
    if (number < 0 || number >= kSlots || !IsSymbol(symbol) || !IsSymbol(zero_symbol)) continue;
    CounterSlot& slot = slots_[number];
    slot.symbol = symbol;
    slot.zero_symbol = zero_symbol;
    slot.colour.Set(counter->Value(L"SymbolColor"));
    slot.zero_colour.Set(counter->Value(L"ZeroSymbolColor"));
  }
}

bool QDDriverDeviceIlvane::SaveCfg(XmlNode& node) {
  const bool saved = QDParkingDisplay::SaveCfg(node);
  node.SetValue(L"numDigits", maximum_ <= 99 ? 2 : maximum_ > 999 ? 4 : 3);
  WriteCounters(node);
  return saved;
}

void QDDriverDeviceIlvane::WriteCounters(XmlNode& parent) {
  parent.Erase(L"Counters");
  XmlNode& counters = *parent.NewChild(L"Counters");
  const CSingleLock lock(&mutex_, TRUE);
  for (int number = 0; const CounterSlot& slot : slots_) {
    XmlNode& counter = *counters.NewChild(L"Counter");
    counter.SetValue(L"Num", number++);
    counter.SetValue(L"Symbol", slot.symbol);
    counter.SetValue(L"ZeroSymbol", slot.zero_symbol);
    counter.SetValue(L"SymbolColor", slot.colour.text);
    counter.SetValue(L"ZeroSymbolColor", slot.zero_colour.text);
  }
}

bool QDDriverDeviceIlvane::Start() {
  {
    const CSingleLock lock(&mutex_, TRUE);
    texts_ = {};
  }
  return QDParkingDisplay::Start();
}

int QDDriverDeviceIlvane::Work(QDDriverConnection& connection) {
  if (const std::optional<int> answer = PrepareWork(connection)) return *answer;
  if (!Station(connection).Send(kIdentify)) return CountFailure();
  std::array<int, kSlots> places;
  for (int slot = 0; slot < kSlots; ++slot) {
    const std::optional<int> free = FreePlaces(slot);
    if (!free) {  // one message tells all slots
      for (const ForcedValue& forced : TakeForcedValues()) {
        if (forced.index == kBright) ForceBrightness(connection, forced);
      }
      return CompletePass();
    }
    places[slot] = *free;
  }
  std::array<BYTE, kSlots> symbols;
  for (int slot = 0; slot < kSlots; ++slot) {
    AskToForce(kFirstValue + slot, places[slot]);
    symbols[slot] = Present(slot, places[slot]);
  }
  WorkForceVariables(connection, symbols);
  return CompletePass();
}

BYTE QDDriverDeviceIlvane::Present(int number, int places) {
  const CSingleLock lock(&mutex_, TRUE);
  const CounterSlot& slot = slots_[number];
  const int symbol = places == 0 && slot.zero_symbol == 0 ? kCross : slot.symbol;
  const Colour& colour = places == 0 ? slot.zero_colour : slot.colour;
  texts_[number] = Glyph(symbol);
  texts_[kSlots + number] = colour.text;
  return static_cast<BYTE>(slot.symbol == 0 ? 0 : colour.code | symbol);
}

void QDDriverDeviceIlvane::WorkForceVariables(QDDriverConnection& connection,
                                              const std::array<BYTE, kSlots>& symbols) {
  // Forced values come in the order of their indexes: those of the slots first, all of which were
  // just asked for.
  const auto forced = TakeForcedValues();
  std::vector<BYTE> data;
  for (int slot = 0; slot < kSlots; ++slot) {
    data.push_back(symbols[slot]);
    AppendDigits(data, forced[slot].value, maximum_);
  }
  const bool sent = Station(connection).Send(kShowSlots, data);
  for (int slot = 0; slot < kSlots; ++slot) Settle(forced[slot], sent);
  if (forced.back().index == kBright) ForceBrightness(connection, forced.back());
}

bool QDDriverDeviceIlvane::ReadDeviceCfg(BusStation& station, int, int, XmlNode& root,
                                         QDProgress& progress) {
  WriteCounters(root);
  if (!ReadBrightness(station, root)) return false;
  progress.SetPos(1);
  if (!station.Send(kReadRefresh)) return false;
  root.SetValue(L"refresh/value", int{station.Reply()[0]});
  return true;
}

bool QDDriverDeviceIlvane::SetDeviceCfg(const QDDeviceCfg& cfg) {
  const int brightness = CfgValue(cfg, L"brightness");
  if (!IsBrightness(brightness) || !cfg.Document().Node(L"refresh")) return false;
  return RequestWrite(2, [&](QDDriverConnection& connection, QDProgress& progress) {
    BusStation station = Station(connection);
    if (!station.SendBrightness(brightness)) return false;
    progress.SetPos(1);
    return station.Send(kWriteRefresh, CfgValue(cfg, L"refresh"));
  });
}
