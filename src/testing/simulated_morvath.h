#pragma once

#include <deque>

#include "testing/simulated_line.h"

// A billing meter in central Europe that speaks Modbus and IEC 60870-5-102 on one line; it goes on
// a line that is kUnframed. Times are seconds since 1970 in UTC.
class SimulatedMorvath : public SimulatedUnit {
 public:
  struct Closure {
    int contract, tariff;  // tariff 0 is the total
    int64_t begin, end;
    uint32_t first_value;  // its ten values count up from here; its qualities from 1
  };

  struct State {
    int link_address = 1, measure_point = 1;
    uint32_t key = 0;
    int64_t now = 0;  // 0: the computer's time
    int period_minutes = 15;
    // The curve has the intervals that end later, and not after now. Total i (from 0) of an
    // interval is i + 1 times the minutes since then, its quality i.
    int64_t curve_from = 0;
    bool curve_in_blocks = true;  // else it refuses that form
    bool refuses_curve = false;   // in any form
    std::vector<Closure> closures;
    std::map<int, Bytes> contracted_powers;  // by contract: objects of five bytes
    // This year's summer time: 31 March at 02:00, and 27 October at 03:00 of summer time.
    Bytes daylight_dates = {0, 2, 31, 3, 24, 0, 0x83, 27, 10, 24};
    // Sees each frame of data before it is sent, without its link header and trailer.
    std::function<void(Bytes& asdu)> spoil;
    // Sees each IEC reply; true loses it.
    std::function<bool(const Bytes& reply)> loses;

    // What it was told.
    uint32_t last_key = 0;
    std::vector<int> types;       // of the IEC requests
    std::vector<Bytes> requests;  // of Modbus, without their frames
    Bytes last_window;            // two time tags
    bool in_session = false;
  };

  // A model 388 with firmware 22.
  explicit SimulatedMorvath(int station = 1);

  // Reads or changes the state while nobody else does.
  template <typename Use>
  auto With(Use use) {
    const std::lock_guard lock(state_mutex_);
    return use(state_);
  }
  // The serial number holds the firmware in its low word.
  void SetModel(int model, int firmware);

  Bytes Answer(const Bytes& frame) override;

  SimulatedModbusUnit modbus;

 private:
  Bytes AnswerLink(int control, const Bytes& asdu);
  void Serve(const Bytes& asdu);
  void ServeCurve(const Bytes& asdu);
  void ServeClosures(const Bytes& asdu);
  void Queue(int type, int count, int cause, int address, const Bytes& data = {});
  void QueueAnswers(const Bytes& asdu, int type, const std::vector<Bytes>& answers);
  int64_t Now() const;

  std::mutex state_mutex_;  // guards all below
  State state_;
  std::deque<Bytes> queue_;
  int last_control_ = -1;
  Bytes last_reply_;
};
