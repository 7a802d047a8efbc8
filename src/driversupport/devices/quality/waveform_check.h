#pragma once

#include <optional>

#include "driversupport/history/std_file.h"

// The word that tells what one of a Kestrom's events was.
class EventWord {
 public:
  static constexpr int kSag = 1;

  explicit EventWord(int64_t word) : word_(word) {}
  uint8_t Type() const { return Bits(0, 0x0F); }
  // From 1 on.
  uint8_t EndPhase() const { return Bits(4, 3) + 1; }
  uint8_t BeginPhase() const { return Bits(6, 3) + 1; }
  // Not 0 when the analyser itself has ended it.
  uint8_t EndForced() const { return Bits(10, 3); }

 private:
  uint8_t Bits(int lowest, int mask) const { return static_cast<uint8_t>(word_ >> lowest & mask); }

  int64_t word_;
};

struct RecordedEvent {
  QDDateTime time;
  double duration = 0;  // milliseconds
  std::optional<QDStdFile::QDStdExtraValueSamples> waveforms;
};

// The analyser times a sag by half cycles. Where the voltage was below the threshold a quarter of a
// cycle before the start, or above it a quarter before the end, that end moves there. The event is
// that of the file's current record; what its waveforms do not cover stays as it is.
void AdjustWaveform(const QDStdFile& file, RecordedEvent& event);
