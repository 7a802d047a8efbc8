#pragma once

#include "usrsupport/plugin.h"

// The buttons behind which a device is set up: a dialog, or a page of the status view. After a
// change it marks the main configuration dirty and has its parent's view shown anew.
class QDDlgOptions : public CDialog {
 public:
  enum { kDriver = 5800, kDevice = 5801, kUnits = 5802, kLimits = 5803, kInOut = 5804 };

  // Device and table outlive the dialog.
  QDDlgOptions(CWnd* parent, QDDriverDevice& device, std::span<const OptionsButton> buttons);
  // Before the window is made.
  void SetChild() { SetFrame(ui::kChildPage); }
  bool IsChildWindow() const { return Table().frame == ui::kChildPage; }

  bool OnInitDialog() override;
  void OnSize(int, int) override { Layout(); }

 private:
  void UpdateButtons();
  void Layout();
  void OnButton(int id);

  QDDriverDevice& device_;
  const std::span<const OptionsButton> buttons_;
};
