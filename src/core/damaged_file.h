#pragma once

#include "tools/string.h"

// A file that cannot be read may still be worth something to somebody: the next save must not
// replace it. Gives it the first free name of "<path>.1", "<path>.2"..., and says so in the log.
// Returns that name; empty when the file could not be moved.
QDWString PutAside(const wchar_t* path, const wchar_t* why = L"cannot be read");
