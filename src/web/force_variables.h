#pragma once

#include <vector>

#include "tools/string.h"
#include "xmlsupport/driver_layout_metrics.h"

// Forces the values of a document <forceVariables>; with a device name only variables of exactly
// that device, else any. What names no output or gives no number is left out. False when the body
// is no such document.
bool ForceVariables(const char* body, const wchar_t* device);

// Writes the form in which a viewer enters new values for some outputs of a device, or of a screen.
// The screens bring it along.
using ForceVariablesForm = bool (*)(QDString& xml, const QDWString& name,
                                    const std::vector<QDWString>& variables,
                                    QDDriverLayoutMetrics& metrics, bool is_device);
// Before the server starts.
void SetForceVariablesForm(ForceVariablesForm form);
