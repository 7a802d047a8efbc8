#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>

#include "tools/progress.h"

class QDDriverConnection;

// The one place where another thread hands a device's polling thread a job with its instrument and
// waits for the result. Safe from every thread.
class QDDeviceRequest {
 public:
  // Talks to the instrument, on the polling thread; true when it succeeded.
  using Job = std::function<bool(QDDriverConnection& connection, QDProgress& progress)>;
  enum Result { kNone = 0, kRunning = 1, kDone = 2, kFailed = 3 };

  // The caller's thread: waits until the job has run. False when it failed, when the user cancelled
  // it before it began, or when the device stops or its connection does not transact. Jobs of
  // several callers run one after the other.
  bool Run(Job job, QDProgress& progress);
  // Waits until no caller has a job here, or until the device stops.
  void Await();
  // The result of the last job.
  Result LastResult() const;

  // The device: from now on jobs are taken, or refused, those that wait included.
  void Open();
  void Refuse();
  // Fails the job that waits, if any; later ones are taken again.
  void Fail();
  // Whether a job waits. Any thread.
  bool IsWaiting() const { return waiting_; }
  // The polling thread: runs the waiting job, and `finish` before the caller goes on. False when
  // there is none.
  bool Serve(
      QDDriverConnection& connection, const std::function<void()>& finish = [] {});

 private:
  void End(Result result);

  mutable std::mutex mutex_;
  std::condition_variable changed_;
  bool open_ = false;
  bool taken_ = false;                 // a caller has the place
  std::atomic<bool> waiting_ = false;  // its job has not begun
  Job job_;
  QDProgress* progress_ = nullptr;
  Result result_ = kNone;
};
