#include "tools/encodings.h"

#include "platform/system/text.h"

void Utf8ToUtf16(QDWString& out, const QDString& in) {
  const std::wstring text = Utf8ToWide(in.View());
  out.Assign(text.c_str(), static_cast<int>(text.size()));
}

void Utf16ToUtf8(QDString& out, const QDWString& in) {
  const std::string text = WideToUtf8(in.View());
  out.Assign(text.c_str(), static_cast<int>(text.size()));
}
