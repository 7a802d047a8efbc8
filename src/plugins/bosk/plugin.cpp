#include "deviceconfig/dialog_table.h"
#include "plugins/bosk/device_cfg.h"
#include "plugins/bosk/network_dialog.h"
#include "plugins/bosk/quantities.h"
#include "plugins/common/analyser_dialogs.h"
#include "support/driver_types.h"
#include "usrsupport/limits_dialog.h"

namespace {

UnitsTable Units(QDDriverDevice&) {
  UnitsTable table = UsualUnits();
  table.missing = Missing::kGreyed;
  for (UnitsRow& row : table.rows) {
    if (row.name == L"D") row.probe = {L"DVI1"};
    if (row.name == L"AE") row.probe = {L"AET1"};
    if (row.name == L"CE-IE") row.probe = {L"CET1"};
  }
  return table;
}

LimitsTable Limits(QDDriverDevice&) {
  std::vector<LimitsRow> rows = UsualLimitRows(L"VPN VPP HZ PF A AN AP IP DA VA CP DV MD");
  for (LimitsRow& row : rows) {
    if (row.key == L"DV") row.probe = {L"DVI1"};
    if (row.key == L"DA") row.probe = {L"DAI1"};
    if (row.key == L"MD") row.probe = {L"MDIT1", true};
    if (row.key != L"PF") continue;
    row.head = 3329_text;
    row.nominal_text = 918_text;
    row.side_by_side = true;
  }
  const wchar_t* const lines =
      L"VPN=44 A=28 AN=28|VPP=44 AP=28 VA=28|HZ=44 IP=28 CP=28|PF=44 DV=28 DA=28|MD=28";
  return {
      .pages = {{{}, std::move(rows), lines}}, .missing = Missing::kGreyed, .unit_format = L"(%s)"};
}

// Dunmar's too.
using CDlgUnitsBosk = TableDialog<UnitsDialog, Units>;
using CDlgLimitsBosk = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarBosk : public SelectionDialog {
 public:
  explicit CDlgSelectVarBosk(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    constexpr size_t kMeasured = 12;
    AddGrids({}, {PhaseGrid(UsualGridRows().first(kMeasured), magnitude::kInstant), TariffGrid()});
  }

  // The user's tariff splits the totals: they then stand in place of the instrument's tariffs.
  Grid TariffGrid() const {
    const bool totals = Asks(kFlagDiscriminable);
    Grid grid{{{138_text, {}}}, {}};
    if (!totals) grid.blocks[0].heads = {L"T1", L"T2", L"T3"};
    const auto add = [&](const Words& label, const wchar_t* total) {
      grid.lines.push_back(
          {label, totals ? std::vector<QDWString>{total} : bosk::ByTariff(total), true});
    };
    for (const bosk::Energy& energy : bosk::kEnergies) {
      add(Words(energy.choice).text += energy.generated ? L" (-)" : L"", energy.code);
    }
    add(32329_text, L"MDI");
    add(271_text, L"MDMX");
    return grid;
  }
};

template <typename DeviceCfg, int kPicture>
constexpr OptionsButton kButtons[4] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<DeviceCfg>, {kPicture}},
    {OptionsButton::kUnits, Open<CDlgUnitsBosk>},
    {OptionsButton::kLimits, Open<CDlgLimitsBosk>},
};
constexpr Plugin kBosk{
    .buttons = kButtons<QDDeviceCfgBosk, 653>,
    .select = Open<CDlgSelectVarBosk>,
    .initialize = [] { SetChildDialog<QDDlgChildDeviceBoskCfg>(driver_type::kBosk); },
};
constexpr Plugin kDunmar{
    .buttons = kButtons<QDDeviceCfgDunmar, 603>,
    .select = Open<CDlgSelectVarBosk>,
    .initialize = [] { SetChildDialog<QDDlgChildDeviceBoskCfg>(driver_type::kDunmar); },
};

const PluginEntry InitializeUsrDriver_Bosk(QDDriverDeviceBosk::GetThisClass(), kBosk);
const PluginEntry InitializeUsrDriver_Dunmar(QDDriverDeviceDunmar::GetThisClass(), kDunmar);

}  // namespace
