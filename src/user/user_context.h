#pragma once

#include <atomic>
#include <mutex>

#include "platform/system/locks.h"
#include "user/login_window.h"

// In whose name the program's windows work: the user that was accepted last, and a login that has
// been entered but not tried yet. There is one; any thread may ask it.
class QDUserContext {
 public:
  struct Login {
    QDWString name;
    QDWString password;
  };

  static QDUserContext& Get();

  // Empty when nobody has logged in.
  Login Accepted() const;
  Login Pending() const;
  // The pending login becomes the accepted one.
  void Validate();
  void Invalidate();

  // Asks for a login that grants the right, over the given window; true when one was entered, which
  // is then pending. Window thread.
  bool Authorized(CWnd* parent, int type, const wchar_t* name);
  // Asks from any thread: the window thread opens the window. False also without a main window.
  bool AskForLogin(int type, const wchar_t* name);
  // The window thread has done what AskForLogin waits for.
  void Unlock() { asked_.Unlock(); }

 private:
  QDUserContext() = default;

  mutable std::mutex mutex_;  // guards the logins
  Login accepted_;
  Login pending_;
  std::atomic<bool> is_pending_ = false;  // the last login was entered, not cancelled
  CSemaphore asked_{0, 1};
};

// Held while a right may have to be won by a login, so that one login at a time is asked for.
class QDLoginLock {
 public:
  // On the window thread it goes on asking for the logins that others wait for.
  QDLoginLock();
  // False when the caller would wait for itself: a login is being asked for by this very thread.
  explicit operator bool() const { return is_held_; }
  QDLoginLock(const QDLoginLock&) = delete;
  QDLoginLock& operator=(const QDLoginLock&) = delete;
  ~QDLoginLock();

 private:
  bool is_held_ = false;
};
