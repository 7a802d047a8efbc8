#pragma once

#include <array>
#include <map>
#include <vector>

#include "tools/dates/date_time.h"
#include "tools/xml/xml_document.h"

// A tariff discriminator's file: which type of hour it is, at each time of each day of its
// calendar.
class TariffDiscriminator {
 public:
  // The file of that name in the configuration folder. One that is missing or damaged knows no
  // hour.
  explicit TariffDiscriminator(const wchar_t* file_name);

  const QDWString& FileName() const { return file_name_; }

  // A stretch of local time without a change of the hour's type, which is empty where none is
  // given.
  struct Hours {
    QDDateTime from, to;
    QDWString type;
  };
  Hours At(const QDDateTime& local_time) const;
  // How much of that local time is of the type: 0 to 1.
  double Share(const QDWString& type, const QDDateTime& from, const QDDateTime& to) const;
  // Whether the calendar gives any day of that year a type.
  bool HasDays(int year) const { return years_.contains(year); }

 private:
  struct Slot {
    int from, to;  // minutes of the day
    QDWString type;
  };
  struct DayType {
    QDWString id;
    std::vector<Slot> slots;
  };
  // The place of the type among day_types_, by month and day; -1 for none.
  using Calendar = std::array<std::array<int, 31>, 12>;

  void ReadDayTypes(const XmlNode& days, const XmlNode& hour_types);
  void ReadCalendar(const XmlNode& calendar);
  void TellOfEnd(int year) const;

  QDWString file_name_;
  std::vector<DayType> day_types_;
  std::map<int, Calendar> years_;  // those with days
};
