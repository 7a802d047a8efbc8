#include "driversupport/devices/quality/file_header.h"

#include "tools/numbers.h"

namespace {

// Those of the phases follow each other.
enum HeaderCode {
  kNominalVoltage = 301,
  kMainsFrequency = 302,  // tenths
  kPrimaryVoltage = 316,
  kSecondaryVoltage = 317,
  kPrimaryCurrent = 318,
  kSecondaryCurrent = 319,
  kVoltageExponent = 320,
  kCurrentExponent = 321,
  kSquaredNominals = 363,
  kVoltageScales = 367,
  kOtherVoltageScales = 370,
  kCurrentScales = 373,
  kSecondCurrentScale = 376,
  kSecondaryVoltageTenths = 377,
  kNominals = 386,
  kVoltageSampleExponent = 467,
  kCurrentSampleExponent = 468,
};
constexpr int kPhases = 3;

double OrOne(std::optional<double> value) { return value.value_or(0) != 0 ? *value : 1; }

double Hertz(std::optional<double> tenths) { return tenths.value_or(0) > 0 ? *tenths / 10 : 50; }

double Exponents(const QDStdFile& file, int first, int second) {
  return std::pow(10.0, HeaderValue(file, first).value_or(0)) *
         std::pow(10.0, HeaderValue(file, second).value_or(0));
}

double CurrentRatio(const QDStdFile& file) {
  const std::optional<double> primary = HeaderValue(file, kPrimaryCurrent);
  return primary ? OrOne(primary) / OrOne(HeaderValue(file, kSecondaryCurrent)) : 1;
}

std::optional<double> VoltageFactor(const QDStdFile& file, int phase) {
  if (phase < 1 || phase > kPhases) return {};
  std::optional<double> scale = HeaderValue(file, kVoltageScales + phase - 1);
  if (!scale) scale = HeaderValue(file, kOtherVoltageScales + phase - 1);
  if (!scale) return {};
  return *scale * (Exponents(file, kVoltageSampleExponent, kVoltageExponent) * VoltageRatio(file));
}

}  // namespace

std::optional<double> HeaderValue(const QDStdFile& file, int code) {
  const int index = file.HdrStdCode2HdrIndex(static_cast<uint16_t>(code));
  return index < 0 ? std::nullopt : std::optional(file.HdrVariable(index).value.Numeric());
}

std::optional<double> RecordValue(const QDStdFile& file, int code) {
  const int column = file.StdCode2VarIndex(static_cast<uint16_t>(code));
  return column < 0 ? std::nullopt : std::optional(file.VarValue(column));
}

double ScaledHeaderValue(const QDStdFile& file, int code, int exponent_code, int usual_exponent) {
  return HeaderValue(file, code).value_or(0) *
         std::pow(10.0, HeaderValue(file, exponent_code).value_or(usual_exponent));
}

double VoltageRatio(const QDStdFile& file) {
  const std::optional<double> primary = HeaderValue(file, kPrimaryVoltage);
  if (!primary) return 1;
  const std::optional<double> tenths = HeaderValue(file, kSecondaryVoltageTenths);
  return OrOne(primary) / OrOne(tenths ? *tenths / 10 : HeaderValue(file, kSecondaryVoltage));
}

double SecondaryNominalVoltage(const QDStdFile& file) {
  return ScaledHeaderValue(file, kNominalVoltage, kVoltageExponent, -2);
}

double GetWaveformVoltageFactor(const QDStdFile& file, int phase) {
  return VoltageFactor(file, phase).value_or(1);
}

double ChannelFactor(const QDStdFile& file, int channel) {
  if (channel <= kPhases) return GetWaveformVoltageFactor(file, channel);
  const int phase = channel - kPhases;
  std::optional<double> scale = phase == 2 ? HeaderValue(file, kSecondCurrentScale) : std::nullopt;
  if (!scale) scale = HeaderValue(file, kCurrentScales + phase - 1);
  if (!scale) return 1;
  return *scale * Exponents(file, kCurrentSampleExponent, kCurrentExponent) * CurrentRatio(file);
}

std::optional<double> NominalOfEvents(const QDStdFile& file, int phase, bool& squared) {
  const std::optional<double> square = HeaderValue(file, kSquaredNominals + phase - 1);
  squared = square.has_value();
  return squared ? square : HeaderValue(file, kNominals + phase - 1);
}

double GetNominalVoltage(const QDStdFile& file, int phase) {
  constexpr double kMostDecimals = 9;
  const std::optional<double> factor = VoltageFactor(file, phase);
  bool squared = false;
  const std::optional<double> nominal = NominalOfEvents(file, phase, squared);
  if (!factor || !nominal) return 1;
  const double decimals = -HeaderValue(file, kVoltageExponent).value_or(-1);
  return DCeil((squared ? std::sqrt(std::max(*nominal, 0.0)) : *nominal) * *factor,
               static_cast<int>(Whole(std::clamp(decimals, -kMostDecimals, kMostDecimals))));
}

double MainsFrequency(const QDStdFile& file) { return Hertz(HeaderValue(file, kMainsFrequency)); }
double RecordFrequency(const QDStdFile& file) { return Hertz(RecordValue(file, kEventFrequency)); }

const QDStdFile::QDStdExtraValueSamples* RecordWaveforms(const QDStdFile& file) {
  return dynamic_cast<const QDStdFile::QDStdExtraValueSamples*>(file.ExtraValues());
}

int64_t Whole(double number) { return std::abs(number) < 1e18 ? static_cast<int64_t>(number) : 0; }

QDDateTime Later(const QDDateTime& time, double milliseconds) {
  constexpr double kLongest = 2e9;
  const int64_t microseconds = Whole(std::clamp(milliseconds, -kLongest, kLongest) * 1000);
  return time + QDDateTimeSpan(0, 0, 0, 0, static_cast<int>(microseconds / 1000),
                               static_cast<int>(microseconds % 1000));
}
