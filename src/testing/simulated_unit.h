#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <vector>

using Bytes = std::vector<uint8_t>;

// One simulated device behind a line (simulated_line.h). It answers requests as its model would,
// and misbehaves on demand. Any thread may change it while it is asked.
class SimulatedUnit {
 public:
  enum Fault {
    kHealthy,
    kSilent,     // no reply
    kLate,       // the reply comes `value` ms later
    kSplit,      // its second half comes `value` ms after the first
    kCutShort,   // its last byte is missing
    kDamaged,    // the bit `value` is wrong, counted from the last byte's lowest
    kTwice,      // it comes twice
    kNoisy,      // `value` bytes of noise come before it
    kForeign,    // it comes from the station `value`
    kException,  // an exception with the code `value`, in Modbus
    kClosed,     // the link is closed instead
  };

  explicit SimulatedUnit(int station) : station_(station) {}
  virtual ~SimulatedUnit() = default;

  int Station() const { return station_; }
  // For the next `times` requests; -1 means for good.
  void Misbehave(Fault fault, int value = 0, int times = -1);
  // Asks for the fault at each request. The function must not call this unit.
  void Misbehave(std::function<std::pair<Fault, int>()> choose);
  // How long it thinks before each reply. It answers one request after the other.
  void SetDelay(int milliseconds);

  // How many requests it was asked so far, and a wait until there are that many (false: it took
  // longer than ten seconds).
  int Requests() const;
  bool WaitForRequests(int count) const;

  // A request and its answer without framing, the station not included; no answer when empty.
  virtual Bytes Answer(const Bytes& request) = 0;

 private:
  friend class SimulatedLine;
  struct Behaviour {
    Fault fault = kHealthy;
    int value = 0;
    int times = -1;
    int delay = 0;
  };
  // Counts the request and tells what to do with its reply.
  Behaviour NextRequest();

  const int station_;
  mutable std::mutex mutex_;  // guards all below
  mutable std::condition_variable asked_;
  Behaviour behaviour_;
  std::function<std::pair<Fault, int>()> choose_;
  int requests_ = 0;
};

// A Modbus device. Every address exists; one that was never set reads 0.
class SimulatedModbusUnit : public SimulatedUnit {
 public:
  // Named by the function that reads them.
  enum Table { kCoils = 1, kInputs = 2, kHoldingRegisters = 3, kInputRegisters = 4 };
  using Source = std::function<int(int address)>;

  using SimulatedUnit::SimulatedUnit;

  void Set(Table table, int address, int value);
  // Two registers, the high word first.
  void Set32(Table table, int address, uint32_t value);
  // Asks the source at every read of these addresses. It must not call this unit.
  void Compute(Table table, int first, int count, Source source);
  int Get(Table table, int address) const;
  // What function 20 reads: `words` from the record on.
  void SetFileRecord(int file, int record, const std::vector<uint16_t>& words);

  // Functions 1 to 6, 15, 16 and 20; others are refused by an exception.
  Bytes Answer(const Bytes& request) override;

 private:
  struct Computed {
    Table table;
    int first;
    int count;
    Source source;
  };

  int Read(Table table, int address) const;

  mutable std::mutex mutex_;                   // guards all below
  std::map<std::pair<int, int>, int> values_;  // by table and address
  std::vector<Computed> computed_;
  std::map<std::pair<int, int>, uint16_t> records_;  // by file and record
};

// A device that answers by a function: for protocols and quirks that have no class here.
class ScriptedUnit : public SimulatedUnit {
 public:
  using Script = std::function<Bytes(const Bytes& request)>;
  ScriptedUnit(int station, Script script) : SimulatedUnit(station), script_(std::move(script)) {}
  Bytes Answer(const Bytes& request) override { return script_(request); }

 private:
  const Script script_;
};

inline Bytes ToBytes(const std::string& text) { return Bytes(text.begin(), text.end()); }
