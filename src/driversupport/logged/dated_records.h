#pragma once

#include "driversupport/logged/record_dates.h"
#include "driversupport/logged/variable_list.h"

// The records of a data set in order of time, and a selection of them, which is what its users
// walk. All records are selected until SelectData, and again after one was added.
//
// `Cells` holds the values, a row a record; `Record` is made of it, a date and its row.
template <typename Cells, typename Record>
class DatedRecords {
 public:
  // A place in the selection. Good until a record is added.
  class Iterator {
   public:
    Iterator(const DatedRecords& records, int place) : records_(&records), place_(place) {}
    Record operator*() const { return records_->At(place_); }

    class Pointer {
     public:
      explicit Pointer(const Record& record) : record_(record) {}
      Record* operator->() { return &record_; }

     private:
      Record record_;
    };
    Pointer operator->() const { return Pointer(**this); }

    Iterator& operator++() { return *this += 1; }
    Iterator& operator--() { return *this += -1; }
    Iterator& operator+=(int count) {
      place_ += count;
      return *this;
    }
    Iterator operator+(int count) const { return Iterator(*this) += count; }
    Iterator operator-(int count) const { return Iterator(*this) += -count; }
    int operator-(const Iterator& other) const { return place_ - other.place_; }
    bool operator==(const Iterator& other) const { return place_ == other.place_; }
    auto operator<=>(const Iterator& other) const { return place_ <=> other.place_; }

   private:
    friend DatedRecords;
    const DatedRecords* records_;
    int place_;
  };

  // Empty; its records get a cell for each variable that the list has when the first one is made.
  explicit DatedRecords(const QDVariableList* variables) : variables_(variables) {}
  DatedRecords(const DatedRecords&) = delete;
  DatedRecords& operator=(const DatedRecords&) = delete;

  // The record of that very date, made if there is none.
  Record NewRecord(const QDDateTime& time) {
    if (!cells_) cells_ = std::make_unique<Cells>(variables_->NVars());
    bool added = false;
    const uint32_t row = dates_.Row(time, added);
    if (added) ResetBeginEnd();
    return {*cells_, time, row};
  }

  // The records from `from` on and before `to`, selected or not.
  struct Part {
    Iterator first, last;
    Iterator begin() const { return first; }
    Iterator end() const { return last; }
    bool IsEmpty() const { return first == last; }
  };
  Part Between(const QDDateTime& from, const QDDateTime& to) const {
    const int first = dates_.FirstNotBefore(from);
    return {{*this, first}, {*this, std::max(first, dates_.FirstNotBefore(to))}};
  }

  // Selects them.
  void SelectData(const QDDateTime& from, const QDDateTime& to) {
    const Part part = Between(from, to);
    begin_ = part.first.place_;
    end_ = part.last.place_;
  }
  void ResetBeginEnd() {
    begin_ = 0;
    end_ = kAll;
  }
  Iterator Begin() const { return {*this, begin_}; }
  Iterator End() const { return {*this, end_ == kAll ? dates_.Count() : end_}; }
  int NRecords() const { return End() - Begin(); }
  // The selected record that is nearest in time, the earlier of two; End() when none is selected.
  Iterator NearestRecord(const QDDateTime& time) const {
    const Iterator after{*this, dates_.FirstNotBefore(time)};
    if (NRecords() == 0 || after <= Begin()) return Begin();
    if (after >= End()) return End() - 1;
    const Iterator before = after - 1;
    return time - before->Time() <= after->Time() - time ? before : after;
  }

  // For range-based loops.
  Iterator begin() const { return Begin(); }
  Iterator end() const { return End(); }

 private:
  static constexpr int kAll = -1;

  Record At(int place) const {
    const RecordDates::Entry& entry = dates_[place];
    return {*cells_, entry.time, entry.row};
  }

  const QDVariableList* variables_;
  RecordDates dates_;
  std::unique_ptr<Cells> cells_;
  int begin_ = 0;
  int end_ = kAll;
};
