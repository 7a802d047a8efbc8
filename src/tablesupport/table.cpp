#include "tablesupport/table.h"

#include <algorithm>

#include "driversupport/variable_names.h"
#include "support/text_block.h"
#include "tools/date_text.h"
#include "tools/numbers.h"
#include "tools/pictures.h"
#include "tools/text_id.h"

namespace {

const QDDateTime& FirstDate() {
  static const QDDateTime date(2000, 1, 1, 0, 0, 0, 0, 0);
  return date;
}

// "<textStr>" around a UTF-8 text.
void AppendUtf8(std::string& out, std::string_view text) { AppendElement(out, "textStr", text); }

// The filter of a name as people know it: " [Day:Peak]".
void AppendFilter(std::string& out, const QDWString& filter, const QDWString& parameter) {
  if (filter.IsEmpty() && parameter.IsEmpty()) return;
  AppendUtf8(out, " [");
  if (!filter.IsEmpty()) {
    const std::wstring_view text = filter.View();
    AppendUtf8(out, WideToUtf8(text.substr(0, text.rfind(L'.'))) + ":");
  }
  if (!parameter.IsEmpty()) AppendUtf8(out, WideToUtf8(parameter.View()));
  AppendUtf8(out, "]");
}

}  // namespace

// --- Variables and period ---------------------------------------------------------------------

bool QDXmlTable::AddVariable(const QDWString& name, const tagSVariableInfo& info) {
  if (IsVariable(name)) return true;
  tagSTableVariable& variable = variables_.emplace_back();
  AppendEscaped(variable.xml_name, WideToUtf8(name.View()));
  variable.name = name;
  variable.info = info;
  return true;
}

bool QDXmlTable::Setup(const QDDateTime& begin, const QDDateTime& end, uint32_t parts,
                       const QDString& group_by) {
  return Setup(begin, end, 0, parts, group_by);
}

bool QDXmlTable::Setup(const QDDateTime& begin, const QDDateTime& end, int period, uint32_t parts,
                       const QDString& group_by) {
  begin_ = begin;
  end_ = end;
  period_ = {0, 0, 0, period, 0, 0};
  parts_ = parts;
  group_by_ = group_by;
  return true;
}

bool QDXmlTable::IsVariable(const QDWString& name) const {
  return std::any_of(variables_.begin(), variables_.end(),
                     [&](const tagSTableVariable& variable) { return variable.name == name; });
}

// --- Title and headers ------------------------------------------------------------------------

void QDXmlTable::AppendTitleStyle(std::string& out) {
  out +=
      "<font><name>Arial</name><size>14</size><style>BOLD</style><color>FFFFFF</color></font>"
      "<background><type>SOLID</type><color>000000</color></background></title>";
}

void QDXmlTable::BeginTableInfo(std::string& out) {
  out +=
      "<tableInfo><realTime>F</realTime><visibleHeader>T</visibleHeader>"
      "<drawVerticalLine>T</drawVerticalLine><drawHorizontalLine>T</drawHorizontalLine>";
}

void QDXmlTable::CreateTableVariablesHeaderInfoXmlCode(std::string& out, bool with_units) const {
  const int width = 100 / (static_cast<int>(variables_.size()) + 1);
  for (const tagSTableVariable& variable : variables_) {
    out.append("<header><id>").append(variable.xml_name);
    AppendFormat(out, "</id><size>%d</size><text>", width);
    QDWString filter, parameter, device, code;
    SplitFilterDriverVariable(variable.name, filter, parameter, device, code);
    AppendText(out, ShownDevice(device));
    AppendUtf8(out, ".");
    AppendVariableTitle(out, variable);
    AppendFilter(out, filter, parameter);

    const tagSVariableInfo& info = variable.info;
    QDWString units;
    if (with_units) QDDriver::MeasureUnitsText(units, info.measure_units, info.user_unit_factor);
    const bool is_counter = info.sample_mode == kSampleDifferential;
    if (is_counter || !units.IsEmpty()) {
      AppendUtf8(out, " (");
      if (is_counter) AppendNumber(out, variable.total, info.user_decimals);
      if (is_counter && !units.IsEmpty()) AppendUtf8(out, " ");
      if (!units.IsEmpty()) AppendText(out, units);
      AppendUtf8(out, ")");
    }
    out += "</text><locked>F</locked><order>T</order></header>";
  }
}

void QDXmlTable::AppendVariableTitle(std::string& out, const tagSTableVariable& variable) {
  QDString block;
  if (variable.title_texts.empty()) {
    out += JoinXMLText(block, QDString(variable.info.title_xml), false).View();
  }
  for (const QDString& text : variable.title_texts) out += JoinXMLText(block, text, false).View();
}

void QDXmlTable::AppendText(std::string& out, const wchar_t* text) {
  AppendElement(out, "textStr", text);
}

QDWString QDXmlTable::ShownDevice(const QDWString& device) {
  constexpr size_t kPrefix = 6;  // with the underscore
  const std::wstring_view name = device.View();
  for (const wchar_t* reserved : {L"R$CAL", L"R$EVE", L"R$PKC", L"R$SYS"}) {
    if (!name.starts_with(reserved)) continue;
    return name.size() > kPrefix ? QDWString(device.Text() + kPrefix) : QDWString();
  }
  return device;
}

// --- Cells ------------------------------------------------------------------------------------

void QDXmlTable::AppendNumber(std::string& out, double value, int decimals) {
  AppendFormat(out,
               "<textValue><value>%f</value><decimals>%d</decimals>"
               "<rightPadding>%d</rightPadding></textValue>",
               FormatNumber(value, decimals), decimals, decimals);
}

void QDXmlTable::SendOrderWeight(std::string& out, double weight, bool in_cell_info) {
  AppendFormat(out,
               in_cell_info ? "<cellInfo><orderWeight>%f</orderWeight></cellInfo>"
                            : "<orderWeight>%f</orderWeight>",
               weight);
}

void QDXmlTable::SendOrderWeight(std::string& out, const QDDateTime& time, bool in_cell_info) {
  const double weight =
      time.Valid() ? static_cast<double>((time - FirstDate()).TotalMSeconds()) : 0;
  SendOrderWeight(out, weight, in_cell_info);
}

std::string QDXmlTable::Duration2String(double milliseconds) {
  constexpr double kLongest = 1e15;
  std::string out;
  if (!(milliseconds >= 0 && milliseconds < kLongest)) return out;
  const auto ms = static_cast<int64_t>(milliseconds);
  const int64_t hours = ms / 3600000, seconds = ms / 1000 % 3600;
  if (hours > 0) AppendFormat(out, "%dh ", hours);
  if (seconds / 60 > 0) AppendFormat(out, "%d' ", seconds / 60);
  if (seconds % 60 > 0) AppendFormat(out, "%d'' ", seconds % 60);
  AppendFormat(out, "%d ms", ms % 1000);
  return out;
}

std::string QDXmlTable::VariableParams() const {
  std::string out;
  for (const tagSTableVariable& variable : variables_) out += "<var>" + variable.xml_name + "</var>";
  return out;
}
