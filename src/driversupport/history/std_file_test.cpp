#include "driversupport/history/std_file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cmath>
#include <csignal>

#include "driversupport/history/kvt_file.h"
#include "platform/system/storage/files.h"
#include "support/data_bytes.h"
#include "testing/logged_texts.h"
#include "testing/processes.h"
#include "testing/temporary_root.h"

namespace {

constexpr const wchar_t* kPath = L"C:\\Data\\2024\\03\\Board 03-2024.std";
constexpr const wchar_t* kIndex = L"C:\\Data\\2024\\03\\Board 03-2024.istd";
constexpr uint16_t kVoltage = 4;

class StdFile : public testing::Test {
 protected:
  static QDStdFile::CNewFileTemplate Template() {
    QDStdFile::CNewFileTemplate header("DrvArvel", "Alpha", 1);
    header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, 900);
    header.AddHeaderVariable(kStdSigned8, 320, -1);
    header.AddRecordVariable(kStdUnsigned32, kVoltage);
    return header;
  }

  static QDDateTime Minute(int minute) { return QDDateTime(2024, 3, 1, 0, minute, 0, 0, 0); }

  static bool Store(QDStdFile& file, const QDDateTime& time, double voltage) {
    if (!file.NewRecord()) return false;
    file.SetValue(0, time.OleDateTime());
    file.SetValue(1, voltage);
    return file.Update();
  }
  static bool Store(const QDDateTime& time, double voltage) {
    QDStdFile file;
    return file.Open(kPath, false) && Store(file, time, voltage);
  }

  // "minute:voltage ..." of all records in order of time.
  static std::string Records(bool read_only = true) {
    QDStdFile file;
    if (!file.Open(kPath, read_only)) return "closed";
    std::string out;
    for (int i = 0; i < file.NRecords(); ++i) {
      if (!file.GoRecord(i)) continue;
      QDDateTime time;
      file.RecordDate(time);
      out += std::to_string((time - Minute(0)).TotalMinutes()) + ":" +
             std::to_string(std::lround(file.VarValue(1))) + " ";
    }
    return out;
  }

  static std::string Bytes(const wchar_t* path) {
    std::string bytes;
    ReadFileBytes(path, bytes);
    return bytes;
  }
  static void Write(const wchar_t* path, const std::string& bytes) {
    ASSERT_TRUE(ReplaceFile(path, bytes));
  }

  TemporaryRoot root_;
};

}  // namespace

TEST_F(StdFile, HasTheSameBytesEverywhere) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  ASSERT_TRUE(Store(QDDateTime(2024, 3, 5, 14, 7, 9, 0, 0), 230.1));
  const uint8_t expected[] = {
      'D',  'r',  'v',  'A',  'r',  'v',  'e',  'l',  0,    0,    'A',  'l',
      'p',  'h',  'a',  0,                          // names
      0,    0,    0,    42,   0,    10,   0,    3,  // check, lengths, header variables
      0x51, 0x2C, 0x51, 0x36, 0x21, 0x40, 0,    2,    0x11, 0x39, 0x10, 0x04,  // words
      0x07, 0xD0, 0x03, 0x84, 0xFF, 0x9A,                                      // values, check byte
      0x60, 0xCA, 0xE1, 0xC9, 0,    0,    0x08, 0xFD, 0,    0x26};  // date, voltage, check byte
  const std::string bytes = Bytes(kPath);
  EXPECT_EQ(bytes, std::string(std::begin(expected), std::end(expected)));
  EXPECT_EQ(Bytes(kIndex), std::string("\x60\xCA\xE1\xC9\0\0\0\0\0\0\0\0\0\0\0\x2A", 16));
}

