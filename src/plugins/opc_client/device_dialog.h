#pragma once

#include "deviceconfig/device_form.h"
#include "driversupport/outside/outside_device.h"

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
