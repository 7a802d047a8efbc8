#pragma once

#include "reports/element.h"

// The areas of a screen that do something when a viewer clicks them. They have no look of their own
// and lie over a picture or a text.

// A grouping of time, as requests name it.
constexpr wchar_t kUsualGrouping[] = L"DAY";

class QDCardShowScada : public ElementOf<QDCardShowScada> {
 public:
  static constexpr wchar_t kTag[] = L"showScada";
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  QDWString screen;
};

// Starts a program on the viewer's computer.
class QDCardLaunchApp : public ElementOf<QDCardLaunchApp> {
 public:
  static constexpr wchar_t kTag[] = L"launchApp";
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  QDWString program, parameters;
};

class QDCardForceValues : public ElementOf<QDCardForceValues> {
 public:
  static constexpr wchar_t kTag[] = L"forceValues";
  struct Variable {
    QDWString name;
    QDWString value = {};  // the driver's own number, with a point
  };
  // The variables that all such elements of a stored screen name.
  static std::vector<QDWString> ForcedBy(const QDWString& screen);

  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  std::vector<Variable> variables;
};

class QDCardShowDevice : public ElementOf<QDCardShowDevice> {
 public:
  static constexpr wchar_t kTag[] = L"showDevice";
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  QDWString device;
};

class QDCardShowReport : public ElementOf<QDCardShowReport> {
 public:
  static constexpr wchar_t kTag[] = L"showReport";
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  QDWString report;
  QDWString group_by = kUsualGrouping;
  QDWString begin, end;  // DDMMYYYYhhmmss in UTC; empty: the present period
};

class QDCardShowActivedEvents : public ElementOf<QDCardShowActivedEvents> {
 public:
  static constexpr wchar_t kTag[] = L"showActivedEvents";
};

class QDCardShowHistoricEvents : public ElementOf<QDCardShowHistoricEvents> {
 public:
  static constexpr wchar_t kTag[] = L"showHistoricEvents";
  struct Group {
    QDWString id, name;
  };
  // The groups of events, as they are stored now.
  static std::vector<Group> Groups();

  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  QDWString group;  // its id; empty: all events
  QDWString group_by = kUsualGrouping;
  bool totalized = false;
};

// Shows the stored values of some variables.
class HistoryElement : public QDCardControl {
 public:
  void Exchange(ElementFields& fields) override;
  void Check(ElementCheck& check) const override;

  QDWString group_by = kUsualGrouping;
  QDWString period;  // the seconds of one value; empty: automatic
  std::vector<QDWString> variables;

 protected:
  QDWString type_;
};

class QDCardShowGraph : public ElementOf<QDCardShowGraph, HistoryElement> {
 public:
  static constexpr wchar_t kTag[] = L"showGraph";
  QDCardShowGraph() { type_ = L"GSTD"; }
};

class QDCardShowTable : public ElementOf<QDCardShowTable, HistoryElement> {
 public:
  static constexpr wchar_t kTag[] = L"showTable";
  QDCardShowTable() { type_ = L"TSTD"; }
};
