#include "driversupport/tcp_device.h"

#include <algorithm>

#include "support/driver_catalogue.h"

bool QDDriverTCPDevice::AllowsLine(const XmlNode& node) {
  const QDWString kind = node.Value(L"Type"), model = node.Value(L"Driver");
  std::vector<QDWString> allowed;
  return kind != L"RS" && QDDriver::HasConnection(CatalogueWord(model), allowed) &&
         std::find(allowed.begin(), allowed.end(), kind) != allowed.end();
}
