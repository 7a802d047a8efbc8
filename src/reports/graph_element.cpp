#include "reports/graph_element.h"

#include <climits>

#include "graphsupport/graph_creator.h"
#include "remote/http_request.h"
#include "remote/http_response.h"
#include "reports/element_check.h"
#include "reports/element_values.h"
#include "tools/xml/xml_nodes.h"

namespace {

using Word = ElementFields::Word;

constexpr Word kTypes[] = {{QDCardReportGraph::kLine, L"LINE"},
                           {QDCardReportGraph::kBar, L"BAR"},
                           {QDCardReportGraph::kPoint, L"POINT"}};
constexpr Word kLineStyles[] = {
    {0, L"SOLID"}, {1, L"DASH"}, {2, L"DOT"}, {3, L"DASH_DOT"}, {4, L"DASH_DOT_DOT"}};
constexpr Word kPointStyles[] = {{0, L"POINT"},      {1, L"CIRCLE5X5"}, {2, L"BOX5X5"},
                                 {3, L"DIAMOND5X5"}, {4, L"CROSS5X5"},  {5, L"PLUS5X5"},
                                 {6, L"CROSS3X3"},   {7, L"PLUS3X3"}};

void ExchangeLook(ElementFields& fields, QDCardReportGraph::Variable& variable) {
  fields.Color(L"color", variable.color);
  fields.Choice(L"type", variable.type, kTypes);
  fields.Choice(L"style", variable.style, QDCardReportGraph::StylesOf(variable.type));
  fields.Number(L"width", variable.width, 1, QDCardReportGraph::kWidest);
}

struct Bars {
  std::vector<TimeRange> periods;
  int seconds;  // how long they are said to be
};

// The range and what precedes it in its own length, which is that of a calendar period if it is
// one. The earliest comes first.
Bars BarsUpTo(const TimeRange& range, int count) {
  CalendarPeriod period{range, "USER"};
  int64_t seconds = range.Seconds();
  for (const Grouping& grouping : Groupings()) {
    const TimeRange around = grouping.Around(range.begin);
    if (around.begin != range.begin || around.end != range.end) continue;
    period.group_by = grouping.word;
    seconds = (grouping.days + std::min(grouping.months * 31, 365)) * 86400;
  }
  std::vector<TimeRange> periods = {range};
  for (int i = 1; i < count; ++i) {
    static_cast<TimeRange&>(period) = period.Previous(CalendarPeriod::kAlsoIntoFuture);
    if (!period.begin.Valid()) break;
    periods.push_back(period);
  }
  std::ranges::reverse(periods);
  return {std::move(periods), static_cast<int>(std::min<int64_t>(seconds, INT_MAX))};
}

// A record for each bar, summed up as formulas get it. Events have no sum: they stay at their
// dates.
void LoadBars(QDLoggerData& data, const Bars& bars, const QDLoggerInfo& info) {
  QDLoggerData stored;
  stored.Setup(info);
  stored.SelectData(bars.periods.front().begin, bars.periods.back().end);
  data.Setup(stored.Info());
  data.SetPeriod({0, 0, 0, bars.seconds, 0, 0});
  std::vector<int> summed, events;
  const int variables = static_cast<int>(std::min(data.Info().NVars(), stored.Info().NVars()));
  for (int i = 0; i < variables; ++i) {
    tagSVariableInfo variable;
    const bool is_event =
        stored.Info().VarsBegin()[i]->Info(variable) && variable.sample_mode == kSampleDiscrete;
    (is_event ? events : summed).push_back(i);
  }
  const auto copy = [&data](const QDLoggerData::CDataRecord& from, const QDDateTime& time,
                            const std::vector<int>& places) {
    for (const int i : places) {
      if (!from.IsValid(i)) continue;
      QDValue value;
      from.Value(i, value);
      data.NewRecord(time).SetValue(i, value);
    }
  };
  for (const TimeRange& period : bars.periods) {
    if (const auto* sum = stored.DataRecord(period.begin, period.end)) {
      copy(*sum, period.begin, summed);
    }
  }
  if (events.empty()) return;
  for (const auto& record : stored.RecordGroup({})) copy(record, record.Time(), events);
}

}  // namespace

std::span<const Word> QDCardReportGraph::StylesOf(int type) {
  if (type == kLine) return kLineStyles;
  if (type == kPoint) return kPointStyles;
  return {};
}

