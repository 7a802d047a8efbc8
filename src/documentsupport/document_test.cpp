#include "documentsupport/document.h"

#include "documentsupport/row_period.h"
#include "documentsupport/shown_values.h"
#include "documentsupport/toolbar.h"
#include "platform/system/time/time.h"
#include "tools/xml/xml_testing.h"

TEST(Documents, WritesNumbersAsTheFormatDoes) {
  for (const double value : {0.0, -0.0, 230.4, -0.000001, 0.0000005, 0.9999996, 999999999.999999,
                             1.0000015, 1e9, -4e18, 1e300, std::nan(""), HUGE_VAL}) {
    std::string out;
    AppendReal(out, value);
    EXPECT_EQ(out, Format("%f", value));
  }
}

TEST(Documents, NamesTheLastDayOfAWeekThatSummerTimeShortens) {
  SetLocalTimeZone("Europe/Madrid");
  const QDDateTime begin(2009, 3, 22, 23, 0, 0, 0, 0), end(2009, 3, 29, 22, 0, 0, 0, 0);
  std::string out;
  CalendarPeriod{{begin, end}, "WEEK"}.AppendTitle(out);
  EXPECT_EQ(Texts(out),
            "textId=IDS_00755 date=22032009230000 pattern= w, d MMMM yyyy -  "
            "date=28032009230000 pattern=d MMMM yyyy ");
}

TEST(Documents, MovesWholeLocalDaysOverChangesOfClock) {
  const auto utc = [](int year, int month, int day, int hour) {
    return QDDateTime(year, month, day, hour, 0, 0, 0, 0);
  };
  struct {
    const char* zone;
    const char* group_by;
    TimeRange range;
    std::vector<QDDateTime> ends;  // of the periods that follow
  } cases[] = {
      {"Europe/Madrid",
       "USER",
       {utc(2025, 3, 23, 23), utc(2025, 3, 30, 22)},
       {utc(2025, 4, 6, 22), utc(2025, 4, 13, 22)}},
      {"Europe/Madrid",
       "USER",
       {utc(2025, 3, 29, 23), utc(2025, 3, 30, 22)},
       {utc(2025, 3, 31, 22), utc(2025, 4, 1, 22)}},
      {"Atlantic/Azores",
       "DAY",
       {utc(2025, 3, 28, 1), utc(2025, 3, 29, 1)},
       {utc(2025, 3, 30, 1), utc(2025, 3, 31, 0), utc(2025, 4, 1, 0)}},
  };
  for (const auto& c : cases) {
    ASSERT_TRUE(SetLocalTimeZone(c.zone));
    CalendarPeriod period{c.range, c.group_by};
    std::vector<QDDateTime> begins;
    for (const QDDateTime& end : c.ends) {
      begins.push_back(period.begin);
      static_cast<TimeRange&>(period) = period.Next();
      EXPECT_EQ(DateText(period.end), DateText(end)) << c.zone;
    }
    for (; !begins.empty(); begins.pop_back()) {
      static_cast<TimeRange&>(period) = period.Previous(CalendarPeriod::kAlsoIntoFuture);
      EXPECT_EQ(DateText(period.begin), DateText(begins.back())) << c.zone;
    }
  }
  SetLocalTimeZone("UTC");
}

TEST(Documents, OffersRowsAsTheyAreStored) {
  const QDDateTime begin(2025, 1, 1, 0, 0, 0, 0, 0), end(2025, 1, 2, 0, 0, 0, 0, 0);
  for (const auto& [seconds, text, number] :
       {std::tuple{30, "IDS_64301", 30}, {90, "IDS_64301", 90}, {120, "IDS_00757", 2}}) {
    RowPeriod rows;
    tagSVariableInfo info;
    info.period = seconds;
    rows.AddVariable(info);
    std::string out;
    rows.AppendButton(out, {{begin, end}}, "");
    const std::string shown = Format("<textId>%s</textId><paramInteger>%d<", text, number);
    EXPECT_NE(out.find(shown), out.npos) << out;
  }
}

TEST(Documents, OffersOnlyPeriodsThatCanHoldData) {
  const QDDateTime first(2000, 1, 1, 0, 0, 0, 0, 0), later(2000, 1, 1, 0, 0, 1, 0, 0);
  std::string out;
  AppendPreviousButton(out, {first, later}, "<a>1</a>");
  AppendPreviousButton(out, {later, later}, "<a>1</a><b>2</b>");
  AppendNextButton(out, {QDDateTime::UTC() + QDDateTimeSpan(1, 0, 0, 0, 0, 0), later}, "");
  AppendGoToButton(out, {later, QDDateTime()}, "");
  EXPECT_EQ(Texts(out),
            "type=BSTD enabled=F textId=IDS_00234 info=ALL "
            "type=BSTD enabled=T textId=IDS_00234 info=ALL begin=01012000000001 "
            "end=01012000000001 a=1 b=2 "
            "type=BSTD enabled=F textId=IDS_00235 info=ALL "
            "type=BGOTO enabled=T textId=IDS_00413 info=ALL begin=01012000000001 ");
}
