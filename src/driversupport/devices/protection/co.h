#pragma once

#include "driversupport/devices/common/model_device.h"

// Controller of up to 255 sensors of carbon monoxide. Variables and files hold degrees Celsius;
// what is handed out is in the unit that the user chose. Each sensor has a history file of its own.
class QDDriverDeviceCO : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceCO, QDModelDevice)

  QDDriverDeviceCO();

  bool ReadLast(unsigned index, QDValue& last, bool& is_present) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  // The "Factor" of the unit "TI": 0 Celsius, 1 Fahrenheit.
  void UpdateUserUnits(const XmlNode& node) override;
  // The sensors in two groups. The first is false unless all of them are at rest.
  bool getTreeStatusXml(QDString& out) override;
  bool getTreeStatusInfoXml(QDString& out) override;

  // The sensors of the last month that was stored have a history while it is silent.
  bool Start() override;
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return false; }
  // Tells everybody on the line; nobody answers, so it is always true.
  bool SetupStnumFromSerialNumber(QDDriverConnection& connection, int station,
                                  uint32_t serial_number, int);

  using QDModelDevice::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  void DoOneHzCall(const QDDateTime& now) override;
  // Its values are in the file of sensor 0.
  void FileName(QDWString& out, const QDDateTime& date, int type) const override;

  // What identification has found. Any thread.
  bool HasAnalogicSensors() const { return analogue_count_ > 0; }
  bool HasConventionalSensors() const { return conventional_count_ > 0; }
  std::vector<int> SensorsOfKind(bool conventional) const;  // their numbers, rising

  // From any thread but the polling one. Reading fills the element "information". Writing takes the
  // "value" of "levelAlarm", "levelExt2", "levelExt1" (1 to 300) and "mode" (0 to 3), and sends
  // nothing unless all four are in range. Only the last one waits without a progress dialog.
  bool GetDeviceCfg(QDDeviceCfg& cfg);
  bool SetDeviceCfg(QDDeviceCfg& cfg);
  bool ServiceWriteCfg(QDDeviceCfg& cfg);

 protected:
  void WriteForcedOutputs(QDDriverConnection& connection) override;
  bool SkipsBlock(int block) const override { return BlockCount(block) <= 0; }
  int BlockCount(int block) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  RecordColumn OwnColumn(QDStdFile& file, int index) const override;

 private:
  double InUsersUnit(int index, double value) const;
  void SetTemperatureUnit(bool fahrenheit);
  void DecodeGeneral(const ModbusStation& reply);
  void DecodeSensor(const ModbusStation& reply, int at);
  bool WriteSettings(QDDriverConnection& connection, QDProgress& progress,
                     const std::vector<uint16_t>& values);
  bool IsPresent(int sensor) const;

  // The sensor's values of that month; sensor 0 is the controller itself.
  QDWString SensorFile(const QDDateTime& date, int sensor) const;
  // Its path by the sensor's " 001"; " ???" gives a pattern for all of them.
  QDWString SensorFiles(const QDDateTime& date, const wchar_t* number) const;
  // The stored variables of the sensor's file.
  std::vector<int> Columns(int sensor) const;
  bool StoreRecordOf(int sensor, const QDDateTime& date);
  bool LoadSensor(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                  const wchar_t* path, int sensor) const;

  int entries_ = 0;  // of the sensors' table; the polling thread's
  std::atomic<int> analogue_count_{0}, conventional_count_{0};
  std::atomic<bool> fahrenheit_{false};
};
