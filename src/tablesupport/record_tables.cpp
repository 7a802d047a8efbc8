#include "tablesupport/record_tables.h"

#include "documentsupport/channels.h"
#include "driversupport/variable_names.h"
#include "tablesupport/cells.h"
#include "tablesupport/quality_events.h"
#include "tools/dates/date_text.h"
#include "tools/texts/text_id.h"

namespace {

// ": Sag (40 ms), 88.5 % Vn (Vm 90.1 % Vn, Va 100.2 % Vn)"
void AppendDescription(std::string& out, const QDValueComplexEVQ& event, const ShownUnit& unit) {
  AppendText(out, ": ");
  AppendTextId(out, QualityEventTypeOf(event.EventType()).text);
  if (event.Duration() != 0) {
    AppendText(out, " (");
    AppendEventDuration(out, event.Duration(), event.EndForced());
    AppendText(out, ")");
  }
  AppendText(out, ", ");
  AppendNumber(out, unit.Scaled(event.Value()), unit.Decimals());
  AppendText(out, " % Vn (Vm ");
  AppendNumber(out, unit.Scaled(event.AverageValue()), unit.Decimals());
  AppendText(out, " % Vn, Va ");
  AppendNumber(out, unit.Scaled(event.PreviousValue()), unit.Decimals());
  AppendText(out, " % Vn)");
}

// Up to the second column. The date has its milliseconds, and maybe microseconds, also when they
// are 0; `pattern` is a ready element.
void BeginDatedRow(std::string& out, const QDDateTime& date, bool with_microseconds,
                   const char* pattern) {
  QDString text;
  DateTime2String(text, date, true, with_microseconds);
  BeginRow(out, text.View());
  BeginColumn(out, "DATE");
  AppendFormat(out, "<text><textDate><date>%s</date>%s</textDate></text>", text.View(), pattern);
  EndColumn(out, date);
}

}  // namespace

bool QDXmlRecordTable::Load() {
  std::vector<QDWString> names;
  for (const tagSTableVariable& variable : variables_) names.push_back(variable.name);
  shown_.emplace(names, range_.begin, 1000, Wants(kPartToolbar));
  for (auto& variable : variables_) variable.place = shown_->PlaceOf(variable.name);
  return true;
}

std::string QDXmlRecordTable::Title() const {
  std::string out;
  if (shown_->Record()) AppendTextDate(out, shown_->Date());
  return out;
}

void QDXmlRecordTable::AppendButtons(std::string& out) const {
  shown_->AppendButtons(out, VariableParams(), kPlausibleDates);
}

bool QDXmlTableARM::Accept(tagSTableVariable& variable) {
  const std::optional<Channel> channel = ChannelOf(variable.name, kFlagHarmonics);
  if (!channel) return false;
  variable.title = channel->title;
  max_harmonic_ = std::max(max_harmonic_, channel->orders);
  return true;
}

void QDXmlTableARM::AppendHeaders(std::string& out) const {
  AppendHeader(out, "HARMONIC", ColumnWidth(), 33073_text);
  CreateTableVariablesHeaderInfoXmlCode(out, true);
}

void QDXmlTableARM::SendRows(DocumentStream& stream) const {
  Rows<int> rows;
  for (const tagSTableVariable& variable : variables_) {
    const auto* spectrum = ValueOf<QDValueComplexARM>(variable);
    for (int i = 0; spectrum && i < spectrum->Size(); ++i) {
      const int order = spectrum->Harmonic(i);
      if (order < 1 || order > max_harmonic_) continue;
      std::vector<Cell>& cells = rows[order];
      if (spectrum->Value(i) >= 0) cells.push_back({&variable, spectrum->Value(i)});
    }
  }
  std::string& out = stream.text;
  for (const auto& [order, cells] : rows) {
    if (!stream.Flow()) return;
    BeginRow(out, Format("HARMONIC_%d", order));
    BeginColumn(out, "HARMONIC");
    out += "<text>";
    AppendTextId(out, 33073_text);
    AppendText(out, Format(" %d", order));
    out += "</text>";
    EndColumn(out, order - 1);
    for (const Cell& cell : cells) AppendValueColumn(out, *cell.variable, cell.value);
    out += "</row>";
  }
}

