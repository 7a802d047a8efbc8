#pragma once

#include <optional>

#include "driversupport/history/std_file.h"

// What the header and the current record of a quality analyser's file tell, beyond plain values.
// Phases count from 1.

// The storage codes of the records of events.
enum EventCode : uint16_t {
  kEventFrequency = 343,  // tenths of a hertz, which are the half cycles of five seconds
  kDurationHalfCycles = 344,
  kStartHalfCycle = 362,  // within its second
  // What a Kestrom's monthly file has in place of the last two.
  kStartMilliseconds = kStdMicroseconds,
  kDurationMilliseconds = 977,
};

// Empty when the file lacks the code.
std::optional<double> HeaderValue(const QDStdFile& file, int code);
std::optional<double> RecordValue(const QDStdFile& file, int code);
// A header value times ten to the power of another; 0 without the first.
double ScaledHeaderValue(const QDStdFile& file, int code, int exponent_code, int usual_exponent);

// Of the voltage transformers; 1 without them.
double VoltageRatio(const QDStdFile& file);
// In volts at the analyser's terminals; 0 when the file doesn't tell.
double SecondaryNominalVoltage(const QDStdFile& file);
// From a sample to volts or amperes. Channels 1 to 3 are the voltages, 4 to 6 the currents.
double GetWaveformVoltageFactor(const QDStdFile& file, int phase);
double ChannelFactor(const QDStdFile& file, int channel);
// In volts, rounded up to the file's decimals.
double GetNominalVoltage(const QDStdFile& file, int phase);
// In the units of the events' values, which may be squares; empty when the file doesn't tell.
std::optional<double> NominalOfEvents(const QDStdFile& file, int phase, bool& squared);

// In hertz: that of the mains, and that at the time of the current event. 50 where the file says 0
// or nothing.
double MainsFrequency(const QDStdFile& file);
double RecordFrequency(const QDStdFile& file);
// Those around the current event, or null.
const QDStdFile::QDStdExtraValueSamples* RecordWaveforms(const QDStdFile& file);

// A number from a file without its fraction; 0 when it is out of range.
int64_t Whole(double number);
// A time so many milliseconds later, to the microsecond; some weeks at most.
QDDateTime Later(const QDDateTime& time, double milliseconds);
