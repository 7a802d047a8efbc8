#pragma once

#include "xmlsupport/value_controls.h"

// What the user of a selection or a set-up form can change. A control's `id` is the name under
// which its value comes back.

constexpr double kLargestInput = 2147483647.0;

// A check box that stands for variables. A multi-check ticks the boxes of the variables it names.
class QDDriverControlCheck : public QDDriverControl {
 public:
  QDDriverControlCheck() : QDDriverControl(8) {}

  std::vector<QDWString> variables;
  bool multi_check = false;
  QDWString id;
  std::optional<bool> state;
  int horizontal_align = screen::kCenter;
  int vertical_align = screen::kCenter;
  screen::Picture checked, unchecked;  // in place of the box

 private:
  bool HasOtherElement() const override { return multi_check; }
  bool WritesFont() const override { return multi_check || !text.IsEmpty(); }
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlRadioButton : public QDDriverControl {
 public:
  struct STagOption {
    double value;
    QDText text = {};
    bool selected = false;
    STagFont font = {};
  };
  QDDriverControlRadioButton() : QDDriverControl(14) {}

  QDWString id;
  std::vector<STagOption> options;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlComboBox : public QDDriverControl {
 public:
  struct STagOption {
    std::optional<double> value;
    QDText text = {};
    bool selected = false;
    QDString data =
        {};  // an element "data" for the form's reader, as XmlNode::CreateXmlCode gives it
  };
  QDDriverControlComboBox() : QDDriverControl(16) {}

  QDWString id;
  std::vector<STagOption> options;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlEdit : public QDDriverControl {
 public:
  QDDriverControlEdit() : QDDriverControl(15) {}
  void SetupNumeric(int its_decimals, double its_minimum, double its_maximum);

  QDWString id;
  QDWString value;
  bool read_only = false;
  bool password = false;
  int text_limit = 0;  // 0: none
  bool numeric = false;
  int decimals = 0;
  double minimum = 0;
  double maximum = kLargestInput;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

// One item of a set-up form, which its reader checks and returns as a whole; its fields lie in the
// layout.
class QDDriverControlCfgGroup : public QDDriverControl {
 public:
  QDWString id;
  screen::Piece layout;

 protected:
  QDDriverControlCfgGroup(int type, const QDWString& its_id, screen::Piece its_layout)
      : QDDriverControl(type), id(its_id), layout(std::move(its_layout)) {}
  void WriteLast(QDScreenWriter& out) const override;
  virtual void WriteBounds(QDScreenWriter&) const {}
};

template <int kType>
struct QDDriverControlCfgOf : QDDriverControlCfgGroup {
  QDDriverControlCfgOf(const QDWString& its_id, screen::Piece its_layout)
      : QDDriverControlCfgGroup(kType, its_id, std::move(its_layout)) {}
};
using QDDriverControlCfgAlarm = QDDriverControlCfgOf<51>;
using QDDriverControlCfgAnalogOutput = QDDriverControlCfgOf<52>;
using QDDriverControlCfgAnalogInput = QDDriverControlCfgOf<53>;
using QDDriverControlCfgQuorvInput = QDDriverControlCfgOf<54>;
using QDDriverControlCfgMaximeter = QDDriverControlCfgOf<55>;
using QDDriverControlCfgPassword = QDDriverControlCfgOf<57>;

class QDDriverControlCfgTransformationRelation : public QDDriverControlCfgOf<56> {
 public:
  using QDDriverControlCfgOf::QDDriverControlCfgOf;

  double first_formula_max = kLargestInput;   // of primary voltage times primary current
  double second_formula_max = kLargestInput;  // of that divided by the secondary voltage

 private:
  void WriteBounds(QDScreenWriter& out) const override;
};

// The limits of one variable.
class QDDriverControlCfgVarLimit : public QDDriverControl {
 public:
  QDDriverControlCfgVarLimit() : QDDriverControl(50) {}

  QDWString id;
  screen::Limits limits{screen::kBothLimits | screen::kInPercent};
  double nominal_maximum = kLargestInput;
  double nominal_minimum = 0;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

// Which controls of a form are enabled by the values of which others.
class QDDriverControlDependency {
 public:
  struct Entry {
    QDWString id, value;
    bool enabled;
  };
  struct STagDependency {
    std::vector<Entry> from, to;
  };

  // One without sources or without targets is not written.
  void CreateXmlDocument(QDScreenWriter& out) const;

  std::vector<STagDependency> dependencies;
};
