#pragma once

#include "tools/string.h"

// A file that cannot be read may still be worth something to somebody: the next save must not
// replace it. Gives it the first free name of "<path>.1", "<path>.2"..., and says so in the log.
// Returns that name; empty, with the reason in errno, when the file could not be moved. One that
// this user may not read stays: it need not be damaged.
QDWString PutAside(const wchar_t* path, const wchar_t* why = L"cannot be read");
// Keeps a copy of it there: the file itself stays, for who replaces it afterwards.
QDWString CopyAside(const wchar_t* path, const wchar_t* why);
