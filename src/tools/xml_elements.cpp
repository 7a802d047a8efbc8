#include "tools/xml_elements.h"

#include "platform/system/text.h"
#include "tools/xml_text.h"

void AppendEscaped(std::string& out, std::string_view utf8) {
  if (!IsAllowedXmlText(utf8)) return AppendEscaped(out, AllowedXmlText(utf8));
  if (IsPlainXmlText(utf8)) {
    out += utf8;
    return;
  }
  const size_t before = out.size();
  out.resize(before + utf8.size() * kLongestXmlEntity);
  const char* end = WriteXmlText(out.data() + before, utf8);
  out.resize(static_cast<size_t>(end - out.data()));
}

void AppendElement(std::string& out, const char* tag, std::string_view utf8) {
  out.append("<").append(tag).append(">");
  AppendEscaped(out, utf8);
  out.append("</").append(tag).append(">");
}

void AppendElement(std::string& out, const char* tag, const wchar_t* text) {
  AppendElement(out, tag, WideToUtf8(text));
}

void AppendTextId(std::string& out, int id) { AppendFormat(out, "<textId>IDS_%05d</textId>", id); }
