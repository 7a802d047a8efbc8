#include "plugins/parking/documents.h"

#include "driversupport/parking/cadwel.h"
#include "driversupport/parking/harrow.h"
#include "driversupport/parking/ilvane.h"
#include "driversupport/parking/parking_counter.h"
#include "tools/format.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"
#include "xmlsupport/button_controls.h"
#include "xmlsupport/drawn_controls.h"

using namespace screen;

namespace {

// The status above what the model shows.
class ParkingScreen : public QDDeviceScreen {
 public:
  ParkingScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
      : QDDeviceScreen(driver, metrics, kNoType) {}

 protected:
  virtual Piece CreateBody() = 0;

 private:
  Piece CreateTextView() override {
    return PaddedAcross(Vertical{kGap, {kLabelLine, StatusRow()}, kGap, {100, CreateBody()}, kGap});
  }
};

class QDViewXmlCreatorCadwel : public ParkingScreen {
 public:
  using ParkingScreen::ParkingScreen;

 private:
  static constexpr STagFont kBoldFont = SansSerif(kBold, kCenter);
  static constexpr int kOccupied = QDDriverDeviceCadwel::kOccupied;

  Piece CreateBody() override {
    constexpr int kSensorSide = -50;
    QDDriverControlParkingSensor sensor;
    sensor.device = driver_.Name();
    const Horizontal picture{50, {kSensorSide, Vertical{100, {kSensorSide, sensor}}}, 50};
    return Horizontal{25, {50, Vertical{{50, picture}, kGap, {50, Information()}}}, 25};
  }

  Piece Information() const {
    const std::pair<int, Piece> rows[] = {
        {33980_text, InWords(L"STATE", {33848_text, 33987_text, 33988_text})},
        {33986_text, WhileOccupied(L"BUSYDATE", kTextMode, L"")},
        {33985_text, WhileOccupied(L"BUSYTIME", 0, L"HH:MM:SS")},
        {33979_text, InWords(L"MODE", {714_text, 33973_text, 33974_text})},
    };
    Vertical column;
    for (const auto& [label, control] : rows) {
      if (!control) continue;
      const Horizontal row{{40, Label(TextId(label), kLabelFont)}, kGap, {60, control}};
      column.Add({{kLabelLine, row}, kGap});
    }
    column.Add({{kEditLine, EventsButton(L"TEVE", 32680_text)},
                kGap,
                {kEditLine, EventsButton(L"TMOV", 33982_text)},
                100});
    return column;
  }

  // The texts are those of the values from 0 on.
  Piece InWords(const wchar_t* code, std::initializer_list<int> texts) const {
    if (!Find(code)) return {};
    STagFont font = kBoldFont;
    font.name = "MS sans serif";
    QDDriverControlCondition words;
    for (int value = 0; const int text : texts) {
      words.NewCondition(FullName(code), value, value, {{TextId(text), font}});
      ++value;
    }
    words.default_objects = {{TextId(33989_text), font}};
    return words;
  }

  Piece WhileOccupied(const wchar_t* code, int mode, const wchar_t* pattern) const {
    const std::optional<FoundVariable> variable = Find(code);
    if (!variable) return {};
    QDDriverControlValue value;
    value.AddVariable({FullName(code), variable->info.flags, 0, 0});
    value.AddCondition(FullName(L"STATE"), kOccupied, kOccupied);
    value.mode = mode;
    value.pattern = pattern;
    value.font = kBoldFont;
    return value;
  }

  Piece EventsButton(const wchar_t* code, int text) const {
    QDDriverControlShowDeviceEvents button;
    button.devices = {FullName(code)};
    button.text = TextId(text);
    button.font = kLabelFont;
    return button;
  }
};

class QDViewXmlCreatorIlvane : public ParkingScreen {
 public:
  using ParkingScreen::ParkingScreen;

 private:
  static constexpr int kInABox = QDDriverDeviceIlvane::kSlots / 2;

  Piece CreateBody() override {
    return Horizontal{{50, Counters(34558_text, 1)}, kGap, {50, Counters(34559_text, 1 + kInABox)}};
  }

