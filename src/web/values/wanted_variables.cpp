#include "web/values/wanted_variables.h"

#include <algorithm>

#include "tools/xml/xml_text.h"
#include "web/web_call.h"

WantedVariables::WantedVariables(std::string_view path) {
  // No name is longer than what stands for it, so none moves when another follows.
  names_.reserve(path.size());
  for (const std::string_view parameter : WebParameters(path)) {
    std::string_view value;
    if (IsParameter(parameter, "id", value)) {
      devices.push_back(Keep(value));
    } else if (IsParameter(parameter, "var", value)) {
      variables.push_back(Keep(value));
    } else if (parameter == "onlyKnown=true") {
      only_known = true;
    }
  }
}

const wchar_t* WantedVariables::Keep(std::string_view value) {
  const size_t begin = names_.size();
  if (XmlClassesOf(value) & (kXmlMultiByte | kXmlAmpersand)) {
    names_ += ParameterXmlText(value).View();
  } else {
    names_.resize(begin + value.size());
    std::ranges::copy(value, names_.begin() + static_cast<ptrdiff_t>(begin));
  }
  names_ += L'\0';
  return names_.data() + begin;
}
