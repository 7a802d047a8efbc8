#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>

class QDDriverConnection;

// What a job tells the user while it runs. Called from the polling thread.
class QDRequestProgress {
 public:
  virtual ~QDRequestProgress() = default;
  virtual void SetRange(int low, int high) = 0;
  virtual void SetPos(int position) = 0;
  virtual bool Cancelled() const = 0;
};

// What the user reads meanwhile: ids of texts.
struct QDRequestTexts {
  int caption = 0;
  int text = 0;
  int cancelled = 0;  // shown after a cancel
  bool can_cancel = false;
};

// Runs `job`, which waits for the polling thread, and keeps the user's windows alive. True when the
// job answered true. The windows set theirs at start; without them the job runs on the caller.
using QDRequestHost =
    std::function<bool(const QDRequestTexts& texts, std::function<bool(QDRequestProgress&)> job)>;

// The one place where another thread hands a device's polling thread a job with its instrument and
// waits for the result. Safe from every thread.
class QDDeviceRequest {
 public:
  // Talks to the instrument, on the polling thread; true when it succeeded.
  using Job = std::function<bool(QDDriverConnection& connection, QDRequestProgress& progress)>;
  enum Result { kNone = 0, kRunning = 1, kDone = 2, kFailed = 3 };

  // The caller's thread: waits until the job has run. False when it failed, when the user cancelled
  // it, or when the device stops or its connection does not transact. Jobs of several callers run
  // one after the other.
  bool Run(Job job, QDRequestProgress& progress);
  // The result of the last job.
  Result LastResult() const;

  // The device: from now on jobs are taken, or refused, those that wait included.
  void Open();
  void Refuse();
  // Fails the job that waits, if any; later ones are taken again.
  void Fail();
  // The polling thread: runs the waiting job. False when there is none.
  bool Serve(QDDriverConnection& connection);

 private:
  mutable std::mutex mutex_;
  std::condition_variable changed_;
  bool open_ = false;
  bool taken_ = false;    // a caller has the place
  bool serving_ = false;  // the polling thread runs the job
  Job job_;               // empty when there is none to run
  QDRequestProgress* progress_ = nullptr;
  Result result_ = kNone;
};
