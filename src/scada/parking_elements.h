#pragma once

#include "reports/element.h"

// A device of a car park, which the viewer draws from its live state.
class ParkingElement : public QDCardControl {
 public:
  // The device's present values, so that who may see the screen sees the whole of it.
  void AppendValue(std::string& out, ElementValues& values) const override;

  static constexpr int kMostDigits = 8;

  QDWString device;
  bool keep_ratio = true;

 protected:
  void ExchangeDevice(ElementFields& fields, const wchar_t* path);
  // `first` is the first of the kind's three types of warning. A device of another type is as good
  // as none: it lacks the variables that are drawn.
  void CheckDevice(ElementCheck& check, const wchar_t* type, int first, bool is_set_up) const;
};

class QDCardParkingSensor : public ElementOf<QDCardParkingSensor, ParkingElement> {
 public:
  static constexpr wchar_t kTag[] = L"parkingSensor";
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  int busy_time = 43200;  // seconds after which a car has stayed too long
};

class QDCardParkingDisplay : public ElementOf<QDCardParkingDisplay, ParkingElement> {
 public:
  static constexpr wchar_t kTag[] = L"parkingDisplay";
  enum Arrow { kNone, kUp, kDown, kLeft, kRight };
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  int arrow = kNone;
  int digits = 3;
  uint32_t digit_color = 0x00C0FF;
  bool animation = false;
};

// One counter of a display that has several.
class QDCardParkingCounters : public ElementOf<QDCardParkingCounters, ParkingElement> {
 public:
  static constexpr wchar_t kTag[] = L"parkingTalvery";
  static constexpr int kCounters = 8;
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  int digits = 3;
  uint32_t digit_color = 0x00C8FF;
  uint32_t matrix_color = 0xFFFFFF;
  int counter = 1;  // from 1
};

class QDCardMonoxideSensor : public ElementOf<QDCardMonoxideSensor, ParkingElement> {
 public:
  static constexpr wchar_t kTag[] = L"monoxideSensor";
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;
};