TEST_F(StdFile, ReadsBackInOrderOfTime) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  EXPECT_TRUE(Store(Minute(10), 1));
  EXPECT_TRUE(Store(Minute(30), 3));
  EXPECT_TRUE(Store(Minute(20), 2));
  EXPECT_FALSE(Store(Minute(20), 9)) << "that instant is taken";
  EXPECT_FALSE(Store(QDDateTime(), 9)) << "no date";
  EXPECT_EQ(Records(), "10:1 20:2 30:3 ");

  QDStdFile file;
  ASSERT_TRUE(file.Open(L"C:\\data\\2024\\03\\board 03-2024.STD", true));
  EXPECT_FALSE(file.NewRecord());
  EXPECT_STREQ(file.SerialNumber(), "DrvArvel");
  EXPECT_EQ(file.Period().TotalSeconds(), 900);
  EXPECT_TRUE(file.BeginTime() == Minute(10));
  EXPECT_TRUE(file.EndTime() == Minute(30));
  struct {
    int minute, mode, position;
  } searches[] = {{20, 0, 1}, {15, 0, -1}, {15, 1, 0},  {15, 2, 1}, {5, 1, 0},
                  {5, 2, -1}, {5, 3, -1},  {35, 1, -1}, {35, 2, 2}, {35, 3, -1},
                  {14, 3, 0}, {16, 3, 1},  {15, 3, 0}};
  for (const auto& s : searches) {
    EXPECT_EQ(file.SearchByTime(Minute(s.minute), s.mode), s.position) << s.minute << " " << s.mode;
  }
  EXPECT_EQ(file.SearchByTime(QDDateTime(1999, 5, 1, 0, 0, 0, 0, 0), 2), 0);
}

TEST_F(StdFile, RebuildsADeletedOrDamagedIndex) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  const int minutes[] = {10, 30, 20, 50, 40};
  for (const int minute : minutes) ASSERT_TRUE(Store(Minute(minute), minute));
  const std::string good = Bytes(kIndex), all = "10:10 20:20 30:30 40:40 50:50 ";
  ASSERT_EQ(Records(), all);
  std::vector<std::string> damaged = {"", good.substr(0, 33), good.substr(0, 64), good.substr(16)};
  for (size_t i = 0; i < good.size(); ++i) {
    damaged.push_back(good);
    damaged.back()[i] ^= 0x55;
  }
  for (size_t i = 0; i < damaged.size(); ++i) {
    Write(kIndex, damaged[i]);
    EXPECT_EQ(Records(), all) << i;
  }
  ASSERT_TRUE(DeleteFileW(kIndex));
  EXPECT_EQ(Records(), all);
  EXPECT_EQ(Bytes(kIndex), good);
}

TEST_F(StdFile, LosesOnlyTheDamagedRecord) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  for (int minute = 1; minute <= 4; ++minute) ASSERT_TRUE(Store(Minute(minute), minute));
  std::string bytes = Bytes(kPath);
  bytes[bytes.size() - 15] ^= 1;  // in the third
  Write(kPath, bytes + "torn");
  EXPECT_EQ(Records(), "1:1 2:2 4:4 ");
  EXPECT_EQ(Bytes(kPath), bytes + "torn") << "readers change nothing";
  EXPECT_TRUE(Store(Minute(5), 5)) << "the writer cuts the torn one off";
  ASSERT_TRUE(DeleteFileW(kIndex));
  EXPECT_EQ(Records(), "1:1 2:2 4:4 5:5 ");
}

TEST_F(StdFile, CutsATornRecordOffWithoutAnIndexToo) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  ASSERT_TRUE(Store(Minute(1), 1));
  Write(kPath, Bytes(kPath) + "torn");
  ASSERT_TRUE(DeleteFileW(kIndex));
  EXPECT_TRUE(Store(Minute(2), 2));
  EXPECT_TRUE(Store(Minute(3), 3));
  ASSERT_TRUE(DeleteFileW(kIndex));
  EXPECT_EQ(Records(), "1:1 2:2 3:3 ");
}

