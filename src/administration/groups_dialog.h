#pragma once

#include <map>
#include <set>

#include "administration/lists_dialog.h"
#include "toolsmfc/keeps_changes.h"

// The editor of the groups of devices: their tree on the left, the devices of one on the right.
// `groups` is a copy of the node "DeviceGroups", and IDOK means that it has changed; `comm_system`
// is only read.
class CDlgDefineGroups : public KeepsChanges<QDListsDialog> {
 public:
  CDlgDefineGroups(CWnd* parent, XmlNode* groups, const XmlNode* comm_system);

  bool OnInitDialog() override;

 private:
  bool HasChanges() const override { return IsModified(); }
  CTreeCtrl& Tree() const;
  XmlNode* GroupOf(HTREEITEM item) const;
  XmlNode* Current() const;
  void FillGroupTree();
  HTREEITEM InsertGroupItem(XmlNode* group, HTREEITEM parent);
  void FillDeviceList();
  void UpdateButtons();
  bool CanAddGroup() const;
  bool CanRemoveGroup() const;

  HTREEITEM AppendGroup(const XmlNode& group, HTREEITEM parent);
  void DeleteGroup(HTREEITEM item);
  void KeepListed(const std::set<QDWString>& devices, XmlNode& group);
  void AddGroup();
  void RemoveGroup();
  bool RenameGroup(const ui::Notice& notice);
  void AddDevices();
  void RemoveDevices();
  bool OnTreeKey(const ui::Notice& notice);
  void OnTreeMenu(const ui::Notice& notice);

  void DragToGroup(CBitmap picture, std::function<bool(HTREEITEM)> takes,
                   std::function<void(bool copy)> drop);
  void OnDragDevices();
  void OnDragGroup(const ui::Notice& notice);

  XmlNode* const groups_;
  const XmlNode* const comm_system_;
  std::map<QDWString, const XmlNode*> devices_;  // by id
  HTREEITEM drop_target_ = nullptr;
};

// Adds devices that a group does not hold yet; IDOK means that it has.
class CDlgDefineGroupAddDevices : public CDialog {
 public:
  CDlgDefineGroupAddDevices(CWnd* parent, XmlNode* group, const XmlNode* comm_system);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  XmlNode* const group_;
  const XmlNode* const comm_system_;
};
