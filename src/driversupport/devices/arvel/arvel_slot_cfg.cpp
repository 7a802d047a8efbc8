// The set-up of one card. Its document has "code" and "options" as the slot tells them, and the
// lists below, whose entries are found by their "num". That of a memory card has "cardSD",
// "maxVariables" and "variables".
#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/arvel/arvel_registers.h"
#include "driversupport/history/std_format.h"
#include "driversupport/variable_names.h"
#include "tools/texts/text_id.h"

namespace {

using Arvel = QDDriverDeviceArvel;
using namespace arvel;

constexpr int kAlarmsOfCard = 16;
constexpr uint16_t kDateCode = uint16_t{kStdUnsigned32} | kStdDate;
constexpr int kSettleTime = 1000;  // milliseconds between the last entry and the restart

struct List {
  const wchar_t* name;
  const wchar_t* entry;
  const Entries& entries;
  int count;
};

std::vector<List> ListsOf(int card, int options) {
  const int high = options >> 8 & 0x0F, low = options & 0x0F;
  const List alarms = {L"alarms", L"alarm", kAlarms, kAlarmsOfCard};
  switch (card) {
    case Arvel::kDigitalCard:
      return {alarms,
              {L"outputs", L"output", kDigitalOutputs, low},
              {L"inputs", L"input", kDigitalInputs, high}};
    case Arvel::kAnalogCard:
      return {{L"outputs", L"output", kAnalogOutputs, low},
              {L"inputs", L"input", kAnalogInputs, high}};
    case Arvel::kMixedCard:
      return {alarms,
              {L"outputsDigital", L"output", kDigitalOutputs, high},
              {L"outputsAnalog", L"output", kAnalogOutputs, low}};
    default:
      return {};
  }
}

void BeginProgress(QDProgress& progress, const std::vector<List>& lists) {
  int steps = 1;
  for (const List& list : lists) steps += list.count;
  progress.SetRange(0, steps);
  progress.SetPos(0);
}

bool ReadLists(ModbusStation& station, int slot, int card, const std::vector<List>& lists,
               XmlNode& root, QDProgress& progress) {
  BeginProgress(progress, lists);
  int step = 0;
  for (const List& list : lists) {
    XmlNode& parent = *root.NewChild(list.name);
    for (int i = 0; i < list.count; ++i) {
      XmlNode& entry = *parent.NewChild(list.entry);
      entry.SetValue(L"num", i);
      if (!ReadElements(station, list.entries.Start(slot, i), list.entries.elements, entry) ||
          !Reach(progress, ++step)) {
        return false;
      }
      // The analog outputs of this card are of one type only.
      if (card == Arvel::kMixedCard && entry.Node(L"type")) entry.SetValue(L"type", 0);
    }
  }
  return true;
}

bool WriteLists(ModbusStation& station, int slot, const std::vector<List>& lists,
                const XmlNode& root, QDProgress& progress) {
  BeginProgress(progress, lists);
  int step = 0;
  for (const List& list : lists) {
    for (int i = 0; i < list.count; ++i) {
      progress.SetPos(++step);
      const XmlNode* entry = root.NodeV(L"%s/%s?num=%d?", list.name, list.entry, i);
      if (!entry) continue;
      if (!WriteElements(station, list.entries.Start(slot, i), list.entries.elements, *entry)) {
        return false;
      }
      station.Pause(kPace);
    }
  }
  return true;
}

bool WriteRecordedCodes(ModbusStation& station, std::vector<uint16_t> codes, QDProgress& progress) {
  const int blocks = static_cast<int>(codes.size() + kCodesOfBlock - 1) / kCodesOfBlock;
  progress.SetRange(0, blocks + 2);
  if (!station.WriteRegisters(kRecordedCount, {LowWord(std::ssize(codes))})) return false;
  station.Pause(kPace);
  codes.resize(blocks * kCodesOfBlock);
  for (int i = 0; i < blocks; ++i) {
    progress.SetPos(i + 1);
    const auto block = std::span(codes).subspan(i * kCodesOfBlock, kCodesOfBlock);
    if (!station.WriteRegisters(kRecordedCodes + i * kCodesOfBlock, block)) return false;
    station.Pause(kPace);
  }
  return true;
}

}  // namespace

bool QDDriverDeviceArvel::GetDeviceSlotCfg(CDeviceSlotCfg& cfg) {
  return HasSlot(cfg.Slot()) &&
         RequestRead(1, [&](QDDriverConnection& connection, QDProgress& progress) {
           return Attempt(request_tries_, [&] {
             return !progress.Cancelled() && ReadDeviceSlotCfg(connection, cfg, progress);
           });
         });
}

