#pragma once

#include <array>

#include "testing/simulated_line.h"

// The bus of a car park with all its devices; it goes on a line that is kUnframed.
//
//   SimulatedParkingBus bus;
//   bus.Add(SimulatedParkingBus::kSensor, 0x0104);
//   SimulatedLine line(kUnframed);
//   line.Add(bus);
//   line.OpenTcp();
//   bus.Sensor(0x0104)->occupied = true;
class SimulatedParkingBus : public SimulatedUnit {
 public:
  enum Kind { kSensor, kDisplay, kMultiDisplay, kModule };

  struct Device {
    Kind kind = kSensor;
    int address = 0;
    int model = 0, firmware = 16;  // Add gives the model that can do most
    bool silent = false;           // it neither hears nor answers
    int baud = 19200;              // only noted
    int brightness = 250;

    // A sensor.
    bool occupied = false;
    int lamp = 0;  // the last of the commands 25 to 27
    int height_code = 11;
    bool refuses_height = false;

    // A display: its digits; those of a multi-display slot by slot, each behind its symbol's byte.
    std::string shown;
    int refresh = 5;

    // A module. `pulses` are all since ever; on the bus it tells those that it has not told yet.
    int inputs = 0, outputs = 0;
    bool both_ways = false, direction = true;
    std::array<uint32_t, 8> pulses{}, told{};

    // By command: how often it came, and its last data.
    std::map<int, int> heard;
    std::map<int, Bytes> data;
  };

  // A device that nobody else reads or changes until the end of the statement.
  class Held {
   public:
    Held(std::unique_lock<std::recursive_mutex> lock, Device& device)
        : lock_(std::move(lock)), device_(device) {}
    Device* operator->() const { return &device_; }

   private:
    std::unique_lock<std::recursive_mutex> lock_;
    Device& device_;
  };

  SimulatedParkingBus() : SimulatedUnit(0) {}

  // At any time. Sensors have addresses of their own; the others share those below 256.
  Held Add(Kind kind, int address);
  // One that was added. Copy a text before an assertion looks at it for long.
  Held Sensor(int address) { return Hold(sensors_, address); }
  Held Display(int address) { return Hold(others_, address); }
  Held Module(int address) { return Hold(others_, address); }
  // What moves cars before each request; added before the line opens.
  void AddTraffic(std::function<void()> move) { traffic_.push_back(std::move(move)); }

  // The requests since the last call, at most the first thousand characters, as address, command
  // and data in hexadecimal: "260:16 7:65=01FA".
  std::string TakeRequests();

  Bytes Answer(const Bytes& frame) override;

 private:
  friend class SimulatedParkingController;
  using Devices = std::map<int, Device>;

  Held Hold(Devices& devices, int address);
  // The data of the reply; nothing when there is no reply.
  std::optional<Bytes> Tell(Devices& devices, int address, int command, const Bytes& data);

  std::vector<std::function<void()>> traffic_;
  std::recursive_mutex devices_mutex_;  // guards all below
  Devices sensors_, others_;
  std::string requests_;
};

// The controller in front of such a bus, on a UDP line that is kUnframed. It knows the devices of
// the set-up that it was sent.
class SimulatedParkingController : public SimulatedUnit {
 public:
  explicit SimulatedParkingController(SimulatedParkingBus& bus) : SimulatedUnit(0), bus_(bus) {}

  Bytes Setup();
  // The datagrams of that command, at most the first hundred.
  std::vector<Bytes> Heard(int command);
  // Sees each reply before it is sent.
  void Spoil(std::function<void(Bytes& reply)> spoil);

  Bytes Answer(const Bytes& datagram) override;

 private:
  using Device = SimulatedParkingBus::Device;

  std::optional<Bytes> Serve(int command, const Bytes& data);
  void TakeSetup();
  Bytes States(int kind, size_t first);
  Bytes TellSensors(int address, int command, const Bytes& data);
  Bytes SetOutput(int address, int output, bool on);
  // Null when it does not answer.
  static Device* Alive(SimulatedParkingBus::Devices& devices, int address);

  SimulatedParkingBus& bus_;
  // Guarded by the mutex of the bus.
  Bytes setup_, coming_;
  // Sensors, modules, displays; each with its addresses.
  std::array<std::vector<std::vector<int>>, 3> known_;
  std::map<int, std::vector<Bytes>> heard_;
  std::function<void(Bytes& reply)> spoil_;
};
