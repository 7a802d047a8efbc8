#include "discriminator/calendar_dialog.h"

#include "toolsmfc/image_button.h"
#include "toolsmfc/list_border.h"

namespace {

using namespace ui;

enum { kFast = 5007, kColour = 5263, kTypes = 5269, kFrame = 5271, kYear = 5272, kChosen = 5297 };
constexpr ListColumn kColumns[] = {{Text(355)}};
constexpr Control kControls[] = {
    {kYear, kDayTypeCalendar, Text(432)},
    {kColour, kPicture},
    {kChosen, kLabel},
    {kFrame, kListBorder, Text(431)},
    {kTypes, kList, {}, {.columns = kColumns, .columnCount = 1}},
    {kFast, kImageButton, Text(433), {.image = 82}},
    {IDOK, kImageButton, Text(428), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(429), {.image = 72}},
};
constexpr Template kCalendarDialog{{560, 330}, kMaximiseFrame, kControls, Text(919)};

}  // namespace

CDlgCalendar::CDlgCalendar(CWnd* parent, XmlNode* calendar, const XmlNode* day_types)
    : KeepsChanges(kCalendarDialog, parent), calendar_(*calendar), day_types_(*day_types) {
  Bind(kYear, year_);
  OnItem(kTypes, &CDlgCalendar::ShowSelectedDayType);
  OnClick(kFast, &CDlgCalendar::OnFastSelection);
}

bool CDlgCalendar::OnInitDialog() {
  auto& frame = Item<CListBorder>(kFrame);
  frame.SetMargin(5);
  frame.SetButtonsColumns(1);
  frame.LinkControl(GetDlgItem(kTypes), false);
  year_.Load(calendar_, day_types_);
  year_.FillList(Item<CListCtrl>(kTypes));
  Item<CListCtrl>(kTypes).Select(0);  // without one, a double click would clear a day
  ShowSelectedDayType();
  return true;
}

void CDlgCalendar::ShowSelectedDayType() {
  const Cell chosen = year_.TakeBrush(kTypes, kColour, kChosen);
  Arrange(*this,
          Column{Row{Sized(80, Put(kYear)), Column{chosen, Sized(100, Put(kFrame)), Put(kFast)}},
                 OkCancel()});
  SetMinimumSize({400, 300});
}

void CDlgCalendar::OnOK() {
  year_.Store(calendar_);
  EndDialog(IDOK);
}
