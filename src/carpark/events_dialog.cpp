#include "carpark/events_dialog.h"

#include "carpark/document.h"
#include "core/ui/edited_document.h"
#include "events/log_names.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDlgParkingEvents;

constexpr Traits kText{.limit = 128};
// The label of a name or a description has the id after its field's.
constexpr Control kControls[] = {
    {5225, kLabel, Text(62040)},
    {Dialog::kGroupName, kEdit, {}, kText},
    {Dialog::kError.active, kCheckBox, Text(34701)},
    {5238, kLabel, Text(34703)},
    {Dialog::kError.name, kEdit, {}, kText},
    {5240, kLabel, Text(34704)},
    {Dialog::kError.description, kEdit, {}, kText},
    {Dialog::kError.notify, kCheckBox, Text(34705)},
    {Dialog::kError.record, kCheckBox, Text(34706)},
    {Dialog::kError.time, kEdit, {}, {.limit = 2, .digits = true}},
    {5234, kLabel, Text(34707)},
    {Dialog::kStay.active, kCheckBox, Text(34702)},
    {5242, kLabel, Text(34703)},
    {Dialog::kStay.name, kEdit, {}, kText},
    {5244, kLabel, Text(34704)},
    {Dialog::kStay.description, kEdit, {}, kText},
    {Dialog::kStay.notify, kCheckBox, Text(34705)},
    {Dialog::kStay.record, kCheckBox, Text(34706)},
    {Dialog::kStay.time, kEdit, {}, {.limit = 3, .digits = true}},
    {5236, kLabel, Text(34708)},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{280, 280}, kFixedFrame, kControls, Text(34031)};

constexpr int kHour = 3600;
constexpr int kLongestDelay = 99, kMostHours = 99;
constexpr wchar_t kGroup[] = L"eventsGroups/eventsGroup";

constexpr struct EventKind {
  Dialog::Fields fields;
  int time_label;
  const wchar_t *path, *id;
  int name, description;  // texts, until the user has given his own
  const wchar_t *time, *usual_time;
  bool in_hours;
} kEvents[] = {
    {Dialog::kError, 5234, L"events/eventError", L"12121212-1212-1212-1212-121212121212",
     34066_text, 34067_text, L"delayToActivate", L"0", false},
    {Dialog::kStay, 5236, L"events/eventTime", L"21212121-2121-2121-2121-212121212121", 34068_text,
     34069_text, L"time", L"21600", true},
};

}  // namespace

Dialog::QDDlgParkingEvents(CWnd* parent) : CDialog(kDialog, parent) {
  for (const EventKind& kind : kEvents) OnClick(kind.fields.active, &Dialog::InitializeStates);
}

int Dialog::DoModal() { return LoadCarPark(Owner(), document_) ? CDialog::DoModal() : IDCANCEL; }

bool Dialog::OnInitDialog() {
  InitializeData();
  InitializeStates();
  Layout();
  return true;
}

void Dialog::InitializeData() {
  for (const EventKind& kind : kEvents) {
    const Fields& fields = kind.fields;
    CheckDlgButton(fields.active, document_.Node(kind.path) != nullptr);
    const XmlNode& event = NodeOrNew(*document_.Root(), kind.path);
    SetDlgItemText(fields.name, event.Value(L"name", QDLoadString(kind.name)));
    SetDlgItemText(fields.description, event.Value(L"description", QDLoadString(kind.description)));
    CheckDlgButton(fields.notify, event.Value(L"notify", L"T") == L"T");
    CheckDlgButton(fields.record, event.Value(L"record", L"T") == L"T");
    const QDWString time = event.Value(kind.time, kind.usual_time);
    SetDlgItemText(fields.time, kind.in_hours ? QDFormat(L"%d", ReadInt(time) / kHour) : time);
  }
  const XmlNode* group = document_.Node(kGroup);
  SetDlgItemText(kGroupName, group ? group->Value(L"name") : QDLoadString(34070));
}

