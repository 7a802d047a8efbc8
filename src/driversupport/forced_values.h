#pragma once

#include <chrono>
#include <map>
#include <mutex>
#include <optional>
#include <vector>

// What a driver's outputs were asked to be, until it has arrived or is given up. Any thread may
// ask; one thread writes.
class ForcedValues {
 public:
  using Time = std::chrono::steady_clock::time_point;

  struct Value {
    unsigned index;  // of the variable
    double value;
  };

  // The values that are written to the instrument now, by index. When this object goes, each of
  // them has arrived that has neither failed nor was asked for again.
  class Taken : private std::vector<Value> {
   public:
    explicit Taken(ForcedValues& owner);
    ~Taken();
    Taken(const Taken&) = delete;
    Taken& operator=(const Taken&) = delete;

    using vector::back;
    using vector::begin;
    using vector::empty;
    using vector::end;
    using vector::size;
    using vector::operator[];

   private:
    ForcedValues& owner_;
  };

  // Why a value was not written.
  enum Failure {
    kSilent,       // the instrument answers nothing
    kUnconfirmed,  // it answers everything else
    kRefused,
  };

  // The newest request counts.
  void Ask(unsigned index, double value);
  // The value that is still on its way to the output. Empty once it has arrived or was given up.
  std::optional<double> OnItsWay(unsigned index) const;

  bool Waiting() const;
  // Those whose outputs have not had them yet. What is asked for again and again mostly has
  // arrived.
  std::vector<Value> Missing() const;
  Taken Take() { return Taken(*this); }
  // Asks for it again, unless another request has come.
  void Retry(const Value& value);
  // Asks for it again, but gives up what is refused for long, or never confirmed. Returns what
  // the log file has to say then of the instrument and the value, or null.
  const wchar_t* Fail(const Value& value, Failure failure,
                      Time now = std::chrono::steady_clock::now());
  // An instrument that was silent may have started anew: what it refused before counts no more.
  void NoteSilence(Time now = std::chrono::steady_clock::now());
  // Forgets all: the indexes mean other variables from now on.
  void Clear();

 private:
  struct Patience {
    std::optional<Time> refused_since;
    int unconfirmed = 0;  // counted every ten seconds at most
    std::optional<Time> counted;
  };
  struct Output {
    double value = 0;  // the last one that was asked for
    bool waits = false;
    bool is_written = false;   // being written
    bool has_arrived = false;  // the last time that it was written
    Patience patience = {};
    std::optional<Time> told = {};  // when the log file told that this value was given up
  };

  mutable std::mutex mutex_;
  std::map<unsigned, Output> outputs_;
  Time silent_ = Time::min();  // the last silence
};
