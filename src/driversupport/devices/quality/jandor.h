#pragma once

#include "driversupport/container.h"
#include "driversupport/devices/quality/quality_analyser.h"
#include "support/driver_types.h"

// The quality analysers Jandoral, which measures voltages and currents, and Jandorin, which
// measures voltages alone.
class QDDriverDeviceJandor : public QDQualityAnalyser {
  RUNTIME_CLASS_OF(QDDriverDeviceJandor, QDQualityAnalyser)

  enum Kind { kJandoral = 0, kJandorin = 1 };
  explicit QDDriverDeviceJandor(int kind = kJandoral);

  const wchar_t* Class() const override;
  int DriverType() const { return kind_; }
  // A speed only over a serial line.
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  bool HasWaveForm() const { return Options().wave_form; }
  bool HasMultiFlicker() const { return Options().multi_flicker; }
  bool HasZABFile() const { return Options().energy_file; }
  // No option tells of the weekly statistics, so they are never fetched.
  bool HasSTPFile() const { return false; }

 private:
  bool Recognise(const AnalyserStation& reply, AnalyserOptions& options) override;
  void UseOptions(const AnalyserOptions& options) override;
  void UseSetup(const QDJandorSetupFile& setup) override;
  void DecodeValues(const AnalyserStation& reply) override;
  bool HasInputs() const;

  const int kind_;
};

// An analyser of either kind with a line of its own.
class QDDriverContainerJandorRS : public QDDriverContainer<QDDriverDeviceJandor> {
 public:
  explicit QDDriverContainerJandorRS(int kind = QDDriverDeviceJandor::kJandoral);
  ~QDDriverContainerJandorRS() override { EndLine(); }
};
class QDDriverContainerJandorTCP : public QDDriverContainer<QDDriverDeviceJandor> {
 public:
  explicit QDDriverContainerJandorTCP(int kind = QDDriverDeviceJandor::kJandoral);
  ~QDDriverContainerJandorTCP() override { EndLine(); }
};
