#include "plugins/common/map_editor.h"

#include <set>

#include "core/ui/wait_behind.h"
#include "platform/system/threads.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "system/device_pasts.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/image_button.h"
#include "usrsupport/device_setups.h"

using namespace ui;

namespace {

enum { kInformation = 5000, kNameLabel, kName, kDescriptionLabel, kDescription, kListFrame };

constexpr Control kControls[] = {
    {kInformation, kGroupBox, Text(282)},   {kNameLabel, kLabel, Text(290)}, {kName, kLabel},
    {kDescriptionLabel, kLabel, Text(284)}, {kDescription, kLabel},
};
constexpr Template kEditor{{450, 350}, kSizingFrame, kControls};

std::vector<XmlNode*> VariablesOf(XmlNode* map) {
  return ChildrenAt(map, L"variables", L"variable");
}

int CodeOf(const XmlNode& variable) { return ReadInt(variable.Value(L"varCode")); }

}  // namespace

MapEditor::MapEditor(const OptionsCall& call, const Model& model)
    : KeepsChanges(kEditor, call.parent),
      device_(call.device),
      node_(*call.node),
      model_(model),
      rows_(model.lists.size()) {
  for (size_t list = 0; list < rows_.size(); ++list) {
    const int variables = IdOf(kVariables, list);
    OnItem(variables, &MapEditor::OnSelection);
    On(Event::kHeader, variables, &MapEditor::OnHeader);
    On(Event::kKey, variables, &MapEditor::OnListKey);
    OnDoubleClick(variables, &MapEditor::OnModifyVariable);
    OnClick(IdOf(kAdd, list), &MapEditor::OnAddVariable);
    OnClick(IdOf(kModify, list), &MapEditor::OnModifyVariable);
    OnClick(IdOf(kDelete, list), &MapEditor::OnDeleteVariables);
  }
  OnClick(kSaveMap, &MapEditor::OnSaveMap);
  OnClick(kLoadMap, &MapEditor::OnLoadMap);
}

int MapEditor::DoModal() {
  working_.Create(L"main");
  if (!ReadDriver(*working_.Root()->NewChild(L"variables"))) {
    AfxMessageBox(330_text, MB_OK, Owner());
    return IDCANCEL;
  }
  past_codes_ = HistoryCodes(node_);
  last_code_ = std::max(HighestCode(node_), 1);
  // It may have the files of an earlier device, of whose values nothing is known any more: then it
  // begins with a code that nobody had, unless a map brings theirs.
  if (HighestCode(node_) == 0 && HasDeviceFiles(node_)) {
    last_code_ = static_cast<int>(QDDateTime::UTC().Seconds() / 60);
  }
  return CDialog::DoModal();
}

bool MapEditor::OnInitDialog() {
  const QDWString type = QDMeridaneSetup::Get().DriverName(device_.Class());
  SetWindowText(QDFormat(QDLoadString(523).Text(), type.Text()));
  SetDlgItemText(kName, device_.Name());
  SetDlgItemText(kDescription, node_.Value(L"Description"));

  std::vector<Cell> cells{Box(kInformation, {Row{LabelAbove(kNameLabel, kName),
                                                 LabelAbove(kDescriptionLabel, kDescription)}})};
  for (size_t list = 0; list < rows_.size(); ++list) cells.push_back(AddList(list));
  AddControl({kLoadMap, kImageButton, Text(34305), {.image = model_.library.load_picture}});
  AddControl({kSaveMap, kImageButton, Text(34306), {.image = model_.library.save_picture}});
  cells.insert(cells.end(), {AddSettings(Put(kLoadMap), Put(kSaveMap)), OkCancel()});
  AddControl({IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}});
  AddControl({IDCANCEL, kImageButton, Text(312), {.image = 72}});

  for (size_t list = 0; list < rows_.size(); ++list) FillList(list);
  ShowSettings(node_);
  layout_ = Column(std::move(cells));
  Layout();
  return true;
}

Cell MapEditor::AddList(size_t list) {
  const List& table = model_.lists[list];
  const auto add = [&](int first_list_id, Kind kind, Caption text, const Traits& traits) {
    AddControl({IdOf(first_list_id, list), kind, text, traits});
    return Put(IdOf(first_list_id, list));
  };
  add(kListFrame, kGroupBox, Text(table.title), {});
  const Column editing{add(kVariables, kList, {}, {.multiple = true}),
                       Row{add(kAdd, kImageButton, Text(378), {.image = 152}),
                           add(kModify, kImageButton, Text(379), {.image = 84}),
                           add(kDelete, kImageButton, Text(380), {.image = 85})}};
  const Cell details = add(kDetails, kParagraph, {}, {});
  for (const ListColumn& column : table.columns) {
    ListControl(list).InsertColumn(-1, QDLoadString(column.title), 0);
  }
  return Box(IdOf(kListFrame, list), {Sized(-table.height, Row{Sized(60, editing), details})});
}

