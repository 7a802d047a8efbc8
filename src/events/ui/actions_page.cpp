#include "events/ui/actions_page.h"

#include "core/ui/select_driver.h"
#include "events/ui/action_dialogs.h"
#include "events/ui/annotation_wizards.h"
#include "events/ui/formula_dialogs.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/hyperlink.h"

namespace {

using namespace ui;

enum { kActions = 5702, kAdd = 5704, kModify = 5706, kDelete = 5707, kLinksBox = 5723 };

constexpr ListColumn kColumns[] = {{Text(544)}, {Text(284)}};
constexpr Control kControls[] = {
    ListOf(kActions, kColumns),
    AddButton(kAdd, 83),
    ModifyButton(kModify, 84),
    DeleteButton(kDelete, 85),
};
constexpr Template kPage{{240, 160}, kChildPage, kControls};

// In the order in which they are offered.
constexpr struct Link {
  ActionKind kind;
  int id, text, image;
} kLinks[] = {
    {kForceAction, 5721, 32846_text, 1392},  {kShellExecuteAction, 5722, 32847_text, 1393},
    {kDeviceAction, 5726, 34110_text, 1397}, {kScreenAction, 5724, 34108_text, 1395},
    {kReportAction, 5725, 34109_text, 1396}, {kBeepAction, 5727, 34111_text, 1398},
    {kMailAction, 5728, 34141_text, 1400},
};
constexpr Control kWizardControls[] = {{kLinksBox, kGroupBox, Text(32845)}};
constexpr Template kWizard{{240, 160}, kFixedFrame, kWizardControls, Text(32844)};

// A viewer can show one thing at a time.
constexpr unsigned kShowingActions = kScreenAction | kReportAction | kDeviceAction;

QDWString Description(const XmlNode& action, ActionKind kind) {
  switch (kind) {
    case kForceAction:
      return QDFormat(L"%s = (%s)", action.Value(L"variable"), action.Value(L"value"));
    case kShellExecuteAction:
      return QDFormat(L"%s %s", action.Value(L"command"), action.Value(L"parameter"));
    case kMailAction: {
      std::wstring line(action.Value(L"message").View());
      std::erase(line, L'\r');
      std::ranges::replace(line, L'\n', L' ');
      return QDWString(line);
    }
    case kBeepAction:
      return {};
    default:
      return action.Value(L"name");
  }
}

bool HasSettings(const XmlNode& action) { return KindOfAction(action)->kind != kBeepAction; }

}  // namespace

QDEDlgEventActionsCfg::QDEDlgEventActionsCfg()
    : QDEventEditor(kPage), list_(ElementList::kByHeader, 0, {25}) {
  using Self = QDEDlgEventActionsCfg;
  BindList(kActions, list_, {kAdd, &Self::OnAdd}, {kModify, &Self::OnModify},
           {kDelete, &Self::OnDelete});
  OnMessage(WM_WORK_ANNOTATION_WIZZARD, [this](WPARAM text, LPARAM) {
    return Owner()->SendMessage(WM_WORK_ANNOTATION_WIZZARD, text);
  });
}

void QDEDlgEventActionsCfg::Setup(EventMoment transition, XmlNode* element, bool is_client) {
  transition_ = transition;
  element_ = element;
  is_client_ = is_client;
}

bool QDEDlgEventActionsCfg::OnInitDialog() {
  Arrange(*this, Column{Put(kActions), Row{Put(kAdd), Put(kModify), Put(kDelete)}});
  UpdateList();
  return false;
}

void QDEDlgEventActionsCfg::UpdateList() {
  ElementList::Rows rows;
  for (XmlNode* action : element_->Childs()) {
    if (const ActionElement* kind = KindOfAction(*action)) {
      rows.push_back({action, {QDLoadString(kind->text), Description(*action, kind->kind)}});
    }
  }
  list_.Show(std::move(rows));
}

