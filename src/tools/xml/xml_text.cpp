#include "tools/xml/xml_text.h"

#include <algorithm>
#include <cstring>

#include "platform/system/text/text.h"
#include "tools/string.h"
#include "tools/xml/xml_document.h"

namespace {

struct Entity {
  char character;
  std::string_view code;
};
constexpr Entity kEntities[] = {
    {'"', "&quot;"}, {'&', "&amp;"}, {'\'', "&apos;"}, {'<', "&lt;"}, {'>', "&gt;"},
};

constexpr std::array<uint8_t, 256> MakeClasses() {
  std::array<uint8_t, 256> classes{};
  for (int byte = 0x80; byte < 0x100; ++byte) classes[byte] = kXmlMultiByte;
  for (int byte = 1; byte < ' '; ++byte) classes[byte] = kXmlControl;
  for (const char blank : {'\t', '\n', '\r'}) classes[blank] = 0;
  for (const Entity& entity : kEntities) classes[entity.character] = kXmlSpecial;
  classes['&'] = kXmlAmpersand;
  classes['<'] = kXmlTextEnd;
  classes[0] = kXmlTextEnd;
  return classes;
}

// The entity of a character, or null.
template <typename Ch>
const Entity* EntityOf(Ch character) {
  if (character > '>') return nullptr;  // most characters lie above all of them
  for (const Entity& entity : kEntities) {
    if (character == static_cast<Ch>(entity.character)) return &entity;
  }
  return nullptr;
}

// The entity that the text begins with, or null.
template <typename Ch>
const Entity* EntityAt(const Ch* text, size_t length) {
  for (const Entity& entity : kEntities) {
    if (length >= entity.code.size() &&
        std::equal(entity.code.begin(), entity.code.end(), text,
                   [](char a, Ch b) { return static_cast<Ch>(a) == b; })) {
      return &entity;
    }
  }
  return nullptr;
}

template <typename Ch>
size_t DecodeInPlace(Ch* text, size_t length) {
  Ch* to = text;
  for (size_t i = 0; i < length;) {
    const Entity* entity = text[i] == '&' ? EntityAt(text + i, length - i) : nullptr;
    *to++ = entity ? static_cast<Ch>(entity->character) : text[i];
    i += entity ? entity->code.size() : 1;
  }
  return to - text;
}

template <typename Ch>
Ch* EncodeTo(Ch* to, std::basic_string_view<Ch> text) {
  for (const Ch character : text) {
    if (const Entity* entity = EntityOf(character)) {
      to = std::copy(entity->code.begin(), entity->code.end(), to);
    } else {
      *to++ = character;
    }
  }
  return to;
}

// Callers go on appending.
template <typename Ch>
void Finish(QDBasicString<Ch>& out, QDBasicString<Ch> text) {
  if (out.GrowPolicy() == kGrowExact) out.SetGrowPolicy(kGrowBy255);
  out = std::move(text);
}

template <typename Ch>
void Encode(QDBasicString<Ch>& out, const Ch* text) {
  const std::basic_string_view<Ch> all(text);
  size_t length = all.size();
  for (const Ch character : all) {
    if (const Entity* entity = EntityOf(character)) length += entity->code.size() - 1;
  }
  // The text may be that of `out`.
  QDBasicString<Ch> code;
  EncodeTo(code.GetBuffer(static_cast<int>(length)), all);
  Finish(out, std::move(code));
}

template <typename Ch>
void Decode(QDBasicString<Ch>& out, const Ch* text) {
  std::basic_string<Ch> decoded(text);
  decoded.resize(DecodeInPlace(decoded.data(), decoded.size()));
  Finish(out, QDBasicString<Ch>(decoded));
}

// U+FFFE and U+FFFF, which belong to no character.
constexpr std::string_view kNoCharacters[] = {"\xEF\xBF\xBE", "\xEF\xBF\xBF"};

}  // namespace

constinit const std::array<uint8_t, 256> kXmlByteClasses = MakeClasses();

uint8_t XmlClassesOf(std::string_view text) {
  uint8_t classes = 0;
  for (const char byte : text) classes |= XmlClassOf(byte);
  return classes;
}

bool IsAllowedXmlText(std::string_view text) {
  const uint8_t classes = XmlClassesOf(text);
  if (classes & kXmlControl) return false;
  return !(classes & kXmlMultiByte) ||
         std::none_of(std::begin(kNoCharacters), std::end(kNoCharacters),
                      [text](std::string_view none) { return text.find(none) != text.npos; });
}

std::string AllowedXmlText(std::string_view text) {
  std::string allowed;
  while (!text.empty()) {
    const bool is_character =
        std::none_of(std::begin(kNoCharacters), std::end(kNoCharacters),
                     [text](std::string_view none) { return text.starts_with(none); });
    const bool is_allowed = is_character && !(XmlClassOf(text.front()) & kXmlControl);
    allowed += is_allowed ? text.front() : ' ';
    text.remove_prefix(is_character ? 1 : kNoCharacters[0].size());
  }
  return allowed;
}

char* WriteXmlText(char* to, std::string_view text) { return EncodeTo(to, text); }

size_t ReadXmlText(char* text, size_t length) { return DecodeInPlace(text, length); }

bool IsCleanUtf8(std::string_view text) {
  const auto* at = reinterpret_cast<const uint8_t*>(text.data());
  const auto* end = at + text.size();
  while (at < end) {
    const uint8_t lead = *at++;
    if (lead == 0) return false;
    if (lead < 0x80) continue;
    const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    if (lead < 0xC2 || lead > 0xF4 || end - at < more) return false;
    // The second byte tells overlong forms, surrogates and what lies above the last character.
    const uint8_t lowest = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    const uint8_t highest = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    if (*at < lowest || *at > highest) return false;
    for (int i = 1; i < more; ++i) {
      if ((at[i] & 0xC0) != 0x80) return false;
    }
    at += more;
  }
  return true;
}

std::string CleanUtf8(std::string_view text) {
  std::string clean = WideToUtf8(Utf8ToWide(text));
  clean.resize(std::min(clean.size(), clean.find('\0')));
  return clean;
}

void Text2Xml(QDString& out, const char* text) {
  IsAllowedXmlText(text) ? Encode(out, text) : Encode(out, AllowedXmlText(text).c_str());
}
void Text2Xml(QDWString& out, const wchar_t* text) { Encode(out, text); }
void Xml2Text(QDString& out, const char* text) { Decode(out, text); }
void Xml2Text(QDWString& out, const wchar_t* text) { Decode(out, text); }
