#include "driversupport/devices/arvel/arvel_tables.h"
#include "plugins/arvel/tariff_dialogs.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDeviceTariffDaysProfilesDlgArvel;

enum { kTariffsBox = 9717, kStripsBox = 9728 };
constexpr Control kControls[] = {
    {kStripsBox, kGroupBox, Text(455)},
    {Dialog::kStrips, kPanel},
    {Dialog::kNote, kLabel},
    {kTariffsBox, kGroupBox, Text(34176)},
    {Dialog::kTariff, kRadioButton, {}, {.group = true}},
    {Run(Dialog::kTariff + 1, kArvelTariffs - 1), kRadioButton},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kProfilesDialog{{480, 320}, kSizingFrame, kControls};

constexpr int kNumberWidth = 26;  // pixels left of the strips
constexpr int kLabelledHours[] = {0, 6, 12, 18, 23};

COLORREF Shaded(COLORREF colour, int percent) {
  const auto part = [=](int shift) {
    return std::min<COLORREF>((colour >> shift & 0xFF) * percent / 100, 0xFF) << shift;
  };
  return part(0) | part(8) | part(16);
}

}  // namespace

void QDDayProfilesCtrl::SetTariff(int tariff) {
  if (std::exchange(tariff_, tariff) != tariff) last_type_ = -1;
}

// The upper part of each line is for the numbers of the hours.
RECT QDDayProfilesCtrl::HourRect(int day_type, int hour) const {
  const RECT client = GetClientRect();
  const int width = client.right - kNumberWidth - kEdge, line = client.bottom / kDayTypes;
  const auto x = [=](int h) {
    return kNumberWidth + h * (width / kHoursOfDay) + std::min(h, width % kHoursOfDay);
  };
  const int top = client.bottom % kDayTypes / 2 + day_type * line;
  return {x(hour), top + line * 4 / 10, x(hour + 1), top + line * 9 / 10};
}

void QDDayProfilesCtrl::OnPaint(CDC& dc) {
  dc.FillRect(GetClientRect(), SystemColour(Colour::kFace));
  dc.SetTextColor(SystemColour(Colour::kText));
  for (int type = 0; type < kDayTypes; ++type) PaintProfile(dc, type);
}

void QDDayProfilesCtrl::PaintProfile(CDC& dc, int day_type) const {
  RECT strip = HourRect(day_type, 0);
  strip.right = HourRect(day_type, kHoursOfDay - 1).right;
  dc.FillRect(strip, RGB(0, 0, 0));  // shows between the hours
  for (int hour = 0; hour < profiles[day_type].GetLength(); ++hour) {
    const COLORREF colour = kTariffColours[profiles[day_type][hour] - L'0'];
    RECT cell = HourRect(day_type, hour);
    --cell.right;
    dc.GradientFill(cell, Shaded(colour, 150), Shaded(colour, 50), true);
  }
  dc.DrawEdge(strip, CDC::kRaised);
  for (const int hour : kLabelledHours) {
    const RECT cell = HourRect(day_type, hour);
    RECT above{cell.left, cell.top - cell.Height(), cell.right, cell.top};
    dc.DrawText(QDFormat(L"%d", hour), above, DT_CENTER | DT_BOTTOM | DT_SINGLELINE);
  }
  RECT left{0, strip.top, strip.left, strip.bottom};
  dc.DrawText(QDFormat(L"%d", day_type + 1), left, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

bool QDDayProfilesCtrl::OnLButtonUp(POINT point, int keys) {
  for (int cell = 0; cell < kDayTypes * kHoursOfDay; ++cell) {
    const int type = cell / kHoursOfDay, hour = cell % kHoursOfDay;
    if (!HourRect(type, hour).Contains(point)) continue;
    const int other = keys & MK_SHIFT && type == last_type_ ? last_hour_ : hour;
    for (int h = std::min(hour, other); h <= std::max(hour, other); ++h) {
      profiles[type].SetAt(h, static_cast<wchar_t>(L'0' + tariff_));
    }
    last_type_ = type;
    last_hour_ = hour;
    Invalidate();
    return true;
  }
  return false;
}

QDDeviceTariffDaysProfilesDlgArvel::QDDeviceTariffDaysProfilesDlgArvel(CWnd* parent,
                                                                       const QDDriverDevice& device,
                                                                       XmlNode& tariff,
                                                                       int tariff_number)
    : KeepsChanges(kProfilesDialog, parent),
      device_(device),
      tariff_(tariff),
      tariff_number_(tariff_number) {
  Bind(kStrips, strips_);
  OnClick(Run(kTariff, kArvelTariffs), &Dialog::OnSelectTariff);
  strips_.profiles = Stored();
}

std::array<QDWString, kDayTypes> QDDeviceTariffDaysProfilesDlgArvel::Stored() const {
  std::array<QDWString, kDayTypes> profiles;
  for (int type = 0; type < kDayTypes; ++type) {
    profiles[type] = SoundDigits(tariff_.Value(ProfileElement(type)), kHoursOfDay, tariff_number_);
  }
  return profiles;
}

bool QDDeviceTariffDaysProfilesDlgArvel::OnInitDialog() {
  SetWindowText(QDFormat(QDLoadString(34187).Text(), device_.Name()));
  std::vector<Cell> tariffs;
  for (int i = 0; i < kArvelTariffs; ++i) {
    auto& button = Item<CButton>(kTariff + i);
    button.SetWindowText(QDFormat(QDLoadString(622).Text(), i + 1));
    button.SetPicture(SwatchImage(kTariffColours[i]));
    button.EnableWindow(i < tariff_number_);
    button.ShowWindow(i < tariff_number_);
    tariffs.push_back(Sized(kButtonHeight, Put(kTariff + i)));
  }
  CheckRadio(kTariff, 0);
  const Cell strips = Box(kStripsBox, {Sized(100, Put(kStrips))});
  const Cell choice = Box(kTariffsBox, {Column(std::move(tariffs)), 100});
  SetDlgItemText(kNote, UtcNote());
  Arrange(*this, Column{Sized(100, Row{Sized(80, strips), choice}), Put(kNote), OkCancel()});
  SetMinimumSize(Pixels(kProfilesDialog.size));
  return true;
}

void QDDeviceTariffDaysProfilesDlgArvel::OnOK() {
  bool changed = false;
  for (int type = 0; type < kDayTypes; ++type) {
    changed |= strips_.profiles[type] != tariff_.Value(ProfileElement(type));
    tariff_.SetValue(ProfileElement(type), strips_.profiles[type].Text());
  }
  EndDialog(changed ? IDOK : IDCANCEL);
}
