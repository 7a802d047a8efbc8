#include "calculated/setup_dialog.h"

#include "calculated/element_dialogs.h"
#include "core/ui/edited_document.h"
#include "driversupport/virtual/calculated_variables.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"

using namespace ui;

namespace {

using Setup = QDDlgVirtualSetup;
constexpr int kGroupsBox = 6600;
constexpr wchar_t kGroup[] = L"variablesGroup", kVariable[] = L"variable";

constexpr ListColumn kGroupColumns[] = {{Text(355)}, {Text(284)}};
constexpr ListColumn kVariableColumns[] = {{Text(290)}, {Text(355)}, {Text(284)}};
constexpr Control kControls[] = {
    {kGroupsBox, kGroupBox, Text(34088)},
    ListOf(Setup::kGroups, kGroupColumns),
    AddButton(Setup::kAddGroup, 1629),
    ModifyButton(Setup::kModifyGroup, 1630),
    DeleteButton(Setup::kDeleteGroups, 1631),
    {Setup::kVariablesBox, kGroupBox},
    ListOf(Setup::kVariables, kVariableColumns),
    AddButton(Setup::kAddVariable, 1632),
    ModifyButton(Setup::kModifyVariable, 1633),
    DeleteButton(Setup::kDeleteVariables, 1634),
    kOkButton,
    kCancelButton,
};
constexpr Template kSetupDialog{{740, 320}, kSizingFrame, kControls, Text(34089)};
constexpr SIZE kSmallest{400, 400};

// The selection keeps its place, as far as the list reaches.
void Refill(ElementList& list, const std::vector<XmlNode*>& elements,
            std::initializer_list<const wchar_t*> columns) {
  ElementList::Rows rows;
  for (XmlNode* element : elements) {
    rows.push_back({element, {element->Value(L"name", L"?")}});
    for (const wchar_t* column : columns) rows.back().cells.push_back(element->Value(column));
  }
  const int selected = std::max(list.GetNextSelected(), 0);
  list.Show(std::move(rows));
  list.SelectRow(std::min(selected, list.GetItemCount() - 1));
}

// An element with an id, outside the edited document.
XmlDocument NewElement(const wchar_t* tag) {
  XmlDocument scratch;
  scratch.Create(tag);
  SetNewId(*scratch.Root());
  return scratch;
}

// A text that a sibling has gets "_1", "_2"...
void MakeFree(XmlNode& element, const wchar_t* key, const XmlNode& parent) {
  const auto taken = [&](const QDWString& text) {
    return FindChild(&parent, element.Tag(), key, text, &element) != nullptr;
  };
  if (const QDWString text = element.Value(key); taken(text)) {
    element.SetValue(key, FreeName(text, taken));
  }
}

XmlNode& Paste(XmlNode& parent, const XmlNode& copied) {
  XmlNode& pasted = AppendCopy(parent, copied);
  SetNewId(pasted);
  MakeFree(pasted, L"name", parent);
  return pasted;
}

// Found by its place: files of older releases have ids twice.
XmlDocument Without(const XmlNode& root, const XmlNode& variable) {
  XmlDocument rest(root);
  auto copy = rest.Root()->ChildsBegin();
  for (const XmlNode* group : root.Childs()) {
    const auto variables = ChildrenAt(group, L"variables", kVariable);
    if (const auto at = std::ranges::find(variables, &variable); at != variables.end()) {
      (*copy)->Node(L"variables")->EraseTag(kVariable, static_cast<int>(at - variables.begin()));
    }
    ++copy;
  }
  return rest;
}

}  // namespace

QDDlgVirtualSetup::QDDlgVirtualSetup(CWnd* parent, XmlDocument& document)
    : KeepsChanges(kSetupDialog, parent), document_(document) {
  BindList(kGroups, groups_, {kAddGroup, &Setup::OnDvsGroupAdd},
           {kModifyGroup, &Setup::OnDvsGroupModify}, {kDeleteGroups, &Setup::OnDvsGroupDelete});
  BindList(kVariables, variables_, {kAddVariable, &Setup::OnDvsVarAdd},
           {kModifyVariable, &Setup::OnDvsVarModify}, {kDeleteVariables, &Setup::OnDvsVarDelete});
  BindClipboard(kGroups, groups_, L"calculateVariablesGroupsClipboard",
                [this](const XmlNode& copied) { PasteGroups(copied); },
                {kCopyGroups, kPasteGroups});
  BindClipboard(kVariables, variables_, L"calculateVariablesClipboard",
                [this](const XmlNode& copied) { PasteVariables(copied); },
                {kCopyVariables, kPasteVariables});
  OnItem(kGroups, &Setup::OnGroupSelection);
}

bool QDDlgVirtualSetup::OnInitDialog() {
  const auto box = [](int frame, int list) {
    return Box(frame, {Put(list), Row{Put(list + 1), Put(list + 2), Put(list + 3)}});
  };
  UpdateGroupsList();
  Arrange(*this, Column{Row{Sized(40, box(kGroupsBox, kGroups)), box(kVariablesBox, kVariables)},
                        OkCancel()});
  SetMinimumSize(kSmallest);
  return true;
}

XmlNode* QDDlgVirtualSetup::SelectedGroup() const {
  const int row = groups_.GetNextSelected();
  return row < 0 ? nullptr : groups_.ShownRows()[row].element;
}

