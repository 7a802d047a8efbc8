#include "driversupport/logged/eve_logger_data.h"

QDEveLoggerData::QDEveLoggerData() : group_(std::make_unique<CRecordGroup>(&info_)) {}

void QDEveLoggerData::Setup(const QDEveLoggerInfo& info) {
  info_ = info;
  group_ = std::make_unique<CRecordGroup>(&info_);
  window_ = {};
  info_.Lock();
}

bool QDEveLoggerData::Load(const QDDateTime& from, const QDDateTime& to) {
  bool loaded = true;
  for (QDDriver* driver : info_.Drivers(QDEveLoggerInfo::kWithFiltered)) {
    loaded = driver->Load(*this, from, to) && loaded;
  }
  return loaded;
}

bool QDEveLoggerData::SelectData(const QDDateTime& from, const QDDateTime& to) {
  const bool loaded = window_.Select(
      from, to, [this](const auto& begin, const auto& end) { return Load(begin, end); });
  group_->SelectData(window_.loaded_from, window_.loaded_to);
  return loaded;
}