// A saver makes a new file when it cannot open the old one: never in place of a sound one.
TEST_F(StdFile, StaysInItsPlaceWhileItIsSound) {
  const auto save = [](int minute) {
    QDStdFile file;
    return OpenToAdd(file, kPath, [] { return QDStdFile::Create(kPath, Template()); }) &&
           Store(file, Minute(minute), minute);
  };
  ASSERT_TRUE(save(1));

  // The index is lost, and no other can be written.
  ASSERT_TRUE(DeleteFileW(kIndex));
  const std::wstring in_its_way = std::wstring(kIndex) + L"~";
  ASSERT_EQ(_wmkdir(in_its_way.c_str()), 0);
  EXPECT_FALSE(save(2));
  EXPECT_FALSE(QDStdFile::Create(kPath, Template()));
  EXPECT_EQ(Records(), "1:1 ");
  ASSERT_EQ(_wrmdir(in_its_way.c_str()), 0);
  EXPECT_TRUE(save(2));

  // The process has no descriptor left.
  rlimit old_limit;
  getrlimit(RLIMIT_NOFILE, &old_limit);
  const rlimit limit{static_cast<rlim_t>(ScopedFile(dup(0))), old_limit.rlim_max};
  setrlimit(RLIMIT_NOFILE, &limit);
  QDStdFile file;
  EXPECT_FALSE(file.Open(kPath, false) || file.MayBeReplaced());
  setrlimit(RLIMIT_NOFILE, &old_limit);
  EXPECT_TRUE(save(3));
  EXPECT_EQ(Records(), "1:1 2:2 3:3 ");
  EXPECT_EQ(FindFiles(L"C:\\Data\\2024\\03\\*").size(), 2u) << "nothing was moved aside";
}

TEST_F(StdFile, MovesADamagedFileAside) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  ASSERT_TRUE(Store(Minute(1), 1));
  std::string bytes = Bytes(kPath);
  bytes[3] ^= 1;
  Write(kPath, bytes);
  EXPECT_EQ(Records(), "closed");
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  EXPECT_EQ(Records(), "");
  EXPECT_EQ(Bytes(L"C:\\Data\\2024\\03\\Board 03-2024.st1"), bytes);
}

TEST_F(StdFile, SaysOnceThatItIsDamagedAndWhereItWent) {
  const auto create = [] { return QDStdFile::Create(kPath, Template()); };
  ASSERT_TRUE(create() && create()) << "a sound one that makes room is no news";
  Write(kPath, Bytes(kPath).replace(3, 1, "?"));
  EXPECT_EQ(Records() + Records(), "closedclosed");
  const std::string damaged =
      "The header of \"C:\\Data\\2024\\03\\Board 03-2024.std\" is damaged: ";
  const std::string read = damaged + "its records cannot be read; it stays in place\n";
  EXPECT_EQ(LoggedTexts(root_), read);
  QDStdFile file;
  ASSERT_TRUE(OpenToAdd(file, kPath, create));
  EXPECT_EQ(
      LoggedTexts(root_),
      read + damaged + "the file is set aside as \"C:\\Data\\2024\\03\\Board 03-2024.st2\"\n");
}

TEST_F(StdFile, StaysWholeOnAFullDisk) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  ASSERT_TRUE(Store(Minute(1), 1));
  const std::string before = Bytes(kPath);
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit old_limit;
  getrlimit(RLIMIT_FSIZE, &old_limit);
  QDStdFile file;
  ASSERT_TRUE(file.Open(kPath, false));
  // Room for half a record; then for a record, but not for its index entry.
  for (const size_t room : {before.size() + 5, size_t{20}}) {
    const rlimit limit{room, old_limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_FALSE(Store(file, Minute(2), 2));
    setrlimit(RLIMIT_FSIZE, &old_limit);
    EXPECT_EQ(Bytes(kPath), before);
  }
  EXPECT_TRUE(Store(file, Minute(2), 2));
  EXPECT_EQ(Records(), "1:1 2:2 ");
}

