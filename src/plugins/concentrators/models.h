#pragma once

#include <algorithm>

#include "driversupport/devices/modules/pulse_concentrator.h"
#include "support/driver_types.h"
#include "xmlsupport/driver_layout.h"

// How a pulse concentrator's channels are laid out. How many it has, its driver tells.
struct ConcentratorLook {
  enum Grid { kAiryHalves, kThirds, kSpread, kHalves };

  const wchar_t* type;
  int inputs_per_tab, outputs_per_tab;
  int preset_columns;  // of the counters in the set-up
  int choice_columns;  // of the dialogs that choose variables
  int row_gap;         // on the screen
  Grid grid;           // of the selection document
};

inline constexpr ConcentratorLook kConcentratorLooks[] = {
    {driver_type::kXarel, 5, 6, 5, 5, screen::kGap, ConcentratorLook::kAiryHalves},
    {driver_type::kZephan, 10, 0, 5, 5, screen::kGap, ConcentratorLook::kThirds},
    {driver_type::kYalden, 4, 4, 2, 1, LAYOUT_GAP_MEDIUM, ConcentratorLook::kSpread},
    {driver_type::kAbrel, 12, 0, 4, 2, screen::kGap, ConcentratorLook::kHalves},
};

// Both are for the drivers of those four types only.
inline const ConcentratorLook& LookOf(QDDriver& driver) {
  return *std::ranges::find(kConcentratorLooks, std::wstring_view(driver.Class()),
                            [](const auto& look) { return std::wstring_view(look.type); });
}
inline QDPulseConcentrator& ConcentratorOf(QDDriver& driver) {
  return static_cast<QDPulseConcentrator&>(driver);
}
