#pragma once

#include <functional>
#include <vector>

#include "tools/string.h"

struct WebCall;

// Forces the values of a document <forceVariables>. What `may_force` denies, and what names no
// output or gives no number, is left out. False when the body is no such document.
bool ForceVariables(const char* body, const std::function<bool(const QDWString& name)>& may_force);

// What a request to force, or for the form, names.
struct WantedForcing {
  explicit WantedForcing(std::string_view path);

  QDWString id;  // a device or a screen
  std::vector<QDWString> variables;
};

// The form in which a viewer enters new values; 400 when the request lacks his screen's metrics.
bool AnswerForcingForm(WebCall& call, const WantedForcing& wanted, bool is_device);
