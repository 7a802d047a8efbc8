#pragma once

#include "platform/ui/dialog.h"

// Asks for the name of a screen, a report or the like. IDOK: a valid name other than the first one.
class CDlgIntroduceIdentification : public CDialog {
 public:
  explicit CDlgIntroduceIdentification(CWnd* parent);

  void Setup(const QDWString& initial, const QDWString& title, const QDWString& label);
  void SetInitialId(const QDWString& initial) { initial_ = id_ = initial; }
  const QDWString& Id() const { return id_; }

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  QDWString title_, label_, initial_, id_;
};
