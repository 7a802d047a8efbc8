#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>

#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "tools/progress.h"

// Dialogs behind which a worker does a long job while the windows stay alive. RunJob does all of
// it:
//
//   CDlgProgress dialog(this);
//   dialog.Setup(caption, text, cancel_text, true);
//   if (!RunJob(dialog, [&](CDlgProgress& progress) { return Search(progress); })) ...
//
// Both stay invisible for their first half second, so short jobs show nothing. An object serves one
// job.

// The bar of both: its percentage changes colour where the bar ends.
class QDProgressCtrl : public CProgressCtrl {
 public:
  QDProgressCtrl();
  void SetBackgroundColor(COLORREF colour);
  void SetProgressColor(COLORREF colour);
  void SetTextColor(COLORREF outside, COLORREF over);
  void SetShade(double percent);  // how much of the control's width the bar takes to fade out
  void DisableText();

 protected:
  void OnPaint(CDC& dc) override;

 private:
  COLORREF background_, bar_, outside_, over_;
  double shade_ = 0;
  bool show_text_ = true;
};

// A picture that is revealed and hidden again, clockwise.
class QDWaitImage : public CWnd {
 public:
  void SetImage(UINT bitmap, COLORREF key);
  void SetImage(const CBitmap& bitmap, COLORREF key);
  SIZE ImageSize() const;

 protected:
  void OnCreate() override;
  void OnTimer(int id) override;
  void OnPaint(CDC& dc) override;

 private:
  CBitmap image_;
  int angle_ = 0;
};

// What both dialogs share: a text, a bar, showing late, and an end that a worker asks for.
class QDJobDialog : public CDialog, public QDProgress {
 public:
  // How long the dialogs stay invisible, in milliseconds: 500 but in tests.
  static void SetShowDelay(int milliseconds);
  static int ShowDelay();

  void SetText(const wchar_t* text) override;  // waits until the window has it
  void SetRange(int lower, int upper) override;
  void SetPos(int position) override;  // reaches the bar once a pixel of its advance
  void StepIt() override;
  int GetPos() const { return position_; }
  // True as soon as the controls exist: the worker's first step is to wait for it.
  bool IsOK() const { return ready_; }
  // Waits for IsOK without spinning; false when the dialog could not be opened.
  bool WaitUntilReady();
  virtual void End(bool ok) = 0;  // closes the dialog; after IsOK

  int DoModal() override;
  void OnTimer(int id) override;
  void OnDestroy() override;
  bool EndsByItself() const override { return true; }

 protected:
  QDJobDialog(const ui::Template& table, CWnd* parent, int text_id, const wchar_t* text);
  bool IsShownAtOnce() const override { return false; }
  // Lays the controls out and makes the window high enough for its texts.
  virtual void Fit() = 0;
  // The room for the text at that width: at least so much, and never less than it was, so that a
  // dialog which somebody looks at grows only.
  int TextHeight(int width, int least);
  // The last step of OnInitDialog; the dialog shows after the delay, never when that is 0.
  void Ready(int delay);
  void HoldMouse();  // the wait cursor everywhere
  void EndWith(int command);
  QDWString CurrentText() const;

  std::atomic<bool> ended_{false};

 private:
  const int text_id_;
  QDProgressCtrl bar_;
  std::unique_ptr<CWaitCursor> busy_;
  mutable std::mutex text_lock_;  // never held while a text is sent: the window may want it
  std::condition_variable state_changed_;
  QDWString text_;  // guarded by text_lock_
  int text_height_ = 0;
  std::atomic<bool> ready_{false};
  std::atomic<bool> over_{false};
  std::atomic<bool> shown_{false};
  std::atomic<int> position_{0};
  std::atomic<int> width_{0};   // of the range
  std::atomic<int> pixels_{0};  // of the bar
};

// Shows a bar, and a button to cancel.
class CDlgProgress : public QDJobDialog {
 public:
  explicit CDlgProgress(CWnd* parent = nullptr);

  // Without a cancel text the text itself stays after a cancel.
  void Setup(const wchar_t* caption, const wchar_t* text, const wchar_t* cancel_text,
             bool with_cancel);
  void SetCancelText(const wchar_t* text);
  void SetButtonText(const wchar_t* text);
  void DisableButton() { with_cancel_ = false; }
  // The user cancelled, or the job failed.
  bool Cancelled() const override { return cancelled_; }
  void End(bool ok) override;

  int DoModal() override;
  bool OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;

 protected:
  void Fit() override;

 private:
  QDWString CancelText() const;

  QDWString caption_, button_text_;
  mutable std::mutex cancel_lock_;
  QDWString cancel_text_;
  bool with_cancel_ = true;
  std::atomic<bool> cancelled_{false};
  std::atomic<bool> ended_well_{false};
};

// Shows a moving picture; the user cannot close it.
class QDWaitDlg : public QDJobDialog {
 public:
  explicit QDWaitDlg(CWnd* parent = nullptr);

  void SetWaitImage(UINT bitmap, COLORREF key);
  void SetWaitImage(const CBitmap& image, COLORREF key);
  void ShowBar(bool show) { show_bar_ = show; }
  void SetDelay(int milliseconds) { delay_ = milliseconds; }  // 0: never shown
  void Hide() { visible_ = false; }                           // never shown, the mouse left free
  bool Cancelled() const override { return false; }
  void Done() { End(true); }
  void End(bool ok) override;

  bool OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;

 protected:
  void Fit() override;

 private:
  QDWaitImage image_;
  int delay_ = -1;  // as set for all
  bool visible_ = true;
  bool show_bar_ = false;
};

// Runs the job on a thread of its own behind the dialog and waits for both. The dialog always ends,
// also when the worker cannot start or throws. True when the job answered true and nobody
// cancelled.
bool RunJobBehind(QDJobDialog& dialog, const std::function<bool()>& job);
template <class Dialog, class Job>
bool RunJob(Dialog& dialog, const Job& job) {
  return RunJobBehind(dialog, [&] { return job(dialog); });
}

// Makes QDRunJob of the engine open these dialogs; once, at the start of the program.
void UseProgressDialogs();