Cell MapEditor::AddSettings(const Cell& load, const Cell& save) { return Row{load, save}; }

void MapEditor::OnSize(int, int) {
  for (size_t list = 0; list < rows_.size() && GetDlgItem(IdOf(kVariables, list)); ++list) {
    const int tenth = ListControl(list).GetClientRect().Width() / 10;
    int place = 0;
    for (const ListColumn& column : model_.lists[list].columns) {
      ListControl(list).SetColumnWidth(place++, column.tenths * tenth);
    }
  }
}

int MapEditor::IdOf(int first_list_id, size_t list) {
  return first_list_id + kNextList * static_cast<int>(list);
}

size_t MapEditor::ListOf(int id) { return (id - kListFrame) / kNextList; }

CListCtrl& MapEditor::ListControl(size_t list) const {
  return Item<CListCtrl>(IdOf(kVariables, list));
}

void MapEditor::FillList(size_t list) {
  const List& table = model_.lists[list];
  Rows& rows = rows_[list];
  struct Sorted {
    QDWString key, id;
    XmlNode* variable;
  };
  std::vector<Sorted> sorted;
  for (XmlNode* variable : VariablesOf(working_.Root())) {
    if (table.type && variable->Value(L"type") != table.type) continue;
    sorted.push_back({variable->Value(table.columns[rows.sort_column].element),
                      variable->Value(L"id"), variable});
  }
  std::ranges::stable_sort(sorted, [&rows](const Sorted& a, const Sorted& b) {
    int order = CompareNoCase(a.key, b.key);
    if (order == 0) order = CompareNoCase(a.id, b.id);
    return rows.descending ? order > 0 : order < 0;
  });

  CListCtrl& control = ListControl(list);
  control.DeleteAllItems();
  rows.variables.clear();
  for (const Sorted& one : sorted) {
    const int row = control.InsertItem(-1, one.id);
    for (int i = 1; i < std::ssize(table.columns); ++i) {
      control.SetItemText(row, i, one.variable->Value(table.columns[i].element));
    }
    rows.variables.push_back(one.variable);
  }
  UpdateDetails(list);
}

void MapEditor::SelectRow(size_t list, size_t row) {
  if (row >= rows_[list].variables.size()) return;
  ListControl(list).Select(static_cast<int>(row));
  ListControl(list).EnsureVisible(static_cast<int>(row));
}

void MapEditor::ShowChanged(size_t list, const XmlNode* selected) {
  modified_ = true;
  FillList(list);
  const std::vector<XmlNode*>& variables = rows_[list].variables;
  SelectRow(list, std::ranges::find(variables, selected) - variables.begin());
}

void MapEditor::UpdateDetails(size_t list) {
  const int count = ListControl(list).GetSelectedCount();
  EnableDlgItem(IdOf(kModify, list), count == 1);
  EnableDlgItem(IdOf(kDelete, list), count > 0);
  const XmlNode* variable =
      count == 1 ? rows_[list].variables[ListControl(list).GetNextSelected()] : nullptr;
  QDWString text;
  for (const VariableDetail& detail : model_.lists[list].details) {
    if (!text.IsEmpty()) text += L'\n';
    (text += QDLoadString(variable ? detail.label : detail.label_alone)) += L": ";
    if (!variable) continue;
    text += detail.text ? detail.text(*variable, detail.element) : variable->Value(detail.element);
  }
  SetDlgItemText(IdOf(kDetails, list), text);
}

void MapEditor::OnHeader(const Notice& notice) {
  Rows& rows = rows_[ListOf(notice.id)];
  rows.descending = notice.column == rows.sort_column && !rows.descending;
  rows.sort_column = notice.column;
  FillList(ListOf(notice.id));
}

bool MapEditor::OnListKey(const Notice& notice) {
  if (notice.key == VK_INSERT) OnAddVariable(notice.id);
  if (notice.key == VK_DELETE) OnDeleteVariables(notice.id);
  return notice.key == VK_INSERT || notice.key == VK_DELETE;
}

bool MapEditor::OnKeyDown(int key) {
  return (GetFocus() == this && OnListKey({.event = Event::kKey, .id = kVariables, .key = key})) ||
         KeepsChanges::OnKeyDown(key);
}

// Counts round rather than overflow after a map with the highest number there is.
int MapEditor::NewCode() { return last_code_ = static_cast<int>(last_code_ + 1u); }

bool MapEditor::AddVariables(const List& list) {
  XmlNode& variable = *Variables().NewChild(L"variable");
  for (const wchar_t* element : model_.elements) variable.NewChild(element);
  for (const Element& element : list.new_variable) variable.SetValue(element.name, element.text);
  if (!EditVariable(variable)) {
    Variables().RemoveChild(&variable);
    return false;
  }
  const auto past = past_codes_.find(variable.Value(L"id"));
  const bool goes_on = past != past_codes_.end() &&
                       std::ranges::count(VariablesOf(working_.Root()), past->second,
                                          [](auto* present) { return CodeOf(*present); }) == 0;
  variable.SetValue(L"varCode", goes_on ? past->second : NewCode());
  return true;
}

