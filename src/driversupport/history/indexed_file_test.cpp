#include "driversupport/history/indexed_file.h"

#include <gtest/gtest.h>

#include "driversupport/history/std_file.h"
#include "driversupport/history/virtual_file.h"
#include "testing/temporary_root.h"

namespace {

constexpr const wchar_t* kPath = L"C:\\Data\\Board 03-2024.std";
constexpr const wchar_t* kIndex = L"C:\\Data\\Board 03-2024.istd";
constexpr int kRecords = 7;
constexpr size_t kEntry = 16;

QDDateTime Hour(int hour) { return QDDateTime(2024, 3, 1, hour, 0, 0, 0, 0); }

bool Create(QDStdFile&) {
  QDStdFile::CNewFileTemplate header("DrvArvel", "Alpha", 1);
  return QDStdFile::Create(kPath, header);
}
void SetDate(QDStdFile& file, const QDDateTime& time) { file.SetValue(0, time.OleDateTime()); }

bool Create(QDVirtualFile&) {
  QDVirtualFile::CNewFileTemplate header(L"1.0");
  header.AddHeaderVariable(900);
  header.AddHeaderVariable(L"Board");
  return QDVirtualFile::Create(kPath, header);
}
void SetDate(QDVirtualFile& file, const QDDateTime& time) {
  file.SetDateRecord(time.OleDateTime());
  file.SetValue(1, 0);
}

// A file with a record at each odd hour, and its index.
template <typename File>
class DamagedIndex : public testing::Test {
 protected:
  DamagedIndex() {
    File file;
    EXPECT_TRUE(Create(file));
    for (int i = 0; i < kRecords; ++i) EXPECT_TRUE(Store(2 * i + 1));
    sound_ = root_.Read(kIndex);
  }

  static bool Store(int hour) {
    File file;
    if (!file.Open(kPath, false) || !file.NewRecord()) return false;
    SetDate(file, Hour(hour));
    return file.Update();
  }

  // The hours of the records from that one on, as a loader finds them.
  static std::vector<int> From(int hour) {
    File file;
    EXPECT_TRUE(file.Open(kPath, true));
    std::vector<int> hours;
    for (int i = file.SearchByTime(Hour(hour), kSearchBefore); i >= 0 && i < file.NRecords(); ++i) {
      QDDateTime time;
      if (file.GoRecord(i) && file.RecordDate(time) && time >= Hour(hour)) {
        hours.push_back(time.Hour());
      }
    }
    return hours;
  }

  TemporaryRoot root_;
  std::string sound_;
};

using Kinds = testing::Types<QDStdFile, QDVirtualFile>;
TYPED_TEST_SUITE(DamagedIndex, Kinds);

}  // namespace

TYPED_TEST(DamagedIndex, HidesNoRecordFromASearch) {
  for (size_t at = 0; at < kRecords * kEntry; at += kEntry) {
    // The year a bit lower, a bit higher, and no entry at all.
    std::string damaged[] = {this->sound_, this->sound_, this->sound_};
    damaged[0][at] ^= 0x20;
    damaged[1][at] ^= 0x04;
    damaged[2].replace(at, kEntry, kEntry, '\xFF');
    for (const std::string& index : damaged) {
      for (const int hour : {0, 6, 12}) {
        this->root_.Write(kIndex, index);
        std::vector<int> expected;
        for (int h = hour + 1; h < 2 * kRecords; h += 2) expected.push_back(h);
        EXPECT_EQ(this->From(hour), expected) << "entry " << at / kEntry << " from " << hour;
      }
    }
  }
}

TYPED_TEST(DamagedIndex, LosesNoRecordWhenOneIsStoredInBetween) {
  this->root_.Write(kIndex, this->sound_.replace(kEntry, kEntry, kEntry, '\xFF'));
  EXPECT_TRUE(this->Store(12));
  EXPECT_EQ(this->From(0), std::vector<int>({1, 3, 5, 7, 9, 11, 12, 13}));
}

// Many in a row have their index written once. Before that a reader finds them all the same, and so
// does whoever opens the file after a crash.
TYPED_TEST(DamagedIndex, IsMadeAnewWhenMostOfItWasNotWrittenYet) {
  std::vector<int> hours = this->From(0);
  for (const bool is_committed : {false, true}) {
    const std::string before = this->root_.Read(kIndex);
    TypeParam file;
    ASSERT_TRUE(file.Open(kPath, false));
    for (int hour = is_committed ? 8 : 2; hours.size() < (is_committed ? 13u : 10u); hour += 2) {
      ASSERT_TRUE(file.NewRecord());
      SetDate(file, Hour(hour));
      ASSERT_TRUE(file.UpdateUncommitted());
      hours.insert(std::ranges::lower_bound(hours, hour), hour);
    }
    EXPECT_EQ(this->root_.Read(kIndex), before);
    if (is_committed) {
      EXPECT_TRUE(file.Commit());
      EXPECT_EQ(this->root_.Read(kIndex).size(), hours.size() * kEntry);
    }
    EXPECT_EQ(this->From(0), hours);
  }
}
