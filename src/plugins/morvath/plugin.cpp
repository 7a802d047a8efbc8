#include "plugins/common/analyser_dialogs.h"
#include "plugins/morvath/device_cfg.h"
#include "plugins/morvath/quantities.h"
#include "tools/format.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

using namespace morvath;

namespace {

UnitsTable Units(QDDriverDevice&) {
  UnitsTable table = UsualUnits();
  std::erase_if(table.rows, [](const UnitsRow& row) { return row.name == L"D"; });
  for (UnitsRow& row : table.rows) row.decimals = row.most_decimals;
  table.lines = L"V HZ|A|AP-VA CP-IP|AE CE-IE";
  return table;
}

LimitsTable Limits(QDDriverDevice&) {
  LimitsTable table = SmallAnalyserLimits({787, L"VPN VPP HZ A", L"VPN|VPP|HZ|A=60"}, 789);
  for (LimitsPage& page : table.pages) {
    for (LimitsRow& row : page.rows) row.decimals = 3;
  }
  return table;
}

using CDlgUnitsMorvath = TableDialog<UnitsDialog, Units>;
using CDlgLimitsMorvath = TableDialog<LimitsDialog, Limits>;

Words Joined(const Words& first, const Words& second) {
  return QDFormat(L"%s %s", first.text.Text(), second.text.Text());
}

Words ButtonText(const Energy& energy) {
  return energy.quadrant ? Words(energy.button, energy.quadrant) : Words(energy.button);
}

Grid ByTariff() {
  GridBlock block;
  for (const int tariff : kColumnTariffs) block.heads.push_back(TariffName(tariff));
  return {{block}, {}};
}

Grid OutputGrid() {
  Grid grid{{GridBlock()}, {}};
  for (const auto& [code, caption] : DigitalOutputs(kOutputs))
    grid.lines.push_back({caption, {code}});
  return grid;
}

Grid EnergyGridOf(int contract) {
  Grid grid = ByTariff();
  for (const Energy& energy : kEnergyKinds) {
    grid.lines.push_back({ButtonText(energy), ContractCodes(energy.magnitude, contract)});
  }
  return grid;
}

Grid ClosureGridOf(int contract) {
  Grid grid = ByTariff();
  for (const Closure& closure : kClosureKinds) {
    Words label =
        closure.second_label ? Joined(closure.label, closure.second_label) : closure.label;
    if (closure.calculated) label.text += L"~";
    grid.lines.push_back(
        {label, ContractCodes(closure.magnitude, contract), closure.magnitude == kCurveExcess});
  }
  return grid;
}

class CDlgSelectVarMorvath : public SelectionDialog {
 public:
  explicit CDlgSelectVarMorvath(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    const bool live = Asks(kLiveKinds), logged = Asks(kFlagReport | kFlagStandard);
    AddGrids({3329_text, 139}, {GeneralGrid()});
    if (live) {
      AddGrids({32260_text, 784}, {OutputGrid()});
      AddContractPages(EnergyGridOf, logged ? 138_text : 0);
    }
    if (logged) AddContractPages(ClosureGridOf, live ? 34324_text : 0);
  }

  Words Note() const override {
    const Words tariffs = SelectionDialog::Note(), calculated = 34362_text;
    return tariffs.IsEmpty() ? calculated : Joined(Joined(tariffs, L"   "), calculated);
  }

  Grid GeneralGrid() const {
    Grid grid{{{{}, {L"L1", L"L2", L"L3", L"III"}, magnitude::kThreePhase}}, {}};
    for (const Measure& measure : kMeasures) {
      grid.lines.push_back({measure.magnitude == magnitude::kCurrent ? 160_text : measure.label,
                            PhaseCodes(measure.magnitude, magnitude::kInstant)});
    }
    for (const Energy& energy : kEnergyKinds) {
      grid.lines.push_back(
          {ButtonText(energy), PhaseCodes(energy.magnitude, magnitude::kNoKind), true});
    }
    if (Asks(kFlagReport)) {
      grid.lines.push_back({Words(271_text).text += L"~", {L"", L"", L"", L"MD"}, true});
    }
    return grid;
  }

  // `kind` is a text that tells the two pages of a contract apart, or 0.
  void AddContractPages(Grid (*grid)(int contract), int kind) {
    for (const int contract : ContractsOf(call_.driver)) {
      const Words name(32308_text, contract);
      AddGrids({kind ? Joined(name, kind) : name, kContractPicture}, {grid(contract)});
    }
  }
};

struct CDlgSelectOutputVarMorvath : OutputDialog {
  explicit CDlgSelectOutputVarMorvath(const SelectionCall& call)
      : OutputDialog(call, {{571_text, DigitalOutputs(kOutputs)}}, kForcible) {}
};

bool SetupContractedPowers(const OptionsCall& call) {
  return call.node && Open<QDDeviceContractedPowersCfgMorvath>(call);
}

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, Open<CDlgDriverCfgMorvath>},
    {OptionsButton::kDevice, Open<QDDeviceCfgMorvath>, {.picture = 774}},
    {OptionsButton::kUnits, Open<CDlgUnitsMorvath>},
    {OptionsButton::kLimits, Open<CDlgLimitsMorvath>},
    {OptionsButton::kGeneric1, SetupContractedPowers, {.picture = 1723, .text = 34454_text}},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarMorvath>,
    .select_output = Open<CDlgSelectOutputVarMorvath>,
};

const PluginEntry InitializeUsrDriver_Morvath(QDDriverDeviceMorvath::GetThisClass(), kPlugin);

}  // namespace
