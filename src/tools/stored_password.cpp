#include "tools/stored_password.h"

#include "tools/encodings.h"
#include "tools/hex.h"

namespace {

// Stored passwords are read with the value that wrote them: it never changes.
constexpr uint8_t kScramble = 0x5A;

bool IsStoredForm(const QDWString& text) {
  if (text.GetLength() % 2 != 0) return false;
  return text.View().find_first_not_of(L"0123456789ABCDEF") == std::wstring_view::npos;
}

}  // namespace

bool EncodePassword(QDWString& text) {
  QDString bytes;
  Utf16ToUtf8(bytes, text);
  wchar_t* out = text.GetBuffer(bytes.GetLength() * 2);
  for (int i = 0; i < bytes.GetLength(); ++i) {
    BtoH(static_cast<uint8_t>(bytes[i] ^ kScramble), out + 2 * i);
  }
  return true;
}

bool DecodePassword(QDWString& text) {
  if (!IsStoredForm(text)) return false;
  QDString bytes;
  char* out = bytes.GetBuffer(text.GetLength() / 2);
  for (int i = 0; i < bytes.GetLength(); ++i) {
    out[i] = static_cast<char>(HtoB(text.Text() + 2 * i) ^ kScramble);
  }
  Utf8ToUtf16(text, bytes);
  return true;
}
