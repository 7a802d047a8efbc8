#include "driversupport/variable_titles.h"

#include <string>

#include "tools/xml_document.h"

namespace {

void AppendElement(QDString& out, const char* tag, const char* text) {
  out += "<";
  out += tag;
  out += ">";
  out += text;
  out += "</";
  out += tag;
  out += ">";
}

void AppendText(QDString& out, const char* text) {
  if (std::string_view(text).starts_with("IDS_")) {
    AppendElement(out, "textId", text);
  } else {
    // A user's name may hold any character.
    QDString escaped;
    Text2Xml(escaped, text);
    AppendElement(out, "textStr", escaped);
  }
}

}  // namespace

void JoinVarTitle(QDString& out, std::span<const char* const> texts) {
  QDString title(kGrowBy255);
  for (const char* text : texts) {
    if (!text) break;
    if (std::string_view(text).starts_with("<text")) {
      title += text;
    } else {
      AppendText(title, text);
    }
  }
  out = title;
}

void JoinVarParamTitle(QDString& out, const char* text, int parameter) {
  QDString title(kGrowBy255);
  title += "<textParams>";
  AppendText(title, text);
  AppendElement(title, "paramInteger", std::to_string(parameter).c_str());
  title += "</textParams>";
  out = title;
}

void WidenText(QDWString& out, const char* text) { out.AssignWidened(text); }