void QDDlgVirtualSetup::UpdateGroupsList() {
  Refill(groups_, ChildrenAt(&Root(), L"", kGroup), {L"description"});
}

void QDDlgVirtualSetup::UpdateVariablesList() {
  XmlNode* group = SelectedGroup();
  SetDlgItemText(kVariablesBox,
                 group ? QDFormat(QDLoadString(34090).Text(), group->Value(L"name", L"?").Text())
                       : QDWString());
  Refill(variables_, ChildrenAt(group, L"variables", kVariable), {L"title", L"description"});
}

void QDDlgVirtualSetup::UpdateButtons() {
  QDEventEditor::UpdateButtons();
  const bool one_group = groups_.OnlySelected() != nullptr;
  for (const int id : {kVariables, kAddVariable}) EnableDlgItem(id, one_group);
  if (one_group) return;
  for (const int id : {kModifyVariable, kDeleteVariables}) EnableDlgItem(id, false);
}

void QDDlgVirtualSetup::OnGroupSelection() {
  UpdateVariablesList();
  UpdateButtons();
}

void QDDlgVirtualSetup::GroupsChanged() {
  document_.SetDirty(true);
  UpdateGroupsList();
  groups_.SetFocus();
}

void QDDlgVirtualSetup::VariablesChanged() {
  document_.SetDirty(true);
  UpdateVariablesList();
  variables_.SetFocus();
}

void QDDlgVirtualSetup::OnDvsGroupAdd() {
  XmlDocument group = NewElement(kGroup);
  if (QDDlgVirtualSetupNewModifyGroup(this, *group.Root(), Root()).DoModal() != IDOK) return;
  AppendCopy(Root(), *group.Root());
  GroupsChanged();
}

void QDDlgVirtualSetup::OnDvsGroupModify() {
  if (QDDlgVirtualSetupNewModifyGroup(this, *SelectedGroup(), Root()).DoModal() == IDOK) {
    GroupsChanged();
  }
}

void QDDlgVirtualSetup::OnDvsGroupDelete() {
  const QDWString question = (QDLoadString(34084) += L"\n\n") += QDLoadString(34085);
  if (!Confirm(this, question)) return;
  for (XmlNode* group : groups_.SelectedElements()) Root().RemoveChild(group);
  GroupsChanged();
}

void QDDlgVirtualSetup::PasteGroups(const XmlNode& copied) {
  const auto groups = ChildrenAt(&copied, L"", kGroup);
  for (const XmlNode* group : groups) {
    for (XmlNode* one : ChildrenAt(&Paste(Root(), *group), L"variables", kVariable)) SetNewId(*one);
  }
  if (!groups.empty()) GroupsChanged();
}

bool QDDlgVirtualSetup::EditVariable(XmlNode& variable, const XmlNode& running) {
  ResetCalculatedVariables(&running);
  return QDDlgVirtualSetupNewModifyVariable(this, variable, *SelectedGroup(), Root()).DoModal() ==
         IDOK;
}

void QDDlgVirtualSetup::OnDvsVarAdd() {
  XmlDocument variable = NewElement(kVariable);
  if (!SelectedGroup() || !EditVariable(*variable.Root(), Root())) return;
  AppendCopy(NodeOrNew(*SelectedGroup(), L"variables"), *variable.Root());
  VariablesChanged();
}

void QDDlgVirtualSetup::OnDvsVarModify() {
  XmlNode& variable = *variables_.OnlySelected()->element;
  if (EditVariable(variable, *Without(Root(), variable).Root())) VariablesChanged();
}

void QDDlgVirtualSetup::OnDvsVarDelete() {
  if (RemoveSelected(variables_, *SelectedGroup()->Node(L"variables"), 34091_text)) {
    VariablesChanged();
  }
}

void QDDlgVirtualSetup::PasteVariables(const XmlNode& copied) {
  const auto variables = ChildrenAt(&copied, L"", kVariable);
  if (!SelectedGroup() || variables.empty()) return;
  XmlNode& parent = NodeOrNew(*SelectedGroup(), L"variables");
  for (const XmlNode* variable : variables) MakeFree(Paste(parent, *variable), L"title", parent);
  VariablesChanged();
}

// All are there before the first starts: they may use each other.
void ResetCalculatedVariables(const XmlNode* root) {
  QDCommSystem& devices = QDCommSystem::Get();
  devices.ResetCalculatedVariablesCfg(root);
  for (QDDriver* driver : devices.VirtualDrivers()) {
    if (dynamic_cast<QDDriverVirtualCalculatedVariables*>(driver)) driver->Start();
  }
}

bool EditCalculatedVariables(CWnd* parent) {
  const QDWString path = QDMeridaneSetup::Get().CfgFile(L"default.xcal");
  XmlDocument document;
  if (!LoadForEditing(parent, document, path, L"variablesGroups")) return false;
  bool has_changed = false;
  const auto store = [&](CWnd* asker) {
    has_changed = document.Dirty();
    return !has_changed || SaveEdited(asker, document);
  };
  const bool saved =
      EditUntilStored(
          parent, [&] { return QDDlgVirtualSetup(parent, document).DoModal(); }, store) &&
      has_changed;
  if (!saved) document.Load(path);
  ResetCalculatedVariables(document.Root());
  return saved;
}
