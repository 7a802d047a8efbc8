#pragma once

#include "deviceconfig/device_dialogs.h"

// For instruments without keys: one that is not found can be given its station by its serial
// number.

struct SerialNumberModel {
  static constexpr int kDigits = 9;

  const wchar_t* type;
  std::span<const int> rates;  // at which it is told, one after the other
  int attempts;                // to reach it at each of them
  // What is wrong with the digits typed; empty when nothing is.
  QDWString (*complaint)(const QDWString& typed);
  // Tells everybody on the line that the instrument of this number is to be the device's station.
  void (*tell)(QDDriverDevice& device, QDDriverConnection& line, uint32_t serial_number, int rate);
};

// Asks for the serial number, and tells the line. It ends with IDOK when the instrument answers at
// its new station. When another one does, `is_taken` is set.
class SerialNumberDialog : public CDialog {
 public:
  enum { kSerialNumber = 6585 };

  // All that it refers to outlives the dialog; there may be no connection.
  SerialNumberDialog(CWnd* parent, const SerialNumberModel& model, int station,
                     QDDriverConnection* connection, bool& is_taken);
  // Runs it, if the user wants to; true after IDOK.
  bool Offer();

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  // On the worker.
  bool Assign(QDProgress& progress, uint32_t serial_number) const;

  const SerialNumberModel& model_;
  const int station_;
  QDDriverConnection* const connection_;
  bool& is_taken_;
};

// The dialog that adds such an instrument.
template <const SerialNumberModel& kModel>
class ChildWithSerialNumber : public QDDlgChildDeviceCfg {
 public:
  ChildWithSerialNumber(CWnd* parent, XmlNode* device, XmlNode* parent_driver, XmlNode* root)
      : QDDlgChildDeviceCfg(parent, device, parent_driver, root) {}

  bool AssignDeviceStnum(int station, QDDriverConnection* connection) override {
    return SerialNumberDialog(this, kModel, station, connection, is_taken_).Offer();
  }
};
