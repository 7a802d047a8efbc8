#include "tablesupport/table_creator.h"

#include "driversupport/variable_names.h"
#include "tablesupport/closures_table.h"
#include "tablesupport/device_events_table.h"
#include "tablesupport/durations_table.h"
#include "tablesupport/record_tables.h"
#include "tablesupport/standard_table.h"

struct TableKind {
  uint32_t flag;  // of the variables that it shows; 0 for any
  const char* type;
  bool refuses_graph;
  std::unique_ptr<QDXmlTable> (*create)();
};

namespace {

template <typename Table>
std::unique_ptr<QDXmlTable> Create() {
  return std::make_unique<Table>();
}

// The first that fits counts.
constexpr TableKind kKinds[] = {
    {kFlagHarmonics, "TARM", false, Create<QDXmlTableARM>},
    {kFlagWaveform, "TFO", false, Create<QDXmlTableFO>},
    {kFlagExtendedWaveform, "TXFO", false, Create<QDXmlTableXFO>},
    {kFlagVoltageEvents, "TVEVQ", false, Create<QDXmlTableVEVQ>},
    {kFlagDurationEvents, "TDEVQ", false, Create<QDXmlTableDEVQ>},
    {kFlagDeviceEvents, "TEVE", true, Create<QDXmlTableEVE>},
    {kFlagMovements, "TMOV", true, Create<QDXmlTableMOV>},
    {kFlagClosures, "TKVT", true, Create<QDXmlTableKVT>},
    {kFlagExtendedEvents, "THXEVQ", true, Create<QDXmlTableHXEVQ>},
    {0, "TSTD", false, Create<QDXmlTableSTD>},
};

constexpr TableKind kEventFileKinds[] = {
    {kFlagDeviceEvents, "TEVE", false, Create<QDXmlTableEVE>},
    {kFlagMovements, "TMOV", false, Create<QDXmlTableMOV>},
    {kFlagClosures, "TKVT", true, Create<QDXmlTableKVT>},
};

}  // namespace

QDXmlCreatorTable::QDXmlCreatorTable() : kinds_(kKinds) {}

bool QDXmlCreatorTable::AddVariable(const QDWString& name) {
  tagSVariableInfo info;
  if (!DescribeVariable(name, info)) return false;
  const auto kind = std::ranges::find_if(
      kinds_, [&](const TableKind& row) { return (info.flags & row.flag) == row.flag; });
  if (kind == kinds_.end() || (kind_ && kind_ != &*kind)) return false;
  if (!kind_) table_ = kind->create();
  kind_ = &*kind;
  table_->AddVariable(name, info);
  return true;
}

bool QDXmlCreatorTable::Setup(const QDDateTime& begin, const QDDateTime& end, int period,
                              uint32_t parts, const QDString& group_by) {
  parts_ = parts;
  if (table_) table_->Setup({{begin, end}, group_by}, period, parts);
  return table_ != nullptr;
}

bool QDXmlCreatorTable::CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response) {
  if (!table_) return false;
  std::string out = "<table>";
  AppendElement(out, "type", kind_->type);
  if (kind_->refuses_graph) out += "<graphAllowed>F</graphAllowed>";
  AppendPartsWanted(out, parts_);
  BeginDocument(request, response);
  response.Send(out);
  table_->CreateXmlCode(response);
  response.Send("</table>", -1);
  return true;
}

QDWString EventsVariable(const QDWString& name) {
  QDWString filter, parameter, device, code;
  SplitFilterDriverVariable(name, filter, parameter, device, code);
  return device.IsEmpty() ? JoinDriverVariable(code, L"TEVE") : JoinDriverVariable(device, code);
}

QDXmlCreatorTableEVE::QDXmlCreatorTableEVE() : QDXmlCreatorTable(kEventFileKinds) {}

bool QDXmlCreatorTableEVE::AddVariable(const QDWString& name) {
  return QDXmlCreatorTable::AddVariable(EventsVariable(name));
}