// Decodes the file by its layout alone: the minutes of its sound records.
static std::vector<int> ReadByHand(const std::string& bytes) {
  const auto number = [&](size_t at, int count) {
    uint32_t value = 0;
    for (int i = 0; i < count; ++i) value = value * 256 + static_cast<unsigned char>(bytes[at + i]);
    return value;
  };
  std::vector<int> minutes;
  const size_t length = number(20, 2);
  for (size_t at = number(18, 2); at + length <= bytes.size(); at += length) {
    uint8_t sum = 1;
    for (size_t i = 0; i < length; ++i) sum += bytes[at + i];
    const uint32_t date = number(at, 4), voltage = number(at + 4, 4) / 10;
    const uint32_t minute =
        ((date >> 17 & 31) - 1) * 1440 + (date >> 12 & 31) * 60 + (date >> 6 & 63);
    if (sum == 0 && minute == voltage) minutes.push_back(static_cast<int>(minute));
  }
  return minutes;
}

TEST_F(StdFile, KeepsEveryStoredRecordWhenKilled) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  int stored = 0;
  for (int round = 0; round < 25; ++round) {
    // A different number of records each time, and then in the middle of whatever it does. A minute
    // that the last writer stored without being able to say so is refused.
    stored = WorkUntilKilled(stored, round % 7 + 1, round * 37 % 400,
                             [&](int minute) { Store(Minute(minute), minute); });
    ASSERT_GT(stored, 0) << round;

    const std::vector<int> minutes = ReadByHand(Bytes(kPath));
    ASSERT_GE(minutes.size(), static_cast<size_t>(stored)) << round;
    for (int i = 0; i < stored; ++i) ASSERT_EQ(minutes[i], i + 1) << round;
    QDStdFile file;
    ASSERT_TRUE(file.Open(kPath, round % 2 == 0));
    ASSERT_EQ(file.NRecords(), static_cast<int>(minutes.size())) << round;
  }
}

TEST_F(StdFile, ShowsAReaderWholeRecordsWhileItGrows) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  constexpr int kRecords = 150;
  std::thread device([] {
    // Every fifth comes late, and thus out of order.
    for (int i = 1; i <= kRecords; ++i) {
      const int minute = i % 5 == 0 ? i - 3 : i % 5 > 1 ? i + 1 : i;
      EXPECT_TRUE(Store(Minute(minute), minute));
    }
  });
  int seen = 0;
  while (seen < kRecords) {
    QDStdFile file;
    ASSERT_TRUE(file.Open(kPath, true));
    const int count = file.NRecords();
    ASSERT_GE(count, seen);
    seen = count;
    for (int i = 0; i < count; ++i) {
      ASSERT_TRUE(file.GoRecord(i, i % 2 == 0));
      QDDateTime time;
      ASSERT_TRUE(file.RecordDate(time));
      ASSERT_EQ((time - Minute(0)).TotalMinutes(), std::lround(file.VarValue(1)));
    }
  }
  device.join();
}

TEST_F(StdFile, StoresEveryTypeOfValue) {
  QDStdFile::CNewFileTemplate header("Drv", "Alpha", 1);
  const uint16_t types[] = {kStdSigned32, kStdUnsigned32, kStdSigned8,     kStdUnsigned8,
                            kStdSigned16, kStdUnsigned16, kStdThousandths, kStdDouble};
  for (const uint16_t type : types) header.AddRecordVariable(type, 1029);
  header.AddRecordVariable(kStdText | 0x400, 1);
  header.AddRecordVariable(kStdSamples | 0x300, 2);
  ASSERT_TRUE(QDStdFile::Create(kPath, header));
  struct {
    double value;
    double stored[8];
  } cases[] = {
      {-2.75, {-2, 4294967294, -2, 254, -2, 65534, -2.75, -2.75}},
      {70000.5, {70000, 70000, 112, 112, 4464, 4464, 70000.5, 70000.5}},
      {std::nan(""), {0, 0, 0, 0, 0, 0, 0, std::nan("")}},
  };
  QDStdFile file;
  ASSERT_TRUE(file.Open(kPath, false));
  QDValue text, wave, value;
  text.SetString(L"Línea 12345678901");
  QDValueComplexFO samples;
  for (int i = 0; i < 5; ++i) samples.AddValue(-1000.9 * i, i);
  wave.SetComplex(samples);
  int minute = 0;
  for (const auto& c : cases) {
    ASSERT_TRUE(file.NewRecord());
    file.SetValue(0, Minute(++minute).OleDateTime());
    for (int i = 0; i < 8; ++i) file.SetValue(1 + i, c.value);
    file.SetValue(9, text);
    file.SetValue(10, wave);
    ASSERT_TRUE(file.Update());
    ASSERT_TRUE(file.GoLast());
    for (int i = 0; i < 8; ++i) {
      const double read = file.VarValue(1 + i);
      EXPECT_TRUE(read == c.stored[i] || (std::isnan(read) && std::isnan(c.stored[i])))
          << c.value << " as " << types[i] << ": " << read;
    }
  }
  file.VarValue(9, value);
  EXPECT_STREQ(value.String(), L"Línea 123456789") << "16 bytes";
  file.VarValue(10, value);
  ASSERT_TRUE(value.IsComplex());
  const auto& read = static_cast<const QDValueComplexFO&>(*value.Complex());
  ASSERT_EQ(read.Size(), 4);
  EXPECT_EQ(read.Value(3), -3002);
}

