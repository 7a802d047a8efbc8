#pragma once

#include <map>

#include "platform/ui/dialog.h"
#include "platform/ui/tree_ctrl_ex.h"
#include "remote/http_peer.h"
#include "tools/xml/xml_document.h"

// Lets the user choose a device of another installation, then variables of it. Every request runs
// behind a wait dialog, and a message tells when it fails; without the devices no dialog opens.
class CDlgAddVarMerdan : public CDialog {
 public:
  enum { kTree = 6604 };

  // IDOK appends an element to `variables` for each chosen one that it does not have yet, with a
  // code that `new_code` gives.
  CDlgAddVarMerdan(CWnd* parent, XmlNode& variables, const HttpLogin& login,
                   std::function<int()> new_code);

  int DoModal() override;
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  struct RemoteDevice {
    QDWString id, text;
    bool enabled, visible;
    int image;
  };

  bool Request(const std::vector<QDString>& requests, std::vector<XmlDocument>& answers);
  void LoadDevices();
  void InsertGroup(HTREEITEM parent, const wchar_t* text, const XmlNode* group);
  void InsertDevice(HTREEITEM parent, const RemoteDevice& device);
  void OnItemExpanding(const ui::Notice& notice);
  void OnDblClk(const ui::Notice& notice);
  bool AddVariables(const RemoteDevice& device, const std::vector<QDWString>& names);

  XmlNode& variables_;
  const HttpLogin login_;
  const std::function<int()> new_code_;
  CTreeCtrlEx tree_;
  XmlDocument reply_;                           // devicesSelectionInfo.xml
  std::map<QDWString, RemoteDevice> devices_;   // by their ids
  std::map<HTREEITEM, const XmlNode*> groups_;  // their elements in the reply
  std::map<HTREEITEM, const RemoteDevice*> choices_;
};
