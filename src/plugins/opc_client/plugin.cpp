#include "deviceconfig/dialog_table.h"
#include "platform/ui/controls.h"
#include "plugins/common/map_editor.h"
#include "plugins/common/user_variables_dialogs.h"
#include "plugins/common/variable_dialog.h"
#include "plugins/opc_client/browse_dialogs.h"
#include "plugins/opc_client/device_dialog.h"
#include "plugins/opc_client/model.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

enum { kGroup = 6008, kItem = 6022, kBrowse = 6516, kOriginal = 6519, kForced, kBits = 6620 };

constexpr Control kItemControls[] = {
    {kGroup - 1, kLabel, Text(32682)}, {kGroup, kEdit},
    {kItem - 1, kLabel, Text(34739)},  {kItem, kEdit},
    {kBrowse, kPushButton, Text(196)},
};
constexpr Control kFormatControls[] = {
    {kOriginal, kRadioButton, Text(34777), {.group = true}},
    {kForced, kRadioButton, Text(34778)},
};
constexpr Control kBitsControls[] = {{kBits - 1, kLabel},
                                     {kBits, kEdit, {}, {.limit = 2, .digits = true}}};

class CDlgNewModifyVariableOPCClient : public MeasuredVariableDialog {
 public:
  CDlgNewModifyVariableOPCClient(CWnd* parent, XmlNode& variable, const XmlNode& variables,
                                 const wchar_t* server, bool connected)
      : MeasuredVariableDialog(parent, variable, variables),
        server_(server),
        connected_(connected) {
    OnClick(FromTo(kOriginal, kForced), &CDlgNewModifyVariableOPCClient::EnableFields);
    OnClick(kIncremental, &CDlgNewModifyVariableOPCClient::EnableFields);
    OnClick(kBrowse, &CDlgNewModifyVariableOPCClient::OnBrowse);
  }

 private:
  Cell AddFields() override {
    SetWindowText(QDLoadString(33820));
    AddControls(kItemControls);
    SetDlgItemText(kGroup, variable_.Value(L"group"));
    SetDlgItemText(kItem, variable_.Value(L"item"));
    EnableDlgItem(kBrowse, connected_);

    const Cell access = AddAccess(), sample_mode = AddSampleMode();
    AddControls(kFormatControls);
    CheckRadio(kOriginal, variable_.Value(L"format") == L"ORIGINAL" ? 0 : 1);
    const Cell format = AddFormat(Column{Put(kOriginal), Put(kForced)}), units = AddUnits();
    AddControls(kBitsControls);
    SetDlgItemText(kBits - 1, QDLoadString(408) += L" (bits)");
    SetDlgItemText(kBits, QDFormat(L"%d", ReadInt(variable_.Value(L"nbits"))));
    const Cell others = AddOthers(Row{Sized(70, Put(kBits - 1)), Put(kBits)});
    EnableFields();
    return Column{Row{Sized(20, Labelled(kId)), Sized(30, Labelled(kName)), Labelled(kDescription)},
                  Row{Labelled(kGroup), Labelled(kItem), Column{kTextHeightGap, Put(kBrowse)}},
                  Row{Column{access, sample_mode}, Column{format, units}, others}, UsesBox()};
  }

  void EnableFields() {
    EnableSignAndDecimals(IsDlgButtonChecked(kForced));
    for (const int id : {kBits - 1, int{kBits}})
      EnableDlgItem(id, IsDlgButtonChecked(kIncremental));
  }

  void OnBrowse() {
    CDlgAddVarOPCClient dialog(server_, this);
    if (dialog.DoModal() != IDOK) return;
    SetDlgItemText(kGroup, dialog.SelectedGroup());
    SetDlgItemText(kItem, dialog.SelectedItem());
  }

  Record Shown() const override {
    Record record = MeasuredVariableDialog::Shown();
    record.insert(record.end(),
                  {{L"group", GetDlgItemText(kGroup)},
                   {L"item", GetDlgItemText(kItem)},
                   {L"format", IsDlgButtonChecked(kForced) ? L"FORCED" : L"ORIGINAL"}});
    if (IsDlgButtonChecked(kIncremental)) {
      record.emplace_back(L"nbits", QDFormat(L"%d", ReadInt(GetDlgItemText(kBits))));
    }
    return record;
  }

