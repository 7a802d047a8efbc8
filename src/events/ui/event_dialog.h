#pragma once

#include <array>

#include "events/ui/actions_page.h"
#include "events/ui/annotation_wizards.h"
#include "toolsmfc/keeps_changes.h"

// One event, on four tabs. A wrong name is refused; for a doubtful formula or action the user is
// asked whether to keep it.
class QDEDlgEventCfg : public KeepsChanges<QDEventEditor> {
 public:
  // `events` holds the event and all others. `groups` and the root of the time tables, which may be
  // null, are only read.
  QDEDlgEventCfg(CWnd* parent, XmlNode* event, const XmlNode* events, const XmlNode* groups,
                 const XmlNode* time_tables);

  bool OnInitDialog() override;
  void OnOK() override;
  void OnSize(int width, int height) override;
  void ShowPageOf(int id) override;

  QDEDlgEventActionsCfg& Page(ActionSide side, EventMoment moment) { return pages_[side][moment]; }

 protected:
  bool HasChanges() const override;

 private:
  enum Tab { kGeneralTab, kAdvancedTab, kActionsTab, kClientActionsTab };

  void InitializeFields();
  void InitializeTimeTable();
  void InitializeActionsTab();
  void UpdateActionsTab();
  void SelectTab(int tab);
  // Shows the controls of the chosen tab, and of its actions the chosen moment.
  void UpdateTab();
  void Layout();

  void OnEditchangeCondition(int field);
  void OnEnableConditionStop();
  void OnWizzard(int button);
  void UpdateButtons() override;

  // Both are numbered as the codes of annotations count them.
  ElementList::Rows GroupRows() const;
  ElementList::Rows ArgumentRows() const;
  void OnAddGroup();
  void OnDeleteGroup();
  bool EditArgument(XmlNode& argument, const XmlNode& arguments);
  void ShowEditedArgument(const XmlNode* argument);
  void OnAddAnnotationArgument();
  void OnModifyAnnotationArgument();
  void OnDeleteAnnotationArgument();
  void OnAnnotationWizzard();
  // See WM_WORK_ANNOTATION_WIZZARD.
  int AnnotationWizzard(AnnotationText& text);

  bool IsValid();
  bool IsValidName();
  bool IsFilledOn(Tab tab, int field, int text);
  bool IsValidCondition(int field, int empty_text, int question);
  bool IsValidArguments();
  bool IsValidActions();
  // What the fields, boxes and the time table say.
  std::vector<QDWString> Shown() const;
  void UpdateCfg();

  XmlNode& event_;
  const XmlNode& events_;
  const XmlNode& groups_;
  const XmlNode* const time_tables_;
  ElementList groups_list_{ElementList::kNumbered};
  ElementList arguments_list_{ElementList::kNumbered};
  std::array<std::array<QDEDlgEventActionsCfg, kEventMoments>, kActionSides> pages_;
  ui::Arrangement tab_layout_;  // of the chosen one
  std::vector<QDWString> first_shown_;
};
