#include "events/ui/time_table_dialogs.h"

#include "discriminator/slot_controls.h"
#include "events/time_tables.h"
#include "platform/ui/message_box.h"
#include "platform/ui/value_controls.h"
#include "tools/format.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"

namespace {

using namespace ui;

enum { kNameLabel = 5612, kName = 5613, kColour = 5619 };
constexpr Control kNameLabelControl{kNameLabel, kLabel, Text(355)};
constexpr Control kNameControl{kName, kEdit, {}, {.limit = 64}};
constexpr Control kOk{IDOK, kImageButton, Text(428), {.image = 73, .isDefault = true}};
constexpr Control kCancel{IDCANCEL, kImageButton, Text(429), {.image = 72}};

namespace day {

enum {
  kClock = 5000,
  kSlotsBox = 5614,
  kSlots = 5615,
  kAdd = 5616,
  kRemove = 5617,
  kModify = 5618,
  kColourLabel = 5620,
  kClockBox = 5621,
};
constexpr ListColumn kColumns[] = {{Text(462)}, {Text(463)}};
constexpr Control kControls[] = {
    kNameLabelControl,
    kNameControl,
    {kColour, kSwatch},
    {kColourLabel, kLabel, Text(411)},
    {kSlotsBox, kGroupBox, Text(461)},
    ListOf(kSlots, kColumns, false),
    {kAdd, kImageButton, Text(415), {.image = 1363}},
    {kModify, kImageButton, Text(416), {.image = 1364}},
    {kRemove, kImageButton, Text(420), {.image = 1365}},
    {kClockBox, kGroupBox, Text(339)},
    {kClock, kDayClock},
    kOk,
    kCancel,
};
constexpr Template kDialog{{460, 220}, kSizingFrame, kControls};

bool ReadTime(const QDWString& text, uint16_t& minutes) {
  constexpr int kLength = 5;
  return text.GetLength() == kLength && QDTimeTableDay::ParseTime(text, minutes);
}

}  // namespace day

namespace slot {

enum { kGrid = 5000, kFromLabel = 5200, kToLabel = 5201, kGridBox = 5210 };
constexpr SlotTimeFields kFrom{5203, 5202, 5205, 5204};
constexpr SlotTimeFields kTo{5207, 5206, 5209, 5208};
constexpr Control Digits(int id) { return {id, kEdit, {}, {.limit = 2, .digits = true}}; }
constexpr Control kControls[] = {
    {kFromLabel, kLabel, Text(462)},
    Digits(kFrom.hours),
    {kFrom.hours_spin, kSpin},
    Digits(kFrom.minutes),
    {kFrom.minutes_spin, kSpin},
    {kToLabel, kLabel, Text(463)},
    Digits(kTo.hours),
    {kTo.hours_spin, kSpin},
    Digits(kTo.minutes),
    {kTo.minutes_spin, kSpin},
    {kGridBox, kGroupBox, Text(339)},
    {kGrid, kMinuteGrid},
    kOk,
    kCancel,
};
constexpr Template kDialog{{260, 150}, kFixedFrame, kControls};

}  // namespace slot

namespace week {

constexpr int kDays = 7;
// The first of seven each, Sunday's.
enum { kClocks = 5340, kBoxes = 5622, kLabels = 5629, kLists = 5636 };
constexpr int kSundayText = 448_text;
// The others are added in the order of the user's week.
constexpr Control kControls[] = {kNameLabelControl, kNameControl};
constexpr Template kDialog{{640, 300}, kSizingFrame, kControls};

QDWString DayTag(int weekday) { return QDFormat(L"day%d", weekday + 1); }

}  // namespace week

namespace year {

enum { kTypes = 5600, kTypesBox = 5601, kYear = 5643, kQuick = 5644, kChosen = 5645 };
constexpr Control kControls[] = {
    kNameLabelControl,
    kNameControl,
    {kYear, kDayTypeCalendar, Text(432)},
    {kColour, kPicture},
    {kChosen, kLabel},
    {kTypesBox, kGroupBox, Text(431)},
    ListOf(kTypes, kNameColumn, false),
    {kQuick, kImageButton, Text(433), {.image = 82}},
    kOk,
    kCancel,
};
constexpr Template kDialog{{600, 350}, kMaximiseFrame, kControls};

}  // namespace year

}  // namespace

