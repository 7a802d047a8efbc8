#pragma once

#include <functional>
#include <vector>

#include "tools/string.h"

struct WebCall;

// Forces the values of a document <forceVariables>. What `may_force` denies, and what names no
// output or gives no number, is left out. False when the body is no such document.
bool ForceVariables(const char* body, const std::function<bool(const QDWString& name)>& may_force);

// The form in which a viewer enters new values for the device or screen that he may force; 400 when
// the request lacks his screen's metrics.
bool AnswerForcingForm(WebCall& call, const std::vector<QDWString>& variables, bool is_device);
