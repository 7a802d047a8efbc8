#pragma once

#include "driversupport/logged/eve_logger_data.h"
#include "tablesupport/calendar_table.h"

// A table of what devices keep in event files of their own.
class QDXmlEventFileTable : public QDXmlCalendarTable {
 protected:
  using Record = QDEveLoggerData::CDataRecord;

  // The rows of one moment.
  virtual void AppendRows(std::string& out, const Record& record) const = 0;

 private:
  void LoadRange(const TimeRange& range) final;
  void SendRows(DocumentStream& stream) const final;

  QDEveLoggerData data_;
  const QDEveLoggerData::CRecordGroup* records_ = nullptr;
};

// The events that devices have reported: a row a moment, in which a device can have several.
class QDXmlTableEVE : public QDXmlEventFileTable {
 protected:
  void AppendHeaders(std::string& out) const override;
  void AppendButtons(std::string& out) const override;
  void AppendRows(std::string& out, const Record& record) const override;
};

// When parking spaces were taken and left: a row a stay, with marks on what is in doubt.
class QDXmlTableMOV : public QDXmlEventFileTable {
 protected:
  std::string Title() const override { return TitleWithDevices(); }
  void AppendHeaders(std::string& out) const override;
  void AppendImages(std::string& out) const override;
  void AppendButtons(std::string& out) const override;
  void AppendRows(std::string& out, const Record& record) const override;
};