QDDlgTimeTable::QDDlgTimeTable(const Template& controls, CWnd* parent, XmlNode* table,
                               std::array<const XmlNode*, kTimeTableKinds> groups)
    : KeepsChanges(controls, parent),
      table_(*table),
      groups_(groups),
      first_content_(ContentOf(*table)) {}

bool QDDlgTimeTable::HasChanges() const {
  return modified_ || GetDlgItemText(kName) != table_.Value(L"name") ||
         ContentOf(table_) != first_content_;
}

void QDDlgTimeTable::ShowName() {
  SetTitle(table_, L"name", 32778_text, 32777_text);
  SetDlgItemText(kName, table_.Value(L"name"));
}

bool QDDlgTimeTable::IsValidName() {
  const QDWString name = GetDlgItemText(kName);
  const bool is_taken = std::ranges::any_of(groups_, [&](const XmlNode* group) {
    const XmlNode* other = ChildWith(*group, L"name", name);
    return other && other != &table_;
  });
  return QDEventEditor::IsValidName(kName, 32780_text, is_taken, 32779_text);
}

void QDDlgTimeTable::StoreName() { Store(table_, L"name", GetDlgItemText(kName)); }

QDDlgTimeTableDaily::QDDlgTimeTableDaily(CWnd* parent, XmlNode* day, const XmlNode* days,
                                         const XmlNode* weeks, const XmlNode* calendars)
    : QDDlgTimeTable(day::kDialog, parent, day, {days, weeks, calendars}) {
  using Self = QDDlgTimeTableDaily;
  BindList(day::kSlots, list_, {day::kAdd, &Self::OnAdd}, {day::kModify, &Self::OnModify},
           {day::kRemove, &Self::OnRemove});
  Bind(kColour, swatch_);
  Bind(day::kClock, clock_);
  OnClick(kColour, &Self::OnColor);
  minutes_.fill(kFree);
}

bool QDDlgTimeTableDaily::OnInitDialog() {
  using namespace day;
  ShowName();
  swatch_.SetColor(ReadColor(table_.Value(L"color")));
  for (const XmlNode* slot : Tagged(table_, L"slot")) Mark(*slot, kInSlot);
  UpdateList();
  const Cell slots = Box(kSlotsBox, {Put(kSlots), Row{Put(kAdd), Put(kModify), Put(kRemove)}});
  ArrangeAtLeast(
      Column{Row{LabelAbove(kNameLabel, kName),
                 Column{kLabelEditGap, kMediumGap, SwatchAndLabel(kColour, kColourLabel)}},
             Row{slots, Box(kClockBox, {Put(kClock)})}, OkCancel()});
  return true;
}

void QDDlgTimeTableDaily::Mark(const XmlNode& slot, Minute value) {
  uint16_t from = 0, to = 0;
  if (day::ReadTime(slot.Value(L"from"), from) && day::ReadTime(slot.Value(L"to"), to) &&
      from <= to) {
    std::fill(minutes_.begin() + from, minutes_.begin() + to, value);
  }
}

void QDDlgTimeTableDaily::UpdateList() {
  clock_.Setup(minutes_.data(), static_cast<int>(minutes_.size()));
  slots_.Create(L"main");
  ElementList::Rows rows;
  for (const QDDayCtrl::STagSlot& run : clock_.Slots()) {
    const QDWString from = SlotTime::OfMinute(run.from).Text();
    const QDWString to = SlotTime::OfMinute(run.to).Text();
    XmlNode* slot = slots_.Root()->NewChild(L"slot");
    slot->SetValue(L"from", from);
    slot->SetValue(L"to", to);
    rows.push_back({slot, {from, to}});
  }
  list_.Show(std::move(rows));
}

void QDDlgTimeTableDaily::EditSlot(const XmlNode* old_slot) {
  XmlDocument edited;
  edited.Create(L"slot");
  if (old_slot) *edited.Root() = *old_slot;
  QDDlgEventNewModifySlot dialog(this, edited.Root(), RGB(0, 255, 0), RGB(255, 0, 0));
  if (dialog.DoModal() != IDOK) return;
  if (old_slot) Mark(*old_slot, kFree);
  Mark(*edited.Root(), kInSlot);
  modified_ = true;
  UpdateList();
}

void QDDlgTimeTableDaily::OnRemove() {
  Mark(*list_.OnlySelected()->element, kFree);
  modified_ = true;
  UpdateList();
}