bool QDXmlWaveformTable::Accept(tagSTableVariable& variable) {
  const std::optional<Channel> channel = ChannelOf(variable.name, data_kind_);
  if (!channel) return false;
  variable.title = channel->title;
  // The header must name the unit of the numbers below it.
  variable.info.user_unit_factor = variable.info.units_factor;
  return true;
}

void QDXmlWaveformTable::EndRow(std::string& out, const std::vector<Cell>& samples) {
  for (const Cell& sample : samples) {
    BeginColumn(out, sample.variable->xml_name);
    out += "<text>";
    AppendNumber(out, sample.value, sample.variable->info.user_decimals);
    out += "</text></column>";
  }
  out += "</row>";
}

void QDXmlTableFO::AppendHeaders(std::string& out) const {
  AppendFormat(out,
               "<header><id>TIME</id><size>%d</size><text><textStr>ms</textStr></text>"
               "<locked>T</locked><order>T</order></header>",
               ColumnWidth());
  CreateTableVariablesHeaderInfoXmlCode(out, true);
}

void QDXmlTableFO::SendRows(DocumentStream& stream) const {
  Rows<double> rows;
  for (const tagSTableVariable& variable : variables_) {
    const auto* wave = ValueOf<QDValueComplexFO>(variable);
    for (int i = 0; wave && i < wave->Size(); ++i) {
      rows[wave->MSecond(i)].push_back({&variable, wave->Value(i)});
    }
  }
  std::string& out = stream.text;
  for (const auto& [milliseconds, samples] : rows) {
    if (!stream.Flow()) return;
    BeginRow(out, Format("TIME_%d", Truncated(milliseconds * 1000)));
    BeginColumn(out, "TIME");
    out += "<text>";
    AppendNumber(out, milliseconds, 3);
    out += "</text></column>";
    EndRow(out, samples);
  }
}

void QDXmlTableXFO::AppendHeaders(std::string& out) const {
  AppendHeader(out, "DATE", ColumnWidth(), 922_text);
  CreateTableVariablesHeaderInfoXmlCode(out, true);
}

void QDXmlTableXFO::SendRows(DocumentStream& stream) const {
  Rows<QDDateTime> rows;
  for (const tagSTableVariable& variable : variables_) {
    const auto* wave = ValueOf<QDValueComplexXFO>(variable);
    for (int i = 0; wave && i < wave->Size(); ++i) {
      rows[wave->Date(i)].push_back({&variable, wave->Value(i)});
    }
  }
  for (const auto& [date, samples] : rows) {
    if (!stream.Flow()) return;
    BeginDatedRow(stream.text, date, true, "<pattern>EEEE dd HH:mm:ss.SSS</pattern>");
    EndRow(stream.text, samples);
  }
}

std::string QDXmlTableVEVQ::Title() const {
  const std::string date = QDXmlRecordTable::Title();
  std::string out;
  if (date.empty()) return out;
  AppendText(out, "<HTML><P align='CENTER'>");
  out += date;
  for (const tagSTableVariable& variable : variables_) {
    const auto* event = ValueOf<QDValueComplexEVQ>(variable);
    if (!event) continue;
    std::string name;
    AppendElement(name, "textStr", DeviceOfVariable(variable.name));
    AppendText(name, ".");
    AppendText(out, "<BR>");
    AppendWithinHtml(out, name + variable.title);
    AppendDescription(out, *event, variable.unit);
  }
  AppendText(out, "</P></HTML>");
  return out;
}

void QDXmlTableVEVQ::AppendHeaders(std::string& out) const {
  AppendHeader(out, "DATE", ColumnWidth(), 922_text);
  CreateTableVariablesHeaderInfoXmlCode(out, true);
}

void QDXmlTableVEVQ::SendRows(DocumentStream& stream) const {
  Rows<QDDateTime> rows;
  for (const tagSTableVariable& variable : variables_) {
    const auto* event = ValueOf<QDValueComplexEVQ>(variable);
    for (int i = 0; event && i < event->SemicycleVoltageSize(); ++i) {
      const QDDateTime& date = event->SemicycleVoltageDate(i);
      if (date.Valid()) rows[date].push_back({&variable, event->SemicycleVoltageValue(i)});
    }
  }
  for (const auto& [date, cells] : rows) {
    if (!stream.Flow()) return;
    BeginDatedRow(stream.text, date, false, "");
    for (const Cell& cell : cells) AppendValueColumn(stream.text, *cell.variable, cell.value);
    stream.text += "</row>";
  }
}
