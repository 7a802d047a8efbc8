#include "reports/ui/graph_page.h"

#include "core/ui/hosted_view.h"
#include "core/ui/select_driver.h"
#include "driversupport/codes.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

constexpr ListColumn kColumns[] = {{Text(774)}};
constexpr int kAutomaticPeriod = -1;
constexpr struct {
  int seconds, text, parameter;
} kPeriods[] = {
    {kAutomaticPeriod, 753_text, 0},
    {300, 757_text, 5},
    {600, 757_text, 10},
    {900, 757_text, 15},
    {1200, 757_text, 20},
    {1800, 757_text, 30},
    {3600, 762_text, 0},
    {86400, 763_text, 24},
    {2678400, 764_text, 0},
};
constexpr int kTypeTexts[] = {34123_text, 34124_text, 34125_text};
constexpr int kFirstLineStyle = 34127_text;
constexpr int kFirstPointStyle = 34132_text;

void AddCounts(CComboBox& box, int last) {
  for (int count = 1; count <= last; ++count) box.AddString(QDFormat(L"%d", count), count);
}

void SelectData(CComboBox& box, int data) { box.SetCurSel(std::max(box.FindItemData(data), 0)); }

}  // namespace

std::vector<std::pair<int, QDWString>> GraphPeriods() {
  std::vector<std::pair<int, QDWString>> periods;
  for (const auto& [seconds, text, parameter] : kPeriods) {
    periods.emplace_back(seconds, QDFormat(QDLoadString(text).Text(), parameter));
  }
  return periods;
}

QDCardReportGraphProperties::QDCardReportGraphProperties(const PageContext& context)
    : PropertyPage(context, StyleControls::Controls(kTextStyle) +
                                PageControls{
                                    {kPeriodLabel, kLabel, Text(232)},
                                    {kPeriod, kComboBox},
                                    {kValuesLabel, kLabel, Text(32739)},
                                    {kValues, kComboBox},
                                    {kLegends, kCheckBox, Text(34140)},
                                    {kFore, kSwatch},
                                    {kForeLabel, kLabel, Text(34122)},
                                    {kTransparent, kCheckBox, Text(34120)},
                                    {kBack, kSwatch},
                                    {kBackLabel, kLabel, Text(34121)},
                                    {kList, ui::kList, {}, {.columns = kColumns, .columnCount = 1}},
                                    {kAdd, kImageButton, Text(378), {.image = 152}},
                                    {kRemove, kImageButton, Text(380), {.image = 153}},
                                    {kColor, kSwatch},
                                    {kColorLabel, kLabel, Text(411)},
                                    {kTypeLabel, kLabel, Text(544)},
                                    {kType, kComboBox},
                                    {kStyleLabel, kLabel, Text(730)},
                                    {kStyle, kComboBox},
                                    {kWidthLabel, kLabel, Text(701)},
                                    {kWidth, kComboBox},
                                }),
      styles_(*this, kTextStyle, 34126_text) {
  BindGraph();
  BindVariable();
}

