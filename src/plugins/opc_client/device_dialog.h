#pragma once

// First: the form's Field hides the type of that name, which drivers use.
#include "driversupport/outside/outside_device.h"

#include "deviceconfig/device_form.h"

// Adds an OPC client or changes one. At OK it tries to reach the server.
class QDDlgNewModifyOPCClient : public QDDeviceForm {
 public:
  enum { kSearch = 5100 };

  QDDlgNewModifyOPCClient(CWnd* parent, XmlNode* device, XmlNode* root);

 protected:
  ui::Cell Cells() const override;
  bool IsValid() override;
  bool Verify() override;

 private:
  void OnOPCClientSearch();
};
