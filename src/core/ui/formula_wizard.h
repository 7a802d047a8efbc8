#pragma once

#include "driversupport/formulas/named_formulas.h"
#include "platform/ui/dialog.h"

class CListCtrl;

// The formula wizard puts one piece into an expression that is being typed, in place of the
// selected characters. It never parses the expression. Most callers need only RunFormulaWizard.

// What all its dialogs share: the expression, cut at the selection, and a line that shows what it
// would become. After IDOK the expression is the whole new text.
class FormulaWizardStep : public CDialog {
 public:
  enum { kPreview = 7019 };

  void SetExpression(const QDWString& expression, int start, int end);
  const QDWString& Expression() const { return expression_; }
  const wchar_t* GetExpression() const { return expression_; }
  void GetExpression(QDWString& expression) const { expression = expression_; }

 protected:
  using CDialog::CDialog;
  void Preview(const QDWString& piece) { SetDlgItemText(kPreview, With(piece)); }
  void EndWith(const QDWString& piece);
  // Runs another step on this one's expression; ends with its result unless it is cancelled.
  void EndWith(FormulaWizardStep& step);

 private:
  QDWString With(const QDWString& piece) const;

  QDWString expression_;
  int start_ = 0;
  int end_ = 0;
};

// A step in which the piece is a row of a list.
class FormulaWizardList : public FormulaWizardStep {
 public:
  enum { kList = 7007 };
  void OnOK() override;

 protected:
  FormulaWizardList(const ui::Template& table, CWnd* parent, const wchar_t* placeholder);
  void ActualizeExpression();
  virtual QDWString Piece(const QDWString& row) const { return row; }

 private:
  const wchar_t* const placeholder_;
};

// One of the named formulas.
class CDlgAddFormuleWizzard : public FormulaWizardList {
 public:
  explicit CDlgAddFormuleWizzard(CWnd* parent = nullptr);
  void SetFormules(const XmlDocument* formulas) { formulas_ = ReadNamedFormulas(formulas); }
  bool OnInitDialog() override;
  void OnSize(int width, int height) override;

 private:
  NamedFormulas formulas_;
};

// One of the evaluator's functions.
class CDlgAddFunctionWizzard : public FormulaWizardList {
 public:
  enum { kOpenBracket = 7020, kBothBrackets = 7021 };
  explicit CDlgAddFunctionWizzard(CWnd* parent = nullptr);
  bool OnInitDialog() override;

 private:
  QDWString Piece(const QDWString& row) const override;
};

// An operator, a bracket, pi or e.
class CDlgAddOtherWizzard : public FormulaWizardStep {
 public:
  enum { kPi = 7028, kE = 7029, kDecimals = 7030 };
  explicit CDlgAddOtherWizzard(CWnd* parent = nullptr);
  // Whether comparisons and logical operators may be chosen; at first not.
  void SetCondition(bool allowed) { condition_ = allowed; }
  bool OnInitDialog() override;
  void OnOK() override { EndWith(Piece()); }

 private:
  void ActualizeExpression();
  QDWString Piece() const;

  bool condition_ = false;
};

// The first step: what kind of piece.
class CDlgWizzard : public FormulaWizardStep {
 public:
  enum Kind { kVariable, kFormula, kFunction, kOther };
  enum { kFirstKind = 7015 };  // the radio buttons
  // Masks of kinds: a bit for each.
  static constexpr int kAllKinds = 15;
  static constexpr int kWithoutFormulas = kAllKinds & ~(1 << kFormula);

  // `flags`: the QDDriverFlags of the variables that are offered.
  CDlgWizzard(CWnd* parent, int flags, int kinds);
  void SetFormules(const XmlDocument* formulas) { formulas_ = formulas; }  // outlives the dialog
  void EnableCondition(bool allowed) { condition_ = allowed; }
  int GetResult() const { return result_; }  // a Kind

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool Allows(int kind) const { return (kinds_ >> kind & 1) != 0; }
  void ActualizeExpression();
  void AddingVariable();
  void AddingFormule();
  void AddingFunction();
  void AddingOther();

  const int flags_;
  const int kinds_;
  const XmlDocument* formulas_ = nullptr;
  bool condition_ = false;
  int result_ = kVariable;
};

struct FormulaWizardOptions {
  int flags;
  int kinds = CDlgWizzard::kAllKinds;
  bool condition = false;
  const XmlDocument* formulas = nullptr;
};

// Runs the wizard on the text and the selection of an edit field or editable combo box of the
// window. True when the field has a new text; the caret then stands behind the piece.
bool RunFormulaWizard(CWnd& window, int field, const FormulaWizardOptions& options);

// For lists of formulas: a third of the width for the name, the rest for the expression.
void ShareFormulaColumns(CListCtrl& list);
