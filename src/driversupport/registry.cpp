#include "driversupport/registry.h"

#include <shared_mutex>

// Never destroyed: a driver that is a static object leaves it at the program's very end.
QDDriverRegistry& QDDriverRegistry::Get() {
  static QDDriverRegistry* const registry = new QDDriverRegistry;
  return *registry;
}

void QDDriverRegistry::Add(QDDriver* driver, bool is_virtual) {
  std::lock_guard lock(mutex_);
  auto& list = is_virtual ? virtual_drivers_ : drivers_;
  QDDriver::Listing& listing = driver->listing_;
  listing.place = list.insert(list.end(), driver);
  listing.order = ++created_;
  listing.is_virtual = is_virtual;
  listing.listed = true;
}

void QDDriverRegistry::Remove(QDDriver* driver) {
  std::lock_guard lock(mutex_);
  RemoveListed(driver);
}

void QDDriverRegistry::RemoveListed(QDDriver* driver) {
  QDDriver::Listing& listing = driver->listing_;
  if (!listing.listed) return;
  listing.listed = false;
  (listing.is_virtual ? virtual_drivers_ : drivers_).erase(listing.place);
  Erase(listing.is_virtual ? virtual_ids_ : ids_, driver->id_.Get(), driver);
  Erase(listing.is_virtual ? virtual_names_ : names_, driver->name_.Get(), driver);
}

void QDDriverRegistry::SetId(QDDriver* driver, const wchar_t* id) {
  Rename(driver, driver->id_, id, driver->listing_.is_virtual ? virtual_ids_ : ids_);
}
void QDDriverRegistry::SetName(QDDriver* driver, const wchar_t* name) {
  Rename(driver, driver->name_, name, driver->listing_.is_virtual ? virtual_names_ : names_);
}

void QDDriverRegistry::Rename(QDDriver* driver, QDDriver::KeptText& text, const wchar_t* value,
                              Index& index) {
  std::lock_guard lock(mutex_);
  Erase(index, text.Get(), driver);
  text.Set(value);
  driver->listing_.named = true;
  if (driver->listing_.listed) Insert(index, value, driver);
}

QDDriver* QDDriverRegistry::Lock(const wchar_t* name) {
  std::shared_lock lock(mutex_);
  QDDriver* driver = name[0] == 'R' && name[1] == '$' ? FindReserved(name) : Find(name);
  if (driver) driver->Lock();
  return driver;
}

bool QDDriverRegistry::Unlock(QDDriver* driver) {
  {
    std::shared_lock lock(mutex_);
    if (!driver->listing_.deleted) {
      driver->Unlock();
      return false;
    }
  }
  // One after the other, so that only the last one frees it.
  std::lock_guard lock(mutex_);
  driver->Unlock();
  return !driver->Locked();
}

bool QDDriverRegistry::Delete(QDDriver* driver) {
  std::lock_guard lock(mutex_);
  RemoveListed(driver);
  driver->listing_.deleted = true;
  return !driver->Locked();
}

QDDriver* QDDriverRegistry::Parent(const QDDriver* driver) {
  std::shared_lock lock(mutex_);
  for (QDDriver* parent : drivers_) {
    if (parent->listing_.named && parent->isChild(driver)) return parent;
  }
  return nullptr;
}

// Ids come before names only within one driver: of two that answer, the one created first counts.
QDDriver* QDDriverRegistry::Find(std::wstring_view name) const {
  QDDriver* by_id = First(ids_, name);
  QDDriver* by_name = First(names_, name);
  if (by_id && by_name) {
    return by_id->listing_.order <= by_name->listing_.order ? by_id : by_name;
  }
  if (by_id) return by_id;
  return by_name ? by_name : First(virtual_ids_, name);
}

// Most reserved names are a driver's own; only the others cost a walk.
QDDriver* QDDriverRegistry::FindReserved(const wchar_t* name) const {
  QDDriver* named = First(virtual_names_, name);
  if (named && named->CanLockDriver(name)) return named;
  for (QDDriver* driver : virtual_drivers_) {
    if (driver->listing_.named && driver->CanLockDriver(name)) return driver;
  }
  return nullptr;
}

void QDDriverRegistry::Insert(Index& index, std::wstring_view text, QDDriver* driver) {
  auto found = index.find(text);
  if (found == index.end()) found = index.emplace(text, Bucket()).first;
  Bucket& bucket = found->second;
  const auto after = [](const QDDriver* a, const QDDriver* b) {
    return a->listing_.order < b->listing_.order;
  };
  bucket.insert(std::upper_bound(bucket.begin(), bucket.end(), driver, after), driver);
}

void QDDriverRegistry::Erase(Index& index, std::wstring_view text, QDDriver* driver) {
  const auto found = index.find(text);
  if (found == index.end()) return;
  std::erase(found->second, driver);
  if (found->second.empty()) index.erase(found);
}

QDDriver* QDDriverRegistry::First(const Index& index, std::wstring_view text) {
  const auto found = index.find(text);
  return found == index.end() ? nullptr : found->second.front();
}

// --- The statics of QDDriver -----------------------------------------------------------------

QDDriver* QDDriver::LockDriver(const wchar_t* name) { return QDDriverRegistry::Get().Lock(name); }

void QDDriver::UnlockDriver(QDDriver* driver) {
  if (QDDriverRegistry::Get().Unlock(driver)) delete driver;
}

void QDDriver::DeleteDriver(QDDriver* driver) {
  if (driver && QDDriverRegistry::Get().Delete(driver)) delete driver;
}

std::list<QDDriver*>::const_iterator QDDriver::DriversBegin() {
  return QDDriverRegistry::Get().Drivers().begin();
}
std::list<QDDriver*>::const_iterator QDDriver::DriversEnd() {
  return QDDriverRegistry::Get().Drivers().end();
}

QDDriver* QDDriver::getParentDriver(QDDriver* driver) {
  return driver ? QDDriverRegistry::Get().Parent(driver) : nullptr;
}
