#include "events/ui/event_dialog.h"

#include "core/ui/formula_wizard.h"
#include "events/event_system.h"
#include "events/log_names.h"
#include "events/ui/event_checks.h"
#include "events/ui/formula_dialogs.h"
#include "events/ui/select_dialog.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

namespace {

using namespace ui;

enum {
  kNameLabel = 5612,
  kName = 5613,
  kDescription = 5646,
  kDescriptionLabel = 5647,
  kCondition = 5648,
  kConditionWizard = 5649,
  kConditionLabel = 5650,
  kUseStop = 5651,
  kStop = 5652,
  kStopWizard = 5653,
  kStopLabel = 5654,
  kTimeTable = 5655,
  kTimeTableLabel = 5656,
  kNotify = 5657,
  kRecord = 5658,
  kDelayOn = 5659,
  kDelayOff = 5660,
  kRssActivate = 5661,
  kDelayOnLabel = 5662,
  kRssDeactivate = 5663,
  kDelayOffLabel = 5664,
  kRssAcknowledge = 5665,
  kAnnotationWizard = 5667,
  kAddGroup = 5668,
  kDeleteGroup = 5669,
  kGroups = 5670,
  kAnnotation = 5671,
  kAddArgument = 5672,
  kModifyArgument = 5673,
  kDeleteArgument = 5674,
  kArguments = 5675,
  kMainTabs = 5734,
  kAnnotationLabel = 5735,
  kGroupsBox = 5736,
  kArgumentsBox = 5737,
  kRssBox = 5738,
};
constexpr int kMomentTabs[kActionSides] = {5700, 5703};

constexpr Control kFrameControls[] = {
    {kNameLabel, kLabel, Text(355)},
    {kName, kEdit, {}, {.limit = 50}},
    {kMainTabs, kTabs},
};
constexpr Template kDialog{{450, 340}, kMaximiseFrame, kFrameControls};
constexpr int kTabTexts[] = {825_text, 34173_text, 34106_text, 34107_text};

constexpr Control kGeneralControls[] = {
    {kConditionLabel, kLabel},
    {kCondition, kEdit, {}, {.limit = kLongestFormula}},
    WizardButton(kConditionWizard),
    {kUseStop, kCheckBox, Text(33119)},
    {kStopLabel, kLabel},
    {kStop, kEdit, {}, {.limit = kLongestFormula}},
    WizardButton(kStopWizard),
    {kNotify, kCheckBox, Text(32827)},
    {kRecord, kCheckBox, Text(32828)},
    {kGroupsBox, kGroupBox, Text(382)},
    ListOf(kGroups, kNumberedNames),
    AddButton(kAddGroup, 83),
    DeleteButton(kDeleteGroup, 85),
};

Cell GeneralTab() {
  return Column{LabelAbove(kConditionLabel, kCondition, kConditionWizard),
                Put(kUseStop),
                kLabelEditGap,
                LabelAbove(kStopLabel, kStop, kStopWizard),
                Row{Put(kNotify), Put(kRecord)},
                Box(kGroupsBox, {Put(kGroups), Row{Put(kAddGroup), Put(kDeleteGroup)}})};
}

constexpr Traits kSeconds{.limit = 4, .digits = true};
constexpr ListColumn kArgumentColumns[] = {kNumberColumn, {Text(32433)}};
constexpr Control kAdvancedControls[] = {
    {kTimeTableLabel, kLabel, Text(32829)},    {kTimeTable, kComboBox, {}, {.sorted = true}},
    {kDelayOnLabel, kLabel, Text(32802)},      {kDelayOn, kEdit, {}, kSeconds},
    {kDelayOffLabel, kLabel, Text(32803)},     {kDelayOff, kEdit, {}, kSeconds},
    {kDescriptionLabel, kLabel, Text(32795)},  {kDescription, kMultiline, {}, {.limit = 256}},
    {kAnnotationLabel, kLabel, Text(32806)},   {kAnnotation, kEdit, {}, {.limit = 256}},
    WizardButton(kAnnotationWizard),           {kRssBox, kGroupBox, L"Rss"},
    {kRssActivate, kCheckBox, Text(34709)},    {kRssDeactivate, kCheckBox, Text(34710)},
    {kRssAcknowledge, kCheckBox, Text(34711)}, {kArgumentsBox, kGroupBox, Text(32807)},
    ListOf(kArguments, kArgumentColumns),      AddButton(kAddArgument, 83),
    ModifyButton(kModifyArgument, 84),         DeleteButton(kDeleteArgument, 85),
};

Cell AdvancedTab(CWnd& dialog) {
  const Cell times =
      Column{LabelAbove(kTimeTableLabel, kTimeTable), LabelAbove(kDelayOnLabel, kDelayOn),
             LabelAbove(kDelayOffLabel, kDelayOff)};
  const int height = QDLayout::Pixels2Size(ArrangePart(dialog, times).height).cy;
  const Cell buttons = Row{Put(kAddArgument), Put(kModifyArgument), Put(kDeleteArgument)};
  return Column{Sized(height, Row{times, LabelAbove(kDescriptionLabel, kDescription)}),
                LabelAbove(kAnnotationLabel, kAnnotation, kAnnotationWizard),
                Box(kRssBox, {Row{Put(kRssActivate), Put(kRssDeactivate), Put(kRssAcknowledge)}}),
                Box(kArgumentsBox, {Put(kArguments), buttons})};
}

// The values that a field or a box shows as they are, in the order of the file.
struct Setting {
  const wchar_t* tag;
  int id;
  enum { kText, kCount, kSwitch } kind = kText;
};
constexpr Setting kLeadingSettings[] = {
    {L"name", kName}, {L"description", kDescription}, {L"condition", kCondition}};
constexpr Setting kFurtherSettings[] = {
    {L"notify", kNotify, Setting::kSwitch},
    {L"record", kRecord, Setting::kSwitch},
    {L"delayToActivate", kDelayOn, Setting::kCount},
    {L"delayToDeactivate", kDelayOff, Setting::kCount},
    {L"annotation", kAnnotation},
    {L"rssActivate", kRssActivate, Setting::kSwitch},
    {L"rssDeactivate", kRssDeactivate, Setting::kSwitch},
    {L"rssAcknowledge", kRssAcknowledge, Setting::kSwitch},
};

void ShowSetting(CDialog& dialog, const XmlNode& event, const Setting& setting) {
  const QDWString text = event.Value(setting.tag, setting.kind == Setting::kCount ? L"0" : L"");
  if (setting.kind == Setting::kSwitch) return dialog.CheckDlgButton(setting.id, text == L"T");
  dialog.SetDlgItemText(setting.id, text);
}

QDWString SettingText(const CDialog& dialog, const Setting& setting) {
  if (setting.kind != Setting::kSwitch) return dialog.GetDlgItemText(setting.id);
  return TrueOrFalse(dialog.IsDlgButtonChecked(setting.id));
}

QDWString ConditionStatus(const QDWString& text) {
  if (text.IsEmpty()) return QDLoadString(32449_text);
  const TriedFormula condition(text);
  if (condition.analysed != kBooleanOperand) return condition.SyntaxErrorText();
  if (condition.code != 0) return condition.ErrorText();
  if (condition.type != kBooleanOperand) return QDLoadString(32485_text);
  return QDLoadString(condition.value != 0 ? 32486_text : 32487_text);
}

// Where the pages of a tab control lie in its dialog.
RECT PageRoom(const CWnd& dialog, int id) {
  const auto& tabs = dialog.Item<CTabCtrl>(id);
  const RECT place = tabs.GetRectIn(dialog);
  RECT room = tabs.PageRect();
  room.Offset(place.left, place.top);
  return room;
}

}  // namespace

