#pragma once

#include <memory>

#include "platform/ui/dialog.h"

// The product's picture with its name and version, until the time is up or somebody clicks it.
class CSplashDlg : public CDialog {
 public:
  struct Texts {
    QDWString program, version, first_line, second_line;
  };
  // Without a picture the window is plain. 0 milliseconds: until the click.
  CSplashDlg(const CBitmap& picture, const Texts& texts, COLORREF title_colour, int milliseconds);

  bool OnInitDialog() override;
  void OnPaint(CDC& dc) override;
  bool OnLButtonDown(POINT point, int keys) override;
  void OnTimer(int id) override;

 private:
  void DrawTexts(CDC& dc) const;

  CBitmap picture_;
  Texts texts_;
  COLORREF title_colour_;
  int milliseconds_;
};

// That of the product set-up. Its DoModal shows it: at the start for a time, as About without one.
std::unique_ptr<CSplashDlg> CreateSplashWindow(int milliseconds);
