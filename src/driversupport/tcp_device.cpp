#include "driversupport/tcp_device.h"

#include <algorithm>

bool QDDriverTCPDevice::AllowsLine(const XmlNode& node) {
  const QDWString kind = node.Value(L"Type");
  std::vector<QDWString> allowed;
  return kind != L"RS" && QDDriver::HasConnection(node.Value(L"Driver"), allowed) &&
         std::find(allowed.begin(), allowed.end(), kind) != allowed.end();
}
