#include "plugins/eskel/device_cfg.h"
#include "plugins/eskel/quantities.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/units_dialog.h"

using namespace magnitude;

namespace {

QDDriverDeviceEskel& Eskel(QDDriver& driver) { return static_cast<QDDriverDeviceEskel&>(driver); }

UnitsTable Units(QDDriverDevice& device) {
  UnitsTable table{{
                       {L"V", 122_text, units::kVolts, 1},
                       {L"HZ", 135_text, units::kHertz, 1},
                       {L"D", 398_text, units::kPercent, 1},
                       {L"A", 126_text, units::kAmperes},
                       {L"AP-VA", 399_text, units::kPowers},
                       {L"CP-IP", 400_text, units::kReactivePowers},
                       {L"AE", 401_text, units::kWattHours},
                       {L"CE-IE", 402_text, units::kReactiveEnergies},
                   },
                   L"V HZ D|A AP-VA CP-IP|AE CE-IE ARM"};
  if (Eskel(device).HasArmonic()) table.rows.push_back({L"ARM", 562_text, units::kPercent, 1});
  return table;
}

LimitsRow PowerFactorRow(const wchar_t* key, int title, int range_text) {
  return {.key = key,
          .title = title,
          .unit = {},
          .sides = Sides::kPowerFactor,
          .head = title,
          .range_text = range_text};
}

LimitsTable Limits(QDDriverDevice& device) {
  constexpr int kOrdersWithLimits = 15;
  const LimitsRules rules{.accepts_100 = true, .side_by_side = true, .head = 3329_text};
  LimitsTable table{.pages = {},
                    .missing = Missing::kGreyed,
                    .stores_changed_pages = true,
                    .unit_format = L"(%s)"};
  table.pages.push_back(
      {{3329_text, 459},
       {
           {L"VPN", 342_text, L"(V)", Sides::kBoth},
           {L"VPP", 343_text, L"(V)", Sides::kBoth},
           {L"HZ", 135_text, L"(Hz)", Sides::kBoth},
           {L"A", 126_text, L"(A)"},
           {.key = L"AN", .title = 272_text, .unit = L"(A)", .probe = {L"ANI"}},
           {L"DA", 347_text, L"(%)", Sides::kUpper, Nominal::kBelow100},
           {L"DV", 346_text, L"(%)", Sides::kUpper, Nominal::kBelow100},
           {.key = L"MD", .title = 271_text, .unit = {}, .probe = {L"MDI MDI1", true}},
       },
       L"VPN=67 A=33|VPP=67 AN=33|HZ=67 MD=33|DV=33 DA=33",
       rules});
  table.pages.push_back({{128_text, 460},
                         {
                             PowerFactorRow(L"PF", 133_text, 911_text),
                             PowerFactorRow(L"COS", 32961_text, 32965_text),
                             {L"AP", 240_text, L"(Kw)"},
                             {L"IP", 345_text, L"(Kvar)"},
                             {L"CP", 344_text, L"(Kvar)"},
                             {L"VA", 241_text, L"(Kva)"},
                         },
                         L"PF=66 VA=34|COS=66 AP=34|CP=33 IP=33",
                         rules});
  if (Eskel(device).HasArmonic()) {
    table.pages.push_back(
        HarmonicLimits({562_text, 140}, L"ARM%dA", kOrdersWithLimits, L"(A)", rules));
  }
  return table;
}

using CDlgUnitsEskel = TableDialog<UnitsDialog, Units>;
using CDlgLimitsEskel = TableDialog<LimitsDialog, Limits>;

using enum QDAnalyserSelection::Cells;
constexpr bool kTariffs = true;
constexpr GridRow kGrid[] = {
    {{kVoltage, 342_text}},
    {{kLineVoltage, 343_text}},
    {{kVoltageDistortion, 346_text}},
    {{kFrequency, 135_text, kInL1}},
    {{kCurrent, 160_text}},
    {{kNeutralCurrent, 169_text}},
    {{kCurrentDistortion, 347_text}},
    {{kActivePower, 240_text}},
    {{kCapacitivePower, 344_text}},
    {{kInductivePower, 345_text}},
    {{kApparentPower, 241_text}},
    {{kPowerFactor, 133_text}},
    {{kCosPhi, 32961_text}},
    {{kDemand, 271_text, kNoMinimum}, kTariffs},
    {{kActiveEnergy, 566_text, kTotal}, kTariffs},
    {{kCapacitiveEnergy, 567_text, kTotal}, kTariffs},
    {{kInductiveEnergy, 568_text, kTotal}, kTariffs},
};

class CDlgSelectVarEskel : public SelectionDialog {
 public:
  explicit CDlgSelectVarEskel(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    const QDDriverDeviceEskel& device = Eskel(call_.driver);
    if (Asks(kValueKinds)) AddGrids({3329_text, 139}, {PhaseGrid(kGrid)});
    if (Asks(kValueKinds) && device.HasArmonic()) {
      AddGrids({562_text, 140},
               HarmonicGrids(kCurrentHarmonic, eskel::kHarmonicOrders, device.MaxArmonic()));
    }
    if (Asks(kFlagHarmonics) && device.HasArmonic()) {
      AddGrids({562_text, 140}, {SpectrumGrid(kCurrentHarmonic, 809_text)});
    }
    if (Asks(kLiveKinds) && device.HasDigitalVariables()) {
      AddChecks({32260_text, 464}, 571_text, DigitalOutputs(eskel::kOutputs));
    }
  }
};

struct CDlgSelectOutputVarEskel : OutputDialog {
  explicit CDlgSelectOutputVarEskel(const SelectionCall& call)
      : OutputDialog(call, {{571_text, DigitalOutputs(eskel::kOutputs)}}) {}
};

void ShowOwnPicture(QDDriverDevice& device, OptionsButton::Look& look) {
  look.picture = std::wstring_view(device.Class()) == driver_type::kVestrin ? 454 : 453;
}

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgEskel>, {}, ShowOwnPicture},
    {OptionsButton::kUnits, Open<CDlgUnitsEskel>},
    {OptionsButton::kLimits, Open<CDlgLimitsEskel>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarEskel>,
    .select_output = Open<CDlgSelectOutputVarEskel>,
};

const PluginEntry InitializeUsrDriver_Eskel(QDDriverDeviceEskel::GetThisClass(), kPlugin);
const PluginEntry InitializeUsrDriver_EskelTCP(QDDriverContainerEskelTCP::GetThisClass(), kPlugin);

}  // namespace
