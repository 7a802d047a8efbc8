#include "plugins/common/documents_three_columns.h"

#include "tools/format.h"

using namespace screen;

QDSelectionCreator::Names QDThreeColumnSelection::Lines::All() const {
  Names all;
  for (const Names& column : columns) all.insert(all.end(), column.begin(), column.end());
  return all;
}

void QDThreeColumnSelection::AddLine(Lines& lines, const QDText& label,
                                     const std::vector<QDWString>& codes,
                                     const STagFont& font) const {
  Pieces cells(kColumns);
  Names names;
  bool has_variants = false;
  for (size_t i = 0; i < codes.size(); ++i) {
    const std::optional<Offered> offered = Offer(codes[i]);
    if (!offered) continue;
    cells[i] = offered->check;
    names.push_back(offered->name);
    lines.columns[i].push_back(offered->name);
    has_variants |= offered->HasVariants();
  }
  if (names.empty()) return;
  lines.labels.push_back(MultiCheck(has_variants ? label + L"*" : label, std::move(names), font));
  lines.cells.push_back(std::move(cells));
}

Pieces QDThreeColumnSelection::ColumnChecks(const Lines& lines, wchar_t letter) {
  Pieces checks;
  for (int i = 0; i < kColumns; ++i) {
    checks.push_back(MultiCheck(QDFormat(L"%c%d", letter, i + 1), lines.columns[i], kCentredFont));
  }
  return checks;
}
