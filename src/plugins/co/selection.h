#pragma once

#include "driversupport/devices/co_tables.h"
#include "usrsupport/selection_dialog.h"

// The controller's values, its states, and a page for each kind of sensor that it has. Many sensors
// lie behind further tabs.
class CDlgSelectVarCO : public SelectionDialog {
 public:
  explicit CDlgSelectVarCO(const SelectionCall& call) : SelectionDialog(call, kAnyVariable) {}

  // The id of the tabs of the first page of sensors, or of the second.
  int SensorTabs(size_t page) const { return lists_.at(page).tabs; }

  LRESULT OnNotify(const ui::Notice& notice) override;

 private:
  // The sensors of one kind.
  struct List {
    int tabs;
    size_t rows_per_tab;
    std::vector<int> headings = {};
    std::vector<std::vector<int>> rows = {};  // the ids of a sensor's button, and of its boxes
  };

  void AddPages() override;
  std::vector<QDWString> SelectVariables() const override;

  void AddGeneralPage();
  void AddStatusPage();
  void AddSensorsPage(const co::SensorKind& kind);
  std::vector<int> AddSensorRow(int sensor, size_t columns);
  void EndSensorsPage(const List& list);
  void ShowTabRows(const List& list);

  std::vector<List> lists_;
};
