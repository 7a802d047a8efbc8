#include "driversupport/parking/detectors.h"

#include <sstream>

#include "driversupport/locked_driver.h"
#include "driversupport/parking/galdor.h"
#include "platform/system/threads.h"
#include "support/driver_types.h"
#include "support/value.h"
#include "tools/format.h"

namespace {

// Hardly a car passes a detector in so many milliseconds.
constexpr DWORD kMoment = 3000;

// So many cars a module on a bus tells of at once. More may follow.
constexpr int kMostAtOnce = 255;

struct KeptTotal {
  uint32_t total;
  bool begins_anew;
  char sign;  // 0 in files of older releases, which count each total from its zero on
  std::string id;
};

std::vector<KeptTotal> KeptTotals(const std::string& kept) {
  std::vector<KeptTotal> totals;
  std::istringstream lines(kept);
  for (KeptTotal one{};
       lines >> one.total >> one.begins_anew && std::getline(lines.ignore(), one.id);) {
    one.sign = one.id.starts_with('+') || one.id.starts_with('-') ? one.id[0] : '\0';
    if (one.sign) one.id.erase(0, 1);
    totals.push_back(one);
  }
  return totals;
}

}  // namespace

Detector::Detector(const XmlNode& element)
    : id_(WideToUtf8(QDFormat(L"%s-%s", element.Value(L"fennickId").Text(),
                              element.Value(L"fennickInput").Text())
                         .View())) {
  const LockedDriver driver(element.Value(L"fennickId"));
  module_ = driver ? dynamic_cast<QDDriverDeviceGaldor*>(&*driver) : nullptr;
  if (!module_) return;
  pulses_.Setup(QDFormat(L"%s.CDP%d", module_->Name(), ReadInt(element.Value(L"fennickInput"))));
  if (pulses_.Lock() && pulses_.Driver() != module_) pulses_.Unlock();  // another of that name
  const QDDriver* const connection = QDDriver::getParentDriver(module_);
  keeps_totals_ = connection && std::wstring_view(connection->Class()) == driver_type::kComParking;
}

void Detector::Start(const std::string& kept) {
  count_.reset();
  base_ = 0;
  begins_anew_ = false;
  for (const KeptTotal& one : KeptTotals(kept)) {
    if (one.id != id_) continue;
    count_ = one.total;
    base_ = one.sign ? one.total : 0;
    begins_anew_ = one.begins_anew;
  }
  if (keeps_totals_ && !count_ && !kept.empty()) {  // its cars so far are not of this zone
    count_ = 0;
    begins_anew_ = true;
  }
  answered_before_ = begins_anew_ ? module_->CountedAt() : 0;
  Read();
  // A module on a bus that runs already has counted the cars of the counter before this one.
  if (!keeps_totals_) base_ = Count();
}

std::string Detector::ToKeep(char sign) const {
  if (!count_ || !(keeps_totals_ || begins_anew_)) return {};
  return Format("%u %d %c%s\n", static_cast<uint32_t>(LastingCount()), begins_anew_, sign, id_);
}

int64_t Detector::KeptCars(const std::string& kept) {
  int64_t cars = 0;
  for (const KeptTotal& one : KeptTotals(kept)) {
    if (one.sign) cars += one.sign == '+' ? int64_t{one.total} : -int64_t{one.total};
  }
  return cars;
}

void Detector::Read() {
  answers_ = module_->IsHeard();  // before the count: it is then no older
  const DWORD last = module_->CountedAt();
  if (answered_before_) {
    const DWORD before = *answered_before_;
    begins_anew_ |= before != 0 && GetTickCount() - before > kMoment;
    if (last == 0 || last == before) return;
    answered_before_.reset();
  }
  QDValue value;
  pulses_.Value(value);  // has a value also while the module is lost
  const auto count = static_cast<int64_t>(value.Numeric());
  const int64_t come = count - Count();
  // Another module or controller begins at zero again. One that has wrapped after 32 bits goes on.
  const bool falls = count_ && static_cast<int32_t>(come) < 0;
  if (begins_anew_ || falls) base_ += come;
  count_ = count;
  begins_anew_ &= !keeps_totals_ && come >= kMostAtOnce;
  if (begins_anew_) answered_before_ = last;
}

void Detector::Rebase() {
  begins_anew_ |= answered_before_.has_value();
  answered_before_ = module_->CountedAt();
  count_ = base_ = Count();
  Read();
}

bool Detector::IsAwaited() const {
  if (IsKnown()) return false;
  const int status = module_->Status();
  return status == kStatusStarting || status == kStatusCommunicating;
}

CrossingZone::CrossingZone(const XmlNode& element)
    : detector_(element), window_(ReadInt(element.Value(L"time")) * int64_t{1000}) {}

void CrossingZone::Start() {
  detector_.Start();
  detector_.Rebase();
}

int64_t CrossingZone::Cars() {
  const DWORD now = GetTickCount();
  while (!passages_.empty() && now - passages_.front().tick > window_) passages_.pop_front();
  const int64_t before = detector_.Cars();
  detector_.Read();
  if (detector_.Cars() > before) passages_.push_back({now, detector_.Cars() - before});
  int64_t cars = 0;
  for (const Passage& passage : passages_) cars += passage.cars;
  return cars;
}
