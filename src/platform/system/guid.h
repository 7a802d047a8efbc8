#pragma once

#include <cstdint>

// A globally unique identifier. Fresh ones are random, so nobody guesses or repeats them.
struct GUID {
  uint32_t Data1 = 0;
  uint16_t Data2 = 0;
  uint16_t Data3 = 0;
  uint8_t Data4[8] = {};

  bool operator==(const GUID&) const = default;
};

// False, and `guid` all zero, when the system gives no random bytes.
bool CoCreateGuid(GUID* guid);
