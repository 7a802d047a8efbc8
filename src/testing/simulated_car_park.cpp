#include "testing/simulated_car_park.h"

#include <algorithm>
#include <cstdio>
#include <numeric>
#include <utility>

// Written from the protocols' descriptions and sharing nothing with the drivers.

namespace {

using Bus = SimulatedParkingBus;

uint8_t Byte(int64_t value) { return static_cast<uint8_t>(value); }
int Word(const Bytes& bytes, size_t at) { return bytes[at] << 8 | bytes[at + 1]; }
uint8_t Sum(const Bytes& bytes, size_t count) {
  return Byte(std::accumulate(bytes.data(), bytes.data() + count, 0));
}
void Append(Bytes& bytes, const Bytes& more) {
  bytes.insert(bytes.end(), more.begin(), more.end());
}

// How many bytes of data a command has.
size_t DataLength(int command) {
  static const std::map<int, size_t> lengths = {{17, 1},  {48, 1}, {64, 5}, {65, 2},
                                                {68, 40}, {69, 1}, {97, 1}, {99, 1}};
  return lengths.contains(command) ? lengths.at(command) : 0;
}

const std::optional<Bytes> kAcknowledged = Bytes();

std::optional<Bytes> AsSensor(Bus::Device& sensor, int command, const Bytes& data) {
  if (command == 6) return Bytes{Byte(sensor.height_code)};
  if (command == 16) return Bytes{sensor.occupied};
  if (command == 17) {
    if (!sensor.refuses_height) sensor.height_code = data[0];
    return Bytes{sensor.refuses_height};
  }
  if (command < 25 || command > 27) return std::nullopt;
  sensor.lamp = command;
  return kAcknowledged;
}

std::optional<Bytes> AsDisplay(Bus::Device& display, int command, const Bytes& data) {
  if (display.kind == Bus::kDisplay) {
    if (command != 64) return std::nullopt;
    display.shown.assign(data.begin() + 1, data.end());
  } else if (command == 68) {
    display.shown.assign(data.begin(), data.end());
  } else if (command == 69) {
    display.refresh = data[0];
  } else {
    return command == 70 ? std::optional(Bytes{Byte(display.refresh)}) : std::nullopt;
  }
  return kAcknowledged;
}

Bytes NewPulses(Bus::Device& module, size_t first) {
  Bytes reply;
  for (size_t i = first; i < first + 4; ++i) {
    reply.push_back(Byte(std::min(module.pulses[i] - module.told[i], 255u)));
    module.told[i] += reply.back();
  }
  return reply;
}

std::optional<Bytes> AsModule(Bus::Device& module, int command, const Bytes& data) {
  switch (command) {
    case 32:
      return Bytes{Byte(module.inputs)};
    case 33:
    case 34:
      return NewPulses(module, command == 33 ? 0 : 4);
    case 48:
      module.outputs = data[0];
      return kAcknowledged;
    case 49:
      return Bytes{Byte(module.outputs)};
    case 97:
      module.both_ways = data[0] != 0;
      return kAcknowledged;
    case 98:
      return Bytes{module.both_ways};
    case 99:
      module.direction = data[0] == 0;
      return kAcknowledged;
    case 100:
      return Bytes{!module.direction};
    default:
      return std::nullopt;
  }
}

std::optional<Bytes> AsDevice(Bus::Device& device, int command, const Bytes& data) {
  if (command == 5) return Bytes{Byte(device.model), Byte(device.firmware)};
  if (command >= 80 && command <= 82) {
    device.baud = 4800 << (command - 80);
    return kAcknowledged;
  }
  if (device.kind == Bus::kModule) return AsModule(device, command, data);
  if (command == 66) return Bytes{Byte(device.brightness)};
  if (command == 65) {
    device.brightness = data[1];
    return kAcknowledged;
  }
  return (device.kind == Bus::kSensor ? AsSensor : AsDisplay)(device, command, data);
}

}  // namespace

Bus::Held SimulatedParkingBus::Add(Kind kind, int address) {
  constexpr int kModels[] = {43, 30, 55, 35};
  std::unique_lock lock(devices_mutex_);
  Device& device = (kind == kSensor ? sensors_ : others_)[address];
  device.kind = kind;
  device.address = address;
  device.model = kModels[kind];
  return {std::move(lock), device};
}

