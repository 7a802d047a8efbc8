#pragma once

#include "tools/dates/date_time.h"
#include "xmlsupport/driver_control.h"

// Buttons that ask the viewer to do something with a device. Each shows its text and picture.
class QDDriverControlButton : public QDDriverControl {
 public:
  int picture = -1;

 protected:
  using QDDriverControl::QDDriverControl;
};

// Forces variables to given values. Variables and conditions without a name are not written.
class QDDriverControlForceValues : public QDDriverControlButton {
 public:
  struct Condition {
    QDWString variable;
    double begin, end;
  };
  struct STagVariable {
    QDWString name;
    double value;
    bool direct = true;  // else the user types the value
    std::vector<Condition> conditions = {};
  };
  QDDriverControlForceValues() : QDDriverControlButton(10) {}

  std::vector<STagVariable> variables;
  std::vector<Condition> conditions;
  QDText request_message;  // asked before forcing

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

// Opens something of the history.
class QDDriverControlShowHistory : public QDDriverControlButton {
 public:
  enum GroupBy { kNoGrouping = -1, kDay, kWeek, kMonth, kQuarter, kYear };

  bool is_button = true;
  int group_by = kNoGrouping;
  QDDateTime begin, end;  // count when both are valid and in order

 protected:
  using QDDriverControlButton::QDDriverControlButton;
  void WriteRequest(QDScreenWriter& out, std::string_view period) const;
};

class QDDriverControlShowLogger : public QDDriverControlShowHistory {
 public:
  QDDriverControlShowLogger() : QDDriverControlShowHistory(11) {}

  bool table = false;  // or a graph
  // 0 automatic, 1 as stored, 2 to 9: 5, 10, 15, 20 and 30 minutes, an hour, a day, a month.
  int period = -1;
  std::vector<QDWString> variables;

 private:
  bool HasOtherElement() const override { return table; }
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlShowDeviceEvents : public QDDriverControlShowHistory {
 public:
  QDDriverControlShowDeviceEvents() : QDDriverControlShowHistory(12) {}

  std::vector<QDWString> devices;  // by the variable that names the table: "Relay.TEVE"

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlResetMaxMin : public QDDriverControlButton {
 public:
  QDDriverControlResetMaxMin() : QDDriverControlButton(4) {}

  QDWString device;

 private:
  void WriteLast(QDScreenWriter& out) const override;
};

class QDDriverControlResetMaximeter : public QDDriverControlButton {
 public:
  QDDriverControlResetMaximeter() : QDDriverControlButton(17) {}

  QDWString id;  // its field in the set-up form
  QDWString device;

 private:
  void WriteFirst(QDScreenWriter& out) const override;
  void WriteLast(QDScreenWriter& out) const override { out.Image(picture); }
};

// Opens a set-up form of a device.
class QDDriverControlSetupDialog : public QDDriverControlButton {
 public:
  struct Parameter {
    QDWString name, value;
  };
  QDDriverControlSetupDialog() : QDDriverControlButton(18) {}

  QDWString id;  // the device's name
  std::vector<Parameter> parameters;

 private:
  void WriteFirst(QDScreenWriter& out) const override { out.Text("id", id); }
  void WriteLast(QDScreenWriter& out) const override;
};
