#pragma once

#include "ctrlsupport/containers.h"
#include "platform/ui/dialog.h"

// Shows the choice of variables that another installation has described (varsSelection.xml).
class CDlgVarSelection : public CDialog {
 public:
  // The document outlives the dialog.
  CDlgVarSelection(CWnd* parent, const XmlNode& selection);
  // After IDOK: the full names that were ticked, at least one, and each once.
  const std::vector<QDWString>& Variables() const { return variables_; }

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void Layout(const RECT& client);

  const XmlNode& selection_;
  QDCtrlGenericSupport support_;
  QDCtrlLayout screen_;
  std::vector<QDWString> variables_;
};
