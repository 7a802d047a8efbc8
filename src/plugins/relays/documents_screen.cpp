#include "plugins/relays/documents_screen.h"

#include <cmath>

#include "tools/format.h"
#include "tools/pictures.h"
#include "tools/texts/text_id.h"

using namespace screen;

namespace relay {
namespace {

constexpr int kUpToThreeDecimals = -3;

QDText Tooltip(int text) { return text ? TextId(text) : QDText(); }

}  // namespace

RelayScreen::RelayScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics,
                         const LampPictures& lamps)
    : QDDeviceScreen(driver, metrics, kAlwaysText),
      line_(HeightOfSize(metrics, kLabelLine)),
      led_(RoomOf(PictureHeight(lamps[kGreyLamp]))),
      lamps_(lamps) {}

void RelayScreen::EmbedLamps() {
  for (int i = 0; i < kLamps; ++i) lamp_ids_[i] = EmbedPicture(lamps_[i]);
}

QDDriverLayoutMetrics::Lengths RelayScreen::RoomOf(int pixels) const {
  constexpr int kMargins = 2;
  const QDDriverLayoutMetrics::Lengths room = metrics_.Pixels2Size(pixels + kMargins);
  return {std::min(room.cx, line_), std::min(room.cy, line_)};  // both are below 0
}

RelayScreen::Object RelayScreen::Lit(Lamp lamp, int tooltip) const {
  return {.tooltip = Tooltip(tooltip), .picture = lamp_ids_[lamp]};
}

RelayScreen::Object RelayScreen::Said(QDText text, int tooltip, int align) {
  return {std::move(text), {"MS sans serif", 80, kBold, align}, Tooltip(tooltip)};
}

Label RelayScreen::Note(QDText text, int tooltip, int align) {
  Label label(std::move(text), SansSerif(kNormal, align));
  label.tooltip = Tooltip(tooltip);
  return label;
}

Piece RelayScreen::Following(const wchar_t* code, const std::vector<Case>& cases,
                             Objects otherwise) const {
  QDDriverControlCondition control;
  const QDWString name = FullName(code);
  for (const auto& [value, objects] : cases) control.NewCondition(name, value, value, objects);
  control.default_objects = std::move(otherwise);
  return control;
}

Piece RelayScreen::Centred(int height, Piece piece) {
  return Vertical{50, {height, std::move(piece)}, 50};
}

double RelayScreen::Leakage::Scaled(double amperes) const {
  return amperes * std::pow(10.0, shown.factor);
}

QDText RelayScreen::Leakage::Text(std::optional<double> amperes) const {
  return amperes ? QDText(Scaled(*amperes), kUpToThreeDecimals) + L" " + unit : QDText(L"?");
}

RelayScreen::Leakage RelayScreen::LeakageOf(const wchar_t* code, std::optional<double> threshold,
                                            double pre_alarm_per_cent) const {
  const std::optional<FoundVariable> current = Find(code);
  Leakage leakage{current ? current->shown : Shown{FullName(code), 0, 0, 0},
                  current ? current->Unit() : QDWString(), threshold, threshold};
  if (threshold) leakage.pre_alarm = std::min(*threshold * pre_alarm_per_cent / 100, *threshold);
  return leakage;
}

Piece RelayScreen::LeakageBar(const Leakage& leakage, int threshold_name, const QDText& pre_alarm) {
  QDDriverControlBar bar;
  bar.font = kValueFont;
  bar.horizontal = false;
  bar.text = leakage.unit;
  bar.AddVariable(leakage.shown, kRight, kCenter);
  if (leakage.threshold) {
    const double threshold = *leakage.threshold, pre_alarm_level = *leakage.pre_alarm;
    const double nominal = std::min(threshold / 4, pre_alarm_level);
    bar.SetLimits({kUpperLimits, nominal, pre_alarm_level, threshold, -1, -1});
    for (const double level : {pre_alarm_level, threshold}) {
      const double number = leakage.Scaled(level);
      bar.annotations.push_back({number, QDText(number, kUpToThreeDecimals), kLeft, kCenter});
    }
  }
  bar.tooltip = L"<HTML>" + TextId(threshold_name) + L" = " + leakage.Text(leakage.threshold);
  if (!pre_alarm.IsEmpty()) bar.tooltip += L"<BR>" + TextId(335_text) + L" = " + pre_alarm;
  bar.tooltip += L"</HTML>";
  return bar;
}

// In amperes, whatever unit the bar has.
Piece RelayScreen::Detected(const wchar_t* code, const wchar_t* shown_by, const Leakage& leakage,
                            int tooltip) const {
  constexpr Colour kPurple = 0x890089;
  QDDriverControlValue value;
  value.font = SansSerif(kBold, kCenter);
  value.tooltip = TextId(tooltip);
  value.AddVariable({FullName(code)});
  value.AddCondition(FullName(shown_by), 1, 1);
  value.zones = {{.text = kWhite, .back = kRed}};
  if (leakage.threshold) {
    const double far_beyond = 2 * *leakage.threshold;
    value.zones[0].end = far_beyond;
    value.zones.push_back({.begin = far_beyond, .text = kWhite, .back = kPurple});
  }
  return value;
}

QDDriverControlForceValues RelayScreen::Button(int text, const Command& command,
                                               const wchar_t* state, int align) const {
  QDDriverControlForceValues button;
  button.text = TextId(text);
  button.font = SansSerif(kNormal, align);
  button.tooltip = TextId(command.tooltip);
  button.variables = {{FullName(command.code), static_cast<double>(command.value)}};
  for (const double value : command.states) {
    button.conditions.push_back({FullName(state), value, value});
  }
  return button;
}

Piece RelayScreen::ResetCommand(const Command& command, const wchar_t* state, int align) const {
  return Button(32168_text, command, state, align);
}

Piece RelayScreen::TripCommand(const Command& command, const wchar_t* state, int align) const {
  QDDriverControlForceValues button = Button(64430_text, command, state, align);
  button.request_message = TextId(32206_text);
  return button;
}

void RelayScreen::AddToResetAll(QDDriverControlForceValues& button, const wchar_t* code, int value,
                                const wchar_t* state, int in_state) const {
  const double level = in_state;
  const QDDriverControlForceValues::Condition condition{FullName(state), level, level};
  button.variables.push_back({FullName(code), static_cast<double>(value), true, {condition}});
  button.conditions.push_back(condition);
}

Piece RelayScreen::SetupButton(int channel, int tooltip, int align) const {
  QDDriverControlSetupDialog button;
  button.id = driver_.Name();
  button.text = TextId(32282_text);
  button.font = SansSerif(kNormal, align);
  button.tooltip = TextId(tooltip);
  button.parameters = {{L"ch", QDFormat(L"%d", channel)}};
  return button;
}

// Viewers show the objects in turn: it blinks.
Piece RelayScreen::UnusedNotice(int channel) {
  constexpr STagFont kFont{.style = kBold, .colour = 0xC8};
  const Object notice{L"<HTML><DIV ALIGN=\"CENTER\">" + TextId(32147_text, channel) + L"<BR>" +
                          TextId(32149_text) + L"</DIV></HTML>",
                      kFont};
  QDDriverControlCondition control;
  control.default_objects = {notice, notice, notice, {L" ", kFont}};
  return control;
}

Piece RelayScreen::ChannelBox(int channel, Piece layout) const {
  return Box(ChannelCaption(DeviceNode(), channel), std::move(layout));
}

}  // namespace relay