void QDEDlgEventActionsCfg::UpdateButtons() {
  QDEventEditor::UpdateButtons();
  const ElementList::Row* row = list_.OnlySelected();
  EnableDlgItem(kModify, row && HasSettings(*row->element));
}

// Actions that must not come again each second are not offered while the event is active.
unsigned QDEDlgEventActionsCfg::AllowedKinds() const {
  const bool is_once = transition_ != kWhileActive;
  if (!is_client_) return kForceAction | kShellExecuteAction | (is_once ? +kMailAction : 0);
  const bool shows = std::ranges::any_of(list_.ShownRows(), [](const ElementList::Row& row) {
    return KindOfAction(*row.element)->kind & kShowingActions;
  });
  return kShellExecuteAction | kBeepAction | (is_once && !shows ? kShowingActions : 0);
}

bool QDEDlgEventActionsCfg::Edit(XmlNode& action, const XmlNode& transition) {
  switch (KindOfAction(action)->kind) {
    case kForceAction:
      return QDEDlgEventActionForceCfg(this, &action, &transition).DoModal() == IDOK;
    case kShellExecuteAction:
      return QDEDlgEventActionShellExecuteCfg(this, &action, &transition).DoModal() == IDOK;
    case kScreenAction:
    case kReportAction:
      return QDEDlgEventActionsScreenReportCfg(this, &action, &transition).DoModal() == IDOK;
    case kMailAction:
      return QDEDlgEventActionsMailCfg(this, &action).DoModal() == IDOK;
    case kDeviceAction:
      return SelectDevice(action);
    case kBeepAction:
      break;
  }
  return true;
}

bool QDEDlgEventActionsCfg::SelectDevice(XmlNode& action) {
  QDWString name;
  if (!QDSelectDriver::Select(this, name, {}, false) || name.IsEmpty()) return false;
  action.SetValue(L"name", name);
  return true;
}

void QDEDlgEventActionsCfg::ShowEdited(const XmlNode* action) {
  if (!action) return;
  modified_ = true;
  UpdateList();
}

void QDEDlgEventActionsCfg::OnAdd() {
  QDEDlgEventActionsWizzard wizard(this, AllowedKinds());
  if (wizard.DoModal() != IDOK) return;
  const auto* kind = std::ranges::find(kActionElements, wizard.Result(), &ActionElement::kind);
  ShowEdited(AddElement(*element_, kind->tag, std::bind_front(&QDEDlgEventActionsCfg::Edit, this)));
}

void QDEDlgEventActionsCfg::OnModify() {
  const XmlNode& action = *list_.OnlySelected()->element;
  if (!HasSettings(action)) return;
  ShowEdited(ModifyElement(*element_, action, std::bind_front(&QDEDlgEventActionsCfg::Edit, this)));
}

void QDEDlgEventActionsCfg::OnDelete() {
  if (RemoveSelected(list_, *element_, 32835_text)) UpdateList();
}

QDEDlgEventActionsWizzard::QDEDlgEventActionsWizzard(CWnd* parent, unsigned allowed_kinds)
    : CDialog(kWizard, parent), allowed_kinds_(allowed_kinds) {
  for (const Link& link : kLinks) {
    OnClick(link.id, [this, &link](const Notice&) -> LRESULT {
      result_ = link.kind;
      EndDialog(IDOK);
      return 0;
    });
  }
}

bool QDEDlgEventActionsWizzard::OnInitDialog() {
  std::vector<Cell> links, rows;
  for (const Link& link : kLinks) {
    if (!(allowed_kinds_ & link.kind)) continue;
    AddControl({link.id, kHyperlink, Text(link.text), {.image = link.image}});
    links.push_back(Put(link.id));
  }
  for (size_t i = 0; i < links.size(); i += 2) {
    rows.push_back(i + 1 < links.size() ? Row{links[i], links[i + 1]} : links[i]);
  }
  AddControl(kCancelButton);
  Arrange(*this, Column{Box(kLinksBox, {Column(rows)}), OkCancel()});
  return true;
}
