#pragma once

#include <functional>

#include "driversupport/history/std_file.h"

// Values of a quality analyser's history that are more than a number. Each of these looks at the
// header of an open file once; what it gives reads the file's current record, and answers an empty
// value where that has nothing. Channels 1 to 3 are the voltages of the phases, 4 to 6 their
// currents.
using CaptureReader = std::function<QDValue()>;

// One cycle, which is part of each record of measurements.
CaptureReader WaveformReader(const QDStdFile& file, int channel);
// The orders from 2 on, by their columns; -1 where the file lacks one.
CaptureReader SpectrumReader(const QDStdFile& file, std::vector<int> columns);

// A Jandor's events on that phase, from 1 on. With the milliseconds of a half cycle: only those
// that have the voltage of each one.
CaptureReader EventReader(const QDStdFile& file, int phase, int half_cycle = 0);

// A Kestrom's events, and the waveforms around them.
CaptureReader ExtendedEventReader(const QDStdFile& file);
CaptureReader EventWaveformReader(const QDStdFile& file, int channel);
