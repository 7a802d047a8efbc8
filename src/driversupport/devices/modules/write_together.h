#pragma once

#include "driversupport/driver.h"

// Has `write` send what was forced in one command. What the instrument answers with an error so is
// sent one by one, as only one of them may be at fault. `not_forced` is told what has failed, and
// whether it was refused.
template <typename Station, typename Write, typename NotForced>
void WriteTogether(const Station& station, std::span<const QDDriver::ForcedValue> forced,
                   const Write& write, const NotForced& not_forced) {
  if (forced.empty() || write(forced)) return;
  const bool refused = station.Lacks();
  const bool one_by_one = station.AnsweredWithError() && forced.size() > 1;
  for (size_t i = 0; i < forced.size(); ++i) {
    if (one_by_one) {
      WriteTogether(station, forced.subspan(i, 1), write, not_forced);
    } else {
      not_forced(forced[i], refused);
    }
  }
}
