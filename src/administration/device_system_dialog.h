#pragma once

#include "administration/lists_dialog.h"

// The editor of connections and devices: the drivers at the top on the left, the devices below the
// selected one on the right. It changes "CommSystem" and "DeviceGroups" of a copy of the main
// configuration; IDOK means that it has.
class QDDlgDeviceSystemCfg : public QDListsDialog {
 public:
  // It opens on the driver of the id `selected`, if there is one.
  QDDlgDeviceSystemCfg(CWnd* parent, XmlNode* root, const wchar_t* selected = L"");

  bool OnInitDialog() override;

 private:
  XmlNode* SelectedParent() const;
  void FillParentList();
  void FillChildList();
  void Select(const wchar_t* id);
  void UpdateChildButtons();

  void OnAddParent();
  void OnModifyParent();
  void OnRemoveParents();
  void OnAddChild();
  void OnModifyChild();
  void OnRemoveChildren();
  void OnDragChildren();
  void ParentsChanged();
  void ChildrenChanged(bool changed);

  XmlNode* const root_;
  const QDWString selected_;
  XmlNode* drop_target_ = nullptr;
};
