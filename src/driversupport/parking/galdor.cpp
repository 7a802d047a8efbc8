#include "driversupport/parking/galdor.h"

#include <cmath>

#include "driversupport/devices/common/model_tables.h"
#include "driversupport/devices/common/user_titles.h"
#include "driversupport/devices/common/variable_places.h"
#include "driversupport/parking/bus_rows.h"
#include "driversupport/parking/parking_connection.h"
#include "platform/system/threads.h"
#include "support/data_bytes.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

using namespace bus_command;

namespace {

using Galdor = QDDriverDeviceGaldor;

constexpr int kOneWayCounters = Galdor::kCounters / 2;
constexpr VariableRow kCounterRow[] = {PlainRow(L"CDP#", "34013#")};
constexpr VariableGroup kVariables[] = {
    {kDigitalInputRow, ValueKind::kInstant, 1, Galdor::kInputs},
    {kDigitalOutputRow, ValueKind::kInstant, 1, Galdor::kOutputs},
    {kCounterRow, ValueKind::kInstant, 1, Galdor::kCounters},
    {kTimeAndStatus},
};
enum Index {
  kFirstInput = PlaceOf(kVariables, L"DI#"),
  kFirstOutput = PlaceOf(kVariables, L"DO#"),
  kFirstCounter = PlaceOf(kVariables, L"CDP#"),
  kFirstBackward = kFirstCounter + kOneWayCounters,
};
constexpr DeviceModel kModel = {driver_type::kGaldor, 0x1C, {}, kVariables, {}};

// Firmwares.
constexpr int kFirstWithFastRates = 13, kFirstWithBothWays = 15, kFirstWithDirection = 16;

// What one pass asks for, in order. One-way counting ends before the last.
constexpr struct {
  int command;
  int first, count;  // variables
} kSteps[] = {{kReadInputs, kFirstInput, Galdor::kInputs},
              {kReadOutputs, kFirstOutput, Galdor::kOutputs},
              {kReadFirstCounters, kFirstCounter, kOneWayCounters},
              {kReadLastCounters, kFirstBackward, kOneWayCounters}};

// The channels of one kind, as the configuration has them.
constexpr struct Channels {
  const wchar_t* list;
  const wchar_t* tag;
  int first, count;  // variables
  int title;
} kChannelKinds[] = {{L"Inputs", L"Input", kFirstInput, Galdor::kInputs, 572_text},
                     {L"Outputs", L"Output", kFirstOutput, Galdor::kOutputs, 573_text},
                     {L"Counters", L"Counter", kFirstCounter, Galdor::kCounters, 34013_text}};
constexpr wchar_t kUsualState[] = L"NORMALLY_OPEN";

// While a controller is silent, its connection repeats what it told before.
bool HasNews(const QDDriverConnection& connection) {
  const auto* const controller = dynamic_cast<const QDDriverConnectionParking*>(&connection);
  return !controller || controller->HasNewModules();
}

int DefaultTitle(const Channels& kind, int number, bool both_ways) {
  if (kind.first != kFirstCounter || !both_ways) return kind.title;
  return number <= kOneWayCounters ? 34618_text : 34619_text;
}

// Dialogs store the title that they show, also one that nobody has changed.
bool IsDefaultTitle(const Channels& kind, int number, const QDWString& text) {
  return std::ranges::any_of(std::array{false, true}, [&](bool both_ways) {
    return text == QDFormat(QDLoadString(DefaultTitle(kind, number, both_ways)).Text(), number);
  });
}

}  // namespace

QDDriverDeviceGaldor::QDDriverDeviceGaldor() : QDParkingDevice(TheFamily()) {
  Variable(L"VDTTM")->SetValue(0);
  output_states_.fill(kUsualState);
}

QDParkingDevice::Family QDDriverDeviceGaldor::TheFamily() {
  static constexpr KnownModel kModels[] = {{35, nullptr}};
  return {TablesOf<kModel>(), BusStation::kNarrow, kModels, 3};
}

