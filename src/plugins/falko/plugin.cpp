#include "plugins/common/analyser_dialogs.h"
#include "plugins/falko/device_cfg.h"
#include "plugins/falko/quantities.h"
#include "tools/format.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

using namespace magnitude;

namespace {

QDDriverDeviceFalko& Falko(QDDriver& driver) { return static_cast<QDDriverDeviceFalko&>(driver); }

UnitsTable Units(QDDriverDevice& device) {
  UnitsTable table = UsualUnits();
  table.lines = L"V HZ D|A AP-VA CP-IP|AE CE-IE ARM|AI1 AI2 AI3";
  if (Falko(device).HasArmonic()) table.rows.push_back({L"ARM", 562_text, units::kPercent, 1});
  for (int n = 1; n <= QDDriverDeviceFalko::kAnalogInputs; ++n) {
    if (Falko(device).AnalogInputIsValid(n - 1))
      table.rows.push_back({QDFormat(L"AI%d", n), {565_text, n}, {}, 3, 3});
  }
  return table;
}

LimitsTable Limits(QDDriverDevice& device) {
  return PanelAnalyserLimits(Falko(device).HasArmonic() ? falko::kOrders : 0);
}

using CDlgUnitsFalko = TableDialog<UnitsDialog, Units>;
using CDlgLimitsFalko = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarFalko : public SelectionDialog {
 public:
  explicit CDlgSelectVarFalko(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    const bool harmonics = Falko(call_.driver).HasArmonic();
    if (Asks(kValueKinds)) AddGrids({3329_text, 139}, {GeneralGrid()});
    if (Asks(kValueKinds) && harmonics)
      AddGrids({562_text, 140}, HarmonicGrids(kCurrentHarmonic, falko::kOrders, falko::kOrders));
    if (Asks(kFlagHarmonics) && harmonics)
      AddGrids({63281_text, 140}, {SpectrumGrid(kCurrentHarmonic, 809_text)});
    if (Asks(kLiveKinds) && IsOffered(L"DO1"))
      AddChecks({32260_text, 464}, 571_text, DigitalOutputs(falko::kOutputs));
  }

  // Of the cards' lines only those of its own.
  Grid GeneralGrid() const {
    Grid grid = PhaseGrid(UsualGridRows());
    for (const auto& row : falko::kCardRows) {
      GridLine line = PhaseGrid({&row, 1}).lines.front();
      if (!IsOffered(line.codes[kThreePhase])) continue;
      if (row.magnitude == kAnalogInput)
        line.label = VariableTitle(FindVariable(call_.driver, line.codes[kThreePhase])->info);
      grid.lines.push_back(std::move(line));
    }
    return grid;
  }
};

struct CDlgSelectOutputVarFalko : OutputDialog {
  explicit CDlgSelectOutputVarFalko(const SelectionCall& call)
      : OutputDialog(call, {{571_text, DigitalOutputs(falko::kOutputs)}}) {}
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgFalko>, {403}},
    {OptionsButton::kUnits, Open<CDlgUnitsFalko>},
    {OptionsButton::kLimits, Open<CDlgLimitsFalko>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarFalko>,
    .select_output = Open<CDlgSelectOutputVarFalko>,
};

const PluginEntry InitializeUsrDriver_Falko(QDDriverDeviceFalko::GetThisClass(), kPlugin);

}  // namespace
