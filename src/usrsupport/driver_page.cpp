#include "usrsupport/driver_page.h"

#include "platform/system/storage/files.h"
#include "platform/ui/common_dialogs.h"
#include "platform/ui/message_box.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"
#include "usrsupport/device_setups.h"

using namespace ui;

namespace {

using Page = QDDlgDriverDeviceCfg;
enum {
  kFormBox = 5100,
  kFormPicture = 5101,
  kHistoryBox = 5104,
  kPeriodLabel = 5105,
  kFolderLabel = 5107,
  kTariffBox = 5112,
};
constexpr Control kControls[] = {
    {kFormBox, kGroupBox, Text(339)},
    {kFormPicture, kPicture},
    {Page::kAnalog, kRadioButton, Text(340), {.group = true}},
    {Page::kText, kRadioButton, Text(341)},
    {kHistoryBox, kGroupBox, Text(173)},
    {kPeriodLabel, kLabel, Text(174)},
    {Page::kPeriod, kEdit, {}, {.limit = 4, .digits = true}},
    {Page::kAutomatic, kCheckBox, Text(32337)},
    {kFolderLabel, kLabel, Text(175)},
    {Page::kFolder, kEdit, {}, {.readOnly = true}},
    {Page::kSearch, kImageButton, Text(176), {.image = 101}},
    {kTariffBox, kGroupBox, Text(32358)},
    {Page::kDiscriminator, kComboBox},
};
constexpr Control kButtons[] = {
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{280, 280}, kFixedFrame, kControls};
constexpr int kAnalogPicture = 74, kTextPicture = 75;
constexpr int kLongestMinutes = 60;

}  // namespace

bool SetupDriver(const OptionsCall& call) { return Open<QDDlgDriverDeviceCfg>(call); }

QDDlgDriverDeviceCfg::QDDlgDriverDeviceCfg(const OptionsCall& call)
    : CDialog(kDialog, call.parent), device_(call.device), node_(*call.node) {
  OnClick(FromTo(kAnalog, kText), &Page::OnRepresentation);
  OnClick(kAutomatic, &Page::OnDrvcfgAutomaticDatabasePath);
  OnClick(kSearch, &Page::OnSearchPathB);
}

bool QDDlgDriverDeviceCfg::OnInitDialog() {
  SetWindowText(
      QDFormat(QDLoadString(523).Text(), QDMeridaneSetup::Get().DriverName(device_.ModelClass())));
  InitDialogValues();
  InitializeDiscriminatorComboBox();
  initial_ = Shown();
  const Cell more = AddMore();
  for (const Control& button : kButtons) AddControl(button);

  if (QDLayout::charHeight == 0) QDLayout::SetupMetrics();
  const int picture_height = QDLayout::Pixels2Size(CBitmap::Load(kAnalogPicture).Height()).cy;
  const Cell form = Row{Sized(55, Column{Sized(picture_height, Put(kFormPicture))}),
                        Column{Put(kAnalog), Put(kText)}};
  Arrange(*this,
          Column{Box(kFormBox, {form}),
                 Box(kHistoryBox, {Put(kPeriodLabel), kLabelEditGap,
                                   Row{Sized(15, Put(kPeriod)), 85}, Put(kAutomatic),
                                   LabelAbove(kFolderLabel, kFolder), Row{20, Put(kSearch), 20}}),
                 Box(kTariffBox, {Put(kDiscriminator)}), more, OkCancel()});
  return true;
}

void QDDlgDriverDeviceCfg::Hide(std::initializer_list<int> ids) {
  for (const int id : ids) {
    EnableDlgItem(id, false);
    ShowDlgItem(id, false);
  }
}

void QDDlgDriverDeviceCfg::InitDialogValues() {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  const QDWString folder = node_.Value(L"STDPath");
  folder_ = folder.IsEmpty() ? setup.DataPath() : folder;
  SetDlgItemText(kFolder, folder_);
  CheckDlgButton(kAutomatic, folder.IsEmpty());
  OnDrvcfgAutomaticDatabasePath();

  SetDlgItemText(kPeriod, QDFormat(L"%d", ReadInt(node_.Value(L"SavePeriod", L"900")) / 60));
  if (!with_period_) Hide({kPeriodLabel, kPeriod});

  const XmlNode* view = FindViewSetup(device_);
  CheckRadio(kAnalog, view && view->Value(L"Representation") == L"Analog" ? 0 : 1);
  OnRepresentation();
  if (!setup.HasAnalogView(device_.ModelClass()) || !setup.HasTextView(device_.ModelClass())) {
    Hide({kFormBox, kFormPicture, kAnalog, kText});
  }
}

