#pragma once

#include <memory>

#include "tablesupport/table.h"

struct TableKind;

// The document of logger/table.xml: a table of the kind that the first variable's data has. Serves
// one request: add variables, Setup, CreateXmlCode.
class QDXmlCreatorTable {
 public:
  QDXmlCreatorTable();
  virtual ~QDXmlCreatorTable() = default;

  // By its full name, which may have a tariff filter. False when no running driver has it, or its
  // data is of another kind than the table's.
  virtual bool AddVariable(const QDWString& name);
  // The time in UTC (without both ends the present period), the seconds of a row or a word of
  // RowPeriod, the parts wanted (TableParts) and the word of the grouping. False while there is no
  // variable.
  bool Setup(const QDDateTime& begin, const QDDateTime& end, int period, uint32_t parts,
             const QDString& group_by);
  // Null while there is no variable.
  QDXmlTable* XmlTable() const { return table_.get(); }
  // Answers with the document; the caller ends the response. False, and nothing written, without a
  // variable.
  bool CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response);

 protected:
  explicit QDXmlCreatorTable(std::span<const TableKind> kinds) : kinds_(kinds) {}

 private:
  const std::span<const TableKind> kinds_;
  const TableKind* kind_ = nullptr;  // of the table
  std::unique_ptr<QDXmlTable> table_;
  uint32_t parts_ = kPartsAll;
};

// The variable that holds the events meant by a name: "Meter1.TEVE" for the device "Meter1".
QDWString EventsVariable(const QDWString& name);

// The document of devices/eventsTable.xml: the same for the events, movements and closures that
// devices keep in files of their own.
class QDXmlCreatorTableEVE : public QDXmlCreatorTable {
 public:
  QDXmlCreatorTableEVE();
  // Also takes a device alone.
  bool AddVariable(const QDWString& name) override;
};