Bus::Held SimulatedParkingBus::Hold(Devices& devices, int address) {
  std::unique_lock lock(devices_mutex_);
  Device& device = devices.at(address);
  return {std::move(lock), device};
}

std::string SimulatedParkingBus::TakeRequests() {
  const std::lock_guard lock(devices_mutex_);
  return std::exchange(requests_, {});
}

std::optional<Bytes> SimulatedParkingBus::Tell(Devices& devices, int address, int command,
                                               const Bytes& data) {
  const auto found = devices.find(address);
  if (found == devices.end()) return std::nullopt;
  if (requests_.size() < 1000) {
    if (!requests_.empty()) requests_ += ' ';
    requests_ += std::to_string(address) + ':' + std::to_string(command);
    if (!data.empty()) requests_ += '=';
    for (const uint8_t byte : data) {
      char digits[3];
      snprintf(digits, sizeof digits, "%02X", byte);
      requests_ += digits;
    }
  }
  Device& device = found->second;
  if (device.silent) return std::nullopt;
  ++device.heard[command];
  device.data[command] = data;
  return AsDevice(device, command, data);
}

Bytes SimulatedParkingBus::Answer(const Bytes& frame) {
  if (frame.size() < 3 || frame.back() != Sum(frame, frame.size() - 1)) return {};
  const std::lock_guard lock(devices_mutex_);
  for (const auto& move : traffic_) move();
  const bool is_wide =
      sensors_.contains(Word(frame, 0)) && frame.size() == 4 + DataLength(frame[2]);
  if (!is_wide && frame.size() != 3 + DataLength(frame[1])) return {};
  const auto command = frame.begin() + (is_wide ? 2 : 1);
  const std::optional<Bytes> data =
      Tell(is_wide ? sensors_ : others_, is_wide ? Word(frame, 0) : frame[0], *command,
           Bytes(command + 1, frame.end() - 1));
  if (!data) return {};
  Bytes reply(frame.begin(), command);
  Append(reply, *data);
  if (!data->empty()) reply.push_back(Byte(~Sum(reply, reply.size())));
  return reply;
}

Bytes SimulatedParkingController::Setup() {
  const std::lock_guard lock(bus_.devices_mutex_);
  return setup_;
}

std::vector<Bytes> SimulatedParkingController::Heard(int command) {
  const std::lock_guard lock(bus_.devices_mutex_);
  return heard_[command];
}

void SimulatedParkingController::Spoil(std::function<void(Bytes&)> spoil) {
  const std::lock_guard lock(bus_.devices_mutex_);
  spoil_ = std::move(spoil);
}

Bytes SimulatedParkingController::Answer(const Bytes& datagram) {
  const int command = datagram[0];
  const size_t head = command == 0x21 ? 6 : 2;  // pieces of the set-up are numbered
  if (datagram.size() < head || datagram.size() != head + datagram[head - 1]) return {};
  const std::lock_guard lock(bus_.devices_mutex_);
  for (const auto& move : bus_.traffic_) move();
  if (heard_[command].size() < 100) heard_[command].push_back(datagram);
  const std::optional<Bytes> data =
      Serve(command, Bytes(datagram.data() + head, datagram.data() + datagram.size()));
  if (!data) return {};
  Bytes reply = {Byte(command), Byte(std::ssize(*data))};
  Append(reply, *data);
  if (spoil_) spoil_(reply);
  return reply;
}

