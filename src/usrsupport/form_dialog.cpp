#include "usrsupport/form_dialog.h"

#include <ranges>

#include "platform/ui/item_controls.h"
#include "platform/ui/value_controls.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

constexpr Template kEmpty{{200, 100}, kFixedFrame};
constexpr Control kButtons[] = {
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};

constexpr int kNoPage = -1;

// Pixels.
constexpr int kNarrowest = 320;
constexpr int kTabPicture = 24, kTabMargins = 28;
constexpr int kWidestTabs = 980;  // more of them scroll

std::vector<std::wstring> Split(std::wstring_view text, wchar_t separator) {
  std::vector<std::wstring> parts;
  for (const auto part : std::views::split(text, separator)) {
    if (!part.empty()) parts.emplace_back(part.begin(), part.end());
  }
  return parts;
}

}  // namespace

Words::Words(int text_id) : text(QDLoadString(text_id)) {}
Words::Words(const wchar_t* literal) : text(literal) {}
Words::Words(const QDWString& literal) : text(literal) {}
Words::Words(int text_id, int number) : text(QDFormat(QDLoadString(text_id).Text(), number)) {}
Words::Words(int text_id, const wchar_t* name)
    : text(QDFormat(QDLoadString(text_id).Text(), name)) {}

int Words::Width() const { return IsEmpty() ? 0 : CFont().TextSize(text).cx; }

FormDialog::FormDialog(CWnd* parent) : CDialog(kEmpty, parent) {
  if (QDLayout::charHeight == 0) QDLayout::SetupMetrics();
  OnSelect(kTabs, &FormDialog::OnTab);
}

void FormDialog::BeginPage(const Tab& tab) {
  if (pages_.empty() && !tab.caption.IsEmpty()) AddControl({kTabs, ui::kTabs});
  pages_.push_back({tab});
}

int FormDialog::Add(Kind kind, const Words& text, const Traits& traits) {
  const int id = kFirstId + static_cast<int>(added_.size());
  added_.push_back(&AddControl({id, kind, text.text.Text(), traits}));
  pages_.back().controls.push_back(added_.back());
  return id;
}

void FormDialog::Add(std::span<const Control> controls) {
  for (const Control& control : controls) {
    AddControl(control);
    for (int i = 0; i < control.ids.count; ++i) {
      pages_.back().controls.push_back(GetDlgItem(control.ids.first + i));
    }
  }
}

Cell FormDialog::AddRows(int count, const std::vector<FieldColumn>& columns) {
  constexpr int kNumberWidth = -6;  // millimetres
  std::vector<Cell> rows;
  for (int row = -1; row < count; ++row) {
    const bool headings = row < 0;
    std::vector<Cell> cells{
        Sized(kNumberWidth, Put(Add(kLabel, headings ? QDWString() : QDFormat(L"%d", row + 1))))};
    for (const FieldColumn& column : columns) {
      const Control field[] = {{column.first_id + row, column.kind, {}, column.traits}};
      if (!headings) Add(field);
      const int id = headings ? Add(kLabel, column.heading) : column.first_id + row;
      cells.insert(cells.end(), {kHalfSmallGap, Sized(column.share, Put(id))});
    }
    if (!headings) rows.push_back(kHalfSmallGap);
    rows.push_back(Row(std::move(cells)));
  }
  return Column(std::move(rows));
}

void FormDialog::EndPage(const Group& content) {
  EndPage(ArrangePart(*this, content.layout), content.width);
}

void FormDialog::EndPage(const Arrangement& content, int width) {
  pages_.back().content = content;
  std::erase_if(pages_.back().controls, [](CWnd* control) { return !control->IsWindowVisible(); });
  width_ = std::max(width_, width);
}

void FormDialog::BeginSubPages(const Tab& tab) {
  BeginPage(tab);
  pages_.back().sub_tabs = Add(ui::kTabs);
  OnSelect(pages_.back().sub_tabs, &FormDialog::OnSubTab);
}

