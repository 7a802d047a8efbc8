#pragma once

#include "usrsupport/documents/selection_creator.h"
#include "usrsupport/selection_dialog.h"

// The choice among the variables of one event's device, in a dialog and for viewers. `mask` holds
// the kinds of use that are asked for.

class CDlgSelectVarEventsVariables : public SelectionDialog {
 public:
  // See SelectionDialog for the names; `maximum` 0 is any number.
  CDlgSelectVarEventsVariables(CWnd* parent, QDDriver* driver, std::list<QDWString>& names,
                               int mask, int maximum);

  // -1, without a window, when no variable is of those kinds.
  int DoModal() override;
  bool OnInitDialog() override;

 private:
  void AddPages() override;
};

class QDSelectionXmlCreatorEventsVariables {
 public:
  QDSelectionXmlCreatorEventsVariables(QDDriver* driver, const QDDriverLayoutMetrics* metrics)
      : driver_(driver), metrics_(metrics) {}

  // `xml` becomes the document "varsSelection". The tariff may be empty. Always true.
  bool CreateSelection(QDString& xml, uint32_t mask, const QDWString& tariff) const;

 private:
  QDDriver* driver_;
  const QDDriverLayoutMetrics* metrics_;
};
