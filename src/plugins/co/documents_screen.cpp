#include "driversupport/devices/protection/co_tables.h"
#include "plugins/co/documents.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "usrsupport/documents/device_screen.h"
#include "xmlsupport/button_controls.h"

using namespace screen;

namespace co {
namespace {

constexpr int kLamps[] = {2235, 2236, 2237};
constexpr Colour kGrey = 0x999999;
constexpr STagFont kCellFont = SansSerif(kBold, kCenter);

struct ValueRow {
  int label;
  std::array<const wchar_t*, 3> codes;
  QDXmlCreatorView::SVariableLimitData limits = {};
};
constexpr ValueRow kMeasures[] = {
    {32750_text, {L"TI", L"TMX", L"TMN"}, {L"TEMPERATURE", kBothLimits}},
    {34568_text, {L"COI", L"COMX", L"COMN"}, {L"MONOXID", kBothLimits}},
    {34575_text, {L"PWMCO"}, {L"MONOXID", kBothLimits}},
    {34577_text, {L"LEVELALARMCO"}, {L"MONOXID", kBothLimits}},
    {34631_text, {L"LEVELEXT2CO"}, {L"MONOXID", kBothLimits}},
    {34630_text, {L"LEVELEXT1CO"}, {L"MONOXID", kBothLimits}},
};
constexpr ValueRow kCounters[] = {
    {303_text, {L"CALARM", L"CPALARM"}, {L"CALARM", kUpperLimits}},
    {34611_text, {L"CFAIL", L"CPFAIL"}, {L"CFAIL", kUpperLimits}},
    {34612_text, {L"CEXT1", L"CPEXT1"}, {L"CEXT1", kUpperLimits}},
    {34613_text, {L"CEXT2", L"CPEXT2"}, {L"CEXT2", kUpperLimits}},
};

struct StateRow {
  const wchar_t* code;
  int off, on;
  bool blank_at_2 = false;  // the sounder, while the controller has nothing to tell
};
constexpr StateRow kSupplies[] = {
    {L"RED_FLT", 34782_text, 34783_text},
    {L"AUX_FLT", 34784_text, 34785_text},
    {L"BAT_FLT", 34788_text, 34789_text},
};
constexpr StateRow kStates[] = {
    {L"NO_SENSOR_CO", 34652_text, 34635_text},  {L"ERR_COMM_SENSOR_CO", 34651_text, 34636_text},
    {L"ERR_SENSOR_CO", 34650_text, 34637_text}, {L"RELAY_ALARM_CO", 34649_text, 34638_text},
    {L"RELAY_EXT2_CO", 34648_text, 34639_text}, {L"RELAY_EXT1_CO", 34647_text, 34640_text},
    {L"MUTE_CO", 34646_text, 34641_text, true},
};

constexpr std::pair<SensorStatus, int> kSensorStates[] = {
    {kAtRest, 34653_text}, {kSilent, 34655_text}, {kFault, 34654_text},
    {kExt1, 34612_text},   {kExt2, 34613_text},   {kAlarm, 303_text}};

// A text for each value of a variable. While the controller is silent there is none: its last
// values stay.
class StateTexts {
 public:
  StateTexts(const QDWString& status, QDWString variable, QDText otherwise)
      : variable_(std::move(variable)), otherwise_(std::move(otherwise)) {
    control_.default_objects = {{L"-", kCellFont}};
    for (const int silent : {kStatusNotOpen, kStatusNoCommunication}) {
      control_.NewCondition(status, silent, silent, control_.default_objects);
    }
  }
  void Add(int value, QDText text, Colour colour = kBlack) {
    STagFont font = kCellFont;
    font.colour = colour;
    control_.NewCondition(variable_, value, value, {{std::move(text), font}});
  }
  Piece Control() {
    control_.NewCondition(variable_, INT_MIN, INT_MAX, {{otherwise_, kCellFont}});
    return control_;
  }

