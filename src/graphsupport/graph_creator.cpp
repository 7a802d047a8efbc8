#include "graphsupport/graph_creator.h"

#include <climits>

#include "documentsupport/shown_record.h"
#include "documentsupport/toolbar.h"
#include "graphsupport/channel_subsets.h"
#include "graphsupport/event_subsets.h"
#include "graphsupport/standard_subset.h"

struct GraphKind {
  enum Shows {
    kSteps,   // a range of time, summed up in steps
    kEvents,  // each record of a range
    kRecord,  // what is within one record
  };

  uint32_t flag;  // of the variables that it shows; 0 for any
  const char* type;
  Shows shows;
  // Null for a variable that the kind cannot draw.
  std::unique_ptr<QDXmlGraphSubset> (*create_subset)(const QDWString&, const tagSVariableInfo&);
  std::unique_ptr<QDXmlGraphAxis> (*create_axis)(const QDXmlGraphSubset&);
  int milliseconds = 1000;  // within which records count as that one record
};

namespace {

template <typename Class>
std::unique_ptr<QDXmlGraphSubset> Subset(const QDWString& name, const tagSVariableInfo& info) {
  return std::make_unique<Class>(name, info);
}

template <typename Class, QDDriverFlags kDataKind>
std::unique_ptr<QDXmlGraphSubset> ChannelSubset(const QDWString& name,
                                                const tagSVariableInfo& info) {
  const std::optional<Channel> channel = ChannelOf(name, kDataKind);
  return channel ? std::make_unique<Class>(name, info, *channel) : nullptr;
}

template <typename Class>
std::unique_ptr<QDXmlGraphAxis> Axis(const QDXmlGraphSubset& first) {
  return std::make_unique<Class>(first);
}

// The first that fits counts.
constexpr GraphKind kKinds[] = {
    {kFlagHarmonics, "GARM", GraphKind::kRecord, ChannelSubset<QDXmlGraphSubsetARM, kFlagHarmonics>,
     Axis<QDXmlGraphAxisARM>},
    {kFlagWaveform, "GFO", GraphKind::kRecord, ChannelSubset<QDXmlGraphSubsetFO, kFlagWaveform>,
     Axis<QDXmlGraphAxisFO>},
    {kFlagExtendedWaveform, "GXFO", GraphKind::kRecord,
     ChannelSubset<QDXmlGraphSubsetXFO, kFlagExtendedWaveform>, Axis<QDXmlGraphAxisXFO>},
    {kFlagDurationEvents, "GDEVQ", GraphKind::kEvents, Subset<QDXmlGraphSubsetDEVQ>,
     Axis<QDXmlGraphAxisDEVQ>},
    {kFlagVoltageEvents, "GVEVQ", GraphKind::kRecord, Subset<QDXmlGraphSubsetVEVQ>,
     Axis<QDXmlGraphAxisVEVQ>, 1},
    {0, "GSTD", GraphKind::kSteps, Subset<QDXmlGraphSubsetSTD>, Axis<QDXmlGraphAxisSTD>},
};

constexpr char kPresentation[] =
    "<graphInfo><static>T</static><hasZoom>T</hasZoom><hasPan>T</hasPan><hasTooltip>T</hasTooltip>"
    "<hasMagnifyingGlass>T</hasMagnifyingGlass><hasTitle>T</hasTitle></graphInfo>"
    "<font><name>Arial</name><size>140</size><style>BOLD</style><color>FFFFFF</color></font>"
    "<background><type>SOLID</type><color>000000</color></background>";

// One date, if the range has no end.
void AppendSubtitle(std::string& out, const TimeRange& range) {
  out += "<title><subtitle><text>";
  AppendTextDate(out, range.begin);
  if (range.end.Valid()) {
    AppendText(out, " - ");
    AppendTextDate(out, range.end);
  }
  out += "</text></subtitle></title>";
}

}  // namespace

void QDXmlCreatorGraph::Setup(const QDDateTime& begin, const QDDateTime& end, int period,
                              uint32_t parts, const QDString& group_by, bool with_declaration,
                              QDLoggerData* preloaded) {
  range_ = {{begin, end}, group_by};
  period_.asked = period;
  parts_ = parts;
  with_declaration_ = with_declaration;
  preloaded_ = preloaded;
}

