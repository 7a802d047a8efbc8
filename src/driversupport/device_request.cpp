#include "driversupport/device_request.h"

#include <chrono>
#include <utility>

bool QDDeviceRequest::Run(Job job, QDProgress& progress) {
  // How soon a cancel is noticed while the polling thread is busy with other devices.
  constexpr std::chrono::milliseconds kLookAtCancel(50);

  std::unique_lock lock(mutex_);
  while (open_ && taken_) {
    changed_.wait_for(lock, kLookAtCancel);
    if (progress.Cancelled()) return false;
  }
  if (!open_) return false;
  taken_ = true;
  job_ = std::move(job);
  progress_ = &progress;
  result_ = kRunning;
  waiting_ = true;
  while (result_ == kRunning) {
    changed_.wait_for(lock, kLookAtCancel);
    // A running job checks for the cancel itself: it uses data of this caller, who must wait for
    // its end.
    if (waiting_ && progress.Cancelled()) End(kFailed);
  }
  const bool done = result_ == kDone;
  taken_ = false;
  changed_.notify_all();
  return done;
}

void QDDeviceRequest::Await() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return !open_ || !taken_; });
}

QDDeviceRequest::Result QDDeviceRequest::LastResult() const {
  std::lock_guard lock(mutex_);
  return result_;
}

void QDDeviceRequest::Open() {
  std::lock_guard lock(mutex_);
  open_ = true;
}

void QDDeviceRequest::Refuse() {
  std::lock_guard lock(mutex_);
  open_ = false;
  if (waiting_) End(kFailed);
  changed_.notify_all();
}

void QDDeviceRequest::Fail() {
  std::lock_guard lock(mutex_);
  if (waiting_) End(kFailed);
}

bool QDDeviceRequest::Serve(QDDriverConnection& connection, const std::function<void()>& finish) {
  std::unique_lock lock(mutex_);
  if (!waiting_) return false;
  waiting_ = false;
  const Job job = std::move(job_);
  lock.unlock();
  const bool done = job(connection, *progress_);
  finish();
  lock.lock();
  End(done ? kDone : kFailed);
  return true;
}

void QDDeviceRequest::End(Result result) {
  waiting_ = false;
  job_ = nullptr;
  result_ = result;
  changed_.notify_all();
}