void MapEditor::OnAddVariable(int id) {
  const int before = Variables().Size();
  if (!AddVariables(model_.lists[ListOf(id)])) return;
  const bool added_one = Variables().Size() == before + 1;
  ShowChanged(ListOf(id), added_one ? *Variables().ReverseChildsBegin() : nullptr);
}

void MapEditor::OnModifyVariable(int id) {
  const size_t list = ListOf(id);
  const int row = ListControl(list).GetNextSelected();
  if (row < 0) return;
  XmlNode* variable = rows_[list].variables[row];
  if (EditVariable(*variable)) ShowChanged(list, variable);
}

void MapEditor::OnDeleteVariables(int id) {
  const size_t list = ListOf(id);
  const int first = ListControl(list).GetNextSelected();
  if (first < 0) return;
  SetCursor(Cursor::kWait);
  for (int row = first; row >= 0; row = ListControl(list).GetNextSelected(row)) {
    Variables().RemoveChild(rows_[list].variables[row]);
  }
  ShowChanged(list, nullptr);
  SelectRow(list, std::min<size_t>(first, rows_[list].variables.size() - 1));
  SetCursor(Cursor::kArrow);
}

void MapEditor::OnSaveMap() {
  XmlDocument map;
  map.Create(L"main");
  WriteSettings(*map.Root());
  map.Root()->SetValue(L"lastVarCode", last_code_);
  AppendCopy(*map.Root(), Variables());
  MapFileDialog(this, model_.library, *map.Root(), MapFileDialog::kSave).DoModal();
}

// A variable with the id of one that is or was there goes on with that one's history. Any other
// must not get the past of another.
void MapEditor::TakeCodes(XmlNode& map) {
  const int last_used = HighestCode(node_);
  last_code_ = std::max(last_code_, HighestCode(map));
  std::map<QDWString, int> code_by_id = past_codes_;
  std::set<int> present, given;
  for (const XmlNode* variable : VariablesOf(working_.Root())) {
    present.insert(code_by_id[variable->Value(L"id")] = CodeOf(*variable));
  }
  for (XmlNode* variable : VariablesOf(&map)) {
    const auto namesake = code_by_id.find(variable->Value(L"id"));
    const bool is_new = namesake == code_by_id.end();
    const int code = is_new ? CodeOf(*variable) : namesake->second;
    const bool is_anothers = is_new && (code <= last_used || present.contains(code));
    const bool free = !is_anothers && given.insert(code).second;
    variable->SetValue(L"varCode", free ? code : NewCode());
  }
}

void MapEditor::OnLoadMap() {
  const bool any = std::ranges::any_of(rows_, [](Rows& rows) { return !rows.variables.empty(); });
  if (any && AfxMessageBox(34312_text, MB_YESNO | MB_ICONWARNING, this) != IDYES) return;
  XmlDocument map;
  map.Create(L"main");
  if (MapFileDialog(this, model_.library, *map.Root(), MapFileDialog::kLoad).DoModal() != IDOK) {
    return;
  }
  TakeCodes(*map.Root());
  Variables() = NodeOrNew(*map.Root(), L"variables");
  for (size_t list = 0; list < rows_.size(); ++list) ShowChanged(list, nullptr);
  ShowSettings(*map.Root());
}

void MapEditor::StoreVariables() {
  node_.SetValue(L"lastVarCode", last_code_);
  node_.EraseTag(L"variables");
  XmlNode& stored = *node_.NewChild(L"variables");
  for (const XmlNode* variable : VariablesOf(working_.Root())) {
    XmlNode& copy = *stored.NewChild(L"variable");
    const auto take = [&](const wchar_t* name) {
      copy.NewChild(name)->SetValue(variable->Value(name));
    };
    std::ranges::for_each(model_.elements, take);
    if (IsTrue(copy, L"analog")) std::ranges::for_each(kAnalogElements, take);
  }
  RememberCodes(node_, past_codes_);
}

void MapEditor::Reload() {
  WaitBehind(this, QDLoadString(601), [this](QDProgress&) {
    device_.Stop();
    while (!device_.Stopped()) Sleep(1);
    return true;
  });
  device_.LoadCfg(node_);
  device_.Start();
}

void MapEditor::OnOK() {
  const bool settings_changed = SettingsChanged();
  if (!modified_ && !settings_changed) return EndDialog(IDCANCEL);
  if (modified_) StoreVariables();
  if (settings_changed) WriteSettings(node_);
  Reload();
  // The new variables know nothing of the decimals that the user chose.
  if (const XmlNode* units = FindUnitSetup(device_)) device_.UpdateUserUnits(*units);
  device_.InvalidateDriverGUID();
  EndDialog(IDOK);
}
