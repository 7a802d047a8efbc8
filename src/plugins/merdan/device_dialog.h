#pragma once

#include "deviceconfig/device_form.h"
#include "driversupport/outside/outside_device.h"

// Adds another installation or changes one. At OK it tries to log in there.
class QDDlgNewModifyMerdan : public QDDeviceForm {
 public:
  enum { kUser = 5009, kPassword = 5011, kAnonymous = 6605 };

  QDDlgNewModifyMerdan(CWnd* parent, XmlNode* device, XmlNode* root);
  bool OnInitDialog() override;

 protected:
  ui::Cell Cells() const override;
  bool IsValid() override;
  bool Verify() override;
  void Store() override;

 private:
  bool IsAnonymous() const { return IsDlgButtonChecked(kAnonymous); }
  void OnMerdanAnonymous();
  void WriteLogin(XmlNode& device) const;

  QDWString protected_password_;  // of the last OK
};
