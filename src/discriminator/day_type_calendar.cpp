#include "discriminator/day_type_calendar.h"

#include <map>

#include "discriminator/fast_selection_dialog.h"
#include "discriminator/tariff_elements.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/color_swatch.h"

namespace {

constexpr int kFirstYear = 2001;
constexpr int kLastYear = 2133;

QDDateTime Date(int year, int month, int day) { return {year, month, day, 0, 0, 0, 0, 0}; }
int NumberOf(const XmlNode& year) { return ReadInt(year.Value(L"year")); }
bool IsShown(int year) { return year >= kFirstYear && year <= kLastYear; }
QDWString DayPath(const QDDateTime& date) {
  return QDFormat(L"month%d/day%d", date.Month(), date.Day());
}

template <class Visit>
void ForDays(const QDDateTime& first, const QDDateTime& last, const Visit& visit) {
  for (QDDateTime date = first; date <= last; date = CYear::NextDay(date)) visit(date);
}

}  // namespace

void QDDayTypeCalendar::Load(const XmlNode& calendar, const XmlNode& day_types) {
  SetMinDate(Date(kFirstYear, 1, 1));
  SetMaxDate(Date(kLastYear, 12, 31));
  day_types_ = &day_types;
  types_.clear();
  for (const XmlNode* day : day_types.Childs()) {
    if (day->Tag() != L"day") continue;
    types_.push_back(day);
    SetStyleColor(day->Value(L"id"), ReadColor(day->Value(L"color")));
  }
  for (const XmlNode* year : calendar.Childs()) {
    if (year->Tag() == L"year" && IsShown(NumberOf(*year))) LoadYear(*year);
  }
  anchor_.Invalidate();
  modified_ = false;
}

void QDDayTypeCalendar::LoadYear(const XmlNode& year) {
  ForDays(Date(NumberOf(year), 1, 1), Date(NumberOf(year), 12, 31), [&](const QDDateTime& date) {
    const QDWString id = year.Value(DayPath(date));
    if (ChildWith(day_types_, L"day", L"id", id)) SetDayStyle(date, id);
  });
}

void QDDayTypeCalendar::Store(XmlNode& calendar) const {
  std::multimap<int, XmlDocument> years;
  for (const XmlNode* year : Tagged(calendar, L"year")) {
    if (!IsShown(NumberOf(*year))) years.emplace(NumberOf(*year), *year);
  }
  const std::vector<QDDateTime> days = StyledDays();
  auto day = days.begin();
  for (int number = days.empty() ? 0 : day->Year(); day != days.end(); ++number) {
    XmlDocument& year = years.emplace(number, XmlDocument())->second;
    year.Create(L"year");
    year.Root()->SetValue(L"year", number);
    for (; day != days.end() && day->Year() == number; ++day) {
      year.Root()->SetValue(DayPath(*day), GetDayStyle(*day));
    }
  }
  calendar.EraseTag(L"year");
  for (const auto& [number, year] : years) AppendCopy(calendar, *year.Root());
}

void QDDayTypeCalendar::FillList(CListCtrl& list) const {
  CImageList swatches;
  list.DeleteAllItems();
  for (const XmlNode* day : types_) {
    const int swatch = swatches.Add(SwatchImage(ReadColor(day->Value(L"color"))));
    list.InsertItem(-1, day->Value(L"name"), swatch);
  }
  list.SetImageList(swatches);
}

ui::Cell QDDayTypeCalendar::TakeBrush(int list, int picture, int label) {
  CWnd& parent = *GetParent();
  brush_ = parent.Item<CListCtrl>(list).GetNextSelected();
  const XmlNode* type = brush_ < 0 ? nullptr : types_.at(brush_);
  parent.ShowDlgItem(picture, type);
  if (type) {
    const CBitmap swatch = SwatchImage(ReadColor(type->Value(L"color")), {14, 14});
    parent.Item<CStatic>(picture).SetBitmap(swatch);
  }
  parent.SetDlgItemText(label, type ? type->Value(L"name") : QDLoadString(457));
  return ui::Sized(kTextHeight, ui::Row{ui::Sized(-4, ui::Put(picture)), ui::Put(label)});
}

void QDDayTypeCalendar::Paint(const QDDateTime& date, int day_type) {
  const QDWString id = day_type < 0 ? QDWString() : types_.at(day_type)->Value(L"id");
  modified_ |= GetDayStyle(date) != id;
  SetDayStyle(date, id);
}

void QDDayTypeCalendar::FastSelection() {
  const int year = GetDateValue().Year();
  XmlDocument offered(*day_types_);
  offered.Root()->EraseTag(L"Day");  // so that the dialog counts the types as we do
  CDlgFastSelection dialog(GetParent(), offered.Root(), year);
  if (dialog.DoModal() != IDOK) return;
  ForDays(Date(year, 1, 1), Date(year, 12, 31), [&](const QDDateTime& date) {
    if (dialog.Includes(date)) Paint(date, dialog.dayType);
  });
}

bool QDDayTypeCalendar::OnReflect(const ui::Notice& notice, LRESULT&) {
  const QDDateTime current = GetDateValue();
  const bool shift = notice.key == VK_SHIFT;
  if (notice.event == ui::Event::kItem && shift) {
    if (!anchor_.Valid()) anchor_ = current;
    ForDays(std::min(anchor_, current), std::max(anchor_, current),
            [this](const QDDateTime& date) { Paint(date, brush_); });
  } else if (notice.event == ui::Event::kDoubleClick) {
    anchor_ = current;
    Paint(current, brush_);
  } else if (notice.event == ui::Event::kItem) {
    anchor_ = current;
  }
  return false;
}
