#include "plugins/energy_meters/device_cfg.h"
#include "plugins/energy_meters/quantities.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

UnitsTable Units(QDDriverDevice&) {
  return {{{L"AE", 401_text, units::kWattHours}, {L"CE-IE", 402_text, units::kReactiveEnergies}}};
}

// The rows and columns of the grid that offer something.
class EnergyMeterSelectionDialog : public SelectionDialog {
 public:
  explicit EnergyMeterSelectionDialog(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    Grid grid;
    std::vector<int> columns;
    for (int column = 0; column < kMeterColumns; ++column) {
      const auto offers = [&](const MeterRow& row) { return IsOffered(row.CodeIn(column)); };
      if (std::ranges::none_of(kMeterRows, offers)) continue;
      const Words title = column > kPartialColumn ? Words(TariffColumnTitle(column))
                                                  : Words(kMeterColumnTitles[column]);
      grid.blocks.push_back({.title = title, .heads = {}, .all_button = call_.maximum != 1});
      columns.push_back(column);
    }
    for (const MeterRow& row : kMeterRows) {
      GridLine line{LabelOf(row), {}, row.direction != nullptr};
      for (const int column : columns) line.codes.push_back(row.CodeIn(column));
      const auto offered = [this](const QDWString& code) { return IsOffered(code); };
      if (std::ranges::any_of(line.codes, offered)) grid.lines.push_back(line);
    }
    AddGrids({}, {grid});
  }

  static Words LabelOf(const MeterRow& row) {
    return row.direction ? Words(row.label).text += row.direction : Words(row.label, row.number);
  }
};

bool SelectOutput(const SelectionCall& call) {
  if (!FindVariable(call.driver, L"DO2")) return AppendVariable(call, L"DO1");
  const OutputGroup outputs{571_text, {{L"DO1", L"1"}, {L"DO2", L"2"}}};
  return OutputDialog(call, {outputs}, OutputDialog::kForcible, true).DoModal() == IDOK;
}

template <typename SetupDialog, int kPicture>
constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<SetupDialog>, {.picture = kPicture}},
    {OptionsButton::kUnits, Open<TableDialog<UnitsDialog, Units>>},
};
constexpr Plugin kUlvane{.buttons = kButtons<QDDeviceCfgUlvane, 512>,
                         .select = Open<EnergyMeterSelectionDialog>,
                         .select_output = SelectOutput};
constexpr Plugin kSorvan{.buttons = kButtons<QDDeviceCfgSorvan, 2152>,
                         .select = Open<EnergyMeterSelectionDialog>,
                         .select_output = SelectOutput};

const PluginEntry InitializeUsrDriver_Ulvane(QDDriverDeviceUlvane::GetThisClass(), kUlvane);
const PluginEntry InitializeUsrDriver_Sorvan(QDDriverDeviceSorvan::GetThisClass(), kSorvan);

}  // namespace