void QDCardReportGraphProperties::BindGraph() {
  OnEdit<Graph>(Event::kSelect, styles_.List(), [this](Graph& graph) { TakeChosenStyle(graph); });
  OnEdit<Graph>(Event::kClick, styles_.Button(), [this](Graph& graph) {
    TextFont upright = graph.font;
    upright.orientation = 0;
    if (!styles_.AddStyle(upright, graph.text_color)) return false;
    TakeChosenStyle(graph);
    ::PostMessage(context_.frame, WM_STYLES_MODIFIED);  // it may have replaced one
    return true;
  });
  OnEdit<Graph>(Event::kSelect, kPeriod, [this](Graph& graph) {
    const int seconds = ChosenData(kPeriod);
    graph.period = seconds == kAutomaticPeriod ? Graph::kAutomatic : QDFormat(L"%d", seconds);
  });
  OnEdit<Graph>(Event::kSelect, kValues,
                [this](Graph& graph) { graph.values = ChosenData(kValues); });
  BindFlag(kLegends, &Graph::legends);
  BindFlag(kTransparent, &Graph::transparent);
  OnEdit<Graph>(Event::kClick, kFore,
                [this](Graph& graph) { return ChooseColor(kFore, graph.color); });
  OnEdit<Graph>(Event::kClick, kBack, [this](Graph& graph) {
    uint32_t color = 0;
    if (!ChooseColor(kBack, color)) return false;
    graph.background = static_cast<int>(color);
    return true;
  });
  OnEdit<Graph>(Event::kClick, kAdd, [this](Graph& graph) { return AddVariables(graph); });
  OnEdit<Graph>(Event::kClick, kRemove, [this](Graph& graph) {
    const int row = Item<CListCtrl>(kList).GetNextSelected();
    if (!graph.DeleteVariable(row)) return false;
    ShowVariables(row);
    return true;
  });
}

void QDCardReportGraphProperties::BindVariable() {
  const auto on = [this](Event event, int id, const std::function<bool(Graph::Variable&)>& edit) {
    OnEdit<Graph>(event, id,
                  [this, edit](Graph&) { return SelectedVariable() && edit(*SelectedVariable()); });
  };
  on(Event::kClick, kColor, [this](auto& variable) { return ChooseColor(kColor, variable.color); });
  on(Event::kSelect, kType, [this](auto& variable) {
    variable.type = ChosenData(kType);
    if (variable.style >= std::ssize(Graph::StylesOf(variable.type))) variable.style = 0;
    return true;
  });
  on(Event::kSelect, kStyle, [this](auto& variable) {
    variable.style = ChosenData(kStyle);
    return true;
  });
  on(Event::kSelect, kWidth, [this](auto& variable) {
    variable.width = ChosenData(kWidth);
    return true;
  });
  OnItem(kList, [this](const Notice&) {
    if (!IsShowing()) Layout();
    return 0;
  });
}

bool QDCardReportGraphProperties::OnInitDialog() {
  for (const auto& [seconds, text] : GraphPeriods()) Combo(kPeriod).AddString(text, seconds);
  for (int type = 0; type < std::ssize(kTypeTexts); ++type) {
    Combo(kType).AddString(QDLoadString(kTypeTexts[type]), type);
  }
  AddCounts(Combo(kValues), Graph::kMostValues);
  AddCounts(Combo(kWidth), Graph::kWidest);
  return false;
}

void QDCardReportGraphProperties::InitializeFields() {
  const Graph& graph = *Shown<Graph>();
  styles_.Show(graph.style);
  SelectData(Combo(kPeriod), ReadInt(graph.period));
  SelectData(Combo(kValues), graph.values);
  CheckDlgButton(kLegends, graph.legends);
  CheckDlgButton(kTransparent, graph.transparent);
  Item<QDColorSwatch>(kFore).SetColor(graph.color);
  Item<QDColorSwatch>(kBack).SetColor(graph.background);
  ShowVariables(-1);
}

void QDCardReportGraphProperties::ShowVariables(int selected) {
  Showing([&] {
    auto& list = Item<CListCtrl>(kList);
    list.DeleteAllItems();
    for (const auto& one : Shown<Graph>()->variables)
      list.InsertItem(list.GetItemCount(), one.name);
    if (const int row = std::min(selected, list.GetItemCount() - 1); row >= 0) list.Select(row);
  });
}

QDCardReportGraph::Variable* QDCardReportGraphProperties::SelectedVariable() const {
  const int row = Item<CListCtrl>(kList).GetNextSelected();
  Graph* graph = Shown<Graph>();
  return graph && row >= 0 && row < std::ssize(graph->variables) ? &graph->variables[row] : nullptr;
}