QDEDlgEventCfg::QDEDlgEventCfg(CWnd* parent, XmlNode* event, const XmlNode* events,
                               const XmlNode* groups, const XmlNode* time_tables)
    : KeepsChanges(kDialog, parent),
      event_(*event),
      events_(*events),
      groups_(*groups),
      time_tables_(time_tables) {
  using Self = QDEDlgEventCfg;
  BindList(kGroups, groups_list_, {kAddGroup, &Self::OnAddGroup}, {},
           {kDeleteGroup, &Self::OnDeleteGroup});
  BindList(kArguments, arguments_list_, {kAddArgument, &Self::OnAddAnnotationArgument},
           {kModifyArgument, &Self::OnModifyAnnotationArgument},
           {kDeleteArgument, &Self::OnDeleteAnnotationArgument});
  for (const int field : {kCondition, kStop}) OnChange(field, &Self::OnEditchangeCondition);
  for (const int button : {kConditionWizard, kStopWizard}) OnClick(button, &Self::OnWizzard);
  for (const int tabs : {int{kMainTabs}, kMomentTabs[0], kMomentTabs[1]}) {
    OnSelect(tabs, &Self::UpdateTab);
  }
  OnClick(kUseStop, &Self::OnEnableConditionStop);
  OnClick(kNotify, &Self::UpdateActionsTab);
  OnClick(kAnnotationWizard, &Self::OnAnnotationWizzard);
  OnMessage(WM_WORK_ANNOTATION_WIZZARD, [this](WPARAM text, LPARAM) {
    return AnnotationWizzard(*reinterpret_cast<AnnotationText*>(text));
  });
}

