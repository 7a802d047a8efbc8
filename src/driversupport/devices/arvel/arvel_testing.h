#pragma once

#include <gtest/gtest.h>

#include <thread>

#include "driversupport/devices/arvel/arvel.h"
#include "testing/direct_line.h"
#include "testing/simulated_line.h"
#include "testing/simulated_recorder.h"

// A simulated Arvel on a line without wires and without pauses: a whole card is read in no time.
class ArvelBench : public DirectLine {
 public:
  static constexpr auto kInput = SimulatedModbusUnit::kInputRegisters;

  ArvelBench() {
    unit.Set32(kInput, 11100, 0x30343330);  // "0430"
    Set(10072, 3);                          // tariffs
  }

  void Set(int address, int value) { unit.Set(kInput, address, value); }
  int Get(int address) const { return unit.Get(kInput, address); }
  bool Coil(int address) const { return unit.Get(SimulatedModbusUnit::kCoils, address) != 0; }
  void SetText(int address, std::string text) {
    text.resize((text.size() + 1) / 2 * 2);
    for (size_t i = 0; i < text.size(); i += 2) Set(address++, TwoBytes(text[i], text[i + 1]));
  }
  void Fit(int slot, int card, int options = 0) {
    Set(12004 + 6 * slot, card);
    Set(12005 + 6 * slot, options);
  }
  // Calls Work until it ends the device's turn, so many times.
  void Pass(QDDriver& device, int times = 1) {
    while (times > 0) times -= device.Work(*this) != 1;
  }
  // Polls the device until the thread is destroyed.
  std::jthread Poll(QDDriver& device) {
    return std::jthread([this, &device](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        device.Work(*this);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
    });
  }

  bool CanDoTransaction() const override { return open; }
  void DoTransaction(QDDeviceTransaction& transaction, bool) override {
    Bytes frame(transaction.Request(), transaction.Request() + transaction.RequestLength());
    const auto asked = kModbusRtu.Take(frame);
    const int address = asked->body[1] << 8 | asked->body[2];
    if (!open || (drops && drops(asked->body[0], address))) {
      return transaction.SetState(QDDeviceTransaction::kTimeout);
    }
    const int code = refuses ? refuses(asked->body[0], address) : 0;
    const Bytes answer =
        code ? Bytes{static_cast<uint8_t>(asked->body[0] | 0x80), static_cast<uint8_t>(code)}
             : unit.Answer(asked->body);
    const Bytes reply = kModbusRtu.Wrap(*asked, asked->station, answer);
    transaction.Receive(reply.data(), static_cast<int>(reply.size()));
  }
  bool Open() override { return open; }

  std::atomic<bool> open = true;
  // Sees each request; true loses it.
  std::function<bool(int function, int address)> drops;
  // Sees each request that is not lost; gives the exception that answers it, or 0.
  std::function<int(int function, int address)> refuses;
  // The instrument's time, in seconds since 1970. Its card holds three days, and stores for each
  // variable the minutes since the day's beginning.
  std::atomic<int64_t> now = QDDateTime::UTC().Seconds() + QDDateTime::kEpoch;
  SimulatedRecorder unit{1, [this] { return now.load(); }, 2,
                         [](int, int64_t time) {
                           const int64_t minute = time % 86400 / 60;
                           return static_cast<double>(minute);
                         }};
};
