#pragma once

#include <memory>

#include "platform/ui/types.h"

// Blocks of bytes on the clipboard, in a registered format of the program or as plain text. Used by
// the GUI thread.

constexpr int CF_TEXT = 1;
// The number of a format by its name; the same name gives the same number.
int RegisterClipboardFormat(const wchar_t* name);

// Replaces what the clipboard holds.
bool PutToClipboard(const unsigned char* data, int length, int format);
// The size of the block, or -1 when the clipboard holds nothing of that format or nothing at all;
// `data` is then as it was.
int GetFromClipboard(std::unique_ptr<unsigned char[]>& data, int format);
