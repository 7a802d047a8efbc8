#pragma once

#include <memory>

#include "platform/ui/dialog.h"

// Shows a message that waits for nobody: all windows go on meanwhile. It closes with its OK, or
// when the result is destroyed. The type is that of AfxMessageBox. Null in a program without a
// display.
std::unique_ptr<CDialog> ShowMessage(const wchar_t* text, UINT type, CWnd* parent);
