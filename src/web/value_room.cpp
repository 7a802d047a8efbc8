#include "web/value_room.h"

#include <algorithm>
#include <mutex>

#include "platform/system/memory.h"
#include "platform/system/threads.h"

namespace {

// With the most that one request can have, all of it takes 700 MB.
constexpr int64_t kAnybodys = 20'000'000;
constexpr uint32_t kPatienceMs = 60000;
constexpr uint32_t kSlowReaderMs = 10000;
constexpr uint32_t kLookEveryMs = 100;
constexpr int64_t kBytesOfAValue = 10;

std::mutex mutex;                       // guards both, and what each request has
int64_t anybodys = 0;                   // the values of all requests but the next
const ValueRoom* privileged = nullptr;  // the one that may have more than anybody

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
  if (values > 0 && privileged != this && anybodys + values > kAnybodys) {
    wanted_ = values_ + values;
    if (privileged) throw Full();
    privileged = this;
    anybodys -= values_;
  }
  if (privileged != this) anybodys += values;
  values_ += values;
  most_ = std::max(most_, values_);
}

bool ValueRoom::Await() {
  while ((waited_ms_ += kLookEveryMs) < kPatienceMs) {
    if (FindRoom()) return true;
    if (!viewer_.Rest(kLookEveryMs)) break;
  }
  return false;
}

bool ValueRoom::FindRoom() {
  const std::lock_guard lock(mutex);
  if (privileged && privileged->viewer_.WaitedForPeer() >= kSlowReaderMs) {
    if (anybodys + privileged->values_ <= kAnybodys) {  // he needs no privilege any more
      anybodys += privileged->values_;
      privileged = nullptr;
    } else if (waited_ms_ >= kPatienceMs / 2) {
      privileged->viewer_.Close();
    }
  }
  if (!privileged) privileged = this;
  return privileged == this || anybodys + wanted_ <= kAnybodys;
}
