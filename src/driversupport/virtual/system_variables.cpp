#include "driversupport/virtual/system_variables.h"

#include "driversupport/logged/month_files.h"
#include "driversupport/variable.h"
#include "driversupport/variable_names.h"
#include "driversupport/variable_titles.h"
#include "support/driver_types.h"
#include "systemevents/system_event_file.h"
#include "systemevents/system_events_server.h"

namespace {

constexpr int kPeriod = 60;
constexpr wchar_t kEvents[] = L"TEVE";

}  // namespace

QDDriverVirtualSystemVariables::QDDriverVirtualSystemVariables() : QDDriverVirtual(2) {
  QDString title;
  JoinVarTitle(title, "IDS_34250");
  SetVariable(0, std::make_unique<CVariable>(kEvents, title.Text(), kSampleDiscrete, 0, 0, 0,
                                             kNotStored, 0, kFlagDeviceEvents));
  SetVariable(1, NewStatus());
  SetStatus(kStatusStarting);
  SetId(Class());
  SetName(Class());
}

const wchar_t* QDDriverVirtualSystemVariables::Class() const { return driver_type::kVirtualSystem; }

bool QDDriverVirtualSystemVariables::CanLockDriver(const wchar_t* name) {
  return std::wstring_view(name).starts_with(driver_type::kVirtualSystem);
}

bool QDDriverVirtualSystemVariables::Start() {
  SetStatus(kStatusStarting);
  SetFlags(kFlagDeviceEvents);
  return SetStatus(kStatusCommunicating);
}

bool QDDriverVirtualSystemVariables::VariableInfo(unsigned index, tagSVariableInfo& info) {
  if (!QDDriver::VariableInfo(index, info)) return false;
  info.period = kPeriod;
  return true;
}

bool QDDriverVirtualSystemVariables::Load(QDEveLoggerData& data, const QDDateTime& from,
                                          const QDDateTime& to) {
  return LoadMonths(from, to, [&](const QDDateTime& month) {
    QDWString path;
    return Load(data, from, to, QDSystemEventsServer::systemEventFileName(path, month));
  });
}

bool QDDriverVirtualSystemVariables::Load(QDEveLoggerData& data, const QDDateTime& from,
                                          const QDDateTime& to, const wchar_t* path) {
  const int place = data.Info().VariableIndex(JoinDriverVariable(Name(), kEvents));
  return place >= 0 && LoadEvents(QDSystemEventFile(), path, data, place, from, to);
}
