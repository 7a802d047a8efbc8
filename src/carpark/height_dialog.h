#pragma once

#include "carpark/height_ctrl.h"
#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"
#include "tools/xml/xml_document.h"

// Tells a sensor, or all of a group, how high they hang. The groups come from the program's own web
// server. Nothing is saved.
class QDDlgSensorsHeightSetup : public CDialog {
 public:
  enum { kTree = 5400, kSend = 5401, kHeight = 8110 };

  explicit QDDlgSensorsHeightSetup(CWnd* parent);
  bool OnInitDialog() override;
  void OnOK() override {}  // there is only Close

 private:
  CTreeCtrl& Tree() const { return Item<CTreeCtrl>(kTree); }
  void UpdateTree();
  // Adds the members of a group below its item; false when no sensor is among them.
  bool GroupToTree(const XmlNode& group, HTREEITEM item);
  // Breadth first, each once.
  std::vector<QDWString> SelectedSensors() const;
  void UpdateButtons() { EnableDlgItem(kSend, !SelectedSensors().empty()); }
  void OnSelchangedTree();
  void OnBnClickedDshsSend();

  QDParkingHeightCtrl height_;
};
