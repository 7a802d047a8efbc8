#include "tablesupport/table.h"

#include <algorithm>

#include "driversupport/variable_names.h"
#include "support/text_block.h"
#include "tablesupport/cells.h"

bool QDXmlTable::AddVariable(const QDWString& name, const tagSVariableInfo& info) {
  if (std::ranges::count(variables_, name, &tagSTableVariable::name)) return true;
  QDString title;
  JoinXMLText(title, QDString(info.title_xml), false);
  tagSTableVariable variable{name, "", title.Text(), info, ShownUnit(info)};
  AppendEscaped(variable.xml_name, WideToUtf8(name.View()));
  BeginColumn(variable.before_number, variable.xml_name);
  variable.before_number += "<text><textValue><value>";
  variable.before_weight = Format(
      "</value><decimals>%d</decimals><rightPadding>%d</rightPadding></textValue></text><cellInfo>"
      "<orderWeight>",
      variable.unit.Decimals(), variable.unit.Decimals());
  if (!Accept(variable)) return false;
  variables_.push_back(std::move(variable));
  period_.AddVariable(info);
  return true;
}

void QDXmlTable::Setup(const CalendarPeriod& range, int period, uint32_t parts) {
  range_ = range;
  period_.asked = period;
  parts_ = parts;
}

bool QDXmlTable::CreateXmlCode(QDHttpResponse& response) {
  if (variables_.empty() || !Load()) return false;
  DocumentStream stream(response);
  std::string& out = stream.text;
  if (Wants(kPartInfo)) {
    if (const std::string title = Title(); !title.empty()) AppendTableTitle(out, title);
    BeginTableInfo(out);
    AppendHeaders(out);
    out += "</tableInfo>";
    AppendImages(out);
  }
  if (Wants(kPartToolbar)) {
    out += "<toolbar>";
    AppendButtons(out);
    out += "</toolbar>";
  }
  SendRows(stream);
  stream.Flush();
  return true;
}

void QDXmlTable::CreateTableVariablesHeaderInfoXmlCode(std::string& out, bool with_units) const {
  for (const tagSTableVariable& variable : variables_) {
    AppendFormat(out, "<header><id>%s</id><size>%d</size><text>", variable.xml_name, ColumnWidth());
    AppendText(out, ShownDevice(variable.name));
    AppendText(out, ".");
    out += variable.title;
    for (const std::string& piece : FilterNote(variable.name)) AppendText(out, piece);

    const tagSVariableInfo& info = variable.info;
    const std::string units = with_units ? UnitText(info.measure_units, info.user_unit_factor) : "";
    const bool is_counter = info.sample_mode == kSampleDifferential;
    if (is_counter || !units.empty()) {
      AppendText(out, " (");
      if (is_counter) AppendNumber(out, variable.total, info.user_decimals);
      if (is_counter && !units.empty()) AppendText(out, " ");
      if (!units.empty()) AppendText(out, units);
      AppendText(out, ")");
    }
    out += "</text><locked>F</locked><order>T</order></header>";
  }
}

std::string QDXmlTable::ShownDevice(const QDWString& name) {
  constexpr size_t kPrefix = 6;  // with the underscore
  const std::string device = WideToUtf8(DeviceOfVariable(name).View());
  for (const char* reserved : {"R$CAL", "R$EVE", "R$PKC", "R$SYS"}) {
    if (device.starts_with(reserved)) return device.substr(std::min(kPrefix, device.size()));
  }
  return device;
}

// What AppendNumber and EndColumn would write, with the number rounded and formatted only once:
// long tables are made of this.
void QDXmlTable::AppendValueColumn(std::string& out, const tagSTableVariable& variable,
                                   double stored) {
  std::string number;
  AppendReal(number, variable.unit.Rounded(stored));
  out.append(variable.before_number).append(number).append(variable.before_weight).append(number);
  out += "</orderWeight></cellInfo></column>";
}

std::string QDXmlTable::VariableParams(const char* tag) const {
  std::string out;
  for (const tagSTableVariable& variable : variables_) AppendElement(out, tag, variable.name);
  return out;
}
