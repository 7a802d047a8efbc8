#include "driversupport/devices/quality/captures.h"

#include "driversupport/devices/quality/file_header.h"
#include "driversupport/devices/quality/waveform_check.h"

namespace {

QDValue ValueOf(const QDValueComplex& complex) {
  QDValue value;
  value.SetComplex(complex);
  return value;
}

QDDateTime EventTime(const QDStdFile& file) {
  QDDateTime time;
  file.RecordDate(time);
  return time;
}

// In milliseconds.
double EventDuration(const QDStdFile& file) {
  const std::optional<double> half_cycles = RecordValue(file, kDurationHalfCycles);
  const std::optional<double> frequency = RecordValue(file, kEventFrequency);
  if (!half_cycles || !frequency) return RecordValue(file, kDurationMilliseconds).value_or(0);
  return *frequency == 0 ? 0 : *half_cycles * 5000 / *frequency;
}

// The voltages of an event have codes in two runs: as squares, and as they are.
enum EventVoltage { kHighest, kLowest, kAverage, kPrevious, kEventVoltages };
constexpr int kSquares = 345, kPlainVoltages = 382;

class PercentOfNominal {
 public:
  PercentOfNominal(const QDStdFile& file, int phase) : file_(file) {
    for (int i = 0; i < kEventVoltages; ++i)
      squared_ |= RecordValue(file, kSquares + i).has_value();
    for (int other = 1; other <= 3; ++other) {
      bool squared = false;
      const double nominal = NominalOfEvents(file, other, squared).value_or(0);
      squared_ |= squared;
      if (other == phase && nominal != 0) nominal_ = nominal;
    }
  }

  double operator()(EventVoltage which) const {
    std::optional<double> stored = RecordValue(file_, kSquares + which);
    if (!stored) stored = RecordValue(file_, kPlainVoltages + which);
    const double share = std::max(stored.value_or(0) / nominal_, 0.0);
    return (squared_ ? std::sqrt(share) : share) * 100;
  }

 private:
  const QDStdFile& file_;
  bool squared_ = false;
  double nominal_ = 1;
};

// The record's block has runs of voltages, each behind a word with its place and its length. False
// without a block.
bool AddHalfCycles(const QDStdFile& file, double factor, int half_cycle, QDValueComplexEVQ& event) {
  const auto* block = dynamic_cast<const QDStdFile::QDStdExtraValueVoltage*>(file.ExtraValues());
  if (!block) return false;
  const double end_mark = RecordValue(file, kStdExtraLength).value_or(0);
  const QDDateTime start = EventTime(file);
  for (std::span words(block->Values); !words.empty() && words[0] != end_mark;) {
    const size_t count = words[0] & 0x3FFF;
    const bool at_end = (words[0] & 0x8000) != 0, after = (words[0] & 0x4000) != 0;
    if (words.size() <= count) break;
    double offset = (at_end ? event.Duration() : 0) - (after ? 0.0 : 1.0 * count * half_cycle);
    for (const uint16_t sample : words.subspan(1, count)) {
      event.AddSemicycleVoltage(Later(start, offset), sample * factor);
      offset += half_cycle;
    }
    words = words.subspan(1 + count);
  }
  return true;
}

}  // namespace

CaptureReader WaveformReader(const QDStdFile& file, int channel) {
  return [&file, column = file.StdSample2VarIndex(static_cast<uint16_t>(channel - 1)),
          factor = ChannelFactor(file, channel), cycle = 1000 / MainsFrequency(file)] {
    QDValue stored;
    if (!file.LacksValue(column)) file.VarValue(column, stored);
    const auto* samples = dynamic_cast<const QDValueComplexFO*>(stored.Complex());
    if (!samples || samples->Size() == 0) return QDValue();
    QDValueComplexFO wave;
    for (int i = 0; i < samples->Size(); ++i) {
      wave.AddValue(samples->Value(i) * factor, i * cycle / samples->Size());
    }
    return ValueOf(wave);
  };
}

