#pragma once

#include "platform/ui/frame.h"

// The main window's status bar. Pane 1 shows the devices' communication, pane 2 the mode and the
// HTTP server: a picture each, with a tip, and a message on a double click. Nothing when all is
// well.
class QDBmpStatusBar : public CStatusBar {
 public:
  enum Pane { kDevices = 1, kServer = 2 };

  // -1 all communicate, 0 one is starting, 1 one does not communicate. Other states are ignored.
  void SetCommState(int state);
  // -1 run mode and serving, 0 edit mode, 1 the server is starting, 2 it failed to.
  void SetServerState(int state);
  // Says so, or no longer, where prompts show. Called regularly, since a prompt takes its place.
  void SetHistoryFails(bool fails);
  // The pane at a point of the bar, -1 beside them all.
  int HitTestPane(POINT point) const;

  void DrawItem(CDC& dc, int pane, const RECT& rect) override;
  QDWString GetPaneTip(int pane) const override;
  void OnPaneDoubleClick(int pane) override;

 private:
  struct State;
  const State* StateOf(int pane) const;

  int comm_state_ = 0;
  int server_state_ = -1;
};
