#include "driversupport/save_failures.h"

#include <set>

#include "driversupport/driver.h"
#include "driversupport/locked_driver.h"
#include "tools/format.h"
#include "tools/log_file.h"

namespace {

std::mutex mutex;  // guards `failed`; no other lock is taken inside
std::set<std::wstring> failed;

}  // namespace

bool NoteSave(const wchar_t* device_id, bool stored) {
  const std::lock_guard lock(mutex);
  return stored ? failed.erase(device_id) > 0 : failed.insert(device_id).second;
}

bool TellSave(const QDDriver& driver, bool stored) {
  if (!NoteSave(driver.Id(), stored)) return stored;
  AnnounceInLog(Format(
      L"the history of \"%s\" %s\n", driver.Name(),
      stored ? L"is stored again"
             : L"cannot be stored: its file cannot be written, or has a record of that time"));
  return stored;
}

bool HistoryCannotBeStored() {
  std::unique_lock lock(mutex);
  const std::set<std::wstring> ids = failed;
  lock.unlock();
  return std::ranges::any_of(ids,
                             [](const std::wstring& id) { return !!LockedDriver(id.c_str()); });
}
