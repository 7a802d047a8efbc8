#pragma once

#include <mutex>

#include "driversupport/devices/common/user_variables_device.h"
#include "driversupport/driver_thread.h"

// A device whose user's variables are those of another program, which it asks on a thread of its
// own. It never waits for that program with the driver's mutex.
//
// The destructor of a derived class calls Halt.
class QDOutsideDevice : public QDUserVariablesDevice {
  RUNTIME_CLASS_OF(QDOutsideDevice, QDUserVariablesDevice)

  enum Link : int { kNeverReached = 1, kReached = 2, kLost = 3 };

  // The variables as the device runs them, for dialogs.
  template <typename Variable>
  class VariablesCfg {
   public:
    using tagSVariable = Variable;

    const wchar_t* Id() const { return id_; }
    bool IsValid() const { return valid_; }
    auto VariablesBegin() const { return variables_.begin(); }
    auto VariablesEnd() const { return variables_.end(); }
    int VariablesSize() const { return static_cast<int>(variables_.size()); }

   protected:
    void Fill(const wchar_t* id, const std::vector<Variable>& variables) {
      id_ = id;
      variables_ = variables;
      valid_ = true;
    }

   private:
    std::vector<Variable> variables_;
    bool valid_ = false;
    QDWString id_ = L"?";
  };

  QDOutsideDevice();

  // Others may read the variables meanwhile. A device that runs starts anew.
  bool LoadCfg(const XmlNode& node) override;
  bool Start() override;
  void Stop() override { thread_.Stop(); }
  bool Stopped() override;
  // Of a driver of this class.
  static bool IsReached(QDDriver& driver) {
    return static_cast<QDOutsideDevice&>(driver).link_ == kReached;
  }

  // What may be forced, only the other program knows: any number is offered.
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;

  // It is on no line.
  int Work(QDDriverConnection&) override { return 0; }
  bool ReadVersion(QDDriverConnection&, bool) override { return true; }
  bool SetupDeviceCommunications(QDDriverConnection&, int, int) override { return true; }
  bool CanBaudRateCommunicate(int) override { return true; }
  bool CanSetBaudRate() const override { return true; }

 protected:
  // What a configuration has said. It does not change, and lives as long as the device: any thread
  // may still read one that was replaced.
  template <typename Setup>
  class KeptSetup {
   public:
    KeptSetup() { Replace(std::make_unique<Setup>()); }
    void Replace(std::unique_ptr<const Setup> setup) {
      present_ = setup.get();
      all_.push_back(std::move(setup));
    }
    const Setup* operator->() const { return present_; }
    // Of its variables, by the device's index; null where there is none.
    const auto* Definition(unsigned index) const {
      const auto& variables = present_.load()->variables;
      return index >= kFirst && index - kFirst < variables.size() ? &variables[index - kFirst]
                                                                  : nullptr;
    }

   private:
    std::atomic<const Setup*> present_;
    std::vector<std::unique_ptr<const Setup>> all_;
  };

  // While the thread does not run.

  // Calls TakeSetup.
  virtual void LoadSetup(const XmlNode& node) = 0;
  virtual void Prepare() = 0;
  // Lets go of the other program.
  virtual void Close() = 0;

  template <typename Setup>
  void TakeSetup(KeptSetup<Setup>& kept, std::unique_ptr<Setup> setup) {
    auto table = NewTable(setup->variables.size());
    int index = kFirst;
    for (const UserVariable& variable : setup->variables) {
      table->Set(index++, variable.Make(variable.IsWritten()));
    }
    CSingleLock lock(&mutex_, TRUE);
    TakeTable(std::move(table));
    kept.Replace(std::move(setup));
  }

  // On the thread.

  virtual void DoWork() = 0;
  // Hands a forced value to the other program; false leaves it waiting.
  virtual bool Write(unsigned index, double value) = 0;
  // Whether the other program answers, and has refused the last value.
  virtual bool Refused() const { return false; }
  // Whether the instrument behind the other program is away: what was forced waits for it.
  virtual bool IsAway(unsigned /*index*/) const { return false; }

  void WorkForceVariables();
  void NoteReached();
  void NoteLost();
  // All variables were read.
  void NoteCycle();
  // Takes a sample; what is no finite number takes the variable's value away.
  void TakeValue(unsigned index, double value);
  // False when the thread is to end.
  bool Pause() const;
  // Whether two attempts in a row have failed. From then on it is true after each further one.
  bool RetryLimitReached();

  // From the thread that stops it.

  virtual void Interrupt() {}
  void Halt() { thread_.Halt(); }

  DriverThread thread_;
  int failures_ = 0;  // attempts in a row; the thread's
  std::atomic<Link> link_{kNeverReached};
  // Guards the storing of records against a start, a reload and a counter that is forced.
  std::mutex history_mutex_;

 private:
  void NoteTime();
};