bool QDDlgTimeTableDaily::IsColorAccepted() {
  const XmlNode& days = *groups_[kDayTable];
  const bool is_taken = std::any_of(days.ChildsBegin(), days.ChildsEnd(), [&](const XmlNode* day) {
    return day != &table_ && ReadColor(day->Value(L"color")) == swatch_.Color();
  });
  return !is_taken || Confirm(this, 32781_text);
}

void QDDlgTimeTableDaily::OnOK() {
  if (!IsValidName() || !IsColorAccepted()) return;
  StoreName();
  Store(table_, L"color", ColorText(swatch_.Color()));
  if (modified_) {
    table_.EraseTag(L"slot");
    for (const XmlNode* slot : slots_.Root()->Childs()) AppendCopy(table_, *slot);
  }
  QDEventEditor::OnOK();
}

QDDlgEventNewModifySlot::QDDlgEventNewModifySlot(CWnd* parent, XmlNode* slot, COLORREF free_colour,
                                                 COLORREF slot_colour)
    : QDEventEditor(slot::kDialog, parent),
      slot_(*slot),
      free_colour_(free_colour),
      slot_colour_(slot_colour) {
  using slot::kFrom, slot::kTo;
  On(Event::kScroll, slot::kGrid, &QDDlgEventNewModifySlot::OnGridDragged);
  for (const int edit : {kFrom.hours, kFrom.minutes, kTo.hours, kTo.minutes}) {
    OnChange(edit, &QDDlgEventNewModifySlot::ShowSlot);
  }
}

bool QDDlgEventNewModifySlot::OnInitDialog() {
  using namespace slot;
  SetTitle(slot_, L"from", 473_text, 474_text);
  Item<QDMinuteGrid>(kGrid).SetColors(free_colour_, slot_colour_);
  kFrom.Set(*this, SlotTime::Read(slot_.Value(L"from")));
  kTo.Set(*this, SlotTime::Read(slot_.Value(L"to")));
  ShowSlot();
  Arrange(*this, Column{Row{Column{Put(kFromLabel), kLabelEditGap, kFrom.Cell()}, kMediumGap,
                            Column{Put(kToLabel), kLabelEditGap, kTo.Cell()}},
                        Box(kGridBox, {Put(kGrid)}), OkCancel()});
  return true;
}

LRESULT QDDlgEventNewModifySlot::OnNotify(const Notice& notice) {
  slot::kFrom.Follow(*this, notice);
  slot::kTo.Follow(*this, notice);
  return CDialog::OnNotify(notice);
}

void QDDlgEventNewModifySlot::OnGridDragged() {
  const auto& grid = Item<QDMinuteGrid>(slot::kGrid);
  slot::kFrom.Set(*this, SlotTime::OfMinute(grid.From()));
  slot::kTo.Set(*this, SlotTime::OfMinute(grid.To()));
}

void QDDlgEventNewModifySlot::ShowSlot() {
  Item<QDMinuteGrid>(slot::kGrid)
      .SetSlot(slot::kFrom.Get(*this).MinuteOfDay(), slot::kTo.Get(*this).MinuteOfDay());
}

void QDDlgEventNewModifySlot::OnOK() {
  // Enter may come while a field still holds the hour 24 beside some minutes.
  const int from = std::min(slot::kFrom.Get(*this).MinuteOfDay(), kMinutesOfDay);
  const int to = std::min(slot::kTo.Get(*this).MinuteOfDay(), kMinutesOfDay);
  if (to < from) return RefuseField(slot::kTo.hours, 469_text);
  Store(slot_, L"from", SlotTime::OfMinute(from).Text());
  Store(slot_, L"to", SlotTime::OfMinute(to).Text());
  QDEventEditor::OnOK();
}

QDDlgTimeTableWeekly::QDDlgTimeTableWeekly(CWnd* parent, XmlNode* week, const XmlNode* weeks,
                                           const XmlNode* days, const XmlNode* calendars)
    : QDDlgTimeTable(week::kDialog, parent, week, {days, weeks, calendars}) {
  OnSelect(Run(week::kLists, week::kDays), &QDDlgTimeTableWeekly::OnSelectDay);
}

