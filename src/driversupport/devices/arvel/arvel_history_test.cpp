#include <gtest/gtest.h>

#include <cmath>

#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/history/device_event_file.h"
#include "driversupport/logged/eve_logger_data.h"
#include "driversupport/logged/logger_data.h"
#include "support/meridane_setup.h"
#include "support/value_complex.h"
#include "testing/temporary_root.h"

namespace {

// A history file put together byte by byte, so that it shares nothing with what reads it: a header
// that tells the words of its values, and records of those values, each with a check byte.
class StdBytes {
 public:
  struct Value {
    uint16_t word;
    uint32_t number;
  };
  struct Row {
    int month, day, hour, minute, second;
    std::vector<uint32_t> values;
  };

  static std::string Make(std::vector<Value> header, const std::vector<uint16_t>& words,
                          const std::vector<Row>& rows) {
    header.insert(header.begin(), {{0x512C, 2000}, {0x5136, 900}});  // base year, period
    std::string out("DrvArvel\0\0Alpha\0\0\0\0\0\0\0", 22);
    Put(out, header.size(), 2);
    for (const Value& value : header) Put(out, value.word, 2);
    Put(out, words.size() + 1, 2);
    Put(out, 0x1139, 2);  // the date
    for (uint16_t word : words) Put(out, word, 2);
    for (const Value& value : header) Put(out, value.number, Width(value.word));

    size_t record = 4;
    for (uint16_t word : words) record += Width(word);
    record += record % 2 == 0 ? 2 : 1;
    const size_t length = out.size() + (out.size() % 2 == 0 ? 2 : 1);
    out[18] = static_cast<char>(length >> 8);
    out[19] = static_cast<char>(length);
    out[20] = static_cast<char>(record >> 8);
    out[21] = static_cast<char>(record);
    Seal(out, 0, length);

    for (const Row& row : rows) {
      const size_t start = out.size();
      Put(out,
          24u << 26 | row.month << 22 | row.day << 17 | row.hour << 12 | row.minute << 6 |
              row.second,
          4);
      for (size_t i = 0; i < words.size(); ++i) {
        Put(out, row.values[i], std::min(Width(words[i]), 4));
        if (Width(words[i]) == 8) Put(out, 0, 4);  // thousandths
      }
      Seal(out, start, start + record);
    }
    return out;
  }

 private:
  static int Width(uint16_t word) {
    switch (word >> 12) {
      case 2:
        return 1;
      case 5:
        return 2;
      case 8:
        return 8;
      default:
        return 4;
    }
  }
  static void Put(std::string& out, size_t value, int width) {
    while (width-- > 0) out += static_cast<char>(value >> 8 * width);
  }
  static void Seal(std::string& out, size_t start, size_t end) {
    out.resize(end - 1);
    uint8_t sum = 0;
    for (size_t i = start; i < out.size(); ++i) sum += static_cast<uint8_t>(out[i]);
    out += static_cast<char>(~sum);
  }
};

class ArvelHistory : public testing::Test {
 protected:
  ArvelHistory() { Configure(device_); }

  void Load(std::initializer_list<const wchar_t*> variables, const QDDateTime& from,
            const QDDateTime& to) {
    QDLoggerInfo info;
    for (const wchar_t* variable : variables) {
      info.AddVariable((std::wstring(L"Line 1.") + variable).c_str());
    }
    data_.Setup(info);
    EXPECT_TRUE(data_.SelectData(from, to));
  }
  // "day hour:minute:second value value ...", "-" where there is none.
  std::string Rows() {
    std::string out;
    for (const QDLoggerData::CDataRecord& record : data_.RecordGroup({})) {
      const QDDateTime& time = record.Time();
      out += Format("%d %02d:%02d:%02d", time.Day(), time.Hour(), time.Minute(), time.Second());
      for (unsigned i = 0; i < data_.Info().NVars(); ++i) {
        out += record.IsValid(i) ? Format(" %.2f", record.Value(i)) : " -";
      }
      out += "\n";
    }
    return out;
  }

