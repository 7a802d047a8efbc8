#include "plugins/quality/documents_selection.h"

#include "tools/texts/text_id.h"
#include "usrsupport/documents/selection_creator.h"

using namespace quality;
using namespace screen;

namespace {

// How a grid looks.
struct GridStyle {
  int columns = kPhaseCount + 1;
  int label_share = 50;
  bool padded = true;  // its lines, at both ends
  STagFont label_font = kCentredFont, all_font = kCentredFont, head_font = kCentredFont;
  bool literal_heads = false;
  bool wide_lines = false;
};

QDText TextOf(const LabelPieces& label) {
  QDText text;
  for (const LabelPiece& piece : label) text += piece.text ? TextId(piece.text) : piece.literal;
  return text;
}

Piece Cells(const Pieces& cells) {
  if (cells.size() == 1) return cells[0];
  if (cells.size() == kPhaseCount) {
    return Horizontal{{33, cells[0]}, kGap, {34, cells[1]}, kGap, {33, cells[2]}};
  }
  return Horizontal{{25, cells[0]}, kGap, {25, cells[1]}, kGap,
                    {25, cells[2]}, kGap, {25, cells[3]}};
}

Piece GridLineOf(const GridStyle& style, const Piece& label, const Piece& cells) {
  const QDDriverLayout::CObject left(style.label_share, label);
  const QDDriverLayout::CObject right(100 - style.label_share, cells);
  return style.padded ? Horizontal{kGap, left, kGap, right, kGap} : Horizontal{left, kGap, right};
}

// Both with these shares, or the one that is there in the middle.
template <typename Layout>
Layout Pair(const Piece& first, const Piece& second, int first_share = 50) {
  if (first && second) return {{first_share, first}, kGap, {100 - first_share, second}};
  return {10, {80, first ? first : second}, 10};
}

class QDSelectionXmlCreatorQuality : public QDSelectionCreator {
 public:
  QDSelectionXmlCreatorQuality(const Model& model, const SelectionRequest& request)
      : QDSelectionCreator(request) {
    if (Asks(model.special_kinds)) {
      const PageTab tab = SpecialTab(request.mask & model.special_kinds);
      tabs_.AddTab(CreateWaveformPage(model), tab.picture, TextId(tab.caption));
    } else if (Asks(kFlagDeviceEvents)) {
      tabs_.AddTab(CreateEventsPage(), 165, TextId(32680_text));
    } else {
      if (Asks(kValueKinds)) tabs_.AddTab(CreateGeneralPage(), 139, TextId(3329_text));
      if (Asks(kFlagDiscriminable) || !Asks(kRecordedKinds)) return;
      tabs_.AddTab(CreateHarmonicsPage(), 161, TextId(562_text));
      tabs_.AddTab(CreateQualityPage(), 139, TextId(825_text));
    }
  }

  bool HasPages() const { return !tabs_.tabs.empty(); }

 private:
  Piece CreateSelection() override { return WithTariffNote(tabs_); }

  VariableRows OfferedOf(VariableRows rows) const {
    const auto is_offered = [this](const QDWString& code) { return Offer(code).has_value(); };
    std::erase_if(rows, [&](auto& row) { return std::ranges::none_of(row.codes, is_offered); });
    return rows;
  }

  // Adds the row's names to those of the columns.
  Piece CreateRow(const VariableRow& row, const GridStyle& style,
                  std::vector<Names>& columns) const {
    Pieces cells(style.columns);
    Names names;
    QDText label = TextOf(row.label);
    for (size_t i = 0; i < row.codes.size(); ++i) {
      const std::optional<Offered> offered = Offer(row.codes[i]);
      if (!offered) continue;
      cells[i] = offered->check;
      names.push_back(offered->name);
      columns[i].push_back(offered->name);
      if (offered->HasVariants()) label += L"*";
    }
    return GridLineOf(style, MultiCheck(label, names, style.label_font), Cells(cells));
  }

  // The line that ticks all, and that of the columns if there are several.
  static Pieces CreateHeads(const GridStyle& style, const std::vector<Names>& columns) {
    constexpr const wchar_t* kNames[] = {L"L1", L"L2", L"L3", L"III"};
    constexpr int kTexts[] = {153_text, 154_text, 155_text, 156_text};
    Names all;
    Pieces checks;
    for (size_t i = 0; i < columns.size(); ++i) {
      all.insert(all.end(), columns[i].begin(), columns[i].end());
      checks.push_back(MultiCheck(style.literal_heads ? kNames[i] : TextId(kTexts[i]), columns[i],
                                  style.head_font));
    }
    Pieces heads{GridLineOf(style, {}, MultiCheck(TextId(183_text), all, style.all_font))};
    if (columns.size() > 1) heads.push_back(GridLineOf(style, {}, Cells(checks)));
    return heads;
  }

