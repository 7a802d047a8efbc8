#pragma once

#include "driversupport/devices/quality/quality_analyser.h"
#include "driversupport/own_line.h"

// The quality analyser of wind farms, which is on the network itself. It keeps the waveforms around
// each event.
class QDDriverTCPDeviceKestrom : public DeviceWithLine<QDQualityAnalyser> {
  RUNTIME_CLASS_OF(QDDriverTCPDeviceKestrom, QDQualityAnalyser)

  QDDriverTCPDeviceKestrom();
  ~QDDriverTCPDeviceKestrom() override { EndLine(); }

  // False for the variables of its line.
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override {
    return QDQualityAnalyser::VariableInfo(index, info);
  }
  bool CanSetBaudRate() const override { return false; }

 private:
  bool Recognise(const AnalyserStation& reply, AnalyserOptions& options) override;
  DownloadedFile::Result Save(DownloadedFile& file) override;
};
