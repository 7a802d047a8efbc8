#pragma once

#include "tablesupport/table.h"

// A table that shows a calendar period: a day, a week, a month, a quarter or a year, by the word of
// its grouping, or whatever period the user chose. Its toolbar moves on by such periods.
class QDXmlCalendarTable : public QDXmlTable {
 protected:
  // Shows the present period when none was asked for. False when the date is out of all bounds.
  bool CompletePeriod();
  // The period as a title, up to </title>.
  void AppendPeriodTitle(std::string& out) const;
  void AppendToolbar(std::string& out) const;
};