std::optional<Bytes> SimulatedParkingController::Serve(int command, const Bytes& data) {
  static const std::map<int, size_t> lengths = {{0x10, 3}, {0x11, 4}, {0x12, 4}, {0x23, 4},
                                                {0x30, 2}, {0x40, 3}, {0x41, 3}};
  if (lengths.contains(command) && data.size() != lengths.at(command)) return std::nullopt;
  switch (command) {
    case 0x10:
      return TellSensors(Word(data, 0), data[2], {});
    case 0x11:
      return SetOutput(Word(data, 0), data[2], data[3] != 0);
    case 0x12: {
      char digits[8];
      snprintf(digits, sizeof digits, "\4%04d", Word(data, 2));
      return Bytes{!bus_.Tell(bus_.others_, Word(data, 0), 64, ToBytes(digits)), data[1]};
    }
    case 0x20:
      coming_.clear();
      return Bytes{0};
    case 0x21:
      Append(coming_, data);
      return Bytes{0};
    case 0x22:
      TakeSetup();
      return Bytes{0};
    case 0x23: {
      constexpr int kSteps[] = {160, 180, 190, 210, 230, 250, 270,
                                280, 300, 320, 340, 360, 380, 400};
      const auto steps = std::ranges::upper_bound(kSteps, Word(data, 0)) - kSteps;
      return TellSensors(Word(data, 2), 17, {Byte(8 + steps)});
    }
    case 0x30:
      return States(data[0], data[1]);
    case 0x31: {
      Bytes head = setup_;
      head.resize(9);
      return head;
    }
    case 0x40: {
      const auto identity =
          bus_.Tell(data[0] == 1 ? bus_.sensors_ : bus_.others_, Word(data, 1), 5, {});
      return identity ? Bytes{data[0], identity->at(0), identity->at(1)} : Bytes();
    }
    case 0x41:
      return TellSensors(Word(data, 1), 65, {1, data[0]});
    case 0x50:
      return bus_.Answer(data);
    default:
      return std::nullopt;
  }
}

void SimulatedParkingController::TakeSetup() {
  setup_ = coming_;
  known_ = {};
  size_t at = 9;
  const auto take = [&](int addresses) {
    std::vector<int> taken;
    for (; addresses > 0 && at + 2 <= setup_.size(); --addresses, at += 2) {
      taken.push_back(Word(setup_, at));
    }
    return taken;
  };
  for (int i = 0; i < setup_.at(4); ++i) known_[0].push_back(take(setup_.at(at++)));
  for (int i = 0; i < setup_.at(5); ++i) known_[2].push_back(take(1));
  for (int i = 0; i < setup_.at(6); ++i, ++at) known_[1].push_back(take(1));
}

Bus::Device* SimulatedParkingController::Alive(Bus::Devices& devices, int address) {
  const auto found = devices.find(address);
  return found == devices.end() || found->second.silent ? nullptr : &found->second;
}

// As many as a datagram holds.
Bytes SimulatedParkingController::States(int kind, size_t first) {
  Bytes reply = {0};
  for (size_t i = first; i < known_.at(kind).size(); ++i) {
    const std::vector<int>& addresses = known_[kind][i];
    const Device* device = Alive(kind == 0 ? bus_.sensors_ : bus_.others_, addresses.at(0));
    Bytes entry = {Byte(addresses[0] >> 8), Byte(addresses[0]), device != nullptr};
    if (kind == 0) {
      const auto sees_car = [&](int address) {
        const Device* sensor = Alive(bus_.sensors_, address);
        return sensor && sensor->occupied;
      };
      if (device && std::ranges::any_of(addresses, sees_car)) entry[2] = 2;
      entry.push_back(0);
    } else if (kind == 2) {
      Append(entry, {0, 0});
    } else if (device) {
      for (const uint32_t n : device->pulses) {
        Append(entry, {Byte(n >> 24), Byte(n >> 16), Byte(n >> 8), Byte(n)});
      }
      Append(entry, {Byte(device->inputs), Byte(device->outputs)});
    }
    if (reply.size() + entry.size() > 255) break;
    Append(reply, entry);
    ++reply[0];
  }
  return reply;
}

// A sensor with its group. Gives the status: 0 when all went well.
Bytes SimulatedParkingController::TellSensors(int address, int command, const Bytes& data) {
  std::vector<int> addresses = {address};
  for (const std::vector<int>& group : known_[0]) {
    if (group.at(0) == address) addresses = group;
  }
  bool failed = false;
  for (const int one : addresses) {
    const std::optional<Bytes> reply = bus_.Tell(bus_.sensors_, one, command, data);
    failed |= !reply || (!reply->empty() && reply->front() != 0);
  }
  return {failed};
}

Bytes SimulatedParkingController::SetOutput(int address, int output, bool on) {
  const Device* module = Alive(bus_.others_, address);
  if (!module || output < 1 || output > 4) return {1};
  const int bit = 1 << (output - 1);
  bus_.Tell(bus_.others_, address, 48, {Byte(on ? module->outputs | bit : module->outputs & ~bit)});
  return {0};
}
