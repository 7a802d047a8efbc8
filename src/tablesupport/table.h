#pragma once

#include <string>
#include <vector>

#include "documentsupport/calendar_period.h"
#include "documentsupport/document.h"
#include "documentsupport/row_period.h"
#include "documentsupport/shown_values.h"

// The base of every kind of table of logged data. A creator gives it variables and a period, then
// CreateXmlCode writes all that stands between the frame's <info> and </table>: title and headers,
// the toolbar, the rows. Serves one request.
class QDXmlTable {
 public:
  QDXmlTable() = default;
  QDXmlTable(const QDXmlTable&) = delete;
  QDXmlTable& operator=(const QDXmlTable&) = delete;
  virtual ~QDXmlTable() = default;

  // Adds a variable by its full name; one that is there already changes nothing. False when the
  // kind cannot show it.
  bool AddVariable(const QDWString& name, const tagSVariableInfo& info);
  // The time to show, the seconds of a row (or a word of RowPeriod), and the parts wanted
  // (TableParts).
  void Setup(const CalendarPeriod& range, int period, uint32_t parts);
  // False, and nothing written, when there is no variable to load or no valid period.
  bool CreateXmlCode(QDHttpResponse& response);

 protected:
  struct tagSTableVariable {
    QDWString name;
    std::string xml_name;  // the full name, escaped
    std::string title;     // pieces of a text block
    tagSVariableInfo info;
    ShownUnit unit;
    int place = -1;    // in the loaded records; -1 when they don't have it
    double total = 0;  // of a counter, in the shown unit
    // What the column of each number has before it, and before it comes again as the weight.
    std::string before_number{}, before_weight{};
  };

  // What a kind tells, in the order in which it is asked.

  // Whether it shows the variable, whose title it may replace.
  virtual bool Accept(tagSTableVariable&) { return true; }
  // Loads what is shown, and holds no driver afterwards. False when the period is none.
  virtual bool Load() = 0;
  // The pieces of the title's text; empty for no title.
  virtual std::string Title() const = 0;
  // What stands within <tableInfo>, and the pictures that the rows name.
  virtual void AppendHeaders(std::string& out) const = 0;
  virtual void AppendImages(std::string&) const {}
  virtual void AppendButtons(std::string& out) const = 0;
  // Ends when the stream says that the viewer has left.
  virtual void SendRows(DocumentStream& stream) const = 0;

  bool Wants(TableParts part) const { return (parts_ & part) != 0; }
  // Loads the variables' records of a time into a data set, whose request is an `Info`, and notes
  // their places. The set then holds their drivers.
  template <typename Info, typename Data>
  void Select(Data& data, const TimeRange& range) {
    Info info;
    for (const tagSTableVariable& variable : variables_) info.AddVariable(variable.name);
    data.Setup(info);
    data.SelectData(range.begin, range.end);
    for (auto& variable : variables_) variable.place = data.Info().VariableIndex(variable.name);
  }

  // In percent, when one more column stands before those of the variables.
  int ColumnWidth() const { return 100 / (static_cast<int>(variables_.size()) + 1); }
  // A header for each variable.
  void CreateTableVariablesHeaderInfoXmlCode(std::string& out, bool with_units) const;
  // The device of a variable as people know it, UTF-8: "Sums" for "R$CAL_Sums.Total".
  static std::string ShownDevice(const QDWString& name);
  // The column of a stored number.
  static void AppendValueColumn(std::string& out, const tagSTableVariable& variable, double stored);
  // The variables, as buttons ask for them.
  std::string VariableParams(const char* tag = "var") const;

  std::vector<tagSTableVariable> variables_;
  CalendarPeriod range_;
  RowPeriod period_;

 private:
  uint32_t parts_ = kPartsAll;
};