bool QDDlgTimeTableWeekly::OnInitDialog() {
  ShowName();
  std::vector<Cell> days;
  for (int i = 0; i < week::kDays; ++i) {
    days.push_back(AddWeekday((LocaleInformationWide().firstDayOfWeek - 1 + i) % week::kDays));
  }
  first_content_ = ContentOf(table_);  // without day tables that are gone
  AddControl(kOk);
  AddControl(kCancel);
  ArrangeAtLeast(Column{LabelAbove(kNameLabel, kName), Row{days[0], days[1], days[2], days[3]},
                        Row{days[4], days[5], days[6], kSmallGap, 25}, OkCancel()});
  return true;
}

Cell QDDlgTimeTableWeekly::AddWeekday(int weekday) {
  using namespace week;
  AddControl({kBoxes + weekday, kGroupBox, Text(kSundayText + weekday)});
  AddControl({kLabels + weekday, kLabel, Text(455)});
  AddControl({kLists + weekday, kComboBox, {}, {.sorted = true}});
  AddControl({kClocks + weekday, kDayClock});

  const XmlNode& days = *groups_[kDayTable];
  auto& list = Item<CComboBox>(kLists + weekday);
  list.AddString(QDLoadString(32044_text));
  for (const XmlNode* day : days.Childs()) {
    list.AddString(day->Value(L"name"), reinterpret_cast<LPARAM>(day));
  }
  const XmlNode* chosen = FindDayTable(days, table_.Value(DayTag(weekday)));
  list.SetCurSel(list.FindItemData(reinterpret_cast<LPARAM>(chosen)));
  OnSelectDay(kLists + weekday);
  return Box(kBoxes + weekday,
             {LabelAbove(kLabels + weekday, kLists + weekday), Put(kClocks + weekday)});
}

void QDDlgTimeTableWeekly::OnSelectDay(int list) {
  const int weekday = list - week::kLists;
  const auto& days = Item<CComboBox>(list);
  const auto* day = reinterpret_cast<const XmlNode*>(days.GetItemData(days.GetCurSel()));
  Item<QDDayCtrl>(week::kClocks + weekday).Setup(day, nullptr);
  if (day) {
    table_.SetValue(week::DayTag(weekday), day->Value(L"id"));
  } else {
    table_.EraseTag(week::DayTag(weekday));
  }
}

void QDDlgTimeTableWeekly::OnOK() {
  if (!IsValidName()) return;
  StoreName();
  EndDialog(IDOK);
}

QDDlgTimeTableYearly::QDDlgTimeTableYearly(CWnd* parent, XmlNode* calendar,
                                           const XmlNode* calendars, const XmlNode* days,
                                           const XmlNode* weeks)
    : QDDlgTimeTable(year::kDialog, parent, calendar, {days, weeks, calendars}) {
  Bind(year::kYear, year_);
  OnItem(year::kTypes, &QDDlgTimeTableYearly::ShowSelectedDayType);
  OnClick(year::kQuick, &QDDlgTimeTableYearly::OnQuickSelection);
}

bool QDDlgTimeTableYearly::OnInitDialog() {
  ShowName();
  LoadCalendar();
  year_.FillList(Item<CListCtrl>(year::kTypes));
  least_size_ = {GetClientRect().Width(), GetClientRect().Height()};
  ShowSelectedDayType();
  return true;
}

// The control knows day tables by their ids only.
void QDDlgTimeTableYearly::LoadCalendar() {
  const XmlNode& days = *groups_[kDayTable];
  XmlDocument calendar(table_);
  for (XmlNode* year : Tagged(*calendar.Root(), L"year")) {
    for (XmlNode* month : year->Childs()) {
      for (XmlNode* date : month->Childs()) {
        if (const XmlNode* day = FindDayTable(days, date->Value())) {
          date->SetValue(day->Value(L"id"));
        }
      }
    }
  }
  year_.Load(*calendar.Root(), days);
}

void QDDlgTimeTableYearly::ShowSelectedDayType() {
  using namespace year;
  const Cell chosen = year_.TakeBrush(kTypes, kColour, kChosen);
  Arrange(*this, Column{Row{Sized(78, Column{LabelAbove(kNameLabel, kName), Put(kYear)}),
                            Column{chosen, Box(kTypesBox, {Put(kTypes)}), Put(kQuick)}},
                        OkCancel()});
  SetMinimumSize(least_size_);
}

void QDDlgTimeTableYearly::OnOK() {
  if (!IsValidName()) return;
  StoreName();
  modified_ |= year_.IsModified();
  if (modified_) year_.Store(table_);
  QDEventEditor::OnOK();
}
