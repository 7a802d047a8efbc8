#pragma once

#include "driversupport/formulas/named_formulas.h"
#include "platform/ui/dialog.h"
#include "reports/formula_trial.h"
#include "toolsmfc/keeps_changes.h"

class CListCtrl;

// One named formula, checked while it is typed. `flags` are those of FormulaRules.
class CDlgNewFormule : public CDialog {
 public:
  enum { kName = 7000, kNameLabel, kTextLabel, kText, kResultBox, kResult, kWizard = 7013 };

  explicit CDlgNewFormule(CWnd* parent = nullptr, int flags = 32);
  // All formulas of the list; they outlive the dialog.
  void SetData(const XmlDocument* formulas) { rules_.formulas = formulas; }
  void EnableDiscriminators(bool enable) { rules_.discriminators = enable; }
  void SetFormule(const NamedFormula& modified) { formula_ = modified; }
  const NamedFormula& GetFormule() const { return formula_; }  // after IDOK, as it was typed
  static bool IsValidName(const QDWString& name);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool Evaluate();
  // What the result line says; true when the formula may stand.
  bool Judge(QDWString& verdict) const;
  void OnWizzard();

  FormulaRules rules_;
  NamedFormula formula_;
};

// The named formulas of a report or screen. OK rewrites the document; its rows are the only copy
// until then.
class CDlgFormules : public KeepsChanges<CDialog> {
 public:
  enum { kBox = 7006, kList, kAdd, kDelete, kModify };

  explicit CDlgFormules(CWnd* parent = nullptr, int flags = 32);
  void SetData(XmlDocument* formulas) { document_ = formulas; }  // may be null
  void EnableDiscriminators(bool enable) { discriminators_ = enable; }

  bool OnInitDialog() override;
  void OnOK() override;
  void OnSize(int width, int height) override;

 private:
  bool HasChanges() const override { return Rows(false) != ReadNamedFormulas(document_); }
  CListCtrl& List() const;
  NamedFormulas Rows(bool only_selected) const;
  void Append(const NamedFormula& formula);
  void UpdateButtons();
  bool Edit(NamedFormula& formula);
  void OnXciAdd();
  void OnXciModify();
  void OnXciDelete();
  bool OnKeydownXciList(const ui::Notice& notice);
  void OnRclickXciList(const ui::Notice& notice);
  void CopyToClipboard();
  void CutToClipboard();
  void PasteFromClipboard();

  XmlDocument* document_ = nullptr;
  const int flags_;
  bool discriminators_ = true;
};
