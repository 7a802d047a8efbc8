#include "driversupport/history/device_event_file.h"

#include <gtest/gtest.h>

#include "driversupport/device.h"
#include "driversupport/logged/eve_logger_data.h"
#include "driversupport/logged/logger_data.h"
#include "driversupport/variable.h"
#include "support/data_bytes.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

const QDDateTime kTime(2024, 3, 5, 14, 7, 9, 0, 0);

std::string TextOf(const DeviceEventFile& file) {
  QDValue text;
  file.EventStringXmlValue(text);
  return text.XmlString().Text();
}

// The CRC as its definition has it, low-order byte first.
void SealCrc(std::string& bytes, size_t begin, size_t size) {
  uint16_t crc = 0xFFFF;
  for (size_t i = begin; i < begin + size - 2; ++i) {
    crc ^= static_cast<uint8_t>(bytes[i]);
    for (int bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1;
  }
  bytes[begin + size - 2] = static_cast<char>(crc);
  bytes[begin + size - 1] = static_cast<char>(crc >> 8);
}

}  // namespace

TEST(DeviceEventFile, HasTheSameBytesEverywhere) {
  const TemporaryRoot root;
  constexpr const wchar_t* kPath = L"C:\\Data\\2024\\03\\Sensor 03-2024.eve";
  ASSERT_TRUE(QDEveFile::Create(kPath, {"DrvCadwel", "Alphabet", "HDR", 2000}));
  QDEveFile file;
  ASSERT_TRUE(file.Open(kPath, false));
  EXPECT_EQ(file.NRecords(), 0);
  ASSERT_TRUE(file.NewRecord());
  file.SetDateValue(kTime);
  file.SetEventValue(5);
  EXPECT_TRUE(file.Update());
  uint8_t expected[40] = {'D', 'r', 'v', 'C', 'a', 'd', 'w', 'e', 'l', 0,
                          'A', 'l', 'p', 'h', 'a', 'b', 'H', 'D', 'R'};
  PutBig16(expected + 30, 2000);
  SealBlock(expected, 34);
  const uint8_t record[] = {0x60, 0xCA, 0xE1, 0xC9, 5, 0x26};
  std::copy_n(record, 6, expected + 34);
  EXPECT_EQ(root.Read(kPath), std::string(std::begin(expected), std::end(expected)));
  EXPECT_STREQ(file.Version(), "Alphab");
  ASSERT_TRUE(file.Open(kPath, false) && file.NewRecord());
  file.SetDateValue(kTime);
  EXPECT_FALSE(file.Update()) << "an event of that very second may be the same one";
}

TEST(DeviceEventFile, ReadsMemoryCardsWithACrc) {
  const TemporaryRoot root;
  constexpr const wchar_t* kPath = L"C:\\card.eva";
  std::string bytes(
      "12345\0\0\0\0\0Alpha\0            \0\1\x00\x18\0\0"
      "\0\xCA\xE1\xC9\0\4\x80\0\0\0",
      44);
  SealCrc(bytes, 0, 34);
  SealCrc(bytes, 34, 10);
  root.Write(kPath, bytes);
  QDEvaFile file;
  ASSERT_TRUE(file.Open(kPath, true));
  EXPECT_EQ(file.BaseYear(), 2024);
  EXPECT_EQ(file.BeginTime(), kTime);
  ASSERT_TRUE(file.GoFirst());
  EXPECT_EQ(file.EventCode(), 4);
  EXPECT_EQ(file.EventDescription(), -32768);
  EXPECT_EQ(TextOf(file), "<textId>IDS_33220</textId>");
  QDEveFile other_kind;
  EXPECT_FALSE(other_kind.Open(kPath, true));
  bytes[20] ^= 1;
  root.Write(kPath, bytes);
  EXPECT_FALSE(file.Open(kPath, true));
}

TEST(DeviceEventFile, NamesItsEvents) {
  const TemporaryRoot root;
  struct {
    const char* serial_number;
    int event;
    const char* id;
  } events[] = {{"DRVCADWEL", 2, "33992"},
                {"DrvCadwel", 3, "33800"},
                {"Jandor", 0, "33200"},
                {"Jandor", 222, "33422"},
                {"Jandor", 223, "33800"}};
  for (const auto& e : events) {
    ASSERT_TRUE(QDEveFile::Create(L"C:\\e.eve", {e.serial_number, "", "", 2000}));
    QDEveFile file;
    ASSERT_TRUE(file.Open(L"C:\\e.eve", false) && file.NewRecord());
    file.SetEventValue(e.event);
    EXPECT_EQ(TextOf(file), std::string("<textId>IDS_") + e.id + "</textId>") << e.event;
  }
  struct {
    int code, description;
    const char* id;
  } card_events[] = {{1, 6, "33224"},       {1, 4, "33800"},       {2, 0, "33800"},
                     {9, 4, "33288"},       {10, 1, "33203"},      {13, 7, "33297"},
                     {13, 9991, "33369"},   {11, 4, "34429"},      {11, 5, "33800"},
                     {11, 0x8001, "33375"}, {11, 0xC002, "33379"}, {11, 0x8014, "33800"},
                     {-1, 0, "33800"}};
  ASSERT_TRUE(QDEvaFile::Create(L"C:\\e.eva", {"", "", "", 2000}));
  for (const auto& e : card_events) {
    QDEvaFile file;
    ASSERT_TRUE(file.Open(L"C:\\e.eva", false) && file.NewRecord());
    file.SetEventCode(e.code);
    file.SetEventDescription(e.description);
    EXPECT_EQ(TextOf(file), std::string("<textId>IDS_") + e.id + "</textId>")
        << e.code << ' ' << e.description;
  }
}

