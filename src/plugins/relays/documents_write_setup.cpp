// The way of a posted form to a relay's channel.
#include "driversupport/devices/protection/ostrak.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "driversupport/variable_names.h"
#include "plugins/relays/posted_form.h"
#include "tools/posted_number.h"
#include "tools/xml/xml_nodes.h"

namespace relay {

PostedForm::PostedForm(const wchar_t* relay, const Parameters& parameters,
                       const XmlDocument& posted) {
  if (const std::vector<int> asked = ChannelsAsked(parameters); !asked.empty()) {
    channel_ = asked.back();
  }
  for (const XmlNode* variable : ChildrenAt(posted.Root(), L"", L"variable")) {
    QDWString filter, parameter, device, field;
    SplitFilterDriverVariable(variable->Value(L"id"), filter, parameter, device, field);
    if (device == relay && filter.View().starts_with(kFieldPrefix) &&
        ReadInt(filter.Text() + kFieldPrefix.size()) == channel_) {
      texts_[field] = variable->Value(L"value");
    }
  }
}

std::optional<int> PostedForm::Get(const wchar_t* field, int highest) const {
  if (!Has(field)) return std::nullopt;
  const std::optional<double> value = ReadPostedNumber(texts_.at(field));
  if (!value || *value < 0 || *value > highest) return std::nullopt;
  return static_cast<int>(*value);
}

// Milliamperes and milliseconds.
bool WriteLoggingSetup(QDDriver* driver, Parameters& parameters, const XmlDocument& posted) {
  const PostedForm form(driver->Name(), parameters, posted);
  const auto threshold = form.Get(kThresholdField);
  const auto delay = form.Get(kDelayField);
  const auto delay_off = form.Get(kDelayOffField);
  if (!threshold || !delay) return false;
  if (HasWorkModes(*driver) && form.Has(kDelayOffField) && !delay_off) return false;
  QDLoggingRelay::CChannelCfg cfg(form.Channel());
  cfg.SetThreshold(*threshold);
  cfg.SetDelay(*delay);
  cfg.SetDelayOFF(delay_off ? *delay_off : -1);
  return static_cast<QDLoggingRelay*>(driver)->ServiceWriteChannel(cfg);
}

// Rows of the driver's tables.
bool WriteQuenbySetup(QDDriver* driver, Parameters& parameters, const XmlDocument& posted) {
  const PostedForm form(driver->Name(), parameters, posted);
  const auto threshold = form.Get(kThresholdField, UINT8_MAX);
  const auto delay = form.Get(kDelayField, UINT8_MAX);
  if (!threshold || !delay) return false;
  QDDriverDeviceQuenby::CChannelCfg cfg(form.Channel());
  cfg.SetThresholdIndex(static_cast<uint8_t>(*threshold));
  cfg.SetDelayIndex(static_cast<uint8_t>(*delay));
  return static_cast<QDDriverDeviceQuenby*>(driver)->ServiceWriteChannel(cfg);
}

bool WriteRastelSetup(QDDriver* driver, Parameters& parameters, const XmlDocument& posted) {
  const PostedForm form(driver->Name(), parameters, posted);
  const auto threshold = form.Get(kThresholdField);
  const auto delay = form.Get(kDelayField);
  if (form.Channel() != 1 || !threshold || !delay) return false;
  QDDriverDeviceRastel::CDeviceCfg cfg;
  cfg.SetFiredCurrent(static_cast<uint16_t>(*threshold));
  cfg.SetFiredDelay(static_cast<uint16_t>(*delay));
  return static_cast<QDDriverDeviceRastel*>(driver)->ServiceWriteChannel(cfg);
}

}  // namespace relay
