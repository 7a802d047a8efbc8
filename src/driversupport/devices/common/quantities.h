#pragma once

#include "driversupport/devices/common/device_model.h"
#include "driversupport/history/std_format.h"

// The rows of what analysers measure, as most of them have it. A model takes them as they are, or
// says what differs: kActivePower.PhasesStored().
namespace quantity {

constexpr uint32_t kLive = 0x14, kLogged = 0x74, kByTariff = 0x76, kAtEnds = 0x60;
// Of what has values in the history only.
constexpr uint32_t kStoredOnly = kAtEnds, kStoredByTariff = 0x62;
constexpr SampleModes kSeries = {kSampleSamples, 0, 0};

struct Row : VariableRow {
 private:
  template <typename Member>
  constexpr Row With(Member VariableRow::*member, Member value) const {
    Row row = *this;
    row.*member = value;
    return row;
  }

 public:
  constexpr Row Of(Phases other) const { return With(&Row::phases, other); }
  // The value of the three phases alone.
  constexpr Row Total() const { return Of(Phases::kTotal).Codes({std_codes[3]}); }
  constexpr Row Named(const wchar_t* other, const char* other_title) const {
    return With(&Row::name, other).With(&Row::title, other_title);
  }
  constexpr Row Samples(SampleModes modes) const { return With(&Row::samples, modes); }
  constexpr Row Factor(int factor) const { return With(&Row::units_factor, factor); }
  constexpr Row Decimals(int as_read, int shown) const {
    return With(&Row::decimals, as_read).With(&Row::user_decimals, shown);
  }
  constexpr Row Flags(uint32_t other) const { return With(&Row::flags, other); }
  constexpr Row Class(VariableClass other) const { return With(&Row::variable_class, other); }

