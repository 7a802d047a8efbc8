#pragma once

#include <mutex>

#include "testing/simulated_line.h"

// The set-up port of a converter at 127.0.0.1, which keeps the record written to it. Its MAC
// address is 00-01-02-03-04-05.
class SimulatedConverter {
 public:
  // Port 0 takes a free one.
  explicit SimulatedConverter(int port = 0)
      : unit_(0, [this](const Bytes& request) { return Answer(request); }) {
    line_.Add(unit_);
    line_.OpenUdp(port);
  }

  Bytes Record() const {
    const std::lock_guard lock(mutex_);
    return record_;
  }
  void SetByte(size_t at, uint8_t value) {
    const std::lock_guard lock(mutex_);
    record_[at] = value;
  }
  // How many bytes of the record it answers with.
  void Show(size_t size) {
    const std::lock_guard lock(mutex_);
    shown_ = size;
  }

  int Port() const { return line_.Port(); }
  SimulatedUnit& Unit() { return unit_; }

 private:
  Bytes Answer(const Bytes& request) {
    const std::lock_guard lock(mutex_);
    switch (request[3]) {
      case 0xF6: {
        Bytes info(30);
        info[3] = 0xF7;
        info[6] = 8;
        info[7] = 6;
        info[9] = 1;
        for (uint8_t i = 0; i < 6; ++i) info[24 + i] = i;
        return info;
      }
      case 0xF8:
        record_[3] = 0xF9;
        return Bytes(record_.begin(), record_.begin() + static_cast<ptrdiff_t>(shown_));
      default:
        record_ = request;
        return {0, 0, 0, 0xFB};
    }
  }

  mutable std::mutex mutex_;  // guards the two below
  Bytes record_ = Bytes(124);
  size_t shown_ = 124;
  ScriptedUnit unit_;
  SimulatedLine line_{kUnframed};
};
