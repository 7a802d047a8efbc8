#include "driversupport/history/virtual_file.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/system/storage/files.h"
#include "testing/temporary_root.h"
#include "tools/format.h"

namespace {

constexpr const wchar_t* kPath = L"C:\\Data\\2020\\01\\Line 1 01-2020.vir";
constexpr double kDay = 43831;  // 2020-01-01
constexpr double kMinute = 1.0 / 1440;

class VirtualFile : public testing::Test {
 protected:
  VirtualFile() {
    QDVirtualFile::CNewFileTemplate header(L"1.0");
    header.AddHeaderVariable(900);
    header.AddHeaderVariable(L"Line 1");
    EXPECT_TRUE(QDVirtualFile::Create(kPath, header));
  }

  // A record whose values are its minute, by the codes from 1 on.
  static bool Store(int minute, int values = 2) {
    QDVirtualFile file;
    if (!file.Open(kPath, false) || !file.NewRecord()) return false;
    file.SetDateRecord(kDay + minute * kMinute);
    for (int code = 1; code <= values; ++code) file.SetValue(code, minute);
    return file.Update();
  }

  static std::string Records() {
    QDVirtualFile file;
    if (!file.Open(kPath, true)) return "closed";
    std::string out;
    for (int i = 0; i < file.NRecords(); ++i) {
      if (file.GoRecord(i)) out += std::to_string(std::lround(file.VarValue(2))) + " ";
    }
    return out;
  }

  TemporaryRoot root_;
};

TEST_F(VirtualFile, HasTheSameBytesEverywhere) {
  ASSERT_TRUE(Store(0, 1));
  const uint8_t expected[] = {
      3,    0,    0,   0, '1', 0, '.', 0, '0',  0,                 // version
      0x84, 0x03, 0,   0, 6,   0, 0,   0,                          // seconds, length of the name
      'L',  0,    'i', 0, 'n', 0, 'e', 0, ' ',  0,    '1',  0,     //
      20,   0,    0,   0, 0,   0, 0,   0, 0xE0, 0x66, 0xE5, 0x40,  // length, date
      1,    0,    0,   0, 0,   0, 0,   0, 0,    0,    0,    0};    // code, value
  EXPECT_EQ(root_.Read(kPath), std::string(std::begin(expected), std::end(expected)));
  EXPECT_EQ(root_.Read(L"C:\\Data\\2020\\01\\Line 1 01-2020.ivir"),
            std::string("\x50\x42\0\0\0\0\0\0\0\0\0\x01\0\0\0\x1E", 16));
}

TEST_F(VirtualFile, FindsRecordsByTime) {
  for (const int minute : {10, 30, 20}) EXPECT_TRUE(Store(minute));
  EXPECT_FALSE(Store(20)) << "that second is taken";
  // More variables than fit 32 kB, or are in the others.
  EXPECT_TRUE(Store(40, 5000));
  EXPECT_EQ(Records(), "10 20 30 40 ");

  QDVirtualFile file;
  ASSERT_TRUE(file.Open(kPath, true));
  EXPECT_EQ(file.Period(), 900u);
  const auto at = [](int minute) { return QDDateTime(2020, 1, 1, 0, minute, 0, 0, 0); };
  EXPECT_EQ(file.BeginTime(), at(10));
  EXPECT_EQ(file.EndTime(), at(40));
  struct {
    int minute, mode, record;
  } searches[] = {{20, 1, 0}, {20, 2, 1}, {10, 1, 0}, {25, 1, 1}, {25, 2, 2}, {50, 1, -1}};
  for (const auto& s : searches) {
    EXPECT_EQ(file.SearchByTime(at(s.minute), s.mode), s.record) << s.minute << ' ' << s.mode;
  }
  ASSERT_TRUE(file.GoLast());
  EXPECT_EQ(file.VarValue(5000), 40);
  EXPECT_EQ(file.VarValue(5001), QDVirtualFile::kNoValue);
  EXPECT_FALSE(file.NewRecord());
}

TEST_F(VirtualFile, JoinsTheRecordsOfEachRow) {
  constexpr double kSecond = 1.0 / 86400, kNone = QDVirtualFile::kNoValue;
  const struct {
    int minute, second;
    double first, second_value, third;
  } records[] = {{10, 0, 1, 2, kNone},
                 {10, 2, 3, kNone, kNone},
                 {10, 4, kNone, kNone, 4},
                 {20, 4, 5, 6, 7},
                 {30, 0, 8, 9, 10}};
  const std::string header = root_.Read(kPath);
  QDVirtualFile file;
  ASSERT_TRUE(file.Open(kPath, false));
  for (const auto& record : records) {
    ASSERT_TRUE(file.NewRecord());
    file.SetDateRecord(kDay + record.minute * kMinute + record.second * kSecond);
    file.SetValue(1, record.first);
    file.SetValue(2, record.second_value);
    file.SetValue(3, record.third);
    ASSERT_TRUE(file.Update());
  }
  ASSERT_TRUE(file.JoinRows(kPath));
  EXPECT_TRUE(root_.Read(kPath).starts_with(header));
  ASSERT_TRUE(file.Open(kPath, true));
  std::string rows;
  for (int i = 0; i < file.NRecords(); ++i) {
    ASSERT_TRUE(file.GoRecord(i));
    rows += Format("%.0f: %.0f %.0f %.0f\n", (file.Date() - kDay) / kSecond, file.VarValue(1),
                   file.VarValue(2), file.VarValue(3));
  }
  EXPECT_EQ(rows, "600: 3 2 4\n1200: 5 6 7\n1800: 8 9 10\n");
}

TEST_F(VirtualFile, CutsDatesDownToFiveSeconds) {
  QDVirtualFile file;
  ASSERT_TRUE(file.Open(kPath, false) && file.NewRecord());
  file.SetDateRecord(kDay + 600 * kMinute + 7.5 / 86400);
  QDDateTime time;
  ASSERT_TRUE(file.RecordDate(time));
  EXPECT_EQ(time, QDDateTime(2020, 1, 1, 10, 0, 5, 0, 0));
}

// A file without checks: only lengths and dates tell where records stand.
TEST_F(VirtualFile, LosesOnlyWhatIsDamaged) {
  for (const int minute : {1, 2, 3, 4}) ASSERT_TRUE(Store(minute));
  const std::string good = root_.Read(kPath);
  constexpr size_t kHeader = 30, kRecord = 36;
  const auto with = [&](size_t at, char byte) {
    std::string bytes = good;
    bytes[kHeader + at] = byte;
    return bytes;
  };
  struct {
    const char* damage;
    std::string bytes;
    const char* records;
  } cases[] = {
      {"length", with(kRecord, 33), "1 3 4 "},
      {"endless length", with(kRecord + 3, 0x7F), "1 3 4 "},
      {"date", with(kRecord + 11, 0x7F), "1 3 4 "},
      {"torn", good.substr(0, good.size() - 1), "1 2 3 "},
      {"torn length", good.substr(0, good.size() - kRecord + 3), "1 2 3 "},
  };
  for (const auto& c : cases) {
    ASSERT_TRUE(ReplaceFile(kPath, c.bytes));
    EXPECT_EQ(Records(), c.records) << c.damage;
    EXPECT_EQ(root_.Read(kPath), c.bytes) << "readers change nothing";
    EXPECT_TRUE(Store(5));
    DeleteFileW(IndexFile::PathOf(kPath));
    EXPECT_EQ(Records(), std::string(c.records) + "5 ") << c.damage;
  }
}

}  // namespace
