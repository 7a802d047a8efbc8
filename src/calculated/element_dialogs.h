#pragma once

#include <set>

#include "calculated/formula_check.h"
#include "events/ui/editor_dialog.h"

// The dialogs of one group of calculated variables, and of one variable. Each changes its element
// on OK, and ends with IDOK only if it did. A new element lies outside the document.

class QDDlgVirtualSetupNewModifyGroup : public QDEventEditor {
 public:
  enum { kName = 6701, kDescription = 6703 };

  QDDlgVirtualSetupNewModifyGroup(CWnd* parent, XmlNode& group, const XmlNode& root);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  XmlNode& group_;
  const XmlNode& root_;
};

// Checks the formula while it is typed, with the drivers that run.
class QDDlgVirtualSetupNewModifyVariable : public QDEventEditor {
 public:
  enum { kName = 6701, kTitle = 6722, kDescription = 6703, kUnits = 6705, kForced = 6728 };
  // The first of their radio buttons.
  enum { kSampleMode = 6707, kDecimals = 6730 };
  enum { kFormulaBox = 6712, kFormula, kWizard };
  // The labels that are grey where the variable cannot be used.
  enum { kForTariffs = 6715, kForEvents, kForScreens, kForReports, kForGraphs, kForTables };

  QDDlgVirtualSetupNewModifyVariable(CWnd* parent, XmlNode& variable, const XmlNode& group,
                                     const XmlNode& root);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void ShowChoices();
  void Layout();
  // What is to be stored of a field: one that the user did not touch stays as it was.
  QDWString TextOf(int field) const;
  FormulaVerdict Verdict() const;
  bool CheckNames();
  bool CheckValue();
  void ShowVerdict();
  void OnChangeField(int field);
  void OnSampleMode() { proposes_sample_mode_ = false; }
  void OnWizard();

  XmlNode& variable_;
  const XmlNode& group_;
  const XmlNode& root_;
  bool proposes_sample_mode_;
  std::set<int> touched_;
  uint32_t uses_ = 0;
};
