#pragma once

#include "plugins/relays/documents.h"
#include "usrsupport/documents/device_screen.h"
#include "xmlsupport/button_controls.h"

namespace relay {

// What the screens of all relays are made of: lamps, the bar of the leakage, and buttons.
class RelayScreen : public QDDeviceScreen {
 protected:
  enum Lamp { kGreyLamp, kGreenLamp, kYellowLamp, kRedLamp, kLamps };
  using LampPictures = std::array<int, kLamps>;  // their numbers
  using Object = QDDriverControlCondition::STagObject;
  using Objects = QDDriverControlCondition::Objects;
  // What shows while a variable has that value.
  struct Case {
    int value;
    Objects objects;
  };
  // A button that forces one variable.
  struct Command {
    QDWString code;
    int value;
    std::vector<int> states;  // in which it can be pressed
    int tooltip;
  };

  // A channel's leakage current and the levels that it is held against, in amperes.
  struct Leakage {
    screen::Shown shown;
    QDWString unit;
    std::optional<double> threshold, pre_alarm;  // none while they are not known

    // The number that users see, and the same with its unit.
    double Scaled(double amperes) const;
    QDText Text(std::optional<double> amperes) const;
  };

  RelayScreen(QDDriver& driver, const QDDriverLayoutMetrics& metrics, const LampPictures& lamps);

  // Comes before the lamps are used.
  void EmbedLamps();
  // The room that a picture takes, or a line of text if that is more.
  QDDriverLayoutMetrics::Lengths RoomOf(int pixels) const;

  // The tooltips are texts; 0 is none.
  Object Lit(Lamp lamp, int tooltip = 0) const;
  static Object Said(QDText text, int tooltip = 0, int align = screen::kLeft);
  static screen::Label Note(QDText text, int tooltip, int align = screen::kLeft);
  Piece Following(const wchar_t* code, const std::vector<Case>& cases,
                  Objects otherwise = {}) const;
  // In the middle of a column.
  static Piece Centred(int height, Piece piece);

  Leakage LeakageOf(const wchar_t* code, std::optional<double> threshold,
                    double pre_alarm_per_cent) const;
  // Its tooltip names the threshold with that text, and the pre-alarm unless that is empty.
  static Piece LeakageBar(const Leakage& leakage, int threshold_name, const QDText& pre_alarm);
  // The current of the last trip, while the support variable `shown_by` is 1.
  Piece Detected(const wchar_t* code, const wchar_t* shown_by, const Leakage& leakage,
                 int tooltip) const;

  // `state` is the code of the variable whose values the command lists.
  Piece ResetCommand(const Command& command, const wchar_t* state, int align) const;
  Piece TripCommand(const Command& command, const wchar_t* state, int align) const;
  // Lets the button force a variable whenever `state` has that value.
  void AddToResetAll(QDDriverControlForceValues& button, const wchar_t* code, int value,
                     const wchar_t* state, int in_state) const;
  Piece SetupButton(int channel, int tooltip, int align = screen::kLeft) const;
  // In place of a channel that is not in use.
  static Piece UnusedNotice(int channel);
  Piece ChannelBox(int channel, Piece layout) const;

  const int line_;  // the height of a line of text, in millimetres below 0
  const QDDriverLayoutMetrics::Lengths led_;
  std::array<QDWString, kLamps> lamp_ids_;

 private:
  QDDriverControlForceValues Button(int text, const Command& command, const wchar_t* state,
                                    int align) const;

  const LampPictures lamps_;
};

}  // namespace relay
