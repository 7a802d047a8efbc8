#include "scada/parking_elements.h"

#include <climits>

#include "documentsupport/device_state.h"
#include "driversupport/locked_driver.h"
#include "reports/element_check.h"
#include "scada/screen_kind.h"
#include "support/driver_types.h"

namespace {

using Display = QDCardParkingDisplay;

constexpr ElementFields::Word kArrows[] = {{Display::kNone, L"NONE"},
                                           {Display::kUp, L"UP"},
                                           {Display::kDown, L"DOWN"},
                                           {Display::kLeft, L"LEFT"},
                                           {Display::kRight, L"RIGHT"}};

}  // namespace

void ParkingElement::AppendValue(std::string& out, ElementValues&) const {
  if (const LockedDriver driver(device); driver) AppendDeviceState(out, *driver);
}

void ParkingElement::ExchangeDevice(ElementFields& fields, const wchar_t* path) {
  QDCardControl::Exchange(fields);
  fields.Text(path, device);
  fields.Flag(L"maintainAspectRatio", keep_ratio);
}

void ParkingElement::CheckDevice(ElementCheck& check, const wchar_t* type, int first,
                                 bool is_set_up) const {
  if (device.IsEmpty()) return check.Warn(first);
  const LockedDriver driver(device);
  if (!driver || std::wstring_view(driver->Class()) != type) return check.Warn(first + 1, device);
  if (!is_set_up) check.Warn(first + 2);
}

void QDCardParkingSensor::Exchange(ElementFields& fields) {
  ExchangeDevice(fields, L"sensorName");
  fields.Number(L"busyTime", busy_time, 0, INT_MAX);
}

void QDCardParkingSensor::Check(ElementCheck& check) const {
  CheckDevice(check, driver_type::kCadwel, kWarnParkingSensor, busy_time > 0);
}

void QDCardParkingDisplay::Exchange(ElementFields& fields) {
  ExchangeDevice(fields, L"displayName");
  fields.Choice(L"arrowType", arrow, kArrows);
  fields.Number(L"digits", digits, 0, kMostDigits);
  fields.Color(L"digitColor", digit_color);
  fields.Flag(L"displayAnimation", animation);
}

void QDCardParkingDisplay::Check(ElementCheck& check) const {
  CheckDevice(check, driver_type::kHarrow, kWarnParkingDisplay, digits > 0 || arrow != kNone);
}

void QDCardParkingCounters::Exchange(ElementFields& fields) {
  ExchangeDevice(fields, L"displayName");
  fields.Number(L"digits", digits, 0, kMostDigits);
  fields.Color(L"digitColor", digit_color);
  fields.Color(L"matrixColor", matrix_color);
  fields.Number(L"counter", counter, 0, INT_MAX);
}

void QDCardParkingCounters::Check(ElementCheck& check) const {
  CheckDevice(check, driver_type::kTalvery, kWarnParkingCounters,
              counter >= 1 && counter <= kCounters);
}

void QDCardMonoxideSensor::Exchange(ElementFields& fields) {
  ExchangeDevice(fields, L"sensorName");
}

void QDCardMonoxideSensor::Check(ElementCheck& check) const {
  CheckDevice(check, driver_type::kCO, kWarnMonoxideSensor, box.width > 0 && box.height > 0);
}
