// What each driver type allows, before any driver of it exists.
#include <ranges>

#include "driversupport/device.h"
#include "driversupport/driver.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"

using namespace driver_type;

namespace {

bool Allows(const wchar_t* type, CDriverInfo::Allowed what) {
  return (DriverInfo(type).allowed & what) != 0;
}

// Pairs that our own windows treat otherwise than the catalogue says. Remote editors go by the
// catalogue.
constexpr struct {
  std::wstring_view parent, child;
  bool offered;
} kInWindows[] = {
    {kComUdp, kArvelTCP, false}, {kXarel, kCO, false},      {kXarel, kGaldor, false},
    {kZephan, kCO, false},       {kZephan, kGaldor, false}, {kZephan, kTamrik, true},
    {kElmara, kCO, false},
};

bool IsOffered(const CDriverInfo& parent, const CDriverInfo& child) {
  for (const auto& one : kInWindows) {
    if (one.parent == parent.type && one.child == child.type) return one.offered;
  }
  return child.MostBelow(parent) > 0;
}

}  // namespace

bool QDDriver::CanSelected(const wchar_t* type) { return Allows(type, CDriverInfo::kSelect); }
bool QDDriver::HasConfig(const wchar_t* type) { return Allows(type, CDriverInfo::kSetUp); }
bool QDDriver::CanAuthentifiedForced(const wchar_t* type) {
  return Allows(type, CDriverInfo::kAskToForce);
}
bool QDDriver::CanAuthentifiedConfig(const wchar_t* type) {
  return Allows(type, CDriverInfo::kAskToSetUp);
}
bool QDDriverDevice::CanModifyStNum(const wchar_t* type) {
  return Allows(type, CDriverInfo::kChangeStation);
}
int QDDriver::MinStNum(const wchar_t* type) { return DriverInfo(type).stations.lowest; }
int QDDriver::MaxStNum(const wchar_t* type) { return DriverInfo(type).stations.highest; }

bool QDDriver::CanHasChilds(const wchar_t* type, const wchar_t*, std::vector<QDWString>& children) {
  const CDriverInfo& parent = DriverInfo(type);
  for (const CDriverInfo& child : DriverCatalogue(false)) {
    if (IsOffered(parent, child)) children.emplace_back(child.type);
  }
  return parent.carries != CDriverInfo::kNoLine;
}
bool QDDriver::CanHasChilds(const XmlNode& driver_node, std::vector<QDWString>& children) {
  return CanHasChilds(driver_node.Value(L"Driver"), driver_node.Value(L"Type"), children);
}
bool QDDriver::HasConnection(const wchar_t* type, std::vector<QDWString>& connections) {
  const std::wstring_view own_lines = DriverInfo(type).own_lines;
  for (const auto line : std::views::split(own_lines, L' ')) {
    connections.emplace_back(std::wstring_view(line.begin(), line.end()));
  }
  return !own_lines.empty();
}
