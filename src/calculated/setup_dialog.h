#pragma once

#include "events/ui/editor_dialog.h"
#include "toolsmfc/keeps_changes.h"

// The editor of calculated variables: their groups, and the variables of the selected one.
//
//   variablesGroups   variablesGroup...: id, name, description, variables
//   variables         variable...: id, name, title, description, units, sampleMode, userDecimals,
//                     value (the formula), isForced
//
// It changes the document in place and marks it dirty. Before each variable's dialog it makes the
// running groups those of the document, so that a formula may use what is not saved yet.
class QDDlgVirtualSetup : public KeepsChanges<QDEventEditor> {
 public:
  enum { kGroups = 6601, kAddGroup, kModifyGroup, kDeleteGroups };
  enum { kVariablesBox = 6605, kVariables, kAddVariable, kModifyVariable, kDeleteVariables };
  enum { kCopyGroups = 1034, kPasteGroups, kCopyVariables, kPasteVariables };

  // The document has a root, and outlives the dialog.
  QDDlgVirtualSetup(CWnd* parent, XmlDocument& document);
  bool OnInitDialog() override;
  void OnOK() override { EndDialog(IDOK); }

 private:
  bool HasChanges() const override { return document_.Dirty(); }
  XmlNode& Root() { return *document_.Root(); }
  XmlNode* SelectedGroup() const;  // the first
  void UpdateGroupsList();
  void UpdateVariablesList();
  void UpdateButtons() override;
  void OnGroupSelection();
  void GroupsChanged();
  void VariablesChanged();
  bool EditVariable(XmlNode& variable, const XmlNode& running);

  void OnDvsGroupAdd();
  void OnDvsGroupModify();
  void OnDvsGroupDelete();
  void OnDvsVarAdd();
  void OnDvsVarModify();
  void OnDvsVarDelete();
  void PasteGroups(const XmlNode& copied);
  void PasteVariables(const XmlNode& copied);

  XmlDocument& document_;
  ElementList groups_{ElementList::kAscending, 0, {50}};
  ElementList variables_{ElementList::kAscending, 0, {25, 25}};
};

// Makes the running groups anew of the root of such a document; null leaves none.
void ResetCalculatedVariables(const XmlNode* root);

// Lets the user edit default.xcal; true when he has changed it and it is saved. Whatever he does,
// afterwards the groups of the file run.
bool EditCalculatedVariables(CWnd* parent);
