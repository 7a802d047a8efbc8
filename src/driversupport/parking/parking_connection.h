#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "driversupport/connections/driver_connection_sockets.h"

class QDParkingConnectionTransaction;
class QDParkingDevice;

// The connection to the controller of a car park, which polls its bus itself and is asked in
// datagrams. The devices send their frames as on a bus: those that ask for a state are answered
// from what the controller told at the pass's begin, the others become its commands.
//
// Before the first pass the controller is sent the set-up, which tells it its devices.
class QDDriverConnectionParking : public QDSocketConnection {
  RUNTIME_CLASS_OF(QDDriverConnectionParking, QDDriverConnection)

  QDDriverConnectionParking();
  ~QDDriverConnectionParking() override;

  // Takes only sensors, displays of one number and modules.
  void Add(QDDriver* child) override;
  void Remove(QDDriver* child) override;
  // Also "parkId".
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  DWORD ParkingId() const { return parking_id_; }
  // The polling thread. Whether the controller has told the modules' states in this pass.
  bool HasNewModules() const { return has_new_modules_; }

  bool Start() override;
  void DoWork() override;
  // Always waits. A frame that the controller does not answer, or has no command for, stays busy.
  void DoTransaction(QDDeviceTransaction& transaction, bool wait_reply) override;
  // The controller has waited for them.
  std::chrono::milliseconds Patience() const override { return {}; }
  // One exchange with the controller.
  virtual void DoParkingTransaction(QDParkingConnectionTransaction& transaction);

 private:
  using Bytes = std::vector<BYTE>;
  // By the controller's numbers.
  enum Kind { kSensors, kModules, kDisplays, kKinds };
  struct Entry {
    QDParkingDevice* device;
    // What the controller last told behind the address; empty while the device is offline.
    Bytes status;
  };
  class Frame;

  static std::optional<Kind> KindOf(const QDDriver& driver);
  Entry* Find(Kind kind, int address);
  void SetAllOffline();

  // The data of the controller's reply, which has at least so many bytes; nothing when all
  // attempts fail.
  std::optional<Bytes> Ask(int command, std::span<const BYTE> data, size_t least, int attempts = 3);
  // Asks as the next request of the count.
  std::optional<Bytes> AskNext(int command, std::span<const BYTE> data = {}, size_t least = 0);

  Bytes GenerateParkingSetup();
  bool SendSetup();
  void WaitForRestart();
  bool ReceiveStatusDevices();
  bool TakeStatus(Kind kind, std::span<const BYTE> reply);

  void AnswerSensor(Frame& frame, const Entry& sensor);
  void AnswerDisplay(Frame& frame, const Entry& display);
  void AnswerModule(Frame& frame, const Entry& module);
  void AnswerIdentity(Frame& frame, BYTE kind_bit);
  void AnswerOrder(Frame& frame, int command, const Bytes& data);
  void AnswerOutputs(Frame& frame, const Entry& module);
  void PassOn(Frame& frame);

  DWORD parking_id_;
  // The rest belongs to the polling thread.
  std::array<std::vector<Entry>, kKinds> entries_;
  DWORD requests_ = 0;
  bool setup_pending_ = true;
  bool has_new_modules_ = false;
  bool has_told_of_all_ = false;  // the controller did, in some pass
  int failures_ = 0;              // passes in a row that the controller has failed
};
