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

std::mutex mutex;  // guards both
int64_t all_values = 0;
const ValueRoom* privileged = nullptr;  // the request that may have more than anybody

}  // namespace

ValueRoom::~ValueRoom() {
  {
    const std::lock_guard lock(mutex);
    all_values -= values_;
    if (privileged == this) privileged = nullptr;
  }
  ReleaseFreedMemory(most_ * kBytesOfAValue);
}

void ValueRoom::Take(int64_t values) {
  const std::lock_guard lock(mutex);
  if (values > 0 && all_values + values > kAnybodys) {
    if (!privileged) privileged = this;
    if (privileged != this) throw Full();
  }
  all_values += values;
  values_ += values;
  most_ = std::max(most_, values_);
}

bool ValueRoom::Await() {
  const uint32_t begin = GetTickCount();
  do {
    const std::lock_guard lock(mutex);
    if (!privileged) privileged = this;
    if (privileged == this) return true;
    if (privileged->viewer_.WaitedForPeer() >= kSlowReaderMs) privileged->viewer_.Close();
  } while (viewer_.Rest(kLookEveryMs) && GetTickCount() - begin < kPatienceMs);
  return false;
}
