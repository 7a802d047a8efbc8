#include "documentsupport/row_period.h"

#include "documentsupport/toolbar.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kMinute = 60, kHour = 3600, kDay = 86400;
constexpr int kPeriodPicture = 181;

constexpr struct {
  int seconds;
  int text;
  int parameter = 0;  // of a text that takes one
} kOffers[] = {
    {5 * kMinute, 757_text, 5},   {10 * kMinute, 757_text, 10}, {15 * kMinute, 757_text, 15},
    {20 * kMinute, 757_text, 20}, {30 * kMinute, 757_text, 30}, {kHour, 762_text},
    {kDay, 763_text, 24},         {31 * kDay, 764_text},
};

constexpr QDDateTimeSpan Span(int seconds) { return {0, 0, 0, seconds, 0, 0}; }

}  // namespace

QDDateTimeSpan AutomaticPeriod(const TimeRange& range, const QDDateTimeSpan& stored) {
  const int64_t days = range.Seconds() / kDay;
  if (days <= 1) return stored;
  return Span(days <= 10 ? 30 * kMinute : days <= 31 ? kHour : kDay);
}

void RowPeriod::AddVariable(const tagSVariableInfo& info) {
  if (info.period > 0 && (stored_ == 0 || info.period < stored_)) stored_ = info.period;
}

QDDateTimeSpan RowPeriod::Resolved(const TimeRange& range) const {
  if (asked > 0) return Span(asked);
  const QDDateTimeSpan stored = Span(stored_ ? stored_ : 15 * kMinute);
  return asked == kAsStored ? stored : AutomaticPeriod(range, stored);
}

void RowPeriod::AppendButton(std::string& out, const CalendarPeriod& period,
                             std::string_view variables) const {
  const int current = asked == kAsStored ? stored_ : asked;
  std::vector<ButtonOption> options;
  const auto offer = [&](int seconds, std::string text) {
    options.push_back({seconds == current, std::move(text), Param("period", seconds)});
  };
  offer(kAutomatic, OptionText(753_text));
  if (stored_ % kMinute != 0) {
    offer(stored_, OptionText(64301_text, stored_));
  } else if (stored_) {
    offer(stored_, OptionText(757_text, stored_ / kMinute));
  }
  for (const auto& [seconds, text, parameter] : kOffers) {
    if (stored_ <= 1 || seconds <= stored_ || seconds >= period.Seconds()) continue;
    offer(seconds, parameter ? OptionText(text, parameter) : OptionText(text));
  }
  std::string params = RangeParams(period) + Param("groupBy", period.group_by.View());
  AppendChoiceButton(out, 232_text, kPeriodPicture, params.append(variables), options);
}
