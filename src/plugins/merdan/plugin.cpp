#include "deviceconfig/dialog_table.h"
#include "plugins/common/map_editor.h"
#include "plugins/common/user_variables_dialogs.h"
#include "plugins/common/variable_dialog.h"
#include "plugins/merdan/device_dialog.h"
#include "plugins/merdan/model.h"
#include "plugins/merdan/variable_browser.h"
#include "support/driver_types.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

// What a variable is, the other installation says: only its names here can be changed.
class CDlgNewModifyVariableMerdan : public UserVariableDialog {
 public:
  CDlgNewModifyVariableMerdan(CWnd* parent, XmlNode& variable, const XmlNode& variables)
      : UserVariableDialog(parent, variable, variables, 320) {}

 private:
  // The program itself makes it of the names there, as "Compressor_AE".
  static constexpr int kLongestId = 64;

  Cell AddFields() override {
    SetWindowText(QDLoadString(33821));
    Item<CEdit>(kId).SetLimitText(kLongestId);
    return Column{Labelled(kId), Labelled(kName), Labelled(kDescription), UsesBox()};
  }
  uint32_t Uses() const override { return RemoteVariable(variable_).flags; }
  // A name that begins with a tag would go into this installation's documents as XML.
  bool IsValid() override { return CheckNames(GetDlgItemText(kName).StartsWith(L"<text")); }
};

constexpr MapEditor::ListColumn kColumns[] = {{290_text, L"id", 5}, {355_text, L"name", 0}};
constexpr VariableDetail kDetails[] = {
    {290_text, L"id"},
    {355_text, L"name"},
    {774_text, L"idMerdan"},
    {284_text, L"description"},
    {544_text, L"wr", detail_text::Access},
    {34339_text, L"precision", detail_text::Decimals},
    {407_text, L"units", detail_text::Units},
    {33831_text, L"sampleMode", detail_text::SampleMode},
    {64403_text, L"save", detail_text::YesOrNo},
};
constexpr MapEditor::List kLists[] = {{3329_text, nullptr, 100, kColumns, kDetails}};
constexpr const wchar_t* kElements[] = {
    L"guid",        L"id",       L"idMerdan",  L"name",     L"description",
    L"sampleMode",  L"units",    L"save",      L"wr",       L"precision",
    L"unitsFactor", L"hasScada", L"hasReport", L"hasEvent", L"hasDiscriminable",
    L"hasForced",   L"hasGSTD",  L"varCode"};
constexpr MapEditor::Model kRemoteMap{{L"MERDAN", 2319, 2318}, kLists, kElements};

void VariableToXml(XmlNode& variable, const RemoteVariable& record) {
  WriteUserVariable(variable, record);
  variable.SetValue(L"idMerdan", record.remote_id);
  variable.SetValue(L"unitsFactor", record.units_factor);
  for (const RemoteFlag& row : kRemoteFlags) {
    SetFlag(variable, row.element, record.flags & row.flag);
  }
}

// It opens only while the other installation answers.
class QDDeviceCfgMerdan : public MapEditor {
 public:
  explicit QDDeviceCfgMerdan(const OptionsCall& call) : MapEditor(call, kRemoteMap) {}

 private:
  bool ReadDriver(XmlNode& variables) override {
    if (!static_cast<QDDriverMerdan&>(device_).GetDeviceCfg(cfg_)) return false;
    std::for_each(cfg_.VariablesBegin(), cfg_.VariablesEnd(), [&](const RemoteVariable& record) {
      VariableToXml(*variables.NewChild(L"variable"), record);
    });
    return true;
  }
  bool EditVariable(XmlNode& variable) override {
    return CDlgNewModifyVariableMerdan(this, variable, Variables()).DoModal() == IDOK;
  }
  bool AddVariables(const List&) override {
    return CDlgAddVarMerdan(this, Variables(), cfg_.Login(), [this] {
             return NewCode();
           }).DoModal() == IDOK;
  }

  QDDriverMerdan::CDeviceCfg cfg_;
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDevice, Open<QDDeviceCfgMerdan>, {.picture = 2308}},
    {OptionsButton::kUnits, OpenFor<UserUnitsDialog, kRemoteVariables>},
    {OptionsButton::kLimits, OpenFor<UserLimitsDialog, kRemoteVariables>},
};
constexpr Plugin kPlugin = UserVariablesPlugin<kRemoteVariables>(
    kButtons, [] { SetParentDialog<QDDlgNewModifyMerdan>(driver_type::kMerdan); });

const PluginEntry InitializeUsrDriver_Merdan(QDDriverMerdan::GetThisClass(), kPlugin);

}  // namespace
