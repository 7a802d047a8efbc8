#pragma once

#include "events/ui/editor_dialog.h"
#include "toolsmfc/keeps_changes.h"

// The dialogs of single actions. `transition` holds the action and the others of its moment. The
// parent answers WM_WORK_ANNOTATION_WIZZARD.

// A program, and its parameters.
class QDEDlgEventActionShellExecuteCfg : public QDEventEditor {
 public:
  QDEDlgEventActionShellExecuteCfg(CWnd* parent, XmlNode* action, const XmlNode* transition);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void OnBrowse();
  void OnArgument();

  XmlNode& action_;
  const XmlNode& transition_;
};

// A mail, and its recipients.
class QDEDlgEventActionsMailCfg : public KeepsChanges<QDEventEditor> {
 public:
  QDEDlgEventActionsMailCfg(CWnd* parent, XmlNode* mail);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool HasChanges() const override;
  void UpdateList();
  void OnAdd() { EditAddress(nullptr); }
  void OnModify() { EditAddress(list_.OnlySelected()->element); }
  void EditAddress(XmlNode* recipient);
  void OnDelete();
  void OnArgument();

  XmlNode& mail_;
  ElementList list_{ElementList::kAscending};
};

// One recipient.
class QDEDlgEventActionsMailNewModifyAddressCfg : public QDEventEditor {
 public:
  QDEDlgEventActionsMailNewModifyAddressCfg(CWnd* parent, const QDWString& address);
  bool OnInitDialog() override;
  void OnOK() override;
  const QDWString& Address() const { return address_; }

 private:
  QDWString address_;
};

// The screen or the report, as the action's tag says, out of those that the web server lists.
class QDEDlgEventActionsScreenReportCfg : public QDEventEditor {
 public:
  QDEDlgEventActionsScreenReportCfg(CWnd* parent, XmlNode* action, const XmlNode* transition);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool IsShownByAnother(const QDWString& name) const;

  XmlNode& action_;
  const XmlNode& transition_;
  ElementList list_{ElementList::kAscending};
};
