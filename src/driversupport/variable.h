#pragma once

#include <limits>

#include "driversupport/driver.h"

// What all variables of one description share: drivers of one type, mostly. Descriptions are made
// once and live as long as the program; a setter of a variable picks another.
struct QDVariableDescription {
  const wchar_t* name;
  const char* title_xml;
  int sample_mode;
  int measure_units;
  int units_factor;
  int decimals;
  int user_unit_factor;
  int user_decimals;
  uint32_t flags;
  uint16_t std_type;
  uint16_t std_code;
};

// One variable: the value that viewers see, and what condenses the samples of the present save
// period into the one number that is stored. All of it runs under the driver's mutex, but for the
// value, the description and Enabled, which every thread may read.
class QDDriver::CVariable : public CObject {
 public:
  // A null title takes the name. Storage type kNotStored keeps the variable out of the files; any
  // other adds the flags of logged values. Events and screens can always use it.
  CVariable(const wchar_t* name, const char* title_xml, int sample_mode, int measure_units,
            int units_factor, int decimals, uint16_t std_type, uint16_t std_code, uint32_t flags);
  // Of a shared description (driversupport/descriptions.h), taken as it is.
  explicit CVariable(const QDVariableDescription& description) : description_(&description) {}

  // Takes a sample. One that is no number leaves the variable without a value.
  virtual void SetValue(double sample);
  // Takes a sample with which the maximum or minimum that viewers see begins anew.
  void SetValueAnew(double sample);
  // The last value, and whether the variable has it now. Any thread, without a lock.
  virtual bool ReadLast(double& last);
  bool HasValue();
  double Value();
  // The next sample begins a new maximum or minimum; until then there is no value.
  virtual void ResetValue();
  virtual bool CanForce() const { return false; }

  void Reset();
  // Begins a new save period.
  void ResetStdValue();
  // What the period has come to. Without a sample in it: the value seen last.
  double StdValue() const;
  // The period has a sample.
  bool HasStdValue() const { return samples_ > 0; }
  // Takes the value away from viewers and leaves the period's samples alone.
  void invalidateInstantaneousValue() { present_.store(kNone, std::memory_order_release); }
  // A counter's next reading is one of something else: the last one counts as none of the period's.
  void ForgetReading() {
    invalidateInstantaneousValue();
    ResetStdValue();
  }

  void Enable() { enabled_ = true; }
  void Disable() { enabled_ = false; }
  // A disabled variable is not found by name and not stored.
  bool Enabled() const { return enabled_; }

  void Info(tagSVariableInfo& info) const;
  const wchar_t* Name() const { return Description().name; }
  const char* TitleXml() const { return Description().title_xml; }
  int SampleMode() const { return Description().sample_mode; }
  int MeasureUnits() const { return Description().measure_units; }
  int UnitsFactor() const { return Description().units_factor; }
  int Decimals() const { return Description().decimals; }
  int UserUnitFactor() const { return Description().user_unit_factor; }
  int UserDecimals() const { return Description().user_decimals; }
  uint16_t StdType() const { return Description().std_type; }
  uint16_t StdCode() const { return Description().std_code; }
  uint32_t Flags() const { return Description().flags; }
  bool Stored() const { return StdType() != kNotStored; }

  // A text that is no text block yet becomes one.
  void SetTitleXml(const char* title);
  void SetStdCode(uint16_t code);
  void SetSampleMode(int mode);
  void SetMeasureUnits(int units);
  void SetFlags(uint32_t flags);
  void SetUserDecimals(int decimals);
  // The units of the value as it is read.
  void SetUnits(int factor, int decimals);
  // The units the user sees; factor 500 goes back to those as read.
  void SetUserUnits(int factor, int decimals);

 protected:
  // Takes a sample that is the period's value and the viewers' alike.
  void TakeAsIs(double sample);

 private:
  static constexpr double kNone = std::numeric_limits<double>::quiet_NaN();

  const QDVariableDescription& Description() const { return *description_; }
  void Show(double value) { value_.store(value, std::memory_order_relaxed); }
  // What is shown is a present value.
  void ConfirmShown() { present_.store(value_, std::memory_order_release); }
  template <typename Change>
  void Describe(Change change);

  std::atomic<double> value_{0};        // the last one
  std::atomic<double> present_{kNone};  // the same while the variable has it
  double period_ = 0;                   // sum, maximum or minimum of the save period
  std::atomic<const QDVariableDescription*> description_;
  int samples_ = 0;
  bool restart_ = true;
  std::atomic<bool> enabled_{true};
};

// An output that users can force.
class QDDriver::COutputVariable : public QDDriver::CVariable {
 public:
  COutputVariable(const wchar_t* name, const char* title_xml, int sample_mode, int measure_units,
                  int units_factor, int decimals, uint16_t std_type, uint16_t std_code,
                  uint32_t flags);
  using CVariable::CVariable;
  bool CanForce() const override { return true; }
};

// A maximum demand that the instrument works out itself: each reading is taken as it is.
class QDDriver::CMaxdemandVariable : public QDDriver::CVariable {
 public:
  using CVariable::CVariable;
  void SetValue(double sample) override;
};

// A rate worked out from a free-running pulse counter.
class QDDriver::CFlowVariable : public QDDriver::CVariable {
 public:
  using CVariable::CVariable;

  // The rate counts pulses in `period` seconds, from readings at least `minimum_interval` seconds
  // apart. A counter that falls from below the threshold was reset, else it has wrapped.
  void SetFlowParameters(int period, double counter_maximum, double wrap_threshold,
                         int minimum_interval);
  // Takes a reading of the counter, made now.
  void SetValue(double reading) override;
  void AddReading(double reading, uint32_t seconds);
  void ResetValue() override;

 private:
  struct Reading {
    double counter;
    uint32_t seconds;
  };

  int flow_period_ = 3600;
  int minimum_interval_ = 30;
  double counter_maximum_ = 2147483647.0;
  double wrap_threshold_ = 1932735282.3;
  std::vector<Reading> readings_;  // oldest first
};

// The variables of a driver in table order, found by index and by name. Once a driver has it, only
// the variables themselves change.
class QDDriver::CVariableTable {
 public:
  explicit CVariableTable(int size);
  CVariableTable(const CVariableTable&) = delete;
  CVariableTable& operator=(const CVariableTable&) = delete;
  ~CVariableTable();

  void Set(int index, std::unique_ptr<CVariable> variable);
  int Size() const { return static_cast<int>(variables_.size()); }
  // Null in an empty place. The index must be below Size.
  CVariable* operator[](unsigned index) const { return variables_[index].get(); }
  // The first place with that name, or -1.
  int Find(const wchar_t* name) const;

 private:
  std::vector<std::unique_ptr<CVariable>> variables_;
  std::vector<int> places_;  // by hash of the name, twice as many as variables; -1 free
};

// Brings power factors, inductive and capacitive with opposite signs, onto one scale from 0 to 2,
// where they can be averaged and compared; and back.
constexpr double FoldPowerFactor(double x) { return x < 0 ? x + 2 : x; }
constexpr double PowerFactorFromStd(double x) { return x > 1 ? x - 2 : x; }
