#pragma once

#include <string>
#include <vector>

#include "driversupport/driver.h"
#include "remote/http_request.h"
#include "remote/http_response.h"
#include "tablesupport/document.h"

// The base of every kind of table of logged data. A creator gives it variables and a period, then
// CreateXmlCode writes all that stands between the frame's <info> and </table>: title and headers,
// the toolbar, the rows. Serves one request.
//
// The pieces that the kinds share append to a text, which the kind sends as it grows.
class QDXmlTable {
 public:
  // What Type() answers.
  enum Kind {
    kStandard = 1,
    kHarmonics = 2,
    kWaveforms = 3,
    kEventDurations = 5,
    kEventVoltages = 6,
    kDeviceEvents = 9,
    kMovements = 10,
    kClosures = 11,
    kExtendedEvents = 12,
    kDatedWaveforms = 13,
  };

  QDXmlTable() = default;
  QDXmlTable(const QDXmlTable&) = delete;
  QDXmlTable& operator=(const QDXmlTable&) = delete;
  virtual ~QDXmlTable() = default;

  virtual int Type() const = 0;
  // Adds a variable by its full name; one that is there already changes nothing. Always true.
  virtual bool AddVariable(const QDWString& name, const tagSVariableInfo& info);
  // The period in UTC, the parts wanted (TableParts), the word of the calendar grouping ("WEEK"),
  // and the seconds of a row: 0 as the data is stored, -1 as the kind chooses. Always true.
  bool Setup(const QDDateTime& begin, const QDDateTime& end, uint32_t parts,
             const QDString& group_by);
  bool Setup(const QDDateTime& begin, const QDDateTime& end, int period, uint32_t parts,
             const QDString& group_by);
  // False, and nothing written, when there is no variable to load or no valid period.
  virtual bool CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response) = 0;

 protected:
  struct tagSTableVariable {
    std::string xml_name;  // the full name, escaped
    QDWString name;
    // Replace the title of `info` when the kind has its own: ids ("IDS_00355") or plain texts.
    std::vector<QDString> title_texts;
    tagSVariableInfo info;
    double total = 0;  // of a counter
  };

  bool Wants(TableParts part) const { return (parts_ & part) != 0; }
  bool IsVariable(const QDWString& name) const;

  // The look of every title, up to </title>.
  static void AppendTitleStyle(std::string& out);
  // <tableInfo> up to the first header.
  static void BeginTableInfo(std::string& out);
  // A header for each variable.
  void CreateTableVariablesHeaderInfoXmlCode(std::string& out, bool with_units) const;
  static void AppendVariableTitle(std::string& out, const tagSTableVariable& variable);
  // "<textStr>text</textStr>"
  static void AppendText(std::string& out, const wchar_t* text);
  // The device as people know it: "Sums" for "R$CAL_Sums".
  static QDWString ShownDevice(const QDWString& device);
  // A number with its decimals.
  static void AppendNumber(std::string& out, double value, int decimals);

  // By what a viewer sorts a cell.
  static void SendOrderWeight(std::string& out, double weight, bool in_cell_info);
  static void SendOrderWeight(std::string& out, const QDDateTime& time, bool in_cell_info);
  // "1h 2' 3'' 456 ms"; empty for less than nothing.
  static std::string Duration2String(double milliseconds);

  // The variables, as buttons ask for them.
  std::string VariableParams() const;

  // The stored record nearest to a date, among all files of the variables, and, when the toolbar is
  // wanted, those before and after it. What there is none of becomes invalid.
  void NearestPreviousNextDateRecord(const std::vector<QDWString>& names, const QDDateTime& date,
                                     QDDateTime& nearest, QDDateTime& previous,
                                     QDDateTime& next) const;

  std::vector<tagSTableVariable> variables_;
  QDDateTime begin_, end_;  // UTC
  QDDateTimeSpan period_;
  uint32_t parts_ = kPartsAll;
  QDString group_by_ = "WEEK";
};
