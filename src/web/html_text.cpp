#include "web/html_text.h"

#include "platform/system/text/text.h"

size_t FindHeadTagEnd(std::string_view html) {
  constexpr std::string_view kTag = "<head>";
  size_t matched = 0;
  for (size_t i = 0; i < html.size(); ++i) {
    // A character that does not fit is not looked at again: "<<head>" is no tag.
    matched = ToLowerUnit(html[i]) == kTag[matched] ? matched + 1 : 0;
    if (matched == kTag.size()) return i + 1;
  }
  return html.size();
}

bool QDHtmlMacroExpander::Expand(const QDString&, const char* text, int length,
                                 QDString& out) const {
  out.Assign(text, length);
  return true;
}
