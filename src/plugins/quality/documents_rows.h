#pragma once

#include <array>
#include <vector>

#include "driversupport/codes.h"
#include "tools/string.h"

// What the power-quality analysers offer to choose from, for documents and dialogs alike. What a
// model lacks drops out.
namespace quality {

// A text of the language tables, or a literal.
struct LabelPiece {
  LabelPiece(int text_id) : text(text_id) {}                          // NOLINT: for tables
  LabelPiece(const wchar_t* its_literal) : literal(its_literal) {}    // NOLINT
  LabelPiece(const QDWString& its_literal) : literal(its_literal) {}  // NOLINT

  int text = 0;
  QDWString literal;
};
using LabelPieces = std::vector<LabelPiece>;

struct VariableRow {
  LabelPieces label;
  std::vector<QDWString> codes;  // of L1, L2, L3 and III; "" or none for a cell without a box
};
using VariableRows = std::vector<VariableRow>;

// The tab of a page.
struct PageTab {
  int caption, picture;
};

// Where the two analysers differ.
struct Model {
  // The codes of the waveforms, without the phase.
  const wchar_t *voltage_waveform, *current_waveform;
  uint32_t special_kinds;             // the kinds of use that SpecialRows serve
  bool lists_current_waveform_first;  // in its dialog
  int magnitudes_picture;
};
inline constexpr Model kJandorModel{
    L"FOV", L"FOA", kFlagHarmonics | kFlagWaveform | kFlagDurationEvents | kFlagVoltageEvents,
    false, 1157};
inline constexpr Model kKestromModel{L"FOXV", L"FOXA", kFlagHarmonics | kFlagExtendedWaveform, true,
                                     2057};

constexpr uint32_t kRecordedKinds = kFlagReport | kFlagStandard;
constexpr int kPhaseCount = 3;
constexpr int kHighestOrder = 50;
constexpr int kDigitalInputs = 20;

// "VI1", "VI2" and "VI3", each followed by `ending`.
std::vector<QDWString> EachPhase(const QDWString& stem, const wchar_t* ending = L"");
// One variable in the column III.
std::vector<QDWString> InTotal(const QDWString& code);

VariableRows InstantRows();
VariableRows PowerRows();
VariableRows EnergyRows();  // of one column
VariableRows EventRows();
// Flicker, the given rows of unbalance, and counters.
VariableRows VariousRows(const VariableRows& unbalance);
// The orders from `first` on of a family: "V", "A", "MXCV" or "MXPV".
VariableRows HarmonicRows(const wchar_t* family, int first = 1);
// Spectra, waveforms and events: what has a graph of its own.
VariableRows SpecialRows(const Model& model, bool current_waveform_first);
PageTab SpecialTab(uint32_t mask);

// Three parts of the same length, the last perhaps shorter.
std::array<VariableRows, 3> InThirds(const VariableRows& rows);

}  // namespace quality
