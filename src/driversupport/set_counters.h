#pragma once

#include <set>
#include <string>
#include <vector>

// The counters of a device that were set to another reading, each by a code of its own, until a
// record has their next one: what lies between was not gained. They are kept among the user's
// settings, as another mode makes the device anew, and the program may end, before that record.
// Its owner guards it.
class SetCounters {
 public:
  // Takes also those that an earlier object of the device has left.
  void Load(const wchar_t* device_id);
  void Add(const std::vector<int>& codes);
  void Remove(const std::vector<int>& codes);
  const std::set<int>& Codes() const { return codes_; }

 private:
  void Save() const;

  std::wstring device_id_;
  std::set<int> codes_;
};
