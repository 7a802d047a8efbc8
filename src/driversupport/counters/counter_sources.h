#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "tools/dates/date_time.h"

// What a counter's reading is a reading of: an instrument, and the way in which it is read.
struct CounterSource {
  uint32_t serial_number = 0;  // 0 where the instrument tells none
  int station = 0;
  // All that makes another number of the same count, such as its register and its scale. A text of
  // one line. When a text changes its form, each counter that has it begins anew once.
  std::wstring way;

  // Whether a later reading goes on from one of the other. An instrument may get another address or
  // line; only where no serial number tells which one answers, its station does.
  bool GoesOnFrom(const CounterSource& earlier) const;
  bool operator==(const CounterSource&) const = default;
};

// Beside the last stored reading of each counter of a device: what it was a reading of. A counter
// whose next reading is one of something else begins anew: nobody used what lies between. So does
// one that was set to another reading.
//
// Counters have codes of their own, those of their stored values. What is noted lies among the
// user's settings, as another mode makes the device anew. The owner guards it.
class CounterSources {
 public:
  using ByCode = std::map<int, CounterSource>;

  // Takes what an earlier object of the device has noted. The log calls the device by that name.
  void Load(const wchar_t* device_id, const wchar_t* name = L"");
  // The next reading of these begins anew, whatever it is of.
  void WereSet(const std::vector<int>& codes);
  // Whether it was set after a record that the instrument has kept itself, and that is read late.
  bool WasSetAfter(int code, const QDDateTime& record) const;
  // Which of these counters, whose readings are stored now, do not go on from the last one. One
  // without a note does, unless its device was new: earlier versions of the program kept none.
  std::vector<int> BeginningAnew(const ByCode& sources) const;
  // A record of that date has them, which the instrument has `kept` itself or not. The log tells
  // when they are of another instrument.
  void Stored(const ByCode& sources, const QDDateTime& record, bool kept = false);
  // Whether the program may have ended between storing the record and noting it.
  bool MayLack(const QDDateTime& record) const { return record.Seconds() > noted_; }

  // A device is new. It finds the history of the earlier one, if there was one of its name: nobody
  // used what lies between their counters, unless a serial number tells that they are the same.
  static void BeginAnew(const wchar_t* device_id, const wchar_t* earlier_id);
  // The program has given the device's instrument another station number.
  static void Renumber(const wchar_t* device_id, int station);

 private:
  void Save() const;

  std::wstring device_id_, name_;
  ByCode last_;
  uint32_t noted_ = 0;  // when, in seconds
};