bool QDEDlgEventCfg::OnInitDialog() {
  SetTitle(event_, L"name", 32793_text, 32794_text);
  for (const Control& control : kGeneralControls) AddControl(control);
  for (const Control& control : kAdvancedControls) AddControl(control);
  InitializeActionsTab();
  AddControl(kOkButton);
  AddControl(kCancelButton);
  InitializeFields();
  auto& tabs = Item<CTabCtrl>(kMainTabs);
  for (const int text : kTabTexts) tabs.InsertItem(tabs.GetItemCount(), QDLoadString(text));
  ArrangeAtLeast(Column{LabelAbove(kNameLabel, kName), Put(kMainTabs), OkCancel()});
  UpdateActionsTab();
  first_shown_ = Shown();
  return true;
}

void QDEDlgEventCfg::InitializeFields() {
  for (const Setting& setting : kLeadingSettings) ShowSetting(*this, event_, setting);
  for (const Setting& setting : kFurtherSettings) ShowSetting(*this, event_, setting);
  CheckDlgButton(kUseStop, event_.Node(L"conditionStop") != nullptr);
  SetDlgItemText(kStop, event_.Value(L"conditionStop"));
  for (const int field : {kCondition, kStop}) OnEditchangeCondition(field);
  OnEnableConditionStop();
  InitializeTimeTable();
  groups_list_.Show(GroupRows());
  arguments_list_.Show(ArgumentRows());
}

void QDEDlgEventCfg::InitializeTimeTable() {
  CImageList pictures;
  pictures.Add(CBitmap::Load(kTimeTablePictures));
  auto& list = Item<CComboBox>(kTimeTable);
  list.AddString(QDLoadString(32830_text));
  for (int kind = 0; kind < kTimeTableKinds; ++kind) {
    for (const XmlNode* table : ChildrenAt(time_tables_, kTimeTableElements[kind].group)) {
      const int item = list.AddString(table->Value(L"name"), reinterpret_cast<LPARAM>(table));
      list.SetItemImage(item, pictures.Image(kind));
    }
  }
  const XmlNode* chosen =
      time_tables_ ? FindTimeTable(*time_tables_, event_.Value(L"timeTable")) : nullptr;
  list.SetCurSel(list.FindItemData(reinterpret_cast<LPARAM>(chosen)));
}

void QDEDlgEventCfg::InitializeActionsTab() {
  for (const ActionSide side : {kServerActions, kClientActions}) {
    AddControl({kMomentTabs[side], kTabs});
    XmlNode& moments = NodeOrNew(event_, kSideElements[side].tag);
    for (int moment = 0; moment < kEventMoments; ++moment) {
      pages_[side][moment].Setup(EventMoment(moment),
                                 &NodeOrNew(moments, kMomentElements[moment].tag),
                                 side == kClientActions);
      pages_[side][moment].Create(this);
    }
  }
}