namespace {

// A device whose files of values are only asked for.
class TestDevice : public QDDriverDevice {
 public:
  TestDevice() : QDDriverDevice(1) {
    SetVariable(0, std::make_unique<CVariable>(L"TEVE", nullptr, kSampleDiscrete, 0, 0, 0,
                                               kNotStored, uint16_t{0}, 0u));
    SetSTDPath(L"C:\\Data\\");
    SetPeriod({0, 0, 15, 0, 0, 0});
    SetName(L"Line 1");
  }
  using QDDriverDevice::Load;
  bool Load(QDLoggerData&, const QDDateTime&, const QDDateTime&, const wchar_t* path) override {
    asked += std::string(WideToUtf8(QDWString(path).Right(11).View())) + " ";
    return asked.find("02-2024") != std::string::npos;
  }
  const wchar_t* Class() const override { return L"Tamrik"; }
  bool ReadVersion(QDDriverConnection&, bool) override { return true; }
  bool CanSetBaudRate() const override { return false; }

  std::string asked;
};

}  // namespace

TEST(QDDriverDevice, LoadsItsHistoryMonthByMonth) {
  QDMeridaneSetup setup;
  TestDevice device;
  struct {
    QDDateTime from, to;
    const char* months;
    bool loaded;
  } cases[] = {
      {{2023, 12, 31, 23, 0, 0, 0, 0},
       {2024, 2, 1, 0, 0, 0, 0, 0},
       "12-2023.std 01-2024.std 02-2024.std ",
       true},
      {{2024, 3, 31, 0, 0, 0, 0, 0}, {2024, 3, 31, 23, 44, 0, 0, 0}, "03-2024.std ", false},
      {{2024, 3, 31, 0, 0, 0, 0, 0},
       {2024, 3, 31, 23, 45, 0, 0, 0},
       "03-2024.std 04-2024.std ",
       false},
      {{}, {2024, 3, 31, 0, 0, 0, 0, 0}, "", false},
  };
  for (const auto& c : cases) {
    device.asked.clear();
    QDLoggerData data;
    EXPECT_EQ(device.Load(data, c.from, c.to), c.loaded);
    EXPECT_EQ(device.asked, c.months);
  }
}

TEST(QDDriverDevice, LoadsItsEventsOnce) {
  const TemporaryRoot root;
  QDMeridaneSetup setup;
  TestDevice device;
  for (const int month : {3, 4}) {
    const QDWString path =
        device.FilePath(QDDateTime(2024, month, 1, 0, 0, 0, 0, 0), QDDriverDevice::kFileEve);
    ASSERT_TRUE(QDEveFile::Create(path, {"Jandor", "", "", 2000}));
    QDEveFile file(false);
    ASSERT_TRUE(file.Open(path, false));
    for (const int day : {1, 10, 10, 20}) {
      ASSERT_TRUE(file.NewRecord());
      file.SetDateValue(QDDateTime(2024, month, day, 0, 0, 0, 0, 0));
      file.SetEventValue(day);
      ASSERT_TRUE(file.Update());
    }
  }
  QDEveLoggerInfo info;
  info.AddVariable(L"Line 1.TEVE");
  QDEveLoggerData data;
  data.Setup(info);
  EXPECT_TRUE(data.SelectData({2024, 3, 10, 0, 0, 0, 0, 0}, {2024, 3, 20, 0, 0, 0, 0, 0}));
  EXPECT_TRUE(data.SelectData({2024, 3, 2, 0, 0, 0, 0, 0}, {2024, 4, 2, 0, 0, 0, 0, 0}));
  std::string events;
  for (const QDEveLoggerData::CDataRecord& record : data.RecordGroup()) {
    events += std::to_string(record.Time().Day()) + "x" + std::to_string(record.NValues(0)) + " ";
  }
  EXPECT_EQ(events, "10x2 20x1 1x1 ");
  QDEveLoggerData other;
  EXPECT_FALSE(device.Load(other, {2024, 3, 1, 0, 0, 0, 0, 0}, {2024, 4, 1, 0, 0, 0, 0, 0}));
}
