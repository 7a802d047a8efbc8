#pragma once

#include "driversupport/devices/common/korvex_testing.h"
#include "driversupport/devices/common/model_testing.h"

// An instrument that reads back what is written to it, and tells what it was asked.
class NotingUnit : public SimulatedModbusUnit {
 public:
  NotingUnit() : SimulatedModbusUnit(1) {}

  Bytes Answer(const Bytes& request) override {
    const auto word = [&](size_t at) { return request.at(at) << 8 | request.at(at + 1); };
    const int function = request[0], address = word(1);
    const bool loses = frames_to_loss >= 0 && frames_to_loss-- == 0;
    if (silent || (function != 4 && deaf_to == address) || (loses && !only_answer_lost)) return {};
    if (function == 4) {
      reads += Format("%d+%d ", address, word(3));
    } else if (function == 16) {
      writes += Format("%d=[", address);
      for (int i = 0; i < word(3); ++i) {
        writes += Format(i + 1 < word(3) ? "%d," : "%d] ", word(6 + 2 * i));
        Take(address + i, word(6 + 2 * i));
      }
    } else {
      writes += Format(function == 5 ? "coil%d=%d " : "%d=%d ", address, word(3));
      if (function == 6) Take(address, word(3));
    }
    const Bytes answer = SimulatedModbusUnit::Answer(request);
    return loses ? Bytes() : answer;
  }

  bool silent = false;
  int deaf_to = -1;         // writes from this address on get no answer
  int frames_to_loss = -1;  // after so many, one request or its answer is lost
  bool only_answer_lost = false;
  // Registers that show another's: from what is written, the address and the value to be read.
  std::function<std::pair<int, int>(int address, int value)> pointers;
  std::string reads, writes;

 private:
  void Take(int address, int value) {
    if (pointers) std::tie(address, value) = pointers(address, value);
    Set(kInputRegisters, address, value);
  }
};

// Its pauses take no time either: they stand among the writes, as does a station other than 1.
class NotingLine : public InstantLine {
 public:
  explicit NotingLine(NotingUnit& unit) : InstantLine(unit), unit_(unit) {}

  void DoTransaction(QDDeviceTransaction& transaction, bool wait) override {
    last_request.assign(transaction.Request(), transaction.Request() + transaction.RequestLength());
    answering_station = last_request[0];
    if (answering_station != 1) unit_.writes += Format("@%d ", answering_station);
    if (answering_station != 0) InstantLine::DoTransaction(transaction, wait);
  }
  void Pause(int milliseconds) override { unit_.writes += Format("(%d) ", milliseconds); }

  Bytes last_request;

 private:
  NotingUnit& unit_;
};

// A device on such a line.
template <typename Device>
class RelayTest : public ModelTest<Device> {
 protected:
  void Put(int first, std::initializer_list<int> values) {
    for (int value : values) relay_.Set(NotingUnit::kInputRegisters, first++, value);
  }
  void Put32(int address, uint32_t value) {
    relay_.Set32(NotingUnit::kInputRegisters, address, value);
  }
  // An Ostrak or a Pelmar logs a trip so many seconds after noon.
  void LogTrip(int seconds, int channel, int milliamperes, int damage = 0) {
    const QDDateTime t = this->At(0, seconds).UTC2LTC();
    const uint32_t date =
        ((((24u * 16 + t.Month()) * 32 + t.Day()) * 32 + t.Hour()) * 64 + t.Minute()) * 64 +
        t.Second();
    const int sum = (date >> 24) + (date >> 16 & 255) + (date >> 8 & 255) + (date & 255) +
                    milliamperes / 256 + milliamperes + channel + damage;
    Put32(1024 + 4 * slot_, date);
    Put(1026 + 4 * slot_, {milliamperes, channel << 8 | (~sum & 255)});
    slot_ = (slot_ + 1) % 100;
    Put(27, {slot_});
  }
  // Gives what was written meanwhile.
  std::string Poll(int passes = 1) {
    relay_.reads = relay_.writes = "";
    for (int i = 0; i < passes; ++i) {
      while (this->device_.Work(line_) == 1) {
      }
    }
    return relay_.writes;
  }
  // It has long refused to be forced, starts anew without a word, and refuses for a moment more.
  // Gives what it is told afterwards.
  std::string ForceThroughARestart(const std::map<const wchar_t*, double>& values) {
    Poll();
    const auto long_ago = std::chrono::steady_clock::now() - std::chrono::minutes(1);
    for (const auto& [variable, value] : values) {
      this->device_.forced_values_.Ask(this->Index(variable), value);
    }
    for (const QDDriver::ForcedValue& forced : this->device_.forced_values_.Take()) {
      this->device_.forced_values_.Fail(forced, ForcedValues::kRefused, long_ago);
    }
    int writes = 0;
    ScriptedUnit restarting(1, [&](const Bytes& request) {
      if (request[0] == 4) return relay_.Answer(request);
      return ++writes < 2 ? Bytes() : Bytes{static_cast<uint8_t>(request[0] | 0x80), 3};
    });
    InstantLine line(restarting);
    while (this->device_.Work(line) == 1) {
    }
    return Poll();
  }
  // Gives what the request has written, and "failed" behind it when it has.
  template <typename Cfg, typename Owner>
  std::string Ask(bool (Owner::*request)(Cfg&), std::type_identity_t<Cfg>& cfg) {
    return Ask([&] { return (this->device_.*request)(cfg); });
  }
  std::string Ask(const std::function<bool()>& request) {
    relay_.writes = "";
    const bool done = WhilePolledForRequests(request);
    return relay_.writes + (done ? "" : "failed");
  }
  // Polls, and stores the record of that time.
  void StoreAt(int minutes) {
    this->device_.DoOneHzCall(this->At(minutes, -1));
    Poll();
    this->device_.DoOneHzCall(this->At(minutes));
  }

  NotingUnit relay_;
  NotingLine line_{relay_};

 private:
  bool WhilePolledForRequests(const std::function<bool()>& request) {
    std::jthread polling([this](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        if (!this->device_.request_.Serve(line_)) std::this_thread::yield();
      }
    });
    return request();
  }

  int slot_ = 0;  // of the next trip
};
