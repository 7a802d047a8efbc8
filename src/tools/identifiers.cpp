#include "tools/identifiers.h"

#include <atomic>
#include <chrono>

#include "tools/format.h"

namespace {

std::atomic<uint32_t> last_id = 0;

uint32_t TimeAsId() {
  using namespace std::chrono;
  const auto now = floor<seconds>(system_clock::now());
  const auto day = floor<days>(now);
  const year_month_day date(day);
  const hh_mm_ss time(now - day);
  return (static_cast<uint32_t>(int{date.year()} + 1) & 0xF) << 28 | unsigned{date.month()} << 24 |
         unsigned{date.day()} << 19 | static_cast<uint32_t>(time.hours().count()) << 14 |
         static_cast<uint32_t>(time.minutes().count()) << 8 |
         static_cast<uint32_t>(time.seconds().count()) << 2;
}

bool IsForbidden(wchar_t unit) {
  return std::wstring_view(L"'\xBF?\xA1!\\/<>:\"|*#.").find(unit) != std::wstring_view::npos;
}

// Names that a file cannot have because a device of the operating system has them.
bool IsReserved(const wchar_t* text) {
  for (const wchar_t* name : {L"CON", L"AUX", L"PRN", L"NUL"}) {
    if (CompareNoCase(text, name) == 0) return true;
  }
  const bool port = CompareNoCase(text, L"COM", 3) == 0 || CompareNoCase(text, L"LPT", 3) == 0;
  return port && text[3] >= '1' && text[3] <= '9' && text[4] == 0;
}

}  // namespace

uint32_t GetNewId() {
  const uint32_t now = TimeAsId();
  uint32_t last = last_id;
  uint32_t id = 0;
  do {
    id = now > last ? now : last + 1;
  } while (!last_id.compare_exchange_weak(last, id));
  return id;
}

bool IsValidId(const wchar_t* text, bool allow_spaces) {
  const std::wstring_view name(text);
  if (name.empty() || name.front() == ' ' || name.back() == ' ') return false;
  for (const wchar_t unit : name) {
    if (IsForbidden(unit) || (unit == ' ' && !allow_spaces)) return false;
  }
  return !IsReserved(text);
}

bool HasPairedBrackets(std::wstring_view name) {
  int open = 0;
  for (const wchar_t unit : name) {
    if (unit == '[') ++open;
    if (unit == ']' && --open < 0) return false;
  }
  return open == 0;
}

bool IsValidVariablePart(const wchar_t* text, bool allow_spaces) {
  return IsValidId(text, allow_spaces) && HasPairedBrackets(text);
}

bool NormalizeId(QDWString& text) {
  for (int i = 0; i < text.GetLength(); ++i) {
    if (IsForbidden(text[i])) text.SetAt(i, L'_');
  }
  if (IsReserved(text)) {
    QDWString spread;  // COM1 becomes C_O_M_1
    for (int i = 0; i < text.GetLength(); ++i) {
      if (i > 0) spread += L'_';
      spread += static_cast<wchar_t>(ToUpperUnit(text[i]));
    }
    text = spread;
  }
  return true;
}

QDString StringId2String(uint32_t id) { return QDFormat("IDS_%05u", id); }
QDString& StringId2String(uint32_t id, QDString& out) { return out = QDFormat("IDS_%05u", id); }
QDWString& StringId2String(uint32_t id, QDWString& out) { return out = QDFormat(L"IDS_%05u", id); }

QDWString FreeName(const QDWString& name, const std::function<bool(const QDWString&)>& taken) {
  QDWString free = name;
  for (int number = 1; taken(free); ++number) free = QDFormat(L"%s_%d", name.Text(), number);
  return free;
}
