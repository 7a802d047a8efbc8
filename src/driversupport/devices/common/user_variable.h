#pragma once

#include "driversupport/variable.h"
#include "platform/system/text/text.h"

// The mark of a device whose outputs are forced in the numbers that they show. Those that are older
// take raw numbers, as their screens and alarms hold them.
inline constexpr wchar_t kForcedAsShown[] = L"forcedAsShown";

// A variable that the user of a device has defined, as the element "variable" of the device's
// configuration says it. Its texts live as long as the program.
struct UserVariable {
  enum Access { kRead, kWrite, kReadWrite };
  static constexpr int kDecimalsOfReals = 3;  // shown of floats and analog inputs

  explicit UserVariable(const XmlNode& node);

  const wchar_t* id;           // the variable's name in the system
  const wchar_t* name;         // its title: a text, or the id of one ("IDS_00355")
  const wchar_t* description;  // for the user
  int sample_mode;
  int units;
  int units_factor = 0;  // decimal power of the value as it is read
  int decimals;
  int shown_decimals;  // until the user chooses others
  Access access;
  bool saved;
  bool incremental;  // a counter, whose history shows what it has added
  uint32_t history_code;
  uint32_t flags;  // QDDriverFlags

  bool IsRead() const { return access != kWrite; }
  bool IsWritten() const { return access != kRead; }

  // The driver's variable; only an output can be forced.
  std::unique_ptr<QDDriver::CVariable> Make(bool output) const;
};

// How a raw reading of an analog input becomes the quantity that its transducer measures.
struct AnalogInput {
  explicit AnalogInput(const XmlNode& node);

  static constexpr int kLiveZero = 1;

  bool used;
  int range;  // kLiveZero is 4-20 mA; all others begin at 0
  double zero, full_scale;
  int bits;  // of the full scale

  double Scale(double raw) const;
  // The raw reading of that quantity; no finite number when the input has no span.
  double Unscale(double quantity) const;
  // A text without blanks that tells the scale.
  std::wstring HowScaled() const { return Format(L"%.10f..%.10f", Scale(0), Scale(1)); }

 private:
  double AtNothing() const;
};
