#include "discriminator/type_dialogs.h"

#include "discriminator/tariff_elements.h"
#include "discriminator/time_slot_dialog.h"
#include "platform/ui/message_box.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum {
  kClock = 5000,
  kAdd = 5003,
  kRemove = 5005,
  kModify = 5008,
  kHourName = 5009,
  kHourFrame = 5260,
  kHourSwatch = 5261,
  kDaySwatch = 5262,
  kHourNameLabel = 5268,
  kDayNameLabel = 5298,
  kDayName = 5299,
  kSlotsBox = 5300,
  kClockBox = 5301,
  kColourLabel = 5302,
  kRows = 5303,
};

constexpr Control kAddButton{kAdd, kImageButton, Text(415), {.image = 83}};
constexpr Control kModifyButton{kModify, kImageButton, Text(416), {.image = 84}};
constexpr Control kRemoveButton{kRemove, kImageButton, Text(420), {.image = 85}};
constexpr Control kOkButton{IDOK, kImageButton, Text(428), {.image = 73, .isDefault = true}};
constexpr Control kCancelButton{IDCANCEL, kImageButton, Text(429), {.image = 72}};
constexpr ListColumn kColumns[] = {{Text(355)}, {Text(462)}, {Text(463)}};

template <int kBox, int kBoxText>
constexpr Control kListControls[] = {
    {kBox, kGroupBox, Text(kBoxText)},
    {kRows, kList, {}, {.columns = kColumns, .columnCount = 1}},
    kAddButton,
    kModifyButton,
    kRemoveButton,
    kOkButton,
    kCancelButton,
};
constexpr Template kHourTypesDialog{
    {230, 210}, kSizingFrame, kListControls<5317, 472_text>, Text(478)};
constexpr Template kDayTypesDialog{
    {230, 210}, kSizingFrame, kListControls<5319, 431_text>, Text(479)};

constexpr Control kHourControls[] = {
    {kHourFrame, kGroupBox},
    {kHourNameLabel, kLabel, Text(355)},
    {kHourName, kEdit, {}, {.limit = 128}},
    {kHourSwatch, kSwatch},
    {kColourLabel, kLabel, Text(411)},
    kOkButton,
    kCancelButton,
};
constexpr Template kHourDialog{{200, 90}, kFixedFrame, kHourControls};

constexpr Control kDayControls[] = {
    {kDayNameLabel, kLabel, Text(355)},
    {kDayName, kEdit, {}, {.limit = 128}},
    {kDaySwatch, kSwatch},
    {kColourLabel, kLabel, Text(411)},
    {kSlotsBox, kGroupBox, Text(461)},
    {kRows, kList, {}, {.columns = kColumns, .columnCount = 3}},
    kAddButton,
    kModifyButton,
    kRemoveButton,
    {kClockBox, kGroupBox, Text(339)},
    {kClock, kDayClock},
    kOkButton,
    kCancelButton,
};
constexpr Template kDayDialog{{460, 220}, kSizingFrame, kDayControls};

Cell RowsWithButtons(int box) {
  return Box(box, {Put(kRows), Row{Put(kAdd), Put(kModify), Put(kRemove)}});
}

struct Span {
  int from, to;  // minutes of the day
};

// The text that says what is wrong with a slot after those others; 0 when nothing is.
int SlotFault(SlotTime from, SlotTime to, const std::vector<Span>& earlier) {
  for (const SlotTime& time : {from, to}) {
    if (time.hours < 0 || time.hours > 24 || (time.hours == 24 && time.minutes > 0)) {
      return 467_text;
    }
  }
  for (const SlotTime& time : {from, to}) {
    if (time.minutes < 0 || time.minutes > 59) return 468_text;
  }
  if (to.MinuteOfDay() < from.MinuteOfDay()) return 469_text;
  for (const Span& other : earlier) {
    if (from.MinuteOfDay() < other.to && other.from < to.MinuteOfDay()) return 470_text;
  }
  return 0;
}

}  // namespace

