#pragma once

#include "carpark/counter_pages.h"
#include "toolsmfc/keeps_changes.h"

// One "counter" of the document. It is written on OK alone, and IDOK means that it has changed.
class QDDlgParkingCounterSetup : public KeepsChanges<CDialog> {
 public:
  enum { kName = 5005, kWithoutSensors = 5006, kTabs = 5007, kPlaces = 5009 };

  QDDlgParkingCounterSetup(CWnd* parent, XmlNode* counter, const XmlDocument* document);
  bool OnInitDialog() override;
  void OnSize(int, int) override;
  void OnOK() override;

 private:
  bool HasChanges() const override;
  bool WithoutSensors() const { return IsDlgButtonChecked(kWithoutSensors); }
  void BuildTabs();
  void ShowPage();
  bool IsNameTaken(const QDWString& name) const;
  bool IsValid();
  void Write();

  XmlNode& counter_;
  const XmlDocument& document_;
  // A page gets its window when it is first shown.
  QDDlgParkingCounterSetupTabSensor sensors_;
  QDDlgParkingCounterSetupTabInOut detectors_;
  QDDlgParkingCounterSetupTabZones zones_;
  CDialog* shown_ = nullptr;
};