void FormDialog::EndSubPages() {
  std::vector<Page> sub_pages;
  for (; !pages_.back().sub_tabs; pages_.pop_back()) {
    sub_pages.insert(sub_pages.begin(), std::move(pages_.back()));
  }
  pages_.back().sub_pages = sub_pages;
  FillTabs(pages_.back().sub_tabs, sub_pages);

  const SIZE gap = QDLayout::smallGap;
  auto* tabs = &Item<CTabCtrl>(pages_.back().sub_tabs);
  tabs->MoveWindow({0, 0, kNarrowest, kNarrowest});
  const int above = tabs->PageRect().top + gap.cy;
  const auto place = [=](const RECT& room) {
    tabs->MoveWindow(room);
    Place(sub_pages,
          {room.left + gap.cx, room.top + above, room.right - gap.cx, room.bottom - gap.cy});
  };
  EndPage({above + HeightOf(sub_pages) + gap.cy, place}, width_ + 2 * gap.cx);
}

int FormDialog::HeightOf(const std::vector<Page>& pages) {
  int height = 0;
  for (const Page& page : pages) height = std::max(height, page.content.height);
  return height;
}

void FormDialog::Place(const std::vector<Page>& pages, const RECT& room) {
  for (const Page& page : pages) {
    const int bottom = page.sub_tabs ? room.bottom : room.top + page.content.height;
    page.content.place({room.left, room.top, room.right, bottom});
  }
}

void FormDialog::FillTabs(int id, const std::vector<Page>& pages) {
  auto& tabs = Item<CTabCtrl>(id);
  CImageList pictures(kTabPicture, kTabPicture);
  std::vector<int> places;
  for (const Page& page : pages) {
    const CBitmap picture = page.tab.picture ? CBitmap::Load(page.tab.picture) : CBitmap();
    places.push_back(picture.IsEmpty() ? -1
                     : picture.Width() == kTabPicture && picture.Height() == kTabPicture
                         ? pictures.Add(picture)
                         : pictures.Add(picture.Scaled(kTabPicture, kTabPicture)));
  }
  tabs.SetImageList(pictures);
  for (int i = 0; i < std::ssize(pages); ++i) {
    tabs.InsertItem(i, pages[i].tab.caption.text, places[i]);
  }
}

void FormDialog::Finish(const Words& note) {
  const SIZE gap = QDLayout::smallGap;
  const int height = HeightOf(pages_);
  int tabs_width = 0;
  for (const Page& page : pages_) {
    tabs_width += page.tab.caption.Width() + (page.tab.picture ? kTabPicture : 0) + kTabMargins;
  }
  width_ = std::max(width_, std::min(tabs_width, kWidestTabs));

  // From the outside inwards: the margin, the tabs' edge, the pages.
  RECT frame{gap.cx, gap.cy, gap.cx + std::max({width_, note.Width(), kNarrowest}),
             gap.cy + height};
  RECT room = frame;
  if (auto* tabs = dynamic_cast<CTabCtrl*>(GetDlgItem(kTabs))) {
    FillTabs(kTabs, pages_);
    tabs->MoveWindow(frame);
    room.Offset(gap.cx, tabs->PageRect().top + gap.cy);
    frame.right = room.right + gap.cx;
    frame.bottom = room.bottom + gap.cy;
    tabs->MoveWindow(frame);
  }
  Place(pages_, room);

  int y = frame.bottom + gap.cy;
  if (!note.IsEmpty()) {
    AddControl({kNote, kLabel, note.text.Text()})
        .MoveWindow({frame.left, y, frame.right, y + QDLayout::charHeight});
    y += QDLayout::charHeight + gap.cy;
  }
  const int bottom = y + QDLayout::Size2Pixels(kButtonHeight).cy;
  for (const Control& button : kButtons) AddControl(button);
  ArrangePart(*this, OkCancel()).place({frame.left, y, frame.right, bottom});
  SetClientSize({frame.right + gap.cx, bottom + gap.cy});
  if (pages_.size() > 1 || (!pages_.empty() && SubTabsOf(0))) ShowPage(0);
  KeepShown(pages_);
}

