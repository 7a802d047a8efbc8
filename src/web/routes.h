#pragma once

#include <span>

#include "web/web_call.h"

// The right that a service needs. Routing asks it before it calls; the service finds what it was
// asked for in WebCall::resource.
struct WebRight {
  int type = 0;                   // of QDSecurityManager; 0: the service asks for itself
  const wchar_t* name = nullptr;  // of the resource, unless the request names it:
  QDWString (*find)(const WebCall& call) = nullptr;
  int event = 0;                // that the diary notes; 0: none
  bool needs_resource = false;  // 404 when the request names none
};

// Which service answers a path: "services/", the group, the name, and whatever the service makes of
// the rest. The first row that begins the path answers.
struct WebRoute {
  // Refusals have the form that the request asks for (WebCall::is_applet), or the usual one.
  enum Refusals { kAsAsked, kForBrowsers };

  int method;
  std::string_view group;
  std::string_view name;
  WebRight right;
  WebService service;
  Refusals refusals = kAsAsked;
};
std::span<const WebRoute> WebRoutes();
