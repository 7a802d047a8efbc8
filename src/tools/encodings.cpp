#include "tools/encodings.h"

#include "platform/system/text/text.h"

void Utf8ToUtf16(QDWString& out, const QDString& in) { out.Assign(Utf8ToWide(in.View())); }

void Utf16ToUtf8(QDString& out, const QDWString& in) { out.Assign(WideToUtf8(in.View())); }