bool QDDriverDeviceGaldor::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDParkingDevice::VariableValueInfo(index, info) || index >= kFirstCounter) return false;
  info.enum_codes = {0, 1};
  info.enum_texts = {"<textId>IDS_00607</textId>", "<textId>IDS_00608</textId>"};
  return true;
}

bool QDDriverDeviceGaldor::CanSetBaudRate() const {
  return Firmware() == kUnknown || Firmware() >= kFirstWithFastRates;
}

bool QDDriverDeviceGaldor::CountsBothWays() const { return Variable(kFirstBackward)->Enabled(); }

int QDDriverDeviceGaldor::GenerateParkingSetup(std::vector<BYTE>& out) {
  const int length = QDParkingDevice::GenerateParkingSetup(out);
  out.push_back(CountsBothWays());
  return length + 1;
}

bool QDDriverDeviceGaldor::LoadCfg(const XmlNode& node) {
  const bool loaded = QDParkingDevice::LoadCfg(node);
  const CSingleLock lock(&mutex_, TRUE);
  for (const Channels& kind : kChannelKinds) {
    for (int number = 1; number <= kind.count; ++number) {
      const XmlNode* channel = node.NodeV(L"%s/%s?Num=%d?", kind.list, kind.tag, number);
      const QDWString text = channel ? channel->Value(L"Description") : QDWString();
      descriptions_[kind.first + number - 1] =
          text.IsEmpty() || IsDefaultTitle(kind, number, text) ? QDWString() : text;
      if (kind.first != kFirstOutput) continue;
      output_states_[number - 1] =
          channel ? channel->Value(L"State", kUsualState) : QDWString(kUsualState);
    }
  }
  UpdateTitles();
  return loaded;
}

bool QDDriverDeviceGaldor::SaveCfg(XmlNode& node) {
  const bool saved = QDParkingDevice::SaveCfg(node);
  const CSingleLock lock(&mutex_, TRUE);
  for (const Channels& kind : kChannelKinds) {
    XmlNode& list = NodeOrNew(node, kind.list);
    list.Reset();
    for (int number = 1; number <= kind.count; ++number) {
      const QDWString& description = descriptions_[kind.first + number - 1];
      const bool is_output = kind.first == kFirstOutput;
      if (description.IsEmpty() && !is_output) continue;
      XmlNode& channel = *list.NewChild(kind.tag);
      channel.SetValue(L"Num", number);
      if (is_output) channel.SetValue(L"State", output_states_[number - 1]);
      if (!description.IsEmpty()) channel.SetValue(L"Description", description);
    }
  }
  return saved;
}

// Under the driver's mutex.
void QDDriverDeviceGaldor::UpdateTitles() {
  for (const Channels& kind : kChannelKinds) {
    for (int number = 1; number <= kind.count; ++number) {
      const int index = kind.first + number - 1;
      Variable(index)->SetTitleXml(
          ChannelTitle(descriptions_[index], DefaultTitle(kind, number, both_way_titles_), number));
    }
  }
}

bool QDDriverDeviceGaldor::Start() {
  counted_at_ = 0;
  QDParkingDevice::Start();
  for (int i = 0; i < kCounters; ++i) SetNumber(kFirstCounter + i, 0);
  return true;
}

void QDDriverDeviceGaldor::Stop() {
  QDParkingDevice::Stop();
  counted_at_ = 0;
}

// Empty without an answer.
std::optional<bool> QDDriverDeviceGaldor::AskBothWays(QDDriverConnection& connection) {
  if (Firmware() < kFirstWithBothWays) return false;
  BusStation station = Station(connection);
  if (Firmware() >= kFirstWithDirection) {
    if (!station.Send(kReadNoDirection)) return std::nullopt;
    if (station.Reply()[0] != 0) return false;
  }
  if (!station.Send(kReadBothWays)) return std::nullopt;
  return station.Reply()[0] == 1;
}

