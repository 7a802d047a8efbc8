#pragma once

#include <functional>
#include <map>
#include <set>
#include <vector>

#include "tools/dates/date_time.h"
#include "tools/string.h"
#include "tools/xml/xml_document.h"

// Tells at which times the events that name it are checked. Once loaded and linked it never
// changes, and needs nothing of its document.
class QDTimeTable {
 public:
  // The table of an id or a name, or null.
  using Lookup = std::function<const QDTimeTable*(const wchar_t* text)>;

  virtual ~QDTimeTable() = default;

  // False when the element lacks an id or a name.
  virtual bool LoadXml(const XmlNode& node);
  // Finds the tables that this one names, once all are loaded. A name that is unknown, or that
  // leads back to this table, counts as none.
  virtual void Link(const Lookup&) {}
  // Whether events are checked at that local time.
  virtual bool IsActive(const QDDateTime& time) const = 0;

  const QDWString& Id() const { return id_; }
  const QDWString& Name() const { return name_; }

 private:
  QDWString id_, name_;
};

// The slots of a day, in which events are not checked.
class QDTimeTableDay : public QDTimeTable {
 public:
  // "08:30" as minutes of the day, from 0 to 1440; false for what is no such time.
  static bool ParseTime(const QDWString& text, uint16_t& minutes);

  // Leaves out slots that cannot be read, or end before they begin.
  bool LoadXml(const XmlNode& node) override;
  bool IsActive(const QDDateTime& time) const override;

 private:
  struct Slot {
    uint16_t from, to;  // minutes; `to` is outside
  };
  std::vector<Slot> slots_;  // by their beginning
};

// Names another table for each day. A day without one is active throughout.
class QDTimeTableOfDays : public QDTimeTable {
 public:
  void Link(const Lookup& find) override;
  bool IsActive(const QDDateTime& time) const override;

 protected:
  // The number under which the day of that time is named.
  virtual int DayKey(const QDDateTime& time) const = 0;
  // Takes the children "day1" to "day<count>" under the keys that follow `before`.
  void LoadDays(const XmlNode& parent, int count, int before);

 private:
  static bool LeadsTo(const QDTimeTable* from, const QDTimeTable* to,
                      std::set<const QDTimeTable*>& seen);

  std::map<int, QDWString> names_;
  std::map<int, const QDTimeTable*> tables_;
};

class QDTimeTableWeek : public QDTimeTableOfDays {
 public:
  bool LoadXml(const XmlNode& node) override;

 protected:
  int DayKey(const QDDateTime& time) const override { return time.DayOfWeek(); }
};

class QDTimeTableCalendar : public QDTimeTableOfDays {
 public:
  // Of two elements for one year the first counts.
  bool LoadXml(const XmlNode& node) override;

 protected:
  int DayKey(const QDDateTime& time) const override;
};
