#include "tablesupport/device_events_table.h"

#include "driversupport/driver_variable.h"
#include "driversupport/variable_names.h"
#include "support/value.h"
#include "tools/text_id.h"

namespace {

bool Send(QDHttpResponse& response, std::string& out) {
  const bool sent = response.Send(out);
  out.clear();
  return sent;
}

void AppendEvent(std::string& out, const QDValue& event) {
  if (event.IsString()) {
    AppendElement(out, "textStr", event.String());
  } else if (event.IsXmlString()) {
    out += event.XmlString().View();
  } else {
    AppendTextId(out, 33800_text);
  }
}

}  // namespace

bool QDXmlTableEVE::CreateXmlCode(const QDHttpRequest&, QDHttpResponse& response) {
  if (!CompletePeriod() || variables_.empty()) return false;
  QDEveLoggerInfo info;
  for (const tagSTableVariable& variable : variables_) info.AddVariable(variable.name);
  QDEveLoggerData data;
  data.Setup(info);
  data.SelectData(begin_, Wants(kPartValues) ? end_ : begin_);
  data.ReleaseDrivers();  // the viewer may stop reading

  std::string out;
  if (Wants(kPartInfo)) {
    AppendPeriodTitle(out);
    AppendHeaders(out);
  }
  if (Wants(kPartToolbar)) AppendToolbar(out);
  std::vector<int> places;  // of the variables in the records; -1 for those that have gone
  for (const tagSTableVariable& variable : variables_) {
    places.push_back(data.Info().VariableIndex(variable.name));
  }
  for (const QDEveLoggerData::CDataRecord& record : data.RecordGroup()) {
    // A viewer that has left wants no more.
    if (!Send(response, out)) return true;
    AppendRow(out, record, places);
  }
  Send(response, out);
  return true;
}

void QDXmlTableEVE::AppendHeaders(std::string& out) const {
  const int width = 100 / (static_cast<int>(variables_.size()) + 1);
  BeginTableInfo(out);
  AppendFormat(out, "<header><id>DATE</id><size>%d</size><text>", width);
  AppendTextId(out, 922_text);
  out += "</text><locked>T</locked><order>T</order></header>";
  for (const tagSTableVariable& variable : variables_) {
    out.append("<header><id>").append(variable.xml_name);
    AppendFormat(out, "</id><size>%d</size><text>", width);
    QDWString device, code;
    SplitDriverVariable(variable.name, device, code);
    if (const QDWString shown = ShownDevice(device); !shown.IsEmpty()) {
      AppendText(out, shown);
      AppendText(out, L".");
    }
    AppendVariableTitle(out, variable);
    out += "</text><locked>F</locked><order>F</order></header>";
  }
  out += "</tableInfo>";
}

void QDXmlTableEVE::AppendRow(std::string& out, const QDEveLoggerData::CDataRecord& record,
                              const std::vector<int>& places) const {
  out += "<row>";
  AppendDate(out, "id", record.Time());
  out += "<size>-5</size><column><id>DATE</id><text><textDate>";
  AppendDate(out, "date", record.Time());
  if (group_by_ == "DAY") out += "<pattern>HH:mm:ss</pattern>";
  if (group_by_ == "WEEK") out += "<pattern>EEEE dd HH:mm:ss</pattern>";
  out += "</textDate></text>";
  SendOrderWeight(out, record.Time(), true);
  out += "</column>";
  for (size_t i = 0; i < places.size(); ++i) {
    const int count = places[i] < 0 ? 0 : record.NValues(places[i]);
    if (count == 0) continue;
    out.append("<column><id>").append(variables_[i].xml_name).append("</id><text>");
    // Several are lines of one cell.
    if (count > 1) AppendElement(out, "textStr", "<HTML><P>");
    for (int k = 0; k < count; ++k) {
      if (k > 0) AppendElement(out, "textStr", "<BR>");
      QDValue event;
      record.Value(places[i], k, event);
      AppendEvent(out, event);
    }
    if (count > 1) AppendElement(out, "textStr", "</P></HTML>");
    out += "</text></column>";
  }
  out += "</row>";
}

// --- The document -----------------------------------------------------------------------------

QDWString EventsVariable(const QDWString& name) {
  QDWString filter, parameter, device, code, full_name;
  SplitFilterDriverVariable(name, filter, parameter, device, code);
  if (device.IsEmpty()) {
    JoinDriverVariable(code, L"TEVE", full_name);
  } else {
    JoinDriverVariable(device, code, full_name);
  }
  return full_name;
}

bool QDXmlCreatorTableEVE::AddVariable(const QDWString& name) {
  const QDWString full_name = EventsVariable(name);
  QDDriverVariable variable(full_name);
  tagSVariableInfo info;
  if (!variable.Lock() || !variable.Info(info) || !(info.flags & kFlagDeviceEvents)) return false;
  if (!table_) table_ = std::make_unique<QDXmlTableEVE>();
  return table_->AddVariable(full_name, info);
}

bool QDXmlCreatorTableEVE::Setup(const QDDateTime& begin, const QDDateTime& end, uint32_t parts,
                                 const QDString& group_by) {
  parts_ = parts;
  return table_ && table_->Setup(begin, end, parts, group_by);
}

bool QDXmlCreatorTableEVE::CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response) {
  if (!table_) return false;
  std::string out = "<table><type>TEVE</type>";
  AppendPartsWanted(out, parts_);
  BeginDocument(request, response);
  Send(response, out);
  table_->CreateXmlCode(request, response);
  response.Send("</table>", -1);
  return true;
}
