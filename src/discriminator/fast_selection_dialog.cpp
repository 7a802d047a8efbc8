#include "discriminator/fast_selection_dialog.h"

#include <span>

#include "discriminator/tariff_elements.h"
#include "platform/ui/year_calendar.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum { kType = 5005, kYear = 5272, kDaysBox = 5273, kMonthsBox = 5274, kTypeLabel = 5275 };
constexpr int kDays[] = {5276, 5277, 5278, 5279, 5280, 5281, 5282};
constexpr int kMonths[] = {5290, 5291, 5292, 5293, 5294, 5295, 5305, 5307, 5309, 5310, 5312, 5314};

constexpr Control Day(int day, Caption name) { return {kDays[day], kCheckBox, name}; }
constexpr Control Month(int month) { return {kMonths[month - 1], kCheckBox, Text(435 + month)}; }

constexpr Control kControls[] = {
    {kYear, kLabel},
    {kDaysBox, kGroupBox, Text(434)},
    Day(0, Text(449)),
    Day(1, Text(450)),
    Day(2, Text(451)),
    Day(3, Text(452)),
    Day(4, Text(453)),
    Day(5, Text(454)),
    Day(6, Text(448)),
    {kMonthsBox, kGroupBox, Text(435)},
    Month(1),
    Month(2),
    Month(3),
    Month(4),
    Month(5),
    Month(6),
    Month(7),
    Month(8),
    Month(9),
    Month(10),
    Month(11),
    Month(12),
    {kTypeLabel, kLabel, Text(455)},
    {kType, kComboBox},
    {IDOK, kImageButton, Text(428), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(429), {.image = 72}},
};
constexpr Template kFastSelectionDialog{{290, 170}, kFixedFrame, kControls, Text(456)};

Cell DayRow(int first) { return Row{Put(kDays[first]), Put(kDays[first + 1])}; }
Cell MonthRow(int first) { return Row{Put(kMonths[first]), Put(kMonths[first + 6])}; }

uint32_t Ticked(const CDialog& dialog, std::span<const int> boxes) {
  uint32_t mask = 0;
  for (size_t bit = 0; bit < boxes.size(); ++bit) {
    if (dialog.IsDlgButtonChecked(boxes[bit])) mask |= 1u << bit;
  }
  return mask;
}

}  // namespace

CDlgFastSelection::CDlgFastSelection(CWnd* parent, const XmlNode* day_types, int year)
    : CDialog(kFastSelectionDialog, parent), day_types_(day_types), year_(year) {}

bool CDlgFastSelection::SetMaxMinMonth(int first, int last) {
  const bool valid = first >= 1 && first <= last && last <= 12;
  first_month_ = valid ? first : 1;
  last_month_ = valid ? last : 12;
  return valid;
}

bool CDlgFastSelection::Includes(const QDDateTime& date) const {
  return (months >> (date.Month() - 1) & 1) && (weekDays >> CYear::Weekday(date) & 1);
}

bool CDlgFastSelection::OnInitDialog() {
  SetDlgItemText(kYear, QDFormat(L"%s: %d", QDLoadString(432), year_));
  InitializeDayTypes();
  for (int month = 1; month <= 12; ++month) {
    EnableDlgItem(kMonths[month - 1], month >= first_month_ && month <= last_month_);
  }
  Arrange(*this, Column{Put(kYear),
                        Row{Box(kDaysBox, {DayRow(0), DayRow(2), DayRow(4), Put(kDays[6])}),
                            Box(kMonthsBox, {MonthRow(0), MonthRow(1), MonthRow(2), MonthRow(3),
                                             MonthRow(4), MonthRow(5)})},
                        LabelAbove(kTypeLabel, kType), OkCancel()});
  return true;
}

void CDlgFastSelection::InitializeDayTypes() {
  if (!day_types_) return;
  auto& types = Item<CComboBox>(kType);
  for (const XmlNode* day : day_types_->Childs()) {
    const bool capitals = day->Tag() == L"Day";
    if (!capitals && day->Tag() != L"day") continue;
    const int item = types.AddString(day->Value(capitals ? L"Name" : L"name"));
    const COLORREF colour = ReadColor(day->Value(capitals ? L"Color" : L"color"));
    types.SetItemImage(item, SwatchImage(colour, {16, 14}));
  }
  types.SetCurSel(0);
}

void CDlgFastSelection::OnOK() {
  weekDays = Ticked(*this, kDays);
  months = Ticked(*this, kMonths);
  dayType = Item<CComboBox>(kType).GetCurSel();
  EndDialog(IDOK);
}
