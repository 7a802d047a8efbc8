#pragma once

#include "driversupport/logged/eve_logger_data.h"
#include "tablesupport/calendar_table.h"

// The events that devices have reported: a row a moment, in which a device can have several.
class QDXmlTableEVE : public QDXmlCalendarTable {
 public:
  int Type() const override { return kDeviceEvents; }
  bool CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response) override;

 private:
  void AppendHeaders(std::string& out) const;
  void AppendRow(std::string& out, const QDEveLoggerData::CDataRecord& record,
                 const std::vector<int>& places) const;
};

// The variable that holds the events meant by a name: "Meter1.TEVE" for the device "Meter1".
QDWString EventsVariable(const QDWString& name);

// The document of devices/eventsTable.xml: the events that devices keep in files of their own.
// Serves one request: name devices, Setup, CreateXmlCode.
class QDXmlCreatorTableEVE {
 public:
  // A device, or the variable that holds its events. False for what has none.
  bool AddVariable(const QDWString& name);
  // As that of the table; false while there is no variable.
  bool Setup(const QDDateTime& begin, const QDDateTime& end, uint32_t parts,
             const QDString& group_by);
  // Answers with the document; the caller ends the response. False, and nothing written, without a
  // variable.
  bool CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response);

 private:
  std::unique_ptr<QDXmlTable> table_;
  uint32_t parts_ = kPartsAll;
};
