#include "driversupport/connections/driver_connection.h"
#include "driversupport/device.h"
#include "driversupport/variable.h"

std::optional<int> QDDriverDevice::PrepareWork(QDDriverConnection& connection) {
  if (!connection.CanDoTransaction()) {
    SetStatus(kStatusNotOpen);
    forced_values_.NoteSilence();
    request_.Fail();
    return kTurnOver;
  }
  if (request_.Serve(connection)) {
    return request_.LastResult() == QDDeviceRequest::kDone ? kTurnOver : kCallAgain;
  }
  if (failures_ == 0) given_up_ = false;
  if (RetryLimitReached()) {
    GiveUp(connection);
    given_up_ = true;
    forced_values_.NoteSilence();
    SetStatus(kStatusNoCommunication);
    return kTurnOver;
  }
  if (version_pending_) {
    wrong_model_ = false;
    const bool answered = ReadVersion(connection, false);
    if (wrong_model_) return kTurnOver;
    if (!answered) return CountFailure();
    version_pending_ = false;
    given_up_ = false;
    SetStatus(kStatusCommunicating);
    InvalidateDriverGUID();
  }
  return std::nullopt;
}

int QDDriverDevice::CountFailure() {
  ++failures_;
  return kCallAgain;
}

bool QDDriverDevice::RetryLimitReached() {
  if (failures_ < retry_limit_) return false;
  failures_ = retry_limit_ - 1;
  return true;
}

void QDDriverDevice::GiveUp(QDDriverConnection&) {}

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
