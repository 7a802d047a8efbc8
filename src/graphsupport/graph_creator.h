#pragma once

#include <memory>

#include "documentsupport/row_period.h"
#include "graphsupport/axis.h"

struct GraphKind;

// The document of logger/graph.xml, and of the graphs of reports: a graph of the kind that the
// first variable's data has, with a zone for each group of variables that can share their scales.
// Serves one document: Setup and add variables, in any order, then CreateXmlCode.
class QDXmlCreatorGraph {
 public:
  QDXmlCreatorGraph() = default;
  QDXmlCreatorGraph(const QDXmlCreatorGraph&) = delete;
  QDXmlCreatorGraph& operator=(const QDXmlCreatorGraph&) = delete;

  // The time in UTC (without both ends the present period), the seconds of a point or a word of
  // RowPeriod, the parts wanted (TableParts) and the word of the grouping. Ordinary values are
  // taken from `preloaded` if there is such a set, which stays the caller's and holds its drivers.
  void Setup(const QDDateTime& begin, const QDDateTime& end, int period, uint32_t parts,
             const QDString& group_by, bool with_declaration = true,
             QDLoggerData* preloaded = nullptr);
  // By its full name, which may have a tariff filter. False when no running driver has it, or its
  // data is of another kind than the graph's.
  bool AddVariable(const QDWString& name);
  // Answers with the document; the caller ends the response. False, and nothing written, without a
  // variable.
  bool CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response);

 private:
  // What follows the frame: for a range of time, and for the record nearest to its begin.
  void SendRange(DocumentStream& stream);
  void SendRecord(DocumentStream& stream);
  void AppendRangeToolbar(std::string& out) const;
  void SendZones(DocumentStream& stream, const TimeRange& range,
                 const QDLoggerData::CRecordGroup& records) const;
  void Load(QDLoggerData& data, const TimeRange& range) const;
  std::string VariableParams() const;
  bool Wants(TableParts part) const { return (parts_ & part) != 0; }

  CalendarPeriod range_;
  RowPeriod period_;
  uint32_t parts_ = kPartsAll;
  bool with_declaration_ = true;
  QDLoggerData* preloaded_ = nullptr;

  const GraphKind* kind_ = nullptr;
  std::vector<std::unique_ptr<QDXmlGraphSubset>> subsets_;
  std::vector<std::unique_ptr<QDXmlGraphAxis>> zones_;
};
