#include "plugins/co/selection.h"

#include "driversupport/devices/protection/co.h"
#include "tools/format.h"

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

void CDlgSelectVarCO::AddSensorsPage(const co::SensorKind& kind) {
  const auto& controller = static_cast<QDDriverDeviceCO&>(call_.driver);
  const bool has =
      kind.conventional ? controller.HasConventionalSensors() : controller.HasAnalogicSensors();
  const std::vector<int> sensors = controller.SensorsOfKind(kind.conventional);
  if (!has || sensors.empty()) return;
  BeginSubPages({kind.title});
  for (std::span<const int> rest = sensors; !rest.empty();) {
    const size_t count = std::min(RowsPerTab(sensors.size()), rest.size());
    AddSensorsTab(rest.first(count));
    rest = rest.subspan(count);
  }
  EndSubPages();
}

void CDlgSelectVarCO::AddSensorsTab(std::span<const int> sensors) {
  const std::span<const Named> all = kSensorColumns;
  const std::span<const Named> columns = Asks(kLiveKinds) ? all : all.first(kMeasuredColumns);
  Grid grid;
  for (const Named& column : columns) {
    grid.blocks.push_back({.title = {}, .heads = {column.text}, .all_button = false});
  }
  for (const int sensor : sensors) {
    GridLine& line = grid.lines.emplace_back(GridLine{SensorName(sensor), {}});
    for (const Named& column : columns)
      line.codes.push_back(QDFormat(L"%s%d", column.code, sensor));
  }
  AddGrids({TabCaption(sensors)}, {grid});
}
