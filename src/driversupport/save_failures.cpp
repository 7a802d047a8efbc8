#include "driversupport/save_failures.h"

#include <set>

#include "driversupport/locked_driver.h"

namespace {

std::mutex mutex;  // guards `failed`; no other lock is taken inside
std::set<std::wstring> failed;

}  // namespace

bool NoteSave(const wchar_t* device_id, bool stored) {
  const std::lock_guard lock(mutex);
  return stored ? failed.erase(device_id) > 0 : failed.insert(device_id).second;
}

bool HistoryCannotBeStored() {
  std::unique_lock lock(mutex);
  const std::set<std::wstring> ids = failed;
  lock.unlock();
  return std::ranges::any_of(ids,
                             [](const std::wstring& id) { return !!LockedDriver(id.c_str()); });
}
