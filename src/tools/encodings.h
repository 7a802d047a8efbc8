#pragma once

#include "tools/string.h"

// `out` becomes the converted text. What is no character (a broken sequence, a lone surrogate) is
// left out.
void Utf8ToUtf16(QDWString& out, const QDString& in);
void Utf16ToUtf8(QDString& out, const QDWString& in);