void QDCardReportGraphProperties::ChangeVisibility() {
  const Graph& graph = *Shown<Graph>();
  const Graph::Variable* variable = SelectedVariable();
  ShowItems({kValuesLabel, kValues}, graph.period == Graph::kAutomatic);
  ShowItems({kBack, kBackLabel}, !graph.transparent);
  EnableDlgItem(kAdd, graph.variables.size() < Graph::kMostVariables);
  EnableDlgItem(kRemove, variable != nullptr);
  ShowItems({kColor, kColorLabel, kTypeLabel, kType}, variable != nullptr);
  ShowItems({kStyleLabel, kStyle}, variable && variable->type != Graph::kBar);
  ShowItems({kWidthLabel, kWidth}, variable && variable->type == Graph::kLine);
  if (variable) ShowVariable(*variable);
}

void QDCardReportGraphProperties::ShowVariable(const Graph::Variable& variable) {
  Item<QDColorSwatch>(kColor).SetColor(variable.color);
  SelectData(Combo(kType), variable.type);
  FillGraphStyle(variable.type);
  SelectData(Combo(kStyle), variable.style);
  SelectData(Combo(kWidth), variable.width);
}

void QDCardReportGraphProperties::FillGraphStyle(int type) {
  const int first_text = type == Graph::kLine ? kFirstLineStyle : kFirstPointStyle;
  Combo(kStyle).ResetContent();
  for (const auto& style : Graph::StylesOf(type)) {
    Combo(kStyle).AddString(QDLoadString(first_text + style.value), style.value);
  }
}

// One variable of a tariff comes back once for each hour type: there may be more than was allowed.
bool QDCardReportGraphProperties::AddVariables(Graph& graph) {
  auto& variables = graph.variables;
  const int had = static_cast<int>(variables.size());
  std::list<QDWString> names;
  for (const auto& variable : variables) {
    if (!variable.name.IsEmpty()) names.push_back(variable.name);
  }
  if (!QDSelectDriver::SelectDriverAndVar(this, names, kFlagStandard | kFlagDiscriminable,
                                          Graph::kMostVariables - had)) {
    return false;
  }
  for (const QDWString& name : names) {
    if (std::ranges::count(variables, name, &Graph::Variable::name)) continue;
    if (variables.size() == Graph::kMostVariables) {
      AfxMessageBox(33932_text, MB_ICONWARNING, this);
      break;
    }
    variables.push_back({name});
  }
  ShowVariables(Graph::kMostVariables);
  Layout();
  return std::ssize(variables) > had;
}

void QDCardReportGraphProperties::TakeChosenStyle(Graph& graph) {
  const QDWString name = styles_.Chosen();
  graph.style.SetName(name);
  if (name.IsEmpty()) graph.SetDefaultStyle();
  graph.GetStyleFromFile(name);
  EnableDlgItem(styles_.Button(), name.IsEmpty());
}

bool QDCardReportGraphProperties::ChooseColor(int swatch, uint32_t& color) {
  if (!Item<QDColorSwatch>(swatch).Choose()) return false;
  color = Item<QDColorSwatch>(swatch).Color();
  return true;
}

int QDCardReportGraphProperties::ChosenData(int box) const {
  return static_cast<int>(Combo(box).GetItemData(Combo(box).GetCurSel()));
}

Cell QDCardReportGraphProperties::Rows() const {
  return Column{styles_.Rows(),
                LabelAbove(kPeriodLabel, kPeriod),
                LabelAbove(kValuesLabel, kValues),
                Put(kLegends),
                SwatchAndLabel(kFore, kForeLabel),
                Put(kTransparent),
                SwatchAndLabel(kBack, kBackLabel),
                Sized(-60, Put(kList)),
                Row{Put(kAdd), Put(kRemove)},
                SwatchAndLabel(kColor, kColorLabel),
                LabelAbove(kTypeLabel, kType),
                LabelAbove(kStyleLabel, kStyle),
                LabelAbove(kWidthLabel, kWidth)};
}
