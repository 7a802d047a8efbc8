#include "plugins/co/selection.h"

#include "driversupport/devices/co.h"
#include "platform/ui/item_controls.h"
#include "tools/format.h"

using namespace ui;

namespace {

constexpr struct GeneralRow {
  int label;
  std::array<const wchar_t*, 3> codes;
  enum { kAlways, kLiveOnly, kCounter, kPartialCounter } kind = kAlways;
} kGeneralRows[] = {
    {32750_text, {L"TI", L"TMX", L"TMN"}},
    {34568_text, {L"COI", L"COMX", L"COMN"}},
    {34575_text, {L"PWMCO"}},
    {34577_text, {L"LEVELALARMCO"}, GeneralRow::kLiveOnly},
    {34630_text, {L"LEVELEXT1CO"}, GeneralRow::kLiveOnly},
    {34631_text, {L"LEVELEXT2CO"}, GeneralRow::kLiveOnly},
    {34578_text, {L"MODECO"}, GeneralRow::kLiveOnly},
    {34573_text, {L"CPALARM"}, GeneralRow::kPartialCounter},
    {34574_text, {L"CPFAIL"}, GeneralRow::kPartialCounter},
    {34604_text, {L"CPEXT1"}, GeneralRow::kPartialCounter},
    {34605_text, {L"CPEXT2"}, GeneralRow::kPartialCounter},
    {34571_text, {L"CALARM"}, GeneralRow::kCounter},
    {34572_text, {L"CFAIL"}, GeneralRow::kCounter},
    {34602_text, {L"CEXT1"}, GeneralRow::kCounter},
    {34603_text, {L"CEXT2"}, GeneralRow::kCounter},
};

struct Named {
  const wchar_t* code;
  int text;
};
constexpr Named kStates[] = {
    {L"NO_SENSOR_CO", 34635_text},  {L"ERR_COMM_SENSOR_CO", 34636_text},
    {L"ERR_SENSOR_CO", 34637_text}, {L"RELAY_ALARM_CO", 34638_text},
    {L"RELAY_EXT2_CO", 34639_text}, {L"RELAY_EXT1_CO", 34640_text},
    {L"MUTE_CO", 34641_text},
};
// What a sensor measures, then its states.
constexpr Named kSensorColumns[] = {
    {L"TI", 32750_text},    {L"COI", 34568_text},     {L"ERR_COMM_", 34655_text},
    {L"ERR_", 34654_text},  {L"REPOSE_", 34653_text}, {L"ALARM_", 336_text},
    {L"EXT2_", 34613_text}, {L"EXT1_", 34612_text},
};
constexpr size_t kMeasuredColumns = 2;
constexpr size_t kMostRowsPerTab = 16;

// Pixels of a page of sensors.
constexpr int kRowHeight = 21, kRow = kRowHeight + 3, kMarkWidth = 16, kButtonMargins = 20;

// Variables of other pages have none, and get one behind all kinds.
int GeneralKindOf(const QDWString& code) {
  for (const GeneralRow& row : kGeneralRows) {
    const auto is_it = [&](const wchar_t* its) { return its && code == its; };
    if (std::ranges::any_of(row.codes, is_it)) return row.kind;
  }
  return GeneralRow::kPartialCounter + 1;
}

// The same number on each tab, and one more tab for the rest.
size_t RowsPerTab(size_t rows) {
  size_t tabs = 1;
  while (rows / tabs > kMostRowsPerTab) ++tabs;
  return rows / tabs;
}

QDWString SensorName(int sensor) { return Words(34592_text, sensor).text; }

QDWString TabCaption(std::span<const int> sensors) {
  if (sensors.size() == 1) return SensorName(sensors.front());
  return QDFormat(L"%s - %s", SensorName(sensors.front()).Text(),
                  SensorName(sensors.back()).Text());
}

}  // namespace

void CDlgSelectVarCO::AddPages() {
  if (!Asks(kValueKinds)) return;
  AddGeneralPage();
  if (Asks(kLiveKinds)) AddStatusPage();
  for (const co::SensorKind& kind : co::kSensorKinds) AddSensorsPage(kind);
}

void CDlgSelectVarCO::AddGeneralPage() {
  Grid grid{{{34622_text, {}}, {184_text, {}}, {185_text, {}}}, {}};
  for (const GeneralRow& row : kGeneralRows) {
    const bool counter = row.kind == GeneralRow::kCounter;
    if (row.kind != GeneralRow::kAlways && !counter && !Asks(kLiveKinds)) continue;
    GridLine& line = grid.lines.emplace_back(GridLine{row.label, {}, counter});
    for (const wchar_t* code : row.codes) line.codes.push_back(code ? code : L"");
  }
  AddGrids({10056_text}, {grid});
}

void CDlgSelectVarCO::AddStatusPage() {
  Grid grid{{GridBlock{}}, {}};
  for (const Named& state : kStates) grid.lines.push_back({state.text, {state.code}});
  AddGrids({32238_text}, {grid});
}

