#include "driversupport/devices/quality/jandor.h"
#include "driversupport/devices/quality/kestrom.h"
#include "platform/ui/message_box.h"
#include "plugins/common/analyser_dialogs.h"
#include "plugins/quality/device_cfg.h"
#include "plugins/quality/select_variables.h"
#include "usrsupport/limits_dialog.h"

using quality::kJandorModel, quality::kKestromModel;

namespace {

UnitsTable Units(QDDriverDevice&) {
  UnitsTable table = UsualUnits();
  for (UnitsRow& row : table.rows) {
    if (row.choices.size() == 1 || row.name == L"V") {
      row.most_decimals = 2;
    } else {
      row.decimals = 3;
    }
  }
  return table;
}

// These rows for what is consumed, then for what is generated.
void AddBothDirections(LimitsPage& page, const wchar_t* keys) {
  for (const bool generated : {false, true}) {
    for (LimitsRow row : UsualLimitRows(keys)) {
      if (generated) row.key = QDWString(L"N") += row.key;
      row.title.text += generated ? L" (-)" : L" (+)";
      row.head = {};
      row.nominal_text = 918_text;
      page.rows.push_back(row);
    }
  }
}

template <const quality::Model& kModel>
LimitsTable Limits(QDDriverDevice&) {
  LimitsTable table = UsualLimits({kModel.magnitudes_picture, L"VPN HZ A AN DA DV",
                                   L"VPN=67 A=33|VN=67 AN=33|HZ=66|DV=33 DA=33"},
                                  {460, L"", L"PF=67 AP=33|NPF=67 NAP=33|CP IP VA|NCP NIP NVA"});
  std::vector<LimitsRow>& general = table.pages.front().rows;
  general.insert(general.begin() + 1, {L"VN", 32929_text, L"(V)", Sides::kBoth});
  AddBothDirections(table.pages.back(), L"PF");
  AddBothDirections(table.pages.back(), L"AP IP CP VA");
  return table;
}

using CDlgUnitsQuality = TableDialog<UnitsDialog, Units>;
using CDlgLimitsJandor = TableDialog<LimitsDialog, Limits<kJandorModel>>;
using CDlgLimitsKestrom = TableDialog<LimitsDialog, Limits<kKestromModel>>;

// Variables. A list of events is one variable, which needs no dialog.

bool SelectInDialog(const SelectionCall& call, const quality::Model& model,
                    const CDlgSelectVarQuality::Options& options) {
  if (call.mask & call.driver.Flags()) {
    return CDlgSelectVarQuality(call, model, options).DoModal() == IDOK;
  }
  AfxMessageBox(32239_text, MB_OK, call.parent);
  return false;
}

bool SelectOfJandor(const SelectionCall& call) {
  if (call.mask & kFlagDeviceEvents) return ToggleVariable(call, L"TEVE");
  const auto& device = static_cast<const QDDriverDeviceJandor&>(call.driver);
  return SelectInDialog(call, kJandorModel, {device.HasMultiFlicker(), device.HasSTPFile()});
}

bool SelectOfKestrom(const SelectionCall& call) {
  if (call.mask & kFlagDeviceEvents) return ToggleVariable(call, L"TEVE");
  if (call.mask & kFlagExtendedEvents) return ToggleVariable(call, L"HXEVQ");
  return SelectInDialog(call, kKestromModel, {});
}

constexpr OptionsButton kJandorButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgQuality>, {.picture = 1153}},
    {OptionsButton::kUnits, Open<CDlgUnitsQuality>},
    {OptionsButton::kLimits, Open<CDlgLimitsJandor>},
};
constexpr OptionsButton kKestromButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgQuality>, {.picture = 2053}},
    {OptionsButton::kUnits, Open<CDlgUnitsQuality>},
    {OptionsButton::kLimits, Open<CDlgLimitsKestrom>},
};
constexpr Plugin kJandor{
    .buttons = kJandorButtons, .select = SelectOfJandor, .select_kinds = UINT32_MAX};
constexpr Plugin kKestrom{
    .buttons = kKestromButtons, .select = SelectOfKestrom, .select_kinds = UINT32_MAX};

const PluginEntry InitializeUsrDriver_Jandor(QDDriverDeviceJandor::GetThisClass(), kJandor);
const PluginEntry InitializeUsrDriver_Kestrom(QDDriverTCPDeviceKestrom::GetThisClass(), kKestrom);

}  // namespace