void QDEDlgEventCfg::UpdateActionsTab() {
  const int count = IsDlgButtonChecked(kNotify) ? kEventMoments : kOnAcknowledge;
  for (const int id : kMomentTabs) {
    auto& tabs = Item<CTabCtrl>(id);
    const int chosen = std::max(tabs.GetCurSel(), 0);
    tabs.DeleteAllItems();
    for (int moment = 0; moment < count; ++moment) {
      tabs.InsertItem(moment, QDLoadString(kMomentElements[moment].text));
    }
    tabs.SetCurSel(chosen < count ? chosen : 0);
  }
  UpdateTab();
}

void QDEDlgEventCfg::SelectTab(int tab) {
  Item<CTabCtrl>(kMainTabs).SetCurSel(tab);
  UpdateTab();
}

// Asked for numbers only: the delays.
void QDEDlgEventCfg::ShowPageOf(int) { SelectTab(kAdvancedTab); }

void QDEDlgEventCfg::UpdateTab() {
  const int tab = Item<CTabCtrl>(kMainTabs).GetCurSel();
  for (const Control& control : kGeneralControls) {
    ShowDlgItem(control.ids.first, tab == kGeneralTab);
  }
  for (const Control& control : kAdvancedControls) {
    ShowDlgItem(control.ids.first, tab == kAdvancedTab);
  }
  if (!QDEventSystem::Get().GetRssActive()) {
    for (const int id : {kRssBox, kRssActivate, kRssDeactivate, kRssAcknowledge}) {
      ShowDlgItem(id, false);
    }
  }
  if (!IsDlgButtonChecked(kNotify)) ShowDlgItem(kRssAcknowledge, false);
  for (int side = 0; side < kActionSides; ++side) {
    auto& moments = Item<CTabCtrl>(kMomentTabs[side]);
    moments.ShowWindow(tab == kActionsTab + side);
    for (int moment = 0; moment < kEventMoments; ++moment) {
      pages_[side][moment].ShowWindow(tab == kActionsTab + side && moment == moments.GetCurSel());
    }
  }
  tab_layout_ = ArrangePart(*this, tab == kGeneralTab    ? GeneralTab()
                                   : tab == kAdvancedTab ? AdvancedTab(*this)
                                                         : Put(kMomentTabs[tab - kActionsTab]));
  Layout();
}

void QDEDlgEventCfg::OnSize(int width, int height) {
  QDEventEditor::OnSize(width, height);
  if (tab_layout_.place) Layout();
}

void QDEDlgEventCfg::Layout() {
  RECT room = PageRoom(*this, kMainTabs);
  room.Inflate(-QDLayout::smallGap.cx, -QDLayout::smallGap.cy);
  tab_layout_.place(room);
  for (int side = 0; side < kActionSides; ++side) {
    for (CWnd& page : pages_[side]) {
      if (page.IsWindowVisible()) page.MoveWindow(PageRoom(*this, kMomentTabs[side]));
    }
  }
}

void QDEDlgEventCfg::OnEditchangeCondition(int field) {
  const bool is_stop = field == kStop;
  const QDWString status = ConditionStatus(GetDlgItemText(field));
  SetDlgItemText(is_stop ? kStopLabel : kConditionLabel,
                 WithNote(is_stop ? 33120_text : 32479_text, status));
}

void QDEDlgEventCfg::OnEnableConditionStop() {
  for (const int id : {kStopLabel, kStop, kStopWizard}) {
    EnableDlgItem(id, IsDlgButtonChecked(kUseStop));
  }
}

void QDEDlgEventCfg::OnWizzard(int button) {
  RunFormulaWizard(
      *this, button == kStopWizard ? kStop : kCondition,
      {.flags = kFlagEvent, .kinds = CDlgWizzard::kWithoutFormulas, .condition = true});
}

// A group that no longer exists has no row, but its number is not given to another one.
ElementList::Rows QDEDlgEventCfg::GroupRows() const {
  ElementList::Rows rows;
  int number = 0;
  for (XmlNode* membership : ChildrenAt(&event_, L"eventsGroups")) {
    ++number;
    if (const XmlNode* group = ChildWith(groups_, L"id", membership->Value())) {
      rows.push_back({membership, {group->Value(L"name")}, 0, number});
    }
  }
  return rows;
}