QDWString FormDialog::ShownBy(int id) const {
  if (const auto* moment = dynamic_cast<const CDateTimeCtrl*>(GetDlgItem(id))) {
    return QDFormat(L"%lld", static_cast<long long>(moment->GetTime().Seconds()));
  }
  const auto* button = dynamic_cast<const CButton*>(GetDlgItem(id));
  return button ? QDFormat(L"%d %d", button->GetCheck(), GetCheckedRadio(id)) : GetDlgItemText(id);
}

void FormDialog::KeepShown(const std::vector<Page>& pages) {
  for (const Page& page : pages) {
    for (const CWnd* control : page.controls) {
      first_shown_[control->GetDlgCtrlID()] = ShownBy(control->GetDlgCtrlID());
    }
    KeepShown(page.sub_pages);
  }
}

bool FormDialog::IsTouched(int id) const {
  const auto first = first_shown_.find(id);
  return first != first_shown_.end() && (picked_.contains(id) || ShownBy(id) != first->second);
}

LRESULT FormDialog::OnNotify(const Notice& notice) {
  if (notice.event == Event::kSelect) picked_.insert(notice.id);
  return CDialog::OnNotify(notice);
}

void FormDialog::Show(const std::vector<Page>& pages, int index) {
  for (int i = 0; i < std::ssize(pages); ++i) {
    const Page& page = pages[i];
    for (CWnd* control : page.controls) control->ShowWindow(i == index);
    if (page.sub_tabs) {
      Show(page.sub_pages, i == index ? Item<CTabCtrl>(page.sub_tabs).GetCurSel() : kNoPage);
    }
  }
}

void FormDialog::OnSubTab(const Notice& notice) {
  Show(std::ranges::find(pages_, notice.id, &Page::sub_tabs)->sub_pages, notice.item);
}

void FormDialog::ShowPageOf(int id) {
  const CWnd* control = GetDlgItem(id);
  for (int i = 0; pages_.size() > 1 && i < std::ssize(pages_); ++i) {
    if (!std::ranges::count(pages_[i].controls, control)) continue;
    Item<CTabCtrl>(kTabs).SetCurSel(i);
    ShowPage(i);
  }
}

bool FormDialog::Refuse(int id, const Words& message) {
  ShowPageOf(id);
  RefuseField(id, message.text);
  return false;
}

FormDialog::Group FormDialog::InLines(const Groups& groups, std::wstring_view lines) {
  std::vector<Cell> rows;
  int width = 0;
  for (const std::wstring& line : Split(lines, L'|')) {
    const std::vector<std::wstring> entries = Split(line, L' ');
    const int count = static_cast<int>(entries.size());
    std::vector<Cell> cells;
    int rest = 100, last_share = 0;
    for (const std::wstring& entry : entries) {
      const size_t sign = entry.find(L'=');
      const QDWString name(std::wstring_view(entry).substr(0, sign));
      const auto group = std::ranges::find(groups, name, &Groups::value_type::first);
      if (group == groups.end()) continue;
      const int share = sign == entry.npos ? 100 / count : ReadInt(entry.c_str() + sign + 1);
      cells.push_back(Sized(share, group->second.layout));
      rest -= share;
      last_share = share;
      width = std::max(width, group->second.width * 100 / share + count * QDLayout::smallGap.cx);
    }
    if (cells.empty()) continue;
    if (rest == 1) cells.back() = Sized(last_share + rest, cells.back());  // thirds leave one over
    if (rest > 1) cells.insert(cells.begin(), rest / 2);
    rows.push_back(Row(std::move(cells)));
  }
  return {Column(std::move(rows)), width};
}
