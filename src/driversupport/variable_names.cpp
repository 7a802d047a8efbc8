#include "driversupport/variable_names.h"

#include <string>

namespace {

// What stands before the separator, and what behind it. Without a separator the first is empty.
std::pair<std::wstring_view, std::wstring_view> SplitAt(std::wstring_view text, size_t place) {
  if (place == std::wstring_view::npos) return {{}, text};
  return {text.substr(0, place), text.substr(place + 1)};
}

void SplitVariable(std::wstring_view name, QDWString& device, QDWString& variable) {
  const auto [before, after] = SplitAt(name, name.find(L'.'));
  device.Assign(before);
  variable.Assign(after);
}

constexpr std::wstring_view kReserved = L"R$";
constexpr std::wstring_view kPrefixes[] = {L"R$CAL", L"R$EVE", L"R$PKC"};

}  // namespace

void SplitDriverVariable(const wchar_t* name, QDWString& device, QDWString& variable) {
  const QDWString copy(name);  // the name may be one of the outputs
  SplitVariable(copy.View(), device, variable);
}

QDWString JoinDriverVariable(const wchar_t* device, const wchar_t* variable) {
  return JoinFilterDriverVariable(L"", L"", device, variable);
}

void SplitFilterDriverVariable(const wchar_t* name, QDWString& filter, QDWString& parameter,
                               QDWString& device, QDWString& variable) {
  const QDWString copy(name);
  const auto [restriction, plain_name] = SplitAt(copy.View(), copy.View().rfind(L':'));
  const size_t at = restriction.rfind(L'@');
  filter.Assign(restriction.substr(0, at));
  parameter.Assign(at == restriction.npos ? L"" : restriction.substr(at + 1));
  SplitVariable(plain_name, device, variable);
}

QDWString WithoutBrackets(const wchar_t* name) {
  const std::wstring_view text(name);
  const bool has_brackets = text.size() > 1 && text.front() == L'[' && text.back() == L']';
  return QDWString(has_brackets ? text.substr(1, text.size() - 2) : text);
}

QDWString DeviceOfVariable(const wchar_t* name) {
  QDWString filter, parameter, device, variable;
  SplitFilterDriverVariable(name, filter, parameter, device, variable);
  return device;
}

QDWString JoinFilterDriverVariable(const wchar_t* filter, const wchar_t* parameter,
                                   const wchar_t* device, const wchar_t* variable) {
  std::wstring joined;
  if (*filter) {
    joined += filter;
    if (*parameter) (joined += L'@') += parameter;
    joined += L':';
  }
  ((joined += device) += L'.') += variable;
  return QDWString(joined);
}

void SplitDriverName(const wchar_t* name, QDWString& prefix, QDWString& rest) {
  const QDWString copy(name);
  const std::wstring_view text = copy.View();
  prefix.Empty();
  rest.Empty();
  if (!text.starts_with(kReserved)) rest = copy;
  for (std::wstring_view known : kPrefixes) {
    if (!text.starts_with(known)) continue;
    prefix.Assign(known);
    if (text.size() > known.size()) rest.Assign(text.substr(known.size() + 1));
  }
}

QDWString JoinDriverName(const wchar_t* prefix, const wchar_t* rest) {
  QDWString joined(prefix);
  if (*prefix) joined += L"_";
  return joined += rest;
}
