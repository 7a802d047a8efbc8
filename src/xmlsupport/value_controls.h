#pragma once

#include "xmlsupport/driver_control.h"

// The controls that show a variable's value, coloured by zones. They carry its name; the viewer
// asks for the values.

namespace screen {

// What limits a variable has, and how they are meant.
enum LimitKinds {
  kNoLimits = 0,
  kUpperLimits = 2,
  kLowerLimits = 4,
  kBothLimits = kUpperLimits | kLowerLimits,
  kInPercent = 8,     // of the nominal value
  kPowerFactor = 32,  // also the mode of a control that shows one
};
constexpr int kTextMode = 64;

struct Limits {
  int kinds = kNoLimits;
  double nominal = 0;  // 0: there are none
  double max_warning = 1, max_danger = 1, min_warning = 1, min_danger = 1;
};

// A range of values and its colours; what is not given is not written.
struct Zone {
  std::optional<double> begin = {}, end = {};
  std::optional<Colour> bar = {}, text = {}, back = {};
};

// A variable as it is shown.
struct Shown {
  QDWString name;  // with its device
  uint32_t flags = 0;
  int factor = 0;  // the value is multiplied by this power of ten
  int decimals = 3;
};

}  // namespace screen

class QDDriverControlValue : public QDDriverControl {
 public:
  QDDriverControlValue() : QDDriverControl(2) {}

  // Shown as on or off when its code begins with "DO" or "DI", unless it is to be numeric. These
  // three do nothing without a name.
  void AddVariable(const screen::Shown& variable, bool numeric = false);
  void AddNumericVariable(const screen::Shown& variable) { AddVariable(variable, true); }
  void AddDigitalVariable(const QDWString& name, uint32_t flags);
  // The value shows only while that variable lies in the range. False without a name.
  bool AddCondition(const QDWString& variable, std::optional<double> begin,
                    std::optional<double> end);
  // Adds the zones of danger, warning and normal values; after the variable.
  void SetLimits(const screen::Limits& limits);

  int mode = 0;  // or kPowerFactor, kTextMode
  QDWString pattern;
  std::vector<screen::Zone> zones;

 private:
  struct Condition {
    QDWString variable;
    std::optional<double> begin, end;
  };
  bool HasOtherElement() const override { return digital_; }
  void WriteFirst(QDScreenWriter& out) const override;
  void WriteLast(QDScreenWriter& out) const override;

  screen::Shown variable_;
  bool digital_ = false;
  std::vector<Condition> conditions_;
};

class QDDriverControlBar : public QDDriverControl {
 public:
  // A mark at a value.
  struct SAnnotation {
    double value;
    QDText text;
    int position, align;
  };

  QDDriverControlBar() : QDDriverControl(3) {}

  // Where its number stands: on which side of the bar, and at which end. Nothing without a name.
  void AddVariable(const screen::Shown& variable, int position, int align);
  // Adds the zones, in the scale of the first variable.
  void SetLimits(const screen::Limits& limits);

  int mode = 0;  // or kPowerFactor
  bool horizontal = true;
  int margin = 5;
  int height = -3;  // of a horizontal one
  int width = -4;   // of a vertical one
  QDWString level_variable;
  std::vector<screen::Zone> zones;
  std::vector<SAnnotation> annotations;

 private:
  struct Placed {
    screen::Shown variable;
    int position, align;
  };
  void WriteLast(QDScreenWriter& out) const override;

  std::vector<Placed> variables_;
};
