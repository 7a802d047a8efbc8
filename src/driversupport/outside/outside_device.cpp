#include "driversupport/outside/outside_device.h"

#include <cmath>

QDOutsideDevice::QDOutsideDevice() : thread_([this] { DoWork(); }, [this] { Interrupt(); }) {}

bool QDOutsideDevice::LoadCfg(const XmlNode& node) {
  const bool was_running = thread_.Running();
  Halt();
  std::unique_lock lock(history_mutex_);
  LoadSetup(node);
  const bool loaded = QDUserVariablesDevice::LoadCfg(node);
  lock.unlock();
  if (was_running) Start();
  return loaded;
}

bool QDOutsideDevice::Start() {
  if (thread_.Running()) return true;
  Halt();
  Stopped();
  const std::lock_guard lock(history_mutex_);
  QDUserVariablesDevice::Start();
  failures_ = 0;
  NoteTime();
  Prepare();
  return thread_.Start();
}

bool QDOutsideDevice::Stopped() {
  if (!thread_.Stopped()) return false;
  Close();
  if (link_ == kReached) link_ = kLost;
  return true;
}

bool QDOutsideDevice::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDUserVariablesDevice::VariableValueInfo(index, info)) return false;
  info.minimum = info.maximum = 0;
  return true;
}

void QDOutsideDevice::WorkForceVariables() {
  if (!ForcePending()) return;
  for (const ForcedValue& forced : TakeForcedValues()) {
    if (!thread_.Stopping() && Write(forced.index, forced.value)) {
      const std::lock_guard lock(history_mutex_);  // a record may be on its way to the disk
      NoteForced(forced.index);
    } else if (thread_.Stopping() || IsAway(forced.index)) {
      RetryForcedValue(forced);
    } else {
      NotForced(forced, Refused());
    }
  }
}

void QDOutsideDevice::NoteReached() {
  link_ = kReached;
  SetStatus(kStatusCommunicating);
  InvalidateDriverGUID();
}

void QDOutsideDevice::NoteLost() {
  link_ = kLost;
  SetStatus(kStatusNoCommunication);
}

void QDOutsideDevice::NoteTime() {
  CSingleLock lock(&mutex_, TRUE);
  Variable(L"VDTTM")->SetValue(QDDateTime::LTC().OleDateTime());
}

void QDOutsideDevice::NoteCycle() {
  NoteTime();
  SetStatus(kStatusCommunicating);
}

void QDOutsideDevice::TakeValue(unsigned index, double value) {
  CVariable& variable = *Variable(static_cast<int>(index));
  CSingleLock lock(&mutex_, TRUE);
  std::isfinite(value) ? variable.SetValue(value) : variable.invalidateInstantaneousValue();
}

bool QDOutsideDevice::RetryLimitReached() {
  constexpr int kLimit = 2;
  if (failures_ < kLimit) return false;
  failures_ = kLimit - 1;
  return true;
}

bool QDOutsideDevice::Pause() const {
  constexpr DWORD kPauseMs = 500;
  return thread_.Sleep(kPauseMs);
}
