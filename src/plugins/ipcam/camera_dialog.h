#pragma once

#include "deviceconfig/device_form.h"

// Adds a camera or changes one. It can search for the request to which the camera gives pictures,
// among those of the file ipcam.xcfg, and at OK it tries the request that was entered.
class QDDlgNewModifyIPCAM : public QDDeviceForm {
 public:
  enum { kVideo = 5011, kImage = 5012, kRefresh = 5014, kSearch = 5100 };

  QDDlgNewModifyIPCAM(CWnd* parent, XmlNode* camera, XmlNode* root);
  bool OnInitDialog() override;

 protected:
  ui::Cell Cells() const override;
  bool IsValid() override;
  bool Verify() override;
  void Store() override;

 private:
  bool IsVideo() const { return IsDlgButtonChecked(kVideo); }
  void SetVideo(bool video);
  void OnType();
  bool CheckAddressAndPort();
  bool IsAnotherCamera(const XmlNode* other) const;
  // The node of a camera at the typed address.
  XmlDocument Trial(const wchar_t* uri, bool streaming) const;
  void OnIpcamSearch();
};
