#pragma once

#include "driversupport/devices/novrel.h"
// Behind the driver: the forms' function Field hides the drivers' type of that name.
#include "deviceconfig/device_dialogs.h"

// The analyser has no keys: one that is not found can be given its station by its serial number.
class QDDlgChildDeviceNovrelCfg : public QDDlgChildDeviceCfg {
 public:
  QDDlgChildDeviceNovrelCfg(CWnd* parent, XmlNode* device, XmlNode* parent_driver, XmlNode* root)
      : QDDlgChildDeviceCfg(parent, device, parent_driver, root) {}

  bool AssignDeviceStnum(int station, QDDriverConnection* connection) override;
};

// Asks for the serial number, and tells the line at one speed after the other. It ends with IDOK
// when the analyser answers at its new station.
class CDlgNewSerialnumberNovrel : public CDialog {
 public:
  enum { kSerialNumber = 6585 };

  // The connection, if there is one, outlives the dialog.
  CDlgNewSerialnumberNovrel(CWnd* parent, int station, QDDriverConnection* connection);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  // On the worker.
  bool Assign(QDProgress& progress, uint32_t serial_number) const;

  const int station_;
  QDDriverConnection* const connection_;
};
