#include "tablesupport/calendar_table.h"

#include "tablesupport/toolbar.h"

bool QDXmlCalendarTable::CompletePeriod() {
  CalendarPeriod period{{begin_, end_}, group_by_};
  const bool is_valid = period.Complete();
  begin_ = period.begin;
  end_ = period.end;
  return is_valid;
}

void QDXmlCalendarTable::AppendPeriodTitle(std::string& out) const {
  out += "<title><text>";
  CalendarPeriod{{begin_, end_}, group_by_}.AppendTitle(out);
  out += "</text>";
  AppendTitleStyle(out);
}

void QDXmlCalendarTable::AppendToolbar(std::string& out) const {
  const CalendarPeriod period{{begin_, end_}, group_by_};
  const std::string variables = VariableParams();
  const std::string params = variables + Param("groupBy", group_by_.View());
  out += "<toolbar>";
  AppendPreviousButton(out, period.Previous(CalendarPeriod::kAlsoIntoFuture), params);
  AppendNextButton(out, period.Next(), params);
  AppendGoToButton(out, period, variables + Param("groupBy", "USER"));
  AppendGroupByButton(out, period, variables);
  out += "</toolbar>";
}
