#pragma once

#include <map>

#include "platform/system/network/opc.h"
#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"

// Lets the user pick a server of this computer, or of one whose address he types into the tree.
class QDDlgSelectOPCServer : public CDialog {
 public:
  enum { kTree = 6515 };

  explicit QDDlgSelectOPCServer(CWnd* parent);
  // After IDOK.
  const QDWString& SelectedUrl() const { return selected_url_; }

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void AddSpecifications(HTREEITEM computer);
  void OnItemExpanding(const ui::Notice& notice);
  bool OnBeginLabelEdit(const ui::Notice& notice) { return notice.node != other_computer_; }
  bool OnEndLabelEdit(const ui::Notice& notice);

  CTreeCtrl tree_;  // an item's data is its specification, or 0
  HTREEITEM local_ = nullptr, other_computer_ = nullptr;
  std::map<HTREEITEM, QDWString> urls_;  // of the servers' items
  QDWString selected_url_;
};

// Lets the user pick an item of a server's address space, which is read branch by branch. When the
// server cannot be reached, a message says so and no dialog opens.
class CDlgAddVarOPCClient : public CDialog {
 public:
  enum { kTree = 6518 };

  CDlgAddVarOPCClient(const wchar_t* server_url, CWnd* parent);
  // After IDOK: the item id of its branch, and its name.
  const QDWString& SelectedGroup() const { return group_; }
  const QDWString& SelectedItem() const { return item_; }

  int DoModal() override;
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void Insert(HTREEITEM parent, const DaAddressSpaceElement& element, const wchar_t* text,
              int image);
  void OnItemExpanding(const ui::Notice& notice);

  const QDWString url_;
  DaSession session_;
  CTreeCtrl tree_;
  std::map<HTREEITEM, DaAddressSpaceElement> elements_;
  QDWString group_, item_;
};