// "None" stands first, and is chosen unless the device's tariff exists under its whole name.
void QDDlgDriverDeviceCfg::InitializeDiscriminatorComboBox() {
  if (!(device_.Flags() & kFlagDiscriminable)) return Hide({kTariffBox, kDiscriminator});
  auto& list = Item<CComboBox>(kDiscriminator);
  list.AddString(QDLoadString(358));
  for (const FoundFile& file : FindFiles(QDMeridaneSetup::Get().CfgFile(L"*.XDCT"))) {
    list.AddString(file.name.substr(0, file.name.rfind(L'.')).c_str());
  }
  list.SetCurSel(std::max(list.FindStringExact(device_.DefaultDiscriminator()), 0));
  for (const int id : {int{kTariffBox}, int{kDiscriminator}})
    EnableDlgItem(id, list.GetCount() > 1);
}

void QDDlgDriverDeviceCfg::OnRepresentation() {
  Item<CStatic>(kFormPicture)
      .SetBitmap(CBitmap::Load(IsDlgButtonChecked(kAnalog) ? kAnalogPicture : kTextPicture));
}

void QDDlgDriverDeviceCfg::OnDrvcfgAutomaticDatabasePath() {
  const bool automatic = IsDlgButtonChecked(kAutomatic);
  if (automatic) folder_ = GetDlgItemText(kFolder);
  SetDlgItemText(kFolder, automatic ? L"" : folder_.Text());
  for (const int id : {int{kFolderLabel}, int{kFolder}, int{kSearch}})
    EnableDlgItem(id, !automatic);
}

void QDDlgDriverDeviceCfg::OnSearchPathB() {
  QDWString folder = GetDlgItemText(kFolder);
  if (!AskFolder(this, QDLoadString(178), folder)) return;
  if (!folder.EndsWith(L"\\")) folder += L"\\";
  SetDlgItemText(kFolder, folder);
}

QDDlgDriverDeviceCfg::Values QDDlgDriverDeviceCfg::Shown() const {
  const auto& tariffs = Item<CComboBox>(kDiscriminator);
  const bool automatic = IsDlgButtonChecked(kAutomatic);
  return {GetDlgItemText(kPeriod),
          automatic ? QDMeridaneSetup::Get().DataPath() : GetDlgItemText(kFolder),
          tariffs.GetCurSel() > 0 ? tariffs.GetLBText(tariffs.GetCurSel()) : QDWString(), automatic,
          IsDlgButtonChecked(kAnalog)};
}

// A period that is no whole number of minutes stays as it is, unless the user gives another.
bool QDDlgDriverDeviceCfg::IsValid() {
  const QDWString period = GetDlgItemText(kPeriod);
  const int minutes = ReadInt(period);
  if (period == initial_.period || (minutes >= 1 && minutes <= kLongestMinutes)) return true;
  RefuseField(kPeriod, period.IsEmpty() ? 179_text : 180_text);
  return false;
}

// Only the new folder is read from now on. The files cannot follow while the device adds to them.
bool QDDlgDriverDeviceCfg::LeavesPast() {
  return Shown().folder == initial_.folder || !HasDeviceFiles(node_) || Confirm(this, 64815);
}

void QDDlgDriverDeviceCfg::SaveCfg() {
  const Values shown = Shown();
  if (shown.folder != initial_.folder) device_.SetSTDPath(shown.folder);
  if (shown.period != initial_.period) device_.SetPeriod({0, 0, ReadInt(shown.period), 0, 0, 0});
  if (GetDlgItem(kDiscriminator)->IsWindowEnabled()) {
    device_.SetDefaultDiscriminator(shown.discriminator);
  }
  device_.SaveCfg(node_);
  XmlNode& view = ViewSetupOf(device_);
  if (GetDlgItem(kAnalog)->IsWindowEnabled()) {
    view.SetValue(L"Representation", shown.analog ? L"Analog" : L"Text");
  }
}

void QDDlgDriverDeviceCfg::OnOK() {
  if (!HasChanged()) return EndDialog(IDCANCEL);
  if (!IsValid() || !LeavesPast()) return;
  SaveCfg();
  EndDialog(IDOK);
}
