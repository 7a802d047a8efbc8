#include "graphsupport/graph_style.h"

#include "platform/system/text/text.h"
#include "tools/xml/xml_elements.h"

namespace {

// By the values of their enumerations.
constexpr const char* kFontStyles[] = {"NORMAL", "BOLD", "ITALIC", "ITALICBOLD"};
constexpr const char* kLegendTypes[] = {"STD", "SUM", "AVE", "MAX", "MIN"};
constexpr const char* kPositions[] = {"LEFT", "RIGHT", "TOP", "BOTTOM"};
constexpr const char* kDirections[] = {"LEFT_TO_RIGHT", "TOP_TO_BOTTOM", "RIGHT_TO_LEFT",
                                       "BOTTOM_TO_TOP"};

// Gives the flag back.
bool AppendFlag(std::string& out, const char* tag, bool flag) {
  AppendElement(out, tag, flag ? "T" : "F");
  return flag;
}

}  // namespace

void GraphFont::Append(std::string& out) const {
  out += "<font>";
  AppendElement(out, "name", name);
  AppendFormat(out, "<size>%.2f</size><style>%s</style><color>%06X</color></font>", size,
               kFontStyles[style], color);
}

void STagLegendInfo::Append(std::string& out) const {
  AppendFormat(out, "<legend><type>%s</type>", kLegendTypes[type]);
  if (!text.empty()) out.append("<text>").append(text).append("</text>");
  font.Append(out);
  AppendFormat(out,
               "<textPosition>%s</textPosition><borderX>%d</borderX><borderY>%d</borderY>"
               "<space>%d</space><representationWidth>%d</representationWidth></legend>",
               is_text_left ? "LEFT" : "RIGHT", border_x, border_y, space, representation_width);
}

void STagGraphInfo::Append(std::string& out) const {
  out += "<graphInfo><texts>";
  if (AppendFlag(out, "draw", draws_text)) text_font.Append(out);
  AppendFormat(out, "</texts><title><orientation>%d</orientation>", title_orientation);
  title_font.Append(out);
  AppendFormat(out, "</title><position>%s</position>", kPositions[position]);
  if (AppendFlag(out, "drawBaseLine", draws_base_line)) {
    AppendFormat(out, "<baseLineColor>%06X</baseLineColor>", base_line_color);
  }
  if (AppendFlag(out, "drawTicks", draws_ticks)) {
    AppendFormat(out, "<ticksColor>%06X</ticksColor><ticksLength>%d</ticksLength>", ticks_color,
                 ticks_length);
  }
  AppendFormat(out, "<gapX>%d</gapX><gapY>%d</gapY><background><type>%s</type><color>%06X</color>",
               gap_x, gap_y, is_gradient ? "GRADIENT" : "SOLID", background_color);
  if (is_gradient) {
    AppendFormat(out, "<targetColor>%06X</targetColor><direction>%s</direction>",
                 background_target_color, kDirections[background_direction]);
  }
  out += "</background></graphInfo>";
}
