#pragma once

#include "testing/direct_line.h"
#include "testing/simulated_morvath.h"

// The billing meter at the other end of a line that takes no time: catching up with a year takes
// hundreds of exchanges, each of which a real line delays.
class MorvathBench : public DirectLine {
 public:
  void DoTransaction(QDDeviceTransaction& transaction, bool) override {
    ++exchanges;
    const Bytes request(transaction.Request(), transaction.Request() + transaction.RequestLength());
    const Bytes reply = silent ? Bytes() : meter.Answer(request);
    if (reply.empty()) return transaction.SetState(QDDeviceTransaction::kTimeout);
    transaction.Receive(reply.data(), static_cast<int>(reply.size()));
  }
  void Pause(int milliseconds) override { paused += milliseconds; }

  SimulatedMorvath meter;
  // For tests without a second thread.
  SimulatedMorvath::State& state = *meter.With([](auto& all) { return &all; });
  bool silent = false;
  int exchanges = 0, paused = 0;
};
