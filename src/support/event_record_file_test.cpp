#include "support/event_record_file.h"

#include <gtest/gtest.h>

#include "platform/system/storage/files.h"
#include "support/annotation_file.h"
#include "testing/temporary_root.h"

namespace {

constexpr int kHeader = 14;
constexpr int kRecord = 8;

class TestFile : public EventRecordFile {
 public:
  explicit TestFile(Check check = Check::kSum, Repeats repeats = Repeats::kTaken)
      : EventRecordFile(kHeader, kRecord, repeats), wanted_(check) {}

  static void Make(const wchar_t* path) {
    ASSERT_TRUE(CreateDataFile(path, [](int file) {
      uint8_t header[kHeader] = {'x'};
      SealHeader(header, kHeader, 2000);
      return _write(file, header, kHeader) == kHeader;
    }));
  }
  bool Add(const QDDateTime& time) {
    if (!NewRecord()) return false;
    SetDateValue(time);
    return Update();
  }

 protected:
  bool ReadHeader(const uint8_t* header) override {
    SetCheck(wanted_);
    return EventRecordFile::ReadHeader(header);
  }

 private:
  const Check wanted_;
};

constexpr wchar_t kPath[] = L"C:\\e.eve";

QDDateTime At(int hour, int minute = 0) { return {2024, 3, 5, hour, minute, 0, 0, 0}; }

}  // namespace

TEST(EventRecordFile, FindsTheFirstRecordFromATimeOn) {
  const TemporaryRoot root;
  TestFile::Make(kPath);
  // Index 0 and 5 will be damaged.
  const int hours[] = {1, 2, 4, 4, 4, 5, 6, 9};
  {
    TestFile file;
    ASSERT_TRUE(file.Open(kPath, false));
    EXPECT_EQ(file.SearchByTime(At(1), 1), -1);
    for (const int hour : hours) EXPECT_TRUE(file.Add(At(hour)));
  }
  std::string bytes = root.Read(kPath);
  for (const int damaged : {0, 5}) ++bytes[kHeader + damaged * kRecord + 5];
  root.Write(kPath, bytes + "cut");

  TestFile file;
  ASSERT_TRUE(file.Open(kPath, true));
  EXPECT_EQ(file.NRecords(), 8);
  EXPECT_EQ(file.BeginTime(), At(2));
  EXPECT_EQ(file.EndTime(), At(9));
  EXPECT_FALSE(file.GoFirst());
  EXPECT_TRUE(file.GoLast());
  const struct {
    QDDateTime time;
    int mode1;
    int mode2;
  } cases[] = {
      {At(0), 1, -1}, {At(2), 1, 1},     {At(2, 1), 2, 2}, {At(4), 2, 2},   {At(4, 1), 6, 6},
      {At(5), 6, 6},  {At(6, 30), 7, 7}, {At(9), 7, 7},    {At(10), -1, 7},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(file.SearchByTime(c.time, 1), c.mode1) << c.time.Hour() << ":" << c.time.Minute();
    EXPECT_EQ(file.SearchByTime(c.time, 2), c.mode2) << c.time.Hour() << ":" << c.time.Minute();
  }
}

TEST(EventRecordFile, GrowsInTheOrderOfTime) {
  const TemporaryRoot root;
  TestFile::Make(kPath);
  TestFile file;
  ASSERT_TRUE(file.Open(kPath, false) && file.Add(At(3)) && file.Open(kPath, false));
  EXPECT_FALSE(file.Add(At(2)));
  EXPECT_FALSE(file.Add(QDDateTime()));
  EXPECT_TRUE(file.Add(At(3)));
  EXPECT_TRUE(file.NewRecord() && file.Update()) << "nothing to write";
  EXPECT_EQ(file.NRecords(), 2);
  EXPECT_FALSE(file.GoRecord(2)) << "begun, but never written";
  ASSERT_TRUE(file.Open(kPath, true));
  EXPECT_FALSE(file.Add(At(4)));
}

TEST(AnnotationFile, KeepsTexts) {
  const TemporaryRoot root;
  AnnotationFile file;
  file.SetPath(L"C:\\new\\e.ann", false);
  EXPECT_EQ(file.Read(16), "");
  EXPECT_EQ(file.Append(""), 0u);
  const uint32_t first = file.Append("abc");
  EXPECT_EQ(first, 16u);
  // A character of two bytes stands at the limit.
  const uint32_t longest = file.Append("x" + std::string(65533, 'x') + "\xC3\xB1");
  EXPECT_EQ(file.Read(first), "abc");
  EXPECT_EQ(file.Read(longest), std::string(65534, 'x'));
  EXPECT_EQ(file.Read(1000000), "");
  file.SetPath(L"C:\\new\\e.ann", true);
  EXPECT_EQ(file.Append("no"), 0u);
  EXPECT_EQ(file.Read(first), "abc");
}
