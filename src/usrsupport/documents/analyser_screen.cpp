#include "usrsupport/documents/analyser_screen.h"

#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace screen;
using magnitude::kInstant, magnitude::kNoKind, magnitude::kThreePhase;

namespace {

constexpr const wchar_t* kPhaseNames[] = {L"L1", L"L2", L"L3", L"III"};

Vertical BelowHeadings(Piece headings, Piece boxes) {
  return {kGap, {kLabelLine, HiddenBox(std::move(headings))}, {100, std::move(boxes)}, kGap};
}

}  // namespace

Piece QDAnalyserScreen::CreateTextBox(const ScreenBox& box, int kind, int label_share) {
  if (kind > box.last_kind) return {};
  Pieces rows;
  for (const ScreenRow& row : box.rows) {
    rows.push_back(CreateVariableLayout(
        {row.magnitude, kind, row.first_phase, row.last_phase, TextId(row.label), row.limits}));
  }
  for (const SingleRow& row : box.single_rows) {
    const QDText label = row.number < 0 ? TextId(row.label) : TextId(row.label, row.number);
    rows.push_back(CreateOneVariableLayout({row.magnitude, kNoKind, row.number, row.number, label},
                                           label_share));
  }
  return CreateBoxLayout(TextId(box.title), rows);
}

Piece QDAnalyserScreen::PhaseHeadings(int phases, int share) {
  return Headings({kPhaseNames, kPhaseNames + phases}, share);
}

Piece QDAnalyserScreen::Headings(const std::vector<QDText>& texts, int share) {
  Horizontal row{kGap, 100 - static_cast<int>(texts.size()) * share};
  for (const QDText& text : texts) row.Add({{share, Label(text, kHeadingFont)}, kHalfGap});
  return row.Add({kGap});
}

Piece QDAnalyserScreen::CreateValuesRow(const QDText& label, const std::vector<QDWString>& codes,
                                        const SVariableLimitData& limits) const {
  constexpr int kLabelPlaces = 2;
  Pieces values;
  Piece caption;
  for (const QDWString& code : codes) {
    const std::optional<FoundVariable> variable = Find(code);
    if (variable && !caption) caption = Label(WithUnit(label, *variable), kLabelFont);
    values.push_back(variable ? Value(*variable, LimitsOf(limits)) : Piece());
  }
  if (!caption) return {};
  const int count = static_cast<int>(values.size()), share = 100 / (count + kLabelPlaces);
  Horizontal row{kGap, {100 - share * count, caption}};
  for (const Piece& value : values) row.Add({kHalfGap, {share, value}});
  return row.Add({kGap});
}

Piece QDAnalyserScreen::CreateBoxColumn(Piece headings, Pieces boxes, bool keeps_thirds) {
  boxes = Present(std::move(boxes));
  if (keeps_thirds && boxes.size() == 2) boxes.emplace_back();
  return BelowHeadings(std::move(headings),
                       AdjustBoxsLayout(boxes, std::vector<int>(boxes.size(), 1)));
}

Piece QDAnalyserScreen::CreateTextPage(std::span<const ScreenBox> left,
                                       std::span<const ScreenBox> right, int kind) {
  const auto column = [&](std::span<const ScreenBox> table, bool keeps_thirds) {
    Pieces boxes;
    for (const ScreenBox& box : table) boxes.push_back(CreateTextBox(box, kind));
    return CreateBoxColumn(PhaseHeadings(4, 16), std::move(boxes), keeps_thirds);
  };
  return Horizontal{
      kGap, {50, column(left, false)}, kGap, {50, column(right, kind == kInstant)}, kGap};
}

QDDriverControlTab QDAnalyserScreen::CreateValueTabs(std::span<const ScreenBox> left,
                                                     std::span<const ScreenBox> right) {
  QDDriverControlTab tabs;
  tabs.AddTab(CreateTextPage(left, right, kInstant), 138, TextId(138_text));
  tabs.AddTab(CreateTextPage(left, right, magnitude::kMaximum), 136, TextId(136_text));
  tabs.AddTab(CreateTextPage(left, right, magnitude::kMinimum), 137, TextId(137_text));
  return tabs;
}

Piece QDAnalyserScreen::CreateArmonicPage(const Harmonics& harmonics) {
  constexpr size_t kTooManyForOneColumn = 30;
  Pieces rows;
  for (int order = 1; order <= harmonics.orders; ++order) {
    const QDWString key = QDFormat(harmonics.limits_key, order);
    const QDText label = order == 1 ? TextId(816_text) : TextId(564_text, order);
    rows.push_back(
        CreateVariableLayout({harmonics.magnitude, order, 0, 2, label, {key, kUpperLimits}}));
  }
  rows = Present(std::move(rows));
  if (rows.empty()) return {};
  const Piece headings = PhaseHeadings(3, 20);
  const QDText title = TextId(harmonics.title);
  if (rows.size() < kTooManyForOneColumn) {
    return PaddedAcross(BelowHeadings(headings, CreateBoxLayout(title, rows)));
  }
  const int places = static_cast<int>(rows.size()) / 2 + 1;
  const Box box(title, Halves(ArmonicColumn(std::span(rows).first(places), places),
                              ArmonicColumn(std::span(rows).subspan(places), places)));
  return PaddedAcross(BelowHeadings(Halves(headings, headings), box));
}

