#include "system/parking_event.h"

#include <algorithm>

#include "driversupport/locked_driver.h"
#include "driversupport/parking/cadwel.h"
#include "support/driver_types.h"
#include "support/value.h"

namespace {

bool BelongsToCarPark(std::wstring_view type) {
  using namespace driver_type;
  return type == kCadwel || type == kHarrow || type == kGaldor || type == kComParking;
}

}  // namespace

bool QDEventDriverParking::LoadXml(const XmlNode* node) {
  if (!LoadIdentity(*node)) return false;
  kind_ = node->Tag() == L"eventError" ? kError : node->Tag() == L"eventTime" ? kTime : kOther;
  alarm_time_ = ReadInt(node->Value(L"time"));
  for (QDDriver* driver : QDCommSystem::Get().Drivers()) {
    if (kind_ == kError && BelongsToCarPark(driver->Class())) watched_.Hold(driver);
    if (auto* sensor = dynamic_cast<QDDriverDeviceCadwel*>(driver); sensor && kind_ == kTime) {
      sensor->SetAlarmTime(alarm_time_);
      watched_.Hold(sensor);
    }
  }
  return true;
}

bool QDEventDriverParking::NeedCheck(const QDDateTime&) {
  return kind_ == kOther || !watched_.empty();
}

bool QDEventDriverParking::CheckEvent() {
  return std::ranges::any_of(watched_, [this](QDDriver* driver) {
    // All states of a driver that does not communicate have that bit.
    return kind_ == kError ? (driver->Status() & kStatusUnknown) != 0 : IsTakenTooLong(*driver);
  });
}

bool QDEventDriverParking::KnowsItsCondition() {
  return std::ranges::none_of(watched_,
                              [](QDDriver* driver) { return driver->Status() == kStatusStarting; });
}

bool QDEventDriverParking::IsTakenTooLong(QDDriver& sensor) const {
  bool is_too_long = false;
  WithVariable(sensor, L"BUSYTIME", [&](unsigned index, const tagSVariableInfo&) {
    QDValue seconds;
    is_too_long =
        sensor.Value(index, seconds) && seconds.Numeric() >= static_cast<unsigned>(alarm_time_);
  });
  return is_too_long;
}
