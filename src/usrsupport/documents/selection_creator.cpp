#include "usrsupport/documents/selection_creator.h"

#include "support/discriminator_index.h"
#include "tools/guid.h"
#include "tools/pictures.h"
#include "tools/texts/text_id.h"

using namespace screen;

QDSelectionCreator::QDSelectionCreator(const SelectionRequest& request, int line)
    : QDXmlCreator(request.driver, request.metrics),
      max_min_(request.max_min),
      row_height_(HeightOfSize(request.metrics, line)),
      tariffs_(!max_min_ && request.mask & kFlagDiscriminable
                   ? TariffPrefixes(request.discriminator)
                   : Names()),
      mask_(tariffs_.empty() ? request.mask & ~kFlagDiscriminable : request.mask) {}

bool QDSelectionCreator::CreateXmlCode(QDString& xml) {
  const Piece selection = max_min_ && IsStarting() ? Piece() : CreateSelection();
  WriteDocument(xml, "varsSelection", [&](QDScreenWriter& out) {
    for (const CheckPicture* picture : {&checked_, &unchecked_}) {
      if (picture->id.IsEmpty()) continue;
      const auto image = out.Open("image");
      out.Text("imageId", picture->id);
      out.Word("image64", picture->encoded.View());
    }
    WriteOutermost(out, selection);
  });
  return true;
}

std::optional<QDSelectionCreator::Offered> QDSelectionCreator::Offer(const wchar_t* code,
                                                                     bool with_tariffs) const {
  const std::optional<FoundVariable> variable = Find(code);
  if (!variable || !(max_min_ || ServesOneOf(mask_, variable->info.flags))) return std::nullopt;
  Offered offered{variable->shown.name, {}};
  offered.check.variables = {offered.name};
  if (with_tariffs && variable->info.flags & kFlagDiscriminable) {
    for (QDWString prefix : tariffs_) offered.check.variables.push_back(prefix += offered.name);
  }
  return offered;
}

QDDriverControlCheck QDSelectionCreator::MultiCheck(QDText text, Names names,
                                                    const STagFont& font) {
  QDDriverControlCheck check;
  check.multi_check = true;
  check.text = std::move(text);
  check.variables = std::move(names);
  check.font = font;
  return check;
}

QDDriverControlCheck QDSelectionCreator::AllCheck(Names names) {
  return MultiCheck(TextId(183_text), std::move(names));
}

void QDSelectionCreator::EmbedCheckPictures() {
  constexpr int kTick = 112, kEmptySquare = 113;
  for (const auto& [picture, number] : {std::pair(&checked_, kTick), {&unchecked_, kEmptySquare}}) {
    GUID id;
    if (EncodedBmpImage(picture->encoded, number) && NewGUID(&id)) picture->id = guidtow(id);
  }
}

QDDriverControlCheck QDSelectionCreator::RowCheck(Names names) const {
  QDDriverControlCheck check = MultiCheck({}, std::move(names));
  check.checked = checked_.id;
  check.unchecked = unchecked_.id;
  return check;
}

Piece QDSelectionCreator::WithTariffNote(Piece content) const {
  if (tariffs_.empty()) return PaddedAcross(PaddedDown(std::move(content)));
  const Label note(TextId(32400_text), SansSerif(kNormal, kLeft, 60));
  return PaddedAcross(
      Vertical{kGap, {100, std::move(content)}, kHalfGap, {kLabelLine, note}, kHalfGap});
}

Piece QDSelectionCreator::Framed(int title, Piece column) {
  return PaddedDown(Box(TextId(title), std::move(column)));
}

Piece QDSelectionCreator::Unframed(Piece column) {
  return PaddedDown(HiddenBox(std::move(column), L"X"));
}

Vertical QDSelectionCreator::GridColumn(const Pieces& heads, const Pieces& lines) const {
  Vertical column;
  for (const Piece& head : heads) column.Add({kHalfGap, {row_height_, head}});
  column.Add({50});
  for (const Piece& line : lines) column.Add({kHalfGap, {row_height_, line}});
  column.Add({kHalfGap, 50});
  return column;
}

// The few extremes of a meter stand wider apart, in the middle.
Piece QDSelectionCreator::MaxMinColumn(Piece head, const Pieces& lines) const {
  Vertical column{50, kGap, {head ? kEditLine : row_height_, head}};
  for (const Piece& line : lines) column.Add({kGap, {line ? kEditLine : row_height_, line}});
  return column.Add({kGap, 50});
}

Pieces QDSelectionCreator::CreateColumns(const std::vector<int>& titles,
                                         const std::vector<GridLine>& lines) const {
  Pieces labels;
  std::vector<Pieces> cells(titles.size());
  std::vector<Names> column_names(titles.size());
  for (const GridLine& line : lines) {
    Names names;
    Pieces checks(titles.size());
    bool has_variants = false;
    for (size_t i = 0; i < line.codes.size(); ++i) {
      const std::optional<Offered> offered = Offer(line.codes[i]);
      if (!offered) continue;
      checks[i] = PaddedAcross(offered->check);
      names.push_back(offered->name);
      column_names[i].push_back(offered->name);
      has_variants |= offered->HasVariants();
    }
    if (names.empty()) continue;
    labels.push_back(MultiCheck(has_variants ? line.label + L"*" : line.label, std::move(names),
                                max_min_ ? kCentredFont : STagFont()));
    for (size_t i = 0; i < titles.size(); ++i) cells[i].push_back(checks[i]);
  }

  const auto column = [this](const Piece& head, const Pieces& pieces) -> Piece {
    return max_min_ ? MaxMinColumn(head, pieces) : GridColumn({head}, pieces);
  };
  Pieces columns{Unframed(column({}, labels))};
  for (size_t i = 0; i < titles.size(); ++i) {
    columns.push_back(Framed(titles[i], column(PaddedAcross(AllCheck(column_names[i])), cells[i])));
  }
  return columns;
}
