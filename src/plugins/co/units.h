#pragma once

#include "usrsupport/form_dialog.h"
#include "usrsupport/plugin.h"

// Celsius or Fahrenheit, for all temperatures of a controller. After a change OK stores it and
// hands it to the running device; else it ends as Cancel.
class CDlgUnitsCO : public FormDialog {
 public:
  enum { kCelsius = 6502, kFahrenheit = 6503 };

  explicit CDlgUnitsCO(const OptionsCall& call) : FormDialog(call.parent), device_(call.device) {}

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool IsFahrenheitStored() const;

  QDDriverDevice& device_;
};
