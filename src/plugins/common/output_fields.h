#pragma once

#include "usrsupport/alarm_fields.h"

// An analog output as the instrument holds it.
struct OutputValues {
  int code = 0, type = 0;
  LONG zero = 0, full_scale = 0;
  bool operator==(const OutputValues&) const = default;
};

// The line of one analog output in a set-up dialog, which adds its controls and calls OnSelected.
// One whose variable the list lacks stays as it was read, until the user picks another.
class OutputFields {
 public:
  enum Field { kVariable, kZero, kFullScale, kType, kFields };
  static constexpr int Id(int output, Field field) { return 5300 + 10 * output + field; }

  OutputFields(FormDialog& dialog, int output) : dialog_(dialog), output_(output) {}

  std::vector<ui::Control> Controls(bool present) const;
  // Shows the values, and gives the line's layout. Without variables it stays grey.
  ui::Cell Show(std::vector<AlarmVariable> variables, const OutputValues& values,
                bool current = true);
  void OnSelected();
  // Takes the fields' values; false after a message. `rules` are the model's, made of Holds.
  bool Check(const std::function<bool(const AlarmVariable&)>& rules);
  // Whether zero and full scale lie within the bounds; tells the user when not. What the user has
  // left alone is only judged by bounds that another change has `lowered`.
  bool Holds(double lowest, double highest, const Words& complaint, bool lowered = false);

  const OutputValues& Values() const { return values_; }
  bool IsModified() const { return values_ != read_; }

 private:
  int Id(Field field) const { return Id(output_, field); }
  int Heading(Field field) const { return Id(field) + kFields; }
  int Caption() const { return Heading(kFields); }
  const AlarmVariable& Selected() const;
  // What was read, in the unit of the selected variable.
  void ShowNumbers();
  // A number means another thing with another variable.
  bool IsTouched(Field field) const {
    return dialog_.IsTouched(Id(kVariable)) || dialog_.IsTouched(Id(field));
  }
  double Number(Field field) const;
  void UpdateControls();
  bool Refuse(Field field, const QDWString& complaint);

  FormDialog& dialog_;
  const int output_;
  std::vector<AlarmVariable> variables_;
  OutputValues read_, values_;
  bool has_unit_ = false;  // the numbers that show have that of a variable
};

// The two ranges of an analog channel, of a current or of a voltage.
void FillRanges(CComboBox& list, bool current, int type);
