#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "tools/dates/date_time.h"

// What the billing meter says in IEC 60870-5-102. Readers take a whole frame, from its start byte
// to its end byte; they refuse one whose fields do not end before the checksum, or whose own times
// cannot be. All times that they give are UTC.
using MorvathFrame = std::span<const uint8_t>;

// The meter's wall clock, and its time tags.
class MorvathClock {
 public:
  static constexpr size_t kTagSize = 5;

  MorvathClock() = default;
  explicit MorvathClock(const REG_TZI_FORMAT& zone) : zone_(zone) {}

  // From the meter's answer about summer time; false changes nothing.
  bool ReadDaylightDates(MorvathFrame frame);

  QDDateTime ConvertLTC2UTC(const QDDateTime& local, bool daylight) const;
  QDDateTime ConvertUTC2LTC(const QDDateTime& utc, bool& daylight) const;

  // The tag at that offset, which lies in the frame; invalid when it names no time.
  QDDateTime ReadTag(MorvathFrame frame, size_t at) const;
  void AppendTag(const QDDateTime& utc, std::vector<uint8_t>& bytes) const;

 private:
  QDDateTimeSpan Bias(bool daylight) const;

  REG_TZI_FORMAT zone_;
  QDDateTime daylight_start_, daylight_end_;
};

// An interval of the load curve: active imported and exported, reactive in the quadrants 1 to 4,
// and two reserves.
struct MorvathCurveRecord {
  std::array<uint32_t, 8> totals = {};
  std::array<uint8_t, 8> qualities = {};
  QDDateTime time;  // of its end
};

// What one tariff of a contract came to when the billing period closed.
struct MorvathBillRecord {
  struct Energy {
    uint32_t absolute = 0, increase = 0;
    uint8_t quality = 0;
  };
  struct Amount {
    uint32_t value = 0;
    uint8_t quality = 0;
  };

  uint8_t contract = 0;
  uint8_t period = 0;              // 0 is the total of the tariffs
  std::array<Energy, 3> energies;  // active, inductive, capacitive
  std::array<Amount, 2> reserves;
  Amount demand, excess;
  QDDateTime demand_time;  // invalid when the meter tells none
  QDDateTime begin, end;
};

// Meters send their curve in one of two forms.
enum class MorvathCurveFormat {
  kBlocks,   // several intervals an answer
  kObjects,  // one interval an answer, each total with its address
};

// Appends the intervals that are later than the last one. False keeps those before the fault,
// unless damaged ones are to be passed over.
bool ReadMorvathCurve(MorvathFrame frame, MorvathCurveFormat format, const MorvathClock& clock,
                      std::vector<MorvathCurveRecord>& curve, bool pass_over_damaged = false);
std::optional<MorvathBillRecord> ReadMorvathBill(MorvathFrame frame, const MorvathClock& clock);
// The minutes of an interval, from the meter's configuration; 0 when the frame does not tell.
int ReadMorvathIntegrationPeriod(MorvathFrame frame);

struct MorvathContractedPower {
  int period;  // 0 to 8
  int32_t watts;
};
std::vector<MorvathContractedPower> ReadMorvathContractedPowers(MorvathFrame frame);
