#include "graphsupport/subset.h"

#include "support/text_block.h"

QDXmlGraphSubset::QDXmlGraphSubset(const QDWString& id, const tagSVariableInfo& info)
    : unit_(info), id_(id), info_(info) {
  QDString title;
  legend_.text = JoinXMLText(title, QDString(info.title_xml), false).View();
}

bool QDXmlGraphSubset::SharesAxisWith(const QDXmlGraphSubset& other) const {
  return info_.measure_units == other.info_.measure_units &&
         info_.units_factor == other.info_.units_factor && ShownFactor() == other.ShownFactor();
}

void QDXmlGraphSubset::CreateXmlDocument(DocumentStream& stream,
                                         const STagGraphRequestInfo& graph) const {
  std::string& out = stream.text;
  out += "<subset>";
  AppendElement(out, "id", id_);
  if (graph.Wants(kPartInfo)) {
    out += "<graphInfo><modified>T</modified>";
    AppendRepresentation(out, graph);
    QDString title;
    JoinXMLText(title, legend_.text.c_str(), true);
    out.append("</graphInfo><title>").append(title.View()).append("</title>");
    AppendOrigin(out);
    legend_.Append(out);
  }
  if (graph.Wants(kPartValues)) {
    AppendFormat(out, "<xDecimals>%d</xDecimals><yDecimals>%d</yDecimals>", XDecimals(),
                 unit_.Decimals());
    SendPoints(stream, graph);
  }
  out += "</subset>";
}

void QDXmlGraphSubset::AppendLook(std::string& out, const char* type, const char* style) {
  AppendElement(out, "type", type);
  AppendElement(out, "style", style);
}

void QDXmlGraphSubset::AppendPoint(std::string& out, std::string_view x, double y,
                                   std::string_view more) {
  out.append("<value><x>").append(x).append("</x><y>");
  AppendReal(out, y);
  out.append("</y>").append(more).append("</value>");
}

QDDateTime GraphMark::End(const QDDateTime& begin, double duration) {
  const int64_t milliseconds = Truncated(duration);
  return begin + QDDateTimeSpan(0, 0, 0, static_cast<int>(milliseconds / 1000),
                                static_cast<int>(milliseconds % 1000), 0);
}

void GraphMark::Append(std::string& out) const {
  AppendFormat(out,
               "<annotation><type>VERTICAL</type><xScale>ABSOLUTE</xScale><xLimit>%s</xLimit>"
               "<graphInfo><width>1</width><color>%06X</color><style>DOT</style>"
               "<spaceLength>%d</spaceLength><dotLength>1</dotLength>",
               DateText(date), color, space);
  if (has_dashes) out += "<dashLength>6</dashLength><dotLength>2</dotLength>";
  AppendFormat(out,
               "</graphInfo><annotationText><xPosition>%s</xPosition><yScale>RELATIVE</yScale>"
               "<y>%d</y><text>",
               text_side == kLeft ? "LEFT" : "RIGHT", height);
  AppendTextDate(out, date);
  out += "</text></annotationText></annotation>";
}
