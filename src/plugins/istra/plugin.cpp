#include "plugins/common/analyser_dialogs.h"
#include "plugins/istra/device_cfg.h"
#include "plugins/istra/quantities.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

using namespace istra;

namespace {

bool HasArmonic(QDDriver& driver) {
  return static_cast<QDDriverDeviceIstrel&>(driver).HasArmonic();
}

// In units and limits "AI1" is the key of the temperature, not of a current.
constexpr Probe kTemperatureProbe{L"AII1", true};

UnitsTable Units(QDDriverDevice&) {
  static constexpr UnitChoice kOwnUnit[] = {{L""}};
  static constexpr UnitChoice kApparentEnergies[] = {{L"MVAh", L"6"}, {L"kVAh", L"3"}};
  UnitsTable table = UsualUnits();
  table.rows.insert(std::ranges::find(table.rows, QDWString(L"A"), &UnitsRow::name),
                    {L"AI1", 32750_text, kOwnUnit, 3, 1, kTemperatureProbe});
  table.rows.push_back({L"VAE", 32235_text, kApparentEnergies});
  table.lines = L"V HZ D|AI1=34|A AP-VA CP-IP|AE CE-IE VAE";
  return table;
}

// Names the row and the field; a warning beyond its danger is the fault of neither field.
QDWString LimitMessage(const LimitsRow& row, LimitField field, const QDWString& reason) {
  constexpr int kFieldNames[] = {32276_text, 32272_text, 32274_text, 32273_text, 32275_text};
  QDWString message = QDFormat(L"%s\n\n", row.title.text.Text());
  if (row.sides == Sides::kPowerFactor || reason != Words(352_text).text) {
    (message += Words(kFieldNames[field]).text) += L"\n\n";
  }
  return message += reason;
}

LimitsPage GeneralLimits(QDDriverDevice& device) {
  constexpr Probe kDemandProbe{L"MDI MDI1", true};
  std::vector<LimitsRow> rows = UsualLimitRows(L"VPN VPP HZ");
  if (FindVariable(device, kTemperatureProbe.codes)) {
    rows.push_back({L"AI1", 32750_text, {}, Sides::kBoth, Nominal::kAny, kTemperatureProbe});
  }
  std::ranges::move(UsualLimitRows(L"A AN DA DV"), std::back_inserter(rows));
  rows.push_back({.key = L"MD", .title = 32342_text, .unit = {}, .probe = kDemandProbe});
  rows.push_back({.key = L"NMD", .title = 32343_text, .unit = {}, .probe = kDemandProbe});
  return {{825_text, kGeneralPicture},
          rows,
          L"VPN=46 A=27 AN=27|VPP=46 DV=27 DA=27|HZ=46 MD=27 NMD=27|AI1=46",
          {.message = LimitMessage}};
}

LimitsPage PowerLimits() {
  std::vector<LimitsRow> rows;
  for (const wchar_t* keys : {L"PF", L"COS", L"AP IP VA CP"}) {
    for (const bool generated : {false, true}) {
      for (LimitsRow& row : UsualLimitRows(keys)) {
        if (generated) row.key = QDWString(L"N") += row.key;
        row.title.text += generated ? L" (-)" : L" (+)";
        rows.push_back(std::move(row));
      }
    }
  }
  return {{128_text, kPowerPicture},
          rows,
          L"PF=46 AP=27 IP=27|NPF=46 NAP=27 NIP=27|COS=46 VA=27 CP=27|NCOS=46 NVA=27 NCP=27",
          {.message = LimitMessage}};
}

LimitsTable Limits(QDDriverDevice& device) {
  LimitsTable table{.pages = {GeneralLimits(device), PowerLimits()},
                    .missing = Missing::kGreyed,
                    .unit_format = L"(%s)"};
  if (HasArmonic(device))
    std::ranges::move(BothHarmonicLimits(kOrders), std::back_inserter(table.pages));
  return table;
}

using CDlgUnitsIstra = TableDialog<UnitsDialog, Units>;
using CDlgLimitsIstra = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarIstra : public SelectionDialog {
 public:
  using SelectionDialog::SelectionDialog;

 private:
  void AddPages() override {
    const bool harmonics = HasArmonic(call_.driver);
    if (Asks(kValueKinds)) {
      AddGrids({825_text, kGeneralPicture}, {GeneralGrid()});
      AddGrids({128_text, kPowerPicture}, {PhaseGrid(kSignedPowers)});
      AddGrids({181_text, kEnergyPicture}, {EnergyGrid(138_text, kSignedEnergies)});
    }
    if (Asks(kValueKinds) && harmonics) {
      AddGrids({808_text, 142}, {HarmonicGrid(kVoltageHarmonic, 1, kOrders, kOrders)});
      AddGrids({809_text, 143}, {HarmonicGrid(kCurrentHarmonic, 1, kOrders, kOrders)});
    }
    if (Asks(kFlagHarmonics) && harmonics) AddGrids({63281_text, 140}, {BothSpectraGrid(true)});
  }

  Grid GeneralGrid() const {
    std::vector<SelectionRow> rows = Joined({NetworkRows(), kSignedDemands});
    if (FindVariable(call_.driver, kTemperatureProbe.codes)) rows.push_back(kTemperature[0]);
    for (const SelectionRow& output : kOutputs) {
      if (FindVariable(call_.driver, VariableCode(output.magnitude, kNoKind, output.number)))
        rows.push_back(output);
    }
    return PhaseGrid(rows);
  }
};

// An analyser without a second output gives its first without a dialog.
struct CDlgSelectOutputVarIstra : OutputDialog {
  explicit CDlgSelectOutputVarIstra(const SelectionCall& call)
      : OutputDialog(call, {{571_text, DigitalOutputs(std::size(kOutputs))}}, kExisting,
                     !FindVariable(call.driver, L"DO2")) {}
};

void ShowOwnPicture(QDDriverDevice& device, OptionsButton::Look& look) {
  look.picture = std::wstring_view(device.Class()) == driver_type::kIstrel ? 478 : 488;
}

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgIstra>, {}, ShowOwnPicture},
    {OptionsButton::kUnits, Open<CDlgUnitsIstra>},
    {OptionsButton::kLimits, Open<CDlgLimitsIstra>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarIstra>,
    .select_output = Open<CDlgSelectOutputVarIstra>,
};

const PluginEntry InitializeUsrDriver_Istrel(QDDriverDeviceIstrel::GetThisClass(), kPlugin);

}  // namespace
