#pragma once

#include <optional>

#include "deviceconfig/device_form.h"
#include "driversupport/converter_setup.h"

// What a connection or a device wants of its converter.
struct ConverterUse {
  QDWString mode = {};  // converter_mode.h
  int baud_rate = 0;    // 0: as the mode has it
  int reading = 0;      // texts: while the converter is read,
  int silent = 0;       // and when it does not answer
};

// A form with the fields "Address", "Socket" and "SocketCfg" of a converter, and a ConverterButton.
// OK sets the converter up for its use; one that does not answer can be given its address. What was
// written to a converter stays there after Cancel.
class QDConverterForm : public QDDeviceForm {
 protected:
  QDConverterForm(const Form& form, CWnd* parent, XmlNode* node, const XmlNode* system);

  virtual ConverterUse Use() const = 0;
  bool Verify() override { return CheckConnection(); }
  // True when the node may be stored. Address and port may have changed.
  bool CheckConnection();

 private:
  QDCarvix ConverterAt(const wchar_t* address) const;
  std::optional<QDCarvix::Cfg> Read(const QDCarvix& converter);
  bool InitializeSearchCarvix();
  bool GiveAddress();
  bool EditAddress(QDCarvix& converter, QDCarvix::Cfg setup, bool follow, int question);
  void OnComCarvixCfg();
};
