#include "tablesupport/cells.h"

#include "documentsupport/document.h"
#include "tools/numbers.h"

void AppendTableTitle(std::string& out, std::string_view text) {
  out.append("<title><text>").append(text);
  out +=
      "</text><font><name>Arial</name><size>14</size><style>BOLD</style><color>FFFFFF</color>"
      "</font><background><type>SOLID</type><color>000000</color></background></title>";
}

void BeginTableInfo(std::string& out) {
  out +=
      "<tableInfo><realTime>F</realTime><visibleHeader>T</visibleHeader>"
      "<drawVerticalLine>T</drawVerticalLine><drawHorizontalLine>T</drawHorizontalLine>";
}

void AppendHeader(std::string& out, std::string_view id, int width, int text, bool is_locked) {
  AppendFormat(out, "<header><id>%s</id><size>%d</size><text>", id, width);
  AppendTextId(out, text);
  AppendFormat(out, "</text><locked>%s</locked><order>T</order></header>", is_locked ? "T" : "F");
}

void BeginRow(std::string& out, std::string_view id) {
  out.append("<row><id>").append(id).append("</id><size>-5</size>");
}

void BeginColumn(std::string& out, std::string_view id) {
  out.append("<column><id>").append(id).append("</id>");
}

void EndColumn(std::string& out, double weight) {
  AppendFormat(out, "<cellInfo><orderWeight>%f</orderWeight></cellInfo></column>", weight);
}

void EndColumn(std::string& out, const QDDateTime& weight) {
  static const double year_2000 = QDDateTime(2000, 1, 1, 0, 0, 0, 0, 0).Seconds();
  EndColumn(out, weight.Valid() ? (weight.Seconds() - year_2000) * 1000 + weight.MSecond() : 0);
}

void AppendDateColumn(std::string& out, std::string_view id, const QDDateTime& utc,
                      std::string_view pattern) {
  BeginColumn(out, id);
  out += "<text>";
  AppendTextDate(out, utc, pattern);
  out += "</text>";
  EndColumn(out, utc);
}

void AppendNumber(std::string& out, double value, int decimals) {
  AppendFormat(out,
               "<textValue><value>%f</value><decimals>%d</decimals>"
               "<rightPadding>%d</rightPadding></textValue>",
               FormatNumber(value, decimals), decimals, decimals);
}

void AppendWithinHtml(std::string& out, std::string_view pieces) {
  // The entities are escaped once more, so that they are still entities when the XML is read.
  for (; !pieces.empty(); pieces.remove_prefix(1)) {
    out += pieces.front();
    if (pieces.starts_with("&lt;") || pieces.starts_with("&gt;") || pieces.starts_with("&amp;")) {
      out += "amp;";
    }
  }
}

std::string Duration2String(double milliseconds) {
  constexpr double kLongest = 1e15;
  std::string out;
  if (!(milliseconds >= 0 && milliseconds < kLongest)) return out;
  const auto ms = static_cast<int64_t>(milliseconds);
  const int64_t hours = ms / 3600000, seconds = ms / 1000 % 3600;
  if (hours > 0) AppendFormat(out, "%dh ", hours);
  if (seconds / 60 > 0) AppendFormat(out, "%d' ", seconds / 60);
  if (seconds % 60 > 0) AppendFormat(out, "%d'' ", seconds % 60);
  AppendFormat(out, "%d ms", ms % 1000);
  return out;
}

std::string Value2TimeString(int seconds) {
  std::string out;
  if (seconds >= 3600) AppendFormat(out, "%dh ", seconds / 3600);
  if (seconds >= 60) AppendFormat(out, "%dm ", seconds % 3600 / 60);
  if (seconds >= 0) AppendFormat(out, "%ds", seconds % 60);
  return out;
}
