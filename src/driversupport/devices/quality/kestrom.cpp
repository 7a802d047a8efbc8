#include "driversupport/devices/quality/kestrom.h"

#include "driversupport/devices/quality/analyser_station.h"
#include "driversupport/devices/quality/quality_tables.h"

QDDriverTCPDeviceKestrom::QDDriverTCPDeviceKestrom()
    : DeviceWithLine(KestromModel(), QDJandorSetupFile::kKestrom) {}

bool QDDriverTCPDeviceKestrom::Recognise(const AnalyserStation& reply, AnalyserOptions&) {
  constexpr int kWindFarmBit = 2;
  return reply.Has(kOptionsE, 2) && (OptionBit(reply, kOptionsE, kWindFarmBit) || RefuseModel());
}

DownloadedFile::Result QDDriverTCPDeviceKestrom::Save(DownloadedFile& file) {
  return file.Type() == kFileEvq ? file.SaveEvqFileDownloaded() : QDQualityAnalyser::Save(file);
}
