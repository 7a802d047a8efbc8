#include "driversupport/tcp_device.h"

#include <algorithm>

#include "support/driver_types.h"

bool QDDriverTCPDevice::AllowsLine(const XmlNode& node) {
  const QDWString kind = node.Value(L"Type");
  QDWString model = node.Value(L"Driver");
  if (model == L"KESTROM") model = driver_type::kKestrom;  // configurations have both
  std::vector<QDWString> allowed;
  return kind != L"RS" && QDDriver::HasConnection(model, allowed) &&
         std::find(allowed.begin(), allowed.end(), kind) != allowed.end();
}