bool QDCardReportGraph::DeleteVariable(int index) {
  if (index < 0 || index >= std::ssize(variables)) return false;
  variables.erase(variables.begin() + index);
  return true;
}

bool QDCardReportGraph::GetStyleFromFile(const QDWString& name) {
  const std::optional<TextStyle> read = TextStyle::Load(name);
  if (!read) return false;
  font = read->font;
  text_color = read->color;
  return true;
}

void QDCardReportGraph::SetDefaultStyle() {
  font = {};
  text_color = 0;
}

void QDCardReportGraph::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.Text(L"period", period);
  fields.Number(L"values", values, 1, kMostValues);
  fields.Flag(L"legends", legends);
  fields.Flag(L"transparent", transparent);
  auto back_color = static_cast<uint32_t>(background);
  fields.Color(L"backColor", back_color);
  fields.OptionalText(L"style", style.id);
  font.Exchange(fields, text_color);
  fields.List(L"variable", variables, [](ElementFields& item, Variable& variable) {
    item.Text(L"id", variable.name);
    ExchangeLook(item, variable);
  });
  if (!fields.Source()) return;
  background = static_cast<int>(back_color);
  if (variables.size() > kMostVariables) variables.resize(kMostVariables);
}

void QDCardReportGraph::ApplyStyle(TextStyles& styles) { styles.Apply(style, font, text_color); }

void QDCardReportGraph::AppendValue(std::string& out, ElementValues& state) const {
  TimeRange range = state.Period();
  if (!range.begin.Valid() || !range.end.Valid() || range.Seconds() <= 0) return;
  int step = std::max(ReadInt(period), 0);
  QDLoggerData bar_data;
  if (period == kAutomatic) {
    const Bars bars = BarsUpTo(range, values);
    QDLoggerInfo info;
    for (const Variable& variable : variables) info.AddVariable(variable.name);
    LoadBars(bar_data, bars, info);
    range.begin = bars.periods.front().begin;
    step = bars.seconds;
  }
  QDXmlCreatorGraph creator;
  creator.Setup(range.begin, range.end, step, kPartValues | kPartInfo, "USER", false,
                period == kAutomatic ? &bar_data : nullptr);
  for (const Variable& variable : variables) creator.AddVariable(variable.name);
  QDHttpResponseText written;
  XmlDocument graph;
  if (!creator.CreateXmlCode(QDHttpRequest(), written) || !graph.Parse(written.text)) return;
  Restyle(*graph.Root());
  QDString text;
  graph.CreateXmlCode(text, false);
  out += text.View();
}

// The graphs of the history are white on black; this one has the element's colours and font.
void QDCardReportGraph::Restyle(XmlNode& node) const {
  for (XmlNode* child : node.Childs()) {
    const QDWString& tag = child->Tag();
    ElementFields fields = ElementFields::Writing(*child);
    uint32_t line_color = color;
    if (tag == L"value") continue;
    if (tag == L"background") {
      auto back_color = static_cast<uint32_t>(background);
      child->Reset();
      child->SetValue(L"type", transparent ? "TRANSPARENT" : "SOLID");
      fields.Color(L"color", back_color);
    } else if (tag == L"font") {
      TextFont in_tenths = font;  // as graphs count their sizes
      in_tenths.size *= 10;
      uint32_t font_color = text_color;
      ElementFields around = ElementFields::Writing(node);
      in_tenths.Exchange(around, font_color);
      child->Erase(L"orientation");
    } else if (tag == L"baseLineColor" || tag == L"ticksColor") {
      fields.Color(L"", line_color);
    } else if (tag == L"hasLegends") {
      child->SetValue(TrueOrFalse(legends));
    } else {
      if (tag == L"subset") RestyleSeries(*child);
      Restyle(*child);
    }
  }
}

void QDCardReportGraph::RestyleSeries(XmlNode& subset) const {
  const auto found = std::ranges::find(variables, subset.Value(L"id"), &Variable::name);
  if (found == variables.end()) return;
  Variable look = *found;
  ElementFields fields = ElementFields::Writing(NodeOrNew(subset, L"graphInfo"));
  fields.Target()->SetValue(L"style", kLineStyles[0].word);  // bars have no choice
  ExchangeLook(fields, look);
}

void QDCardReportGraph::Check(ElementCheck& check) const {
  check.Style(style);
  if (variables.empty()) check.Warn(kWarnEmptyGraph);
  for (const Variable& variable : variables) check.Variable(variable.name, kWarnGraphVariable);
}