  Piece Counters(int title, int first) const {
    Vertical column{kGap};
    for (int counter = first; counter < first + kInABox; ++counter) {
      QDDriverControlParkingIlvane display;
      display.device = driver_.Name();
      display.digits = 4;
      display.counter = counter;
      const Label number(QDFormat(L"%d", counter), kHeadingFont);
      column.Add({{25, Horizontal{kGap, {5, number}, kGap, {95, display}, kGap}}, kGap});
    }
    return Box(TextId(title), column, kLabelFont);
  }
};

class QDViewXmlCreatorHarrow : public ParkingScreen {
 public:
  using ParkingScreen::ParkingScreen;

 private:
  Piece CreateBody() override {
    using Display = QDDriverControlParkingDisplay;
    using Harrow = QDDriverDeviceHarrow;
    static constexpr struct {
      int model, arrow, digits;
    } kModels[] = {{Harrow::kHarrock, Display::kNoArrow, 3},
                   {Harrow::kHarrowin, Display::kArrowLeft, 3},
                   {Harrow::kHarrowel, Display::kArrowLeft, 2},
                   {Harrow::kHarrune, Display::kNoArrow, 4}};
    Display display;
    display.device = driver_.Name();
    display.animation = true;
    display.arrow_type = Display::kArrowLeft;
    display.digits = 4;
    const int model = static_cast<Harrow&>(driver_).Model();
    for (const auto& row : kModels) {
      if (row.model != model) continue;
      display.arrow_type = row.arrow;
      display.digits = row.digits;
    }
    return Horizontal{kGap, 25, {50, display}, 25, kGap};
  }
};

constexpr ParkingVariable kCounterVariables[] = {
    {L"EMPTY", 34340_text},
    {L"FULL", 34341_text},
    {L"EMPTYPERCENT", 34340_text, true},
    {L"FULLPERCENT", 34341_text, true},
    {L"EMPTYTOTAL", 34348_text},
    {L"FULLTOTAL", 34349_text},
    {L"EMPTYTOTALPERCENT", 34348_text, true},
    {L"FULLTOTALPERCENT", 34349_text, true},
    {L"TOTAL", 34352_text},
    {L"MOVEMENTS", 33982_text},
    {L"OCCUPANCY", 33981_text},
};

// A label and a box for each variable of the table that is offered.
template <const auto& kVariables>
class ParkingSelection : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateSelection() override {
    Pieces labels, checks;
    Names names;
    for (const ParkingVariable& variable : kVariables) {
      const std::optional<Offered> offered = Offer(variable.code);
      if (!offered) continue;
      QDText title = TextId(variable.title);
      if (variable.percentage) title = title + L" - " + TextId(34304_text);
      labels.push_back(MultiCheck(offered->HasVariants() ? title + L"*" : title, {offered->name}));
      checks.push_back(Horizontal{50, {row_height_, offered->check}, 50});
      names.push_back(offered->name);
    }
    if (names.empty()) return WithTariffNote({});
    const Piece left = Unframed(Spread({}, labels));
    const Piece right = Unframed(PaddedAcross(Spread(AllCheck(names), checks)));
    return WithTariffNote(Horizontal{kGap, 17, {33, left}, kGap, {33, right}, 17, kGap});
  }

  Piece Spread(const Piece& head, const Pieces& lines) const {
    const int count = static_cast<int>(lines.size());
    const int between = 100 / (count + 2);
    Vertical column{between, {row_height_, head}, 100 - between * (count + 1)};
    for (const Piece& line : lines) column.Add({{row_height_, line}, between});
    return column;
  }
};
using QDSelectionXmlCreatorCadwel = ParkingSelection<kSensorVariables>;
using QDSelectionXmlCreatorParkingCounter = ParkingSelection<kCounterVariables>;

const PluginDocuments kSensor(QDDriverDeviceCadwel::GetThisClass(),
                              {.screen = Screen<QDViewXmlCreatorCadwel>,
                               .selection = Selection<QDSelectionXmlCreatorCadwel>});
const PluginDocuments kMultiDisplay(QDDriverDeviceIlvane::GetThisClass(),
                                    {.screen = Screen<QDViewXmlCreatorIlvane>});
const PluginDocuments kDisplay(QDDriverDeviceHarrow::GetThisClass(),
                               {.screen = Screen<QDViewXmlCreatorHarrow>});
const PluginDocuments kCounter(QDDriverVirtualParkingCounter::GetThisClass(),
                               {.selection = Selection<QDSelectionXmlCreatorParkingCounter>});

}  // namespace
