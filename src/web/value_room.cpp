#include "web/value_room.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "platform/system/memory.h"
#include "platform/system/threads.h"

namespace {

// One request at a time is privileged: it may load more than the others. Limits, in values:
constexpr int64_t kAnybodys = 20'000'000;  // all others together may always have these
// They may have more while all, the privileged one too, stay below this: else slow readers and a
// long report would keep them waiting for a minute.
constexpr int64_t kShared = 2 * kAnybodys;
// Who has loaded gives the privilege on, and keeps his values until they are sent. If the others
// have more than kAnybodys by that, the next one loads while all together stay below this: 700 MB.
constexpr int64_t kAll = 4 * kAnybodys;
constexpr uint32_t kPatienceMs = 60000;
// Who has waited so long for his viewer has loaded all that he needs, and sends it.
constexpr uint32_t kSendingMs = 100;
constexpr uint32_t kSlowReaderMs = 10000;
constexpr uint32_t kLookEveryMs = 100;
constexpr int64_t kBytesOfAValue = 10;

std::mutex mutex;                 // guards both, and what each request has
int64_t anybodys = 0;             // the values of all requests but the privileged one
ValueRoom* privileged = nullptr;  // the one that may have more than anybody

// Whether the privileged request can have so many values in all.
bool HasRoomFor(int64_t values) { return anybodys <= kAnybodys || anybodys + values <= kAll; }

}  // namespace

ValueRoom::~ValueRoom() {
  {
    const std::lock_guard lock(mutex);
    if (privileged == this) {
      privileged = nullptr;
    } else {
      anybodys -= values_;
    }
  }
  ReleaseFreedMemory(most_ * kBytesOfAValue);
}

void ValueRoom::Take(int64_t values) {
  const std::lock_guard lock(mutex);
  if (values > 0 && !privileged && anybodys + values > kAnybodys) {
    privileged = this;
    anybodys -= values_;
  }
  const bool fits = privileged == this ? HasRoomFor(values_ + values) : HasRoomBeside(values);
  if (values > 0 && !fits) {
    // Else many who need much would load in vain again and again, each the little that it may have.
    wanted_ = std::max(2 * wanted_, values_ + values);
    if (privileged == this) GiveUpPrivilege();
    throw Full();
  }
  if (privileged != this) anybodys += values;
  values_ += values;
  most_ = std::max(most_, values_);
}

bool ValueRoom::Await() {
  ReleaseFreedMemory(std::exchange(most_, 0) * kBytesOfAValue);
  while ((waited_ms_ += kLookEveryMs) < kPatienceMs) {
    if (FindRoom()) return true;
    if (!viewer_.Rest(kLookEveryMs)) break;
  }
  return false;
}

bool ValueRoom::FindRoom() {
  const std::lock_guard lock(mutex);
  const uint32_t sending_ms = privileged ? privileged->viewer_.WaitedForPeer() : 0;
  if (sending_ms >= kSendingMs && anybodys + privileged->values_ <= kAll - kAnybodys) {
    privileged->GiveUpPrivilege();
  } else if (sending_ms >= kSlowReaderMs && waited_ms_ >= kPatienceMs / 2) {
    privileged->viewer_.Close();
  }
  if (!privileged && HasRoomFor(wanted_)) privileged = this;
  return privileged == this || HasRoomBeside(wanted_);
}

bool ValueRoom::HasRoomBeside(int64_t values) {
  const int64_t all = anybodys + values;
  if (all <= kAnybodys) return true;
  // What the privileged one was refused before is kept for it, so that it comes to its end.
  return privileged && all + std::max(privileged->values_, privileged->wanted_) <= kShared;
}

void ValueRoom::GiveUpPrivilege() {
  anybodys += values_;
  privileged = nullptr;
}
