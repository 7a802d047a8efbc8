#pragma once

#include <memory>

#include "platform/ui/types.h"

// Text on the clipboard, as its bytes in UTF-8 with the final zero. Used by the GUI thread.

// Replaces what the clipboard holds.
bool PutToClipboard(const unsigned char* data, int length);
// The number of bytes, or -1 when the clipboard holds no text; `data` is then as it was.
int GetFromClipboard(std::unique_ptr<unsigned char[]>& data);
