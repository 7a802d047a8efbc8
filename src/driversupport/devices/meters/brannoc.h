#pragma once

#include "driversupport/devices/common/model_device.h"

// Concentrator of analog inputs: eight currents, a voltage and eight digital inputs of its own, as
// module 0, and the same of each slave module, whose variables begin "M01" and so on.
class QDDriverDeviceBrannoc : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceBrannoc, QDModelDevice)

  static constexpr int kMostSlaves = 31;

  QDDriverDeviceBrannoc();

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return false; }
  // There is nothing to change.
  bool SetupDeviceCommunications(QDDriverConnection&, int, int) override { return true; }

  // The most there can be, until it is identified. Any thread.
  int SlavesNumber() const { return slaves_; }
  // Makes the document anew: "deviceCfg" with "information" (id, description, stNum, model,
  // version) and "transformationRelation" (primaryCurrent, secondaryCurrent). From any thread but
  // the polling one: waits behind a progress dialog.
  bool GetDeviceCfg(XmlDocument& cfg);

 protected:
  bool SkipsBlock(int block) const override { return block > slaves_; }
  void DecodeMore(int block, const ModbusStation& reply) override;
  double StoredValue(int index, CVariable& variable) const override;
  int StoredColumn(const QDStdFile& file, int index) const override;
  bool OpenMonth(QDStdFile& file, const QDDateTime& time) override;
  RecordColumn OwnColumn(QDStdFile& file, int index) const override;

 private:
  bool ReadCfg(QDDriverConnection& connection, QDProgress& progress, XmlNode& cfg);

  std::atomic<int> slaves_{kMostSlaves};
};
