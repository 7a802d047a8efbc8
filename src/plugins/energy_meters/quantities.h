#pragma once

#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

// The grid from which the variables of a Sorvan are chosen. An Ulvane has a part of it: no tariffs,
// inputs or pulse counters.

constexpr int kMeterTariffs = 3;
// The columns: these two, then the tariffs.
enum { kTotalColumn, kPartialColumn, kMeterColumns = kPartialColumn + 1 + kMeterTariffs };

struct MeterRow {
  const wchar_t* code;  // of its total
  int label;
  const wchar_t* direction;  // of an energy, behind its label
  int number = 0;            // of all others, in their label

  // Empty where the row has no cell.
  QDWString CodeIn(int column) const {
    if (column == kTotalColumn) return code;
    if (!direction) return {};
    return column == kPartialColumn ? QDFormat(L"P%s", code)
                                    : QDFormat(L"%sT%d", code, column - kPartialColumn);
  }
};
constexpr MeterRow kMeterRows[] = {
    {L"AE", 566_text, L" (+)"},      {L"IE", 568_text, L" (+)"},
    {L"CE", 567_text, L" (+)"},      {L"NAE", 566_text, L" (-)"},
    {L"NIE", 568_text, L" (-)"},     {L"NCE", 567_text, L" (-)"},
    {L"DO1", 573_text, nullptr, 1},  {L"DO2", 573_text, nullptr, 2},
    {L"DI1", 572_text, nullptr, 1},  {L"DI2", 572_text, nullptr, 2},
    {L"C1", 32065_text, nullptr, 1}, {L"C2", 32065_text, nullptr, 2},
};

// The titles of the first two columns, and of a tariff's.
constexpr int kMeterColumnTitles[] = {32943_text, 32944_text};
inline QDWString TariffColumnTitle(int column) {
  return QDFormat(QDLoadString(622_text).Text(), column - kPartialColumn);
}
