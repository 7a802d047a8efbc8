#pragma once

#include "driversupport/devices/common/cfg_fields.h"
#include "usrsupport/form_dialog.h"

// What an instrument's alarm output can watch.
struct AlarmVariable {
  // What its thresholds may be.
  enum Kind {
    kPlain,        // 0 to 9999
    kSigned,       // the same, and below 0
    kPowerFactor,  // above -1, up to 1
    kCosPhi,       // 0 to 1
    kPercentage,
    kCounter,  // it has only a maximum: the energy of a pulse
  };

  int code;  // 0: no alarm
  int name;  // a text, as is the phase (0: none)
  int phase;
  int factor;  // from what users see to what the instrument holds: 1, 10, 100 or 1000
  const wchar_t* unit = L"";
  Kind kind = kPlain;
  const wchar_t* before_unit = L" ";  // in the list

  int Decimals() const;  // that the factor leaves room for
};

// An alarm as the instrument holds it.
struct AlarmValues {
  // Of one of an analyser's two, without its delay off.
  static AlarmValues Of(const AlarmsCfg& record, int alarm);
  void WriteTo(AlarmsCfg& record, int alarm) const;

  int code = 0;
  LONG maximum = 0, minimum = 0;
  int delay = 0, delay_off = 0;
  bool operator==(const AlarmValues&) const = default;
};

// The list and the fields of one alarm in a set-up dialog, which owns the controls and calls
// OnSelected. An alarm that the user leaves alone stays as it was read, whatever it holds.
class AlarmFields {
 public:
  enum Field { kVariable, kMaximum, kMinimum, kDelay, kDelayOff, kFields };
  struct Setup {
    std::array<int, kFields> ids;       // 0: the dialog has no such field
    std::array<int, kFields> headings;  // the labels above them
    Words prefix;                       // of its messages
    // Empty fields are refused, a counter's minimum and delays are always 0, and a negative
    // threshold is told as one out of range.
    bool strict = false;
    // Negative thresholds and percentages above 100 are told as out of range.
    bool tells_ranges = false;
    // Thresholds are shown without the zeros at the end of their decimals.
    bool drops_zeros = false;
  };

  AlarmFields(FormDialog& dialog, Setup setup) : dialog_(dialog), setup_(std::move(setup)) {}

  // The fields below their headings, in a line behind its caption: the shares of each.
  std::vector<ui::Control> Controls(int threshold_length, bool has_headings = true) const;
  ui::Cell Line(int caption, int caption_share, std::span<const int> shares) const;

  // Before the others.
  void SetHasDelayOff(bool has) { has_delay_off_ = has; }
  void Show(std::vector<AlarmVariable> variables, const AlarmValues& values);
  // In place of Show, for an instrument without this output.
  void Disable();
  void OnSelected();
  // Takes the fields' values; false after a message.
  bool Check();

  const AlarmValues& Values() const { return values_; }
  bool IsModified() const { return values_ != read_; }

 private:
  const AlarmVariable& Selected() const;
  // What was read, in the unit of the selected variable.
  void ShowNumbers();
  // A number means another thing with another variable.
  bool IsTouched(Field field) const {
    return dialog_.IsTouched(setup_.ids[kVariable]) || dialog_.IsTouched(setup_.ids[field]);
  }
  void UpdateAlarmControls();
  void Enable(Field field, bool enable, bool with_heading);
  QDWString Text(Field field) const { return dialog_.GetDlgItemText(setup_.ids[field]); }
  double Number(Field field) const;
  bool IsNumber(Field field, int decimals, int complaint);
  bool CheckCounter();
  bool CheckThresholds(const AlarmVariable& variable);
  bool CheckDelay(Field field, int heading, int complaint);
  bool Refuse(Field field, const Words& complaint, const Words& detail = {});

  FormDialog& dialog_;
  const Setup setup_;
  std::vector<AlarmVariable> variables_;
  AlarmValues read_, values_;
  bool has_delay_off_ = false;
  bool has_unit_ = false;  // the numbers that show have that of a variable
};
