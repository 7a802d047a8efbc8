#include "driversupport/parking/display.h"

#include <algorithm>

#include "driversupport/variable.h"
#include "platform/system/threads.h"
#include "support/driver_types.h"
#include "support/value.h"
#include "tools/format.h"

namespace {

// How long counters may take to know their places. Those with sensors need two minutes at most; a
// zone whose controller is off does not know them until it is back.
constexpr DWORD kPatienceMs = 150'000;

}  // namespace

QDParkingDisplay::QDParkingDisplay(const Family& family, int slots)
    : QDParkingDevice(family), bindings_(slots) {}

// Drops the free places. No user has forced them, so they must not be logged as forced values that
// have not arrived.
QDParkingDisplay::~QDParkingDisplay() {
  for (const ForcedValue& forced : TakeForcedValues()) {
    const CVariable* const variable = Variable(static_cast<int>(forced.index));
    if (std::wstring_view(variable->Name()) == L"BRIGHT") RetryForcedValue(forced);
  }
}

bool QDParkingDisplay::Start() {
  QDParkingDevice::Start();
  LockParkingCounters();
  return true;
}

void QDParkingDisplay::Stop() {
  QDParkingDevice::Stop();
  const std::lock_guard lock(bindings_mutex_);
  for (auto& slot : bindings_) {
    for (ParkingCounterBinding& binding : slot) {
      binding.empty.Unlock();
      binding.crossing.Unlock();
    }
  }
}

void QDParkingDisplay::AddParkingCounter(const QDDriver* counter, int slot) {
  if (!counter || std::wstring_view(counter->Class()) != driver_type::kVirtualParking) return;
  const std::lock_guard lock(bindings_mutex_);
  if (slot < 0 || slot >= std::ssize(bindings_)) return;
  const auto is_bound = [&](const auto& binding) { return binding.counter_id == counter->Id(); };
  if (std::ranges::any_of(bindings_[slot], is_bound)) return;
  ParkingCounterBinding& binding = bindings_[slot].emplace_back();
  binding.counter_id = counter->Id();
  binding.empty.Setup(QDFormat(L"%s.EMPTY", counter->Name()));
  binding.crossing.Setup(QDFormat(L"%s.CROSSINGZONE", counter->Name()));
}

void QDParkingDisplay::ResetParkingCounters() {
  const std::lock_guard lock(bindings_mutex_);
  for (auto& slot : bindings_) slot.clear();
}

void QDParkingDisplay::LockParkingCounters() {
  const std::lock_guard lock(bindings_mutex_);
  locked_at_ = GetTickCount();
  for (auto& slot : bindings_) {
    for (ParkingCounterBinding& binding : slot) {
      binding.empty.Lock();
      binding.crossing.Lock();
    }
  }
}

std::optional<int> QDParkingDisplay::FreePlaces(int slot) {
  const std::lock_guard lock(bindings_mutex_);
  const bool is_early = GetTickCount() - locked_at_ < kPatienceMs;
  double places = 0;
  for (ParkingCounterBinding& binding : bindings_[slot]) {
    QDValue value;
    if (!binding.empty.ReadValue(value)) {
      if (binding.empty.IsLocked() && is_early) return std::nullopt;
      continue;
    }
    places += Truncated(value.Numeric());
    if (binding.crossing.ReadValue(value)) places -= Truncated(value.Numeric());
  }
  return std::max(0, Truncated(places));
}

void QDParkingDisplay::AppendDigits(std::vector<BYTE>& data, double number, int most) {
  const std::string digits = Format("%04d", std::clamp(Truncated(number), 0, most));
  data.insert(data.end(), digits.begin(), digits.end());
}
