#pragma once

#include <atomic>
#include <functional>

#include "platform/system/network/wake_signal.h"

// The thread of a driver that no line polls. One thread at a time starts and stops it.
class DriverThread {
 public:
  // `step` is done again and again. `interrupt` is called by those who stop the thread, and ends
  // what a step may wait for besides Sleep.
  DriverThread(std::function<void()> step, std::function<void()> interrupt)
      : step_(std::move(step)), interrupt_(std::move(interrupt)) {}
  ~DriverThread() { Halt(); }

  // Of a thread that is stopped. False when the system has none left.
  bool Start();
  // Asks for the end, and does not wait.
  void Stop();
  bool Stopped();
  // Stops it and waits.
  void Halt();
  // Started, and not asked to end.
  bool Running() const { return alive_ && !stop_.IsRaised(); }

  // For the steps.
  bool Stopping() const { return stop_.IsRaised(); }
  // False, at once, when the thread is to end.
  bool Sleep(DWORD milliseconds) const { return stop_.Sleep(milliseconds); }

 private:
  void Work();

  const std::function<void()> step_;
  const std::function<void()> interrupt_;
  WakeSignal stop_;
  std::atomic<bool> alive_{false};
};