bool QDXmlCreatorGraph::AddVariable(const QDWString& name) {
  tagSVariableInfo info;
  if (!DescribeVariable(name, info)) return false;
  const GraphKind* kind = std::ranges::find_if(
      kKinds, [&](const GraphKind& row) { return (info.flags & row.flag) == row.flag; });
  if (kind_ && kind != kind_) return false;
  std::unique_ptr<QDXmlGraphSubset> subset = kind->create_subset(name, info);
  if (!subset) return false;
  kind_ = kind;
  period_.AddVariable(info);
  const QDXmlGraphSubset& added = *subsets_.emplace_back(std::move(subset));
  for (const auto& zone : zones_) {
    if (zone->AddSubset(added)) return true;
  }
  zones_.push_back(kind->create_axis(added));
  return true;
}

bool QDXmlCreatorGraph::CreateXmlCode(const QDHttpRequest& request, QDHttpResponse& response) {
  if (!kind_) return false;
  response.Setup(200, BodyForm(request));
  DocumentStream stream(response);
  std::string& out = stream.text;
  if (with_declaration_) out += kXmlDeclaration;
  out += "<graph>";
  AppendElement(out, "type", kind_->type);
  AppendPartsWanted(out, parts_, "GRAPHINFO");
  if (Wants(kPartInfo)) out += kPresentation;
  if (kind_->shows == GraphKind::kRecord) {
    SendRecord(stream);
  } else if (range_.Complete()) {
    SendRange(stream);
  }
  out += "</graph>";
  stream.Flush();
  return true;
}

void QDXmlCreatorGraph::SendRange(DocumentStream& stream) {
  const bool has_steps = kind_->shows == GraphKind::kSteps;
  QDLoggerData own;
  QDLoggerData& data = has_steps && preloaded_ ? *preloaded_ : own;
  if (&data == &own) Load(own, {range_.begin, Wants(kPartValues) ? range_.end : range_.begin});
  const auto& records = data.RecordGroup(has_steps ? period_.Resolved(range_) : QDDateTimeSpan());
  own.ReleaseDrivers();
  if (Wants(kPartToolbar)) AppendRangeToolbar(stream.text);
  if (Wants(kPartInfo) && !has_steps) AppendSubtitle(stream.text, range_);
  SendZones(stream, range_, records);
}

void QDXmlCreatorGraph::AppendRangeToolbar(std::string& out) const {
  const RangeToolbar toolbar{.before = Param("period", period_.asked),
                             .after = VariableParams(),
                             .row_seconds = period_.asked,
                             .keeps_grouping = true};
  out += "<toolbar>";
  AppendRangeButtons(out, range_, toolbar);
  if (kind_->shows == GraphKind::kSteps) period_.AppendButton(out, range_, toolbar.after);
  out += "</toolbar>";
}

void QDXmlCreatorGraph::SendRecord(DocumentStream& stream) {
  std::vector<QDWString> names;
  for (const auto& subset : subsets_) names.push_back(subset->Id());
  const ShownRecord shown(names, range_.begin, kind_->milliseconds, Wants(kPartToolbar));
  std::string& out = stream.text;
  if (Wants(kPartToolbar)) {
    out += "<toolbar>";
    shown.AppendButtons(out, VariableParams(), kAnyDate);
    out += "</toolbar>";
  }
  if (Wants(kPartInfo) && shown.Record()) AppendSubtitle(out, {shown.Date(), {}});
  SendZones(stream, shown.Range(), shown.Records());
}

void QDXmlCreatorGraph::SendZones(DocumentStream& stream, const TimeRange& range,
                                  const QDLoggerData::CRecordGroup& records) const {
  // A set in which no driver found anything may know no period.
  int seconds = records.Period().TotalSeconds();
  if (seconds == INT_MAX) seconds = period_.Resolved(range).TotalSeconds();
  const STagGraphRequestInfo graph{range, parts_, period_.asked, seconds, records};
  for (const auto& zone : zones_) zone->CreateXmlDocument(stream, graph);
}

void QDXmlCreatorGraph::Load(QDLoggerData& data, const TimeRange& range) const {
  QDLoggerInfo info;
  for (const auto& subset : subsets_) info.AddVariable(subset->Id());
  data.Setup(info);
  if (kind_->shows == GraphKind::kSteps) data.ExpectSteps(period_.Resolved(range_));
  data.SelectData(range.begin, range.end);
}

std::string QDXmlCreatorGraph::VariableParams() const {
  std::string out;
  for (const auto& subset : subsets_) AppendElement(out, "var", subset->Id());
  return out;
}