 private:
  const QDWString variable_;
  const QDText otherwise_;
  QDDriverControlCondition control_;
};

Label Heading(int text) { return Label(QDLoadString(text), kHeadingFont); }

class QDViewXmlCreatorCO : public QDDeviceScreen {
 public:
  QDViewXmlCreatorCO(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : QDDeviceScreen(driver, metrics, kAlwaysText) {}

 private:
  Piece CreateTextView() override {
    for (const int lamp : kLamps) EmbedPicture(lamp);
    QDDriverControlTab tabs;
    tabs.AddTab(CreateGeneralPage(), -1, TextId(34614_text));
    for (const SensorKind& kind : kSensorKinds) {
      tabs.AddTab(CreateSensorsTab(kind), -1, TextId(kind.title));
    }
    Vertical view{kGap, {kLabelLine, StatusRow()}, kGap, {100, std::move(tabs)}};
    return PaddedAcross(view.Add({kGap, {kEditLine, CreateButtons()}, kGap}));
  }

  Piece CreateCommand(const wchar_t* code, int text, int tooltip, int question) const {
    QDDriverControlForceValues button;
    button.text = TextId(text);
    button.font = kLabelFont;
    button.variables = {{FullName(code), 1}};
    button.tooltip = TextId(tooltip);
    button.request_message = TextId(question);
    return button;
  }

  Piece CreateButtons() const {
    QDDriverControlResetMaxMin reset;
    reset.device = driver_.Name();
    reset.text = TextId(182_text);
    QDDriverControlSetupDialog setup;
    setup.id = driver_.Name();
    setup.text = TextId(34781_text);
    setup.font = kCentredFont;
    setup.parameters = {{L"setup", L"1"}};
    setup.tooltip = TextId(34626_text);
    const Pieces buttons{reset, CreateCommand(L"RESETCNT", 34608_text, 34609_text, 34610_text),
                         setup, CreateCommand(L"SILENCECO", 34632_text, 34633_text, 34634_text)};
    Horizontal row{kGap};
    for (const Piece& button : buttons) row.Add({{25, button}, kGap});
    return row;
  }

  Piece CreateGeneralPage() {
    Horizontal kinds{kGap, 37};
    for (const int text : {34622_text, 136_text, 137_text}) {
      kinds.Add({{21, Heading(text)}, kHalfGap});
    }
    Horizontal counts{kGap, 38};
    for (const int text : {32943_text, 32944_text}) counts.Add({{31, Heading(text)}, kHalfGap});

    const Piece left = AdjustBoxsLayout(
        {CreateValueBox(34614_text, kMeasures, 3), CreateStateBox(34780_text, kSupplies)}, {2, 1});
    const Piece right = AdjustBoxsLayout({CreateValueBox(487_text, kCounters, 2),
                                          CreateStateBox(32238_text, kStates), CreateModeBox()},
                                         {2, 2, 1});
    const auto column = [](Horizontal& headings, const Piece& boxes) {
      return Vertical{kGap, {kLabelLine, HiddenBox(headings.Add({kGap}))}, {100, boxes}, kGap};
    };
    return Horizontal{kGap, {50, column(kinds, left)}, kGap, {50, column(counts, right)}, kGap};
  }

  Piece CreateValueRow(const ValueRow& row, int columns) const {
    constexpr int kLabelColumns = 2;
    Pieces cells(columns);
    QDText label;
    for (int i = 0; i < columns && row.codes[i]; ++i) {
      const auto variable = Find(row.codes[i]);
      if (!variable) continue;
      if (label.IsEmpty()) label = WithUnit(TextId(row.label), *variable);
      cells[i] = Value(*variable, LimitsOf(row.limits));
    }
    if (label.IsEmpty()) return {};
    const int share = 100 / (kLabelColumns + columns);
    Horizontal line{kGap, {100 - share * columns, Label(std::move(label), kLabelFont)}};
    for (const Piece& cell : cells) line.Add({kHalfGap, {share, cell}});
    return line.Add({kGap});
  }

  Piece CreateValueBox(int title, std::span<const ValueRow> rows, int columns) {
    Pieces lines;
    for (const ValueRow& row : rows) lines.push_back(CreateValueRow(row, columns));
    return CreateBoxLayout(TextId(title), lines);
  }

  Piece CreateStateBox(int title, std::span<const StateRow> rows) {
    Pieces lines;
    for (const StateRow& row : rows) {
      StateTexts texts(FullName(L"STATUS"), FullName(row.code), TextId(row.on));
      texts.Add(0, TextId(row.off), kGrey);
      texts.Add(1, TextId(row.on));
      if (row.blank_at_2) texts.Add(2, L"");
      lines.push_back(PaddedAcross(texts.Control()));
    }
    return CreateBoxLayout(TextId(title), lines);
  }

  Piece CreateModeBox() {
    StateTexts texts(FullName(L"STATUS"), FullName(L"MODECO"), L"-");
    for (int mode = 0; mode < kModes; ++mode) texts.Add(mode, TextId(kModeTexts[mode]));
    return CreateBoxLayout(TextId(34578_text), {PaddedAcross(texts.Control())});
  }

  Piece CreateSensorsTab(const SensorKind& kind) const {
    const std::vector<int> sensors =
        static_cast<QDDriverDeviceCO&>(driver_).SensorsOfKind(kind.conventional);
    if (sensors.empty()) return {};
    QDDriverControlTab tabs;
    for (const SensorPage page : Pages(sensors)) {
      Vertical column{50, kGap, {kLabelLine, CreateSensorHeadings()}};
      for (const int sensor : page) column.Add({kGap, {kLabelLine, CreateSensorRow(sensor)}});
      tabs.AddTab(column.Add({50}), -1, PageCaption(page));
    }
    return PaddedAcross(std::move(tabs));
  }

  // The sensors have the units of the controller's own values.
  Piece CreateSensorHeadings() const {
    Horizontal row{kGap, 25};
    for (const auto& [text, code] : {std::pair(32750_text, L"TI"), {34568_text, L"COI"}}) {
      const auto variable = Find(code);
      const QDText heading = variable ? WithUnit(TextId(text), *variable) : TextId(text);
      row.Add({kHalfGap, {25, Label(heading, kCentredFont)}});
    }
    return row.Add({kHalfGap, {25, Label(TextId(32238_text), kCentredFont)}, kGap});
  }

  Piece CreateSensorRow(int sensor) const {
    Horizontal row{kGap, {25, Label(SensorName(sensor), kLabelFont)}};
    for (const wchar_t* family : {L"TI", L"COI"}) {
      const auto variable = Find(QDFormat(L"%s%d", family, sensor));
      row.Add({kHalfGap, {25, variable ? Value(*variable, {}, kCellFont) : Piece()}});
    }
    if (const auto status = Find(QDFormat(L"STATUS%d", sensor))) {
      StateTexts texts(FullName(L"STATUS"), status->shown.name, TextId(34653_text));
      for (const auto& [value, text] : kSensorStates) texts.Add(value, TextId(text));
      row.Add({{25, texts.Control()}});
    }
    return row.Add({kGap});
  }
};

}  // namespace

bool WriteScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics, QDString& xml,
                 const QDWString& type) {
  return Screen<QDViewXmlCreatorCO>(driver, metrics, xml, type);
}

}  // namespace co
