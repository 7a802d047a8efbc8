#pragma once

#include <optional>

#include "xmlsupport/driver_layout.h"

// What all controls of screens and set-up forms have; and those that only show texts and pictures,
// or hold layouts. More in value_controls.h, input_controls.h, button_controls.h, and
// drawn_controls.h. A control is a record: what has no rule to keep is a public member.
class QDDriverControl : public QDScreenElement {
 public:
  struct Border {
    int width = 1;
    screen::Colour colour = screen::kBlack;
  };

  // Its code; the table in driver_control.cpp gives its element.
  int Type() const { return type_; }
  void CreateXmlDocument(QDScreenWriter& out, int size) const final;

  QDText text;
  QDText tooltip;
  STagFont font;
  bool enabled = true;
  std::optional<Border> border;

 protected:
  explicit QDDriverControl(int type) : type_(type) {}

  // Whether it takes the second of the two elements that its type has.
  virtual bool HasOtherElement() const { return false; }
  virtual bool WritesFont() const;
  // Its own children, before and after those that all have.
  virtual void WriteFirst(QDScreenWriter&) const {}
  virtual void WriteLast(QDScreenWriter&) const {}

 private:
  int type_;
};

class QDDriverControlLabel : public QDDriverControl {
 public:
  explicit QDDriverControlLabel(QDText its_text = {}, const STagFont& its_font = {});

  QDWString id;

 private:
  void WriteFirst(QDScreenWriter& out) const override;
};

// The state of the device's communication, in words.
class QDDriverControlStatus : public QDDriverControl {
 public:
  QDDriverControlStatus() : QDDriverControl(7) {}

  // Of the states that are faults.
  screen::Colour text_colour = screen::kWhite;
  screen::Colour background_colour = screen::kRed;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

// A titled frame around a layout.
class QDDriverControlBox : public QDDriverControl {
 public:
  explicit QDDriverControlBox(QDText title = {}, screen::Piece its_layout = {},
                              const STagFont& its_font = {});

  // That of its layout, and a line for its title.
  QDDriverLayoutMetrics::Lengths FixedSize(QDScreenWriter& out) const override;

  screen::Piece layout;
  bool hidden = false;  // frame and title; the layout shows all the same

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlTab : public QDDriverControl {
 public:
  struct STagTab {
    screen::Piece layout;
    int picture = -1;
    QDText text = {};
    STagFont font = {.size = 10};
  };

  QDDriverControlTab() : QDDriverControl(6) {}
  // In the font that devices' tabs have. A layout that is missing gets no tab.
  void AddTab(screen::Piece layout, int picture, QDText caption);

  std::vector<STagTab> tabs;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

// Texts and pictures that follow the values of variables.
class QDDriverControlCondition : public QDDriverControl {
 public:
  // A text, or else a picture.
  struct STagObject {
    QDText text = {};
    STagFont font = {};
    QDText tooltip = {};
    screen::Picture picture = {};
    int horizontal_align = screen::kCenter;
    int vertical_align = screen::kCenter;
  };
  using Objects = std::vector<STagObject>;

  QDDriverControlCondition() : QDDriverControl(9) {}
  // What shows while the variable lies in the closed range. False, and nothing added, without a
  // name or with a range that is none.
  bool NewCondition(const QDWString& variable, double begin, double end, Objects objects);

  Objects default_objects;  // for all other cases

 private:
  struct STagCondition {
    QDWString variable;
    double begin, end;
    Objects objects;
  };
  void WriteLast(QDScreenWriter& out) const override;

  std::vector<STagCondition> conditions_;
};

namespace screen {

using Label = QDDriverControlLabel;
using Box = QDDriverControlBox;

// Only its title's room remains of the frame: it keeps a layout level with framed neighbours.
Box HiddenBox(Piece layout, QDText title = {});

// "variable", "begin" and "end" of a condition.
void WriteRange(QDScreenWriter& out, const QDWString& variable, std::optional<double> begin,
                std::optional<double> end);

}  // namespace screen
