// What the panel analysers' fields cannot say: powers by their signs, their totals, and the demand.
#include "driversupport/devices/common/analyser_device.h"
#include "driversupport/devices/common/analyser_tables.h"

using enum AnalyserTables::Quantity;
using enum ValueKind;

namespace {

constexpr int kTotal = AnalyserTables::kTotal;
constexpr double kKilo = 0.001;

// Places in a set.
constexpr int kPhaseSize = 10, kCurrentAt = 2, kActiveAt = 4, kReactiveAt = 6, kFactorAt = 8;
constexpr int kTotalCosineAt = 36, kTotalFactorAt = 38, kNetworkAt = 40, kApparentAt = 66;
constexpr int kPhaseDemandsAt = 82;

double Above0(double value) { return value > 0 ? value : 0; }

}  // namespace

void QDAnalyserDevice::Put(int quantity, bool generated, ValueKind kind, int phase, double value) {
  const int index =
      analyser_tables_.Index(AnalyserTables::Quantity(quantity), generated, kind, phase);
  if (index >= 0) Variable(index)->SetValue(value);
}

double QDAnalyserDevice::Get(int quantity, bool generated, ValueKind kind, int phase) const {
  const int index =
      analyser_tables_.Index(AnalyserTables::Quantity(quantity), generated, kind, phase);
  return index < 0 ? 0 : Variable(index)->Value();
}

bool QDAnalyserDevice::FourQuadrants() const {
  return analyser_tables_.Index(kActive, true, kInstant, 0) >= 0;
}

// Without a neutral current the network's blocks end sooner.
int QDAnalyserDevice::BlockCount(int block) const {
  const Block& row = Model().blocks[block];
  if (!lacks_neutral_current_ || row.start >= 3 * kSetSize || row.start % kSetSize != kNetworkAt) {
    return row.count;
  }
  return row.start < 2 * kSetSize ? 30 : 28;
}

void QDAnalyserDevice::DecodeMore(int block, const ModbusStation& reply) {
  const Block& row = Model().blocks[block];
  if (row.function != 4 || row.start >= 3 * kSetSize || reply.SaysNothing()) return;
  const ValueKind kind = analyser::kKinds[row.start / kSetSize];
  const int base = row.start - row.start % kSetSize;
  if (row.start == base) DecodePhases(reply, base, kind);
  if (Analyser().sums_phases && !FourQuadrants() && reply.Has(base + kApparentAt, 2)) {
    DecodeApparentPower(reply, base + kApparentAt, kind);
  }
  if (HasDemand() && kind != kMinimum) DecodeDemands(reply, base, kind);
}

bool QDAnalyserDevice::EndCycle(QDDriverConnection&, int& status) {
  if (bad_phase_) status = kStatusBadPhase;
  return true;
}

void QDAnalyserDevice::DecodePhases(const ModbusStation& reply, int base, ValueKind kind) {
  if (kind == kInstant) bad_phase_ = false;
  for (int phase = 0; phase < Analyser().phases; ++phase) {
    DecodePhase(reply, base + kPhaseSize * phase, kind, phase);
  }
  // The minima come last: only after them all values are of the same cycle.
  if (kind == kMinimum && Analyser().sums_phases) SumPowers();
  if (Analyser().phases == 1 || FourQuadrants()) return;
  const double scale = kind == kInstant && bad_phase_ ? 0 : 0.01;
  Put(kFactor, false, kind, kTotal, reply.SignedPair(base + kTotalFactorAt) * scale + 0.0);
  Put(kCosine, false, kind, kTotal, reply.SignedPair(base + kTotalCosineAt) * scale + 0.0);
}

