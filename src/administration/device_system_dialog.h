#pragma once

#include <set>

#include "administration/lists_dialog.h"
#include "toolsmfc/keeps_changes.h"

// The editor of connections and devices: the drivers at the top on the left, the devices below the
// selected one on the right. It changes "CommSystem" and "DeviceGroups" of a copy of the main
// configuration; IDOK means that it has.
class QDDlgDeviceSystemCfg : public KeepsChanges<QDListsDialog> {
 public:
  // It opens on the driver of the id `selected`, if there is one.
  QDDlgDeviceSystemCfg(CWnd* parent, XmlNode* root, const wchar_t* selected = L"");

  bool OnInitDialog() override;

  // The ids of the drivers at the top whose dialog was left with OK: who does so wants the line to
  // be checked, whatever has changed.
  const std::set<QDWString>& ConfirmedLines() const { return confirmed_lines_; }

 private:
  bool HasChanges() const override { return IsModified(); }
  XmlNode* SelectedParent() const;
  // Selects the changed driver, if any, or the row that was selected.
  void FillParentList(const XmlNode* changed);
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
  void ParentsChanged(const XmlNode* changed);
  // Names the selected ones of that list.
  bool AskToRemove(int list, const QDWString& rest);
  // The device that was added or changed stays selected; null for any other change.
  void ChildrenChanged(const XmlNode* changed);

  XmlNode* const root_;
  const QDWString selected_;
  XmlNode* drop_target_ = nullptr;
  std::set<QDWString> confirmed_lines_;
};
