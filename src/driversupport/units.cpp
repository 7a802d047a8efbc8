// Names of sample modes and of units, and the units that users make up themselves.
#include <deque>
#include <mutex>
#include <string>
#include <string_view>

#include "driversupport/driver.h"
#include "platform/system/text/locale.h"

namespace {

constexpr struct {
  int mode;
  const wchar_t* text;
  bool read;  // configurations may name it
} kSampleModes[] = {
    {kSampleMax, L"max", true},
    {kSampleMin, L"min", true},
    {kSampleAverage, L"average", true},
    {kSampleLast, L"last", true},
    {kSampleDifferential, L"differential", true},
    {kSampleSamples, L"samples", false},
    {kSampleDiscrete, L"discrete", false},
    {kSampleFirst, L"first", true},
    {kSamplePfAverage, L"pfAverage", true},
    {kSamplePfMax, L"pfMax", true},
    {kSamplePfMin, L"pfMin", true},
};

struct Unit {
  int units;
  const wchar_t* code;
  const wchar_t* text;
};
constexpr Unit kUnits[] = {
    {kUnitsVolt, L"#V", L"V"},
    {kUnitsAmpere, L"#A", L"A"},
    {kUnitsVoltAmpere, L"#VA", L"VA"},
    {kUnitsWatt, L"#W", L"W"},
    {kUnitsVarInductive, L"#VARL", L"varL"},
    {kUnitsVarCapacitive, L"#VARC", L"varC"},
    {kUnitsPowerFactor, L"#PF", L""},
    {kUnitsHertz, L"#HZ", L"Hz"},
    {kUnitsPercent, L"#PERCENT", L"%"},
    {kUnitsWattHour, L"#WH", L"Wh"},
    {kUnitsVarHourInductive, L"#VARLH", L"varLh"},
    {kUnitsVarHourCapacitive, L"#VARCH", L"varCh"},
    {kUnitsDateTime, L"#DATETIME", L""},
    {kUnitsMonetary, L"#MONETARY", L""},  // the user's currency
    {kUnitsVoltAmpereHour, L"#VAH", L"VAh"},
    {kUnitsSecond, L"#SECONDS", L"s"},
    {kUnitsWattYear, L"#WA", L"Wa"},
};

// Appends the unit as users read it.
void AppendUnit(QDWString& out, const Unit& unit) {
  out += unit.units == kUnitsMonetary ? GetLocaleInfoW(LOCALE_SCURRENCY).c_str() : unit.text;
}

const wchar_t* Prefix(int power) {
  switch (power) {
    case 3:
      return L"k";
    case 6:
      return L"M";
    case -3:
      return L"m";
    case -6:
      return L"u";
    default:
      return L"";
  }
}

// The units that are no code of ours, in the order in which they came.
struct RegisteredUnits {
  std::mutex mutex;
  std::deque<std::wstring> texts;
};
RegisteredUnits& Registered() {
  static RegisteredUnits units;
  return units;
}

void RegisteredText(QDWString& out, int code) {
  RegisteredUnits& registered = Registered();
  std::lock_guard lock(registered.mutex);
  const size_t index = static_cast<size_t>(code - kUnitsRegistered);
  out = code >= kUnitsRegistered && index < registered.texts.size()
            ? registered.texts[index].c_str()
            : L"";
}

}  // namespace

void QDDriver::SampleModeText(QDWString& out, int mode) {
  out = L"none";
  for (const auto& row : kSampleModes) {
    if (row.mode == mode) out = row.text;
  }
}

int QDDriver::SampleModeFromText(const wchar_t* text) {
  for (const auto& row : kSampleModes) {
    if (row.read && std::wstring_view(text) == row.text) return row.mode;
  }
  return kSampleNone;
}

void QDDriver::MeasureUnitsText(QDWString& out, const wchar_t* unit, int power) {
  if (unit[0] != '#') {
    out = unit;
    return;
  }
  out = Prefix(power);
  for (const Unit& row : kUnits) {
    // The watt-year gets its text by its number only, not by its code.
    if (row.units != kUnitsWattYear && std::wstring_view(unit) == row.code) AppendUnit(out, row);
  }
}

void QDDriver::MeasureUnitsText(QDWString& out, int code, int power) {
  if (code >= kUnitsRegistered) {
    RegisteredText(out, code);
    return;
  }
  out = Prefix(power);
  for (const Unit& row : kUnits) {
    if (row.units == code) AppendUnit(out, row);
  }
}

void QDDriver::MeasureUnitsTextCode(QDWString& out, int code) {
  RegisteredText(out, code);
  for (const auto& row : kUnits) {
    if (row.units == code) out = row.code;
  }
}

int QDDriver::MeasureUnitsCode(const wchar_t* text) {
  for (const auto& row : kUnits) {
    if (std::wstring_view(text) == row.code) return row.units;
  }
  return RegisterUnitsText(text);
}

int QDDriver::RegisterUnitsText(const wchar_t* text) {
  RegisteredUnits& registered = Registered();
  std::lock_guard lock(registered.mutex);
  std::deque<std::wstring>& texts = registered.texts;
  const auto found = std::find(texts.begin(), texts.end(), text);
  if (found != texts.end()) return kUnitsRegistered + static_cast<int>(found - texts.begin());
  texts.emplace_back(text);
  return kUnitsRegistered + static_cast<int>(texts.size()) - 1;
}
