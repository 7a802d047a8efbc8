#pragma once

#include "documentsupport/calendar_period.h"
#include "driversupport/driver.h"

// The time that one row of a table, or one point of a graph, stands for.
class RowPeriod {
 public:
  // What can be asked for besides a number of seconds.
  enum : int { kAsStored = 0, kAutomatic = -1 };

  // Of the variables shown, the one that is stored most often counts.
  void AddVariable(const tagSVariableInfo& info);
  // What was asked for comes to this in that range.
  QDDateTimeSpan Resolved(const TimeRange& range) const;
  // The button that offers other lengths; `variables` are its last parameters.
  void AppendButton(std::string& out, const CalendarPeriod& period,
                    std::string_view variables) const;

  int asked = kAsStored;

 private:
  int stored_ = 0;  // seconds; 0 while none is known
};

// The steps in which a range is still readable: those in which it is stored, for a day.
QDDateTimeSpan AutomaticPeriod(const TimeRange& range, const QDDateTimeSpan& stored);
