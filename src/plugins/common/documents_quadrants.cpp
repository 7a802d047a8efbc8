#include "plugins/common/documents_quadrants.h"

#include "plugins/common/documents_spread.h"
#include "tools/format.h"

using namespace screen;
using namespace magnitude;

namespace {

constexpr int kConsumedText = 32271_text, kGeneratedText = 32270_text;

Horizontal EnergyCells(Piece label, Piece consumed, Piece generated) {
  return {kGap, {34, std::move(label)},     kGap, {33, std::move(consumed)},
          kGap, {33, std::move(generated)}, kGap};
}

Vertical BelowPhases(Piece headings, Piece content) {
  return {kGap, {kLabelLine, HiddenBox(std::move(headings))}, {100, std::move(content)}, kGap};
}

}  // namespace

Piece QDFourQuadrantScreen::CreateGeneratedBox(int title, std::span<const ScreenRow> rows, int kind,
                                               const wchar_t* key_prefix) {
  Pieces lines;
  for (const ScreenRow& row : rows) {
    const QDWString key = QDWString(key_prefix) += row.limits.key;
    lines.push_back(CreateVariableLayout({Generated(row.magnitude),
                                          kind,
                                          row.first_phase,
                                          row.last_phase,
                                          TextId(row.label),
                                          {key, row.limits.kinds, row.limits.triple_last}}));
  }
  return CreateBoxLayout(TextId(title), lines);
}

Piece QDFourQuadrantScreen::CreatePowerPairBox(const ScreenRow& row) const {
  constexpr const wchar_t* kPhaseNames[] = {L"L1", L"L2", L"L3", L"III"};
  QDText title;
  const auto bar = [&](int magnitude, const QDWString& key, int phase) -> Piece {
    const auto code = [&](int kind) { return VariableCode(magnitude, kind, phase); };
    const auto variable = Find(code(kInstant));
    if (!variable) return {};
    if (title.IsEmpty()) title = WithUnitPieces(TextId(row.label), *variable);
    return Bar(*variable, kPhaseNames[phase],
               LimitsOf({key, row.limits.kinds, row.limits.triple_last}, phase == kThreePhase),
               code(kMaximum), code(kMinimum));
  };
  Pieces lines;
  for (int phase = row.first_phase; phase <= row.last_phase; ++phase) {
    const Piece consumed = bar(row.magnitude, row.limits.key, phase);
    const Piece generated = bar(Generated(row.magnitude), QDWString(L"N") += row.limits.key, phase);
    if (consumed || generated) lines.push_back(Beside(consumed, 50, generated));
  }
  if (lines.empty()) return {};
  const Piece headings = Beside(Label(TextId(kConsumedText), kCentredFont), 50,
                                Label(TextId(kGeneratedText), kCentredFont));
  Vertical column{{kLabelLine, headings}, kHalfGap};
  return Box(title, column.AddEqually(lines, kHalfGap));
}

Piece QDFourQuadrantScreen::CreateEnergyPairBox(int magnitude, int title) const {
  const auto consumed = Find(VariableCode(magnitude, kNoKind, kNoPhase));
  const auto generated = Find(VariableCode(Generated(magnitude), kNoKind, kNoPhase));
  const auto line = [this](int label, const std::optional<FoundVariable>& energy) -> Line {
    if (!energy) return kHalfGap;
    return {kLabelLine, Beside(Label(TextId(label), kLabelFont), 50, Value(*energy))};
  };
  const auto& first = consumed ? consumed : generated;
  return Box(first ? WithUnit(TextId(title), *first) : TextId(title),
             Vertical{34, line(kConsumedText, consumed), 33, line(kGeneratedText, generated), 33});
}

Piece QDFourQuadrantScreen::CreateEnergyLayout(int magnitude, int label) const {
  const auto consumed = Find(VariableCode(magnitude, kNoKind, kNoPhase));
  const auto generated = Find(VariableCode(Generated(magnitude), kNoKind, kNoPhase));
  if (!consumed && !generated) return {};
  return EnergyCells(
      Label(WithUnitPieces(TextId(label), consumed ? *consumed : *generated), kLabelFont),
      consumed ? Value(*consumed) : Piece(), generated ? Value(*generated) : Piece());
}

Piece QDFourQuadrantScreen::CreateEnergyBox(const QDText& consumed, const QDText& generated) {
  return CreateBoxLayout(
      TextId(181_text),
      {EnergyCells({}, Label(consumed, kHeadingFont), Label(generated, kHeadingFont)),
       CreateEnergyLayout(magnitude::kActiveEnergy, 129_text),
       CreateEnergyLayout(magnitude::kCapacitiveEnergy, 130_text),
       CreateEnergyLayout(magnitude::kInductiveEnergy, 131_text),
       CreateEnergyLayout(magnitude::kApparentEnergy, 132_text)});
}

Piece QDFourQuadrantScreen::CreateColumn(const std::vector<Weighted>& boxes, int free_weight) {
  Pieces pieces;
  std::vector<int> weights;
  for (const auto& [box, weight] : boxes) {
    if (!box) continue;
    pieces.push_back(box);
    weights.push_back(weight);
  }
  if (free_weight > 0) {
    pieces.emplace_back();
    weights.push_back(free_weight);
  }
  return BelowPhases(PhaseHeadings(4, 16), AdjustBoxsLayout(pieces, weights));
}

Piece QDFourQuadrantScreen::CreateHarmonicColumn(const Harmonics& harmonics, int first) {
  Pieces rows;
  for (int order = first; order <= harmonics.orders; ++order) {
    const QDWString key = QDFormat(harmonics.limits_key, order);
    const QDText label = order == 1 ? TextId(816_text) : TextId(564_text, order);
    rows.push_back(
        CreateVariableLayout({harmonics.magnitude, order, 0, 2, label, {key, kUpperLimits}}));
  }
  const Piece box = CreateBoxLayout(TextId(harmonics.title), rows);
  return box ? BelowPhases(PhaseHeadings(3, 20), box) : Piece();
}

Piece QDFourQuadrantScreen::SideBySide(const Piece& left, const Piece& right) {
  if (left && right) return Horizontal{kGap, {50, left}, kGap, {50, right}, kGap};
  return left || right ? PaddedAcross(left ? left : right) : Piece();
}