bool QDDriverDeviceGaldor::Identified(QDDriverConnection& connection) {
  const std::optional<bool> both_ways = AskBothWays(connection);
  if (!both_ways) return false;
  step_ = 0;  // the step that was next may no longer exist
  const CSingleLock lock(&mutex_, TRUE);
  for (int index = kFirstBackward; index < kChannels; ++index) {
    *both_ways ? Variable(index)->Enable() : Variable(index)->Disable();
  }
  both_way_titles_ = *both_ways;
  UpdateTitles();
  return true;
}

int QDDriverDeviceGaldor::Work(QDDriverConnection& connection) {
  if (const std::optional<int> answer = PrepareWork(connection)) {
    step_ = 0;  // after a silence all counters are read before its status tells that it answers
    return *answer;
  }
  if (ForcePending()) WorkForceVariables(connection);
  BusStation station = Station(connection);
  if (!station.Send(kSteps[step_].command)) return CountFailure();
  DecodeStep(station.Reply(), IsBehindController(connection));
  if (++step_ < std::ssize(kSteps) - (CountsBothWays() ? 0 : 1)) return kCallAgain;
  if (HasNews(connection)) counted_at_ = GetTickCount();
  return CompletePass();
}

// A controller keeps the totals of the counters; the module itself tells the pulses since it was
// last asked.
void QDDriverDeviceGaldor::DecodeStep(const BYTE* reply, bool has_totals) {
  const CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; i < kSteps[step_].count; ++i) {
    const int index = kSteps[step_].first + i;
    if (index < kFirstCounter) {
      SetNumber(index, reply[0] >> i & 1);
    } else {
      SetNumber(index, has_totals ? GetBig32(reply + 4 * i) : Number(index) + reply[i]);
    }
  }
}

// The outputs' values follow when they are next read.
void QDDriverDeviceGaldor::WorkForceVariables(QDDriverConnection& connection) {
  constexpr int kOutputBits = 0x0F;  // switching one off also clears those above them
  BusStation station = Station(connection);
  if (!station.Send(kReadOutputs)) return;
  int outputs = station.Reply()[0];
  const auto taken = TakeForcedValues();
  for (const ForcedValue& forced : taken) {
    const int bit = 1 << (forced.index - kFirstOutput);
    outputs = Truncated(forced.value) != 0 ? outputs | bit : outputs & ~bit & kOutputBits;
  }
  if (station.Send(kWriteOutputs, outputs)) return;
  for (const ForcedValue& forced : taken) NotForced(forced, false);
}

bool QDDriverDeviceGaldor::ReadDeviceCfg(BusStation& station, int, int firmware, XmlNode& root,
                                         QDProgress& progress) {
  progress.SetPos(1);
  if (firmware < kFirstWithBothWays) return true;
  if (!station.Send(kReadBothWays)) return false;
  SetFlag(root, L"bothWayCounters", station.Reply()[0] != 0);
  progress.SetPos(2);
  if (firmware < kFirstWithDirection) return true;
  if (!station.Send(kReadNoDirection)) return false;
  root.SetValue(L"enableDirection", station.Reply()[0] != 0 ? L"F" : L"T");
  return true;
}

bool QDDriverDeviceGaldor::SetDeviceCfg(const QDDeviceCfg& cfg) {
  const XmlDocument& document = cfg.Document();
  if (!document.IsOK()) return false;
  const double firmware = std::round(10 * ReadDouble(document.Value(L"information/version")));
  const bool no_direction = document.Value(L"enableDirection") != L"T";
  const bool both_ways = document.Value(L"bothWayCounters") == L"T";
  return RequestWrite(2, [&](QDDriverConnection& connection, QDProgress& progress) {
    BusStation station = Station(connection);
    if (firmware >= kFirstWithDirection && !station.Send(kWriteNoDirection, no_direction)) {
      return false;
    }
    progress.SetPos(1);
    if (firmware >= kFirstWithBothWays && !station.Send(kWriteBothWays, both_ways)) return false;
    SetStatus(kStatusStarting);
    version_pending_ = true;
    return true;
  });
}
