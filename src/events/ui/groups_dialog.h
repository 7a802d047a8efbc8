#pragma once

#include "events/ui/editor_dialog.h"
#include "toolsmfc/keeps_changes.h"

// The groups of events, beside the events of the selected one.
class QDEDlgEventGroupsCfg : public KeepsChanges<QDEventEditor> {
 public:
  QDEDlgEventGroupsCfg(CWnd* parent, XmlDocument* events);
  bool OnInitDialog() override;

 private:
  bool HasChanges() const override { return IsModified(); }
  // Null unless exactly one is selected.
  const XmlNode* SelectedGroup() const;
  void UpdateList();
  void UpdateEventList();
  void UpdateButtons() override;
  bool Edit(XmlNode& group, const XmlNode& groups);
  void ShowEdited(const XmlNode* group);
  void OnAdd();
  void OnModify();
  void OnDelete();
  void OnAddEvent();
  void OnDeleteEvent();

  XmlNode& groups_;
  XmlNode& events_;
  ElementList groups_list_{ElementList::kByHeader, kEventGroupPicture};
  ElementList events_list_{ElementList::kAscending, kEventPicture};
};

// The name of a group, which lies among `groups`.
class QDDlgEventNewModifyGroup : public QDEventEditor {
 public:
  QDDlgEventNewModifyGroup(CWnd* parent, XmlNode* group, const XmlNode* groups);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  XmlNode& group_;
  const XmlNode& groups_;
};
