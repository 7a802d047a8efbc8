#include "carpark/counter_dialog.h"

#include "tools/format.h"
#include "tools/identifiers.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDlgParkingCounterSetup;

constexpr int kNameLabel = 5008, kPlacesLabel = 5010;
constexpr Control kControls[] = {
    {kNameLabel, kLabel, Text(355)},
    {Dialog::kName, kEdit, {}, {.limit = 64}},
    {kPlacesLabel, kLabel, Text(34041)},
    {Dialog::kPlaces, kEdit, {}, {.limit = 4, .digits = true}},
    {Dialog::kWithoutSensors, kCheckBox, Text(34040)},
    {Dialog::kTabs, kTabs},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{480, 320}, kSizingFrame, kControls};
constexpr SIZE kSmallest{480, 420};  // with some rows in each list

enum TabPicture { kSensorPicture, kBarrierPicture, kCrossingPicture };

}  // namespace

Dialog::QDDlgParkingCounterSetup(CWnd* parent, XmlNode* counter, const XmlDocument* document)
    : KeepsChanges(kDialog, parent),
      counter_(*counter),
      document_(*document),
      sensors_(*counter, *document),
      detectors_(*counter, *document),
      zones_(*counter, *document) {
  OnClick(kWithoutSensors, &Dialog::BuildTabs);
  OnSelect(kTabs, &Dialog::ShowPage);
}

bool Dialog::OnInitDialog() {
  const QDWString name = counter_.Value(L"name");
  SetWindowText(QDLoadString(name.IsEmpty() ? 34045_text : 34046_text));
  SetDlgItemText(kName, name);
  SetDlgItemText(kPlaces, counter_.Value(L"totalPlaces", L"0"));
  CheckDlgButton(kWithoutSensors, IsTrue(counter_, L"hasZoneNoSensor"));
  SetTabPictures(Item<CTabCtrl>(kTabs), {1810, 1807, 1808});
  BuildTabs();
  SetMinimumSize(kSmallest);
  return true;
}

void Dialog::BuildTabs() {
  auto& tabs = Item<CTabCtrl>(kTabs);
  tabs.DeleteAllItems();
  tabs.InsertItem(0, QDLoadString(34035), kSensorPicture);
  if (WithoutSensors()) {
    tabs.InsertItem(1, (QDLoadString(64406) += L"/") += QDLoadString(64407), kBarrierPicture);
  } else {
    tabs.InsertItem(1, QDLoadString(34036), kCrossingPicture);
  }
  for (const int id : {kPlacesLabel, int{kPlaces}}) ShowDlgItem(id, WithoutSensors());
  EnableDlgItem(kPlaces, WithoutSensors());  // or OK refuses what nobody sees there
  ShowPage();
  sensors_.SetZoneWithoutSensors(WithoutSensors());
  Arrange(*this,
          Column{Row{LabelAbove(kNameLabel, kName), Sized(40, LabelAbove(kPlacesLabel, kPlaces))},
                 Put(kWithoutSensors), Put(kTabs), OkCancel()});
}

void Dialog::ShowPage() {
  if (shown_) shown_->ShowWindow(false);
  shown_ = &sensors_;
  if (Item<CTabCtrl>(kTabs).GetCurSel() == 1) {
    shown_ = WithoutSensors() ? static_cast<CDialog*>(&detectors_) : &zones_;
  }
  if (!shown_->HasWindow()) shown_->Create(this);
  OnSize(0, 0);
  shown_->ShowWindow();
}

void Dialog::OnSize(int, int) {
  if (shown_) shown_->MoveWindow(PageArea(Item<CTabCtrl>(kTabs)));
}

bool Dialog::IsNameTaken(const QDWString& name) const {
  return std::ranges::any_of(ChildrenAt(document_.Root(), L"counters"), [&](const XmlNode* other) {
    return other != &counter_ && CompareNoCase(other->Value(L"name"), name) == 0;
  });
}

bool Dialog::IsValid() {
  const QDWString name = GetDlgItemText(kName);
  const bool has_places = !WithoutSensors() || ReadInt(GetDlgItemText(kPlaces)) >= 1;
  return PassesChecks(*this, {{!name.IsEmpty(), kName, 34061_text},
                              {IsValidId(name, true), kName, 32764_text},
                              {HasPairedBrackets(name.View()), kName, 64755_text},
                              {!IsNameTaken(name), kName, 34058_text},
                              {has_places, kPlaces, 34060_text}});
}

bool Dialog::HasChanges() const {
  if (GetDlgItemText(kName) != counter_.Value(L"name") || sensors_.IsChanged() ||
      WithoutSensors() != IsTrue(counter_, L"hasZoneNoSensor")) {
    return true;
  }
  return WithoutSensors()
             ? detectors_.IsChanged() || GetDlgItemText(kPlaces) != counter_.Value(L"totalPlaces")
             : zones_.IsChanged();
}

void Dialog::Write() {
  counter_.SetValue(L"name", GetDlgItemText(kName));
  if (sensors_.IsChanged() || sensors_.NamesGoneCounter()) sensors_.Write();
  SetFlag(counter_, L"hasZoneNoSensor", WithoutSensors());
  if (WithoutSensors()) {
    counter_.SetValue(L"totalPlaces", GetDlgItemText(kPlaces));
    counter_.EraseTag(L"crossingZones");
    if (detectors_.IsChanged()) detectors_.Write();
  } else {
    for (const wchar_t* tag : {L"totalPlaces", L"inputs", L"outputs"}) counter_.EraseTag(tag);
    if (zones_.HasWindow()) zones_.Write();
  }
}

void Dialog::OnOK() {
  if (!IsValid()) return;
  if (!HasChanges() && !sensors_.NamesGoneCounter()) return OnCancel();
  Write();
  EndDialog(IDOK);
}
