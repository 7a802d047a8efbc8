#include "discriminator/time_slot_dialog.h"

#include "discriminator/slot_controls.h"
#include "discriminator/type_dialogs.h"
#include "platform/ui/message_box.h"
#include "platform/ui/value_controls.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum {
  kGrid = 5000,
  kAdd = 5003,
  kGridBox = 5301,
  kTypeLabel = 5304,
  kType = 5305,
  kFromLabel = 5306,
  kToLabel = 5308,
};
constexpr SlotTimeFields kFrom{5313, 5311, 5316, 5315};
constexpr SlotTimeFields kTo{5320, 5318, 5324, 5322};
constexpr Traits kTwoDigits{.limit = 2, .digits = true};
constexpr Control kControls[] = {
    {kTypeLabel, kLabel, Text(472)},
    {kType, kComboBox},
    {kAdd, kImageButton, Text(415), {.image = 83}},
    {kFromLabel, kLabel, Text(462)},
    {kFrom.hours, kEdit, {}, kTwoDigits},
    {kFrom.hours_spin, kSpin},
    {kFrom.minutes, kEdit, {}, kTwoDigits},
    {kFrom.minutes_spin, kSpin},
    {kToLabel, kLabel, Text(463)},
    {kTo.hours, kEdit, {}, kTwoDigits},
    {kTo.hours_spin, kSpin},
    {kTo.minutes, kEdit, {}, kTwoDigits},
    {kTo.minutes_spin, kSpin},
    {kGridBox, kGroupBox, Text(339)},
    {kGrid, kMinuteGrid},
    {IDOK, kImageButton, Text(428), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(429), {.image = 72}},
};
constexpr Template kTimeSlotDialog{{260, 180}, kFixedFrame, kControls};

}  // namespace

CDlgAddModifyTimeSlot::CDlgAddModifyTimeSlot(CWnd* parent, XmlNode* hour_types, XmlNode* slot,
                                             COLORREF day_colour)
    : CDialog(kTimeSlotDialog, parent),
      hour_types_(*hour_types),
      slot_(*slot),
      day_colour_(day_colour) {
  OnClick(kAdd, &CDlgAddModifyTimeSlot::OnAddHourType);
  OnSelect(kType, &CDlgAddModifyTimeSlot::ShowSlot);
  On(Event::kScroll, kGrid, &CDlgAddModifyTimeSlot::OnGridDragged);
  for (const int edit : {kFrom.hours, kFrom.minutes, kTo.hours, kTo.minutes}) {
    OnChange(edit, &CDlgAddModifyTimeSlot::ShowSlot);
  }
}

bool CDlgAddModifyTimeSlot::OnInitDialog() {
  SetWindowText(QDLoadString(slot_.Value(L"id").IsEmpty() ? 473_text : 474_text));
  kFrom.Set(*this, SlotTime::Read(slot_.Value(L"from")));
  kTo.Set(*this, SlotTime::Read(slot_.Value(L"to")));
  FillHourTypes(-1);
  Arrange(*this, Column{Put(kTypeLabel), kLabelEditGap, Row{Sized(60, Put(kType)), Put(kAdd)},
                        Row{Column{Put(kFromLabel), kLabelEditGap, kFrom.Cell()}, kMediumGap,
                            Column{Put(kToLabel), kLabelEditGap, kTo.Cell()}},
                        Box(kGridBox, {Put(kGrid)}), OkCancel()});
  return true;
}

LRESULT CDlgAddModifyTimeSlot::OnNotify(const Notice& notice) {
  kFrom.Follow(*this, notice);
  kTo.Follow(*this, notice);
  return CDialog::OnNotify(notice);
}

void CDlgAddModifyTimeSlot::FillHourTypes(int selected) {
  auto& types = Item<CComboBox>(kType);
  types.ResetContent();
  for (const XmlNode* hour : Tagged(hour_types_, L"hour")) {
    const COLORREF colour = ReadColor(hour->Value(L"color"));
    const int item = types.AddString(hour->Value(L"name"), colour);
    types.SetItemImage(item, SwatchImage(colour, {16, 14}));
    if (selected < 0 && hour->Value(L"id") == slot_.Value(L"id")) selected = item;
  }
  types.SetCurSel(std::max(selected, 0));
  const bool any = types.GetCount() > 0;
  types.EnableWindow(any);
  kFrom.Enable(*this, any);
  kTo.Enable(*this, any);
  ShowSlot();
}

void CDlgAddModifyTimeSlot::OnAddHourType() {
  XmlNode* hour = AppendType(hour_types_, L"hour");
  if (CDlgAddModifyHourType(this, &hour_types_, hour).DoModal() != IDOK) {
    return hour_types_.RemoveChild(hour);
  }
  FillHourTypes(Item<CComboBox>(kType).GetCurSel());
}

void CDlgAddModifyTimeSlot::OnGridDragged() {
  const auto& grid = Item<QDMinuteGrid>(kGrid);
  kFrom.Set(*this, SlotTime::OfMinute(grid.From()));
  kTo.Set(*this, SlotTime::OfMinute(grid.To()));
}

void CDlgAddModifyTimeSlot::ShowSlot() {
  const auto& types = Item<CComboBox>(kType);
  auto& grid = Item<QDMinuteGrid>(kGrid);
  grid.SetColors(day_colour_, static_cast<COLORREF>(types.GetItemData(types.GetCurSel())));
  grid.SetSlot(kFrom.Get(*this).MinuteOfDay(), kTo.Get(*this).MinuteOfDay());
}

void CDlgAddModifyTimeSlot::OnOK() {
  const SlotTime from = kFrom.Get(*this);
  const SlotTime to = kTo.Get(*this);
  if (to.MinuteOfDay() < from.MinuteOfDay()) return RefuseField(kTo.hours, 469_text);
  const int type = Item<CComboBox>(kType).GetCurSel();
  if (type < 0) return RefuseField(kAdd, 480_text);
  slot_.SetValue(L"id", Tagged(hour_types_, L"hour")[type]->Value(L"id"));
  slot_.SetValue(L"from", from.Text());
  slot_.SetValue(L"to", to.Text());
  EndDialog(IDOK);
}
