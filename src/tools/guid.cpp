#include "tools/guid.h"

#include "tools/format.h"

namespace {

template <typename Ch>
auto ToText(const Ch* format, const GUID& guid) {
  const uint8_t* d = guid.Data4;
  return QDFormat(format, guid.Data1, guid.Data2, guid.Data3, d[0], d[1], d[2], d[3], d[4], d[5],
                  d[6], d[7]);
}

// -1 for what is no hexadecimal digit.
int DigitValue(wchar_t unit) {
  if (unit >= '0' && unit <= '9') return unit - '0';
  if (unit >= 'A' && unit <= 'F') return unit - 'A' + 10;
  return unit >= 'a' && unit <= 'f' ? unit - 'a' + 10 : -1;
}

}  // namespace

QDWString guidtow(const GUID& guid) {
  return ToText(L"%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X", guid);
}

QDString guidtoc(const GUID& guid) {
  return ToText("%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X", guid);
}

GUID wtoguid(const wchar_t* text) {
  static constexpr std::string_view kPattern = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";
  uint8_t bytes[16] = {};
  int digits = 0;
  for (const char expected : kPattern) {
    const int value = DigitValue(*text);
    if (expected == '-' ? *text != '-' : value < 0) return {};
    if (expected != '-') {
      bytes[digits / 2] = static_cast<uint8_t>(bytes[digits / 2] << 4 | value);
      ++digits;
    }
    ++text;
  }
  if (*text != 0 && *text != ' ') return {};
  GUID guid;
  guid.Data1 = static_cast<uint32_t>(bytes[0]) << 24 | static_cast<uint32_t>(bytes[1] << 16) |
               static_cast<uint32_t>(bytes[2] << 8) | bytes[3];
  guid.Data2 = static_cast<uint16_t>(bytes[4] << 8 | bytes[5]);
  guid.Data3 = static_cast<uint16_t>(bytes[6] << 8 | bytes[7]);
  std::copy(bytes + 8, bytes + 16, guid.Data4);
  return guid;
}

QDWString NewGuidText() {
  GUID guid;
  NewGUID(&guid);
  return guidtow(guid);
}