void QDEDlgEventCfg::UpdateButtons() {
  QDEventEditor::UpdateButtons();
  EnableDlgItem(kAddGroup, std::any_of(groups_.ChildsBegin(), groups_.ChildsEnd(),
                                       [this](auto* group) { return !IsInGroup(event_, *group); }));
}

void QDEDlgEventCfg::OnAddGroup() {
  std::list<QDWString> names;
  for (const XmlNode* group : groups_.Childs()) {
    if (!IsInGroup(event_, *group)) names.push_back(group->Value(L"name"));
  }
  if (QDDlgSelect(this, names, QDDlgSelect::kEventsGroups).DoModal() != IDOK) return;
  for (const QDWString& name : names) {
    if (const XmlNode* group = ChildWith(groups_, L"name", name)) AddToGroup(event_, *group);
  }
  modified_ = true;
  groups_list_.Show(GroupRows());
}

void QDEDlgEventCfg::OnDeleteGroup() {
  if (RemoveSelected(groups_list_, *event_.Node(L"eventsGroups"), 32788_text)) {
    groups_list_.Show(GroupRows());
  }
}

ElementList::Rows QDEDlgEventCfg::ArgumentRows() const {
  ElementList::Rows rows;
  int number = 0;
  for (XmlNode* argument : ChildrenAt(&event_, L"arguments")) {
    rows.push_back({argument, {argument->Value(L"value")}, 0, ++number});
  }
  return rows;
}

bool QDEDlgEventCfg::EditArgument(XmlNode& argument, const XmlNode&) {
  return QDEDlgEventArgumentCfg(this, &argument).DoModal() == IDOK;
}

void QDEDlgEventCfg::ShowEditedArgument(const XmlNode* argument) {
  if (!argument) return;
  modified_ = true;
  arguments_list_.Show(ArgumentRows());
}

void QDEDlgEventCfg::OnAddAnnotationArgument() {
  ShowEditedArgument(AddElement(NodeOrNew(event_, L"arguments"), L"argument",
                                std::bind_front(&QDEDlgEventCfg::EditArgument, this)));
}

void QDEDlgEventCfg::OnModifyAnnotationArgument() {
  ShowEditedArgument(ModifyElement(*event_.Node(L"arguments"),
                                   *arguments_list_.OnlySelected()->element,
                                   std::bind_front(&QDEDlgEventCfg::EditArgument, this)));
}

void QDEDlgEventCfg::OnDeleteAnnotationArgument() {
  if (RemoveSelected(arguments_list_, *event_.Node(L"arguments"), 32808_text)) {
    arguments_list_.Show(ArgumentRows());
  }
}

void QDEDlgEventCfg::OnAnnotationWizzard() { InsertAnnotationCode(*this, kAnnotation, *this); }

int QDEDlgEventCfg::AnnotationWizzard(AnnotationText& text) {
  using Wizard = QDEDlgAnnotationWizzard;
  using Selection = QDEDlgAnnotationSelectWizzard;
  Wizard wizard(this, IsDlgButtonChecked(kUseStop), text);
  if (wizard.DoModal() != IDOK) return -1;
  int number = 0;
  if (const bool is_group = wizard.Chosen() == Wizard::kGroup;
      is_group || wizard.Chosen() == Wizard::kArgument) {
    Selection selection(this, is_group ? GroupRows() : ArgumentRows(),
                        is_group ? Selection::kGroups : Selection::kArguments);
    if (selection.DoModal() != IDOK) return -1;
    number = selection.Result();
  }
  const QDWString code = wizard.Code(number);
  text.text = text.With(code);
  return code.GetLength();
}

std::vector<QDWString> QDEDlgEventCfg::Shown() const {
  std::vector<QDWString> texts{TrueOrFalse(IsDlgButtonChecked(kUseStop)), GetDlgItemText(kStop),
                               GetDlgItemText(kTimeTable)};
  for (const Setting& setting : kLeadingSettings) texts.push_back(SettingText(*this, setting));
  for (const Setting& setting : kFurtherSettings) texts.push_back(SettingText(*this, setting));
  return texts;
}

