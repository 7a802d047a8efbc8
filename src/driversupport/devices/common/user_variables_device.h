#pragma once

#include "driversupport/device.h"
#include "driversupport/devices/common/device_model.h"
#include "driversupport/devices/common/user_variable.h"
#include "driversupport/forcing.h"

class QDVirtualFile;

// A device whose variables its user defines: VDTTM, STATUS, then those of the configuration in
// their order. Its history is kept in files that take any variables.
class QDUserVariablesDevice : public QDDriverDevice, public ForcedInOwnNumbers {
  RUNTIME_CLASS_OF(QDUserVariablesDevice, QDDriverDevice)

  QDUserVariablesDevice();

  // How the variable is used; false for VDTTM, STATUS and places past the end.
  bool isRead(unsigned index) const;
  bool isWrite(unsigned index) const;
  bool isSaved(unsigned index) const;

  bool LoadCfg(const XmlNode& node) override;
  std::optional<double> PresentAsForced(unsigned index) override;

  // How many decimals the user wants to see, by the names of the variables.
  void UpdateUserUnits(const XmlNode& node) override;
  // Stores a record when one is due and a whole cycle was read.
  void DoOneHzCall(const QDDateTime& now) override;
  using QDDriverDevice::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
            const wchar_t* path) override;

 protected:
  static constexpr unsigned kFirst = 2;  // the index of the first user's variable

  // What the user said of the variable, or null where there is none. Good as long as the device.
  // Any thread.
  virtual const UserVariable* Definition(unsigned index) const = 0;
  // The raw number that forces the variable to what it shows; empty where no number can.
  virtual std::optional<double> RawNumber(unsigned /*index*/, double shown) const { return shown; }
  // Whether users force the numbers that they see, not raw ones.
  bool IsForcedAsShown() const { return forced_as_shown_; }
  // The range of an incremental variable.
  virtual CounterRange CounterOf(const UserVariable& variable) const = 0;
  static CounterRange CounterOfBits(int bits, int decimals);
  // The `way` of the variable's CounterSource.
  virtual std::wstring HowRead(const UserVariable& variable) const = 0;

  // A table with VDTTM and STATUS, and room for so many variables.
  static std::unique_ptr<CVariableTable> NewTable(size_t user_variables);
  // The variable was forced. A counter has then gained nothing by its next reading. Any thread.
  void NoteForced(unsigned index);
  // Takes it, filled, in place of the present one; the device can do what its variables can.
  void TakeTable(std::unique_ptr<CVariableTable> table);

  // Makes a history file without records.
  bool CreateVirtual(const wchar_t* path) const;
  // Adds the file's records, each dated `shift` before it was stored.
  void LoadRecords(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                   QDVirtualFile& file, const QDDateTimeSpan& shift);

 private:
  bool StoreRecord(const QDDateTime& date);
  // What the present readings of counters are of, by the counters' codes; under the driver's mutex.
  CounterSources::ByCode SourcesOfReadings() const;

  std::atomic<bool> forced_as_shown_{false};
};
