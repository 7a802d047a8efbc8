#pragma once

#include <optional>
#include <string>

#include "driversupport/codes.h"
#include "tools/string.h"

// What a variable of harmonics or of waveforms measures, as its code tells: "ARMV1", "FOAN".
struct Channel {
  // Those of one kind may share a scale.
  enum Kind { kVoltage = 1, kCurrent = 2, kVoltageMaxima = 3 };

  Kind kind;
  std::string title;  // pieces of a text block
  int orders = 0;     // of harmonics: the highest that the device has a variable for
};

// Of a full name, for kFlagHarmonics, kFlagWaveform or kFlagExtendedWaveform. None for a code of no
// known family.
std::optional<Channel> ChannelOf(const QDWString& name, QDDriverFlags data_kind);
