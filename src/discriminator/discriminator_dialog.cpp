#include "discriminator/discriminator_dialog.h"

#include "core/damaged_file.h"
#include "discriminator/calendar_dialog.h"
#include "discriminator/tariff_elements.h"
#include "discriminator/tariff_files.h"
#include "discriminator/type_dialogs.h"
#include "platform/system/storage/files.h"
#include "platform/ui/message_box.h"
#include "tools/guid.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/hyperlink.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum {
  kCalendar = 5004,
  kDayTypes = 5005,
  kHourTypes = 5006,
  kDescriptionLabel = 5266,
  kDescription = 5267,
  kNameLabel = 5268,
  kName = 5270,
};
constexpr Control kControls[] = {
    {kNameLabel, kLabel, Text(355)},
    {kName, kEdit, {}, {.limit = 80}},
    {kDescriptionLabel, kLabel, Text(284)},
    {kDescription, kEdit},
    {kHourTypes, kHyperlink, Text(427), {.image = 98}},
    {kDayTypes, kHyperlink, Text(426), {.image = 97}},
    {kCalendar, kHyperlink, Text(424), {.image = 96}},
    {IDOK, kImageButton, Text(428), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(429), {.image = 72}},
};
constexpr Template kDiscriminatorDialog{{240, 130}, kFixedFrame, kControls};

// Whether a slot has no type of hour any more, or a day of the calendar no type of day: what is
// used then would count for none.
bool HasLostTypes(const XmlDocument& tariff) {
  const XmlNode *hours = tariff.Node(L"hourTypes"), *days = tariff.Node(L"dayTypes");
  for (const XmlNode* day : days->Childs()) {
    for (const XmlNode* slot : ChildrenAt(day, L"", L"slot")) {
      if (!ChildWith(hours, L"hour", L"id", slot->Value(L"id"))) return true;
    }
  }
  for (const XmlNode* year : tariff.Node(L"calendar")->Childs()) {
    for (const XmlNode* month : year->Childs()) {
      for (const XmlNode* day : month->Childs()) {
        if (!day->Value().IsEmpty() && !ChildWith(days, L"day", L"id", day->Value())) return true;
      }
    }
  }
  return false;
}

}  // namespace

CDlgAddModifyDiscriminator::CDlgAddModifyDiscriminator(CWnd* parent, const wchar_t* path)
    : KeepsChanges(kDiscriminatorDialog, parent), path_(path) {
  if (path_.IsEmpty() || !tariff_.Load(path_)) {
    unreadable_ = !path_.IsEmpty() && _waccess(path_, 0) == 0;
    tariff_.Create(L"main");
  }
  XmlNode& root = *tariff_.Root();
  if (!root.Node(L"id")) root.SetValue(L"id", NewGuidText());
  for (const wchar_t* tag : {L"name", L"description", L"hourTypes", L"dayTypes", L"calendar"}) {
    NodeOrNew(root, tag);
  }
  first_content_ = ContentOf(root);
  OnClick(FromTo(kCalendar, kHourTypes), &CDlgAddModifyDiscriminator::OnLink);
}

bool CDlgAddModifyDiscriminator::OnInitDialog() {
  SetWindowText(QDLoadString(path_.IsEmpty() ? 32359_text : 32360_text));
  SetDlgItemText(kName, TariffName(path_));
  SetDlgItemText(kDescription, tariff_.Value(L"description"));
  Arrange(*this, Column{LabelAbove(kNameLabel, kName), LabelAbove(kDescriptionLabel, kDescription),
                        Row{Put(kHourTypes), Put(kDayTypes), Put(kCalendar)}, OkCancel()});
  return true;
}

bool CDlgAddModifyDiscriminator::HasChanges() const {
  return GetDlgItemText(kName) != TariffName(path_) ||
         GetDlgItemText(kDescription) != tariff_.Value(L"description") ||
         ContentOf(*tariff_.Root()) != first_content_;
}

void CDlgAddModifyDiscriminator::OnLink(int id) {
  XmlDocument copy = tariff_;
  XmlNode* hours = copy.Node(L"hourTypes");
  XmlNode* days = copy.Node(L"dayTypes");
  const int result = id == kHourTypes  ? CDlgHourTypes(this, hours).DoModal()
                     : id == kDayTypes ? CDlgDayTypes(this, days, hours).DoModal()
                                       : CDlgCalendar(this, copy.Node(L"calendar"), days).DoModal();
  if (result == IDOK) tariff_ = copy;
}

int CDlgAddModifyDiscriminator::NameFault(const QDWString& name) const {
  if (name.IsEmpty()) return 32363_text;
  if (!IsValidId(name, true)) return 32764_text;
  if (!HasPairedBrackets(name.View())) return 64755_text;
  return TariffExists(name) && CompareNoCase(name, TariffName(path_)) != 0 ? 32365_text : 0;
}

void CDlgAddModifyDiscriminator::OnOK() {
  const QDWString name = GetDlgItemText(kName);
  const QDWString description = GetDlgItemText(kDescription);
  if (const int fault = NameFault(name)) return RefuseField(kName, fault);
  if (description.Find(L'"') >= 0) return RefuseField(kDescription, 32366_text);
  if (HasLostTypes(tariff_) && !Confirm(this, 471_text)) return;
  tariff_.Root()->SetValue(L"description", description);
  if (unreadable_) unreadable_ = PutAside(path_).IsEmpty();
  if (unreadable_ || !StoreTariff(tariff_, name)) return RefuseField(kName, 32362_text);
  if (!path_.IsEmpty() && CompareNoCase(path_, TariffPath(name)) != 0) RemoveTariff(path_);
  NoteRename(name);
  EndDialog(IDOK);
}

void CDlgAddModifyDiscriminator::NoteRename(const QDWString& name) {
  if (path_.IsEmpty()) return;
  rename_ = {TariffName(path_), name, {}};
  XmlDocument first;
  first.Parse(first_content_);
  for (const XmlNode* hour : ChildrenAt(first.Root(), L"hourTypes", L"hour")) {
    const XmlNode* now = ChildWith(tariff_.Node(L"hourTypes"), L"hour", L"id", hour->Value(L"id"));
    if (!now || now->Value(L"name") == hour->Value(L"name")) continue;
    rename_.hour_types.emplace_back(hour->Value(L"name"), now->Value(L"name"));
  }
}
