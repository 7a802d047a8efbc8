#include "core/ui/identification_dialog.h"
#include "discriminator/fast_selection_dialog.h"
#include "discriminator/tariff_elements.h"
#include "driversupport/devices/arvel/arvel_tables.h"
#include "platform/system/storage/files.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/message_box.h"
#include "plugins/arvel/tariff_dialogs.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDeviceTariffCfgArvel;
using Files = QDDeviceTariffSelectionDlgArvel;

enum { kTypesBox = 9702, kFilesBox = 9733 };
constexpr Control kControls[] = {
    {Dialog::kYear, kYearCalendar, Text(432)},
    {Dialog::kNote, kLabel},
    {kTypesBox, kGroupBox, Text(431)},
    {Dialog::kDayType, kRadioButton, {}, {.group = true}},
    {Run(Dialog::kDayType + 1, kDayTypes - 1), kRadioButton},
    {Dialog::kProfiles, kImageButton, Text(32705), {.image = 82}},
    {Dialog::kFastSelection, kImageButton, Text(433), {.image = 82}},
    {Dialog::kLoad, kImageButton, Text(34185), {.image = 1691}},
    {Dialog::kSave, kImageButton, Text(34186), {.image = 1692}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kCalendarDialog{{580, 340}, kSizingFrame, kControls};

constexpr ListColumn kColumns[] = {{Text(355)}};
constexpr Control kFileControls[] = {
    {kFilesBox, kGroupBox, Text(34192)},
    {Files::kFiles, kList, {}, {.noHeader = true, .columns = kColumns, .columnCount = 1}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kFilesDialog{{230, 180}, kFixedFrame, kFileControls, Text(34185)};

constexpr int kDaysOfCalendar = 366;
constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0);

QDDateTime Date(int year, int month, int day) { return {year, month, day, 0, 0, 0, 0, 0}; }

int DateToDayIndex(const QDDateTime& date) {
  constexpr int kLeapYear = 2000;
  return Date(kLeapYear, date.Month(), date.Day()).DayOfYear() - 1;
}

template <typename Visit>
void ForDays(const QDDateTime& first, const QDDateTime& last, Visit visit) {
  for (QDDateTime date = first; date <= last; date = CYear::NextDay(date)) visit(date);
}

QDWString DayTypeKey(int day_type) { return QDFormat(L"%d", day_type); }
QDWString DayTypeName(int day_type) {
  return QDFormat(L"%s - %d", QDLoadString(455), day_type + 1);
}

QDWString TariffFile(const QDWString& folder, const QDWString& name) {
  return QDFormat(L"%s%s.XTAR", folder, name);
}

}  // namespace

QDWString ProfileElement(int day_type) { return QDFormat(L"day%d", day_type); }

QDWString SoundDigits(const QDWString& text, int length, int limit) {
  QDWString digits;
  for (int i = 0; i < length; ++i) {
    const int digit = i < text.GetLength() ? text[i] - L'0' : 0;
    digits += static_cast<wchar_t>(L'0' + (digit >= 0 && digit < limit ? digit : 0));
  }
  return digits;
}

QDWString UtcNote() {
  const QDDateTime now = QDDateTime::UTC();
  const int minutes = (now.UTC2LTC() - now).TotalSeconds() / 60;
  const int size = std::abs(minutes);
  const QDWString difference =
      QDFormat(L"%s%02d:%02d", minutes < 0 ? L"-" : L"+", size / 60, size % 60);
  return QDFormat(QDLoadString(64302).Text(), difference);
}

QDDeviceTariffCfgArvel::QDDeviceTariffCfgArvel(CWnd* parent, const QDDriverDevice& device,
                                               XmlNode& tariff, int tariff_number,
                                               const QDDateTime& today)
    : KeepsChanges(kCalendarDialog, parent),
      device_(device),
      tariff_(tariff),
      tariff_number_(tariff_number),
      start_(Date(today.Year(), today.Month(), today.Day())),
      end_(Date(today.Year() + 1, today.Month(), today.Day()) - kDay) {
  OnItem(kYear, &Dialog::OnClickCalendar);
  OnDoubleClick(kYear, &Dialog::OnClickCalendar);  // which is also the space bar
  OnClick(kFastSelection, &Dialog::OnFastSelection);
  OnClick(kProfiles, &Dialog::OnDaysProfiles);
  OnClick(kLoad, &Dialog::OnLoad);
  OnClick(kSave, &Dialog::OnSave);
}

bool QDDeviceTariffCfgArvel::OnInitDialog() {
  SetWindowText(QDFormat(QDLoadString(34184).Text(), device_.Name()));
  std::vector<Cell> types;
  for (int type = 0; type < kDayTypes; ++type) {
    auto& button = Item<CButton>(kDayType + type);
    button.SetWindowText(DayTypeName(type));
    button.SetPicture(SwatchImage(kTariffColours[type]));
    Year().SetStyleColor(DayTypeKey(type), kTariffColours[type]);
    types.push_back(Sized(10, Put(kDayType + type)));
  }
  CheckRadio(kDayType, 0);
  InitCalendarRange();
  SetCalendar(tariff_.Value(L"calendar"));
  EnableDlgItem(kLoad, !FindFiles(TariffFile(Folder(), L"*")).empty());

  const Cell box = Box(kTypesBox, {Sized(100, Column(std::move(types))), Put(kProfiles)});
  const Cell side = Column{Sized(100, box), Put(kFastSelection), Put(kLoad), Put(kSave)};
  SetDlgItemText(kNote, UtcNote());
  Arrange(*this, Column{Sized(100, Row{Sized(78, Put(kYear)), side}), Put(kNote), OkCancel()});
  SetMinimumSize(Pixels(kCalendarDialog.size));
  return true;
}

bool QDDeviceTariffCfgArvel::HasChanges() const {
  return changed_ ||
         calendar_ != SoundDigits(tariff_.Value(L"calendar"), kDaysOfCalendar, kDayTypes);
}

void QDDeviceTariffCfgArvel::InitCalendarRange() {
  const QDDateTime first = Date(start_.Year(), 1, 1), last = Date(end_.Year(), 12, 31);
  Year().SetMinDate(first);
  Year().SetMaxDate(last);
  Year().SetDateValue(start_);
  ForDays(first, last, [this](const QDDateTime& date) {
    Year().EnableDay(date, date >= start_ && date <= end_);
  });
}

void QDDeviceTariffCfgArvel::SetCalendar(const QDWString& calendar) {
  calendar_ = SoundDigits(calendar, kDaysOfCalendar, kDayTypes);
  ForDays(start_, end_,
          [this](const QDDateTime& date) { Paint(date, calendar_[DateToDayIndex(date)] - L'0'); });
}

void QDDeviceTariffCfgArvel::Paint(const QDDateTime& date, int day_type) {
  const QDWString key = DayTypeKey(day_type);
  calendar_.SetAt(DateToDayIndex(date), key[0]);
  Year().SetDayStyle(date, key);
}

void QDDeviceTariffCfgArvel::OnClickCalendar(const Notice& notice) {
  const QDDateTime current = Year().GetDateValue();
  if (current < start_ || current > end_) return;
  const int type = GetCheckedRadio(kDayType);
  const bool range = notice.key == VK_SHIFT && last_clicked_.Valid() && type == last_type_;
  const QDDateTime other = range ? last_clicked_ : current;
  ForDays(std::min(current, other), std::max(current, other),
          [&](const QDDateTime& date) { Paint(date, type); });
  last_clicked_ = current;
  last_type_ = type;
}

// For what can be changed of the year that is shown.
void QDDeviceTariffCfgArvel::OnFastSelection() {
  XmlDocument types;
  types.Create(L"dayTypes");
  for (int type = 0; type < kDayTypes; ++type) {
    XmlNode& day = *types.Root()->NewChild(L"day");
    day.SetValue(L"name", DayTypeName(type).Text());
    day.SetValue(L"color", ColorText(kTariffColours[type]).Text());
  }
  const int year = Year().GetDateValue().Year();
  const QDDateTime first = std::max(start_, Date(year, 1, 1));
  const QDDateTime last = std::min(end_, Date(year, 12, 31));
  CDlgFastSelection dialog(this, types.Root(), year);
  dialog.SetMaxMinMonth(first.Month(), last.Month());
  if (dialog.DoModal() != IDOK || dialog.dayType < 0) return;
  ForDays(first, last, [&](const QDDateTime& date) {
    if (dialog.Includes(date)) Paint(date, dialog.dayType);
  });
}

void QDDeviceTariffCfgArvel::OnDaysProfiles() {
  QDDeviceTariffDaysProfilesDlgArvel dialog(this, device_, tariff_, tariff_number_);
  changed_ |= dialog.DoModal() == IDOK;
}

void QDDeviceTariffCfgArvel::OnOK() {
  changed_ |= calendar_ != tariff_.Value(L"calendar");
  tariff_.SetValue(L"calendar", calendar_.Text());
  EndDialog(changed_ ? IDOK : IDCANCEL);
}

QDWString QDDeviceTariffCfgArvel::Folder() const {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  return setup.CfgFile(QDFormat(L"%s Tariff\\", setup.DriverName(device_.ModelClass())));
}

void QDDeviceTariffCfgArvel::OnLoad() {
  Files dialog(this, Folder());
  if (dialog.DoModal() != IDOK) return;
  XmlDocument file;
  if (!file.Load(dialog.FilePath())) return void(AfxMessageBox(34191_text, MB_ICONWARNING, this));

  int number = ReadInt(file.Value(L"tariffNumber"));
  if (number < 1 || number > kArvelTariffs) number = kArvelTariffs;
  changed_ |= number != tariff_number_ || file.Value(L"calendar") != calendar_;
  tariff_number_ = number;
  SetCalendar(file.Value(L"calendar"));
  for (int type = 0; type < kDayTypes; ++type) {
    const QDWString element = ProfileElement(type), profile = file.Value(element);
    changed_ |= profile != tariff_.Value(element);
    tariff_.SetValue(element, profile.Text());
  }
}

// Of a new file, or of one that the user lets us replace.
bool QDDeviceTariffCfgArvel::AskPath(QDWString& path) {
  do {
    CDlgIntroduceIdentification dialog(this);
    dialog.Setup(L"", QDLoadString(34186), QDLoadString(355));
    if (dialog.DoModal() != IDOK) return false;
    path = TariffFile(Folder(), dialog.Id());
  } while (_waccess(path, 0) == 0 && !Confirm(this, 34189_text));
  return true;
}

void QDDeviceTariffCfgArvel::OnSave() {
  QDWString path;
  if (!AskPath(path)) return;
  XmlDocument file;
  file.Create(L"tariff");
  file.Root()->SetValue(L"tariffNumber", tariff_number_);
  file.Root()->SetValue(L"calendar", calendar_.Text());
  for (int type = 0; type < kDayTypes; ++type) {
    file.Root()->SetValue(ProfileElement(type), tariff_.Value(ProfileElement(type)).Text());
  }
  if (file.SaveAs(path)) {
    EnableDlgItem(kLoad, true);
  } else {
    AfxMessageBox(34190_text, MB_ICONWARNING, this);
  }
}

QDDeviceTariffSelectionDlgArvel::QDDeviceTariffSelectionDlgArvel(CWnd* parent,
                                                                 const QDWString& folder)
    : CDialog(kFilesDialog, parent), folder_(folder) {
  OnItem(kFiles, &Files::OnSelected);
  OnDoubleClick(kFiles, &Files::OnOK);
}

bool QDDeviceTariffSelectionDlgArvel::OnInitDialog() {
  for (const FoundFile& file : FindFiles(TariffFile(folder_, L"*"))) {
    Item<CListCtrl>(kFiles).InsertItem(-1, file.name.substr(0, file.name.rfind(L'.')).c_str());
  }
  OnSelected();
  Arrange(*this, Column{Sized(100, Box(kFilesBox, {Sized(100, Put(kFiles))})), OkCancel()});
  return true;
}

void QDDeviceTariffSelectionDlgArvel::OnSelected() {
  EnableDlgItem(IDOK, Item<CListCtrl>(kFiles).GetNextSelected() >= 0);
}

void QDDeviceTariffSelectionDlgArvel::OnOK() {
  const auto& list = Item<CListCtrl>(kFiles);
  if (list.GetNextSelected() < 0) return;
  path_ = TariffFile(folder_, list.GetItemText(list.GetNextSelected()));
  EndDialog(IDOK);
}
