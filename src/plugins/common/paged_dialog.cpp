#include "plugins/common/paged_dialog.h"

#include "plugins/common/inner_tabs.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace ui;

void PagedDialog::AddList(const Tab& tab, size_t count, size_t rows_per_page, int width) {
  const size_t first = lists_.empty() ? 0 : lists_.back().first + lists_.back().count;
  List& list = lists_.emplace_back(List{first, count, rows_per_page});
  BeginPage(tab);
  if (count == 0) {
    const Words none(34246_text);
    return EndPage({Put(Add(kLabel, none, {.centred = true})), none.Width()});
  }
  if (count > rows_per_page) list.tabs = Add(ui::kTabs);

  std::vector<Cell> cells{AddHead(), kHalfSmallGap};
  for (size_t i = 0; i < list.Shown(); ++i) {
    list.lines.push_back(AddLine());
    cells.insert(cells.end(), {list.lines.back().layout, kHalfSmallGap});
    ShowRow(first + i, list.lines.back().first_id);
  }
  cells.push_back(AddFoot());
  const Arrangement content = ArrangePart(*this, Column(std::move(cells)));
  list.tabs ? EndPagedList(list, content, width) : EndPage(content, width);
}

void PagedDialog::EndPagedList(const List& list, const Arrangement& content, int width) {
  auto& tabs = static_cast<CTabCtrl&>(Added(list.tabs));
  const auto rows = std::span<const ListedVariable>(rows_).subspan(list.first, list.count);
  for (size_t page = 0; page * list.rows_per_page < list.count; ++page) {
    tabs.InsertItem(static_cast<int>(page), PageCaption(PageOf(rows, page, list.rows_per_page)));
  }
  EndPage(BehindTabs(tabs, content, width), width + 2 * QDLayout::smallGap.cx);
}

void PagedDialog::FinishLists(const Words& note) {
  if (lists_.empty()) {
    BeginPage({});
    EndPage({Column{}});
  }
  Finish(note);
}

LRESULT PagedDialog::OnNotify(const Notice& notice) {
  const LRESULT answer = FormDialog::OnNotify(notice);
  if (notice.event != Event::kSelect) return answer;
  if (notice.id == kTabs) ShowLines(lists_.at(notice.item));
  for (List& list : lists_) {
    if (list.tabs == notice.id) TurnTo(list, notice.item);
  }
  return answer;
}

void PagedDialog::TurnTo(List& list, size_t page) {
  KeepRows();
  list.page = page;
  for (size_t i = 0; i < list.Shown(); ++i) ShowRow(list.FirstShown() + i, list.lines[i].first_id);
  ShowLines(list);
}

// The last page may be shorter than the others.
void PagedDialog::ShowLines(const List& list) {
  for (size_t i = 0; i < list.lines.size(); ++i) {
    for (int control = 0; control < list.lines[i].controls; ++control) {
      Added(list.lines[i].first_id + control).ShowWindow(i < list.Shown());
    }
  }
}

int PagedDialog::ShowLineOf(const wchar_t* code) {
  const auto found = std::ranges::find(rows_, std::wstring_view(code),
                                       [](const ListedVariable& row) { return row.info.name; });
  const size_t row = found - rows_.begin();
  for (List& list : lists_) {
    if (row < list.first || row >= list.first + list.count) continue;
    const size_t page = (row - list.first) / list.rows_per_page;
    ShowPageOf(list.lines.front().first_id);
    if (list.tabs) static_cast<CTabCtrl&>(Added(list.tabs)).SetCurSel(static_cast<int>(page));
    TurnTo(list, page);
    return list.lines[row - list.FirstShown()].first_id;
  }
  return 0;
}

void PagedDialog::KeepRows() {
  for (const List& list : lists_) {
    for (size_t i = 0; i < list.Shown(); ++i) {
      KeepRow(list.FirstShown() + i, list.lines[i].first_id);
    }
  }
}

std::optional<std::pair<size_t, int>> PagedDialog::RowAt(int id) const {
  for (const List& list : lists_) {
    for (size_t i = 0; i < list.Shown(); ++i) {
      const Line& line = list.lines[i];
      if (Run(line.first_id, line.controls).Has(id)) {
        return std::pair(list.FirstShown() + i, line.first_id);
      }
    }
  }
  return std::nullopt;
}

QDWString PagedDialog::LabelOf(size_t row) const {
  const QDWString unit = rows_[row].Unit();
  if (unit.IsEmpty()) return rows_[row].title;
  return QDFormat(L"%s (%s)", rows_[row].title.Text(), unit.Text());
}

int PagedDialog::LabelWidth() const {
  const CFont font;
  int width = 0;
  for (size_t row = 0; row < rows_.size(); ++row) {
    width = std::max(width, font.TextSize(LabelOf(row)).cx);
  }
  return width + QDLayout::smallGap.cx;
}
