#pragma once

#include <cstdint>

#include "platform/system/guid.h"
#include "tools/string.h"

// What the id of an activation tells of the event that made it, where an earlier release did; the
// rest of the id is random. Logs go by the names of events, so an event may find there what another
// one has left, or what it did itself before it was changed.
struct ActivationMark {
  ActivationMark(const GUID& event, const QDWString& condition, bool notify);
  explicit ActivationMark(const GUID& activation);

  GUID NewActivation() const;
  bool operator==(const ActivationMark&) const = default;

  uint16_t event, condition;  // checksums
  bool notify;                // whether it waits to be acknowledged
};
