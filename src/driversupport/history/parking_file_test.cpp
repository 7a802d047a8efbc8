#include "driversupport/history/parking_file.h"

#include <gtest/gtest.h>

#include "platform/system/storage/files.h"
#include "testing/temporary_root.h"

namespace {

constexpr const wchar_t* kPath = L"C:\\Data\\2024\\03\\Zone 03-2024.pkc";

QDDateTime Minute(int minute) { return {2024, 3, 5, 0, minute, 0, 0, 0}; }

bool Store(const QDDateTime& time, double occupancy) {
  QDStdParkingFile file;
  if (!file.Open(kPath, false) || !file.NewRecord()) return false;
  file.SetValue(file.DateIndex(), time.OleDateTime());
  file.SetValue(file.StdCode2VarIndex(4010), occupancy);
  return file.Update();
}

bool Create(bool with_date = true) {
  QDStdParkingFile::CNewFileTemplate header("DrvParking", "Alpha", with_date);
  header.AddRecordVariable(kStdUnsigned16, 4010);
  return QDStdParkingFile::Create(kPath, header);
}

}  // namespace

TEST(QDStdParkingFile, StoresRecordsBehindEachOther) {
  const TemporaryRoot root;
  ASSERT_TRUE(Create());
  const std::string header = root.Read(kPath);
  EXPECT_TRUE(Store(QDDateTime(2024, 3, 5, 14, 7, 9, 0, 0), 55.5));
  const std::string record("\x60\xCA\xE1\xC9\x15\xAE\0\x68", 8);
  EXPECT_EQ(root.Read(kPath), header + record);
  EXPECT_FALSE(Store(QDDateTime(2024, 3, 5, 14, 7, 9, 0, 0), 1)) << "not later";
  // A record that a power cut tore is written over.
  ASSERT_TRUE(ReplaceFile(kPath, header + record + "torn"));
  EXPECT_TRUE(Store(QDDateTime(2024, 3, 5, 14, 8, 0, 0, 0), 7));
  EXPECT_EQ(root.Read(kPath).size(), header.size() + 16);

  QDStdParkingFile file;
  ASSERT_TRUE(file.Open(kPath, true));
  EXPECT_EQ(file.NRecords(), 2);
  EXPECT_EQ(file.Period(), -1);
  ASSERT_TRUE(file.GoFirst());
  EXPECT_EQ(file.VarValue(1), 55.5);
  ASSERT_TRUE(file.GoLast());
  EXPECT_EQ(file.VarValue(1), 7);
  EXPECT_FALSE(file.NewRecord());
}

TEST(QDStdParkingFile, SearchesPastDamagedRecords) {
  const TemporaryRoot root;
  ASSERT_TRUE(Create());
  const size_t header = root.Read(kPath).size();
  for (int i = 0; i < 8; ++i) ASSERT_TRUE(Store(Minute(10 * i), i));
  std::string bytes = root.Read(kPath);
  for (const int damaged : {0, 4}) ++bytes[header + damaged * 8 + 5];
  ASSERT_TRUE(ReplaceFile(kPath, bytes));
  QDStdParkingFile file;
  ASSERT_TRUE(file.Open(kPath, true));
  EXPECT_EQ(file.BeginTime(), Minute(10));
  EXPECT_FALSE(file.GoRecord(4));
  struct {
    int minute, mode, record;
  } searches[] = {{0, 1, 1},   {0, 2, -1}, {10, 1, 1}, {35, 1, 3}, {35, 2, 5},
                  {40, 1, 3},  {45, 1, 3}, {50, 2, 5}, {55, 1, 5}, {70, 1, 7},
                  {75, 1, -1}, {75, 2, 7}, {30, 3, -1}};
  for (const auto& s : searches) {
    EXPECT_EQ(file.SearchByTime(Minute(s.minute), s.mode), s.record) << s.minute << ' ' << s.mode;
  }
}

TEST(QDStdParkingFile, TakesARecordBetweenOthersAndLetsSomeGo) {
  const TemporaryRoot root;
  ASSERT_TRUE(Create());
  for (const int minute : {30, 40, 10, 35, 20}) EXPECT_TRUE(Store(Minute(minute), minute));
  EXPECT_FALSE(Store(Minute(35), 1)) << "it has one of that time";
  QDStdParkingFile file;
  const auto minutes = [&] {
    std::vector<double> values;
    EXPECT_TRUE(file.Open(kPath, true));
    for (int i = 0; i < file.NRecords(); ++i) {
      EXPECT_TRUE(file.GoRecord(i));
      values.push_back(file.VarValue(1));
    }
    return values;
  };
  EXPECT_EQ(minutes(), (std::vector<double>{10, 20, 30, 35, 40}));
  EXPECT_TRUE(file.RemoveRecords(kPath, 1, 3));
  EXPECT_EQ(minutes(), (std::vector<double>{10, 35, 40}));
}

TEST(QDStdParkingFile, RefusesFilesWithoutDates) {
  const TemporaryRoot root;
  ASSERT_TRUE(Create(false));
  QDStdParkingFile file;
  EXPECT_FALSE(file.Open(kPath, true));
  ASSERT_TRUE(Create());
  EXPECT_TRUE(file.Open(kPath, true));
  EXPECT_TRUE(file.Open(kPath, true));
  EXPECT_EQ(_waccess(L"C:\\Data\\2024\\03\\Zone 03-2024.pk1", 0), 0) << "moved aside";
}

TEST(QDStdParkingFile, BeginsAnewAfterAHalfWrittenHeader) {
  const TemporaryRoot root;
  ASSERT_TRUE(Create());
  ASSERT_TRUE(ReplaceFile(kPath, root.Read(kPath).substr(0, 12)));
  QDStdParkingFile file;
  EXPECT_TRUE(OpenToAdd(file, kPath, [] { return Create(); }));
  EXPECT_FALSE(file.Open(L"C:\\Data\\2024\\03", false) || file.MayBeReplaced()) << "a folder";
}
