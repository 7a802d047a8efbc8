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

std::wstring Utf8ToWide(std::string_view bytes) {
  std::wstring text;
  text.reserve(bytes.size());
  for (size_t i = 0; i < bytes.size();) {
    const auto lead = static_cast<unsigned char>(bytes[i++]);
    if (lead < 0x80) {
      text += static_cast<wchar_t>(lead);
      continue;
    }
    // Continuation bytes and leads beyond four bytes announce nothing: they are passed over.
    const int more = lead >= 0xF8 || lead < 0xC0 ? 0 : lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    if (more == 0) continue;
    uint32_t character = lead & (0x3F >> more);
    int left = more;
    while (left > 0 && i < bytes.size() && (bytes[i] & 0xC0) == 0x80) {
      character = character << 6 | (bytes[i++] & 0x3F);
      --left;
    }
    if (left > 0) continue;
    if (character > 0xFFFF) {
      character -= 0x10000;
      text += static_cast<wchar_t>(0xD800 + (character >> 10 & 0x3FF));
      character = 0xDC00 + (character & 0x3FF);
    }
    text += static_cast<wchar_t>(character);
  }
  return text;
}

std::string WideToUtf8(std::wstring_view text) {
  std::string bytes;
  bytes.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    uint32_t character = static_cast<uint16_t>(text[i]);
    if (character >= 0xD800 && character < 0xE000) {
      const uint32_t low = i + 1 < text.size() ? static_cast<uint16_t>(text[i + 1]) : 0;
      if (character >= 0xDC00 || low < 0xDC00 || low > 0xDFFF) continue;
      character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
      ++i;
    }
    if (character < 0x80) {
      bytes += static_cast<char>(character);
      continue;
    }
    const int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    constexpr unsigned char kLeads[] = {0, 0xC0, 0xE0, 0xF0};
    bytes += static_cast<char>(kLeads[more] | character >> 6 * more);
    for (int left = more - 1; left >= 0; --left) {
      bytes += static_cast<char>(0x80 | (character >> 6 * left & 0x3F));
    }
  }
  return bytes;
}
