#include "support/protected_password.h"

#include <string>
#include <string_view>

#include "platform/system/storage/protected_storage.h"
#include "platform/system/text/text.h"
#include "tools/base64.h"

namespace {

// No password and no Base64 begins like this.
constexpr std::wstring_view kMark = L"$1$";

}  // namespace

bool ProtectPassword(const char* password, QDWString& stored) {
  const std::string_view plain(password);
  if (plain.empty()) {
    stored.Empty();
    return true;
  }
  std::string sealed;
  if (!ProtectData(plain, sealed)) return false;
  QDWString text;
  EncodeBase64(text, sealed.data(), static_cast<int>(sealed.size()));
  stored = kMark.data();
  stored += text;
  return true;
}

bool IsProtectedPassword(const wchar_t* stored) {
  return std::wstring_view(stored).starts_with(kMark);
}

bool UnprotectPassword(const wchar_t* stored, QDString& password) {
  if (!IsProtectedPassword(stored)) {
    password = WideToUtf8(stored).c_str();
    return true;
  }
  const wchar_t* const text = stored + kMark.size();
  std::string sealed(DecodedBase64Size(text), '\0');
  std::string plain;
  if (!DecodeBase64(sealed.data(), text) || !UnprotectData(sealed, plain)) return false;
  password = plain.c_str();
  return true;
}
