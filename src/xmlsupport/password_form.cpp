#include "xmlsupport/password_form.h"

#include <vector>

#include "tools/base64.h"

QDString EncodedPassword(const QDWString& password) {
  std::string bytes;
  for (const wchar_t unit : password.View()) {
    bytes += {static_cast<char>(unit & 0xFF), static_cast<char>(unit >> 8 & 0xFF)};
  }
  bytes.resize(2 * bytes.size());
  QDString text;
  EncodeBase64(text, bytes.data(), static_cast<int>(bytes.size()));
  return text;
}

QDWString DecodedPassword(const QDWString& text) {
  std::vector<uint8_t> bytes(DecodedBase64Size(text.Text()));
  if (bytes.empty() || !DecodeBase64(bytes.data(), text.Text())) return text;
  std::wstring password;
  for (size_t i = 0; i + 1 < bytes.size() && (bytes[i] || bytes[i + 1]); i += 2) {
    password += static_cast<wchar_t>(bytes[i] | bytes[i + 1] << 8);
  }
  return QDWString(password);
}
