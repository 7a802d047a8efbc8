#pragma once

#include <functional>
#include <vector>

#include "driversupport/device.h"
#include "driversupport/parking/bus_station.h"

class ModelTables;

// A device on the bus of a car park: a sensor, a display or a module. It works on any connection;
// that of a car park's controller answers its frames in the bus's place.
//
// The document of its set-up always has "information", with "name", "description", "stNum" (in
// hexadecimal), "model" and "version" ("1.4"); each model tells what else.
class QDParkingDevice : public QDDriverDevice {
  RUNTIME_CLASS_OF(QDParkingDevice, QDDriverDevice)

  // Of the brightness byte, which set-up documents carry. The variable BRIGHT is a percentage.
  static constexpr int kLeastBrightness = 10, kMostBrightness = 250;
  // Model and firmware until the device was identified.
  static constexpr int kUnknown = -1;

  const wchar_t* Class() const override;
  bool Start() override;
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  // Only the speed can be changed: false for another station than its own.
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;
  bool CanBaudRateCommunicate(int baud) override;

  // Any thread.
  int Model() const { return model_; }
  int Firmware() const { return firmware_; }  // in tenths

  // From any thread but the polling one: both wait behind a progress dialog. False while the
  // connection is not open or the device starts, and for a document that the model refuses.
  bool GetDeviceCfg(QDDeviceCfg& cfg);
  virtual bool SetDeviceCfg(const QDDeviceCfg& cfg) = 0;

  // Appends what a car park's controller must know of the device; gives how many bytes that is.
  virtual int GenerateParkingSetup(std::vector<BYTE>& out);

 protected:
  struct KnownModel {
    int code;
    const wchar_t* name;  // null: that of the driver's type
  };
  struct Family {
    const ModelTables& tables;
    BusStation::Width width;
    std::span<const KnownModel> models;
    int read_steps;  // of the progress of GetDeviceCfg
  };
  // One attempt at the set-up, on the polling thread.
  using CfgAttempt = std::function<bool(QDDriverConnection& connection, QDProgress& progress)>;

  explicit QDParkingDevice(const Family& family);

  // What a model says by code; on the polling thread.

  // Whether what a probe learns counts as the device's model.
  virtual bool KeepsProbedModel() const { return true; }
  // One of the family's models has answered: finds out what it can do. False counts as a failure.
  virtual bool Identified(QDDriverConnection& connection);
  // Whether it knows more than 4800 baud.
  virtual bool KnowsFastRates() const { return CanSetBaudRate(); }
  // One attempt at what the model has beyond "information".
  virtual bool ReadDeviceCfg(BusStation& station, int model, int firmware, XmlNode& root,
                             QDProgress& progress) = 0;
  // The addresses that get what the device is told: its own first.
  virtual std::vector<int> Addresses(const QDDriverConnection& connection);

  // Steps that models share.

  BusStation Station(QDDriverConnection& connection) const { return Station(connection, StNum()); }
  BusStation Station(QDDriverConnection& connection, int address) const {
    return {connection, address, family_.width};
  }
  // Calls `send` for each of Addresses, until one fails.
  bool SendToAll(QDDriverConnection& connection, const std::function<bool(BusStation&)>& send);
  // Sends a forced BRIGHT, and settles it.
  bool ForceBrightness(QDDriverConnection& connection, const ForcedValue& forced);
  // A value that was sent becomes the variable's; another is asked for again. Gives `sent`.
  bool Settle(const ForcedValue& forced, bool sent);
  // All was polled. Gives what Work answers.
  int CompletePass();
  // Has the polling thread write the set-up, in `request_tries_` attempts.
  bool RequestWrite(int steps, const CfgAttempt& attempt);

  void SetNumber(int index, double value);
  double Number(int index) const;
  void AskToForce(int index, double value);

  static bool IsBehindController(const QDDriverConnection& connection);
  // Reads the node "brightness" into the document.
  static bool ReadBrightness(BusStation& station, XmlNode& root);
  // The "value" of that node of the document, -1 without one.
  static int CfgValue(const QDDeviceCfg& cfg, const wchar_t* node);
  static bool IsBrightness(int byte) { return byte >= kLeastBrightness && byte <= kMostBrightness; }

 private:
  const KnownModel* FindModel(int code) const;
  bool ReadInformation(BusStation& station, XmlNode& root, QDProgress& progress);
  bool Attempts(int steps, QDDriverConnection& connection, QDProgress& progress,
                const CfgAttempt& attempt);

  const Family family_;
  std::atomic<int> model_{kUnknown};
  std::atomic<int> firmware_{kUnknown};
};

// A value without its fraction. One that no int holds gives the nearest, what is no number 0.
int Truncated(double value);
