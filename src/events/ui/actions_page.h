#pragma once

#include "events/ui/editor_dialog.h"

// A page of the event's dialog: the actions of one side at one moment. It hands
// WM_WORK_ANNOTATION_WIZZARD on to its parent.
class QDEDlgEventActionsCfg : public QDEventEditor {
 public:
  QDEDlgEventActionsCfg();
  // Before the window is made. The element holds the actions.
  void Setup(EventMoment transition, XmlNode* element, bool is_client);

  bool OnInitDialog() override;

 private:
  void UpdateList();
  void UpdateButtons() override;
  unsigned AllowedKinds() const;
  void OnAdd();
  void OnModify();
  void OnDelete();
  // True when the action is another one afterwards.
  bool Edit(XmlNode& action, const XmlNode& transition);
  bool SelectDevice(XmlNode& action);
  void ShowEdited(const XmlNode* action);

  EventMoment transition_ = kOnActivate;
  XmlNode* element_ = nullptr;
  bool is_client_ = false;
  ElementList list_;
};

// Asks which kind of action is to be made, out of a mask of ActionKind.
class QDEDlgEventActionsWizzard : public CDialog {
 public:
  QDEDlgEventActionsWizzard(CWnd* parent, unsigned allowed_kinds);
  bool OnInitDialog() override;
  void OnOK() override {}  // only a link chooses
  ActionKind Result() const { return result_; }

 private:
  const unsigned allowed_kinds_;
  ActionKind result_ = kForceAction;
};
