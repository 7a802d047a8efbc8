#include "plugins/quality/documents_rows.h"

#include "tools/format.h"
#include "tools/texts/text_id.h"

namespace quality {

namespace {

// What is consumed, then what is generated.
constexpr struct {
  const wchar_t *prefix, *sign;
} kDirections[] = {{L"", L" (+)"}, {L"N", L" (-)"}};

}  // namespace

std::vector<QDWString> EachPhase(const QDWString& stem, const wchar_t* ending) {
  std::vector<QDWString> codes;
  for (int phase = 1; phase <= kPhaseCount; ++phase) {
    codes.push_back(QDFormat(L"%s%d%s", stem.Text(), phase, ending));
  }
  return codes;
}

std::vector<QDWString> InTotal(const QDWString& code) { return {L"", L"", L"", code}; }

VariableRows InstantRows() {
  return {
      {{342_text}, EachPhase(L"VI")},
      {{343_text}, {L"VI12", L"VI23", L"VI31"}},
      {{33020_text}, {L"", L"FDV12", L"FDV13"}},
      {{32929_text}, InTotal(L"VNI")},
      {{346_text}, EachPhase(L"DVI")},
      {{135_text}, {L"HZI"}},
      {{160_text}, EachPhase(L"AI")},
      {{33019_text}, EachPhase(L"FDVI")},
      {{169_text}, InTotal(L"ANI")},
      {{347_text}, EachPhase(L"DAI")},
  };
}

VariableRows PowerRows() {
  VariableRows rows;
  for (const auto& direction : kDirections) {
    const auto code = [&](const wchar_t* stem) { return QDWString(direction.prefix) += stem; };
    rows.insert(rows.end(), {{{240_text, direction.sign}, EachPhase(code(L"API"))},
                             {{344_text, direction.sign}, EachPhase(code(L"CPI"))},
                             {{345_text, direction.sign}, EachPhase(code(L"IPI"))},
                             {{241_text, direction.sign}, InTotal(code(L"VAI"))},
                             {{133_text, direction.sign}, EachPhase(code(L"PFI"))}});
  }
  return rows;
}

VariableRows EnergyRows() {
  constexpr std::pair<int, const wchar_t*> kEnergies[] = {
      {566_text, L"AE"}, {567_text, L"CE"}, {568_text, L"IE"}};
  VariableRows rows;
  for (const auto& [prefix, sign] : kDirections) {
    for (const auto& [text, code] : kEnergies) {
      rows.push_back({{text, sign}, {QDWString(prefix) += code}});
    }
  }
  return rows;
}

VariableRows EventRows() {
  return {{{33025_text}, EachPhase(L"ALEVEI")},
          {{33026_text}, EachPhase(L"ALEVES")},
          {{33027_text}, EachPhase(L"ALEVEO")}};
}

VariableRows VariousRows(const VariableRows& unbalance) {
  VariableRows rows{{{L"Pst"}, EachPhase(L"PST")}, {{L"Plt"}, EachPhase(L"PLT")}};
  rows.insert(rows.end(), unbalance.begin(), unbalance.end());
  rows.insert(rows.end(), {{{33030_text}, EachPhase(L"STCBE")},
                           {{33031_text}, EachPhase(L"STCBV")},
                           {{33032_text}, EachPhase(L"STCIS")},
                           {{33033_text}, EachPhase(L"STCIV")}});
  return rows;
}

VariableRows HarmonicRows(const wchar_t* family, int first) {
  VariableRows rows;
  for (int order = first; order <= kHighestOrder; ++order) {
    const LabelPiece label = order == 1 ? LabelPiece(816_text) : QDFormat(L"%d", order);
    rows.push_back({{label}, EachPhase(QDFormat(L"ARM%d%s", order, family))});
  }
  return rows;
}

VariableRows SpecialRows(const Model& model, bool current_waveform_first) {
  const VariableRow voltage{{33075_text}, EachPhase(model.voltage_waveform)};
  const VariableRow current{{33076_text}, EachPhase(model.current_waveform)};
  return {
      {{809_text}, EachPhase(L"ARMA")},
      {{808_text}, EachPhase(L"ARMV")},
      {{33087_text}, EachPhase(L"ARMMXCV")},
      {{33088_text}, EachPhase(L"ARMMXPV")},
      current_waveform_first ? current : voltage,
      current_waveform_first ? voltage : current,
      {{32680_text, L" - ", 32726_text}, EachPhase(L"DEVQ")},
      {{32680_text, L" - ", 33121_text}, EachPhase(L"VEVQ")},
  };
}

PageTab SpecialTab(uint32_t mask) {
  if (mask & kFlagHarmonics) return {562_text, 161};
  if (mask & (kFlagWaveform | kFlagExtendedWaveform)) return {33078_text, 159};
  return {32680_text, 165};
}

std::array<VariableRows, 3> InThirds(const VariableRows& rows) {
  std::array<VariableRows, 3> thirds;
  const size_t length = (rows.size() + 2) / 3;
  for (size_t i = 0; i < rows.size(); ++i) thirds[i / length].push_back(rows[i]);
  return thirds;
}

}  // namespace quality
