#pragma once

#include "imagesupport/image.h"
#include "platform/ui/dialog.h"

// Shows a picture whole: at its own size, or smaller where the window is.
class CDlgManagerImageVisualize : public CDialog {
 public:
  CDlgManagerImageVisualize(CWnd* parent, const QDWString& name, const CxImage* picture);

  void OnSize(int width, int height) override;
  void OnPaint(CDC& dc) override;

 private:
  const QDWString name_;
  CxImage picture_, shown_;
  double zoom_ = -1;  // percent
};