QDRowEditor::QDRowEditor(const Template& table, CWnd* parent) : KeepsChanges(table, parent) {
  OnClick(kAdd, &QDRowEditor::OnAdd);
  OnClick(kModify, &QDRowEditor::OnModify);
  OnClick(kRemove, &QDRowEditor::OnRemove);
  OnDoubleClick(kRows, &QDRowEditor::OnModify);
  OnItem(kRows, &QDRowEditor::EnableButtons);
  On(Event::kKey, kRows, &QDRowEditor::OnListKey);
}

CListCtrl& QDRowEditor::List() const { return Item<CListCtrl>(kRows); }

void QDRowEditor::Fill(int selected) {
  List().DeleteAllItems();
  swatches_.RemoveAll();
  InsertRows();
  List().SetImageList(swatches_);
  List().Select(std::min(selected, List().GetItemCount() - 1));
  EnableButtons();
}

int QDRowEditor::InsertRow(const QDWString& name, COLORREF colour) {
  return List().InsertItem(-1, name, swatches_.Add(SwatchImage(colour)));
}

void QDRowEditor::OnAdd() {
  if (AddRow()) Fill();
}

void QDRowEditor::OnModify() {
  const int row = List().GetNextSelected();
  if (row >= 0 && ModifyRow(row)) Fill(row);
}

void QDRowEditor::OnRemove() {
  const int row = List().GetNextSelected();
  if (row < 0) return;
  RemoveRow(row);
  Fill(row);
}

bool QDRowEditor::OnListKey(const Notice& notice) {
  if (notice.key == VK_INSERT) OnAdd();
  if (notice.key == VK_DELETE) OnRemove();
  return notice.key == VK_INSERT || notice.key == VK_DELETE;
}

void QDRowEditor::EnableButtons() {
  for (const int id : {kModify, kRemove}) EnableDlgItem(id, List().GetNextSelected() >= 0);
}

QDTypeListDialog::QDTypeListDialog(const Template& table, CWnd* parent, XmlNode* types,
                                   const wchar_t* tag)
    : QDRowEditor(table, parent), types_(*types), tag_(tag), first_content_(ContentOf(*types)) {}

bool QDTypeListDialog::OnInitDialog() {
  Fill();
  const int box = Table().controls[0].ids.first;
  Arrange(*this, Column{RowsWithButtons(box), OkCancel()});
  SetMinimumSize({200, 300});
  return true;
}

void QDTypeListDialog::InsertRows() {
  for (const XmlNode* type : Tagged(types_, tag_)) {
    InsertRow(type->Value(L"name"), ReadColor(type->Value(L"color")));
  }
}

bool QDTypeListDialog::AddRow() {
  XmlNode* type = AppendType(types_, tag_);
  if (!Edit(&types_, type)) {
    types_.RemoveChild(type);
    return false;
  }
  // Slots and days name their type by its id: they belong again to the one that was removed.
  if (const auto former = removed_.extract(type->Value(L"name"))) {
    type->SetValue(L"id", former.mapped());
  }
  return true;
}

bool QDTypeListDialog::ModifyRow(int row) {
  XmlNode& type = *Tagged(types_, tag_)[row];
  XmlDocument copy(type);
  if (!Edit(&types_, copy.Root())) return false;
  type = *copy.Root();
  return true;
}

void QDTypeListDialog::RemoveRow(int row) {
  const XmlNode& type = *Tagged(types_, tag_)[row];
  removed_[type.Value(L"name")] = type.Value(L"id");
  types_.EraseTag(tag_, row);
}

CDlgHourTypes::CDlgHourTypes(CWnd* parent, XmlNode* hour_types)
    : QDTypeListDialog(kHourTypesDialog, parent, hour_types, L"hour") {}

bool CDlgHourTypes::Edit(XmlNode* types, XmlNode* type) {
  return CDlgAddModifyHourType(this, types, type).DoModal() == IDOK;
}