CaptureReader SpectrumReader(const QDStdFile& file, std::vector<int> columns) {
  return [&file, columns = std::move(columns)] {
    QDValueComplexARM spectrum;
    for (int i = 0; i < std::ssize(columns); ++i) {
      const bool is_held = columns[i] >= 0 && !file.LacksValue(columns[i]);
      if (is_held) spectrum.AddValue(file.VarValue(columns[i]), i + 2);
    }
    return spectrum.Size() > 0 ? ValueOf(spectrum) : QDValue();
  };
}

CaptureReader EventReader(const QDStdFile& file, int phase, int half_cycle) {
  constexpr int kForcedEnd = 0x800;
  return [&file, phase, half_cycle, percent = PercentOfNominal(file, phase),
          factor = GetWaveformVoltageFactor(file, phase)] {
    if (static_cast<int>(file.RecordPhase()) != phase) return QDValue();
    const int64_t word = Whole(RecordValue(file, kStdEvent).value_or(0));
    QDValueComplexEVQ event;
    event.SetEventType(static_cast<int>(word & 0x0F));
    event.SetPhase(phase);
    event.SetEndForced((word & kForcedEnd) != 0);
    event.SetValue(percent(event.EventType() > 1 ? kHighest : kLowest));
    event.SetAverageValue(percent(kAverage));
    event.SetPreviousValue(percent(kPrevious));
    event.SetDuration(EventDuration(file));
    const bool whole = half_cycle == 0 || AddHalfCycles(file, factor, half_cycle, event);
    return whole ? ValueOf(event) : QDValue();
  };
}

CaptureReader ExtendedEventReader(const QDStdFile& file) {
  const auto percent = [&](int code) { return HeaderValue(file, code).value_or(0) / 10; };
  QDValueComplexXEVQ nominal;
  nominal.SetVNominal(SecondaryNominalVoltage(file));
  nominal.SetVNominalL1(GetNominalVoltage(file, 1));
  nominal.SetVNominalL2(GetNominalVoltage(file, 2));
  nominal.SetVNominalL3(GetNominalVoltage(file, 3));
  nominal.SetANominal(ScaledHeaderValue(file, 978, 321, -3));
  nominal.SetPNominal(ScaledHeaderValue(file, 499, 322, 0));
  nominal.SetOvervoltageThreshold(percent(338));
  nominal.SetSagThreshold(percent(340));
  nominal.SetInterruptionThreshold(percent(341));

  return [&file, event = nominal]() mutable {
    const std::optional<double> stored = RecordValue(file, kStdEvent);
    if (!stored) return QDValue();
    const EventWord word(Whole(*stored));
    event.SetEventType(word.Type());
    event.SetBeginPhase(word.BeginPhase());
    event.SetEndPhase(word.EndPhase());
    event.SetEndForced(word.EndForced());
    event.SetDuration(EventDuration(file));
    event.SetHzNominal(RecordValue(file, kEventFrequency).value_or(0) / 10);
    return ValueOf(event);
  };
}

CaptureReader EventWaveformReader(const QDStdFile& file, int channel) {
  return [&file, channel, factor = ChannelFactor(file, channel)] {
    const auto* waveforms = RecordWaveforms(file);
    const std::vector<int16_t>* samples = waveforms ? waveforms->Samples(channel) : nullptr;
    if (!samples || !RecordValue(file, kEventFrequency)) return QDValue();

    const double half_cycle = 500 / RecordFrequency(file),
                 count = static_cast<double>(samples->size());
    const QDDateTime start =
        Later(EventTime(file), -std::trunc(half_cycle * waveforms->PreTrigger));
    QDValueComplexXFO wave;
    wave.SetDuration(EventDuration(file));
    wave.SetWaveformSemicycles(waveforms->Recorded);
    for (const int16_t sample : *samples) {
      wave.AddValue(sample * factor,
                    Later(start, wave.Size() * waveforms->Recorded * half_cycle / count));
    }
    return ValueOf(wave);
  };
}
