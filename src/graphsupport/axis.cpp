#include "graphsupport/axis.h"

#include <climits>
#include <set>

#include "graphsupport/channel_subsets.h"
#include "graphsupport/standard_subset.h"
#include "tools/numbers.h"
#include "tools/texts/text_id.h"

namespace {

void BeginScale(std::string& out, const char* type, int title) {
  AppendElement(out, "type", type);
  out += "<title><text>";
  AppendTextId(out, title);
  out += "</text></title>";
}

void BeginScale(std::string& out, const char* type, std::string_view unit) {
  AppendElement(out, "type", type);
  out += "<title><text>";
  AppendText(out, unit);
  out += "</text></title>";
}

void BeginDateScale(std::string& out) { BeginScale(out, "DATE", 32430_text); }

// The waveforms of all variables of the graph, not only those of one axis.
std::vector<const QDValueComplexXFO*> DatedWaves(const STagGraphRequestInfo& graph) {
  std::vector<const QDValueComplexXFO*> waves;
  for (int place = 0; place < static_cast<int>(graph.records.Info().NVars()); ++place) {
    if (const auto* wave = graph.FirstValue<QDValueComplexXFO>(place)) waves.push_back(wave);
  }
  return waves;
}

}  // namespace

bool QDXmlGraphAxis::AddSubset(const QDXmlGraphSubset& subset) {
  if (!subsets_.front()->SharesAxisWith(subset)) return false;
  subsets_.push_back(&subset);
  return true;
}

void QDXmlGraphAxis::CreateXmlDocument(DocumentStream& stream,
                                       const STagGraphRequestInfo& graph) const {
  std::string& out = stream.text;
  out += "<zone><graphInfo><static>T</static><hasLegends>T</hasLegends></graphInfo><axis><xInfo>";
  AppendXScale(out, graph);
  if (graph.Wants(kPartInfo)) x_info.Append(out);
  out += "</xInfo><yInfo>";
  const QDXmlGraphSubset& first = *subsets_.front();
  BeginScale(out, YType(), UnitText(first.Info().measure_units, first.ShownFactor()));
  if (BeginsAtZero()) out += "<min>0</min>";
  if (graph.Wants(kPartInfo)) y_info.Append(out);
  out += "</yInfo>";
  AppendAnnotations(out, graph);
  for (const QDXmlGraphSubset* subset : subsets_) subset->CreateXmlDocument(stream, graph);
  out += "</axis></zone>";
}

void QDXmlGraphAxis::AppendAnnotations(std::string& out, const STagGraphRequestInfo& graph) const {
  for (const QDXmlGraphSubset* subset : subsets_) subset->CreateAnnotationXml(out, graph);
}

// A bar stands centred on its date: half a step earlier, the first and the last are whole. Events
// come until the end.
void QDXmlGraphAxisSTD::AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const {
  BeginDateScale(out);
  const int half = (graph.asked_period > 1 ? graph.asked_period : graph.record_period) / 2;
  AppendDate(out, "min", Shifted(graph.range.begin, -half));
  const bool has_events = std::ranges::any_of(subsets_, [](const QDXmlGraphSubset* subset) {
    return subset->Info().sample_mode == kSampleDiscrete;
  });
  AppendDate(out, "max", has_events ? graph.range.end : Shifted(graph.range.end, -half));
}

const char* QDXmlGraphAxisSTD::YType() const {
  return IsPowerFactor(subsets_.back()->Info()) ? "PFDOUBLE" : "DOUBLE";
}

void QDXmlGraphAxisARM::AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const {
  BeginScale(out, "DOUBLE", 33073_text);
  int lowest = INT_MAX, highest = INT_MIN;
  for (const QDXmlGraphSubset* subset : subsets_) {
    const auto* spectrum = graph.FirstValue<QDValueComplexARM>(subset->Place(graph));
    if (!spectrum || spectrum->Size() == 0) continue;
    lowest = std::min(lowest, spectrum->Harmonic(0));
    highest = std::max(highest, spectrum->Harmonic(spectrum->Size() - 1));
  }
  for (int order = lowest; order <= highest; ++order) {
    AppendFormat(out, "<value><x>%d</x><text><textStr>%d</textStr></text></value>", order, order);
  }
}

void QDXmlGraphAxisFO::AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const {
  BeginScale(out, "DOUBLE", "ms");
  std::set<double> times;
  for (const QDXmlGraphSubset* subset : subsets_) {
    const auto* wave = graph.FirstValue<QDValueComplexFO>(subset->Place(graph));
    for (int i = 0; wave && i < wave->Size(); ++i) times.insert(wave->MSecond(i));
  }
  for (const double time : times) {
    constexpr int kDecimals = QDXmlGraphSubsetFO::kTimeDecimals;
    const double shown = FormatNumber(time, kDecimals);
    AppendFormat(out,
                 "<value><x>%f</x><text><textValue><value>%f</value><decimals>%d</decimals>"
                 "</textValue></text></value>",
                 shown, shown, kDecimals);
  }
}

void QDXmlGraphAxisXFO::AppendXScale(std::string& out, const STagGraphRequestInfo& graph) const {
  BeginDateScale(out);
  if (graph.records.NRecords() == 0) return;
  QDDateTime earliest = graph.range.begin, latest = earliest;
  for (const QDValueComplexXFO* wave : DatedWaves(graph)) {
    if (wave->Size() == 0) continue;
    earliest = std::min(earliest, wave->Date(0));
    latest = std::max(latest, wave->Date(wave->Size() - 1));
  }
  AppendDate(out, "min", earliest);
  AppendDate(out, "max", latest);
}

void QDXmlGraphAxisXFO::AppendAnnotations(std::string& out,
                                          const STagGraphRequestInfo& graph) const {
  constexpr int kHighest = 90;
  if (graph.records.NRecords() == 0) return;
  const QDDateTime begin = graph.records.Begin()->Time();
  GraphMark{begin, GraphMark::kRight, kHighest}.Append(out);
  std::set<QDDateTime> ends;
  for (const QDValueComplexXFO* wave : DatedWaves(graph)) {
    const QDDateTime end = GraphMark::End(begin, wave->Duration());
    const int height = GraphMark::Height(kHighest, static_cast<int>(ends.size()));
    if (ends.insert(end).second) GraphMark{end, GraphMark::kLeft, height}.Append(out);
  }
}

void QDXmlGraphAxisDEVQ::AppendXScale(std::string& out, const STagGraphRequestInfo&) const {
  BeginScale(out, "DOUBLE", "ms");
  out += "<min>0</min>";
}

void QDXmlGraphAxisVEVQ::AppendXScale(std::string& out, const STagGraphRequestInfo&) const {
  BeginDateScale(out);
}
