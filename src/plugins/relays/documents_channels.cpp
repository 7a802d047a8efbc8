#include "driversupport/devices/protection/ostrak.h"
#include "plugins/relays/channels.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace relay {

QDWString Code(const wchar_t* family, int channel) { return QDFormat(L"%s%d", family, channel); }

QDWString Description(const XmlNode* device, int channel) {
  const XmlNode* node = device ? device->NodeV(L"Channels/Channel?Num=%d?", channel) : nullptr;
  const QDWString description = node ? node->Value(L"Description") : QDWString();
  const bool usual = description == QDFormat(QDLoadString(32147_text).Text(), channel);
  return usual ? QDWString() : description;
}

bool HasWorkModes(const QDDriver& driver) {
  return dynamic_cast<const QDDriverDeviceOstrak*>(&driver) != nullptr;
}

std::span<const int> DelaysOf(int work_mode) {
  const std::span<const int> all = QDLoggingRelay::kDelays;
  return work_mode != 0 ? all : all.first(all.size() - 1);
}

int DelayName(int delay) { return delay == 1 ? 32171_text : delay == 2 ? 32148_text : 0; }

}  // namespace relay
