#pragma once

#include "deviceconfig/device_dialogs.h"
#include "deviceconfig/time_zone_list.h"

// The dialogs of the billing meter: the usual ones, with the rows of its IEC 60870-5-102 downloads.

// The ids of those rows' controls.
struct MorvathIecIds {
  int link_address, measure_point, access_key, time_zone;
};

// What the three share. The access key is stored protected, and a search tries what was typed.
template <typename Base>
class QDMorvathForm : public Base {
 public:
  enum { kDownload = 6388 };

  bool OnInitDialog() override;

 protected:
  template <typename... Arguments>
  explicit QDMorvathForm(const MorvathIecIds& ids, Arguments... arguments)
      : Base(arguments...), ids_(ids) {
    this->OnClick(kDownload, &QDMorvathForm::OnMorvathEnergiesCheck);
  }

  void Store() override;
  XmlDocument ProbeNode() const override;
  // For IsValid; a search and Store need it to have passed.
  bool CheckIecRows();
  bool HaveIecRowsChanged() const;
  void OnMorvathEnergiesCheck();

 private:
  void FillTimeZones();
  // Null without a choice.
  const TimeZoneInfo* ChosenZone() const;
  const wchar_t* DownloadWord() const { return this->IsDlgButtonChecked(kDownload) ? L"T" : L"F"; }
  bool CheckRange(const wchar_t* key, int64_t highest, const QDWString& complaint);
  bool ProtectAccessKey();
  void WriteIecRows(XmlNode& node) const;

  const MorvathIecIds ids_;
  const TimeZoneList zones_;
  QDWString shown_key_;  // when the dialog opened
  QDWString protected_key_;
};

// A billing meter on a serial port of its own.
class QDDlgRSMorvathDeviceCfg : public QDMorvathForm<QDDlgRSDeviceCfg> {
 public:
  QDDlgRSMorvathDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* root);

 private:
  bool CheckOwnRows() override { return CheckIecRows(); }
};

// A billing meter behind a converter of its own.
class QDDlgXportMorvathDeviceCfg : public QDMorvathForm<QDDlgXportDeviceCfg> {
 public:
  QDDlgXportMorvathDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* root);

 private:
  bool CheckOwnRows() override { return CheckIecRows(); }
};

// A billing meter below a connection, which may be null. A new station number is tried, never given
// to the meter.
class QDDlgNewModifyMorvath : public QDMorvathForm<QDDlgChildDeviceCfg> {
 public:
  QDDlgNewModifyMorvath(CWnd* parent, XmlNode* device, XmlNode* parent_driver, XmlNode* root);

  bool OnInitDialog() override;

 private:
  bool IsValid() override;
  bool HasChanged() const override;
  XmlDocument ProbeNode() const override;
  bool InitializeSearchDeviceWork(QDProgress& progress, QDDriverConnection& line,
                                  const XmlNode& probe, int station) override;
  bool CheckLinkAddressIsFree();

  const bool has_parent_;
};