  class TestArvel : public QDDriverDeviceArvel {
   public:
    using QDDriver::Variable;
  };

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  TestArvel device_;
  QDLoggerData data_;
};

constexpr uint16_t kEnergy = 0x8000 | 2072, kVoltage1 = 0x1004, kVoltage2 = 0x1005;

TEST_F(ArvelHistory, TurnsCountersIntoIncreasesAcrossMonthsWrapsAndResets) {
  root_.Write(L"C:\\data\\2024\\04\\Line 1 04-2024.std",
              StdBytes::Make({}, {kEnergy}, {{4, 30, 23, 45, 0, {999'999'985}}}));
  root_.Write(L"C:\\data\\2024\\05\\Line 1 05-2024.std",
              StdBytes::Make({}, {kEnergy, kVoltage1, kVoltage2},
                             {{5, 1, 0, 0, 0, {999'999'990, 230, 220}},
                              {5, 1, 0, 15, 7, {5, 233, 0}},  // wrapped
                              {5, 1, 0, 30, 0, {25, 230, 230}},
                              {5, 1, 1, 30, 0, {10, 230, 230}},  // reset; the clock went ahead
                              {5, 1, 1, 45, 0, {17, 230, 230}},
                              {5, 1, 2, 0, 0, {20, 230, 230}}}));
  Load({L"AE", L"AEB", L"AEE", L"VI1", L"VI"}, QDDateTime(2024, 4, 30, 23, 45, 0, 0, 0),
       QDDateTime(2024, 5, 1, 1, 45, 0, 0, 0));
  EXPECT_EQ(Rows(),
            "30 23:45:00 5.00 999999985.00 999999990.00 230.00 150.00\n"
            "1 00:00:05 15.00 999999990.00 5.00 233.00 77.67\n"
            "1 00:15:00 20.00 5.00 25.00 230.00 153.33\n"
            "1 01:15:00 - 25.00 10.00 230.00 153.33\n"
            "1 01:30:00 7.00 10.00 17.00 230.00 153.33\n");
}

TEST_F(ArvelHistory, HasItsLastTariffsWhileItIsSilent) {
  const uint16_t third = 0x8000 | device_.Variable(L"AET3")->StdCode();
  root_.Write(L"C:\\data\\2024\\05\\Line 1 05-2024.std",
              StdBytes::Make({}, {third}, {{5, 1, 0, 15, 0, {100}}, {5, 1, 0, 30, 0, {130}}}));
  EXPECT_TRUE(device_.Start());
  Load({L"AET3", L"AET3E"}, QDDateTime(2024, 5, 1, 0, 0, 0, 0, 0),
       QDDateTime(2024, 5, 2, 0, 0, 0, 0, 0));
  EXPECT_EQ(Rows(), "1 00:00:00 - 100.00\n1 00:15:00 30.00 130.00\n");
  unsigned index = 0;
  EXPECT_FALSE(device_.LockVariable(L"AET4", index));
}

TEST_F(ArvelHistory, TakesVoltagesBeforeTheTransformerFromOlderFiles) {
  // Ratio 20,000 / 110.0
  root_.Write(L"C:\\data\\2024\\05\\Line 1 05-2024.std",
              StdBytes::Make({{0x113C, 20000}, {0x1179, 1100}}, {kVoltage1, 0x1038},
                             {{5, 1, 0, 15, 0, {1, 55}}}));
  Load({L"VI1"}, QDDateTime(2024, 5, 1, 0, 0, 0, 0, 0), QDDateTime(2024, 5, 2, 0, 0, 0, 0, 0));
  EXPECT_EQ(Rows(), "1 00:00:00 10000.00\n");
}

TEST_F(ArvelHistory, WorksOutATotalAlsoForTheTimeBeforeItWasRecorded) {
  // The power of each phase, and of all in the second record alone; a bit for what one lacks.
  root_.Write(L"C:\\data\\2024\\05\\Line 1 05-2024.std",
              StdBytes::Make({}, {0x100C, 0x100E, 0x1010, 0x1012, 0x1FFA},
                             {{5, 1, 0, 15, 0, {1000, 2000, 3000, 0, 1 << 4}},
                              {5, 1, 0, 30, 0, {1000, 2000, 3000, 7000, 0}},
                              {5, 1, 0, 45, 0, {0, 2000, 3000, 0, 1 << 4 | 1 << 1}}}));
  Load({L"API"}, QDDateTime(2024, 5, 1, 0, 0, 0, 0, 0), QDDateTime(2024, 5, 2, 0, 0, 0, 0, 0));
  EXPECT_EQ(Rows(), "1 00:00:00 6.00\n1 00:15:00 7.00\n1 00:30:00 -\n");
}

TEST_F(ArvelHistory, GathersHarmonicsFlickerAndQualityEvents) {
  // Orders 2 and 50 of the voltage of L1, and its short-term flicker in hundredths.
  std::vector<StdBytes::Row> rows;
  for (int i = 0; i < 12; ++i) {
    rows.push_back({5, 1, i / 4, i % 4 * 15, 0, {12, 34, i == 0 ? 800u : 100u}});
  }
  root_.Write(L"C:\\data\\2024\\05\\Line 1 05-2024.std",
              StdBytes::Make({}, {0x1000 | 501, 0x1000 | 549, 0x1000 | 63}, rows));
  // Phase 2, type 1, ended by force; the extreme and the nominal value in volts.
  root_.Write(L"C:\\data\\2024\\05\\Line 1 05-2024.evq",
              StdBytes::Make({{0x1182, 230}, {0x1183, 230}}, {0x1156, 0x117F},
                             {{5, 1, 1, 7, 8, {0x1801, 115}}}));
  // Another, from before the nominal voltage was changed.
  root_.Write(L"C:\\data\\2024\\05\\Line 1 05-2024.ev1",
              StdBytes::Make({{0x1182, 400}, {0x1183, 400}}, {0x1156, 0x117F},
                             {{5, 1, 1, 6, 8, {0x1801, 200}}}));
  Load({L"ARMV1", L"PLT1", L"HEVQ2", L"HEVQ1"}, QDDateTime(2024, 5, 1, 1, 0, 0, 0, 0),
       QDDateTime(2024, 5, 1, 2, 30, 0, 0, 0));

  std::map<int, double> flicker;
  int harmonics = 0, events = 0;
  for (const QDLoggerData::CDataRecord& record : data_.RecordGroup({})) {
    const int minute = record.Time().Hour() * 60 + record.Time().Minute();
    QDValue value;
    if (record.IsValid(0)) {
      record.Value(0, value);
      const auto& series = static_cast<const QDValueComplexARM&>(*value.Complex());
      ASSERT_EQ(series.Size(), 2);
      EXPECT_EQ(series.Harmonic(1), 50);
      EXPECT_NEAR(series.Value(1), 3.4, 1e-9);
      ++harmonics;
    }
    if (record.IsValid(1)) {
      record.Value(1, value);
      flicker[minute] = value.Complex()->Value();
    }
    if (record.IsValid(2)) {
      record.Value(2, value);
      const auto& event = static_cast<const QDValueComplexEVQ&>(*value.Complex());
      EXPECT_EQ(event.Phase(), 2);
      EXPECT_EQ(event.Value(), 50);
      EXPECT_TRUE(event.EndForced());
      ++events;
    }
    EXPECT_FALSE(record.IsValid(3)) << "the event belongs to another phase";
  }
  EXPECT_EQ(harmonics, 6);
  EXPECT_EQ(events, 2);
  Load({L"HEVQ2"}, QDDateTime(2024, 5, 1, 0, 0, 0, 0, 0), QDDateTime(2024, 5, 2, 0, 0, 0, 0, 0));
  EXPECT_EQ(data_.RecordGroup({}).NRecords(), 2);
  // Two hours hold eight values. The one of 8.00 leaves the window in time.
  EXPECT_NEAR(flicker[60], std::cbrt((512 + 5) / 6.0), 1e-9);
  EXPECT_NEAR(flicker[120], 1, 1e-9);
}

TEST_F(ArvelHistory, FindsItsEventsInTheFilesOfItsMemoryCard) {
  constexpr wchar_t kPath[] = L"C:\\data\\2024\\05\\Line 1 05-2024.eva";
  ASSERT_TRUE(QDEvaFile::Create(kPath, {"DrvArvel", "", "", 2000}));
  QDEvaFile file;
  ASSERT_TRUE(file.Open(kPath, false) && file.NewRecord());
  file.SetDateValue(QDDateTime(2024, 5, 3, 12, 0, 0, 0, 0));
  file.SetEventCode(9);
  file.SetEventDescription(4);
  ASSERT_TRUE(file.Update());

  device_.Variable(L"TEVE")->Enable();
  QDEveLoggerInfo info;
  info.AddVariable(L"Line 1.TEVE");
  QDEveLoggerData events;
  events.Setup(info);
  EXPECT_TRUE(events.SelectData({2024, 5, 1, 0, 0, 0, 0, 0}, {2024, 6, 1, 0, 0, 0, 0, 0}));
  EXPECT_EQ(events.RecordGroup().NRecords(), 1);
}

}  // namespace
