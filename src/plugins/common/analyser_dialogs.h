#pragma once

#include "usrsupport/limits_table.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

// The tables that the dialogs of three-phase analysers have in common.

// Voltage, frequency, distortion, current, powers and energies; its lines have room for "ARM".
UnitsTable UsualUnits();

// Of "VPN VPP HZ A AN DA DV MD PF COS AP IP CP VA" those that are named, in the order given.
std::vector<LimitsRow> UsualLimitRows(std::wstring_view keys);
LimitsRules UsualLimitRules();
struct UsualLimitsPage {
  int picture;
  const wchar_t* keys;
  const wchar_t* lines;
};
// Two pages, each stored when it changes; what the device lacks is grey.
LimitsTable UsualLimits(const UsualLimitsPage& general, const UsualLimitsPage& powers);
// The limits of a panel analyser, with a page for so many harmonics of the current, if any.
LimitsTable PanelAnalyserLimits(int orders);
// The limits of a model without cos phi.
LimitsTable SmallAnalyserLimits(const UsualLimitsPage& general, int power_picture);
// A page for the voltage and one for the current.
std::array<LimitsPage, 2> BothHarmonicLimits(int orders);

// From the voltages to the energies of a model that measures consumed power.
std::span<const QDAnalyserSelection::SelectionRow> UsualGridRows();
// One box a line.
Grid EnergyGrid(const Words& title, std::span<const QDAnalyserSelection::SelectionRow> energies);
// The spectra of the currents and of the voltages.
Grid BothSpectraGrid(bool all_button);
