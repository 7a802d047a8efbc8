#pragma once

#include "tablesupport/calendar_table.h"

// Ordinary logged values: a row a record or a step of time, a column a variable, and the totals of
// counters in their headers.
class QDXmlTableSTD : public QDXmlCalendarTable {
 protected:
  void LoadRange(const TimeRange& range) override;
  void AppendHeaders(std::string& out) const override;
  void AppendImages(std::string& out) const override;
  void AppendButtons(std::string& out) const override;
  void SendRows(DocumentStream& stream) const override;

  virtual CalendarPeriod::Future StepsBack() const { return CalendarPeriod::kNotIntoFuture; }
  // The column of a valid value, if the kind has one for it. True when it shows an event.
  virtual bool AppendCell(std::string& out, const tagSTableVariable& variable,
                          const QDLoggerData::CDataRecord& record) const;

 private:
  QDLoggerData data_;
  const QDLoggerData::CRecordGroup* rows_ = nullptr;
};

// The list of power-quality events that tell on which phases they began and ended.
class QDXmlTableHXEVQ : public QDXmlTableSTD {
 protected:
  CalendarPeriod::Future StepsBack() const override { return CalendarPeriod::kAlsoIntoFuture; }
  bool AppendCell(std::string& out, const tagSTableVariable& variable,
                  const QDLoggerData::CDataRecord& record) const override;
};
