#include "plugins/common/bus_search.h"

#include "support/driver_types.h"
#include "system/trial_drivers.h"

using namespace driver_type;

namespace {

constexpr int kRates[] = {19200, 9600, 4800};
constexpr int kTries = 3;  // at each
constexpr int kStepsOfAProbe = kTries * std::size(kRates);

bool IsBusLine(std::wstring_view type) {
  constexpr const wchar_t* kLines[] = {kComParking, kComUdp, kComSerial, kComGenericUdp,
                                       kComGenericTcp};
  return std::ranges::count(kLines, type) > 0;
}

// The bar moves on from `position` with each try that fails.
bool Probe(QDProgress& progress, int& position, QDDriverConnection& line, QDDriverDevice& device) {
  for (const int rate : kRates) {
    line.SetOutput(rate, 8, 0, 0);
    for (int i = 0; i < kTries; ++i) {
      if (device.ReadVersion(line, false)) return true;
      if (progress.Cancelled()) return false;
      progress.SetPos(++position);
    }
  }
  return false;
}

}  // namespace

std::set<int> SearchBus(QDProgress& progress, const XmlNode& connection, const wchar_t* type,
                        std::span<const std::optional<int>> addresses) {
  XmlDocument node;
  node.Create(L"Device");
  for (const wchar_t* key : {L"Driver", L"Name"}) node.Root()->SetValue(key, type);
  // It outlives the line, which may have it as a child.
  const TrialDriver<QDDriverDevice> device = NewTrialDevice(*node.Root());
  const TrialDriver<QDDriver> parent = NewTrialParent(connection);
  auto* line = dynamic_cast<QDDriverConnection*>(parent.get());
  const bool is_sensor_or_module =
      std::wstring_view(type) == kCadwel || std::wstring_view(type) == kGaldor;
  if (!device || !line || (is_sensor_or_module && !IsBusLine(line->Class())) || !line->Open())
    return {};
  // A controller speaks only for the devices that it knows.
  if (is_sensor_or_module && std::wstring_view(line->Class()) == kComParking)
    line->Add(device.get());

  const auto count = std::ranges::count_if(addresses, &std::optional<int>::has_value);
  progress.SetRange(0, static_cast<int>(count) * kStepsOfAProbe + 1);
  std::set<int> found;
  int position = 0;
  for (const std::optional<int>& address : addresses) {
    if (!address || progress.Cancelled()) continue;
    node.Root()->SetValue(L"StNum", *address);
    device->LoadCfg(*node.Root());
    device->Start();
    if (Probe(progress, position, *line, *device)) found.insert(*address);
  }
  return found;
}
