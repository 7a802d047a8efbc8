#pragma once

#include <array>
#include <optional>

#include "deviceconfig/device_dialogs.h"

// The dialogs that add a sensor or a multi-display to a bus, or change one. The station number is
// set on the device itself: the bus is only asked whether one answers there.

class QDDlgNewModifyCadwel : public QDDlgChildDeviceCfg {
 public:
  enum {
    kName = 5600,
    kDescription = 5602,
    kStation = 5605,
    kVirtual = 5606,
    kAddresses = 5612,  // the first of five; it mirrors the station number
    kAddMore = 5617,
    kHandicapped = 8100,
    kMode = 8101,  // the first of three
    kCount = 8118,
  };

  QDDlgNewModifyCadwel(CWnd* parent, XmlNode* device, XmlNode* connection, XmlNode* root);
  bool OnInitDialog() override;
  LRESULT OnNotify(const ui::Notice& notice) override;

 private:
  // Its own, and those of the further sensors that a virtual one stands for.
  using Addresses = std::array<std::optional<int>, 5>;

  ui::Cell Cells() const override;
  bool IsStationFixed() const override { return QDDeviceForm::IsStationFixed(); }
  bool IsValid() override;
  bool HasChanged() const override;
  bool Verify() override;
  void Store() override;

  void ShowAddresses();
  void FillCount();
  void UpdateControls();
  Addresses TypedAddresses() const;
  const wchar_t* Mode() const;
  bool CheckFurtherAddresses();
  bool CheckAddressesAreFree();
  bool IsAddressInUse(int address) const;
  bool HasNewAddress() const;
  void StoreKind(XmlNode& sensor) const;
  void OnOKAddMore();
  XmlNode& AppendSensor();

  XmlNode &connection_, &root_;
};

class QDDlgNewModifyIlvane : public QDDlgChildDeviceCfg {
 public:
  enum { kName = 5600, kDescription = 5602, kStation = 5605, kDigits = 8155 };

  QDDlgNewModifyIlvane(CWnd* parent, XmlNode* device, XmlNode* connection, XmlNode* root);
  bool OnInitDialog() override;

 private:
  bool IsStationFixed() const override { return QDDeviceForm::IsStationFixed(); }
  bool HasChanged() const override;
  bool Verify() override;
  void Store() override;
};