TEST_F(StdFile, ScalesByStorageCodeAndHeader) {
  struct {
    uint16_t code;
    int exponent_code, exponent;
    double value;
    uint32_t stored;
  } cases[] = {
      {4, 320, -1, 0.7, 7},  // 0.7 / 0.1 is a little less than 7
      {104, 320, -2, 230.25, 23025}, {12, 0, 0, 1.5, 1500},      {12, 322, 3, 1500, 1500},
      {59, 393, -3, 1.5, 1500},      {70, 0, 0, 1.25, 125},      {550, 0, 0, 2.5, 25},
      {818, 391, 11, 7, 7},          {818, 391, 10, 7, 7000},    {873, 0, 0, 1.5, 1500},
      {1016, 480, 0, 5, 5},          {1114, 0, 0, 2.5, 25},      {1755, 399, -2, 1.25, 125},
      {1805, 399, -2, 1.25, 125},    {2082, 321, -3, 1.5, 1500}, {2186, 0, 0, 1.5, 1500},
      {3500, 0, 0, 7.9, 7},
  };
  for (const auto& c : cases) {
    QDStdFile::CNewFileTemplate header("Drv", "Alpha", 1);
    if (c.exponent_code != 0) {
      header.AddHeaderVariable(kStdSigned8, static_cast<uint16_t>(c.exponent_code), c.exponent);
    }
    header.AddRecordVariable(kStdUnsigned32, c.code);
    ASSERT_TRUE(QDStdFile::Create(kPath, header));
    QDStdFile file;
    ASSERT_TRUE(file.Open(kPath, false));
    ASSERT_TRUE(Store(file, Minute(1), c.value));
    const std::string bytes = Bytes(kPath);
    const auto* at = reinterpret_cast<const uint8_t*>(bytes.data()) + bytes.size() - 6;
    EXPECT_EQ(GetBig32(at), c.stored) << c.code;
  }
  QDStdFile::CNewFileTemplate header("Drv", "Alpha", 1);
  header.AddRecordVariable(kStdUnsigned32, 36);
  ASSERT_TRUE(QDStdFile::Create(kPath, header));
  ASSERT_TRUE(Store(Minute(1), 1.5));
  QDStdFile file;
  ASSERT_TRUE(file.Open(kPath, true) && file.GoFirst());
  EXPECT_DOUBLE_EQ(file.VarValue(1), -0.5) << "a power factor above 1 stands for a negative one";
}

