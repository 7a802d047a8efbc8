#include "web/values/wanted_variables.h"

#include "web/web_call.h"

WantedVariables::WantedVariables(std::string_view path) {
  for (const std::string_view parameter : WebParameters(path)) {
    std::string_view value;
    if (IsParameter(parameter, "id=", value)) {
      devices.push_back(ParameterXmlText(value));
    } else if (IsParameter(parameter, "var=", value)) {
      variables.push_back(ParameterXmlText(value));
    }
  }
}
