#include "driversupport/devices/quality/analyser_passwords.h"

#include "platform/system/text/text.h"
#include "support/meridane_setup.h"

namespace {

std::string Setting(const wchar_t* name, const wchar_t* missing) {
  const auto text = UserSettings().ReadString(name, AnalyserPasswords::kLength);
  return AnalyserPasswords::FromText(WideToUtf8(text.value_or(missing)).c_str());
}

}  // namespace

std::string DefaultAnalyserPassword() { return Setting(L"DefaultAnalyserPassword", L"8573"); }
std::string AnalyserAccessCode() { return Setting(L"AnalyserAccessCode", L"0000"); }

std::string AnalyserPasswords::FromText(const char* text) {
  const std::string whole(text);
  return whole.size() >= kLength ? whole.substr(0, kLength) : Format("%04d", ReadInt(text));
}
