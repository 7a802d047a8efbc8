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
  Erase(listing.is_virtual ? virtual_ids_ : texts_, driver->id_);
  Erase(listing.is_virtual ? virtual_names_ : texts_, driver->name_);
}

void QDDriverRegistry::SetId(QDDriver* driver, const wchar_t* id) {
  Rename(driver, driver->id_, id, driver->listing_.is_virtual ? virtual_ids_ : texts_);
}
void QDDriverRegistry::SetName(QDDriver* driver, const wchar_t* name) {
  Rename(driver, driver->name_, name, driver->listing_.is_virtual ? virtual_names_ : texts_);
}

void QDDriverRegistry::Rename(QDDriver* driver, QDDriver::KeptText& text, const wchar_t* value,
                              Index& index) {
  std::lock_guard lock(mutex_);
  Erase(index, text);
  text.Set(value);
  driver->listing_.named = true;
  if (driver->listing_.listed) Insert(index, {driver, &text});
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
  // With the lock held alone, so that only the last of several holders frees it.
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

// Of two that answer, one to its id and one to its name, the one created first counts.
QDDriver* QDDriverRegistry::Find(std::wstring_view name) const {
  QDDriver* const driver = First(texts_, name);
  return driver ? driver : First(virtual_ids_, name);
}

// Most reserved names are a driver's own name. Only the others need a walk through all virtual
// drivers.
QDDriver* QDDriverRegistry::FindReserved(const wchar_t* name) const {
  QDDriver* named = First(virtual_names_, name);
  if (named && named->CanLockDriver(name)) return named;
  for (QDDriver* driver : virtual_drivers_) {
    if (driver->listing_.named && driver->CanLockDriver(name)) return driver;
  }
  return nullptr;
}

void QDDriverRegistry::Insert(Index& index, const Entry& entry) {
  const std::wstring_view text = entry.text->Get();
  auto found = index.find(text);
  if (found == index.end()) found = index.emplace(text, Bucket()).first;
  Bucket& bucket = found->second;
  const auto after = [](const Entry& a, const Entry& b) {
    return a.driver->listing_.order < b.driver->listing_.order;
  };
  bucket.insert(std::upper_bound(bucket.begin(), bucket.end(), entry, after), entry);
}

void QDDriverRegistry::Erase(Index& index, const QDDriver::KeptText& text) {
  const auto found = index.find(std::wstring_view(text.Get()));
  if (found == index.end()) return;
  std::erase_if(found->second, [&](const Entry& entry) { return entry.text == &text; });
  if (found->second.empty()) index.erase(found);
}

QDDriver* QDDriverRegistry::First(const Index& index, std::wstring_view text) {
  const auto found = index.find(text);
  return found == index.end() ? nullptr : found->second.front().driver;
}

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
