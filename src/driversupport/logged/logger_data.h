#pragma once

#include "driversupport/logged/dated_records.h"
#include "driversupport/logged/loaded_window.h"
#include "driversupport/logged/loading_watch.h"
#include "driversupport/logged/record_cells.h"

// What is asked of a logged data set: variables, whose names may carry a tariff filter.
class QDLoggerInfo : public QDVariableList {
 public:
  // Whether a variable without a value in a record counts as 0. The data set only hands it on.
  void EnableVariablesDefaultValue(bool enable) { default_value_ = enable; }
  bool IsEnableVariablesDefaultValue() const { return default_value_; }

 private:
  bool default_value_ = false;
};

// The stored values of some variables between two dates (UTC), in memory:
//
//   QDLoggerInfo info;
//   info.AddVariable(L"Meter1.AE");
//   QDLoggerData data;
//   data.Setup(info);
//   data.SelectData(from, to);
//   for (const QDLoggerData::CDataRecord& record : data.RecordGroup(period)) {
//     if (record.IsValid(0)) Show(record.Time(), record.Value(0));
//   }
//
// The drivers load their files into it through NewRecord and SetPeriod. Used by one thread at a
// time; it keeps the drivers of its variables alive.
class QDLoggerData {
 public:
  // The values of one date, by the variables' places in Info(). It stands for the record: the group
  // has the values, copies mean the same ones. Good as long as the group. Indices are not checked.
  class CDataRecord {
   public:
    CDataRecord(RecordCells& cells, const QDDateTime& time, uint32_t row)
        : cells_(&cells), time_(time), row_(row) {}

    const QDDateTime& Time() const { return time_; }
    bool IsValid(int i) const { return cells_->IsValid(row_, i); }
    // The number, 0 when there is none.
    double Value(int i) const { return cells_->Number(row_, i); }
    void Value(int i, QDValue& value) const { cells_->Get(row_, i, value); }
    // The value where it lies, if it is no number; else null.
    const QDValue* OtherValue(int i) const { return cells_->Other(row_, i); }

    void ClearValue(int i) { cells_->Clear(row_, i); }
    void SetValue(int i, double value) { cells_->Set(row_, i, value); }
    void SetValue(int i, const QDValue& value) { cells_->Set(row_, i, value); }
    void AddValue(int i, double value) { SetValue(i, Value(i) + value); }

   private:
    friend class VariableSummaries;  // which reads many rows at once

    RecordCells* cells_;
    QDDateTime time_;
    uint32_t row_;
  };

  class CRecordGroup : public DatedRecords<RecordCells, CDataRecord> {
   public:
    explicit CRecordGroup(const QDLoggerInfo* info) : DatedRecords(info), info_(info) {}
    // The source's selected records in steps of a longer period, which count from `origin` if
    // given.
    CRecordGroup(const CRecordGroup& source, const QDDateTimeSpan& period,
                 const QDDateTime* origin = nullptr);

    const QDDateTimeSpan& Period() const { return period_; }
    // The shortest time between two selected records, at most the period.
    QDDateTimeSpan MinIntersampleTime() const;
    const QDLoggerInfo& Info() const { return *info_; }

   private:
    friend class QDLoggerData;
    void ResampleFrom(const CRecordGroup& source, const QDDateTime* origin);

    const QDLoggerInfo* info_;
    QDDateTimeSpan period_;
  };

  QDLoggerData();
  virtual ~QDLoggerData();
  QDLoggerData(const QDLoggerData&) = delete;
  QDLoggerData& operator=(const QDLoggerData&) = delete;

  // Takes a copy of the request and binds its variables. Those that no running driver has drop out
  // of it: look places up in Info(). What was loaded for another request is gone.
  virtual void Setup(const QDLoggerInfo& info);
  // Adds the records of the time to the base group. False when a driver could not load; what the
  // others loaded stays.
  virtual bool Load(const QDDateTime& from, const QDDateTime& to);

  // The steps in which the records will be read, before they are loaded. Values that never change
  // are then made for these only.
  void ExpectSteps(const QDDateTimeSpan& steps) { expected_steps_ = steps; }
  const QDDateTimeSpan& ExpectedSteps() const { return expected_steps_; }

  // Loads what is still missing of the time. The base group then selects all that is loaded.
  bool SelectData(const QDDateTime& from, const QDDateTime& to);
  // The records in steps of the period: those as loaded, if they are no closer together. Good until
  // something more is loaded.
  CRecordGroup& RecordGroup(const QDDateTimeSpan& period);
  // One record that sums up the loaded ones from `from` on and before `to`, dated as the first of
  // them; null when there is none. Good until another time is asked for or something is loaded.
  CDataRecord* DataRecord(const QDDateTime& from, const QDDateTime& to);

  // Lets go of the drivers, before a long use of what there is. Nothing more can be loaded then,
  // nor summed up in other steps.
  void ReleaseDrivers() { info_.Unlock(); }
  // Lets go of the drivers, and of all records but those of the group, which RecordGroup has given.
  void ReleaseAllBut(const CRecordGroup& group);

  // For the drivers that load: the record of that date, and the time between two records, of which
  // the shortest counts. Throws LoadingEnded when nobody waits for the data any more, or when there
  // are too many.
  CDataRecord NewRecord(const QDDateTime& time) {
    constexpr uint32_t kRecordsBetweenLooks = 1024;
    if (++records_asked_ % kRecordsBetweenLooks == 0) CheckRoom(0);
    return Base().NewRecord(time);
  }
  void SetPeriod(const QDDateTimeSpan& period);
  // Ends the loading if so many more records have no room, before they are made.
  void CheckRoom(int64_t more_records);
  // Whether more values were asked for than a data set takes; it then has none.
  bool WasTooMuch() const { return was_too_much_; }

  const QDDateTimeSpan& Period() const { return groups_.front()->Period(); }
  const QDLoggerInfo& Info() const { return info_; }
  // The time loaded so far, and the one last selected.
  void GetMargins(QDDateTime& from, QDDateTime& to) const { window_.GetMargins(from, to); }
  void GetSelectedMargins(QDDateTime& from, QDDateTime& to) const {
    window_.GetSelectedMargins(from, to);
  }
  // Narrows the selected time to the dates of the first and last selected records, if there are
  // any.
  void UpdateSelectedMargins(const QDDateTime& from, const QDDateTime& to);
  // Forgets all that was loaded; the request stays.
  void ResetRecords();

 private:
  CRecordGroup& Base() { return *groups_.front(); }
  void ClearRecordGroups();
  void TakeRoom(int64_t more_records);

  QDLoggerInfo info_;
  // The records as loaded, then a group for each longer period that was asked for.
  std::vector<std::unique_ptr<CRecordGroup>> groups_;
  LoadedWindow window_;
  LoadingWatch::Share room_;
  QDDateTimeSpan expected_steps_;
  uint32_t records_asked_ = 0;
  bool was_too_much_ = false;

  struct Summary;  // what DataRecord gave last
  std::unique_ptr<Summary> summary_;
};
