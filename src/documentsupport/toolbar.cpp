#include "documentsupport/toolbar.h"

#include "documentsupport/document.h"
#include "tools/pictures.h"
#include "tools/texts/text_id.h"

namespace {

struct Look {
  const char* type;
  int text;
  int picture;
};

constexpr Look kPrevious{"BSTD", 234_text, 177};
constexpr Look kNext{"BSTD", 235_text, 178};
constexpr Look kGoTo{"BGOTO", 413_text, 179};
constexpr Look kGroupBy{"BSTD", 233_text, 180};

void AppendOption(std::string& out, const ButtonOption& option) {
  out += "<option><type>RADIO</type>";
  AppendElement(out, "checked", option.checked ? "T" : "F");
  out.append("<text>").append(option.text).append("</text>");
  out.append("<params>").append(option.params).append("</params></option>");
}

void AppendButton(std::string& out, const Look& look, bool enabled, std::string_view params,
                  const std::vector<ButtonOption>& options = {}) {
  out += "<button>";
  AppendElement(out, "type", look.type);
  AppendElement(out, "enabled", enabled ? "T" : "F");
  out.append("<text>").append(OptionText(look.text)).append("</text><info>ALL</info>");
  if (QDString image; EncodedBmpImage(image, look.picture)) {
    out.append("<image><image64>").append(image.View()).append("</image64></image>");
  }
  if (enabled) out.append("<params>").append(params).append("</params>");
  for (const ButtonOption& option : options) AppendOption(out, option);
  out += "</button>";
}

}  // namespace

std::string Param(const char* tag, std::string_view utf8) {
  std::string out;
  AppendElement(out, tag, utf8);
  return out;
}

std::string Param(const char* tag, int number) { return Param(tag, std::to_string(number)); }

std::string RangeParams(const TimeRange& range, ParamZone zone) {
  const auto in_zone = [zone](const QDDateTime& utc) {
    return zone == ParamZone::kLocal && utc.Valid() ? utc.UTC2LTC() : utc;
  };
  std::string out;
  AppendDate(out, "begin", in_zone(range.begin));
  AppendDate(out, "end", in_zone(range.end));
  return out;
}

void AppendPreviousButton(std::string& out, const TimeRange& range, std::string_view params,
                          ButtonReach reach, ParamZone zone) {
  const bool reaches = reach == kAnyDate || range.begin > QDDateTime(2000, 1, 1, 0, 0, 0, 0, 0);
  AppendButton(out, kPrevious, range.begin.Valid() && reaches,
               RangeParams(range, zone).append(params));
}

void AppendNextButton(std::string& out, const TimeRange& range, std::string_view params,
                      ButtonReach reach, ParamZone zone) {
  const bool reaches = reach == kAnyDate || range.begin < QDDateTime::UTC();
  AppendButton(out, kNext, range.begin.Valid() && reaches, RangeParams(range, zone).append(params));
}

void AppendGoToButton(std::string& out, const TimeRange& range, std::string_view params,
                      ParamZone zone) {
  AppendButton(out, kGoTo, true, RangeParams(range, zone).append(params));
}

std::string OptionText(int text) {
  std::string out;
  AppendTextId(out, text);
  return out;
}

std::string OptionText(int text, int parameter) {
  return "<textParams>" + OptionText(text) + Param("paramInteger", parameter) + "</textParams>";
}

void AppendChoiceButton(std::string& out, int text, int picture, std::string_view params,
                        const std::vector<ButtonOption>& options) {
  AppendButton(out, {"BSTD", text, picture}, true, params, options);
}

void AppendRangeButtons(std::string& out, const CalendarPeriod& period,
                        const RangeToolbar& toolbar) {
  const auto& [before, after, future, row_seconds, filters, zone, keeps_grouping] = toolbar;
  const std::string same = filters + before + Param("groupBy", period.group_by.View()) + after;
  const std::string typed = filters + before + Param("groupBy", "USER") + after;
  AppendPreviousButton(out, period.Previous(future), same, kPlausibleDates, zone);
  AppendNextButton(out, period.Next(), same, kPlausibleDates, zone);
  AppendGoToButton(out, period, keeps_grouping ? same : typed, zone);
  std::vector<ButtonOption> options;
  for (const Grouping& grouping : Groupings()) {
    if (row_seconds >= grouping.seconds) continue;
    options.push_back({period.group_by == grouping.word, OptionText(grouping.text),
                       RangeParams(grouping.Around(period.begin), zone).append(filters) +
                           Param("groupBy", grouping.word)});
  }
  AppendButton(out, kGroupBy, true, before + after, options);
}
