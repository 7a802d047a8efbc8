#pragma once

#include <span>

#include "web/web_call.h"

// Which service answers a path: "services/", the group, the name, and whatever the service makes of
// the rest. The first row that begins the path answers.
struct WebRoute {
  int method;
  std::string_view group;
  std::string_view name;
  WebService service;
};
std::span<const WebRoute> WebRoutes();
