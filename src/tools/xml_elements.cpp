#include "tools/xml_elements.h"

#include "platform/system/text.h"

void AppendEscaped(std::string& out, std::string_view utf8) {
  for (const char ch : utf8) {
    switch (ch) {
      case '"':
        out += "&quot;";
        break;
      case '&':
        out += "&amp;";
        break;
      case '\'':
        out += "&apos;";
        break;
      case '<':
        out += "&lt;";
        break;
      case '>':
        out += "&gt;";
        break;
      default:
        out += ch;
    }
  }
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
