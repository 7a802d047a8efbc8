#include "tablesupport/standard_table.h"

#include "documentsupport/toolbar.h"
#include "tablesupport/cells.h"
#include "tablesupport/quality_events.h"
#include "tools/texts/text_id.h"

namespace {

// "88.5 (40 ms - Vm 90.1 - Va 100.2)", behind the picture of its type.
void AppendEvent(std::string& out, const QDValueComplexEVQ& event, const ShownUnit& unit) {
  AppendImageReference(out, QualityEventTypeOf(event.EventType()).image_id);
  out += "<text>";
  AppendNumber(out, unit.Scaled(event.Value()), unit.Decimals());
  AppendText(out, " (");
  AppendEventDuration(out, event.Duration(), event.EndForced());
  AppendText(out, " - Vm ");
  AppendNumber(out, unit.Scaled(event.AverageValue()), unit.Decimals());
  AppendText(out, " - Va ");
  AppendNumber(out, unit.Scaled(event.PreviousValue()), unit.Decimals());
  AppendText(out, ")");
  out += "</text>";
}

// Not of rounded values: what is too small to show in a row still counts.
double Sum(const QDLoggerData::CRecordGroup& records, int place) {
  double sum = 0;
  for (const QDLoggerData::CDataRecord& record : records) {
    if (const double value = record.Value(place); !std::isnan(value)) sum += value;
  }
  return sum;
}

}  // namespace

void QDXmlTableSTD::LoadRange(const TimeRange& range) {
  data_.ExpectSteps(period_.Resolved(range_));
  Select<QDLoggerInfo>(data_, range);
  rows_ = &data_.RecordGroup(period_.Resolved(range_));
  data_.ReleaseAllBut(*rows_);
  for (tagSTableVariable& variable : variables_) {
    if (variable.info.sample_mode != kSampleDifferential || variable.place < 0) continue;
    variable.total = variable.unit.Scaled(Sum(*rows_, variable.place));
  }
}

void QDXmlTableSTD::AppendHeaders(std::string& out) const {
  AppendHeader(out, "DATE", 100 - static_cast<int>(variables_.size()) * ColumnWidth(), 922_text);
  CreateTableVariablesHeaderInfoXmlCode(out, true);
}

void QDXmlTableSTD::AppendImages(std::string& out) const {
  const auto is_discrete = [](const tagSTableVariable& variable) {
    return variable.info.sample_mode == kSampleDiscrete;
  };
  if (std::ranges::any_of(variables_, is_discrete)) AppendQualityEventImages(out);
}

void QDXmlTableSTD::AppendButtons(std::string& out) const {
  const RangeToolbar toolbar{Param("period", period_.asked), VariableParams(), StepsBack(),
                             period_.asked};
  AppendRangeButtons(out, range_, toolbar);
  period_.AppendButton(out, range_, toolbar.after);
}

void QDXmlTableSTD::SendRows(DocumentStream& stream) const {
  const std::string pattern(range_.RowPattern());
  const std::string event_pattern = pattern.empty() ? "" : pattern + ".SSS";
  std::string& out = stream.text;
  for (const QDLoggerData::CDataRecord& record : *rows_) {
    if (!stream.Flow()) return;
    BeginRow(out, DateText(record.Time()));
    bool has_event = false;
    for (const tagSTableVariable& variable : variables_) {
      if (variable.place < 0 || !record.IsValid(variable.place)) continue;
      has_event |= AppendCell(out, variable, record);
    }
    AppendDateColumn(out, "DATE", record.Time(), has_event ? event_pattern : pattern);
    out += "</row>";
  }
}

bool QDXmlTableSTD::AppendCell(std::string& out, const tagSTableVariable& variable,
                               const QDLoggerData::CDataRecord& record) const {
  const QDValue* other = record.OtherValue(variable.place);
  if (!other || !other->IsComplex()) {
    AppendValueColumn(out, variable, record.Value(variable.place));
  } else if (const auto* flagged = ComplexAt<QDValueComplex>(record, variable.place)) {
    AppendValueColumn(out, variable, flagged->Value());
  } else if (const auto* event = ComplexAt<QDValueComplexEVQ>(record, variable.place)) {
    BeginColumn(out, variable.xml_name);
    AppendEvent(out, *event, variable.unit);
    EndColumn(out, variable.unit.Scaled(event->Value()));
    return true;
  }
  return false;
}

bool QDXmlTableHXEVQ::AppendCell(std::string& out, const tagSTableVariable& variable,
                                 const QDLoggerData::CDataRecord& record) const {
  const auto* event = ComplexAt<QDValueComplexXEVQ>(record, variable.place);
  if (!event) return false;
  BeginColumn(out, variable.xml_name);
  AppendImageReference(out, QualityEventTypeOf(event->EventType()).image_id);
  out += "<text>";
  AppendEventDuration(out, event->Duration(), event->EndForced());
  AppendText(out, Format(" (L%d - L%d)", event->BeginPhase(), event->EndPhase()));
  out += "</text>";
  EndColumn(out, event->Duration());
  return true;
}
