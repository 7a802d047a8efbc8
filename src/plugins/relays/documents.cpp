#include "plugins/relays/documents.h"

#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "tools/texts/text_id.h"

namespace relay {

QDText ChannelCaption(const XmlNode* device, int channel) {
  const QDWString description = Description(device, channel);
  return description.IsEmpty() ? TextId(32147_text, channel) : QDText(description);
}

std::vector<int> ChannelsAsked(const Parameters& parameters) {
  constexpr std::wstring_view kName = L"ch=";
  std::vector<int> channels;
  for (const QDWString& parameter : parameters) {
    if (!parameter.View().starts_with(kName)) continue;
    channels.push_back(ReadInt(parameter.Text() + kName.size()));
  }
  return channels;
}

namespace {

constexpr Documents kLogging{.screen = LoggingScreen,
                             .selection = LoggingSelection,
                             .support_values = LoggingSupportValues,
                             .read_setup = ReadLoggingSetup,
                             .write_setup = WriteLoggingSetup};
const PluginDocuments kOstrakDocuments(QDDriverDeviceOstrak::GetThisClass(), kLogging);
const PluginDocuments kPelmarDocuments(QDDriverDevicePelmar::GetThisClass(), kLogging);

const PluginDocuments kQuenbyDocuments(QDDriverDeviceQuenby::GetThisClass(),
                                       {.screen = QuenbyScreen,
                                        .selection = QuenbySelection,
                                        .support_values = QuenbySupportValues,
                                        .read_setup = ReadQuenbySetup,
                                        .write_setup = WriteQuenbySetup});

const PluginDocuments kRastelDocuments(QDDriverDeviceRastel::GetThisClass(),
                                       {.screen = RastelScreen,
                                        .selection = RastelSelection,
                                        .support_values = RastelSupportValues,
                                        .read_setup = ReadRastelSetup,
                                        .write_setup = WriteRastelSetup});

}  // namespace
}  // namespace relay
