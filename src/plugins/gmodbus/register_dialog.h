#pragma once

#include "plugins/common/variable_dialog.h"

// One variable of a register map: a number in one, two or four registers, or a coil.
class CDlgNewModifyVariableGMODBUS : public MeasuredVariableDialog {
 public:
  enum { kIeee754 = 6588, kAddress = 6592, kRegisters = 6594 };

  CDlgNewModifyVariableGMODBUS(CWnd* parent, XmlNode& variable, const XmlNode& variables);

 private:
  ui::Cell AddFields() override;
  uint32_t Uses() const override;
  Record Shown() const override;
  bool IsValid() override;
  bool CheckAddress();
  void OnFormat();

  const bool binary_;
};
