#include "plugins/common/analyser_dialogs.h"
#include "plugins/lomant/device_cfg.h"
#include "plugins/lomant/quantities.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

using namespace lomant;

namespace {

bool HasArmonic(QDDriver& driver) {
  return static_cast<QDDriverDeviceLomant&>(driver).HasArmonic();
}

UnitsTable Units(QDDriverDevice& device) {
  static constexpr UnitChoice kAmperes[] = {{L"kA", L"3"}, {L"A", L"0"}, {L"mA", L"-3"}};
  static constexpr UnitChoice kPowers[] = {
      {L"MW / MVA", L"6"}, {L"kW / kVA", L"3"}, {L"W / VA", L"0"}};
  static constexpr UnitChoice kReactivePowers[] = {
      {L"MvarC / MvarL", L"6"}, {L"KvarC / KvarL", L"3"}, {L"varC / varL", L"0"}};
  static constexpr UnitChoice kHours[] = {{L"MWh / MVAh", L"6"}, {L"kWh / kVAh", L"3"}};
  UnitsTable table{{
                       {L"V", 122_text, units::kVolts, 2},
                       {L"HZ", 135_text, units::kHertz, 2},
                       {L"D", 398_text, units::kPercent, 1},
                       {L"A", 126_text, kAmperes},
                       {L"AP-VA", 399_text, kPowers},
                       {L"CP-IP", 400_text, kReactivePowers},
                       {L"AE-VAE", 34497_text, kHours},
                       {L"CE-IE", 402_text, units::kReactiveEnergies},
                   },
                   L"V HZ D|A AP-VA CP-IP|AE-VAE CE-IE ARM|PF=33 COS=33"};
  if (HasArmonic(device)) table.rows.push_back({L"ARM", 562_text, units::kPercent, 1});
  table.rows.push_back({L"PF", 133_text, {}});
  table.rows.push_back({L"COS", 32961_text, {}});
  return table;
}

LimitsTable Limits(QDDriverDevice& device) {
  // Nominal values count in the variables' own units, which here are mA, W, var and VA.
  static constexpr std::pair<const wchar_t*, const wchar_t*> kUnitsOf[] = {
      {L"A", L"AI1"},   {L"AN", L"ANI"},  {L"AP", L"API1"},      {L"IP", L"IPI1"},
      {L"CP", L"CPI1"}, {L"VA", L"VAI1"}, {L"ARM1A", L"ARM1A1"},
  };
  LimitsTable table = UsualLimits(
      {kGeneralPicture, L"VPN VPP HZ A AN DA DV", L"VPN=67 A=33|VPP=67 AN=33|HZ=66|DV=33 DA=33"},
      {kPowerPicture, L"PF COS AP IP CP VA", L"PF=66 VA=34|COS=66 AP=34|CP=33 IP=33"});
  if (HasArmonic(device))
    std::ranges::move(BothHarmonicLimits(kOrders), std::back_inserter(table.pages));
  for (LimitsPage& page : table.pages) {
    for (LimitsRow& row : page.rows) {
      for (const auto& [key, variable] : kUnitsOf) {
        if (row.key == key) row.probe = {variable, true};
      }
    }
  }
  return table;
}

using CDlgUnitsLomant = TableDialog<UnitsDialog, Units>;
using CDlgLimitsLomant = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarLomant : public SelectionDialog {
 public:
  using SelectionDialog::SelectionDialog;

 private:
  void AddPages() override {
    const bool harmonics = HasArmonic(call_.driver);
    if (Asks(kValueKinds)) {
      AddGrids({825_text, kGeneralPicture}, {PhaseGrid(NetworkRows(), kMaximum)});
      AddGrids({128_text, kPowerPicture}, {PhaseGrid(kSignedPowers)});
      AddGrids({181_text, kEnergyPicture}, {EnergyGrid({}, kSignedEnergies)});
    }
    if (Asks(kValueKinds) && harmonics) {
      AddGrids({808_text, 142}, HarmonicGrids(kVoltageHarmonic, kOrders, kOrders));
      AddGrids({809_text, 143}, HarmonicGrids(kCurrentHarmonic, kOrders, kOrders));
    }
    if (Asks(kFlagHarmonics) && harmonics) AddGrids({63281_text, 140}, {BothSpectraGrid(false)});
    if (const Grid alarms = AlarmGrid(); Asks(kLiveKinds) && !alarms.lines.empty()) {
      AddGrids({303_text, kAlarmPicture}, {alarms});
    }
  }

  // A line for each measured alarm that is switched on.
  Grid AlarmGrid() const {
    Grid grid{{{{}, {32110_text, 33994_text, 34519_text}}}, {}};
    for (int alarm = 0; alarm < kLomantMeasuredAlarms; ++alarm) {
      if (!FindVariable(call_.driver, AlarmCode(alarm, L"_OUT"))) continue;
      grid.lines.push_back(
          {kAlarms[alarm].name,
           {AlarmCode(alarm, L"_VALUE"), AlarmCode(alarm, L"_OUT"), AlarmCode(alarm, L"_RELAY")}});
    }
    grid.blocks.front().all_button = grid.lines.size() > 1;
    return grid;
  }

  // The currents' harmonics are returned before the voltages', whose tab comes first.
  std::vector<QDWString> SelectVariables() const override {
    const auto is_order = [](const QDWString& code) {
      return code.Find(L"ARM") == 0 && std::iswdigit(code.Text()[3]);
    };
    std::vector<QDWString> codes = SelectionDialog::SelectVariables();
    const auto first = std::ranges::find_if(codes, is_order);
    std::stable_partition(first, std::find_if_not(first, codes.end(), is_order),
                          [](const QDWString& code) { return code.Find(L"V") < 0; });
    return codes;
  }
};

struct CDlgSelectOutputVarLomant : OutputDialog {
  explicit CDlgSelectOutputVarLomant(const SelectionCall& call)
      : OutputDialog(call, {{571_text, DigitalOutputs(2)}}) {}
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgLomant>, {.picture = 2103}},
    {OptionsButton::kUnits, Open<CDlgUnitsLomant>},
    {OptionsButton::kLimits, Open<CDlgLimitsLomant>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarLomant>,
    .select_output = Open<CDlgSelectOutputVarLomant>,
};

const PluginEntry InitializeUsrDriver_Lomant(QDDriverDeviceLomant::GetThisClass(), kPlugin);

}  // namespace
