#pragma once

#include "app/main_frame.h"
#include "app/web_server.h"
#include "platform/system/threads.h"
#include "system/comm_system.h"

// Starts a test's main window as the program does its own.
inline bool OpenFrame(CMainFrame& frame) {
  if (!frame.Create(L"Meridane", {})) return false;
  frame.Show();
  frame.StartCommSystem();
  frame.OpenStartView();
  return true;
}

// A view's last question outlives the main window, on a thread of its own; the program waits for it
// before its parts go, and so must a test.
inline void WaitForLastQuestions() { WaitForThreads(20000); }

// What a test's main window has started, once that has gone.
inline void StopBehindTheFrame(QDCommSystem& devices) {
  StopHttpServer();
  devices.Stop();
  WaitForLastQuestions();
}