CDlgDayTypes::CDlgDayTypes(CWnd* parent, XmlNode* day_types, XmlNode* hour_types)
    : QDTypeListDialog(kDayTypesDialog, parent, day_types, L"day"), hour_types_(*hour_types) {}

bool CDlgDayTypes::Edit(XmlNode* types, XmlNode* type) {
  XmlDocument hour_types(hour_types_);
  if (CDlgAddModifyDayType(this, type, types, hour_types.Root()).DoModal() != IDOK) return false;
  hour_types_ = *hour_types.Root();
  return true;
}

void TypeFields::Show(CDialog& dialog) {
  dialog.SetDlgItemText(name_id, type.Value(L"name"));
  swatch.SetColor(ReadColor(type.Value(L"color")));
}

bool TypeFields::HasChanges(const CDialog& dialog) const {
  return dialog.GetDlgItemText(name_id) != type.Value(L"name") ||
         swatch.Color() != ReadColor(type.Value(L"color"));
}

bool TypeFields::Check(CDialog& dialog, int empty_text, int characters_text) const {
  const QDWString name = dialog.GetDlgItemText(name_id);
  bool name_taken = false;
  bool colour_taken = false;
  for (const XmlNode* other : types.Childs()) {
    if (other->Tag() != type.Tag()) continue;
    name_taken |= other->Value(L"name") == name;
    colour_taken |= ReadColor(other->Value(L"color")) == swatch.Color();
  }
  // Hour types stand in "[Day.XDCT@Peak:Meter.AE]", behind the "@".
  const bool is_hour = type.Tag() == L"hour";
  const int fault = name.IsEmpty()                               ? empty_text
                    : is_hour && name.Find(L'@') >= 0            ? characters_text
                    : !IsValidId(name, true)                     ? 32764_text
                    : is_hour && !HasPairedBrackets(name.View()) ? 64755_text
                    : name.View().find_first_of(L"\"\\,") != std::wstring_view::npos
                        ? characters_text
                    : name_taken && name != type.Value(L"name") ? 466_text
                                                                : 0;
  if (fault) return dialog.RefuseField(name_id, fault), false;
  return !colour_taken || swatch.Color() == ReadColor(type.Value(L"color")) ||
         Confirm(&dialog, 465_text);
}

void TypeFields::Store(const CDialog& dialog) {
  type.SetValue(L"name", dialog.GetDlgItemText(name_id));
  type.SetValue(L"color", ColorText(swatch.Color()));
}

CDlgAddModifyHourType::CDlgAddModifyHourType(CWnd* parent, const XmlNode* hour_types, XmlNode* hour)
    : CDialog(kHourDialog, parent), fields_{kHourName, *hour_types, *hour} {
  Bind(kHourSwatch, fields_.swatch);
  OnClick(kHourSwatch, &CDlgAddModifyHourType::OnColor);
}

bool CDlgAddModifyHourType::OnInitDialog() {
  SetWindowText(QDLoadString(fields_.IsNew() ? 476_text : 475_text));
  fields_.Show(*this);
  Arrange(*this, Column{Box(kHourFrame, {LabelAbove(kHourNameLabel, kHourName),
                                         SwatchAndLabel(kHourSwatch, kColourLabel)}),
                        OkCancel()});
  return true;
}

void CDlgAddModifyHourType::OnOK() {
  if (!fields_.Check(*this, 477_text, 483_text)) return;
  fields_.Store(*this);
  EndDialog(IDOK);
}

CDlgAddModifyDayType::CDlgAddModifyDayType(CWnd* parent, XmlNode* day, const XmlNode* day_types,
                                           XmlNode* hour_types)
    : QDRowEditor(kDayDialog, parent),
      fields_{kDayName, *day_types, *day},
      day_(*day),
      hour_types_(*hour_types) {
  Bind(kDaySwatch, fields_.swatch);
  Bind(kClock, clock_);
  OnClick(kDaySwatch, &CDlgAddModifyDayType::OnColor);
}