TEST_F(StdFile, KeepsAMeanThatIsExactButForItsRounding) {
  StdFileTemplate header("Drv", "Alpha", 1);
  for (int type : {0x2000 | 36, 0x8000 | 2500}) {
    header.AddRecordVariable(0, static_cast<uint16_t>(type));
  }
  QDStdFile file;
  ASSERT_TRUE(QDStdFile::Create(kPath, header) && file.Open(kPath, false) && file.NewRecord());
  for (int polls : {15, 60, 180, 450}) {
    for (double value : {0.95, 0.94, 0.57, 0.9849}) {
      double sum = 0;
      for (int i = 0; i < polls; ++i) sum += value;
      file.SetValue(1, sum / polls);
      EXPECT_DOUBLE_EQ(file.VarValue(1), std::floor(value * 100 + 1e-9) / 100) << polls;
    }
  }
  file.SetValue(2, 1.9999999999);
  EXPECT_EQ(file.VarValue(2), 2);
  file.SetValue(2, -1.25);
  EXPECT_EQ(file.VarValue(2), -1.25);
}

TEST_F(StdFile, KeepsBlocksOfExtraValues) {
  QDStdFile::CNewFileTemplate header("Drv", "Alpha", 1);
  header.AddHeaderVariable(kStdUnsigned8, kStdExtraKind, QDStdFile::QDStdExtraValue::kSamples);
  header.AddRecordVariable(kStdUnsigned16, kStdMilliseconds);
  header.AddRecordVariable(kStdUnsigned16, kStdExtraLength);
  ASSERT_TRUE(QDStdFile::Create(kPath, header));
  QDStdFile::QDStdExtraValueSamples waves;
  waves.PreTrigger = 2.5;
  waves.PreTriggerBound = 2;
  waves.Recorded = waves.RecordedBound = 8;
  waves.SamplesPerChannel = waves.ValidSamples = 3;
  waves.Channels = {{1, {-5, 6, 7}}, {4, {8, -9, 10}}};
  {
    QDStdFile file;
    ASSERT_TRUE(file.Open(kPath, false));
    for (int i = 1; i <= 6; ++i) {
      ASSERT_TRUE(file.NewRecord());
      file.SetValue(0, Minute(0).OleDateTime());
      file.SetValue(1, i * 100);
      if (i % 2 == 0) file.SetExtraValues(&waves);
      ASSERT_TRUE(file.Update());
    }
  }
  const auto check = [](const std::vector<int>& expected) {
    QDStdFile file;
    ASSERT_TRUE(file.Open(kPath, true));
    ASSERT_EQ(file.NRecords(), static_cast<int>(expected.size()));
    for (size_t i = 0; i < expected.size(); ++i) {
      ASSERT_TRUE(file.GoRecord(static_cast<int>(i)));
      QDDateTime time;
      ASSERT_TRUE(file.RecordDate(time));
      EXPECT_EQ(time.MSecond(), expected[i] * 100);
      ASSERT_EQ(file.ExtraValues() != nullptr, expected[i] % 2 == 0);
      if (!file.ExtraValues()) continue;
      const auto& read = static_cast<const QDStdFile::QDStdExtraValueSamples&>(*file.ExtraValues());
      EXPECT_EQ(read.PreTrigger, 2) << "lowered to its bound";
      ASSERT_TRUE(read.Samples(4));
      EXPECT_EQ(*read.Samples(4), (std::vector<int16_t>{8, -9, 10}));
      EXPECT_FALSE(read.Samples(2));
    }
  };
  check({1, 2, 3, 4, 5, 6});
  // With its length damaged, a record hides where its successor begins.
  std::string bytes = Bytes(kPath);
  QDStdFile::CNewFileTemplate plain = header;
  const size_t second = plain.Bytes().size() + 10;
  for (const int at : {6, 7}) {
    bytes[second + at] ^= 0x31;
    Write(kPath, bytes);
    ASSERT_TRUE(DeleteFileW(kIndex));
    check({1, 3, 4, 5, 6});
  }
}

