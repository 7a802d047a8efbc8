#pragma once

#include "deviceconfig/converter_form.h"
#include "system/trial_drivers.h"

// Whether anybody answers at this station, of whatever model. A new instrument may have another
// speed than the line, which stays at `rate`; there it is asked more often, as a reply may get
// lost. In Korvex only that speed is tried, as silence takes long. After a cancel nobody is asked.
bool IsTaken(QDProgress& progress, int station, QDDriverConnection& line, int rate);

// The dialogs of devices, by how they are reached. `root` is that of the configuration. A model
// with more to ask derives from one of them and gives it rows of its own.

// A device below a connection or a gateway. A new station number is tried on the line.
class QDDlgChildDeviceCfg : public QDDeviceForm {
 public:
  QDDlgChildDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* parent_driver, XmlNode* root);

  // Station numbers of two hexadecimal digits. Before the dialog runs.
  void SetHexaStnum(bool hexadecimal);

  // Called before a search over Modbus/TCP, for a model that needs settings first; what it writes
  // into `device` is stored with the rest. False gives the search up.
  virtual bool GetModbusTCPCfg(XmlNode* device);
  // Whether these are asked for also while the station stays, to correct them.
  virtual bool AsksForSettings() const { return false; }
  // Called when the device was not found, for a model that can be given its number in another way.
  // True when the device has it now.
  virtual bool AssignDeviceStnum(int station, QDDriverConnection* connection);

 protected:
  QDDlgChildDeviceCfg(const Form& form, CWnd* parent, XmlNode* device, XmlNode* parent_driver,
                      XmlNode* root);

  bool IsValid() override;
  bool HasChanged() const override;
  bool Verify() override;
  void Store() override;
  bool IsStationFixed() const override;

  // Whether the device of the probe node answers on its parent's line, or need not.
  virtual bool InitializeSearchDevice(XmlNode* probe, int station);
  // Its worker: opens the line, finds the device, and gives one that exists its new number.
  virtual bool InitializeSearchDeviceWork(QDProgress& progress, QDDriverConnection& line,
                                          const XmlNode& probe, int station);

  const XmlNode& ParentNode() const { return *parent_node_; }
  bool HasNewStation() const;
  bool CheckStationIsFree();

  bool is_taken_ = false;  // another device answers at the new number, which was not given

 private:
  bool HasSettingsToTell() const;

  const XmlNode* const parent_node_;
  XmlDocument probe_;  // of the last OK
};

// Whether a new device is searched on its line before it is stored: the user's choice.
bool VerifiesChildDevices();
void SetVerifiesChildDevices(bool verify);

// A device with a serial port of its own. It is searched at every OK.
class QDDlgRSDeviceCfg : public QDDeviceForm {
 public:
  QDDlgRSDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* root);

 protected:
  QDDlgRSDeviceCfg(const Form& form, CWnd* parent, XmlNode* device, XmlNode* root);

  bool IsValid() override;
  bool Verify() override;
  void Store() override;
  // The checks of a model's own rows, after that of the station number.
  virtual bool CheckOwnRows() { return true; }

 private:
  int found_rate_ = 0;  // at which the device was found; the line's, unless one is chosen
};

// A device on the network, with a converter inside it.
class QDDlgXportDeviceCfg : public QDConverterForm {
 public:
  QDDlgXportDeviceCfg(CWnd* parent, XmlNode* device, XmlNode* root);

 protected:
  QDDlgXportDeviceCfg(const Form& form, CWnd* parent, XmlNode* device, XmlNode* root);

  bool IsValid() override;
  ConverterUse Use() const override;
  // The checks of a model's own rows, after that of the station number.
  virtual bool CheckOwnRows() { return true; }
};
