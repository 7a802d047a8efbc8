#include "graphsupport/channel_subsets.h"

#include "tools/numbers.h"

namespace {

void AppendWidestGap(std::string& out, int samples, double gap) {
  out += samples < 2 ? "<period>1</period>" : Format("<period>%f</period>", gap);
}

}  // namespace

QDXmlGraphChannelSubset::QDXmlGraphChannelSubset(const QDWString& id, const tagSVariableInfo& info,
                                                 Channel channel)
    : QDXmlGraphSubset(id, info), channel_(std::move(channel)) {
  Legend().text = channel_.title;
}

bool QDXmlGraphChannelSubset::SharesAxisWith(const QDXmlGraphSubset& other) const {
  const Channel& theirs = dynamic_cast<const QDXmlGraphChannelSubset&>(other).channel_;
  return QDXmlGraphSubset::SharesAxisWith(other) && channel_.kind == theirs.kind &&
         channel_.orders == theirs.orders;
}

void QDXmlGraphSubsetARM::AppendRepresentation(std::string& out,
                                               const STagGraphRequestInfo&) const {
  AppendLook(out, "BAR");
}

void QDXmlGraphSubsetARM::SendPoints(DocumentStream& stream,
                                     const STagGraphRequestInfo& graph) const {
  stream.text += "<period>1</period>";
  const auto* spectrum = graph.FirstValue<QDValueComplexARM>(Place(graph));
  for (int i = 0; spectrum && i < spectrum->Size(); ++i) {
    AppendPoint(stream.text, std::to_string(spectrum->Harmonic(i)),
                unit_.Rounded(spectrum->Value(i)));
  }
}

void QDXmlGraphSubsetFO::AppendRepresentation(std::string& out, const STagGraphRequestInfo&) const {
  AppendLook(out, "LINE");
}

void QDXmlGraphSubsetFO::SendPoints(DocumentStream& stream,
                                    const STagGraphRequestInfo& graph) const {
  const auto* wave = graph.FirstValue<QDValueComplexFO>(Place(graph));
  if (!wave) return;
  const auto time = [wave](int i) { return FormatNumber(wave->MSecond(i), kTimeDecimals); };
  double gap = 0;
  for (int i = 1; i < wave->Size(); ++i) gap = std::max(gap, time(i) - time(i - 1));
  AppendWidestGap(stream.text, wave->Size(), FormatNumber(gap, kTimeDecimals));
  for (int i = 0; i < wave->Size() && stream.Flow(); ++i) {
    AppendPoint(stream.text, Format("%f", time(i)), FormatNumber(wave->Value(i), unit_.Decimals()));
  }
}

void QDXmlGraphSubsetXFO::SendPoints(DocumentStream& stream,
                                     const STagGraphRequestInfo& graph) const {
  const auto* wave = graph.FirstValue<QDValueComplexXFO>(Place(graph));
  if (!wave) return;
  int64_t gap = 0;
  for (int i = 1; i < wave->Size(); ++i) {
    gap = std::max(gap, (wave->Date(i) - wave->Date(i - 1)).TotalUSeconds());
  }
  AppendWidestGap(stream.text, wave->Size(), gap / 1e6);
  for (int i = 0; i < wave->Size() && stream.Flow(); ++i) {
    AppendPoint(stream.text, DateText(wave->Date(i)),
                FormatNumber(wave->Value(i), unit_.Decimals()));
  }
}