TEST_F(StdFile, DatesEventsByTheirHalfCycle) {
  constexpr uint16_t kHalfCycle = 362, kHalfCycles = 343;
  QDStdFile::CNewFileTemplate header("Drv", "Alpha", 1);
  header.AddRecordVariable(kStdUnsigned16, kHalfCycle);
  header.AddRecordVariable(kStdUnsigned16, kHalfCycles);
  ASSERT_TRUE(QDStdFile::Create(kPath, header));
  // At 49.5 Hz a second has 99 of them; one counted beyond must not move to the second's begin.
  QDStdFile file;
  ASSERT_TRUE(file.Open(kPath, false));
  for (const int half_cycle : {99, 0, 33}) {
    ASSERT_TRUE(file.NewRecord());
    file.SetValue(0, Minute(0).OleDateTime());
    file.SetValue(1, half_cycle);
    file.SetValue(2, 495);
    ASSERT_TRUE(file.Update());
  }
  int record = 0;
  for (const int milliseconds : {0, 333, 999}) {
    QDDateTime time;
    ASSERT_TRUE(file.GoRecord(record++) && file.RecordDate(time));
    EXPECT_EQ((time - Minute(0)).TotalMSeconds(), milliseconds);
  }
}

TEST_F(StdFile, ComparesLayouts) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  QDStdFile::CNewFileTemplate more = Template();
  more.AddRecordVariable(kStdUnsigned32, 5);
  ASSERT_TRUE(QDStdFile::Create(L"C:\\Data\\more.std", more));
  QDStdFile a, b, c;
  ASSERT_TRUE(a.Open(kPath, true) && b.Open(kPath, true) && c.Open(L"C:\\Data\\more.std", true));
  EXPECT_TRUE(SameStdFileLayout(a, b));
  EXPECT_TRUE(StdFileLayoutDiffers(a, c));
}

TEST_F(StdFile, RefusesDamagedHeaders) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template()));
  const std::string good = Bytes(kPath);
  for (size_t i = 0; i < good.size(); ++i) {
    std::string bytes = good;
    bytes[i] ^= 0x81;
    Write(kPath, bytes);
    EXPECT_EQ(Records(), "closed") << i;
    Write(kPath, good.substr(0, i));
    EXPECT_EQ(Records(), "closed") << "cut at " << i;
  }
}

TEST_F(StdFile, KeepsClosuresByContractAndTariff) {
  constexpr const wchar_t* path = L"C:\\Data\\Meter 03-2024.vop";
  QDStdFile::CNewFileTemplate header("DrvMorvath", "Alpha", 1);
  for (const uint16_t code : {3000, 3001}) header.AddRecordVariable(kStdUnsigned8, code);
  for (const uint16_t code : {3002, 3020}) header.AddRecordVariable(kStdUnsigned32, code);
  ASSERT_TRUE(QDStdFile::Create(path, header));
  const double end = Minute(7).OleDateTime();
  const auto store = [&](int minute, int contract, int tariff) {
    QDKvtFile file;
    if (!file.Open(path, false) || !file.NewRecord()) return false;
    const double values[] = {Minute(minute).OleDateTime(), double(contract), double(tariff), 7,
                             end};
    for (int i = 0; i < 5; ++i) file.SetValue(i, values[i]);
    return file.Update();
  };
  EXPECT_TRUE(store(20, 1, 2));
  EXPECT_TRUE(store(20, 1, 0));
  EXPECT_TRUE(store(10, 2, 1));
  EXPECT_FALSE(store(20, 1, 2));
  EXPECT_EQ(Bytes(L"C:\\Data\\Meter 03-2024.ivop").size(), 48u);
  QDKvtFile file;
  ASSERT_TRUE(file.Open(path, true));
  ASSERT_EQ(file.NRecords(), 3);
  EXPECT_EQ(file.SearchByTimeContractTariff(Minute(20), 1, 2, 0), 2);
  EXPECT_EQ(file.SearchByTime(Minute(20), kSearchAfter), 1);
  EXPECT_EQ(file.SearchByTime(Minute(20), kSearchBefore), 0);
  ASSERT_TRUE(file.GoLast());
  EXPECT_EQ(file.RecordTariff(), 2);
  EXPECT_EQ(file.VarValue(3), 7);
  EXPECT_EQ(file.VarValue(4), end);
}
