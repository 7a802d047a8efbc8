#include "graphsupport/event_subsets.h"

#include <set>

namespace {

// A series and its marks have the same colour.
uint32_t ColorOf(int place) {
  // clang-format off
  static constexpr uint32_t kPalette[] = {
      0x0000FF, 0xFFFF00, 0x00FFFF, 0x00FF00, 0xFF0000, 0xFF00FF, 0xFFFFFF,
      0x0000C4, 0xC4C400, 0x00C4C4, 0x00C400, 0xC40000, 0xC400C4, 0xC4C4C4,
      0x000080, 0x808000, 0x008080, 0x008000, 0x800000, 0x800080, 0x808080,
      0x00004E, 0x4E4E00, 0x004E4E, 0x004E00, 0x4E0000, 0x4E0013, 0x4E4E4E,
  };
  // clang-format on
  return place < 0 ? kGraphWhite : kPalette[place % std::size(kPalette)];
}

// Calls `use(date, event)` for the events at a place of the records.
template <typename Use>
void ForEachEvent(const STagGraphRequestInfo& graph, int place, Use use) {
  for (const QDLoggerData::CDataRecord& record : graph.records) {
    if (const auto* event = ComplexAt<QDValueComplexEVQ>(record, place)) use(record.Time(), *event);
  }
}

}  // namespace

void QDXmlGraphSubsetDEVQ::AppendRepresentation(std::string& out,
                                                const STagGraphRequestInfo&) const {
  AppendLook(out, "POINT", "CIRCLE5X5");
}

void QDXmlGraphSubsetDEVQ::SendPoints(DocumentStream& stream,
                                      const STagGraphRequestInfo& graph) const {
  stream.text += "<period>1</period>";
  std::multiset<std::pair<double, double>> points;
  ForEachEvent(graph, Place(graph), [&](const QDDateTime&, const QDValueComplexEVQ& event) {
    points.emplace(event.Duration(), event.Value());
  });
  for (const auto& [duration, value] : points) {
    if (!stream.Flow()) return;
    AppendPoint(stream.text, std::to_string(Truncated(duration)), unit_.Rounded(value));
  }
}

void QDXmlGraphSubsetVEVQ::AppendRepresentation(std::string& out,
                                                const STagGraphRequestInfo& graph) const {
  AppendLook(out, "LINE");
  AppendFormat(out, "<color>%06X</color>", ColorOf(Place(graph)));
}

void QDXmlGraphSubsetVEVQ::SendPoints(DocumentStream& stream,
                                      const STagGraphRequestInfo& graph) const {
  stream.text += "<period>0.020</period>";
  ForEachEvent(graph, Place(graph), [&](const QDDateTime&, const QDValueComplexEVQ& event) {
    for (int i = 0; i < event.SemicycleVoltageSize() && stream.Flow(); ++i) {
      AppendPoint(stream.text, DateText(event.SemicycleVoltageDate(i)),
                  unit_.Rounded(event.SemicycleVoltageValue(i)));
    }
  });
}

void QDXmlGraphSubsetVEVQ::CreateAnnotationXml(std::string& out,
                                               const STagGraphRequestInfo& graph) const {
  if (!graph.Wants(kPartValues)) return;
  const int place = Place(graph);
  ForEachEvent(graph, place, [&](const QDDateTime& date, const QDValueComplexEVQ& event) {
    GraphMark mark{date, GraphMark::kRight, GraphMark::Height(95, place), ColorOf(place),
                   place + 2};
    mark.Append(out);
    mark.date = GraphMark::End(date, event.Duration());
    mark.text_side = GraphMark::kLeft;
    mark.has_dashes = false;
    mark.Append(out);
  });
}
