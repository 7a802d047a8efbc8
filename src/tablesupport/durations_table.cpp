#include "tablesupport/durations_table.h"

#include "documentsupport/toolbar.h"
#include "tablesupport/cells.h"
#include "tools/texts/text_id.h"

namespace {

void AppendCount(std::string& out, double count) {
  AppendFormat(out, "<textValue><value>%f</value><decimals>0</decimals></textValue>", count);
}

}  // namespace

void QDXmlTableDEVQ::DurationClass::Add(const tagSTableVariable& variable, double value) {
  auto own = std::ranges::find(stats, &variable, &VariableEventStats::variable);
  if (own == stats.end()) own = stats.insert(own, {&variable, value, value});
  own->minimum = std::min(own->minimum, value);
  own->maximum = std::max(own->maximum, value);
  ++own->count;
  ++count;
}

void QDXmlTableDEVQ::LoadRange(const TimeRange& range) {
  QDLoggerData data;
  Select<QDLoggerInfo>(data, range);
  for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
    for (const tagSTableVariable& variable : variables_) {
      const auto* event = ComplexAt<QDValueComplexEVQ>(record, variable.place);
      if (event) classes_[event->Duration()].Add(variable, event->Value());
    }
  }
}

void QDXmlTableDEVQ::AppendHeaders(std::string& out) const {
  out += "<header><id>DURATION</id><size>25</size><text>";
  AppendTextId(out, 32726_text);
  out += "</text><locked>F</locked><order>T</order></header>";
  CreateTableVariablesHeaderInfoXmlCode(out, false);
}

void QDXmlTableDEVQ::AppendButtons(std::string& out) const {
  AppendRangeButtons(out, range_,
                     {"", VariableParams(), CalendarPeriod::kAlsoIntoFuture, period_.asked});
}

void QDXmlTableDEVQ::SendRows(DocumentStream& stream) const {
  std::string& out = stream.text;
  for (const auto& [duration, events] : classes_) {
    if (!stream.Flow()) return;
    BeginRow(out, std::to_string(Truncated(duration)));
    BeginColumn(out, "DURATION");
    out += "<text>";
    AppendText(out, Duration2String(duration));
    AppendText(out, " (");
    AppendCount(out, events.count);
    AppendText(out, ")");
    out += "</text>";
    EndColumn(out, duration);
    for (const VariableEventStats& stats : events.stats) AppendStats(out, stats);
    out += "</row>";
  }
}

// "3 (71.5 - 88.0%)"
void QDXmlTableDEVQ::AppendStats(std::string& out, const VariableEventStats& stats) {
  const tagSTableVariable& variable = *stats.variable;
  const ShownUnit& unit = variable.unit;
  BeginColumn(out, variable.xml_name);
  out += "<text>";
  AppendCount(out, stats.count);
  AppendText(out, " (");
  AppendNumber(out, unit.Scaled(stats.minimum), unit.Decimals());
  if (stats.count > 1) {
    AppendText(out, " - ");
    AppendNumber(out, unit.Scaled(stats.maximum), unit.Decimals());
  }
  const std::string units = UnitText(variable.info.measure_units, variable.info.user_unit_factor);
  if (!units.empty()) AppendText(out, units);
  AppendText(out, ")");
  out += "</text>";
  EndColumn(out, stats.count * 1000.0 + unit.Rounded(stats.minimum));
}
