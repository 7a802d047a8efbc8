#include "driversupport/parking/harrow.h"

#include "driversupport/devices/common/model_tables.h"
#include "driversupport/devices/common/variable_places.h"
#include "driversupport/parking/bus_rows.h"
#include "platform/system/threads.h"
#include "support/driver_types.h"

using namespace bus_command;

namespace {

constexpr VariableRow kRows[] = {ShownNumberRow(L"VALUE", "32110"), kBrightnessRow};
constexpr VariableGroup kVariables[] = {{kRows}, {kTimeAndStatus}};
enum Index { kValue = PlaceOf(kVariables, L"VALUE"), kBright = PlaceOf(kVariables, L"BRIGHT") };
constexpr DeviceModel kModel = {driver_type::kHarrow, 0x1C, {}, kVariables, {}};

constexpr int kFirstWithSetup = 14;  // firmware
constexpr int kDigits = 4;
constexpr DWORD kTellAgainMs = 300'000;

}  // namespace

QDDriverDeviceHarrow::QDDriverDeviceHarrow() : QDParkingDisplay(TheFamily(), 1) {}

QDParkingDevice::Family QDDriverDeviceHarrow::TheFamily() {
  static constexpr KnownModel kModels[] = {{kHarrock, L"Harrock"},
                                           {kHarrowin, L"Harrowin"},
                                           {kHarrowel, L"Harrowel"},
                                           {kHarrune, L"Harrune"}};
  return {TablesOf<kModel>(), BusStation::kNarrow, kModels, 1};
}

bool QDDriverDeviceHarrow::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDParkingDisplay::VariableValueInfo(index, info)) return false;
  if (index == kBright) info.maximum = 100;
  if (index == kValue) info.maximum = LargestNumber();
  return true;
}

int QDDriverDeviceHarrow::LargestNumber() const {
  const int model = Model();
  return model == kHarrock || model == kHarrowin ? 999 : model == kHarrowel ? 99 : 9999;
}

bool QDDriverDeviceHarrow::CanSetBaudRate() const {
  const int model = Model();
  return model == kUnknown ||
         ((model == kHarrowin || model == kHarrowel) && Firmware() >= kFirstWithSetup);
}

int QDDriverDeviceHarrow::Work(QDDriverConnection& connection) {
  if (const std::optional<int> answer = PrepareWork(connection)) return *answer;
  // A controller knows without asking the display whether it is there.
  const int poll = IsBehindController(connection) ? kReadState : kIdentify;
  if (!Station(connection).Send(poll)) return CountFailure();
  // Without power it forgets its number, and nobody notices some seconds of that.
  const bool may_have_forgotten = !IsHeard() || GetTickCount() - told_at_ >= kTellAgainMs;
  const std::optional<int> places = FreePlaces(0);
  if (places && (may_have_forgotten || !HasValue(kValue) || Number(kValue) != *places)) {
    AskToForce(kValue, *places);
    told_at_ = GetTickCount();
  }
  if (ForcePending()) WorkForceVariables(connection);
  return CompletePass();
}

void QDDriverDeviceHarrow::WorkForceVariables(QDDriverConnection& connection) {
  for (const ForcedValue& forced : TakeForcedValues()) {
    if (forced.index == kBright) {
      ForceBrightness(connection, forced);
      continue;
    }
    std::vector<BYTE> data = {kDigits};
    AppendDigits(data, forced.value, LargestNumber());
    Settle(forced, Station(connection).Send(kShowNumber, data));
  }
}

bool QDDriverDeviceHarrow::ReadDeviceCfg(BusStation& station, int, int firmware, XmlNode& root,
                                         QDProgress&) {
  return firmware < kFirstWithSetup || ReadBrightness(station, root);
}

bool QDDriverDeviceHarrow::SetDeviceCfg(const QDDeviceCfg& cfg) {
  const int brightness = CfgValue(cfg, L"brightness");
  if (Firmware() < kFirstWithSetup || !IsBrightness(brightness)) return false;
  return RequestWrite(1, [&](QDDriverConnection& connection, QDProgress&) {
    return Station(connection).SendBrightness(brightness);
  });
}
