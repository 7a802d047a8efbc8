#include "driversupport/devices/morvath/morvath_frames.h"

namespace {

constexpr size_t kTypeAt = 7, kCountAt = 8, kRecordAddressAt = 12, kDataAt = 13;
constexpr size_t kTrailer = 2;  // the checksum and the end byte
constexpr size_t kTagSize = MorvathClock::kTagSize;
constexpr uint8_t kSummerBit = 0x80;
constexpr int kTotalAddress = 20;  // of a contract; its tariffs follow

bool Holds(MorvathFrame frame, size_t end) { return end + kTrailer <= frame.size(); }

// Takes the fields of a frame one after the other. The caller has checked its length.
class Fields {
 public:
  Fields(MorvathFrame frame, size_t at) : frame_(frame), at_(at) {}

  size_t At() const { return at_; }
  uint8_t Byte() { return frame_[at_++]; }
  uint32_t Number() {
    uint32_t number = 0;
    for (int shift = 0; shift < 32; shift += 8) number |= static_cast<uint32_t>(Byte()) << shift;
    return number;
  }
  QDDateTime Time(const MorvathClock& clock) {
    at_ += kTagSize;
    return clock.ReadTag(frame_, at_ - kTagSize);
  }

 private:
  MorvathFrame frame_;
  size_t at_;
};

bool TakeInterval(Fields& fields, bool addressed, const MorvathClock& clock,
                  std::vector<MorvathCurveRecord>& curve) {
  MorvathCurveRecord interval;
  for (size_t i = 0; i < interval.totals.size(); ++i) {
    if (addressed) fields.Byte();
    interval.totals[i] = fields.Number();
    interval.qualities[i] = fields.Byte();
  }
  interval.time = fields.Time(clock);
  if (!interval.time.Valid()) return false;
  if (curve.empty() || interval.time > curve.back().time) curve.push_back(interval);
  return true;
}

}  // namespace

bool MorvathClock::ReadDaylightDates(MorvathFrame frame) {
  constexpr size_t kLength = 25, kType = 131;
  if (frame.size() != kLength || frame[kTypeAt] != kType) return false;
  const QDDateTime start = ReadTag(frame, kDataAt), end = ReadTag(frame, kDataAt + kTagSize);
  if (!start.Valid() || !end.Valid()) return false;
  daylight_start_ = start;
  daylight_end_ = end;
  return true;
}

QDDateTimeSpan MorvathClock::Bias(bool daylight) const {
  return {0, 0, zone_.Bias + (daylight ? zone_.DaylightBias : zone_.StandardBias), 0, 0, 0};
}

QDDateTime MorvathClock::ConvertLTC2UTC(const QDDateTime& local, bool daylight) const {
  return local + Bias(daylight);
}

QDDateTime MorvathClock::ConvertUTC2LTC(const QDDateTime& utc, bool& daylight) const {
  const bool started = utc > daylight_start_, ended = utc > daylight_end_;
  // South of the equator the year's summer time ends before it starts.
  daylight = daylight_start_ <= daylight_end_ ? started && !ended : started || !ended;
  return utc - Bias(daylight);
}

QDDateTime MorvathClock::ReadTag(MorvathFrame frame, size_t at) const {
  const MorvathFrame tag = frame.subspan(at, kTagSize);
  const int minute = tag[0] & 0x3F, hour = tag[1] & 0x1F, day = tag[2] & 0x1F;
  const int month = tag[3] & 0x0F, year = 2000 + (tag[4] & 0x7F);
  if (minute > 59 || hour > 23 || month < 1 || month > 12 || year > 2099 || day < 1 ||
      day > QDDateTime::DaysInMonth(month, year)) {
    return {};
  }
  return ConvertLTC2UTC(QDDateTime(year, month, day, hour, minute, 0, 0, 0), tag[1] & kSummerBit);
}

void MorvathClock::AppendTag(const QDDateTime& utc, std::vector<uint8_t>& bytes) const {
  bool daylight = false;
  const QDDateTime local = ConvertUTC2LTC(utc, daylight);
  for (int byte :
       {local.Minute(), local.Hour() | (daylight ? kSummerBit : 0),
        local.Day() | local.DayOfWeekISO8601() << 5, local.Month(), local.Year() % 100}) {
    bytes.push_back(static_cast<uint8_t>(byte));
  }
}

bool ReadMorvathCurve(MorvathFrame frame, MorvathCurveFormat format, const MorvathClock& clock,
                      std::vector<MorvathCurveRecord>& curve, bool pass_over_damaged) {
  const bool addressed = format == MorvathCurveFormat::kObjects;
  const size_t interval_size = 8 * (addressed ? 6 : 5) + kTagSize;
  Fields fields(frame, addressed ? kDataAt : kDataAt + 1);
  if (!Holds(frame, fields.At() + interval_size)) return false;
  do {
    if (!TakeInterval(fields, addressed, clock, curve) && !pass_over_damaged) return false;
  } while (!addressed && Holds(frame, fields.At() + interval_size));
  return true;
}

std::optional<MorvathBillRecord> ReadMorvathBill(MorvathFrame frame, const MorvathClock& clock) {
  constexpr size_t kEnd = 76;
  constexpr int kBeforeFirstContract = 133;
  if (!Holds(frame, kEnd)) return std::nullopt;
  Fields fields(frame, kRecordAddressAt);
  MorvathBillRecord bill;
  bill.contract = static_cast<uint8_t>(fields.Byte() - kBeforeFirstContract);
  bill.period = static_cast<uint8_t>(fields.Byte() - kTotalAddress);
  for (auto& energy : bill.energies) energy = {fields.Number(), fields.Number(), fields.Byte()};
  for (auto& reserve : bill.reserves) reserve = {fields.Number(), fields.Byte()};
  bill.demand.value = fields.Number();
  bill.demand_time = fields.Time(clock);
  bill.demand.quality = fields.Byte();
  bill.excess = {fields.Number(), fields.Byte()};
  bill.begin = fields.Time(clock);
  bill.end = fields.Time(clock);
  if (!bill.begin.Valid() || !bill.end.Valid()) return std::nullopt;
  return bill;
}

int ReadMorvathIntegrationPeriod(MorvathFrame frame) {
  constexpr size_t kLength = 261, kType = 142, kPeriodAt = 72;
  return frame.size() == kLength && frame[kTypeAt] == kType ? frame[kPeriodAt] : 0;
}

std::vector<MorvathContractedPower> ReadMorvathContractedPowers(MorvathFrame frame) {
  constexpr size_t kType = 145, kObjectSize = 5;
  constexpr int kTariffs = 9;
  std::vector<MorvathContractedPower> powers;
  if (!Holds(frame, kDataAt) || frame[kTypeAt] != kType) return powers;
  const size_t end = kDataAt + kObjectSize * frame[kCountAt];
  if (!Holds(frame, end)) return powers;
  for (Fields fields(frame, kDataAt); fields.At() < end;) {
    const int period = fields.Byte() - kTotalAddress - 1;
    const auto watts = static_cast<int32_t>(fields.Number());
    if (period >= 0 && period < kTariffs) powers.push_back({period, watts});
  }
  return powers;
}
