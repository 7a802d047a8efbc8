#pragma once

#include "driversupport/device.h"
#include "driversupport/devices/common/model_tables.h"

// How a variable's history is made of its file.
enum class Loader {
  kPlain,
  kEnergy,
  kFlicker,        // over two hours, of the short-term values
  kSpectrum,       // of the orders' own variables
  kWaveform,       // of a record
  kEvent,          // of one phase
  kEventVoltages,  // the same, with the voltage of each half cycle
  kEventWaveform,
  kExtendedEvent,
};

// Variables that follow each other, and where their history lies.
struct HistoryRun {
  static constexpr int kNoFile = -1;

  const wchar_t* first;
  const wchar_t* last;
  Loader loader;
  int file = QDDriverDevice::kFileStd;
  bool periodic = true;  // users are told the file's period
};

// A model of the quality analysers.
struct QualityModel {
  const ModelTables& tables;
  // What is in no run is plain, and in the file of measurements.
  std::span<const HistoryRun> runs;
  // The kinds of files that take turns to be fetched.
  std::span<const QDDriverDevice::FileType> files;
};

const QualityModel& JandorModel();
const QualityModel& KestromModel();

constexpr int kHighestHarmonic = 50;
