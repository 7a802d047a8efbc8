#include "graphsupport/standard_subset.h"

#include <atomic>

#include "driversupport/variable_names.h"
#include "tools/numbers.h"

namespace {

// They turn with every such series that the program writes, in whatever graph.
const char* NextPointStyle() {
  static constexpr const char* kStyles[] = {"BOX5X5",   "CIRCLE5X5", "DIAMOND5X5",
                                            "CROSS5X5", "PLUS5X5",   "PLUS3X3"};
  static std::atomic<uint64_t> written{0};
  return kStyles[written++ % std::size(kStyles)];
}

}  // namespace

QDXmlGraphSubsetSTD::QDXmlGraphSubsetSTD(const QDWString& id, const tagSVariableInfo& info)
    : QDXmlGraphSubset(id, info) {
  std::string note;
  for (const std::string& piece : FilterNote(id)) note += piece;
  if (!note.empty()) AppendText(Legend().text, note);
  if (info.sample_mode == kSampleDifferential) Legend().type = STagLegendInfo::kSum;
}

void QDXmlGraphSubsetSTD::AppendRepresentation(std::string& out,
                                               const STagGraphRequestInfo&) const {
  if (Info().sample_mode == kSampleDiscrete) {
    AppendLook(out, "POINT", NextPointStyle());
  } else {
    AppendLook(out, Info().sample_mode == kSampleDifferential ? "BAR" : "LINE");
  }
}

// The program's own devices have other names for their users than those in the ids.
void QDXmlGraphSubsetSTD::AppendOrigin(std::string& out) const {
  QDWString device, code, prefix, name;
  SplitDriverVariable(Id(), device, code);
  SplitDriverName(device, prefix, name);
  if (prefix.IsEmpty()) return;
  out += "<deviceName><text>";
  AppendElement(out, "textStr", device.Mid(device.Find(L'_') + 1));
  out += "</text></deviceName>";
}

double QDXmlGraphSubsetSTD::Shown(double stored) const {
  if (!IsPowerFactor(Info())) return unit_.Rounded(stored);
  return FormatNumber(stored < 0 ? stored + 2 : stored, unit_.Decimals());
}

void QDXmlGraphSubsetSTD::SendPoints(DocumentStream& stream,
                                     const STagGraphRequestInfo& graph) const {
  std::string& out = stream.text;
  if (Info().period == 0) {
    out += "<period>0.005</period>";
  } else {
    AppendFormat(out, "<period>%d</period>", std::max(Info().period, graph.record_period));
  }
  const int place = Place(graph);
  if (place < 0) return;
  for (const QDLoggerData::CDataRecord& record : graph.records) {
    if (!record.IsValid(place)) continue;
    if (!stream.Flow()) return;
    const std::string x = DateText(record.Time());
    const QDValue* other = record.OtherValue(place);
    if (!other || !other->IsComplex()) {
      AppendPoint(out, x, Shown(record.Value(place)));
    } else if (const auto* event = ComplexAt<QDValueComplexEVQ>(record, place)) {
      AppendPoint(out, x, unit_.Rounded(event->Value()),
                  event->Duration() == 0 ? "" : Format("<length>%f</length>", event->Duration()));
    } else if (const auto* flagged = ComplexAt<QDValueComplex>(record, place)) {
      AppendPoint(out, x, unit_.Rounded(flagged->Value()),
                  Format("<flags>%d</flags>", static_cast<int32_t>(flagged->Flags())));
    }
  }
}
