#include "tablesupport/device_events_table.h"

#include "documentsupport/toolbar.h"
#include "tablesupport/cells.h"
#include "tools/texts/text_id.h"

namespace {

std::string EventText(const QDEveLoggerData::CDataRecord& record, int place, int k) {
  QDValue event;
  record.Value(place, k, event);
  std::string out;
  if (event.IsString()) {
    AppendElement(out, "textStr", event.String());
  } else if (event.IsXmlString()) {
    out += event.XmlString().View();
  } else {
    AppendTextId(out, 33800_text);
  }
  return out;
}

// Several are lines of one cell.
void AppendEvents(std::string& out, const QDEveLoggerData::CDataRecord& record, int place) {
  const int count = record.NValues(place);
  if (count == 1) {
    out += EventText(record, place, 0);
    return;
  }
  for (int k = 0; k < count; ++k) {
    AppendText(out, k == 0 ? "<HTML><P>" : "<BR>");
    AppendWithinHtml(out, EventText(record, place, k));
  }
  AppendText(out, "</P></HTML>");
}

// The flags of a movement's end: the sensor saw a car leave or come, or it lost sight of the space.
enum Seen : uint32_t { kLost = 0, kLeaving = 1, kComing = 2 };

constexpr char kErrorImage[] = "IMAGE_ERROR";
constexpr char kWarningImage[] = "IMAGE_WARNING";

void AppendMovementEnd(std::string& out, const char* id, const QDDateTime& date, uint32_t seen,
                       std::string_view pattern) {
  BeginColumn(out, id);
  if (!date.Valid() || (seen != kLeaving && seen != kComing)) {
    AppendImageReference(out, date.Valid() ? kErrorImage : kWarningImage);
  }
  if (date.Valid()) {
    out += "<text>";
    AppendTextDate(out, date, pattern);
    out += "</text>";
  }
  EndColumn(out, date);
}

// The text that tells why a movement has no duration; 0 when there is nothing to tell.
int FaultOf(const QDValueComplexInterval& movement) {
  const auto doubt = [](uint32_t seen) { return seen == kLost ? 33995_text : 190_text; };
  if (!movement.Begin().Valid()) {
    return movement.End().Valid() && movement.EndFlags() == kLeaving ? 33996_text : 0;
  }
  if (movement.BeginFlags() != kComing) return doubt(movement.BeginFlags());
  if (!movement.End().Valid()) return movement.EndFlags() == kLost ? 33997_text : 33999_text;
  if (movement.EndFlags() != kLeaving) return doubt(movement.EndFlags());
  return movement.End() < movement.Begin() ? 33998_text : 0;
}

void AppendMovementDuration(std::string& out, const QDValueComplexInterval& movement) {
  BeginColumn(out, "DURATION");
  out += "<text>";
  const int fault = FaultOf(movement);
  QDDateTimeSpan span;
  if (fault) {
    AppendText(out, "<HTML><font color=#FF0000>");
    AppendTextId(out, fault);
    AppendText(out, "</font></P></HTML>");
  } else if (movement.Interval(span)) {
    AppendText(out, Value2TimeString(span.TotalSeconds()));
  }
  out += "</text>";
  // Equal faults sort together, below all durations.
  EndColumn(out, fault ? -fault : span.TotalSeconds());
}

}  // namespace

void QDXmlEventFileTable::LoadRange(const TimeRange& range) {
  Select<QDEveLoggerInfo>(data_, range);
  records_ = &data_.RecordGroup();
  data_.ReleaseDrivers();
}

void QDXmlEventFileTable::SendRows(DocumentStream& stream) const {
  for (const Record& record : *records_) {
    if (!stream.Flow()) return;
    AppendRows(stream.text, record);
  }
}

void QDXmlTableEVE::AppendHeaders(std::string& out) const {
  AppendHeader(out, "DATE", ColumnWidth(), 922_text);
  for (const tagSTableVariable& variable : variables_) {
    AppendFormat(out, "<header><id>%s</id><size>%d</size><text>", variable.xml_name, ColumnWidth());
    if (const std::string device = ShownDevice(variable.name); !device.empty()) {
      AppendText(out, device);
      AppendText(out, ".");
    }
    out.append(variable.title).append("</text><locked>F</locked><order>F</order></header>");
  }
}

void QDXmlTableEVE::AppendButtons(std::string& out) const {
  AppendRangeButtons(out, range_,
                     {.before = VariableParams(), .future = CalendarPeriod::kAlsoIntoFuture});
}

void QDXmlTableEVE::AppendRows(std::string& out, const Record& record) const {
  BeginRow(out, DateText(record.Time()));
  AppendDateColumn(out, "DATE", record.Time(), range_.RowPattern());
  for (const tagSTableVariable& variable : variables_) {
    if (variable.place < 0 || !record.IsValid(variable.place)) continue;
    BeginColumn(out, variable.xml_name);
    out += "<text>";
    AppendEvents(out, record, variable.place);
    out += "</text></column>";
  }
  out += "</row>";
}

void QDXmlTableMOV::AppendHeaders(std::string& out) const {
  AppendHeader(out, "BEGIN_DATE", 33, 64406_text);
  AppendHeader(out, "END_DATE", 33, 64407_text);
  AppendHeader(out, "DURATION", 34, 32726_text);
}

void QDXmlTableMOV::AppendImages(std::string& out) const {
  AppendImage(out, kErrorImage, 108);
  AppendImage(out, kWarningImage, 186);
}

void QDXmlTableMOV::AppendButtons(std::string& out) const {
  AppendRangeButtons(
      out, range_, {.before = VariableParams("device"), .future = CalendarPeriod::kAlsoIntoFuture});
}

void QDXmlTableMOV::AppendRows(std::string& out, const Record& record) const {
  for (const tagSTableVariable& variable : variables_) {
    if (variable.place < 0 || !record.IsValid(variable.place)) continue;
    QDValue value;
    record.Value(variable.place, 0, value);
    const auto* movement = dynamic_cast<const QDValueComplexInterval*>(value.Complex());
    if (!movement) continue;
    const std::string_view pattern = range_.RowPattern();
    BeginRow(out, variable.xml_name + DateText(record.Time()));
    AppendMovementEnd(out, "BEGIN_DATE", movement->Begin(), movement->BeginFlags(), pattern);
    AppendMovementEnd(out, "END_DATE", movement->End(), movement->EndFlags(), pattern);
    AppendMovementDuration(out, *movement);
    out += "</row>";
  }
}
