#pragma once

#include <optional>

#include "documentsupport/toolbar.h"
#include "driversupport/logged/logger_data.h"

// What some variables have stored nearest to a date (UTC), or to the present if it is invalid, in
// any of their files; and the buttons that lead from there to other records.
class ShownRecord {
 public:
  // Records within so many milliseconds count as that one. The records beside it are only looked
  // for on demand. Holds no driver afterwards.
  ShownRecord(const std::vector<QDWString>& names, const QDDateTime& date, int milliseconds,
              bool with_neighbours);

  // Null when there is none.
  const QDLoggerData::CDataRecord* Record() const { return record_ ? &*record_ : nullptr; }
  // The record's date; without one, the date that was looked at.
  const QDDateTime& Date() const { return record_ ? record_->Time() : range_.begin; }
  // All that was loaded, and for which time.
  const QDLoggerData::CRecordGroup& Records() const { return *records_; }
  const TimeRange& Range() const { return range_; }
  // Where records have a variable's value; -1 if they don't.
  int PlaceOf(const QDWString& name) const { return data_.Info().VariableIndex(name); }

  // Previous, Next and Go to.
  void AppendButtons(std::string& out, std::string_view params, ButtonReach reach) const;

 private:
  TimeRange range_;
  QDDateTime previous_, next_;  // invalid where there is none
  QDLoggerData data_;
  const QDLoggerData::CRecordGroup* records_;
  std::optional<QDLoggerData::CDataRecord> record_;
};