bool QDEDlgEventCfg::HasChanges() const {
  return modified_ || Shown() != first_shown_ || std::ranges::any_of(pages_, [](const auto& side) {
           return std::ranges::any_of(side, &QDEventEditor::IsModified);
         });
}

void QDEDlgEventCfg::OnOK() {
  if (!IsValid()) return;
  modified_ = HasChanges();
  UpdateCfg();
  QDEventEditor::OnOK();
}

bool QDEDlgEventCfg::IsValid() {
  return IsValidName() && IsFilledOn(kAdvancedTab, kDelayOn, 32804_text) &&
         IsFilledOn(kAdvancedTab, kDelayOff, 32805_text) &&
         IsValidCondition(kCondition, 32813_text, 32798_text) &&
         (!IsDlgButtonChecked(kUseStop) || IsValidCondition(kStop, 33122_text, 33123_text)) &&
         IsValidArguments() && IsValidActions();
}

// Names that differ only in case share a log file: a new name must not be one of these.
bool QDEDlgEventCfg::IsValidName() {
  const QDWString name = GetDlgItemText(kName);
  const bool is_new = name != event_.Value(L"name");
  const auto is_its = [&](const XmlNode* other) {
    const QDWString its = other->Value(L"name");
    return other != &event_ && (is_new ? CompareNoCase(its, name) == 0 : its == name);
  };
  const bool is_taken =
      std::any_of(events_.ChildsBegin(), events_.ChildsEnd(), is_its) ||
      (is_new && QDMeridaneSetup::Get().HasParking() && HasEventNamed(L"default.xpark", name));
  return QDEventEditor::IsValidName(kName, 32797_text, is_taken, 32796_text);
}

bool QDEDlgEventCfg::IsFilledOn(Tab tab, int field, int text) {
  if (GetDlgItemText(field).IsEmpty()) SelectTab(tab);
  return IsFilled(field, text);
}

bool QDEDlgEventCfg::IsValidCondition(int field, int empty_text, int question) {
  if (!IsFilledOn(kGeneralTab, field, empty_text)) return false;
  const QDWString fault = ConditionFault(GetDlgItemText(field));
  if (!fault.IsEmpty()) SelectTab(kGeneralTab);
  return IsAccepted(field, question, fault);
}

bool QDEDlgEventCfg::IsValidArguments() {
  return std::ranges::all_of(ArgumentFaults(event_), [this](const QDWString& fault) {
    SelectTab(kAdvancedTab);
    return Confirm(this, QDFormat(L"%s\n\n%s", fault, QDLoadString(32883_text)));
  });
}

bool QDEDlgEventCfg::IsValidActions() {
  for (const ActionFaults& action : FindActionFaults(event_, IsDlgButtonChecked(kNotify))) {
    for (const QDWString& fault : action.faults) {
      if (Confirm(this, action.ActionErrorMsg(fault, true))) continue;
      Item<CTabCtrl>(kMomentTabs[action.side]).SetCurSel(action.moment);
      SelectTab(kActionsTab + int{action.side});
      return false;
    }
  }
  return true;
}

void QDEDlgEventCfg::UpdateCfg() {
  for (const Setting& setting : kLeadingSettings) {
    event_.SetValue(setting.tag, SettingText(*this, setting));
  }
  if (IsDlgButtonChecked(kUseStop)) {
    event_.SetValue(L"conditionStop", GetDlgItemText(kStop));
  } else {
    event_.EraseTag(L"conditionStop");
  }
  const auto& tables = Item<CComboBox>(kTimeTable);
  const auto* table = reinterpret_cast<const XmlNode*>(tables.GetItemData(tables.GetCurSel()));
  Store(event_, L"timeTable", table ? table->Value(L"id") : QDWString());
  if (!table) event_.EraseTag(L"timeTable");
  for (const Setting& setting : kFurtherSettings) {
    event_.SetValue(setting.tag, SettingText(*this, setting));
  }
}
