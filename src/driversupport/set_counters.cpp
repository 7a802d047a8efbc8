#include "driversupport/set_counters.h"

#include <limits>
#include <sstream>

#include "support/meridane_setup.h"

namespace {

RegistryKey Kept() { return UserSettings().Subkey(L"SetCounters"); }

}  // namespace

void SetCounters::Load(const wchar_t* device_id) {
  device_id_ = device_id;
  std::wistringstream text(
      Kept().ReadString(device_id, std::numeric_limits<int>::max()).value_or(L""));
  for (int code = 0; text >> code;) codes_.insert(code);
}

void SetCounters::Add(const std::vector<int>& codes) {
  const size_t before = codes_.size();
  codes_.insert(codes.begin(), codes.end());
  if (codes_.size() != before) Save();
}

void SetCounters::Remove(const std::vector<int>& codes) {
  size_t removed = 0;
  for (const int code : codes) removed += codes_.erase(code);
  if (removed > 0) Save();
}

void SetCounters::Save() const {
  if (device_id_.empty()) return;
  if (codes_.empty()) {
    Kept().DeleteValue(device_id_.c_str());
    return;
  }
  std::wstring text;
  for (const int code : codes_) text += std::to_wstring(code) + L' ';
  Kept().WriteString(device_id_.c_str(), text.c_str());
}
