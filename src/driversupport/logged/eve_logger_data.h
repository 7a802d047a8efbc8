#pragma once

#include "driversupport/logged/dated_records.h"
#include "driversupport/logged/loaded_window.h"
#include "support/value.h"

// What is asked of an event data set: the variables that hold events, as "Meter1.TEVE".
class QDEveLoggerInfo : public QDVariableList {};

// The stored events of some variables between two dates (UTC), in memory: a record for each moment,
// in which a variable may have several values. Used as QDLoggerData is.
class QDEveLoggerData {
 public:
  // The values of the records, a row a record.
  class Cells {
   public:
    explicit Cells(unsigned columns) : columns_(columns) {}
    const std::vector<QDValue>& Values(uint32_t row, int column) const {
      static const std::vector<QDValue> none;
      return row < rows_.size() ? rows_[row][column] : none;
    }
    void Append(uint32_t row, int column, const QDValue& value) {
      while (rows_.size() <= row) rows_.emplace_back(columns_);
      rows_[row][column].push_back(value);
    }

   private:
    const unsigned columns_;
    std::vector<std::vector<std::vector<QDValue>>> rows_;
  };

  // What happened at one moment, by the variables' places in Info(). It stands for the record, as
  // QDLoggerData::CDataRecord does.
  class CDataRecord {
   public:
    CDataRecord(Cells& cells, const QDDateTime& time, uint32_t row)
        : cells_(&cells), time_(time), row_(row) {}

    const QDDateTime& Time() const { return time_; }
    bool IsValid(int i) const { return NValues(i) > 0; }
    int NValues(int i) const { return static_cast<int>(cells_->Values(row_, i).size()); }
    // The k-th value of the variable, in the order they were set.
    double Value(int i, int k) const { return cells_->Values(row_, i)[k].Numeric(); }
    void Value(int i, int k, QDValue& value) const { value = cells_->Values(row_, i)[k]; }

    // Adds a value to those that the variable has.
    void SetValue(int i, const QDValue& value) { cells_->Append(row_, i, value); }
    void SetValue(int i, double value) {
      QDValue number;
      number.SetNumeric(value);
      SetValue(i, number);
    }

   private:
    Cells* cells_;
    QDDateTime time_;
    uint32_t row_;
  };

  class CRecordGroup : public DatedRecords<Cells, CDataRecord> {
   public:
    explicit CRecordGroup(const QDEveLoggerInfo* info) : DatedRecords(info), info_(info) {}
    const QDEveLoggerInfo& Info() const { return *info_; }

   private:
    const QDEveLoggerInfo* info_;
  };

  QDEveLoggerData();
  virtual ~QDEveLoggerData() = default;
  QDEveLoggerData(const QDEveLoggerData&) = delete;
  QDEveLoggerData& operator=(const QDEveLoggerData&) = delete;

  // Takes a copy of the request and binds its variables. Those that no running driver has drop out
  // of it: look places up in Info(). What was loaded for another request is gone.
  virtual void Setup(const QDEveLoggerInfo& info);
  // Adds the events of the time. False when a driver could not load; what the others loaded stays.
  virtual bool Load(const QDDateTime& from, const QDDateTime& to);

  // Loads what is still missing of the time. The group then selects all that is loaded.
  bool SelectData(const QDDateTime& from, const QDDateTime& to);
  CRecordGroup& RecordGroup() { return *group_; }
  // Lets go of the drivers, before a long use of the records. Nothing more can be loaded then.
  void ReleaseDrivers() { info_.Unlock(); }
  // For the drivers that load: the record of that date, made if there is none.
  CDataRecord NewRecord(const QDDateTime& time) { return group_->NewRecord(time); }

  const QDEveLoggerInfo& Info() const { return info_; }
  // The time loaded so far, and the one last selected.
  void GetMargins(QDDateTime& from, QDDateTime& to) const { window_.GetMargins(from, to); }
  void GetSelectedMargins(QDDateTime& from, QDDateTime& to) const {
    window_.GetSelectedMargins(from, to);
  }

 private:
  QDEveLoggerInfo info_;
  std::unique_ptr<CRecordGroup> group_;
  LoadedWindow window_;
};
