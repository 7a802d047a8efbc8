#include "plugins/varrow/device_cfg.h"
#include "plugins/varrow/inputs_dialog.h"
#include "plugins/varrow/quantities.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

// The user's own, which the driver tells.
constexpr UnitChoice kOwnUnit[] = {{L"", L"0"}};
constexpr Probe kMeasure{.codes = L"ME", .gives_unit = true};
constexpr Probe kCounter{.codes = L"C1", .gives_unit = true, .gives_title = true};
constexpr Probe kFlow{.codes = L"F1", .gives_unit = true, .gives_title = true};

UnitsTable Units(QDDriverDevice&) {
  return {.rows =
              {
                  // name, caption, units, most decimals, usual decimals, variable
                  {L"ME", 800_text, kOwnUnit, 3, 3, kMeasure},
                  {L"C1", 668_text, kOwnUnit, 3, 3, kCounter},
                  {L"F1", 669_text, kOwnUnit, 3, 3, kFlow},
                  {L"V", 122_text, units::kVolts, 3, 1, {L"VI"}},
                  {L"A", 126_text, units::kAmperes, 3, 3, {L"AI"}},
                  {L"AP", 799_text, units::kWatts, 3, 3, {L"API"}},
                  {L"AE", 401_text, units::kWattHours, 3, 3, {L"AE"}},
              },
          .decimals_label = 913_text};
}

LimitsTable Limits(QDDriverDevice&) {
  return {{{.tab = {},
            .rows = {{L"ME", 800_text, {}, Sides::kBoth, Nominal::kAny, kMeasure},
                     {L"F1", 669_text, {}, Sides::kBoth, Nominal::kAny, kFlow},
                     {L"V", 122_text, L"(V)", Sides::kBoth, Nominal::kAny, {L"VI"}},
                     {L"A", 126_text, L"(A)", Sides::kUpper, Nominal::kAny, {L"AI"}},
                     {L"AP", 799_text, L"(Kw)", Sides::kUpper, Nominal::kAny, {L"API"}}},
            .lines = L"ME|F1|V|A AP"}}};
}

using CDlgUnitsVarrow = TableDialog<UnitsDialog, Units>;
using CDlgLimitsVarrow = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarVarrow : public SelectionDialog {
 public:
  explicit CDlgSelectVarVarrow(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    Grid grid{{{{}, {std::begin(kVarrowKinds), std::end(kVarrowKinds)}}}, {}};
    for (const auto& [label, codes, counts] : kVarrowLines) {
      if (IsOffered(codes[0])) grid.lines.push_back({label, {codes.begin(), codes.end()}, counts});
    }
    AddGrids({}, {grid});
  }
};

void UpdateInputsBtn(QDDriverDevice& meter, OptionsButton::Look& look) {
  look.shown = FindVariable(meter, L"C1").has_value();
}

// A counter has none without its flow.
void UpdateLimitsBtn(QDDriverDevice& meter, OptionsButton::Look& look) {
  look.enabled =
      FindVariable(meter, L"ME") || FindVariable(meter, L"F1") || FindVariable(meter, L"VI");
}

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgVarrow>, {.picture = 802}},
    {OptionsButton::kInOut, Open<CDlgInputsVarrow>, {807, 662_text}, UpdateInputsBtn},
    {OptionsButton::kUnits, Open<CDlgUnitsVarrow>, {.picture = 803}},
    {OptionsButton::kLimits, Open<CDlgLimitsVarrow>, {}, UpdateLimitsBtn},
};
constexpr Plugin kPlugin{.buttons = kButtons, .select = Open<CDlgSelectVarVarrow>};

const PluginEntry InitializeUsrDriver_Varrow(QDDriverDeviceVarrow::GetThisClass(), kPlugin);

}  // namespace
