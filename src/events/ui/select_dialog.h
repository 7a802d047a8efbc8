#pragma once

#include <list>

#include "events/ui/editor_dialog.h"

// Lets the user choose some of the names. After IDOK the list holds those.
class QDDlgSelect : public QDEventEditor {
 public:
  enum Mode { kEvents, kEventsGroups };
  QDDlgSelect(CWnd* parent, std::list<QDWString>& names, Mode mode);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  std::list<QDWString>& names_;
  const Mode mode_;
  ElementList list_;
};