  // Of rows that are offered, and empty lines up to so many `places`.
  Vertical CreateGrid(const VariableRows& rows, const GridStyle& style, size_t places = 0) const {
    std::vector<Names> columns(style.columns);
    Pieces lines;
    for (const VariableRow& row : rows) lines.push_back(CreateRow(row, style, columns));
    lines.resize(std::max(places, lines.size()));
    const Pieces heads = CreateHeads(style, columns);
    lines.insert(lines.begin(), heads.begin(), heads.end());

    Vertical grid{50};
    for (const Piece& line : lines) {
      if (&line != &lines.front()) grid.Add({style.wide_lines ? kGap : kHalfGap});
      grid.Add({{style.wide_lines ? kEditLine : row_height_, line}});
    }
    return grid;
  }

  Piece CreateClosedGrid(const VariableRows& all_rows, const GridStyle& style) const {
    const VariableRows rows = OfferedOf(all_rows);
    if (rows.empty()) return {};
    Vertical grid = CreateGrid(rows, style);
    return style.wide_lines ? grid.Add({50}) : grid.Add({kHalfGap, 50});
  }

  Piece CreateGridBox(int title, const VariableRows& rows, int columns) const {
    const Piece grid = CreateClosedGrid(rows, {.columns = columns});
    return grid ? Box(TextId(title), grid, kCentredFont) : Piece();
  }

  // A split by tariff leaves only the energies.
  Piece CreateGeneralPage() const {
    const auto box = [this](int title, const VariableRows& rows, int columns) {
      return Asks(kFlagDiscriminable) ? Piece() : CreateGridBox(title, rows, columns);
    };
    const auto line = [](const Piece& left, const Piece& right) {
      return left || right ? Pair<Horizontal>(left, right) : Piece();
    };
    const Piece upper = line(box(825_text, InstantRows(), 4), box(128_text, PowerRows(), 4));
    const Piece lower =
        line(CreateGridBox(181_text, EnergyRows(), 1), box(33024_text, EventRows(), kPhaseCount));
    if (!upper && !lower) return {};
    const Vertical lines = Pair<Vertical>(upper, lower, 60);
    Vertical page{kGap};
    for (const auto& item : lines.Objects()) page.Add({item});
    return PaddedAcross(page.Add({kGap}));
  }

  Piece CreateHarmonicsGrid(const wchar_t* family) const {
    const auto thirds = InThirds(OfferedOf(HarmonicRows(family)));
    if (thirds[0].empty()) return {};
    const auto column = [&](int i) {
      const GridStyle style{
          .columns = kPhaseCount, .all_font = kHeadingFont, .head_font = kHeadingFont};
      Vertical grid = CreateGrid(thirds[i], style, thirds[0].size());
      return Piece(grid.Add({50}));
    };
    return PaddedThirds({column(0), column(1), column(2)});
  }

  Piece CreateHarmonicsPage() const {
    QDDriverControlTab families;
    families.AddTab(CreateHarmonicsGrid(L"V"), 142, TextId(808_text));
    families.AddTab(CreateHarmonicsGrid(L"A"), 143, TextId(809_text));
    return families.tabs.empty() ? Piece() : PaddedAcross(PaddedDown(families));
  }

  Piece CreateQualityPage() const {
    const VariableRows rows = VariousRows({{{33028_text}, InTotal(L"KDV")},
                                           {{33029_text}, InTotal(L"KAV")},
                                           {{33081_text}, InTotal(L"KDA")},
                                           {{33082_text}, InTotal(L"KAA")}});
    const Piece grid = CreateClosedGrid(rows, {.label_share = 70, .padded = false});
    return grid ? PaddedAcross(grid) : Piece();
  }

  Piece CreateWaveformPage(const Model& model) const {
    const GridStyle style{.padded = false,
                          .label_font = {},
                          .all_font = {},
                          .literal_heads = true,
                          .wide_lines = true};
    const Piece grid = CreateClosedGrid(SpecialRows(model, false), style);
    return grid ? Horizontal{10, {80, grid}, 10} : Piece();
  }

  Piece CreateEventsPage() const {
    const std::optional<Offered> events = Offer(L"TEVE");
    if (!events) return {};
    const Horizontal row{
        20, {50, MultiCheck(TextId(34194_text), {events->name})}, kGap, {10, events->check}, 20};
    return Vertical{50, {row_height_, row}, 50};
  }

  QDDriverControlTab tabs_;
};

}  // namespace

bool CreateQualitySelection(const Model& model, const SelectionRequest& request, QDString& xml) {
  QDSelectionXmlCreatorQuality creator(model, request);
  return creator.HasPages() && creator.CreateXmlCode(xml);
}
