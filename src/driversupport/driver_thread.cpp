#include "driversupport/driver_thread.h"

#include "platform/system/threads.h"

bool DriverThread::Start() {
  stop_.Clear();
  alive_ = true;
  const auto work = [](void* thread) { static_cast<DriverThread*>(thread)->Work(); };
  if (_beginthread(work, 0, this) != -1) return true;
  alive_ = false;
  return false;
}

void DriverThread::Work() {
  while (!stop_.IsRaised()) step_();
  alive_ = false;
}

void DriverThread::Stop() {
  if (!alive_) return;
  stop_.Raise();
  interrupt_();
}

bool DriverThread::Stopped() {
  // A step may have begun to wait only after the last interruption.
  if (alive_ && stop_.IsRaised()) interrupt_();
  return !alive_;
}

void DriverThread::Halt() {
  Stop();
  while (!Stopped()) ::Sleep(0);
}
