#pragma once

#include "events/ui/editor_dialog.h"
#include "toolsmfc/keeps_changes.h"

// All events of the installation: adds, modifies, deletes, copies and pastes them.
class QDEDlgEventsCfg : public KeepsChanges<QDEventEditor> {
 public:
  QDEDlgEventsCfg(CWnd* parent, XmlDocument* events, const XmlDocument* time_tables);
  bool OnInitDialog() override;

 private:
  bool HasChanges() const override { return IsModified(); }
  void UpdateList();
  void OnAdd();
  void OnModify();
  void OnDelete();
  void PasteFromClipboard(const XmlNode& pasted);
  bool Edit(XmlNode& event, const XmlNode& events);
  void ShowEdited(const XmlNode* event);

  const XmlNode& groups_;
  XmlNode& events_;
  const XmlNode& time_tables_;
  ElementList list_;
};