  constexpr Row Codes(std::array<uint16_t, 8> codes) const { return With(&Row::std_codes, codes); }
  constexpr Row CodeStep(int step) const { return With(&Row::std_code_step, step); }
  constexpr Row ExtremeCodeStep(int step) const { return With(&Row::extreme_code_step, step); }
  constexpr Row StoredAs(uint16_t type) const { return With(&Row::std_type, type); }
  constexpr Row Unstored() const { return StoredAs(kNotStored); }
  constexpr Row PhasesStored() const {
    return Codes({std_codes[0], std_codes[1], std_codes[2], kNoCode});
  }
  constexpr Row TotalStored() const { return Codes({kNoCode, kNoCode, kNoCode, std_codes[3]}); }
};

// Stored as unsigned 32 bits, and shown with one decimal. What an instrument tells with a sign is
// stored with one: kActivePower.StoredAs(kStdSigned32).
constexpr Row Measured(const wchar_t* name, Phases phases, const char* title, int units, int factor,
                       int decimals, std::array<uint16_t, 8> codes) {
  return {{name, phases, title, kMean, units, factor, decimals, 1, kLogged, 0x1000, codes}};
}
constexpr Row Power(const wchar_t* name, const char* title, int units,
                    std::array<uint16_t, 8> codes) {
  return Measured(name, Phases::kL123Total, title, units, 3, 3, codes);
}
constexpr Row PowerFactor(const wchar_t* name, const char* title, std::array<uint16_t, 8> codes) {
  return Measured(name, Phases::kL123Total, title, kUnitsPowerFactor, 0, 2, codes)
      .Samples(kMeanPowerFactor)
      .Decimals(2, 2)
      .StoredAs(0x0000);
}
constexpr Row Energy(const wchar_t* name, const char* title, int units, uint16_t code) {
  return Measured(name, Phases::kNone, title, units, 3, 3, {code})
      .Samples(kCounted)
      .Flags(kByTariff);
}
// Offered for events and screens only.
constexpr Row State(const wchar_t* name, const char* title, int units = kUnitsNone) {
  return {{name, Phases::kNone, title, kLastOne, units, 0, 0, -1, kLive}};
}

// Values of the moment, and their extremes

constexpr Row kVoltage =
    Measured(L"V$*", Phases::kL123, "157/158/159 p", kUnitsVolt, 0, 1, {4, 5, 6, 7});
constexpr Row kLineVoltage = kVoltage.Of(Phases::kLines).Codes({0, 1, 2, 3});
constexpr Row kCurrent =
    Measured(L"A$*", Phases::kL123Total, "160/161/162 p", kUnitsAmpere, 0, 3, {8, 9, 10, 11});
constexpr Row kNeutralCurrent =
    Measured(L"AN$", Phases::kNone, "169/170/171", kUnitsAmpere, 0, 3, {59});
constexpr Row kFrequency =
    Measured(L"HZ$", Phases::kNone, "135/151/152", kUnitsHertz, 0, 1, {44}).StoredAs(0x5000);
constexpr Row kVoltageDistortion =
    Measured(L"DV$*", Phases::kL123, "923/925/927 p", kUnitsPercent, 0, 1, {52, 53, 54})
        .StoredAs(0x5000);
constexpr Row kCurrentDistortion =
    kVoltageDistortion.Named(L"DA$*", "924/926/928 p").Codes({1012, 1013, 1014});

constexpr Row kApparentPower =
    Power(L"VA$*", "139/140/141 p", kUnitsVoltAmpere, {1009, 1010, 1011, 45});
constexpr Row kActivePower = Power(L"AP$*", "148/149/150 p", kUnitsWatt, {12, 14, 16, 18});
constexpr Row kCapacitivePower =
    Power(L"CP$*", "142/143/144 p", kUnitsVarCapacitive, {28, 30, 32, 34});
constexpr Row kInductivePower =
    Power(L"IP$*", "145/146/147 p", kUnitsVarInductive, {20, 22, 24, 26});
constexpr Row kPowerFactor = PowerFactor(L"PF$*", "163/164/165 p", {36, 38, 40, 42});
constexpr Row kCosine = PowerFactor(L"COS$*", "33014/33012/33013 p", {1030, 1031, 1032, 1033});

// The powers and their factors while power is generated.
constexpr Row kGeneratedApparentPower =
    Power(L"NVA$*", "139/140/141 p -", kUnitsVoltAmpere, {1019, 1020, 1021, 1022});
constexpr Row kGeneratedActivePower =
    Power(L"NAP$*", "148/149/150 p -", kUnitsWatt, {13, 15, 17, 19});
constexpr Row kGeneratedCapacitivePower =
    Power(L"NCP$*", "142/143/144 p -", kUnitsVarCapacitive, {29, 31, 33, 35});
constexpr Row kGeneratedInductivePower =
    Power(L"NIP$*", "145/146/147 p -", kUnitsVarInductive, {21, 23, 25, 27});
constexpr Row kGeneratedPowerFactor = PowerFactor(L"NPF$*", "163/164/165 p -", {37, 39, 41, 43});
constexpr Row kGeneratedCosine =
    PowerFactor(L"NCOS$*", "33014/33012/33013 p -", {1034, 1035, 1036, 1037});

// Energies and demand

constexpr Row kActiveEnergy = Energy(L"AE", "166", kUnitsWattHour, 46);
constexpr Row kCapacitiveEnergy = Energy(L"CE", "168", kUnitsVarHourCapacitive, 50);
constexpr Row kInductiveEnergy = Energy(L"IE", "167", kUnitsVarHourInductive, 48);
constexpr Row kGeneratedActiveEnergy = Energy(L"NAE", "207", kUnitsWattHour, 47);
constexpr Row kGeneratedCapacitiveEnergy = Energy(L"NCE", "213", kUnitsVarHourCapacitive, 51);
constexpr Row kGeneratedInductiveEnergy = Energy(L"NIE", "210", kUnitsVarHourInductive, 49);
inline constexpr VariableRow kEnergies[] = {kActiveEnergy, kCapacitiveEnergy, kInductiveEnergy};

// What the counters read at one end of a period.
constexpr VariableGroup AtEnd(std::span<const VariableRow> counters, ValueKind end, int tariffs = 0,
                              int user_decimals = 3) {
  return {counters, end, tariffs > 0 ? 1 : 0, tariffs, false, kAtEnds, user_decimals};
}

// The demand of the present window, and its maximum. One of the two is stored.
constexpr Row kStoredDemand = Power(L"MDI*", "32329 p", kUnitsWatt, {817, 818, 819, 820})
                                  .Samples(kMaximumOnly)
                                  .Flags(kByTariff);
constexpr Row kLiveDemand = kStoredDemand.Unstored().Flags(kLive);
inline constexpr VariableRow kDemandsStoringPresent[] = {
    kStoredDemand.Class(VariableClass::kMaxDemand), kLiveDemand.Named(L"MDMX*", "271 p")};
constexpr Row kPresentDemand =
    kLiveDemand.Named(L"MDI*", "32329 p").Class(VariableClass::kMaxDemand);
constexpr Row kStoredMaximumDemand = kStoredDemand.Named(L"MDMX*", "271 p");

// Harmonics

// The first order in volts and amperes, the others (from 2 on) as shares of it. Files have one
// exponent for all orders, tenths: as whole numbers the first would lose its other digits.
constexpr Row kFundamentalVoltage =
    Measured(L"ARM1V*", Phases::kL123, "818 p", kUnitsVolt, 0, 3, {500, 550, 600})
        .StoredAs(kStdDouble);
constexpr Row kFundamentalCurrent =
    Measured(L"ARM1A*", Phases::kL123, "819 p", kUnitsAmpere, 0, 3, {650, 700, 750})
        .StoredAs(kStdDouble);
constexpr Row kVoltageHarmonic =
    Measured(L"ARM#V*", Phases::kL123, "813# p", kUnitsPercent, 0, 3, {501, 551, 601});
constexpr Row kCurrentHarmonic =
    Measured(L"ARM#A*", Phases::kL123, "814# p", kUnitsPercent, 0, 3, {651, 701, 751});
constexpr Row kCurrentSpectrum = {
    {L"ARMA*", Phases::kL123, "809 p", kSeries, kUnitsPercent, 0, 2, 1, kFlagHarmonics}};
constexpr Row kVoltageSpectrum = kCurrentSpectrum.Named(L"ARMV*", "808 p");

// A group of one row, for a run of numbers.
template <const Row& row>
constexpr VariableGroup Run(int first = 0, int last = 0) {
  return {std::span<const VariableRow>(&static_cast<const VariableRow&>(row), 1),
          ValueKind::kInstant, first, last};
}

// Inputs and outputs

constexpr Row kDigitalInput = State(L"DI#", "572#").Samples(kMean);
constexpr Row kDigitalOutput =
    State(L"DO#", "573#").Samples(kMean).Flags(kLive | kFlagForcible).Class(VariableClass::kOutput);

// History

// Voltages in tenths, currents in thousandths.
inline constexpr StdHeader kUsualHeader[] = {
    {0x5000, 310, kSavePeriod}, {0x2000, 320, -1}, {0x2000, 321, -3}};
// The header of models whose distortion is always THD.
inline constexpr StdHeader kThdHeader[] = {{0x5000, 310, kSavePeriod}, {0x2000, 320, -1},
                                           {0x2000, 321, -3},          {0x2000, 307, 0},
                                           {0x2000, 392, 1},           {0x2000, 393, -3}};
// The header of meters without a distortion.
inline constexpr StdHeader kMeterHeader[] = {{0x5000, 310, kSavePeriod},
                                             {0x2000, 320, -1},
                                             {0x2000, 321, -3},
                                             {0x2000, 392, 1},
                                             {0x2000, 393, -3}};

// Of counters that end at 999,999,999: they may be those of a large plant.
constexpr CounterRange NineDigits(const wchar_t* variables) {
  return {variables, 999'999'999, 979'999'999.02, 1, 10 * kEnergyAnHour};
}
// Of counters that count watt-hours in 32 bits.
constexpr CounterRange WattHours(const wchar_t* variables, double top = 999'999.999) {
  return {variables, top, 0.98 * top, 0.001};
}

// Of each phase: the apparent power that its file lacks.
constexpr Computed kApparentPowers = {
    L"VA$#", Rule::kApparent, {L"V$#", L"A$#", L"AP$#"}, {L"CP$#", L"IP$#"}};

}  // namespace quantity
