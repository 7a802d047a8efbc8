#pragma once

#include <string_view>

#include "tools/string.h"

// The place just behind the first <head> tag without attributes, in any case; the text's length
// when there is none.
size_t FindHeadTagEnd(std::string_view html);

// Expands the macros of HTML templates. There are none yet: a template is its own result.
class QDHtmlMacroExpander {
 public:
  virtual ~QDHtmlMacroExpander() = default;

  bool Expand(const QDString& template_name, const char* text, int length, QDString& out) const;
};