void Dialog::InitializeStates() {
  for (const EventKind& kind : kEvents) {
    const Fields& fields = kind.fields;
    for (const int id : {fields.name, fields.description, fields.notify, fields.record, fields.time,
                         kind.time_label}) {
      EnableDlgItem(id, IsDlgButtonChecked(fields.active));
    }
  }
}

void Dialog::Layout() {
  const auto block = [](const EventKind& kind) {
    const Fields& fields = kind.fields;
    return Column{Put(fields.active),
                  Row{kBigGap, Column{LabelAbove(fields.name + 1, fields.name),
                                      LabelAbove(fields.description + 1, fields.description),
                                      Put(fields.notify), Put(fields.record),
                                      Row{Sized(12, Put(fields.time)), Put(kind.time_label)}}}};
  };
  Arrange(*this,
          Column{LabelAbove(5225, kGroupName), block(kEvents[0]), block(kEvents[1]), OkCancel()});
}

// The name of an event is that of its log files.
bool Dialog::IsValid() {
  const auto filled = [this](int id) { return !GetDlgItemText(id).IsEmpty(); };
  const auto names_a_file = [this](int id) { return IsValidId(GetDlgItemText(id), true); };
  const auto is_free = [&](const EventKind& kind) {
    const QDWString name = GetDlgItemText(kind.fields.name);
    const XmlNode* former = document_.Node(kind.path);
    return (former && former->Value(L"name") == name) || !HasEventNamed(L"default.xeve", name);
  };
  const bool have_one_name =
      IsDlgButtonChecked(kError.active) &&
      CompareNoCase(GetDlgItemText(kError.name), GetDlgItemText(kStay.name)) == 0;
  const int delay = ReadInt(GetDlgItemText(kError.time));
  const int hours = ReadInt(GetDlgItemText(kStay.time));
  return (!IsDlgButtonChecked(kError.active) ||
          PassesChecks(*this, {{delay >= 0 && delay <= kLongestDelay, kError.time, 34053_text},
                               {filled(kError.name), kError.name, 34071_text},
                               {names_a_file(kError.name), kError.name, 32764_text},
                               {is_free(kEvents[0]), kError.name, 32796_text}})) &&
         (!IsDlgButtonChecked(kStay.active) ||
          PassesChecks(*this, {{filled(kStay.time), kStay.time, 34055_text},
                               {hours >= 1 && hours <= kMostHours, kStay.time, 34054_text},
                               {filled(kStay.name), kStay.name, 34072_text},
                               {names_a_file(kStay.name), kStay.name, 32764_text},
                               {!have_one_name && is_free(kEvents[1]), kStay.name, 32796_text}})) &&
         PassesChecks(*this, {{filled(kGroupName), kGroupName, 34073_text}});
}

void Dialog::UpdateParking() {
  XmlNode& root = *document_.Root();
  XmlNode& group = NodeOrNew(root, kGroup);
  if (GUID id; !group.Node(L"id") && NewGUID(&id)) group.SetValue(L"id", guidtow(id));
  group.SetValue(L"name", GetDlgItemText(kGroupName));

  for (const EventKind& kind : kEvents) {
    const Fields& fields = kind.fields;
    if (!IsDlgButtonChecked(fields.active)) {
      root.Erase(kind.path);
      continue;
    }
    XmlNode& event = NodeOrNew(root, kind.path);
    if (!event.Node(L"id")) event.SetValue(L"id", kind.id);
    event.SetValue(L"name", GetDlgItemText(fields.name));
    event.SetValue(L"description", GetDlgItemText(fields.description));
    SetFlag(event, L"notify", IsDlgButtonChecked(fields.notify));
    SetFlag(event, L"record", IsDlgButtonChecked(fields.record));
    const QDWString time = GetDlgItemText(fields.time);
    event.SetValue(kind.time, kind.in_hours ? QDFormat(L"%d", ReadInt(time) * kHour) : time);
  }
}

void Dialog::OnOK() {
  if (!IsValid()) return;
  const XmlDocument before(document_);
  UpdateParking();
  // The logs follow when the events are loaded.
  NoteRenamedEvents(before.Node(L"events"), document_.Node(L"events"));
  if (SaveEdited(this, document_)) EndDialog(IDOK);
}