bool CDlgAddModifyDayType::OnInitDialog() {
  SetWindowText(QDLoadString(fields_.IsNew() ? 459_text : 460_text));
  fields_.Show(*this);
  ShowColor();
  Fill();
  Arrange(*this,
          Column{Row{LabelAbove(kDayNameLabel, kDayName),
                     Column{kLabelEditGap, kMediumGap, SwatchAndLabel(kDaySwatch, kColourLabel)}},
                 Row{RowsWithButtons(kSlotsBox), Box(kClockBox, {Put(kClock)})}, OkCancel()});
  SetMinimumSize({GetClientRect().Width(), GetClientRect().Height()});
  first_content_ = ContentOf(day_);
  CheckSlots(false);
  return true;
}

bool CDlgAddModifyDayType::HasChanges() const {
  return fields_.HasChanges(*this) || ContentOf(day_) != first_content_;
}

void CDlgAddModifyDayType::InsertRows() {
  for (XmlNode* slot : Tagged(day_, L"slot")) {
    const XmlNode* hour = ChildWith(&hour_types_, L"hour", L"id", slot->Value(L"id"));
    if (!hour) {
      day_.RemoveChild(slot);
      continue;
    }
    const int row = InsertRow(hour->Value(L"name"), ReadColor(hour->Value(L"color")));
    List().SetItemText(row, 1, SlotTime::Read(slot->Value(L"from")).Text());
    List().SetItemText(row, 2, SlotTime::Read(slot->Value(L"to")).Text());
  }
  clock_.Setup(&day_, &hour_types_);
}

bool CDlgAddModifyDayType::EditSlot(XmlNode* slot) {
  XmlDocument hour_types(hour_types_);
  CDlgAddModifyTimeSlot dialog(this, hour_types.Root(), slot, fields_.swatch.Color());
  if (dialog.DoModal() != IDOK) return false;
  hour_types_ = *hour_types.Root();
  return true;
}

bool CDlgAddModifyDayType::AddRow() {
  XmlNode* slot = day_.NewChild(L"slot");
  slot->SetValue(L"id", L"");
  for (const wchar_t* end : {L"from", L"to"}) slot->SetValue(end, SlotTime().Text());
  if (EditSlot(slot)) return true;
  day_.RemoveChild(slot);
  return false;
}

bool CDlgAddModifyDayType::ModifyRow(int row) { return EditSlot(Tagged(day_, L"slot")[row]); }

void CDlgAddModifyDayType::RemoveRow(int row) { day_.EraseTag(L"slot", row); }

void CDlgAddModifyDayType::OnColor() {
  if (fields_.swatch.Choose()) ShowColor();
}

void CDlgAddModifyDayType::ShowColor() {
  clock_.SetColor(fields_.swatch.Color());
  clock_.SetBkColor(fields_.swatch.Color());
}

bool CDlgAddModifyDayType::CheckSlots(bool ask_when_incomplete) {
  std::vector<Span> spans;
  int covered = 0;
  for (const XmlNode* slot : Tagged(day_, L"slot")) {
    const SlotTime from = SlotTime::Read(slot->Value(L"from"));
    const SlotTime to = SlotTime::Read(slot->Value(L"to"));
    if (const int fault = SlotFault(from, to, spans)) {
      List().Select(static_cast<int>(spans.size()));
      RefuseField(kRows, fault);
      return false;
    }
    spans.push_back({from.MinuteOfDay(), to.MinuteOfDay()});
    covered += to.MinuteOfDay() - from.MinuteOfDay();
  }
  return covered >= kMinutesOfDay || !ask_when_incomplete || Confirm(this, 471_text);
}

void CDlgAddModifyDayType::OnOK() {
  if (!fields_.Check(*this, 464_text, 484_text) || !CheckSlots(true)) return;
  fields_.Store(*this);
  EndDialog(IDOK);
}
