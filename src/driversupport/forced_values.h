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

  // What was taken to be written now, by index. What has neither failed nor waits again when this
  // goes has arrived.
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
  Taken Take() { return Taken(*this); }
  // Asks for it again, unless another request has come.
  void Retry(const Value& value);
  // The same, but what is refused for long, or never confirmed, is given up. Gives what the log
  // file has to tell then: what the instrument does to the value; null when there is nothing to
  // tell.
  const wchar_t* Fail(const Value& value, Failure failure,
                      Time now = std::chrono::steady_clock::now());
  // The instrument may have started anew by the time it answers: what it refused before then counts
  // no more.
  void NoteSilence(Time now = std::chrono::steady_clock::now());
  // The indexes mean other variables now.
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
    bool is_written = false;  // now
    Patience patience = {};
    std::optional<Time> told = {};  // when the log file told that this value was given up
  };

  mutable std::mutex mutex_;
  std::map<unsigned, Output> outputs_;
  Time silent_ = Time::min();  // the last silence
};
