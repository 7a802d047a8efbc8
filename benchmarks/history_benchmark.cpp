// Stores records in a device's monthly file and appends the same bytes to a plain file with fsync;
// reads a month of 30 s records through QDStdFile, in plain blocks of 64 kB with the same decoding,
// and from SQLite. Prints how long ours takes in terms of theirs.
#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cstdio>

#include "driversupport/history/std_file.h"
#include "measure.h"
#include "platform/system/storage/files.h"
#include "support/data_bytes.h"
#include "testing/temporary_folder.h"

namespace {

constexpr int kVariables = 10;
constexpr int kMonth = 31 * 24 * 120;  // 89,280 records
constexpr const wchar_t* kPath = L"C:\\Data\\2024\\03\\Board 03-2024.std";

void Require(bool done, const char* what) {
  if (done) return;
  std::fprintf(stderr, "%s failed\n", what);
  std::exit(1);
}

void CreateMonth() {
  QDStdFile::CNewFileTemplate header("DrvBench", "Alpha", 1);
  for (int i = 0; i < kVariables; ++i) {
    header.AddRecordVariable(kStdUnsigned32, static_cast<uint16_t>(4 + i));
  }
  Require(QDStdFile::Create(kPath, header), "Create");
}

QDDateTime Time(int record) { return QDDateTime(2024, 3, 1, 0, 0, 30 * record, 0, 0); }

void Store(QDStdFile& file, int record) {
  file.NewRecord();
  file.SetValue(0, Time(record).OleDateTime());
  for (int i = 1; i <= kVariables; ++i) file.SetValue(i, record % 1000 + i);
  Require(file.Update(), "Update");
}

void CompareStoring(const std::string& folder) {
  constexpr int kBatch = 100;
  CreateMonth();
  QDStdFile file;
  Require(file.Open(kPath, false), "Open");
  const std::string record(4 + 4 * kVariables + 2, 'x');
  const int plain = open((folder + "/plain").c_str(), O_RDWR | O_CREAT | O_TRUNC, 0666);
  std::vector<double> ratios, ours, theirs;
  for (int round = 0; round < 21; ++round) {
    ours.push_back(Milliseconds([&] {
      for (int i = 0; i < kBatch; ++i) Store(file, round * kBatch + i);
    }));
    theirs.push_back(Milliseconds([&] {
      for (int i = 0; i < kBatch; ++i) {
        Require(write(plain, record.data(), record.size()) > 0 && fsync(plain) == 0, "append");
      }
    }));
    ratios.push_back(ours.back() / theirs.back());
  }
  close(plain);
  std::printf(
      "store a record      %6.3f ms, plain append with fsync %6.3f ms: %.2f times (at most 2.2)\n",
      Median(ours) / kBatch, Median(theirs) / kBatch, Median(ratios));
}

// The file is made with one write: storing it record by record would take long.
void FillMonth() {
  CreateMonth();
  std::string bytes;
  {
    QDStdFile file;
    Require(file.Open(kPath, false), "Open");
    Store(file, 0);
    Require(ReadFileBytes(kPath, bytes), "Read");
  }
  const size_t length = 4 + 4 * kVariables + 2;
  const std::string first = bytes.substr(bytes.size() - length);
  for (int i = 1; i < kMonth; ++i) {
    std::string record = first;
    auto* at = reinterpret_cast<uint8_t*>(record.data());
    PutBig32(at, PackStdDate(Time(i), 2000));
    for (int v = 0; v < kVariables; ++v) PutBig32(at + 4 + 4 * v, (i % 1000 + v) * 1000);
    SealBlock(at, length);
    bytes += record;
  }
  Require(ReplaceFile(kPath, bytes), "Write");
  DeleteFileW(IndexFile::PathOf(kPath));
  QDStdFile file;
  Require(file.Open(kPath, true) && file.NRecords() == kMonth, "Index");
}

double ReadOurs() {
  double sum = 0;
  QDStdFile file;
  Require(file.Open(kPath, true), "Open");
  const int count = file.NRecords();
  QDDateTime time;
  for (int i = 0; i < count; ++i) {
    Require(file.GoRecord(i), "GoRecord");
    file.RecordDate(time);
    sum += time.Seconds();
    for (int v = 1; v <= kVariables; ++v) sum += file.VarValue(v);
  }
  return sum;
}

double ReadBlocks() {
  double sum = 0;
  QDStdFile layout;
  Require(layout.Open(kPath, true), "Open");
  constexpr size_t kLength = 4 + 4 * kVariables + 2;
  // What the header says of each variable.
  struct Column {
    int offset;
    uint16_t word;
    double factor;
  };
  std::vector<Column> columns;
  for (int v = 1; v <= kVariables; ++v) {
    const StdRecordVariable& variable = layout.RecordVariable(v);
    const bool power = (variable.word & kStdCodeMask) >= 12;
    columns.push_back({variable.offset, variable.word, power ? 0.001 : 1});
  }
  const int file = open(NativePath(kPath).c_str(), O_RDONLY);
  std::vector<uint8_t> block(1 << 16);
  uint8_t head[20];
  Require(pread(file, head, sizeof(head), 0) == sizeof(head), "head");
  int64_t at = GetBig16(head + 18);
  for (;;) {
    const ssize_t read = pread(file, block.data(), block.size(), at);
    const size_t records = read > 0 ? static_cast<size_t>(read) / kLength : 0;
    if (records == 0) break;
    for (size_t r = 0; r < records; ++r) {
      const uint8_t* record = block.data() + r * kLength;
      Require(IsSoundBlock(record, kLength), "check");
      sum += UnpackStdDate(GetBig32(record), 2000).Seconds();
      for (const Column& column : columns) {
        sum += DecodeStdNumber(record + column.offset, column.word) * column.factor;
      }
    }
    at += static_cast<int64_t>(records * kLength);
  }
  close(file);
  return sum;
}

class Database {
 public:
  explicit Database(const std::string& path) {
    Require(sqlite3_open(path.c_str(), &db_) == SQLITE_OK, "SQLite");
    Run("create table month (time integer primary key, a real, b real, c real, d real, e real, "
        "f real, g real, h real, i real, j real)");
    Run("begin");
    sqlite3_stmt* insert;
    sqlite3_prepare_v2(db_, "insert into month values (?,?,?,?,?,?,?,?,?,?,?)", -1, &insert,
                       nullptr);
    QDStdFile file;
    Require(file.Open(kPath, true), "Open");
    QDDateTime time;
    for (int i = 0; i < file.NRecords(); ++i) {
      file.GoRecord(i);
      file.RecordDate(time);
      sqlite3_bind_int64(insert, 1, time.Seconds());
      for (int v = 1; v <= kVariables; ++v) sqlite3_bind_double(insert, v + 1, file.VarValue(v));
      Require(sqlite3_step(insert) == SQLITE_DONE, "insert");
      sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    Run("commit");
  }
  ~Database() { sqlite3_close(db_); }

  double Read() {
    double sum = 0;
    sqlite3_stmt* select;
    sqlite3_prepare_v2(db_, "select * from month order by time", -1, &select, nullptr);
    while (sqlite3_step(select) == SQLITE_ROW) {
      sum += static_cast<double>(sqlite3_column_int64(select, 0));
      for (int v = 1; v <= kVariables; ++v) sum += sqlite3_column_double(select, v);
    }
    sqlite3_finalize(select);
    return sum;
  }

 private:
  void Run(const char* sql) {
    Require(sqlite3_exec(db_, sql, nullptr, nullptr, nullptr) == SQLITE_OK, sql);
  }
  sqlite3* db_ = nullptr;
};

void CompareReading(const std::string& folder) {
  FillMonth();
  Database database(folder + "/month.db");
  std::vector<double> ours, blocks, sqlite;
  for (int round = 0; round < 21; ++round) {
    double sums[3];
    ours.push_back(Milliseconds([&] { sums[0] = ReadOurs(); }));
    blocks.push_back(Milliseconds([&] { sums[1] = ReadBlocks(); }));
    sqlite.push_back(Milliseconds([&] { sums[2] = database.Read(); }));
    Require(std::abs(sums[0] - sums[1]) < 1 && std::abs(sums[0] - sums[2]) < 1, "same values");
  }
  const double mine = Median(ours);
  std::printf("read %d records  %6.2f ms, blocks of 64 kB %6.2f ms: %.2f times (at most 2)\n",
              kMonth, mine, Median(blocks), mine / Median(blocks));
  std::printf("                    SQLite %6.2f ms: %.2f times as fast (at least 3)\n",
              Median(sqlite), Median(sqlite) / mine);
}

}  // namespace

int main() {
  const TemporaryFolder folder;
  setenv("MERIDANE_ROOT", folder.Path().c_str(), 1);
  CompareStoring(folder.Path());
  CompareReading(folder.Path());
}
