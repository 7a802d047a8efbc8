#include "driversupport/variable_names.h"
#include "plugins/lomant/documents.h"
#include "plugins/lomant/quantities.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_elements.h"
#include "xmlsupport/drawn_controls.h"

using namespace screen;
using lomant::AlarmCode, lomant::kAlarms;

namespace {

constexpr STagFont kStateFont = SansSerif(kBold, kCenter);
constexpr int kNormallyClosed = 2;  // an alarm's output
constexpr wchar_t kLastReading[] = L"_LAST";

Box Titled(int title, Piece content) { return Box(QDLoadString(title), std::move(content)); }

// A text for each of some values of a variable, and perhaps one for all others.
struct State {
  double value;
  QDText text;
};
QDDriverControlCondition StateText(const QDWString& variable, std::initializer_list<State> states,
                                   const std::optional<QDText>& otherwise = {},
                                   const STagFont& font = kStateFont) {
  QDDriverControlCondition control;
  for (const State& state : states)
    control.NewCondition(variable, state.value, state.value, {{state.text, font}});
  if (otherwise) control.NewCondition(variable, INT_MIN, INT_MAX, {{*otherwise, font}});
  return control;
}

// The value stays hidden until the alarm has had one.
Piece OnceRead(QDDriverControlValue value, const QDWString& reading) {
  value.AddCondition(reading, INT_MIN, INT_MAX);
  return value;
}

Piece CreateAlarmOffBox(int alarm) {
  constexpr STagFont kFont{.style = kBold, .colour = 0x0000C8};
  const QDText notice = QDText(L"<HTML><DIV ALIGN=\"CENTER\">") + TextId(32053_text) + L"<BR>" +
                        TextId(32034_text) + L"</DIV></HTML>";
  QDDriverControlCondition control;
  control.default_objects = {{notice, kFont}, {notice, kFont}, {notice, kFont}, {L" ", kFont}};
  return Titled(kAlarms[alarm].name, Vertical{{100, control}});
}

}  // namespace

bool LomantSupportValues(QDDriver* driver, QDString& xml) {
  const auto& regulator = static_cast<QDDriverDeviceLomant&>(*driver);
  std::string values;
  for (int alarm = 0; alarm < kLomantMeasuredAlarms; ++alarm) {
    const double reading = regulator.LastAlarmReading(alarm);
    values += "<variable>";
    AppendElement(values, "id", JoinDriverVariable(driver->Name(), AlarmCode(alarm, kLastReading)));
    values += std::isnan(reading)
                  ? "<text><textStr>-</textStr></text>"
                  : Format("<text><textValue><value>%f</value></textValue></text>", reading);
    values += "</variable>";
  }
  xml.Assign(values);
  return true;
}

Piece QDViewXmlCreatorLomant::CreateAlarmsPage() const {
  Pieces boxes;
  for (int alarm = 0; alarm < kLomantAlarms; ++alarm) {
    boxes.push_back(regulator_.AlarmOutput(alarm) == 0 ? CreateAlarmOffBox(alarm)
                    : alarm < kLomantMeasuredAlarms    ? CreateAlarmBox(alarm)
                                                       : CreateStepAlarmBox(alarm));
  }
  const auto line = [&](int first) {
    return PaddedThirds({boxes[first], boxes[first + 1], boxes[first + 2]});
  };
  QDDriverControlTab tabs;
  tabs.AddTab(PaddedThirds<Vertical>({line(0), line(3), line(6)}), -1, QDLoadString(34765));
  tabs.AddTab(PaddedThirds<Vertical>({PaddedAcross(boxes[kLomantMeasuredAlarms]),
                                      PaddedAcross(boxes.back()),
                                      Horizontal{33, {34, CreateRelayBox()}, 33}}),
              -1, QDLoadString(34766));
  return PaddedAcross(tabs);
}

Piece QDViewXmlCreatorLomant::CreateRelayBox() const {
  constexpr const wchar_t* kCode = L"ALARM_RELAY";
  const Piece lamp =
      Lamp(kCode, {{1, 1, pictures_.red, 32264_text}, {0, 0, pictures_.green, 32262_text}}, kRight);
  const Piece state = StateText(FullName(kCode), {{1, TextId(32179_text)}, {0, TextId(32180_text)}},
                                TextId(32149_text), SansSerif(kBold, kLeft));
  return Titled(34767_text, Horizontal{kGap, {50, lamp}, kGap, {50, state}, kGap});
}

Piece QDViewXmlCreatorLomant::AlarmLamp(const wchar_t* code) const {
  return Lamp(code, {{1, 1, pictures_.green, 32262_text}, {2, 2, pictures_.red, 32264_text}});
}