// Places without a row stay empty, so that both columns are level.
Piece QDAnalyserScreen::ArmonicColumn(std::span<const Piece> rows, int places) const {
  const int between = 100 / (places - 1), rest = 100 - (places - 1) * between;
  Vertical column;
  column.AddRemainder(rest / 2);
  for (int i = 0; i < places; ++i) {
    if (i > 0) column.Add({between});
    column.Add({i < std::ssize(rows) ? Line(kLabelLine, rows[i]) : Line(TextHeight(0, 1))});
  }
  return column.AddRemainder(rest - rest / 2);
}

Piece QDAnalyserScreen::CreateTabbedView(Piece tabs) const {
  Vertical view{kGap, {kLabelLine, StatusRow()}, kGap, {100, std::move(tabs)}, kGap};
  if (HasExtremes()) view.Add({{kEditLine, ResetRow()}, kGap});
  return PaddedAcross(std::move(view));
}

Piece QDAnalyserScreen::CreateBarBox(const ScreenRow& row) {
  const SVariableData data{row.magnitude,  kNoKind,           row.first_phase,
                           row.last_phase, TextId(row.label), row.limits};
  return row.only_bar ? CreateOneVariableAnalogBox(data, row.only_bar) : CreateAnalogBox(data);
}

QDAnalyserScreen::Line QDAnalyserScreen::BarLine(std::span<const ScreenRow> boxes, int bars) {
  Pieces made;
  for (const ScreenRow& box : boxes) made.push_back(CreateBarBox(box));
  return BarLine(made, bars);
}

QDAnalyserScreen::Line QDAnalyserScreen::BarLine(const Pieces& boxes, int bars) const {
  return {TextHeight(bars + 2, 0) + bars * HeightOfSize(metrics_, kBarLine),
          LayoutAnalogBoxes(boxes)};
}

Piece QDAnalyserScreen::CreateMaxDemandAnalogBox(int label, const SVariableLimitData& limits) {
  const Piece total =
      CreateBarBox({magnitude::kDemand, label, limits, kThreePhase, kThreePhase, L"III"});
  return total ? total : CreateBarBox({magnitude::kDemand, label, limits});
}

QDAnalyserScreen::Line QDAnalyserScreen::ArmonicLine(const Harmonics& harmonics) {
  Pieces rows;
  for (int order = 1; order <= harmonics.orders; ++order) {
    std::optional<FoundVariable> variable = Find(VariableCode(harmonics.magnitude, order, 0));
    if (!variable) continue;
    const Limits limits = LimitsOf({QDFormat(harmonics.limits_key, order), kUpperLimits});
    Pieces bars;
    for (int phase = 0; phase < kThreePhase; ++phase) {
      variable->shown.name = FullName(VariableCode(harmonics.magnitude, order, phase));
      bars.push_back(Bar(*variable, QDFormat(L"%d", order), limits));
    }
    rows.push_back(PaddedThirds(bars));
  }
  const int count = static_cast<int>(rows.size());
  if (count == 0) return {0};

  Pieces headings;
  for (int phase = 0; phase < kThreePhase; ++phase) {
    headings.push_back(Label(kPhaseNames[phase], kCentredFont));
  }
  Vertical column{{kLabelLine, PaddedThirds(headings)}};
  for (int i = 0; i < count; ++i) {
    column.Add({kHalfGap, {100 / count + (i < 100 % count ? 1 : 0), rows[i]}});
  }
  return {BarLine(Pieces(), count).size,
          PaddedAcross(Box(TextId(harmonics.title), column.Add({kHalfGap})))};
}

QDAnalyserScreen::Line QDAnalyserScreen::EnergyLine(std::span<const SingleRow> energies,
                                                    std::optional<int> decimals) const {
  Pieces boxes;
  for (const SingleRow& row : energies) {
    auto energy = Find(VariableCode(row.magnitude, kNoKind, row.number));
    if (energy && decimals) energy->shown.decimals = *decimals;
    if (energy) boxes.push_back(BigValueBox(WithUnit(TextId(row.label), *energy), *energy));
  }
  return {TextHeight(4, 3), LayoutAnalogBoxes(boxes)};
}

int QDAnalyserScreen::TextHeight(int half_gaps, int lines) const {
  return half_gaps * HeightOfGap(metrics_, kHalfGap) + lines * HeightOfSize(metrics_, kLabelLine);
}

Piece QDAnalyserScreen::CreateLinesView(const std::vector<Line>& lines) const {
  Vertical view{kGap, {kLabelLine, StatusRow()}, kGap};
  for (const Line& line : lines) {
    if (line.piece) view.Add({line, kGap});
  }
  if (HasExtremes()) view.Add({{kEditLine, ResetRow()}, kGap});
  return view;
}
