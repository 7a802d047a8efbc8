#include "reports/ui/graph_page.h"

#include "core/ui/hosted_view.h"
#include "core/ui/select_driver.h"
#include "driversupport/codes.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

using namespace ui;

namespace {

using Graph = QDCardReportGraph;
using Page = QDCardReportGraphProperties;
using Options = PageField::Options;

constexpr ListColumn kColumns[] = {{Text(774)}};
constexpr struct {
  int seconds, text, parameter;
} kPeriods[] = {
    {300, 757_text, 5},   {600, 757_text, 10}, {900, 757_text, 15},   {1200, 757_text, 20},
    {1800, 757_text, 30}, {3600, 762_text, 0}, {86400, 763_text, 24}, {2678400, 764_text, 0},
};
constexpr int kFirstLineStyle = 34127_text;
constexpr int kFirstPointStyle = 34132_text;

Options Periods() { return GraphPeriods(Graph::kAutomatic); }

Options Types() {
  return {{L"LINE", QDLoadString(34123)},
          {L"BAR", QDLoadString(34124)},
          {L"POINT", QDLoadString(34125)}};
}

constexpr PageField kGraph[] = {
    {PageField::kChoice, 232_text, L"period", Periods, Page::kPeriod},
    {PageField::kChoice, 32739_text, L"values", Numbers<1, Graph::kMostValues>, Page::kValues},
    {PageField::kFlag, 34140_text, L"legends", nullptr, Page::kLegends},
    {PageField::kColor, 34122_text, L"color", nullptr, Page::kFore},
    {PageField::kFlag, 34120_text, L"transparent", nullptr, Page::kTransparent},
    {PageField::kColor, 34121_text, L"backColor", nullptr, Page::kBack},
};
constexpr PageField kVariable[] = {
    {PageField::kColor, 411_text, L"color", nullptr, Page::kColor},
    {PageField::kChoice, 544_text, L"type", Types, Page::kType},
    {PageField::kChoice, 730_text, L"style", nullptr, Page::kStyle},  // see OptionsOf
    {PageField::kChoice, 701_text, L"width", Numbers<1, Graph::kWidest>, Page::kWidth},
};
constexpr PageDescription kPage{kGraph,
                                {L"variable", 0, L"id", 0, kVariable, Page::kList, kColumns}};

}  // namespace

Options GraphPeriods(const wchar_t* automatic) {
  Options options{{automatic, QDLoadString(753)}};
  for (const auto& [seconds, text, parameter] : kPeriods) {
    options.push_back({QDFormat(L"%d", seconds), QDFormat(QDLoadString(text).Text(), parameter)});
  }
  return options;
}

QDCardReportGraphProperties::QDCardReportGraphProperties(const PageContext& context)
    : FieldPage(context, kPage, StyleControls::Controls(kTextStyle)),
      styles_(*this, kTextStyle, 34126_text) {
  OnEdit<Graph>(Event::kSelect, styles_.List(), [this](Graph& graph) { TakeChosenStyle(graph); });
  OnEdit<Graph>(Event::kClick, styles_.Button(), [this](Graph& graph) {
    TextFont upright = graph.font;
    upright.orientation = 0;
    if (!styles_.AddStyle(upright, graph.text_color)) return false;
    TakeChosenStyle(graph);
    ::PostMessage(context_.frame, WM_STYLES_MODIFIED);  // it may have replaced one
    return true;
  });
  // The number of the style stays, though its word changes.
  OnEdit<Graph>(Event::kSelect, kType, [this](Graph& graph) {
    if (!SelectedVariable()) return false;
    Graph::Variable& variable = graph.variables[SelectedRow()];
    variable.type = Combo(kType).GetCurSel();
    if (variable.style >= std::ssize(Graph::StylesOf(variable.type))) variable.style = 0;
    return true;
  });
}

void QDCardReportGraphProperties::InitializeFields() {
  styles_.Show(Shown<Graph>()->style);
  ShowList(-1);
}

const QDCardReportGraph::Variable* QDCardReportGraphProperties::SelectedVariable() const {
  const std::vector<Graph::Variable>& variables = Shown<Graph>()->variables;
  const int row = SelectedRow();
  return row >= 0 && row < std::ssize(variables) ? &variables[row] : nullptr;
}

PageField::Options QDCardReportGraphProperties::OptionsOf(const PageField& field) const {
  if (field.id != kStyle) return FieldPage::OptionsOf(field);
  const Graph::Variable* variable = SelectedVariable();
  const int type = variable ? variable->type : Graph::kLine;
  const int first_text = type == Graph::kLine ? kFirstLineStyle : kFirstPointStyle;
  Options options;
  for (const auto& [value, word] : Graph::StylesOf(type)) {
    options.push_back({word, QDLoadString(first_text + value)});
  }
  return options;
}

void QDCardReportGraphProperties::ChangeVisibility() {
  FieldPage::ChangeVisibility();
  ShowFields();  // another type has other styles
  const Graph& graph = *Shown<Graph>();
  ShowItems({kValuesLabel, kValues}, graph.period == Graph::kAutomatic);
  ShowItems({kBack, kBackLabel}, !graph.transparent);
  EnableDlgItem(kAdd, graph.variables.size() < Graph::kMostVariables);
  if (const Graph::Variable* variable = SelectedVariable()) {
    ShowItems({kStyleLabel, kStyle}, variable->type != Graph::kBar);
    ShowItems({kWidthLabel, kWidth}, variable->type == Graph::kLine);
  }
}

// One variable of a tariff comes back once for each hour type: there may be more than was allowed.
bool QDCardReportGraphProperties::AddRows(QDCardControl& element) {
  auto& variables = static_cast<Graph&>(element).variables;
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
  if (std::ssize(variables) == had) return false;
  ShowList(Graph::kMostVariables);
  return true;
}

void QDCardReportGraphProperties::TakeChosenStyle(Graph& graph) {
  const QDWString name = styles_.Chosen();
  graph.style.SetName(name);
  if (name.IsEmpty()) graph.SetDefaultStyle();
  graph.GetStyleFromFile(name);
  EnableDlgItem(styles_.Button(), name.IsEmpty());
}

Cell QDCardReportGraphProperties::Rows() const { return Column{styles_.Rows(), FieldPage::Rows()}; }
