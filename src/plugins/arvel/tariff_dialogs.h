#pragma once

#include <array>

#include "driversupport/device.h"
#include "platform/ui/year_calendar.h"
#include "toolsmfc/keeps_changes.h"

// The analyser's own tariffs: the element "tariff" of its set-up. Its "calendar" has a digit for
// each day of a leap year, the day's type; "day0" to "day9" have one for each hour, its tariff.

constexpr int kDayTypes = 10, kHoursOfDay = 24;
// Of day types, and of tariffs.
constexpr COLORREF kTariffColours[kDayTypes] = {0x0000FF, 0x00FF00, 0xFF0000, 0x00FFFF, 0xFFFF00,
                                                0xFF00FF, 0x000080, 0x008000, 0x800000, 0x008080};

QDWString ProfileElement(int day_type);
// Exactly so many digits: what is missing, or no digit below the limit, becomes "0".
QDWString SoundDigits(const QDWString& text, int length, int limit);

// Tells that these hours and days are those of UTC, and what time it is here then.
QDWString UtcNote();

// The day types of the coming year. It changes the element as it goes, so give it a copy; it ends
// as Cancel without a change.
class QDDeviceTariffCfgArvel : public KeepsChanges<CDialog> {
 public:
  enum {
    kYear = 9700,
    kProfiles = 9703,
    kSave = 9704,
    kLoad = 9705,
    kFastSelection = 9706,
    kDayType = 9731,  // the first radio button
    kNote = 9745,
  };

  QDDeviceTariffCfgArvel(CWnd* parent, const QDDriverDevice& device, XmlNode& tariff,
                         int tariff_number, const QDDateTime& today = QDDateTime::LTC());

  // A file that was loaded brings its own.
  int TariffNumber() const { return tariff_number_; }

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool HasChanges() const override;
  CYear& Year() const { return Item<CYear>(kYear); }
  void InitCalendarRange();
  void SetCalendar(const QDWString& calendar);
  void Paint(const QDDateTime& date, int day_type);
  QDWString Folder() const;
  bool AskPath(QDWString& path);

  void OnClickCalendar(const ui::Notice& notice);
  void OnFastSelection();
  void OnDaysProfiles();
  void OnLoad();
  void OnSave();

  const QDDriverDevice& device_;
  XmlNode& tariff_;
  int tariff_number_;
  const QDDateTime start_, end_;  // the first and the last day that can be changed
  QDWString calendar_;            // also of a 29 February that is not among them
  bool changed_ = false;
  QDDateTime last_clicked_;
  int last_type_ = 0;
};

// Lets the user choose one of the tariff files of a folder.
class QDDeviceTariffSelectionDlgArvel : public CDialog {
 public:
  enum { kFiles = 9732 };

  QDDeviceTariffSelectionDlgArvel(CWnd* parent, const QDWString& folder);
  // After IDOK.
  const QDWString& FilePath() const { return path_; }

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void OnSelected();

  const QDWString folder_;
  QDWString path_;
};

// A strip of hours for each day type. A click gives an hour the chosen tariff, and with Shift all
// from the one clicked before.
class QDDayProfilesCtrl : public CWnd {
 public:
  void SetTariff(int tariff);  // from 0
  RECT HourRect(int day_type, int hour) const;

  void OnPaint(CDC& dc) override;
  bool OnLButtonUp(POINT point, int keys) override;

  std::array<QDWString, kDayTypes> profiles;

 private:
  void PaintProfile(CDC& dc, int day_type) const;

  int tariff_ = 0;
  int last_type_ = -1, last_hour_ = -1;
};

// OK writes the profiles that have changed; without any it ends as Cancel.
class QDDeviceTariffDaysProfilesDlgArvel : public KeepsChanges<CDialog> {
 public:
  enum { kStrips = 9700, kTariff = 9706, kNote = 9745 };

  QDDeviceTariffDaysProfilesDlgArvel(CWnd* parent, const QDDriverDevice& device, XmlNode& tariff,
                                     int tariff_number);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool HasChanges() const override { return strips_.profiles != Stored(); }
  std::array<QDWString, kDayTypes> Stored() const;
  void OnSelectTariff(int id) { strips_.SetTariff(id - kTariff); }

  const QDDriverDevice& device_;
  XmlNode& tariff_;
  const int tariff_number_;
  QDDayProfilesCtrl strips_;
};
