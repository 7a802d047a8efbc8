#include "driversupport/connections/driver_connection.h"

#include "driversupport/variable.h"
#include "driversupport/variable_titles.h"
#include "platform/system/text/text.h"
#include "platform/system/threads.h"

namespace {

constexpr DWORD kReopenPause = 100;
constexpr DWORD kEmptyPause = 10;
constexpr DWORD kTurnLockLimit = 40;

}  // namespace

QDDriverConnection::QDDriverConnection() : QDDriver(3) {
  const auto add = [this](VariableIndex index, const wchar_t* name, const char* title, int units,
                          int factor, int decimals) {
    SetVariable(index, std::make_unique<CVariable>(name, title, kSampleLast, units, factor,
                                                   decimals, kNotStored, 0, 0));
  };
  QDString title;
  JoinVarTitle(title, "Pooling time");
  constexpr int kMilli = -3;
  add(kPassTime, L"PTIME", title, kUnitsSecond, kMilli, 0);
  add(kPassEnd, L"VDTTM", nullptr, kUnitsDateTime, 0, 6);
  add(kStatus, L"STATUS", nullptr, kUnitsNone, 0, 0);
  SetNumber(kPassEnd, QDDateTime::LTC().OleDateTime());
  SetNumber(kStatus, kStatusStarting);
}

void QDDriverConnection::Add(QDDriver* child) { children_.push_back(child); }
void QDDriverConnection::Remove(QDDriver* child) { children_.remove(child); }

bool QDDriverConnection::isChild(const QDDriver* driver) {
  const std::wstring_view id = driver->Id();
  return std::any_of(children_.begin(), children_.end(),
                     [id](const QDDriver* child) { return id == child->Id(); });
}

bool QDDriverConnection::LoadCfg(const XmlNode& node) {
  if (!QDDriver::LoadCfg(node)) return false;
  time_out_ = ReadInt(node.Value(L"TimeOut"));
  return true;
}

bool QDDriverConnection::SaveCfg(XmlNode& node) {
  const bool saved = QDDriver::SaveCfg(node);
  node.SetValue(L"TimeOut", time_out_);
  return saved;
}

void QDDriverConnection::SetNumber(VariableIndex index, double value) {
  const CSingleLock lock(&mutex_, TRUE);
  Variable(index)->SetValue(value);
}

void QDDriverConnection::SetState(ThreadState state) {
  state_ = state;
  state_.notify_all();
}

void QDDriverConnection::WaitFor(ThreadState state) {
  for (int now = state_; now != state; now = state_) state_.wait(now);
}

bool QDDriverConnection::Start() {
  if (state_ == kRunning || children_.empty()) return true;
  one_hz_pending_ = false;
  SetState(kStarting);
  SetStatus(kStatusStarting);
  for (QDDriver* child : children_) child->Start();
  const auto body = [](void* self) { static_cast<QDDriverConnection*>(self)->Work(); };
  if (_beginthread(body, 0, this) == -1) {
    SetState(kStopped);
    for (QDDriver* child : children_) child->Stop();
    return false;
  }
  state_.wait(kStarting);
  return true;
}

void QDDriverConnection::Stop() {
  int running = kRunning;
  if (!state_.compare_exchange_strong(running, kStopping)) return;
  const auto body = [](void* self) { static_cast<QDDriverConnection*>(self)->StopWork(); };
  if (_beginthread(body, 0, this) == -1) StopWork();
}

void QDDriverConnection::StopWork() {
  // The devices first: one that receives a file still has to tell its instrument that it gives up.
  for (QDDriver* child : children_) child->StopWork();
  stop_signal_.Raise();
  WaitFor(kEnded);
  for (QDDriver* child : children_) child->Stop();
  while (!std::all_of(children_.begin(), children_.end(),
                      [](QDDriver* child) { return child->Stopped(); })) {
    Sleep(0);
  }
  stop_signal_.Clear();
  SetState(kStopped);  // from now on the owner may delete this
}

bool QDDriverConnection::Stopped() {
  if (state_ != kStopped) return false;
  Close();
  return true;
}

void QDDriverConnection::StopAndWait() {
  Stop();
  WaitFor(kStopped);
}

void QDDriverConnection::OneHzCall(const QDDateTime& now) {
  const std::lock_guard lock(one_hz_mutex_);
  one_hz_time_ = now;
  one_hz_pending_ = true;
}

void QDDriverConnection::DoOneHzCall() {
  QDDateTime now;
  {
    const std::lock_guard lock(one_hz_mutex_);
    one_hz_pending_ = false;
    now = one_hz_time_;
  }
  for (QDDriver* child : children_) child->DoOneHzCall(now);
}

// Some lines await each reply for as long as their patience. A single one that got lost there tells
// nothing of the others.
Silence::Line QDDriverConnection::SilenceOfAll() const {
  const bool has_lasted = Time::clock::now() - Patience() >= silent_since_;
  const bool is_doubtful = has_lasted && lost_ < 2 && ChildsSize() > 1;
  return {is_doubtful ? Time::max() : silent_since_, Patience()};
}

void QDDriverConnection::Work() {
  SetState(kRunning);
  NoteAnswer();
  // Not in Start: after a power cut the hosts of a whole plant are silent, and the program would
  // wait for each of them in turn.
  OpenPort();
  while (!MustStop()) {
    DoWork();
    Sleep(0);  // devices that have nothing to ask would keep a core busy
  }
  if (one_hz_pending_) DoOneHzCall();
  SetState(kEnded);
}

// When the host is silent, all devices get their status at once: each one's own turn would first
// wait some twenty seconds for the host.
void QDDriverConnection::OpenPort() {
  if (Open()) return;
  for (QDDriver* child : children_) child->SetStatus(kStatusNotOpen);
}

void QDDriverConnection::DoWork() {
  const DWORD begin = GetTickCount();
  {
    const CSingleLock lock(&connection_mutex_, TRUE);
    cursor_ = children_.begin();
  }
  if (children_.empty()) {
    stop_signal_.Sleep(kEmptyPause);
  } else {
    while (!MustStop() && NextTurn()) continue;
  }
  SetNumber(kPassTime, GetTickCount() - begin);
  SetNumber(kPassEnd, QDDateTime::LTC().OleDateTime());
}

// One device's turn; false when the pass is over.
bool QDDriverConnection::NextTurn() {
  CSingleLock lock(&connection_mutex_);
  if (!lock.Lock(kTurnLockLimit) || cursor_ == children_.end()) return false;
  if (!CanDoTransaction()) {
    ++changes_;
    silent_since_ = Time::max();
    Close();
    if (stop_signal_.Sleep(kReopenPause)) OpenPort();
  }
  SetStatus(CanDoTransaction() ? kStatusCommunicating : kStatusNoCommunication);

  GiveTurn(**cursor_);
  if (Patience().count() > 0) GiveEarlyTurns();
  if (MustStop()) return false;
  ++cursor_;
  return true;
}

// A whole pass may take a minute.
void QDDriverConnection::GiveEarlyTurns() {
  for (QDDriver* child : children_) {
    if (CanDoTransaction() && child->NeedsTurn(*this)) GiveTurn(*child);
  }
}

void QDDriverConnection::GiveTurn(QDDriver& device) {
  while (!MustStop() && device.Work(*this) == 1) Sleep(0);
  RestoreOutput();
  if (one_hz_pending_ && !MustStop()) DoOneHzCall();
}