Piece QDViewXmlCreatorLomant::SwitchPicture(int alarm) const {
  if (regulator_.AlarmRelay(alarm) != 1) return QDDriverControlImage(pictures_.blank);
  QDDriverControlImage picture(pictures_.open_switch);
  picture.tooltip = TextId(34768_text);
  return picture;
}

Piece QDViewXmlCreatorLomant::CreateLimitsColumn(int alarm, const QDWString& unit) const {
  constexpr int kUpToThreeDecimals = -3;
  const double high = lomant::Unscaled(regulator_.AlarmHigh(alarm), kAlarms[alarm].decimals);
  const double low =
      std::min(high, lomant::Unscaled(regulator_.AlarmLow(alarm), kAlarms[alarm].decimals));
  const auto limit = [&](int name, double value) {
    const QDText text = TextId(name) + L" = " + QDText(value, kUpToThreeDecimals);
    return unit.IsEmpty() ? text : text + L" " + unit;
  };
  QDDriverControlBar bar;
  bar.horizontal = false;
  bar.font = kValueFont;
  bar.text = unit;
  bar.zones = {{low - (high - low), low, kRed, kBlack, kWhite},
               {low, high, kGreen, kBlack, kWhite},
               {high, high + (high - low), kRed, kBlack, kWhite}};
  for (const double value : {low, high}) {
    bar.annotations.push_back({value, QDText(value, kUpToThreeDecimals), kLeft, kCenter});
  }
  bar.tooltip =
      QDText(L"<HTML>") + limit(627_text, high) + L"<BR>" + limit(626_text, low) + L"</HTML>";
  const Label contact(regulator_.AlarmOutput(alarm) == kNormallyClosed ? L"NC" : L"NO", kStateFont);
  return Vertical{{100, bar}, {kLabelLine, contact}};
}

Piece QDViewXmlCreatorLomant::CreateAlarmBox(int alarm) const {
  std::optional<FoundVariable> reading = Find(AlarmCode(alarm, L"_VALUE"));
  if (!reading) return {};
  reading->shown.name = FullName(AlarmCode(alarm, kLastReading));
  const QDWString output = AlarmCode(alarm, L"_OUT");
  const Piece state =
      StateText(FullName(output),
                {{2, TextId(32179_text)}, {1, TextId(32180_text)}, {0, TextId(32149_text)}});
  const Horizontal state_row{{pictures_.lamp_cell.cx, AlarmLamp(output)},
                             kGap,
                             {100, state},
                             kGap,
                             {pictures_.switch_width, SwitchPicture(alarm)}};

  const QDWString& name = reading->shown.name;
  const auto caption = [&](int text) {
    QDDriverControlCondition control;
    control.NewCondition(name, INT_MIN, INT_MAX, {{TextId(text), kStateFont}});
    control.default_objects = {{L"", kStateFont}};
    return control;
  };
  QDDriverControlValue date;
  date.mode = kTextMode;
  date.font = kStateFont;
  date.AddVariable({FullName(AlarmCode(alarm, L"_DT"))});
  const Vertical right{20,
                       {pictures_.lamp_cell.cy, state_row},
                       50,
                       {kLabelLine, caption(34759_text)},
                       {kLabelLine, OnceRead(Value(*reading, {}, kStateFont), name)},
                       10,
                       {kLabelLine, caption(34760_text)},
                       {kLabelLine, OnceRead(date, name)},
                       20};
  return Titled(
      kAlarms[alarm].title,
      Horizontal{kGap, {50, CreateLimitsColumn(alarm, reading->Unit())}, kGap, {50, right}, kGap});
}

Piece QDViewXmlCreatorLomant::CreateStepAlarmBox(int alarm) const {
  const bool in_percent = alarm == kLomantAlarms - 1;  // of the current that was lost
  const Horizontal picture{{pictures_.switch_width, SwitchPicture(alarm)}};
  Horizontal content{kGap,
                     {10, CreateLimitsColumn(alarm, in_percent ? L"%" : L"")},
                     kGap,
                     {10, Vertical{50, {pictures_.lamp_cell.cy, picture}, 50}},
                     kGap};
  for (int step = 1; step <= kLomantSteps; ++step) {
    const Piece shut = StateText(FullName(AlarmCode(alarm, QDFormat(L"_C%d_SHUT", step))),
                                 {{1, TextId(32221_text)}, {2, TextId(32222_text)}}, L"");
    const Vertical column{
        50,   {kLabelLine, Label(QDFormat(L"C%d", step), kStateFont)},
        kGap, {pictures_.lamp_cell.cy, AlarmLamp(AlarmCode(alarm, QDFormat(L"_C%d_OUT", step)))},
        kGap, {kLabelLine, shut},
        50};
    content.Add({{5, column}});
  }
  return Titled(kAlarms[alarm].title, content.Add({kGap}));
}
