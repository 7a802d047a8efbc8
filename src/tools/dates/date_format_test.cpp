#include "tools/dates/date_format.h"

#include <gtest/gtest.h>

TEST(FormatDateTime, WritesThePartsAskedForInTheLocalesOrder) {
  QDLocaleInformation<QDWString> locale;
  locale.timeSeparator = L":";
  locale.dateSeparator = L"/";
  locale.monthNames[0] = L"January";
  locale.dayNames[1] = L"Monday";
  locale.dayNameLength = 9;
  const struct {
    unsigned pattern;
    int order, long_order;
    std::wstring_view text;
  } cases[] = {
      {940, 1, 0, L"5/1/2009 9:07:03"},
      {941, 1, 0, L"05/01/2009 09:07:03"},
      {940, 0, 1, L"1/5/2009 9:07:03"},
      {0x002F, 2, 1, L"09/01/05"},
      {0x1FFF, 0, 0, L"05012009090703"},
      {0x0050, 1, 0, L"January Monday"},
      {0x007D, 0, 1, L"   Monday 05 January 2009"},
      {0x0600, 1, 1, L"03.045"},
      {0x0E00, 1, 1, L"03.045 045006"},
      {0x0280, 1, 1, L"9 03"},
      {0x0100, 1, 1, L"07"},
  };
  for (const auto& c : cases) {
    locale.dateOrder = c.order;
    locale.longDateOrder = c.long_order;
    QDWString out = L"old";
    FormatDateTime(out, QDDateTime(2009, 1, 5, 9, 7, 3, 45, 6), locale, c.pattern);
    EXPECT_EQ(std::wstring(out.View()), c.text) << c.pattern;
  }
}
