#pragma once

#include "platform/ui/dialog.h"
#include "reports/template_document.h"

// The paper of a page and the steps of its grid. Another paper keeps the orientation, other steps
// keep the grid shown or hidden.
class CDlgGlobalProperties : public CDialog {
 public:
  enum {
    kPaperBox = 7038,
    kGridBox,
    kPaper,
    kPaperLabel,
    kAcrossLabel,
    kAcross,
    kDownLabel,
    kDown
  };

  explicit CDlgGlobalProperties(CWnd* parent);
  // What OK writes to; it outlives the dialog, and may be null.
  void SetGlobalProperties(QDGlobalProperties* page);
  // 0.1 to 20, with one decimal at most.
  static bool CheckGridStep(const QDWString& text);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void InitializeFields();

  QDGlobalProperties* page_ = nullptr;
};
