#include "platform/system/text.h"

bool IsSpaceUnit(int unit) {
  return (unit >= 0x09 && unit <= 0x0D) || unit == 0x20 || unit == 0x85 || unit == 0xA0;
}

uint16_t ToUpperUnit(int unit) {
  return static_cast<uint16_t>(unit >= 'a' && unit <= 'z' ? unit - 32 : unit);
}

uint16_t ToLowerUnit(int unit) {
  return static_cast<uint16_t>(unit >= 'A' && unit <= 'Z' ? unit + 32 : unit);
}