  bool IsValid() override {
    const auto is_filled = [this](int id) {
      return !GetDlgItemText(id).IsEmpty() || Refuse(id, QDLoadString(34738));
    };
    return CheckNames(true) && is_filled(kGroup) && is_filled(kItem) &&
           (!IsDlgButtonChecked(kIncremental) || CheckBits(kBits, 1, 64)) && CheckAnalogInput();
  }

  const QDWString server_;
  const bool connected_;
};

QDWString FormatText(const XmlNode& variable, const wchar_t* element) {
  if (variable.Value(L"format") == L"ORIGINAL") return QDLoadString(34777);
  return (QDLoadString(34778) += L", ") += detail_text::SignAndDecimals(variable, element);
}

QDWString CounterText(const XmlNode& variable, const wchar_t* element) {
  const QDWString text = detail_text::YesOrNo(variable, element);
  if (!IsTrue(variable, element)) return text;
  return QDFormat(L"%s, %s bits", text.View(), variable.Value(L"nbits").View());
}

constexpr MapEditor::ListColumn kColumns[] = {{290_text, L"id", 5}, {355_text, L"name", 0}};
constexpr VariableDetail kDetails[] = {
    {290_text, L"id"},
    {355_text, L"name"},
    {284_text, L"description"},
    {544_text, L"wr", detail_text::Access},
    {34339_text, L"precision", FormatText},
    {407_text, L"units", detail_text::Units},
    {33831_text, L"sampleMode", detail_text::SampleMode},
    {64403_text, L"save", detail_text::YesOrNo},
    {34457_text, L"incremental", CounterText},
    {340_text, L"analog", detail_text::YesOrNo},
};
constexpr MapEditor::Element kNewVariable[] = {{L"type", L"NUMERIC"},    {L"units", L"#V"},
                                               {L"save", L"T"},          {L"wr", L"READ"},
                                               {L"format", L"ORIGINAL"}, {L"nbits", L"32"}};
constexpr MapEditor::List kLists[] = {
    {3329_text, L"NUMERIC", 100, kColumns, kDetails, kNewVariable}};
constexpr const wchar_t* kElements[] = {
    L"guid", L"id",        L"name",   L"description", L"sampleMode",  L"units",
    L"type", L"group",     L"item",   L"save",        L"incremental", L"sign",
    L"wr",   L"precision", L"format", L"varCode",     L"nbits",       L"analog"};
constexpr MapEditor::Model kItemMap{{L"OPCCLIENT", 2265, 2264}, kLists, kElements};

void VariableToXml(XmlNode& variable, const OpcVariable& record) {
  WriteUserVariable(variable, record);
  variable.SetValue(L"format", record.scaled ? L"FORCED" : L"ORIGINAL");
  variable.SetValue(L"type", L"NUMERIC");
  variable.SetValue(L"group", record.group);
  variable.SetValue(L"item", record.item);
  SetFlag(variable, L"incremental", record.incremental);
  SetFlag(variable, L"sign", record.has_sign);
  variable.SetValue(L"nbits", record.bits);
  WriteAnalogInput(variable, record.analog);
}

class QDDeviceCfgOPCClient : public MapEditor {
 public:
  explicit QDDeviceCfgOPCClient(const OptionsCall& call) : MapEditor(call, kItemMap) {}

 private:
  bool ReadDriver(XmlNode& variables) override {
    static_cast<QDDriverOPCClient&>(device_).GetDeviceCfg(cfg_);
    std::for_each(cfg_.VariablesBegin(), cfg_.VariablesEnd(), [&](const OpcVariable& record) {
      VariableToXml(*variables.NewChild(L"variable"), record);
    });
    return cfg_.IsValid();
  }
  bool EditVariable(XmlNode& variable) override {
    return CDlgNewModifyVariableOPCClient(this, variable, Variables(), cfg_.ServerAddress(),
                                          QDOutsideDevice::IsReached(device_))
               .DoModal() == IDOK;
  }

  QDDriverOPCClient::CDeviceCfg cfg_;
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgOPCClient>, {.picture = 2255}},
    {OptionsButton::kUnits, OpenFor<UserUnitsDialog, kOpcItems>},
    {OptionsButton::kLimits, OpenFor<UserLimitsDialog, kOpcItems>},
};
constexpr Plugin kPlugin = UserVariablesPlugin<kOpcItems>(
    kButtons, [] { SetParentDialog<QDDlgNewModifyOPCClient>(driver_type::kOpcClient); });

const PluginEntry InitializeUsrDriver_OPCCLIENT(QDDriverOPCClient::GetThisClass(), kPlugin);

}  // namespace
