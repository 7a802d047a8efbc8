// The way of a posted form to a relay's channel.
#include "driversupport/devices/ostrak.h"
#include "driversupport/devices/quenby.h"
#include "driversupport/devices/rastel.h"
#include "driversupport/variable_names.h"
#include "plugins/relays/documents.h"
#include "tools/xml_nodes.h"

namespace relay {
namespace {

// What a form says of one channel. The drivers check the channel, and the values against their
// tables.
class PostedChannel {
 public:
  PostedChannel(const QDDriver& driver, const Parameters& parameters, const XmlDocument& posted) {
    if (const std::vector<int> asked = ChannelsAsked(parameters); !asked.empty()) {
      number_ = asked.back();
    }
    for (const XmlNode* variable : ChildrenAt(posted.Root(), L"", L"variable")) {
      QDWString filter, parameter, device, field;
      SplitFilterDriverVariable(variable->Value(L"id"), filter, parameter, device, field);
      if (device == driver.Name() && filter.View().starts_with(kFieldPrefix) &&
          ReadInt(filter.Text() + kFieldPrefix.size()) == number_) {
        texts_[field] = variable->Value(L"value");
      }
    }
  }

  int Number() const { return number_; }
  bool Has(const wchar_t* field) const { return texts_.contains(field); }

  // Cut to a whole number. Nothing when it is missing, no number, or more than a Value can hold:
  // taken for 0, it could switch a channel off.
  template <typename Value>
  std::optional<Value> Get(const wchar_t* field) const {
    if (!Has(field)) return std::nullopt;
    const wchar_t *const text = texts_.at(field), *end = text;
    const double value = std::trunc(ReadDouble(text, &end));
    const bool is_number =
        end != text && std::wstring_view(end).find_first_not_of(L" \t\r\n") == std::wstring::npos;
    if (!is_number || !(value >= 0 && value <= std::numeric_limits<Value>::max())) {
      return std::nullopt;
    }
    return static_cast<Value>(value);
  }

 private:
  int number_ = -1;
  std::map<QDWString, QDWString> texts_;  // by field
};

}  // namespace

// Milliamperes and milliseconds.
bool WriteLoggingSetup(QDDriver* driver, Parameters& parameters, const XmlDocument& posted) {
  const PostedChannel form(*driver, parameters, posted);
  const auto threshold = form.Get<uint16_t>(kThresholdField);
  const auto delay = form.Get<uint16_t>(kDelayField);
  const auto delay_off = form.Get<uint16_t>(kDelayOffField);
  if (!threshold || !delay) return false;
  if (HasWorkModes(*driver) && form.Has(kDelayOffField) && !delay_off) return false;
  QDLoggingRelay::CChannelCfg cfg(form.Number());
  cfg.SetThreshold(*threshold);
  cfg.SetDelay(*delay);
  cfg.SetDelayOFF(delay_off ? *delay_off : -1);
  return static_cast<QDLoggingRelay*>(driver)->ServiceWriteChannel(cfg);
}

// Rows of the driver's tables.
bool WriteQuenbySetup(QDDriver* driver, Parameters& parameters, const XmlDocument& posted) {
  const PostedChannel form(*driver, parameters, posted);
  const auto threshold = form.Get<uint8_t>(kThresholdField);
  const auto delay = form.Get<uint8_t>(kDelayField);
  if (!threshold || !delay) return false;
  QDDriverDeviceQuenby::CChannelCfg cfg(form.Number());
  cfg.SetThresholdIndex(*threshold);
  cfg.SetDelayIndex(*delay);
  return static_cast<QDDriverDeviceQuenby*>(driver)->ServiceWriteChannel(cfg);
}

bool WriteRastelSetup(QDDriver* driver, Parameters& parameters, const XmlDocument& posted) {
  const PostedChannel form(*driver, parameters, posted);
  const auto threshold = form.Get<uint16_t>(kThresholdField);
  const auto delay = form.Get<uint16_t>(kDelayField);
  if (form.Number() != 1 || !threshold || !delay) return false;
  QDDriverDeviceRastel::CDeviceCfg cfg;
  cfg.SetFiredCurrent(*threshold);
  cfg.SetFiredDelay(*delay);
  return static_cast<QDDriverDeviceRastel*>(driver)->ServiceWriteChannel(cfg);
}

}  // namespace relay
