#pragma once

#include "events/ui/editor_dialog.h"
#include "toolsmfc/keeps_changes.h"

// All time tables of the installation: adds, modifies, deletes, copies and pastes them.
class QDDlgTimeTableSetup : public KeepsChanges<QDEventEditor> {
 public:
  QDDlgTimeTableSetup(CWnd* parent, XmlDocument* time_tables);
  bool OnInitDialog() override;

 private:
  bool HasChanges() const override { return IsModified(); }
  XmlNode& Group(int kind) const { return NodeOrNew(tables_, kTimeTableElements[kind].group); }
  void UpdateList();
  void OnAdd();
  void OnModify();
  void OnDelete();
  void PasteFromClipboard(const XmlNode& pasted);
  bool Edit(int kind, XmlNode& table, XmlNode& group);
  void ShowEdited(const XmlNode* table);

  XmlNode& tables_;
  ElementList list_;
};

// Asks which kind of time table is to be made.
class QDDlgTimeTableWizzard : public CDialog {
 public:
  explicit QDDlgTimeTableWizzard(CWnd* parent);
  bool OnInitDialog() override;
  void OnOK() override {}  // only a link chooses
  TimeTableKind Kind() const { return kind_; }

 private:
  void OnLink(int id);

  TimeTableKind kind_ = kDayTable;
};