bool QDDriverDeviceArvel::ReadDeviceSlotCfg(QDDriverConnection& connection, CDeviceSlotCfg& cfg,
                                            QDProgress& progress) {
  const int card = SlotCode(cfg.Slot()), options = SlotOptions(cfg.Slot());
  if (card == kNoCard) return false;
  cfg.Reset();
  XmlNode& root = *cfg.Document().Root();
  root.SetValue(L"code", card);
  root.SetValue(L"options", options);
  ModbusStation station = Station(connection);
  return card == kMemoryCard
             ? ReadDeviceSlotMemoryCfg(station, root, progress)
             : ReadLists(station, cfg.Slot(), card, ListsOf(card, options), root, progress);
}

bool QDDriverDeviceArvel::ReadDeviceSlotMemoryCfg(ModbusStation& station, XmlNode& root,
                                                  QDProgress& progress) {
  constexpr int kCardSize = 18527, kOtherSteps = 4;
  constexpr Element kStatus[] = {{L"cardSD/status"}};
  constexpr Element kSize[] = {{L"cardSD/size"}, {L"cardSD/free"}, {L"", Form::kUnused, 4}};
  progress.SetRange(0, kMostCodes + kOtherSteps);
  if (!ReadElements(station, kCardStatus, kStatus, root, kPace) || !Reach(progress, 1) ||
      !ReadElements(station, kCardSize, kSize, root, kPace) || !Reach(progress, 2)) {
    return false;
  }
  root.SetValue(L"maxVariables", kMostCodes - 1);
  std::vector<uint16_t> codes;
  const auto go_on = [&] { return Reach(progress, kOtherSteps + static_cast<int>(codes.size())); };
  if (!station.ReadToWriteBack(kRecordedCount, 1, 4, kPace) ||
      !ReadRecordedCodes(station, station.Register(kRecordedCount), codes, go_on)) {
    return false;
  }
  XmlNode& variables = *root.NewChild(L"variables");
  for (uint16_t code : codes) {
    const int index = StdCode2VarIndex(code & kStdCodeMask);
    if ((code & kStdTypeMask) == kNotStored || index < 0) continue;
    const QDWString name = JoinDriverVariable(Name(), Variable(index)->Name());
    variables.NewChild(L"variable")->SetValue(name);
  }
  return true;
}

bool QDDriverDeviceArvel::SetDeviceSlotCfg(CDeviceSlotCfg& cfg) {
  const XmlDocument& document = cfg.Document();
  if (!HasSlot(cfg.Slot()) || !CanRequest()) return false;
  if (SlotCode(cfg.Slot()) == kMemoryCard && !document.Node(L"variables")) return false;
  for (const List& list : ListsOf(SlotCode(cfg.Slot()), 0)) {
    if (!document.Node(list.name)) return false;
  }
  const bool changes_records = document.Value(L"stdChanged") == L"T";
  if (changes_records && download_turn_ == kRecords) StopDownload();
  return RequestWrite(1, [&](QDDriverConnection& connection, QDProgress& progress) {
    const auto write = [&] { return WriteDeviceSlotCfg(connection, cfg, progress); };
    return Attempt(request_tries_, write);
  });
}

bool QDDriverDeviceArvel::WriteDeviceSlotCfg(QDDriverConnection& connection, CDeviceSlotCfg& cfg,
                                             QDProgress& progress) {
  const int slot = cfg.Slot(), card = SlotCode(slot);
  const XmlNode& root = *cfg.Document().Root();
  const XmlNode* variables = root.Node(L"variables");
  ModbusStation station = Station(connection);
  const bool written =
      card == kMemoryCard
          ? variables && WriteRecordedCodes(station, RecordedCodes(*variables), progress)
          : HasSlot(slot) &&
                WriteLists(station, slot, ListsOf(card, SlotOptions(slot)), root, progress);
  if (!written) return false;
  station.Pause(kSettleTime);
  if (!station.ApplySettings()) return false;
  slots_[slot].read_pending = true;
  // What the card records from now on is another file, however long it is.
  if (root.Value(L"stdChanged") == L"T") schedules_[kRecords].Restart();
  return true;
}

// The date, and those of the variables that are this device's and can be stored.
std::vector<uint16_t> QDDriverDeviceArvel::RecordedCodes(const XmlNode& variables) {
  std::vector<uint16_t> codes = {kDateCode};
  for (const XmlNode* entry : variables.Childs()) {
    QDWString device, name;
    SplitDriverVariable(entry->Value(), device, name);
    const CVariable* variable = device == Name() ? Variable(name.Text()) : nullptr;
    if (variable && variable->Enabled() && variable->Stored() && codes.size() < kMostCodes) {
      codes.push_back(variable->StdType() | variable->StdCode());
    }
  }
  return codes;
}
