#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>
#include <list>
#include <mutex>

#include "driversupport/driver.h"
#include "driversupport/silence.h"
#include "driversupport/transactions/device_transaction.h"
#include "platform/system/network/wake_signal.h"
#include "tools/dates/date_time.h"

// A node of the driver tree that owns one port and the thread that polls the devices on it, one
// at a time. What kind of port it is, the derived classes say.
//
// Start, Stop, Stopped and OneHzCall are called from outside; the children's Work and DoOneHzCall
// and every DoTransaction run on the polling thread. Children are added before Start, and belong
// to whoever added them; they must live until Stopped() answers true.
class QDDriverConnection : public QDDriver {
  RUNTIME_CLASS_OF(QDDriverConnection, QDDriver)

  using Children = std::list<QDDriver*>;

  // A class that can be made calls StopAndWait() in its destructor.
  QDDriverConnection();

  void Add(QDDriver* child) override;
  void Remove(QDDriver* child) override;
  int ChildsSize() const { return static_cast<int>(children_.size()); }
  Children::const_iterator ChildsBegin() const { return children_.begin(); }
  Children::const_iterator ChildsEnd() const { return children_.end(); }
  // True when a child has the driver's identifier.
  bool isChild(const QDDriver* driver) override;

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;

  // Starts the children and the polling thread, which opens the port: the caller does not wait for
  // a silent host. True also when it runs already or has no children; a port that does not open is
  // tried again before each device's turn.
  bool Start() override;
  // Asks the thread to end and returns at once. Whatever the thread waits for ends early.
  void Stop() override;
  // True once the stop is complete; the port is then closed.
  bool Stopped() override;
  void StopWork() override;
  // Once a second, from any thread: the children get the call between two turns.
  void OneHzCall(const QDDateTime& now) override;
  void DoOneHzCall();
  using QDDriver::DoOneHzCall;

  // The body of the polling thread, and one pass over the children.
  virtual void Work();
  using QDDriver::Work;
  virtual void DoWork();

  // The port is open and usable.
  virtual bool CanDoTransaction() const = 0;
  // Sends the request and, if wanted, feeds the reply to the transaction until its state is no
  // longer busy. The state then tells how it went; without a wait it stays as it was.
  virtual void DoTransaction(QDDeviceTransaction& transaction, bool wait_reply) = 0;
  // Leaves an instrument the time that it needs; ends early when the connection stops.
  virtual void Pause(int milliseconds) { stop_signal_.Sleep(milliseconds); }
  // True also when it is open already.
  virtual bool Open() = 0;
  virtual void Close() = 0;
  // Whether the line parameters can be changed.
  virtual bool CanSetOutput() const = 0;
  // Parity: 0 none, 1 odd, 2 even, 3 mark, 4 space. Stop bits: 0 one, 1 one and a half, 2 two.
  // A device may do so for its turn: the line then gets its own ones back.
  virtual void SetOutput(int baud_rate, int byte_size, int parity, int stop_bits) = 0;
  virtual void RestoreOutput() {}

  // What the devices go by when they get no answer. On the polling thread.

  using Time = Silence::Time;
  // For how long an instrument that was given up must stay silent until it counts as lost. Zero
  // where no reply gets lost, and the silence of one tells nothing of the others.
  virtual std::chrono::milliseconds Patience() const { return std::chrono::seconds(5); }
  // How often it was found closed, or one of its instruments was found exchanged. It may lead to
  // others altogether since: converters, adapters and their plugs change places.
  int Changes() const { return changes_; }
  void NoteExchange() { ++changes_; }
  // Nobody has answered since one was given up, or for some seconds: the plugs of two lines may
  // have changed places. An instrument that has a serial number then tells it before its values.
  bool IsInDoubt() const {
    return is_in_doubt_ || silent_since_ != Time::max() ||
           Time::clock::now() - std::chrono::seconds(4) > answered_;
  }
  void EndDoubt() { is_in_doubt_ = false; }
  bool HasAnsweredSince(Time time) const { return answered_ != Time::max() && answered_ >= time; }
  Silence::Line SilenceOfAll() const;
  // A device that had answered until now is given up.
  void NoteSilence(Time now) {
    if (Patience().count() == 0) return;
    if (silent_since_ == Time::max()) lost_ = 0;
    silent_since_ = std::min(silent_since_, now);
  }

 protected:
  enum ThreadState { kStarting = 1, kRunning = 2, kStopping = 3, kEnded = 4, kStopped = 5 };
  enum VariableIndex { kPassTime, kPassEnd, kStatus };

  // Returns once no thread of this connection runs any more.
  void StopAndWait();
  bool MustStop() const { return state_ == kStopping; }
  // Raised while a stop is under way: every wait of the polling thread goes through it.
  WakeSignal& StopSignal() { return stop_signal_; }
  // Milliseconds added to each transaction's own reply time.
  int TimeOut() const { return time_out_; }
  void NoteAnswer(Time now = Time::clock::now()) {
    is_in_doubt_ = IsInDoubt();
    answered_ = now;
    silent_since_ = Time::max();
  }
  void NoteLoss() { ++lost_; }

 private:
  void OpenPort();
  bool NextTurn();
  void GiveTurn(QDDriver& device);
  void GiveEarlyTurns();
  void SetNumber(VariableIndex index, double value);
  void SetState(ThreadState state);
  void WaitFor(ThreadState state);

  int time_out_ = 0;
  Children children_;
  Children::iterator cursor_;  // whose turn it is
  std::atomic<int> state_{kStopped};
  CMutex connection_mutex_;  // held during each child's turn
  WakeSignal stop_signal_;
  std::mutex one_hz_mutex_;  // guards the time
  std::atomic<bool> one_hz_pending_{false};
  QDDateTime one_hz_time_;
  // These are the polling thread's.
  int changes_ = 0;
  Time silent_since_ = Time::max();
  int lost_ = 0;                 // replies since then
  Time answered_ = Time::max();  // when one of its instruments last did
  bool is_in_doubt_ = false;
};
