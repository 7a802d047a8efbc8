#include "driversupport/devices/common/name_pattern.h"

#include "platform/system/text/text.h"

namespace {

constexpr std::wstring_view kKinds[] = {L"I", L"MX", L"MN"};
constexpr std::wstring_view kPhases[] = {L"123", L"12", L"23", L"31", L"1", L"2", L"3", L""};

std::wstring_view KindWord(ValueKind kind) {
  return kind == ValueKind::kMaximum   ? kKinds[1]
         : kind == ValueKind::kMinimum ? kKinds[2]
                                       : kKinds[0];
}

}  // namespace

std::wstring ExpandName(std::wstring_view pattern, ValueKind kind, std::wstring_view phase,
                        int number) {
  std::wstring name;
  for (wchar_t ch : pattern) {
    if (ch == L'$') {
      name += KindWord(kind);
    } else if (ch == L'*') {
      name += phase;
    } else if (ch == L'#') {
      if (number != 0) name += std::to_wstring(number);
    } else {
      name += ch;
    }
  }
  if (kind == ValueKind::kBegin) name += L'B';
  if (kind == ValueKind::kEnd) name += L'E';
  return name;
}

bool NameMatches(std::wstring_view pattern, std::wstring_view name) {
  if (pattern.empty()) return name.empty();
  const std::wstring_view rest = pattern.substr(1);
  const auto try_words = [&](auto& words) {
    for (std::wstring_view word : words) {
      if (name.starts_with(word) && NameMatches(rest, name.substr(word.size()))) return true;
    }
    return false;
  };
  if (pattern[0] == L'$') return try_words(kKinds);
  if (pattern[0] == L'*') return try_words(kPhases);
  if (pattern[0] == L'#' || pattern[0] == L'+') {
    size_t digits = 0;
    while (digits < name.size() && IsDigitUnit(name[digits])) ++digits;
    if (digits == 0 || (pattern[0] == L'+' && name.substr(0, digits) == L"1")) return false;
    return NameMatches(rest, name.substr(digits));
  }
  return !name.empty() && name[0] == pattern[0] && NameMatches(rest, name.substr(1));
}

bool NameMatchesAny(std::wstring_view patterns, std::wstring_view name) {
  while (!patterns.empty()) {
    const std::wstring_view pattern = patterns.substr(0, patterns.find(L' '));
    if (NameMatches(pattern, name)) return true;
    patterns.remove_prefix(std::min(pattern.size() + 1, patterns.size()));
  }
  return false;
}
