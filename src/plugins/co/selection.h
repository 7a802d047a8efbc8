#pragma once

#include "driversupport/devices/protection/co_tables.h"
#include "usrsupport/selection_dialog.h"

// The controller's values, its states, and a page for each kind of sensor that it has. Many sensors
// lie behind further tabs.
class CDlgSelectVarCO : public SelectionDialog {
 public:
  explicit CDlgSelectVarCO(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override;
  std::vector<QDWString> SelectVariables() const override;

  void AddGeneralPage();
  void AddStatusPage();
  void AddSensorsPage(const co::SensorKind& kind);
  void AddSensorsTab(std::span<const int> sensors);
};
