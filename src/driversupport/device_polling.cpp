#include <algorithm>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/device.h"
#include "driversupport/variable.h"

std::optional<int> QDDriverDevice::PrepareWork(QDDriverConnection& connection) {
  const bool has_changed = std::exchange(changes_, connection.Changes()) != connection.Changes();
  const bool is_closed = !connection.CanDoTransaction();
  if (is_closed) SetStatus(kStatusNotOpen);
  if (has_changed || is_closed) {
    // Where a line closes every few seconds, a pass would else never end.
    if (!HasReadings()) step_ = 0;
    LineHasChanged();
  }
  if (is_closed) {
    forced_values_.NoteSilence();
    request_.Fail();
    return kTurnOver;
  }
  // After a set-up it is identified at once: until then it refuses the next one. It may restart
  // first, which takes some seconds.
  const auto identify = [&] {
    constexpr int kMostTries = 6;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    for (int tries = 0; tries < kMostTries && Status() == kStatusStarting; ++tries) {
      if (tries >= request_tries_ && std::chrono::steady_clock::now() >= end) break;
      Identify(connection);
    }
  };
  if (request_.Serve(connection, identify)) {
    const bool is_done = request_.LastResult() == QDDeviceRequest::kDone && !version_pending_;
    return is_done ? kTurnOver : kCallAgain;
  }
  const auto now = std::chrono::steady_clock::now();
  const Silence::Line line = connection.SilenceOfAll();
  if (silence_.EndsTurn(line, !version_pending_, now)) {
    GiveUp(connection);
    // What the model has waited for meanwhile tells nothing of the others. It may have answered in
    // another protocol.
    if (silence_.GiveUp(line, now) && !connection.HasAnsweredSince(now)) {
      connection.NoteSilence(std::chrono::steady_clock::now());
    }
    forced_values_.NoteSilence();
    if (silence_.IsLost()) {
      SetStatus(kStatusNoCommunication);
      step_ = 0;  // all values are gone
    }
    return kTurnOver;
  }
  if (IsSetAtItsKeys() && step_ == 0 && now >= check_at_) CheckIdentity();
  return version_pending_ ? Identify(connection) : std::nullopt;
}

std::optional<int> QDDriverDevice::Identify(QDDriverConnection& connection) {
  wrong_model_ = false;
  const bool answered = ReadVersion(connection, false);
  if (wrong_model_) {
    silence_.NoteValues();  // it has no others
    return kTurnOver;
  }
  if (!answered) return CountFailure();
  version_pending_ = false;
  silence_.NoteIdentity();
  // Spreads the checks of identity, so that the devices of a line do not all have theirs in the
  // same pass.
  constexpr int kTurns = 16;
  // Each check also holds up all others on the line.
  constexpr int kFew = 10;
  const auto lasts = identity_lasts_ * std::max(kFew, connection.ChildsSize()) / kFew;
  check_at_ = std::chrono::steady_clock::now() + lasts + lasts * (StNum() % kTurns) / kTurns;
  const bool was_known = std::exchange(is_checked_, false);
  const size_t offered = std::exchange(offer_, Offer());
  // A device that was silent gets its status when all values are there.
  if (!was_known) SetStatus(kStatusCommunicating);
  if (!was_known || offer_ != offered) InvalidateDriverGUID();
  return std::nullopt;
}

bool QDDriverDevice::NeedsTurn(const QDDriverConnection& connection) const {
  if (request_.IsWaiting()) return true;
  if (!silence_.IsGivenUp()) return false;
  const Silence::Line line = connection.SilenceOfAll();
  const auto now = std::chrono::steady_clock::now();
  // One that has told nothing since the start shows no old values, and others wait for their first
  // ones.
  const bool can_wait = Variable(L"STATUS")->Value() == int{kStatusStarting} &&
                        now - line.patience < line.silent_since;
  return !can_wait && silence_.IsDue(line, now);
}

void QDDriverDevice::NoteExchange(QDDriverConnection& connection) {
  connection.NoteExchange();
  changes_ = connection.Changes();
  step_ = 0;
}

int QDDriverDevice::CountFailure() {
  silence_.NoteMiss();
  return kCallAgain;
}

void QDDriverDevice::GiveUp(QDDriverConnection&) {}

void QDDriverDevice::CheckIdentity() {
  if (!version_pending_.exchange(true)) is_checked_ = true;
}

size_t QDDriverDevice::Offer() const {
  size_t offer = Flags();
  const auto add = [&offer](size_t value) { offer = 31 * offer + value; };
  for (int i = 0; i < NVars(); ++i) {
    const CVariable* variable = Variable(i);
    if (!variable) continue;
    add(variable->Enabled());
    add(std::hash<const void*>()(variable->TitleXml()));
    add(variable->MeasureUnits());
    add(variable->UserUnitFactor());
    add(variable->UserDecimals());
  }
  return offer;
}

bool QDDriverDevice::RefuseModel(int status) {
  wrong_model_ = true;
  SetStatus(status);
  return false;
}

void QDDriverDevice::CompleteCycle() {
  step_ = 0;
  fresh_values_ = true;
  CSingleLock lock(&mutex_, TRUE);
  if (CVariable* time = Variable(L"VDTTM")) time->SetValue(QDDateTime::LTC().OleDateTime());
}
