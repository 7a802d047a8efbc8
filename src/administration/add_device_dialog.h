#pragma once

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"
#include "toolsmfc/arrange.h"

// The first step of adding a driver: a link for each type that fits the place. IDOK has written the
// type into the new node, with what goes with it.
class QDDlgDeviceSystemAddDevice : public CDialog {
 public:
  // For a device below that driver; null: for a driver at the top.
  QDDlgDeviceSystemAddDevice(CWnd* parent, XmlNode* node, XmlNode* parent_driver);
  // At the top. `connections_only` offers only what can hold devices.
  QDDlgDeviceSystemAddDevice(CWnd* parent, XmlNode* node, bool connections_only);

  bool OnInitDialog() override;
  void OnOK() override {}

 private:
  bool IsOffered(const wchar_t* type) const;
  std::vector<int> LinksOf(int box) const;
  ui::Cell MakeFamilyBox(int box);
  void LayoutFamilies();
  bool HasRoomFor(const wchar_t* type);
  void OnDriverLink(int id);

  XmlNode* const node_;
  const XmlNode* const parent_driver_;
  bool connections_only_ = false;
};
