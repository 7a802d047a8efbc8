#pragma once

#include <map>

#include "driversupport/devices/common/analyser_testing.h"
#include "testing/direct_line.h"

// Modbus RTU and Korvex on one line, told apart by the "$".
class BothFramings : public SimulatedFraming {
 public:
  std::optional<Request> Take(Bytes& received) const override {
    if (received.empty()) return {};
    return (received[0] == '$' ? kKorvex : kModbusRtu).Take(received);
  }
  Bytes Wrap(const Request& request, int station, const Bytes& answer) const override {
    return (request.body[0] >= 'A' ? kKorvex : kModbusRtu).Wrap(request, station, answer);
  }
};

// An instrument that speaks one of the two at a time, and is deaf to the other.
class KorvexUnit : public SimulatedModbusUnit {
 public:
  KorvexUnit() : SimulatedModbusUnit(1) {}

  // The data of its answer to a question. What begins with a W, and "CMD", is acknowledged.
  void Say(const std::string& command, const std::string& data) {
    std::lock_guard lock(mutex_);
    answers_[command] = data;
  }
  // The Korvex commands that it has taken since the last call, set apart by spaces.
  std::string TakeCommands() {
    std::lock_guard lock(mutex_);
    return std::exchange(commands_, "");
  }

  Bytes Answer(const Bytes& request) override {
    if ((request[0] >= 'A') != in_korvex) return {};
    if (!in_korvex) {
      if (request == Bytes{6, 0, 0, 0, 0}) in_korvex = true;
      return SimulatedModbusUnit::Answer(request);
    }
    const std::string command(request.begin(), request.end());
    std::lock_guard lock(mutex_);
    commands_ += (commands_.empty() ? "" : " ") + command;
    if (answers_.contains(command)) return ToBytes(answers_[command]);
    if (command == "MBS") in_korvex = false;
    return command[0] == 'W' || command == "CMD" || command == "MBS" ? ToBytes("ACK") : Bytes();
  }

  std::atomic<bool> in_korvex{false};

 private:
  std::mutex mutex_;  // guards all below
  std::map<std::string, std::string> answers_;
  std::string commands_;
};

// A serial line on which silence takes no time: on a real one Korvex waits four seconds for each
// answer that does not come.
class InstantLine : public DirectLine {
 public:
  explicit InstantLine(SimulatedUnit& unit) : unit_(unit) {}

  void DoTransaction(QDDeviceTransaction& transaction, bool) override {
    Bytes sent(transaction.Request(), transaction.Request() + transaction.RequestLength());
    const std::optional<SimulatedFraming::Request> request = framing_.Take(sent);
    ASSERT_TRUE(request);
    const bool is_lost = frames_to_loss-- == 0 || is_cut;
    if (const Bytes answer = is_lost ? Bytes() : unit_.Answer(request->body); !answer.empty()) {
      const Bytes reply = framing_.Wrap(*request, answering_station, answer);
      transaction.Receive(reply.data(), static_cast<int>(reply.size()));
    }
    if (transaction.State() == QDDeviceTransaction::kBusy) {
      waited += transaction.ReplyTimeout();
      transaction.SetState(QDDeviceTransaction::kTimeout);
    }
  }

  int answering_station = 1;
  bool is_cut = false;
  int frames_to_loss = -1;  // after so many, one request is lost
  int waited = 0;           // milliseconds, for replies that did not come, had it been a real line

 private:
  SimulatedUnit& unit_;
  BothFramings framing_;
};

// Tests of an instrument on such a line, each of whose registers holds its own address at first.
class KorvexTest : public StoringTest {
 protected:
  KorvexTest() {
    for (int i = 0; i < 600; ++i) unit_.Set(SimulatedModbusUnit::kInputRegisters, i, i);
  }

  void Set32(int address, int64_t value) {
    unit_.Set32(SimulatedModbusUnit::kInputRegisters, address, static_cast<uint32_t>(value));
  }
  void Pass(QDDriver& device) { PassOver(line_, device); }
  static void PassOver(QDDriverConnection& connection, QDDriver& device) {
    while (device.Work(connection) == 1) {
    }
  }
  template <typename Device, typename Cfg>
  bool Read(Device& device, Cfg& cfg) {
    return WhilePolled(device, line_, [&] { return device.GetDeviceCfg(cfg); });
  }
  // Gives the commands that it took, without those by which it is identified afterwards.
  template <typename Device, typename Cfg>
  std::string Write(Device& device, Cfg& cfg) {
    unit_.TakeCommands();
    const bool written = WhilePolled(device, line_, [&] { return device.SetDeviceCfg(cfg); });
    const std::string commands = unit_.TakeCommands();
    return written ? commands.substr(0, commands.find("MBS") + 3) : "failed";
  }

  KorvexUnit unit_;
  InstantLine line_{unit_};
};
