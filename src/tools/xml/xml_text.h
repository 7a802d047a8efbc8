#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// What the XML document's parts know of single bytes of UTF-8 text.

// "&quot;" and "&apos;"
constexpr size_t kLongestXmlEntity = 6;

enum XmlByteClass : uint8_t {
  kXmlTextEnd = 0x01,    // '<' or the terminating zero
  kXmlAmpersand = 0x02,  // begins an entity, and is written as one
  kXmlSpecial = 0x04,    // one of the other characters that are written as entities
  kXmlMultiByte = 0x08,  // part of a character beyond ASCII
  kXmlControl = 0x10,    // what no document can hold
};
extern const std::array<uint8_t, 256> kXmlByteClasses;
inline uint8_t XmlClassOf(char byte) { return kXmlByteClasses[static_cast<uint8_t>(byte)]; }

// The classes of all its bytes.
uint8_t XmlClassesOf(std::string_view text);
inline bool IsPlainXmlText(std::string_view text) {
  return (XmlClassesOf(text) & (kXmlTextEnd | kXmlAmpersand | kXmlSpecial)) == 0;
}

// Some characters are in no XML document, not even as entities: most control characters, and two
// that Unicode keeps free. Texts of devices and requests can have them; AllowedXmlText puts spaces.
bool IsAllowedXmlText(std::string_view text);
std::string AllowedXmlText(std::string_view text);

// Writes the text with its entities; there is room for kLongestXmlEntity bytes a byte. Returns the
// place behind it.
char* WriteXmlText(char* to, std::string_view text);
// Replaces the entities in place and returns the new length.
size_t ReadXmlText(char* text, size_t length);

// Whether the text comes back the same from the program's wide text. Otherwise CleanUtf8 gives what
// would come back; a zero character ends it.
bool IsCleanUtf8(std::string_view text);
std::string CleanUtf8(std::string_view text);
