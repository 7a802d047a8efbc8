#pragma once

#include "driversupport/driver.h"

// Has `write` send what was forced in one command. What the instrument refuses so is sent one by
// one, as it may refuse but one of them. `not_forced` is told what has failed, and whether it was
// refused.
template <typename Station, typename Write, typename NotForced>
void WriteTogether(const Station& station, std::span<const QDDriver::ForcedValue> forced,
                   const Write& write, const NotForced& not_forced) {
  if (forced.empty() || write(forced)) return;
  const bool refused = station.Refused();
  for (size_t i = 0; i < forced.size(); ++i) {
    if (refused && forced.size() > 1) {
      WriteTogether(station, forced.subspan(i, 1), write, not_forced);
    } else {
      not_forced(forced[i], refused);
    }
  }
}