// The sign of the active power tells the side that has the phase's values; the other one has 0.
void QDAnalyserDevice::DecodePhase(const ModbusStation& reply, int at, ValueKind kind, int phase) {
  const double active = reply.SignedPair(at + kActiveAt) * kKilo;
  const double apparent = reply.Pair(at) * 0.1 * reply.Pair(at + kCurrentAt) * kKilo;
  if (active < 0 && kind == kInstant && !FourQuadrants()) bad_phase_ = true;

  for (bool generated : {false, true}) {
    const bool flows = generated == (active < 0);
    const auto put = [&](int quantity, double value) {
      Put(quantity, generated, kind, phase, flows ? value : 0);
    };
    PutPower(kActive, generated, kind, phase, flows ? std::abs(active) : 0);
    put(kFactor, reply.SignedPair(at + kFactorAt) * 0.01);
    if (Analyser().apparent_from_voltage) put(kApparent, apparent * kKilo);

    const double reactive = flows ? reply.SignedPair(at + kReactiveAt) * kKilo : 0;
    if (kind == kInstant) {
      PutPower(kInductive, generated, kind, phase, Above0(reactive));
      PutPower(kCapacitive, generated, kind, phase, Above0(-reactive));
    } else if (kind == kMaximum) {
      reactive_maxima_[generated][phase] = reactive;
    } else {
      SplitReactiveExtremes(phase, generated, reactive);
    }
  }
}

// The instrument's reactive power is negative when capacitive: its minimum is then our maximum.
void QDAnalyserDevice::SplitReactiveExtremes(int phase, bool generated, double minimum) {
  const double maximum = reactive_maxima_[generated][phase];
  PutPower(kInductive, generated, kMaximum, phase, Above0(maximum));
  PutPower(kInductive, generated, kMinimum, phase, Above0(minimum));
  PutPower(kCapacitive, generated, kMaximum, phase, Above0(-minimum));
  PutPower(kCapacitive, generated, kMinimum, phase, minimum < 0 ? Above0(-maximum) : 0);
}

void QDAnalyserDevice::PutPower(int quantity, bool generated, ValueKind kind, int phase,
                                double value) {
  powers_[static_cast<int>(kind)][quantity - kActive][generated][phase] = value;
  Put(quantity, generated, kind, phase, value);
}

void QDAnalyserDevice::SumPowers() {
  for (ValueKind kind : analyser::kKinds) {
    for (int quantity : {kActive, kCapacitive, kInductive}) {
      for (bool generated : {false, true}) {
        const auto& of = powers_[static_cast<int>(kind)][quantity - kActive][generated];
        Put(quantity, generated, kind, kTotal, of[0] + of[1] + of[2]);
      }
    }
  }
}

// Without any current the register means nothing.
void QDAnalyserDevice::DecodeApparentPower(const ModbusStation& reply, int at, ValueKind kind) {
  const auto current = [&](int phase) { return Get(kCurrent, false, kind, phase); };
  const bool flows = current(0) + current(1) + current(2) != 0;
  Put(kApparent, false, kind, kTotal, flows ? Above0(reply.SignedPair(at) * kKilo) : 0);
}

void QDAnalyserDevice::DecodeDemands(const ModbusStation& reply, int base, ValueKind kind) {
  if (const int at = base + Analyser().demand_at; reply.Has(at, 2)) {
    const double value = reply.SignedPair(at) * kKilo;
    const int phase = demand_by_phase_ || Analyser().phases == 1 ? 0 : kTotal;
    TakeDemand(phase, kind, value);
    if (kind == kInstant) negative_demand_ = value < 0;
    if (kind == kInstant && negative_demand_ && FourQuadrants()) ForgetDemand(phase);
  }
  if (const int at = base + kPhaseDemandsAt; demand_by_phase_ && reply.Has(at, 4)) {
    const bool meaningless = kind == kInstant && negative_demand_ && !FourQuadrants();
    TakeDemand(1, kind, meaningless ? 0 : reply.SignedPair(at) * kKilo);
    TakeDemand(2, kind, meaningless ? 0 : reply.SignedPair(at + 2) * kKilo);
  }
}

void QDAnalyserDevice::TakeDemand(int phase, ValueKind kind, double value) {
  const auto take = [&](int demand, double part) {
    kind == kInstant ? TakePresentDemand(demand, part, Analyser().shows_fixed_window)
                     : TakeMaximumDemand(demand, part);
  };
  take(phase, Above0(value));
  if (FourQuadrants()) take(kTotal + 1 + phase, Above0(-value));
}