// The counters stand below their partial ones, but come before them.
std::vector<QDWString> CDlgSelectVarCO::SelectVariables() const {
  std::vector<QDWString> codes = SelectionDialog::SelectVariables();
  std::ranges::stable_sort(codes, {}, GeneralKindOf);
  return codes;
}

// --- Sensors

void CDlgSelectVarCO::AddSensorsPage(const co::SensorKind& kind) {
  const auto& controller = static_cast<QDDriverDeviceCO&>(call_.driver);
  const bool has =
      kind.conventional ? controller.HasConventionalSensors() : controller.HasAnalogicSensors();
  const std::vector<int> sensors = controller.SensorsOfKind(kind.conventional);
  if (!has || sensors.empty()) return;
  BeginPage({kind.title});
  List& list = lists_.emplace_back(List{Add(ui::kTabs), RowsPerTab(sensors.size())});
  auto& tabs = static_cast<CTabCtrl&>(Added(list.tabs));
  for (std::span<const int> rest = sensors; !rest.empty();) {
    const size_t count = std::min(list.rows_per_tab, rest.size());
    tabs.InsertItem(tabs.GetItemCount(), TabCaption(rest.first(count)));
    rest = rest.subspan(count);
  }
  const size_t columns = Asks(kLiveKinds) ? std::size(kSensorColumns) : kMeasuredColumns;
  for (const Named& column : std::span(kSensorColumns).first(columns)) {
    list.headings.push_back(Add(kLabel, column.text, {.centred = true}));
  }
  for (const int sensor : sensors) list.rows.push_back(AddSensorRow(sensor, columns));
  EndSensorsPage(list);
}

// Hidden: it is ShowTabRows that shows a row, not its page.
std::vector<int> CDlgSelectVarCO::AddSensorRow(int sensor, size_t columns) {
  std::vector<int> ids;
  for (const Named& column : std::span(kSensorColumns).first(columns)) {
    ids.push_back(AddBox(QDFormat(L"%s%d", column.code, sensor)));
  }
  const int button = AddButton(SensorName(sensor), ids);
  ids.insert(ids.begin(), button);
  for (const int id : ids) Added(id).ShowWindow(false);
  return ids;
}

// The rows of all its tabs lie in the same places.
void CDlgSelectVarCO::EndSensorsPage(const List& list) {
  const SIZE gap = QDLayout::smallGap;
  const int button = Words(SensorName(co::kSensors)).Width() + kButtonMargins;
  int width = button + 2 * gap.cx;
  std::vector<int> columns;
  for (size_t i = 0; i < list.headings.size(); ++i) {
    width += columns.emplace_back(Words(kSensorColumns[i].text).Width() + gap.cx);
  }
  auto& tabs = static_cast<CTabCtrl&>(Added(list.tabs));
  const int rows_height = (static_cast<int>(list.rows_per_tab) + 1) * kRow;
  tabs.MoveWindow({0, 0, width, rows_height});
  const int top = tabs.PageRect().top + gap.cy;

  const auto place = [=, this, &tabs](const RECT& room) {
    const auto put = [&](int id, int left, size_t line, int its_width) {
      const int y = room.top + top + static_cast<int>(line) * kRow;
      Added(id).MoveWindow({left, y, left + its_width, y + kRowHeight});
    };
    const auto put_rows = [&](size_t column, int left, int its_width) {
      for (size_t row = 0; row < list.rows.size(); ++row) {
        put(list.rows[row][column], left, 1 + row % list.rows_per_tab, its_width);
      }
    };
    tabs.MoveWindow(room);
    put_rows(0, room.left + gap.cx, button);
    const int spare = (room.Width() - width) / std::ssize(columns);
    int left = room.left + gap.cx + button;
    for (size_t i = 0; i < columns.size(); ++i) {
      const int column = columns[i] + spare;
      put(list.headings[i], left, 0, column);
      put_rows(i + 1, left + (column - kMarkWidth) / 2, kMarkWidth);
      left += column;
    }
  };
  EndPage({top + rows_height + gap.cy, place}, width);
}

LRESULT CDlgSelectVarCO::OnNotify(const Notice& notice) {
  const LRESULT answer = SelectionDialog::OnNotify(notice);
  if (notice.event == Event::kSelect) {
    for (const List& list : lists_) ShowTabRows(list);
  }
  return answer;
}

void CDlgSelectVarCO::ShowTabRows(const List& list) {
  const auto& tabs = static_cast<CTabCtrl&>(Added(list.tabs));
  const int shown = tabs.IsWindowVisible() ? tabs.GetCurSel() : -1;
  for (size_t row = 0; row < list.rows.size(); ++row) {
    const bool show = static_cast<int>(row / list.rows_per_tab) == shown;
    for (const int id : list.rows[row]) Added(id).ShowWindow(show);
  }
}
