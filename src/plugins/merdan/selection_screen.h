#pragma once

#include "ctrlsupport/containers.h"
#include "platform/ui/dialog.h"

// Shows the choice of variables that another installation has described (varsSelection.xml). It
// opens as large as that needs; what the screen has no room for is scrolled to.
class CDlgVarSelection : public CDialog {
 public:
  enum { kView = 100, kBarAcross, kBarDown };

  // The document outlives the dialog.
  CDlgVarSelection(CWnd* parent, const XmlNode& selection);
  // After IDOK: the full names that were ticked, at least one, and each once.
  const std::vector<QDWString>& Variables() const { return variables_; }

  bool OnInitDialog() override;
  void OnOK() override;
  bool OnMouseWheel(POINT point, int steps) override;

 private:
  void Layout(const RECT& client);
  void PlaceBars();
  void PlaceScreen();

  const XmlNode& selection_;
  QDCtrlGenericSupport support_;
  QDCtrlLayout screen_;  // inside kView
  SIZE needed_ = {};     // by that
  std::vector<QDWString> variables_;
};
