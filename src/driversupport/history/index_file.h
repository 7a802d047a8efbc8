#pragma once

#include <vector>

#include "support/data_file.h"
#include "tools/dates/date_time.h"

// What orders a file's records: the packed date, then two fields that tell records of one second
// apart (microseconds and phase; or contract and tariff).
struct IndexKey {
  uint32_t date = 0;
  uint32_t second = 0;
  uint32_t third = 0;
  auto operator<=>(const IndexKey&) const = default;
};

struct IndexEntry {
  IndexKey key;
  uint32_t offset = 0;  // of the record in the data file
  bool operator==(const IndexEntry&) const = default;
};

// How an index file lays out its entries of 16 bytes.
enum class IndexLayout {
  kThreeNumbers,  // three numbers of 32 bits, then the offset
  kClosures,      // a number of 32 bits, two bytes, then the offset
};

// Which record a search by time means when none has that very key.
enum SearchMode {
  kSearchExact = 0,
  kSearchBefore = 1,   // the last one before; of a time before all records, the first
  kSearchAfter = 2,    // the first one after; of a time after all records, the last
  kSearchNearest = 3,  // none outside the file's time
};

// The index beside a data file: an entry a record, in ascending order of their keys, each key once.
// Used by one thread at a time.
class IndexFile {
 public:
  explicit IndexFile(IndexLayout layout) : layout_(layout) {}

  // The data file's path with an "i" after its last point.
  static QDWString PathOf(const wchar_t* data_path);
  // Makes an empty one in place of whatever there is.
  static bool Create(const wchar_t* data_path);

  // False when there is none.
  bool Open(const wchar_t* data_path, bool read_only);
  void Close();
  bool IsOpen() const { return open_; }
  int Count() const { return count_; }

  // False when there is no such entry, or it cannot be read.
  bool Entry(int position, IndexEntry& entry);
  // The entry of the latest record; false in an empty index.
  bool Last(IndexEntry& entry) const;
  // A position, or -1.
  int Search(const IndexKey& key, int mode);
  // How many entries lie before the key; -1 when one on the way cannot be read.
  int Place(const IndexKey& key);
  // Whether every entry can be read.
  bool IsReadable() { return static_cast<int>(AllEntries().size()) == count_; }
  // The instants of the first and the last record; invalid in an empty index.
  QDDateTime BeginTime(int base_year) const { return TimeOf(first_, base_year); }
  QDDateTime EndTime(int base_year) const { return TimeOf(last_, base_year); }

  // Takes in what others have stored meanwhile. False when the index can't be read any more.
  bool Refresh();
  // Whether a record of that key is in the index.
  bool Has(const IndexKey& key) { return Search(key, kSearchExact) >= 0; }
  // Puts an entry in its place, and with `commit` on the disk. False, with the index as it was, for
  // a key that it has already, in a read-only index, and when the disk fails.
  bool Insert(const IndexEntry& entry, bool commit = true);
  // Writes what is only in memory yet. Whoever opens the file before finds its index too short, and
  // makes it anew.
  bool Commit();
  // Replaces all entries, given in any order; of equal keys the first stays. They are kept in
  // memory as long as they cannot be stored: the next Insert() tries again. Without `store` they
  // stay there.
  void Rewrite(std::vector<IndexEntry> entries, bool store = true);

 private:
  struct End {
    int position = -1;
    IndexEntry entry;
  };
  QDDateTime TimeOf(const End& end, int base_year) const;
  IndexEntry Decode(const uint8_t* bytes) const;
  void Encode(const IndexEntry& entry, uint8_t* bytes) const;
  bool OpenFile();
  void FindEnds();
  int FirstNotBefore(const IndexKey& key);
  std::vector<IndexEntry> AllEntries();
  bool Store(const std::vector<IndexEntry>& entries);
  void KeepInMemory(std::vector<IndexEntry> entries);

  const IndexLayout layout_;
  QDWString data_path_;
  std::shared_ptr<SharedDataFile> shared_;
  uint32_t version_ = 0;
  DataFile file_;
  std::vector<IndexEntry> in_memory_;  // stands in for a file that could not be written
  bool open_ = false;
  bool read_only_ = true;
  int count_ = 0;
  End first_;  // the first and last entries that can be read
  End last_;
};
