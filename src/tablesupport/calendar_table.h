#pragma once

#include "tablesupport/table.h"

// A table that shows a calendar period: a day, a week, a month, a quarter or a year, by the word of
// its grouping, or whatever period the user chose. Its toolbar moves on by such periods.
class QDXmlCalendarTable : public QDXmlTable {
 protected:
  // Loads the records of that time.
  virtual void LoadRange(const TimeRange& range) = 0;

  // The period by its name, and the same below the names of the variables' devices.
  std::string Title() const override;
  std::string TitleWithDevices() const;

 private:
  bool Load() final;
};
