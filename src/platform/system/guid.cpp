#include "platform/system/guid.h"

#include <sys/random.h>

bool CoCreateGuid(GUID* guid) {
  static_assert(sizeof(GUID) == 16);
  if (getrandom(guid, sizeof(GUID), 0) != sizeof(GUID)) {
    *guid = {};
    return false;
  }
  guid->Data3 = (guid->Data3 & 0x0FFF) | 0x4000;  // version 4: random
  guid->Data4[0] = (guid->Data4[0] & 0x3F) | 0x80;
  return true;
}
