#pragma once

#include <atomic>

#include "testing/simulated_unit.h"

// An Arvel's memory: its set-up reads back as it was written, its card has a file of records for
// each of the last days, and it keeps a file of quality events. Times are seconds since 1970, UTC.
class SimulatedRecorder : public SimulatedModbusUnit {
 public:
  using Clock = std::function<int64_t()>;
  // The number that the card stores for a word of its list.
  using Reading = std::function<double(int word, int64_t time)>;

  // The card holds today and so many days before it.
  SimulatedRecorder(int station, Clock clock, int days, Reading reading);

  // Adds a word to the card's list, which begins with the date.
  void Record(int word);
  void AddEvent(int64_t time, int milliseconds, int phase);

  Bytes Answer(const Bytes& request) override;

  // What the card tells of its days. A new one has none; where the clock was once years ahead, the
  // first that was written is a later one.
  enum Days { kByDate, kNone, kFirstIsAhead };
  std::atomic<Days> days = kByDate;

 private:
  int Input(int address) const { return Get(kInputRegisters, address); }
  void SetDay(int address, int64_t time);
  void ChooseDay();
  void Offer(int file, const Bytes& bytes, int info_address);
  void OfferEvents();

  const Clock clock_;
  const int days_;
  const Reading reading_;
  std::mutex events_mutex_;
  Bytes events_;  // their records
  bool events_are_offered_ = false;
};
