#pragma once

#include <atomic>
#include <optional>
#include <set>

#include "driversupport/counters/counter_marks.h"
#include "driversupport/device.h"
#include "driversupport/devices/common/modbus_station.h"
#include "driversupport/devices/common/model_tables.h"
#include "driversupport/history/record_column.h"

class QDCfgRecord;

// A Modbus instrument that its model's tables describe. They give its variables, the polling cycle,
// the history file and the units; a model overrides what they cannot say.
//
// One call of Work does one thing, in this order: unusable connection, a user's request, giving up
// one that is silent, identification, pending resets, forced outputs, one block of registers.
class QDModelDevice : public QDDriverDevice {
  RUNTIME_CLASS_OF(QDModelDevice, QDDriverDevice)

  // The tables outlive the device: each model keeps its own for all its devices.
  explicit QDModelDevice(const ModelTables& tables);

  using QDDriverDevice::Load;
  const wchar_t* Class() const override { return Model().type; }
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  // Also asks the instrument to begin its extremes anew.
  bool ResetVariableValue(unsigned index) override;
  bool Start() override;
  int Work(QDDriverConnection& connection) override;
  // Stores a record when one is due and a whole cycle was read.
  void DoOneHzCall(const QDDateTime& now) override;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
            const wchar_t* path) override;
  bool HoldsCaptures(const QDStdFile& file, unsigned index) const override;
  // The node "UnitSetup" of the configuration.
  void UpdateUserUnits(const XmlNode& node) override;

  // Goes by the table's `identity`; a model without one overrides it.
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return true; }
  bool CanBaudRateCommunicate(int baud) override { return RateCode(baud) >= 0; }

  // What ReadVersion has found; 0 when the instrument tells none. On the polling thread.
  uint32_t SerialNumber() const { return serial_number_; }
  // For records of that layout, which the instrument has kept itself. On the polling thread.
  KeptRecordMarks MarksOfKept(const StdLayout& records);

 protected:
  const ModelTables& Tables() const { return tables_; }
  const DeviceModel& Model() const { return tables_.Model(); }
  ModbusStation Station(QDDriverConnection& connection) const { return {connection, StNum()}; }

  // What a model may say by code. All of it runs on the polling thread, unless told otherwise.

  // One that answers after a silence is identified anew.
  void GiveUp(QDDriverConnection&) override { CheckIdentity(); }
  void LineHasChanged() override { CheckIdentity(); }
  // More steps before the resets; false counts as a failure.
  virtual bool PreparePolling(QDDriverConnection& connection);
  // Sets one thing back in the instrument; false counts as a failure.
  virtual bool WriteReset(QDDriverConnection& connection, const Reset& reset);
  // Writes what users have forced; what fails is asked for again.
  virtual void WriteForcedOutputs(QDDriverConnection& connection);
  virtual bool SkipsBlock(int block) const;
  // How much of the block is asked for, where that depends on the instrument's options.
  virtual int BlockCount(int block) const;
  // Reads the block `step_`, and gives what Work answers.
  virtual int ReadBlock(QDDriverConnection& connection);
  // The scale of a field that has kOwnScale; under the driver's mutex.
  virtual double FieldScale(int variable) const;
  // What the fields cannot say of a block; under the driver's mutex, after its fields.
  virtual void DecodeMore(int block, const ModbusStation& reply);
  // After the last block: more steps, and the status of the cycle. False leaves it as it was.
  virtual bool EndCycle(QDDriverConnection& connection, int& status);
  // The resets that a user's reset of the variable asks for. Any thread.
  virtual uint32_t ResetsOf(unsigned index) const;
  // Before a record is due, whether or not there is one to store.
  virtual void PrepareRecord();
  // The value stored for the variable; under the driver's mutex.
  virtual double StoredValue(int index, CVariable& variable) const;
  // The range of a counter of the history; nothing when the variable is none. Any thread.
  virtual std::optional<CounterRange> CounterOf(int index) const;
  // What one count of a counter is worth, as it is read now or in records of that layout, which the
  // instrument has kept itself.
  virtual double CountsAs(int counter, const StdLayout* kept) const;
  // The type of the variable's column in a new file.
  virtual uint16_t StoredType(int index) const;
  // The column of a stored variable in the file, or -1. Any thread.
  virtual int StoredColumn(const QDStdFile& file, int index) const;
  // What the variable's loaded values are multiplied by. The caller's thread.
  virtual double HistoryFactor(int index);
  // The header variables of the model's table.
  void AddModelHeader(StdFileTemplate& header) const;
  // Header variables that the table lacks.
  virtual void AddHeader(StdFileTemplate& header) const;
  // How the current record of the file gives the variable, where the tables' way does not do; empty
  // elsewhere. The caller's thread.
  virtual RecordColumn OwnColumn(QDStdFile& file, int index) const;

  // Steps that models share.

  // The digits among so many bytes from register 1400 on; `flash`: whether the first is an "F".
  bool ReadFirmwareVersion(QDDriverConnection& connection, int bytes, int& version,
                           bool* flash = nullptr);
  // SetupDeviceCommunications of the instruments that keep their line in the registers 1000 to
  // 1002.
  bool WriteLineSettings(QDDriverConnection& connection, int station, int baud);
  // The block was read: goes on to the next one or ends the cycle. Gives what Work answers.
  int BlockDone(QDDriverConnection& connection);
  // Has the polling thread read or write the set-up behind a progress dialog of so many steps.
  // Users may cancel the reading.
  bool RequestRead(int steps, const QDDeviceRequest::Job& job);
  bool RequestWrite(int steps, const QDDeviceRequest::Job& job);
  // A user's reset: switches a coil on, and waits. These counters begin anew with it.
  bool RequestReset(int coil, const std::vector<int>& counters, int function = 5);
  // RequestRead, in `request_tries_` attempts, for a record that is told whose it is.
  bool RequestRecord(QDCfgRecord& record, int steps, const QDDeviceRequest::Job& attempt);
  // Asks for resets before the next block. Any thread.
  void AskResets(uint32_t which) { pending_resets_ |= which; }
  // Switches on a coil that resets something. True also when the instrument refuses: it goes on
  // with its old extremes, and is polled like any other.
  bool SwitchOnToReset(QDDriverConnection& connection, int coil, int function = 5);
  void EnableVariable(int index, bool enable);
  // Those that the patterns give.
  void EnableVariables(std::wstring_view patterns, bool enable);
  // The instrument's code of a line speed, or -1.
  int RateCode(int baud) const;
  // The month's file for a record of that time, made when it is missing, and with a column for each
  // variable that is stored; false when it cannot be written.
  virtual bool OpenMonth(QDStdFile& file, const QDDateTime& time);
  // What a new month's file holds.
  StdFileTemplate NewFile();
  // What the present readings of counters are of, by the counters' codes.
  CounterSources::ByCode SourcesOfReadings();
  // Whether a counter has no reading yet with which a history could begin: 0 would be one.
  bool LacksFirstReading();
  // Whether a record has readings of the present source.
  bool HasStored() const { return has_stored_; }
  // Whether the next record has to do without the counter's reading: it has told none in the
  // period, or has fallen to 0 before its first record, as behind a gateway that lost it.
  bool LacksReading(int index) const;
  // A record has the present readings.
  void NoteStored();
  // Counters were set to another reading, or may have been: the record of their next one tells that
  // they have not gained what lies between. On the polling thread.
  void CountersWereSet(const std::vector<int>& counters);
  // Takes the instrument's number: its model's code times `divisor`, and a serial number, which is
  // 0 where the instrument has none.
  void TakeSerialNumber(uint32_t number, uint32_t divisor = UINT32_MAX) {
    serial_number_ = number % divisor == 0 ? 0 : number;
  }

 private:
  class HistoryColumns;

  bool WriteResets(QDDriverConnection& connection);
  void ForgetValues(int block);
  void Decode(int block, const ModbusStation& reply);
  void DecodeField(const ModelTables::BlockField& field, const ModbusStation& reply);
  int NextBlock(int block) const;
  int FinishCycle(QDDriverConnection& connection);
  bool StoreRecord(const QDDateTime& date);

  // Asks for its number, and has it identified anew if that is another one. False without an
  // answer.
  bool TellsNumber(QDDriverConnection& connection);
  // Whether a counter has fallen, or gained far more than usual since its last reading, as that of
  // another instrument may; and the most counts that one has gained. Only where a number tells
  // which one it is.
  bool HasJumped(int block, const ModbusStation& reply, double& gained);
  // Whether what has a scale that the instrument tells leaps in the reply, as with another scale.
  bool HasLeaped(int block, const ModbusStation& reply) const;
  // Before counters are read: takes the values away that are of another instrument or scale.
  void NoteCounterSource();
  // What all present readings of counters are of.
  struct PresentSource {
    uint32_t serial_number = 0;
    int station = 0;
    std::vector<double> steps;  // what one count is worth, in the order of the tables
    bool operator==(const PresentSource&) const = default;
  };

  const ModelTables& tables_;
  uint32_t serial_number_ = 0;   // 0: it tells none; the polling thread's
  PresentSource read_from_;      // guarded by the driver's mutex
  std::set<int> counted_;        // counters above 0 before the first record; the polling thread's
  std::set<int> told_negative_;  // variables of which the log says so; the polling thread's
  std::atomic<uint32_t> pending_resets_{0};
  // Counts that a counter has lately gained between two readings, at most; the polling thread's.
  double usual_gain_ = 0;
  bool record_is_near_ = false;  // the polling thread's
  bool has_stored_ = false;      // a record of its present source; the polling thread's
  bool refuses_resets_ = false;  // the log says so; the polling thread's
};

// Moves a job's progress on; false when the user has cancelled it.
inline bool Reach(QDProgress& progress, int position) {
  progress.SetPos(position);
  return !progress.Cancelled();
}
