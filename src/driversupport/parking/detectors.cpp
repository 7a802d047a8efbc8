#include "driversupport/parking/detectors.h"

#include "driversupport/locked_driver.h"
#include "driversupport/parking/galdor.h"
#include "platform/system/threads.h"
#include "support/driver_types.h"
#include "support/value.h"
#include "tools/format.h"

namespace {

constexpr KeptNumber::Kind kTotal = {
    L"vpt", L"its zone of the car park counts wrongly if the controller has begun at zero again",
    L"its zone of the car park may count wrongly when the controller begins at zero again"};

// Hardly a car passes a detector in so many milliseconds.
constexpr DWORD kMoment = 3000;

// So many cars a module on a bus tells of at once. More may follow.
constexpr int kMostAtOnce = 255;

// Marks the basis of a total whose zone was forced in a silence that still lasts.
constexpr int kBeginsAnew = 1 << 30;

}  // namespace

Detector::Detector(const XmlNode& element, const wchar_t* zone) {
  const LockedDriver driver(element.Value(L"fennickId"));
  module_ = driver ? dynamic_cast<QDDriverDeviceGaldor*>(&*driver) : nullptr;
  if (!module_) return;
  pulses_.Setup(QDFormat(L"%s.CDP%d", module_->Name(), ReadInt(element.Value(L"fennickInput"))));
  if (pulses_.Lock() && pulses_.Driver() != module_) pulses_.Unlock();  // another of that name
  const QDDriver* const connection = QDDriver::getParentDriver(module_);
  keeps_totals_ = connection && std::wstring_view(connection->Class()) == driver_type::kComParking;
  if (!*zone) return;
  const QDWString id = QDFormat(L"%s-%s-%s", zone, element.Value(L"fennickId").Text(),
                                element.Value(L"fennickInput").Text());
  kept_total_.emplace(kTotal, id, 0);
}

void Detector::Start(int offset) {
  count_.reset();
  base_ = 0;
  const auto read = [this](int basis) {
    kept_total_->SetBasis(basis);
    if (const auto total = kept_total_->Read()) count_ = static_cast<uint32_t>(*total);
    return count_.has_value();
  };
  begins_anew_ = kept_total_ && !read(offset) && read(offset ^ kBeginsAnew);
  answered_before_ = begins_anew_ ? module_->CountedAt() : 0;
  Read();
  // A module on a bus that runs already has counted the cars of the counter before this one.
  if (!keeps_totals_) base_ = Count();
}

void Detector::Keep(int offset) {
  if (!kept_total_ || !count_) return;
  kept_total_->SetBasis(begins_anew_ ? offset ^ kBeginsAnew : offset);
  keeps_totals_ || begins_anew_ ? kept_total_->Write(static_cast<int32_t>(LastingCount()))
                                : kept_total_->Forget();
}

void Detector::Read() {
  answers_ = module_->Status() == kStatusCommunicating;  // before the count: it is then no older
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
  if (count_ || !keeps_totals_) return false;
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
