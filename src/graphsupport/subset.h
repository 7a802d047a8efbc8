#pragma once

#include "documentsupport/calendar_period.h"
#include "documentsupport/document.h"
#include "documentsupport/shown_values.h"
#include "graphsupport/graph_style.h"

// What zones, axes and subsets know of the request, and the records that they draw.
struct STagGraphRequestInfo {
  bool Wants(TableParts part) const { return (parts & part) != 0; }
  // What the first record has at a place; null when that is of another class, or there is none.
  template <typename Complex>
  const Complex* FirstValue(int place) const {
    return records.NRecords() > 0 ? ComplexAt<Complex>(*records.Begin(), place) : nullptr;
  }

  TimeRange range;
  uint32_t parts;
  int asked_period;   // seconds, or a word of RowPeriod
  int record_period;  // seconds between the records
  const QDLoggerData::CRecordGroup& records;
};

// One variable's series in a graph.
class QDXmlGraphSubset {
 public:
  // Of its full name, with any filter.
  QDXmlGraphSubset(const QDWString& id, const tagSVariableInfo& info);
  QDXmlGraphSubset(const QDXmlGraphSubset&) = delete;
  QDXmlGraphSubset& operator=(const QDXmlGraphSubset&) = delete;
  virtual ~QDXmlGraphSubset() = default;

  const QDWString& Id() const { return id_; }
  const tagSVariableInfo& Info() const { return info_; }
  // Its text is the series' title too.
  STagLegendInfo& Legend() { return legend_; }
  // In the records; -1 when they don't have the variable.
  int Place(const STagGraphRequestInfo& graph) const {
    return graph.records.Info().VariableIndex(id_);
  }

  // The decimal power of the unit in which it writes its values.
  virtual int ShownFactor() const { return info_.user_unit_factor; }
  // Whether another of its own class can be drawn against the same scales.
  virtual bool SharesAxisWith(const QDXmlGraphSubset& other) const;

  // The <subset>, and the marks that it adds to its axis.
  void CreateXmlDocument(DocumentStream& stream, const STagGraphRequestInfo& graph) const;
  virtual void CreateAnnotationXml(std::string&, const STagGraphRequestInfo&) const {}

 protected:
  // <type> and <style>, as AppendLook writes them, and what else tells how it is drawn.
  virtual void AppendRepresentation(std::string& out, const STagGraphRequestInfo& graph) const = 0;
  // What stands between title and legend.
  virtual void AppendOrigin(std::string&) const {}
  virtual int XDecimals() const { return 0; }
  // <period>, the widest gap that is still joined, and a <value> for each point.
  virtual void SendPoints(DocumentStream& stream, const STagGraphRequestInfo& graph) const = 0;

  static void AppendLook(std::string& out, const char* type, const char* style = "SOLID");
  // `more` are further elements of the point.
  static void AppendPoint(std::string& out, std::string_view x, double y,
                          std::string_view more = {});

  const ShownUnit unit_;

 private:
  const QDWString id_;
  const tagSVariableInfo info_;
  STagLegendInfo legend_;
};

// A dotted line across a graph at a date, which is written beside it.
struct GraphMark {
  // Marks of one graph are written one below the other.
  static int Height(int highest, int number) { return std::max(highest - 5 * number, 5); }
  // When something ends that lasts so many milliseconds; what is below one is dropped.
  static QDDateTime End(const QDDateTime& begin, double duration);

  void Append(std::string& out) const;

  QDDateTime date;
  enum Side { kLeft, kRight } text_side;
  int height;  // of the text, in percent
  uint32_t color = kGraphWhite;
  int space = 2;  // between the dots
  bool has_dashes = true;
};
