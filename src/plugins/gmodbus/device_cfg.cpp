#include "plugins/gmodbus/device_cfg.h"

#include "driversupport/devices/gmodbus.h"
#include "platform/ui/controls.h"
#include "plugins/gmodbus/register_dialog.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

constexpr wchar_t kShowsAdvanced[] = L"GMODBUSShowAdvancedOptions";
constexpr int kMostRegisters = 120;

enum { kMaxRegistersLabel = 5016, kRegistersLabel = 5018 };
constexpr Control kAdvancedControls[] = {
    {kMaxRegistersLabel, kLabel, Text(34283)},
    {QDDeviceCfgGMODBUS::kMaxRegisters, kComboBox},
    {kRegistersLabel, kLabel, Text(34281)},
    {QDDeviceCfgGMODBUS::kLittleEndian, kCheckBox, Text(34319)},
};

QDWString FormatText(const XmlNode& variable, const wchar_t* element) {
  return IsTrue(variable, L"iee754") ? L"IEE754" : detail_text::SignAndDecimals(variable, element);
}

constexpr MapEditor::ListColumn kNumericColumns[] = {{290_text, L"id", 2},
                                                     {355_text, L"name", 3},
                                                     {34280_text, L"initAddress", 3},
                                                     {34281_text, L"registers", 0}};
constexpr VariableDetail kNumericDetails[] = {
    {290_text, L"id"},
    {355_text, L"name"},
    {284_text, L"description"},
    {34280_text, L"initAddress"},
    {34281_text, L"registers"},
    {544_text, L"wr", detail_text::Access},
    {34339_text, L"precision", FormatText},
    {407_text, L"units", detail_text::Units},
    {33831_text, L"sampleMode", detail_text::SampleMode},
    {64403_text, L"save", detail_text::YesOrNo},
    {34457_text, L"incremental", detail_text::YesOrNo},
    {340_text, L"analog", detail_text::YesOrNo},
};
constexpr MapEditor::Element kNewNumeric[] = {
    {L"type", L"NUMERIC"}, {L"units", L"#V"}, {L"save", L"T"}, {L"wr", L"READ"}};

constexpr MapEditor::ListColumn kBinaryColumns[] = {
    {290_text, L"id", 3}, {355_text, L"name", 3}, {34280_text, L"initAddress", 0}};
constexpr VariableDetail kBinaryDetails[] = {
    {290_text, L"id"},
    {355_text, L"name"},
    {284_text, L"description"},
    {231_text, L"initAddress", nullptr, 34280_text},
    {544_text, L"wr", detail_text::Access},
};
constexpr MapEditor::Element kNewBinary[] = {{L"type", L"BINARY"}, {L"wr", L"READ"}};

constexpr MapEditor::List kLists[] = {
    {34206_text, L"NUMERIC", 56, kNumericColumns, kNumericDetails, kNewNumeric},
    {34207_text, L"BINARY", 36, kBinaryColumns, kBinaryDetails, kNewBinary},
};
constexpr const wchar_t* kElements[] = {
    L"guid",   L"id",          L"name",      L"description", L"sampleMode",  L"units",
    L"type",   L"initAddress", L"registers", L"save",        L"incremental", L"sign",
    L"iee754", L"wr",          L"precision", L"varCode",     L"analog"};
constexpr MapEditor::Model kRegisterMap{{L"GMODBUS", 1892, 1891, true}, kLists, kElements};

void WriteVariableNode(XmlNode& variable, const RegisterVariable& record) {
  for (const wchar_t* element : kElements) variable.NewChild(element);
  WriteUserVariable(variable, record);
  variable.SetValue(L"type", record.binary ? L"BINARY" : L"NUMERIC");
  variable.SetValue(L"initAddress", record.address);
  variable.SetValue(L"registers", record.count);
  SetFlag(variable, L"incremental", record.incremental);
  SetFlag(variable, L"sign", record.has_sign);
  SetFlag(variable, L"iee754", record.ieee754);
  WriteAnalogInput(variable, record.analog);
}

}  // namespace

QDDeviceCfgGMODBUS::QDDeviceCfgGMODBUS(const OptionsCall& call)
    : MapEditor(call, kRegisterMap),
      advanced_(UserSettings().ReadDword(kShowsAdvanced).value_or(0) > 0) {
  OnClick(kAdvanced, &QDDeviceCfgGMODBUS::OnAdvanced);
}

void QDDeviceCfgGMODBUS::OnDestroy() { UserSettings().WriteDword(kShowsAdvanced, advanced_); }

bool QDDeviceCfgGMODBUS::ReadDriver(XmlNode& variables) {
  QDDriverDeviceGMODBUS::CDeviceCfg cfg;
  static_cast<QDDriverDeviceGMODBUS&>(device_).GetDeviceCfg(cfg);
  std::for_each(cfg.VariablesBegin(), cfg.VariablesEnd(), [&](const RegisterVariable& record) {
    WriteVariableNode(*variables.NewChild(L"variable"), record);
  });
  return cfg.IsValid();
}

bool QDDeviceCfgGMODBUS::EditVariable(XmlNode& variable) {
  return CDlgNewModifyVariableGMODBUS(this, variable, Variables()).DoModal() == IDOK;
}

void QDDeviceCfgGMODBUS::Reload() {
  device_.LoadCfg(node_);
  device_.Stop();
  device_.Start();
}

Cell QDDeviceCfgGMODBUS::AddSettings(const Cell& load, const Cell& save) {
  AddControl({kAdvanced, kPushButton});
  for (const Control& control : kAdvancedControls) AddControl(control);
  auto& sizes = Item<CComboBox>(kMaxRegisters);
  for (int size = kMostRegisters; size > 0; size -= 2) sizes.AddString(QDFormat(L"%d", size), size);
  sizes.AddString(L"1", 1);
  ShowAdvanced();
  return Column{
      Row{load, save, Put(kAdvanced)},
      Column{Put(kMaxRegistersLabel), kLabelEditGap,
             Row{Put(kMaxRegisters), Put(kRegistersLabel), Sized(50, Put(kLittleEndian))}}};
}

void QDDeviceCfgGMODBUS::ShowAdvanced() {
  SetDlgItemText(kAdvanced, QDLoadString(354) += advanced_ ? L" <<" : L" >>");
  for (const Control& control : kAdvancedControls) ShowDlgItem(control.ids.first, advanced_);
}

void QDDeviceCfgGMODBUS::OnAdvanced() {
  advanced_ = !advanced_;
  ShowAdvanced();
  Layout();
}

void QDDeviceCfgGMODBUS::ShowSettings(const XmlNode& map) {
  auto& sizes = Item<CComboBox>(kMaxRegisters);
  sizes.SetCurSel(std::max(sizes.FindItemData(ReadInt(map.Value(L"maxRegisters"))), 0));
  CheckDlgButton(kLittleEndian, IsTrue(map, L"littleEndianData"));
}

void QDDeviceCfgGMODBUS::WriteSettings(XmlNode& map) const {
  map.SetValue(L"maxRegisters", GetDlgItemText(kMaxRegisters).Text());
  map.SetValue(L"lastVarCode", LastCode());
  SetFlag(map, L"littleEndianData", IsDlgButtonChecked(kLittleEndian));
}

// Against the device's own, whatever map was loaded meanwhile.
bool QDDeviceCfgGMODBUS::SettingsChanged() const {
  return GetDlgItemText(kMaxRegisters) != node_.Value(L"maxRegisters", L"120") ||
         node_.Value(L"littleEndianData", L"F") != TrueOrFalse(IsDlgButtonChecked(kLittleEndian));
}
