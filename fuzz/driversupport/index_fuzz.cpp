#include "driversupport/history/std_file.h"
#include "fuzz/fuzz.h"
#include "testing/temporary_root.h"

namespace {

constexpr const wchar_t* kPath = L"C:\\month.std";
constexpr int kRecords = 5;

QDDateTime Hour(int hour) { return {2024, 3, 1, hour, 0, 0, 0, 0}; }

bool Store(int hour) {
  QDStdFile file;
  if (!file.Open(kPath, false) || !file.NewRecord()) return false;
  file.SetValue(0, Hour(hour).OleDateTime());
  return file.Update();
}

// The hours of all records, as a loader goes through them.
std::vector<int> Hours() {
  QDStdFile file;
  EXPECT_TRUE(file.Open(kPath, true));
  std::vector<int> hours;
  for (int i = file.SearchByTime(Hour(0), kSearchBefore); i >= 0 && i < file.NRecords(); ++i) {
    QDDateTime time;
    if (file.GoRecord(i) && file.RecordDate(time)) hours.push_back(time.Hour());
  }
  return hours;
}

}  // namespace

// Whatever stands in the index: it costs no record, and those that are stored next are kept too.
TEST(Fuzz, Index) {
  const TemporaryRoot root;
  const QDWString index = IndexFile::PathOf(kPath);
  ASSERT_TRUE(QDStdFile::Create(kPath, {"DrvArvel", "Alpha", 1}));
  for (int i = 0; i < kRecords; ++i) ASSERT_TRUE(Store(2 * i + 1));
  const std::string data = root.Read(kPath), sound = root.Read(index);
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(kPath, data);
        root.Write(index, bytes);
        Hours();
        EXPECT_TRUE(Store(4));
        _wremove(index);
        EXPECT_EQ(Hours(), std::vector({1, 3, 4, 5, 7, 9}));
      },
      {sound});
}
