#include "driversupport/devices/quality/waveform_check.h"

#include <numeric>

#include "driversupport/devices/quality/file_header.h"
#include "tools/numbers.h"

namespace {

using Waveforms = QDStdFile::QDStdExtraValueSamples;

constexpr int kSagThreshold = 340;  // in the header: tenths of a percent

// The voltage of one phase, with a whole number of samples in each cycle.
class PhaseVoltage {
 public:
  PhaseVoltage(const QDStdFile& file, const Waveforms& waveforms, int phase);

  int PerCycle() const { return per_cycle_; }
  int Size() const { return static_cast<int>(volts_.size()); }
  // The place a quarter of a cycle before the event.
  double BeforeStart(const Waveforms& waveforms) const {
    const int quarter = per_cycle_ / 4;
    return std::trunc(waveforms.PreTrigger * 0.5 * per_cycle_ - quarter);
  }
  // Of the cycle that begins there; empty unless all of it was recorded.
  std::optional<bool> IsSag(double first) const;

 private:
  int per_cycle_ = 0;
  std::vector<double> volts_;
  double threshold_;
};

PhaseVoltage::PhaseVoltage(const QDStdFile& file, const Waveforms& waveforms, int phase)
    : threshold_(HeaderValue(file, kSagThreshold).value_or(0) / 10 / 100 *
                 GetNominalVoltage(file, phase)) {
  const std::vector<int16_t>* samples = waveforms.Samples(phase);
  const double cycles = waveforms.Recorded * 0.5;
  if (!samples || samples->size() < 2 || cycles <= 0) return;
  const auto last = static_cast<double>(samples->size() - 1);
  const auto per_cycle = static_cast<int>((last + 1) / cycles);
  const auto total = static_cast<int>(per_cycle * cycles);
  if (total < 2) return;

  per_cycle_ = per_cycle;
  const double factor = GetWaveformVoltageFactor(file, phase);
  volts_.push_back(samples->front() * factor);
  for (int i = 1; i < total - 1; ++i) {
    const double place = i * last / (total - 1);
    const auto k = static_cast<size_t>(place);
    const double before = (*samples)[k] * factor, after = (*samples)[k + 1] * factor;
    volts_.push_back(RoundHalfToZero(before + (place - std::trunc(place)) * (after - before)));
  }
  volts_.push_back(samples->back() * factor);
}

std::optional<bool> PhaseVoltage::IsSag(double first) const {
  if (per_cycle_ == 0 || !(first >= 0 && first + per_cycle_ <= Size())) return {};
  const auto cycle = std::span(volts_).subspan(static_cast<size_t>(first), per_cycle_);
  const double mean = std::accumulate(cycle.begin(), cycle.end(), 0.0) / per_cycle_;
  double squares = 0;
  for (const double volts : cycle) squares += (volts - mean) * (volts - mean);
  return std::sqrt(squares / per_cycle_) < threshold_;
}

// In whole microseconds.
int QuarterCycle(double hertz, int per_cycle) {
  return static_cast<int>(std::min(1 / hertz / per_cycle * (per_cycle * 0.25) * 1'000'000, 1e9));
}

int WholeMilliseconds(int microseconds) { return microseconds / 1000; }

// Files keep tenths.
void HalfLess(double& half_cycles) {
  half_cycles = std::max(std::round(half_cycles * 10) - 5, 0.0) / 10;
}

}  // namespace

void AdjustWaveform(const QDStdFile& file, RecordedEvent& event) {
  const EventWord word(Whole(RecordValue(file, kStdEvent).value_or(0)));
  if (word.Type() != EventWord::kSag || !event.waveforms) return;
  Waveforms& waveforms = *event.waveforms;
  const double hertz = MainsFrequency(file);

  const PhaseVoltage begins(file, waveforms, word.BeginPhase());
  if (begins.PerCycle() == 0) return;
  if (begins.IsSag(begins.BeforeStart(waveforms)) == true) {
    const int quarter = QuarterCycle(hertz, begins.PerCycle());
    event.time -= QDDateTimeSpan(0, 0, 0, 0, 0, quarter);
    event.duration += WholeMilliseconds(quarter);
    HalfLess(waveforms.PreTrigger);
    HalfLess(waveforms.PreTriggerBound);
  }
  if (word.EndForced() != 0) return;

  const PhaseVoltage ends(file, waveforms, word.EndPhase());
  const double last =
      std::trunc(ends.BeforeStart(waveforms) + event.duration / (1000 / hertz) * ends.PerCycle());
  if (last + ends.PerCycle() < ends.Size() && ends.IsSag(last) == false) {
    event.duration -= WholeMilliseconds(QuarterCycle(hertz, ends.PerCycle()));
  }
}
