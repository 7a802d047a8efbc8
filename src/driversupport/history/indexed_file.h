#pragma once

#include "driversupport/history/index_file.h"

// A monthly file of appended records with its index, whatever the records look like. It survives a
// crash at any moment: a record that Update() has reported stored is found again, and a
// half-written one is cut off by the next writer. Used by one thread at a time; every reader opens
// its own, also while a device appends.
//
// A kind of file derives from it, and says how its header and its records are read and written.
class IndexedFile {
 public:
  IndexedFile(const IndexedFile&) = delete;
  IndexedFile& operator=(const IndexedFile&) = delete;
  virtual ~IndexedFile() = default;

  // Closes what was open. False, and closed, when there is no such file or its header is damaged.
  bool Open(const wchar_t* path, bool read_only);
  // After Open() has failed: see OpenToAdd in support/data_file.h.
  bool MayBeReplaced() const { return may_be_replaced_; }
  void Close();
  // Every stored record is on disk already.
  void Flush() {}
  bool IsOpen() const { return data_.IsOpen() && index_.IsOpen(); }
  // Whether the record has values that Update() has not stored yet.
  bool IsDirty() const { return dirty_; }

  // Records are numbered from 0 in order of time. A reader sees those stored when it opened the
  // file.
  int NRecords() const { return index_.Count(); }
  QDDateTime BeginTime() const { return index_.BeginTime(base_year_); }
  QDDateTime EndTime() const { return index_.EndTime(base_year_); }

  // Makes a record the current one; values not stored yet are dropped. A record that is damaged
  // makes the index be built anew without it, once, when `rebuild` allows it.
  bool GoRecord(int record, bool rebuild = true);
  bool GoFirst() { return GoRecord(0, true); }
  bool GoLast() { return GoRecord(NRecords() - 1, true); }

  // Begins an empty record; false in a read-only file.
  bool NewRecord();
  // Stores the record begun with NewRecord(); true once it is on disk, or when it holds nothing.
  // False, and the file as it was, if it is read-only, has a record of that very key, the record
  // has no date, another file has taken its place meanwhile, or the disk fails.
  bool Update() { return Store(true); }
  // Stores one of many records in a row: only Commit() waits for the disk, once for all of them. A
  // crash before it may cost them, and no others.
  bool UpdateUncommitted() { return Store(false); }
  bool Commit();

  // Goes through a file that has no index, and makes none: `take` sees each record as the current
  // one, in the order of their bytes. False when `take` is, and at the first thing that is damaged
  // or cut short, unless it is a damaged record and those are skipped. The header stays readable
  // until Close().
  bool ReadThrough(const wchar_t* path, bool skip_damaged, const std::function<bool()>& take);

  // Takes the records from `begin` on and before `end` out of the file of that path, and closes it.
  bool RemoveRecords(const wchar_t* path, int begin, int end);

  // Deletes a data file and its index; answers whether there was a data file to delete.
  static bool DeleteFileW(const wchar_t* path);

 protected:
  // Puts what `write` writes in the place of a data file: whoever opens it finds either. Those who
  // have it open go on reading the former.
  static bool SwapFile(const wchar_t* path, const std::function<bool(int file)>& write);
  // Moves a data file aside to a backup name and deletes its index. True also when there is none.
  static bool RenameFile(const wchar_t* path);
  // Makes a new data file with an empty index; an existing one is moved aside.
  static bool CreateFile(const wchar_t* path, const std::function<bool(int file)>& write_header);

  explicit IndexedFile(IndexLayout layout) : index_(layout) {}

  // What a kind of file says

  // Reads the header from data_ and sets records_begin_ and base_year_; false when it is damaged.
  virtual bool ReadHeader() = 0;
  // Forgets what ReadHeader() has learned.
  virtual void ClearHeader() = 0;
  // False for files whose records have no date: they can be read by number only if they have an
  // index.
  virtual bool HasKeys() const { return true; }

  enum class Found {
    kRecord,
    kDamaged,     // a record stood there, or will again further on
    kIncomplete,  // the file ends within it
  };
  // Reads the record at the offset in place of the current one; `next` becomes the place behind it.
  virtual Found LoadRecord(int64_t offset, int64_t& next) = 0;
  virtual void ClearRecord() = 0;
  // How many whole records a file of that length holds; -1 when its length doesn't tell.
  virtual int CountRecords(int64_t) const { return -1; }
  // The key of the current record; false when it has no date.
  virtual bool RecordKey(IndexKey& key) const = 0;
  // The current record as it goes to disk, all that belongs to it; false when it cannot be written.
  virtual bool RecordBytes(std::vector<uint8_t>& bytes) = 0;

  // What they share

  // As the index searches; one that disagrees with the records on the way is built anew first.
  int Search(const IndexKey& key, int mode);

  DataFile data_;
  int64_t records_begin_ = 0;
  int base_year_ = 2000;
  bool dirty_ = false;

 private:
  bool Store(bool commit);
  bool OpenIndex(const wchar_t* path);
  int64_t Walk(int64_t offset, std::vector<IndexEntry>& found);
  int64_t RebuildIndex();
  bool Agrees(int position);
  int64_t IndexedEnd(int64_t length);
  bool CoverData();

  IndexFile index_;
  std::shared_ptr<SharedDataFile> shared_;
  uint32_t version_ = 0;  // of the data file
  bool read_only_ = true;
  bool may_be_replaced_ = false;
  int current_ = -1;
};
