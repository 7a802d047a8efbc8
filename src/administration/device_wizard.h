#pragma once

#include "administration/lists_dialog.h"

// Leads a new user to the first devices: a driver at the top, or a device on a connection, which
// may be a free serial port. It changes a copy of the main configuration; IDOK means that it has.
class QDDlgDeviceSystemWizzard : public QDListsDialog {
 public:
  QDDlgDeviceSystemWizzard(CWnd* parent, XmlNode* root);

  bool OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;

 private:
  enum Page { kFirstPage, kConnectionPage };
  // A row of the connection page: a driver, or a free port, or neither, for a new connection.
  struct Entry {
    QDWString name;
    XmlNode* driver = nullptr;
    int port = 0;
  };

  void SetPage(Page page);
  void UpdateOkButton();
  void FindEntries();
  void OnAddParent();
  void OnAddChild();
  XmlNode* GetParentDriver(const Entry& entry);
  void AddChildDevice();
  void GoOn(bool added);

  XmlNode* const root_;
  Page page_ = kFirstPage;
  std::vector<Entry> entries_;
};
