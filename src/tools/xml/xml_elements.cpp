#include "tools/xml/xml_elements.h"

#include "platform/system/text/text.h"
#include "tools/xml/xml_text.h"

void AppendEscaped(std::string& out, std::string_view utf8) {
  const bool is_plain_ascii = XmlClassesOf(utf8) == 0;  // as most are
  if (!is_plain_ascii && !IsAllowedXmlText(utf8)) {
    return AppendEscaped(out, AllowedXmlText(utf8));
  }
  if (is_plain_ascii || IsPlainXmlText(utf8)) {
    out += utf8;
    return;
  }
  const size_t before = out.size();
  out.resize(before + utf8.size() * kLongestXmlEntity);
  const char* end = WriteXmlText(out.data() + before, utf8);
  out.resize(static_cast<size_t>(end - out.data()));
}

void AppendElement(std::string& out, const char* tag, std::string_view utf8) {
  const std::string_view name = tag;
  ((out += '<') += name) += '>';
  AppendEscaped(out, utf8);
  (((out += '<') += '/') += name) += '>';
}

void AppendElement(std::string& out, const char* tag, const wchar_t* text) {
  // Most are short names in ASCII, which need no conversion.
  char ascii[64];
  size_t length = 0;
  for (; length < sizeof ascii && text[length] > 0 && text[length] < 0x80; ++length) {
    ascii[length] = static_cast<char>(text[length]);
  }
  if (text[length] == 0) return AppendElement(out, tag, std::string_view(ascii, length));
  AppendElement(out, tag, WideToUtf8(text));
}

void AppendTextId(std::string& out, int id) { AppendFormat(out, "<textId>IDS_%05d</textId>", id); }
