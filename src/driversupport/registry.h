#pragma once

#include <list>
#include <string>
#include <unordered_map>
#include <vector>

#include "driversupport/driver.h"
#include "platform/system/crowded_mutex.h"

// Every driver of the process, found by id or name in the same time however many there are.
// One lock guards it, which those that only look share. Nothing else is locked meanwhile, and the
// only driver code that runs under it is CanLockDriver, isChild and Unlock.
class QDDriverRegistry {
 public:
  static QDDriverRegistry& Get();

  void Add(QDDriver* driver, bool is_virtual);
  // Does nothing when the driver is not listed.
  void Remove(QDDriver* driver);
  void SetId(QDDriver* driver, const wchar_t* id);
  void SetName(QDDriver* driver, const wchar_t* name);

  QDDriver* Lock(const wchar_t* name);
  // True when the driver is to be freed now, by the caller.
  bool Unlock(QDDriver* driver);
  bool Delete(QDDriver* driver);

  QDDriver* Parent(const QDDriver* driver);
  const std::list<QDDriver*>& Drivers() const { return drivers_; }

 private:
  // Which drivers have a text as id or name, those created first in front.
  struct Entry {
    QDDriver* driver;
    const QDDriver::KeptText* text;
  };
  using Bucket = std::vector<Entry>;
  struct TextHash {
    using is_transparent = void;
    size_t operator()(std::wstring_view text) const { return std::hash<std::wstring_view>()(text); }
  };
  using Index = std::unordered_map<std::wstring, Bucket, TextHash, std::equal_to<>>;

  void Rename(QDDriver* driver, QDDriver::KeptText& text, const wchar_t* value, Index& index);
  static void Insert(Index& index, const Entry& entry);
  static void Erase(Index& index, const QDDriver::KeptText& text);
  static QDDriver* First(const Index& index, std::wstring_view text);
  QDDriver* Find(std::wstring_view name) const;
  QDDriver* FindReserved(const wchar_t* name) const;
  void RemoveListed(QDDriver* driver);

  CrowdedMutex mutex_;
  uint64_t created_ = 0;
  std::list<QDDriver*> drivers_;
  std::list<QDDriver*> virtual_drivers_;
  Index texts_;  // of the ordinary drivers, ids and names alike
  Index virtual_ids_, virtual_names_;
};
