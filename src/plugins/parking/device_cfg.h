#pragma once

#include <optional>

#include "carpark/height_ctrl.h"
#include "driversupport/parking/bus_device.h"
#include "platform/ui/value_controls.h"
#include "usrsupport/setup_dialog.h"

// The set-up inside a device of the car park's bus. What was read stays as it is, so that a failed
// write leaves the changes to be found again.
class BusDeviceSetup : public DeviceSetupDialog {
 public:
  // One that has nothing for the configuration ends as accepted also without a change.
  void OnOK() override;

 protected:
  struct Setting {
    int lowest, highest;
    int value;  // between them
  };

  explicit BusDeviceSetup(const OptionsCall& call);

  // Puts what the user has set into a copy of the record, which is then sent.
  virtual void PutChanges(XmlNode& record) const = 0;

  const XmlNode& Record() const { return *read_.Document().Root(); }
  // Nothing when the instrument has no such setting.
  std::optional<Setting> SettingOf(const wchar_t* tag) const;
  bool Differs(const wchar_t* tag, int value) const;
  ui::Cell AddIdentity();
  // Says how bright that is, and gives the whole percent.
  int ShowPercentage(int label, int brightness);

  QDParkingDevice& instrument_;
  std::optional<Setting> brightness_;

 private:
  bool ReadConfiguration() override;
  bool WriteConfiguration() override;

  QDDriverDevice::QDDeviceCfg read_, sent_;
};

// The sensor's light, greyer as it is dimmed.
class QDLedCtrl : public CStatic {
 public:
  void SetLevel(int dim_percent);
};

class QDDeviceCfgCadwel : public BusDeviceSetup {
 public:
  enum { kHeight = 8110, kPercentage = 8112, kSlider = 8113, kLed = 8114 };

  explicit QDDeviceCfgCadwel(const OptionsCall& call);

 private:
  void AddPages() override;
  Change IsModified() override;
  void PutChanges(XmlNode& record) const override;
  ui::Cell AddHeight(const Setting& height);
  ui::Cell AddBrightness();
  void ShowBrightness();

  int Height() const { return static_cast<int>(Item<QDParkingHeightCtrl>(kHeight).GetPos()); }
  // The slider has its lower end at the top, where the light is to be brightest.
  int Mirrored(int value) const { return brightness_->lowest + brightness_->highest - value; }
  int Brightness() const { return Mirrored(Item<CSliderCtrl>(kSlider).GetPos()); }
  bool HasNewHeight() const { return GetDlgItem(kHeight) && Differs(L"height", Height()); }
  bool HasNewBrightness() const { return brightness_ && Differs(L"brightness", Brightness()); }
};

// What both displays have: a slider, and a picture that follows it.
class DisplaySetup : public BusDeviceSetup {
 public:
  enum { kSlider = 8108, kPercentage = 8110, kDigits = 8111 };

 protected:
  DisplaySetup(const OptionsCall& call, int picture);

  void PutChanges(XmlNode& record) const override;
  // Its controls are hidden when the display cannot be dimmed.
  ui::Cell AddBrightness();
  bool HasNewBrightness() const { return brightness_ && Differs(L"brightness", Brightness()); }

 private:
  int Brightness() const { return Item<CSliderCtrl>(kSlider).GetPos(); }
  void ShowBrightness();

  const CBitmap picture_;
};

class QDDeviceCfgHarrow : public DisplaySetup {
 public:
  explicit QDDeviceCfgHarrow(const OptionsCall& call);

 private:
  void AddPages() override;
  Change IsModified() override { return HasNewBrightness() ? kInstrumentChange : kNoChange; }
};
