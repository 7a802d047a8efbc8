#include "driversupport/counters/counter_sources.h"

#include <algorithm>
#include <limits>
#include <sstream>

#include "support/meridane_setup.h"
#include "tools/log_file.h"

namespace {

constexpr std::wstring_view kWasSet = L"set ";  // no reading is of that; the second follows
constexpr int kNoStation = -1;
constexpr int kAllOthers = -1;  // the code of what holds for counters without a note of their own

CounterSource SetAt(uint32_t seconds) { return {.way = Format(L"%s%u", kWasSet.data(), seconds)}; }

RegistryKey Kept() { return UserSettings().Subkey(L"CounterSources"); }

}  // namespace

bool CounterSource::GoesOnFrom(const CounterSource& earlier) const {
  const bool both_tell = serial_number != 0 && earlier.serial_number != 0;
  return way == earlier.way &&
         (both_tell ? serial_number == earlier.serial_number : station == earlier.station);
}

void CounterSources::Load(const wchar_t* device_id, const wchar_t* name) {
  device_id_ = device_id;
  name_ = name;
  last_.clear();
  noted_ = 0;
  std::wistringstream text(
      Kept().ReadString(device_id, std::numeric_limits<int>::max()).value_or(L""));
  text >> noted_;
  CounterSource source;
  for (int code = 0; text >> code >> source.serial_number >> source.station &&
                     std::getline(text.ignore(), source.way);) {
    last_[code] = source;
  }
}

void CounterSources::WereSet(const std::vector<int>& codes) {
  if (codes.empty()) return;
  const uint32_t now = QDDateTime::UTC().Seconds();
  for (const int code : codes) last_[code] = SetAt(now);
  noted_ = std::max(noted_, now);
  Save();
}

bool CounterSources::WasSetAfter(int code, const QDDateTime& record) const {
  const auto last = last_.find(code);
  return last != last_.end() && last->second.way.starts_with(kWasSet) &&
         ReadInt64(last->second.way.c_str() + kWasSet.size()) >= record.Seconds();
}

std::vector<int> CounterSources::BeginningAnew(const ByCode& sources) const {
  std::vector<int> codes;
  for (const auto& [code, source] : sources) {
    auto last = last_.find(code);
    if (last == last_.end()) last = last_.find(kAllOthers);
    if (last != last_.end() && !source.GoesOnFrom(last->second)) codes.push_back(code);
  }
  return codes;
}

void CounterSources::Stored(const ByCode& sources, const QDDateTime& record, bool kept) {
  const ByCode before = last_;
  uint32_t former = 0, present = 0;
  for (const auto& [code, source] : sources) {
    const auto earlier = before.find(code);
    const bool has_taken_place = earlier != before.end() && earlier->second.station == kNoStation;
    CounterSource& last = last_[code];
    if (last.serial_number && source.serial_number && last.serial_number != source.serial_number) {
      former = last.serial_number;
      present = source.serial_number;
    }
    // What was recorded before the device was added may be of a card that was exchanged since.
    const bool is_early = kept && has_taken_place && source.serial_number == 0 && !MayLack(record);
    last = is_early ? SetAt(std::min(noted_, QDDateTime::UTC().Seconds())) : source;
  }
  if (present) {
    LogLine(L"\"%s\" has another serial number, %u in place of %u: its counters begin anew\n",
            name_, present, former);
  }
  if (last_ == before && MayLack(record)) return;
  noted_ = record.Seconds();
  Save();
}

void CounterSources::BeginAnew(const wchar_t* device_id, const wchar_t* earlier_id) {
  CounterSources sources;
  sources.Load(earlier_id);
  sources.last_[kAllOthers] = {.way = L"none"};
  for (auto& [code, source] : sources.last_) source.station = kNoStation;
  sources.noted_ = std::max(sources.noted_, QDDateTime::UTC().Seconds());
  sources.device_id_ = device_id;
  sources.Save();
}

void CounterSources::Renumber(const wchar_t* device_id, int station) {
  CounterSources sources;
  sources.Load(device_id);
  if (sources.last_.empty()) return;
  for (auto& [code, source] : sources.last_) {
    if (source.station != kNoStation) source.station = station;
  }
  sources.Save();
}

void CounterSources::Save() const {
  if (device_id_.empty()) return;
  std::wstring text = std::to_wstring(noted_);
  for (const auto& [code, source] : last_) {
    text += Format(L"\n%d %u %d %s", code, source.serial_number, source.station, source.way);
  }
  Kept().WriteString(device_id_.c_str(), text.c_str());
}
