#pragma once

#include "platform/ui/dialog.h"
#include "reports/ui/editor_kind.h"

// Asks for the name of a document that has none, beside the files that there are.
class CDlgInformesList : public CDialog {
 public:
  enum { kBox = 7006, kList, kNameLabel = 7035, kName };

  explicit CDlgInformesList(CWnd* parent, const EditorKind& kind = ReportEditorKind());
  // Leaves `name` as it is unless one was accepted.
  void GetName(QDWString& name) const;
  static bool IsValidName(const QDWString& name);  // letters and digits

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void OnSelection();

  const EditorKind& kind_;
  QDWString accepted_;
};
