#include "driversupport/save_clock.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "support/meridane_setup.h"

namespace {

constexpr QDDateTimeSpan kShort(0, 1, 0, 0, 0, 0);

RegistryKey Kept() { return UserSettings().Subkey(L"StoredAhead"); }

}  // namespace

void SaveClock::Start(const QDDateTime& now, const QDDateTimeSpan& period) {
  begin_ = now;
  begin_.AdjustToPeriod(period);
}

void SaveClock::Load(const wchar_t* device_id) {
  constexpr size_t kLongest = 32;
  device_id_ = device_id;
  std::wistringstream text(Kept().ReadString(device_id, kLongest).value_or(L""));
  uint32_t first = 0, last = 0;
  if (!(text >> first >> last)) return;
  ahead_ = {QDDateTime::FromSeconds(first), QDDateTime::FromSeconds(last)};
  due_ = {begin_, begin_};  // the clock has stayed where it was set back to
}

void SaveClock::Save() const {
  if (device_id_.empty()) return;
  if (!ahead_) return void(Kept().DeleteValue(device_id_.c_str()));
  Kept().WriteString(device_id_.c_str(),
                     Format(L"%u %u", ahead_->first.Seconds(), ahead_->last.Seconds()).c_str());
}

std::optional<QDDateTime> SaveClock::Due(const QDDateTime& now, const QDDateTimeSpan& period,
                                         const Remove& remove) {
  const QDDateTime former = begin_;
  Start(now, period);
  if (period.TotalSeconds() <= 0 || begin_ == former) return {};
  const std::optional<Times> known = ahead_;
  const bool is_due = begin_ > former;
  // It is noted at once that the clock was set back: the program may end before the next record.
  NoteNext(is_due ? begin_ : begin_ + period);
  if (is_due) {
    NoteDue(begin_, period);
    if (const std::optional<Times> ahead = TakeStoredAhead(begin_)) remove(*ahead);
  }
  if (ahead_ != known) Save();
  const bool comes_again = stored_ && begin_ < *stored_ && *stored_ - begin_ <= kShort;
  return is_due && !comes_again ? std::optional(begin_) : std::nullopt;
}

void SaveClock::NoteNext(const QDDateTime& time) {
  if (!due_ || time >= due_->first) return;
  ahead_ = {due_->first, ahead_ ? std::max(ahead_->last, due_->last) : due_->last};
  due_.reset();
  stored_.reset();
}

bool SaveClock::IsNearlyDue(const QDDateTime& now, const QDDateTimeSpan& period) {
  constexpr QDDateTimeSpan kMinute(0, 0, 1, 0, 0, 0);
  QDDateTime begin = now, soon = now + kMinute;
  begin.AdjustToPeriod(period);
  soon.AdjustToPeriod(period);
  return period.TotalSeconds() > 0 && begin < soon;
}

void SaveClock::NoteDue(const QDDateTime& time, const QDDateTimeSpan& period) {
  // Whether a leap ahead was right shows only when the clock is set back, or stays there.
  if (!due_ || time > due_->last + period) due_ = {time, time};
  due_->last = std::max(due_->last, time);
  // The clock has passed the records that were stored ahead, or was set back by mistake and is
  // right again.
  if (ahead_ && time > ahead_->last) ahead_.reset();
}

std::optional<SaveClock::Times> SaveClock::TakeStoredAhead(const QDDateTime& due) {
  // At the first record after a leap it is not known yet whether the clock stays there.
  if (!ahead_ || due_->first == due_->last) return {};
  // Records further ahead stay until their time comes again: the clock may have been set back by
  // mistake.
  if (ahead_->last - ahead_->first <= kShort && is_right_()) {
    return std::exchange(ahead_, std::nullopt);
  }
  return due < ahead_->first ? std::nullopt : std::optional(Times{due, due});
}
