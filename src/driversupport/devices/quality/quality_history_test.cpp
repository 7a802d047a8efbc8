#include <sstream>

#include "driversupport/devices/quality/quality_testing.h"
#include "driversupport/history/record_search.h"
#include "driversupport/history/std_file.h"
#include "driversupport/logged/eve_logger_data.h"
#include "driversupport/logged/logger_data.h"

namespace {

using enum QDDriverDevice::FileType;

// Numbers, each behind a space.
template <typename... Numbers>
std::string Text(Numbers... numbers) {
  std::ostringstream text;
  text.precision(10);
  ((text << ' ' << 1.0 * numbers), ...);
  return text.str();
}

class AnalyserHistory : public QualityTest {
 protected:
  // Lays the analyser's file down as the two months around the border.
  void Store(const Analyser& analyser, int type, const AnalyserFile& file) const {
    root_.Write(Path(*analyser.device, -1, type), file.Image(0, Unix(-1)));
    root_.Write(Path(*analyser.device, 0, type), file.Image(Unix(0)));
  }

  struct Row {
    int64_t milliseconds;  // after the border
    std::vector<QDValue> values;
  };
  std::vector<Row> Rows(std::initializer_list<const wchar_t*> names, int from = -86400,
                        int to = 86400) const {
    QDLoggerInfo info;
    for (const wchar_t* name : names) info.AddVariable((std::wstring(L"PQ.") + name).c_str());
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(At(from), At(to));
    std::vector<Row> rows;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
      Row& row = rows.emplace_back(Row{(record.Time() - At(0)).TotalMSeconds(), {}});
      for (int i = 0; i < std::ssize(names); ++i) {
        row.values.emplace_back();
        if (record.IsValid(i)) record.Value(i, row.values.back());
      }
    }
    return rows;
  }
  // Each row as its second and its numbers, with "-" for none.
  std::string Numbers(std::initializer_list<const wchar_t*> names, int from = -86400,
                      int to = 86400) const {
    std::string text;
    for (const Row& row : Rows(names, from, to)) {
      text += std::to_string(row.milliseconds / 1000) + ":";
      for (const QDValue& value : row.values) {
        text += value.IsNumeric() ? Text(value.Numeric()) : " -";
      }
      text += ";";
    }
    return text;
  }
  template <typename Complex>
  static Complex As(const QDValue& value) {
    const auto* complex = dynamic_cast<const Complex*>(value.Complex());
    EXPECT_TRUE(complex);
    return complex ? *complex : Complex();
  }
};

TEST_F(AnalyserHistory, GivesMeasurementsAtTheStartOfTheirPeriod) {
  Analyser analyser(kJandoral);
  // Transformers of 1000 V to 100 V, a nominal voltage of 57.7 V.
  AnalyserFile file(
      {{0x5000 + 310, 600}, {0x2000 + 320, -2}, {316, 1000}, {377, 1000}, {301, 5770}},
      {4, 56, 5, 13, 45, 800, 801, 802});
  file.Add(Unix(4), {1, 5770, 51930, 12500, 7000, 23000, -460, 30000});
  file.Add(Unix(600), {1, 2885, 57700, 0, 8000, 0, 1, 1});
  Store(analyser, kFileStd, file);
  analyser.Pass();
  EXPECT_EQ(Numbers({L"VI1", L"VI2", L"VI3", L"VPNOMI1", L"VPNOMI2", L"VPNOMI3"}),
            "-600: 577 519.3 - 100 90 -;0: 288.5 577 - 50 100 -;");
  EXPECT_EQ(Numbers({L"VAI", L"NVAI", L"KDV", L"KAV"}), "-600: 0 7 2 100;0: 8 0 - -;");
  EXPECT_EQ(Numbers({L"VI1"}, -600, -1), "-600: 577;");
}

TEST_F(AnalyserHistory, TakesNoWaveformForAVoltage) {
  Analyser analyser(kJandoral);
  AnalyserFile file({{426, 2}, {301, 40000}}, {0, 0xE004});
  file.Add(Unix(900), {380, 5, 5});
  Store(analyser, kFileStd, file);
  EXPECT_EQ(Numbers({L"VI1", L"VI12", L"VPNOMI1"}), "0: - 380 95;");
}

TEST_F(AnalyserHistory, GivesTheEnergiesOfEachPeriodFromTheFileThatHasThem) {
  AnalyserFile file({{0x5000 + 310, 900}, {0x2000 + 322, 3}}, {0x802E});
  const double counts[] = {999'999'000, 999'999'500, 300, 5000, 4000};
  for (int i = 0; i < 5; ++i) file.Add(Unix(900 * (i - 2)), {counts[i]});
  const char* const from_the_border = "0: 4700 300 5000;900: - 5000 4000;";
  const std::string all =
      std::string("-2700: - - 999999000;-1800: 500 999999000 999999500;-900: 800 999999500 300;") +
      from_the_border;

  Analyser analyser(kJandoral);
  Store(analyser, kFileZab, file);
  Store(analyser, kFileStd, AnalyserFile({}, {4}));
  EXPECT_EQ(Numbers({L"AE", L"AEB", L"AEE"}), all) << "before it has answered";
  analyser.Pass();
  EXPECT_EQ(Numbers({L"AE", L"AEB", L"AEE"}), "");
  analyser.state.options = "0311200100";
  analyser.Restart();
  analyser.Pass();
  EXPECT_EQ(Numbers({L"AE", L"AEB", L"AEE"}), all);
  EXPECT_EQ(Numbers({L"AE", L"AEB", L"AEE"}, 0), from_the_border);
  EXPECT_EQ(Numbers({L"AE"}, -900, -1), "-900: 800;");
}

TEST_F(AnalyserHistory, KnowsWhereACountOfWattHoursBeginsAnew) {
  AnalyserFile file({{0x5000 + 310, 900}}, {0x802E});
  const double counts[] = {999'999'499, 499, 1000};
  for (int i = 0; i < 3; ++i) file.Add(Unix(900 * (i - 1)), {counts[i]});
  Analyser analyser(kJandoral);
  Store(analyser, kFileZab, file);
  EXPECT_EQ(Numbers({L"AE"}), "-1800: -;-900: 1;0: 0.501;");
}

TEST_F(AnalyserHistory, CountsNoEnergyFromOneAnalyserToTheNext) {
  const AnalyserFile measurements({{0x5000 + 310, 900}, {0x2000 + 322, 3}}, {0x802E});
  const struct {
    const char* what;
    int serial_number;  // its last two digits
    const char* gains;
  } cases[] = {{"the same", '7' << 8 | '8', "-900: -;0: 10;900: 49980;1800: 10;2700: 10;"},
               {"another", '7' << 8 | '9', "-900: -;0: 10;900: -;1800: 10;2700: 10;"}};
  for (const auto& c : cases) {
    const TemporaryRoot root;
    Analyser analyser(kJandoral);
    const auto record = [&](int at, std::initializer_list<double> counts) {
      AnalyserFile& file = analyser.state.files["STD"] = measurements;
      for (const double count : counts) file.Add(Unix(at += 900), {count});
      analyser.CatchUp();
    };
    record(-900, {10, 20});
    analyser.state.SetSetup(8, 2, c.serial_number);
    analyser.Restart();
    record(900, {50'000, 50'010});
    analyser.Restart();
    record(2700, {50'020});
    EXPECT_EQ(Numbers({L"AE"}), c.gains) << c.what;
  }
}

TEST_F(AnalyserHistory, WorksOutTheLongTermFlickerOfTheTwoHoursBefore) {
  Analyser analyser(kJandorin);
  AnalyserFile file({{0x5000 + 310, 600}}, {63, 0x216E});
  for (int i = -12; i <= 4; ++i) {
    if (i != 3) file.Add(Unix(600 * i), {i == -10 ? 200.0 : 100, i == 2 ? 9.0 : 0});
  }
  Store(analyser, kFileStd, file);
  const std::vector<Row> rows = Rows({L"PLT1", L"PLT2"}, 0);
  ASSERT_EQ(rows.size(), 3u);
  const std::pair<double, uint32_t> expected[] = {{std::cbrt(19.0 / 12), 0}, {1, 0x60}, {1, 0x65}};
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(As<QDValueComplex>(rows[i].values[0]).Value(), expected[i].first, 1e-9) << i;
    EXPECT_EQ(As<QDValueComplex>(rows[i].values[0]).Flags(), expected[i].second) << i;
    EXPECT_FALSE(rows[i].values[1].IsComplex());
  }
}

TEST_F(AnalyserHistory, GivesWaveformsAndSpectraAtTheDateOfTheirRecord) {
  Analyser analyser(kJandoral);
  AnalyserFile file({{0x5000 + 310, 600},
                     {426, 4},
                     {302, 0},
                     {0x2000 + 467, -1},
                     {316, 20},
                     {317, 2},
                     {370, 3},
                     {318, 100},
                     {319, 5},
                     {0x2000 + 321, -3},
                     {374, 7},
                     {376, 2}},
                    {0xE000, 0xE004, 550, 0x4000 + 551, 0x4000 + 554});
  file.Add(Unix(603), {0, 100, 0, -100, 50, 0, 0, 0, 2300, 12, 34});
  Store(analyser, kFileStd, file);
  AnalyserFile daily({{0x5000 + 310, 0}}, {0x4000 + 1452});
  daily.Add(Unix(0), {55});
  Store(analyser, kFileH24, daily);

  const std::vector<Row> rows = Rows({L"FOV1", L"FOA2", L"ARMV2", L"ARMV1", L"ARMMXPV1"});
  ASSERT_EQ(rows.size(), 2u);
  EXPECT_EQ(rows[1].milliseconds, 600'000);
  const auto voltage = As<QDValueComplexFO>(rows[1].values[0]);
  ASSERT_EQ(voltage.Size(), 4);
  EXPECT_DOUBLE_EQ(voltage.Value(3), -300);
  EXPECT_DOUBLE_EQ(voltage.MSecond(3), 15);
  EXPECT_DOUBLE_EQ(As<QDValueComplexFO>(rows[1].values[1]).Value(0), 2);
  const auto spectrum = As<QDValueComplexARM>(rows[1].values[2]);
  ASSERT_EQ(spectrum.Size(), 2);
  EXPECT_EQ(spectrum.Harmonic(1), 5);
  EXPECT_DOUBLE_EQ(spectrum.Value(1), 3.4);
  EXPECT_FALSE(rows[1].values[3].IsComplex());
  EXPECT_EQ(rows[0].milliseconds, 0);
  EXPECT_EQ(As<QDValueComplexARM>(rows[0].values[4]).Harmonic(0), 4);
  EXPECT_EQ(Numbers({L"ARM4MXPV1"}), "-900: 5.5;");

  // Who looks for the nearest one passes over files without it.
  QDStdFile stored;
  ASSERT_TRUE(stored.Open(Path(*analyser.device, 0, kFileStd), true));
  for (const auto& [name, is_held] : {std::pair{L"FOV1", true},
                                      {L"FOA2", true},
                                      {L"FOV2", false},
                                      {L"ARMV2", true},
                                      {L"ARMV1", false}}) {
    EXPECT_EQ(analyser.device->HoldsCaptures(stored, analyser.Index(name)), is_held)
        << WideToUtf8(name);
  }
}

TEST_F(AnalyserHistory, GivesAJandorsEventsToTheirPhase) {
  Analyser analyser(kJandoral);
  AnalyserFile file({{0x2000 + 489, 1}, {365, 10'000}, {369, 2}},
                    {0x5000 + 342, 343, 344, 362, 345, 346, 347, 348, 0x5000 + 896});
  // Two before the start, one before the end, one after it; then a run that is cut short.
  const std::string block =
      AnalyserFile::VoltageBlock({2, 110, 111, 0x8001, 30, 0xC001, 112, 0x4005, 1});
  file.Add(Unix(7), {0x2803, 500, 250, 25, 2500, 12'100, 3600, -1, 1.0 * block.size()}, block);
  file.Add(Unix(9), {0x2001, 0, 250, 0, 2500, 12'100});
  Store(analyser, kFileEvq, file);

  EXPECT_TRUE(Rows({L"HEVQ1", L"VEVQ2"}).empty());
  const std::vector<Row> rows = Rows({L"DEVQ3", L"VEVQ3"});
  ASSERT_EQ(rows.size(), 2u);
  EXPECT_EQ(rows[0].milliseconds, 7250);
  const auto swell = As<QDValueComplexEVQ>(rows[0].values[1]);
  EXPECT_EQ(Text(swell.EventType(), swell.Phase(), swell.EndForced(), swell.Value(),
                 swell.AverageValue(), swell.PreviousValue(), swell.Duration()),
            " 3 3 1 50 60 0 2500");
  std::string voltages;
  for (int i = 0; i < swell.SemicycleVoltageSize(); ++i) {
    voltages += Text((swell.SemicycleVoltageDate(i) - At(7)).TotalMSeconds(),
                     swell.SemicycleVoltageValue(i));
  }
  EXPECT_EQ(voltages, " 230 220 240 222 2740 60 2750 224");

  const auto sag = As<QDValueComplexEVQ>(rows[1].values[0]);
  EXPECT_DOUBLE_EQ(sag.Value(), 110);
  EXPECT_EQ(sag.Duration(), 0);
  EXPECT_FALSE(rows[1].values[1].IsComplex());
}

TEST_F(AnalyserHistory, HasTheEventsFromBeforeANewNominalVoltage) {
  for (const auto model : {kJandorin, kKestrom}) {
    Analyser analyser(model);
    const auto record = [&](std::initializer_list<int> times, int nominal) {
      AnalyserFile& file = analyser.state.files["EVQ"] = {
          {{0x2000 + 489, 1}, {386, nominal}}, {0x5000 + 342, 343, 362, 344, 382, 0x5000 + 896}};
      for (const int at : times) file.Add(Unix(at), {0x0002, 500, 0, 25, 115});
      analyser.Restart();
      analyser.CatchUp();
    };
    record({10}, 230);
    record({10, 20}, 460);
    analyser.Restart();
    analyser.CatchUp();  // it tells the last hour again
    const wchar_t* const name = model == kKestrom ? L"HXEVQ" : L"HEVQ1";
    const std::vector<Row> rows = Rows({name});
    ASSERT_EQ(rows.size(), 2u) << model;
    EXPECT_EQ(rows[0].milliseconds, 10'000);
    if (model == kJandorin) {
      EXPECT_EQ(As<QDValueComplexEVQ>(rows[0].values[0]).Value(), 50);
      EXPECT_EQ(As<QDValueComplexEVQ>(rows[1].values[0]).Value(), 25);
    }
    QDDateTime before;
    EXPECT_TRUE(PreviousDateEVQRecord(analyser.device.get(), At(20), before, 1, kFileEvq));
    EXPECT_EQ(before, At(10));
    std::filesystem::remove_all(root_.Path() + "/drive_c/data");
  }
}

TEST_F(AnalyserHistory, HasTheVoltagesFromBeforeANewTransformer) {
  Analyser analyser(kJandoral);
  // Each voltage behind and before the transformers, whose secondary has 100 V.
  const auto record = [&](int at, int primary) {
    AnalyserFile& file = analyser.state.files["STD"] = {
        {{0x5000 + 310, 600}, {0x2000 + 320, -2}, {316, primary}, {377, 1000}, {301, 5770}},
        {4, 56}};
    file.Add(Unix(at), {57.7 * primary, 5770});
    analyser.Restart();
    analyser.CatchUp();
  };
  record(600, 1000);
  record(1200, 2000);
  EXPECT_EQ(Numbers({L"VI1", L"VPNOMI1"}), "0: 577 -;600: 1154 100;");
}

TEST_F(AnalyserHistory, GivesAKestromsEventsWithTheirWaveforms) {
  Analyser analyser(kKestrom);
  AnalyserFile& file = analyser.state.files["EVQ"] = {{{0x2000 + 489, 2},
                                                       {0x2000 + 320, -2},
                                                       {301, 23000},
                                                       {367, 1},
                                                       {0x8000 + 386, 23000.4},
                                                       {368, 1},
                                                       {364, 400},
                                                       {978, 5000},
                                                       {499, 2000},
                                                       {338, 1100},
                                                       {374, 7},
                                                       {376, 2}},
                                                      {0x5000 + 342, 343, 362, 344, 0x5000 + 896}};
  const std::string block = AnalyserFile::SampleBlock(4, 10, std::vector(5, std::vector(256, 300)));
  file.Add(Unix(3), {0x0C92, 500, 10, 25, 1.0 * block.size()}, block);
  analyser.state.files["EVE"].Add(Unix(4), {1});
  analyser.CatchUp();

  const std::vector<Row> rows = Rows({L"HXEVQ", L"FOXV1", L"FOXA2", L"FOXA3"});
  ASSERT_EQ(rows.size(), 1u);
  EXPECT_EQ(rows[0].milliseconds, 3100);
  const auto event = As<QDValueComplexXEVQ>(rows[0].values[0]);
  EXPECT_EQ(Text(event.EventType(), event.BeginPhase(), event.EndPhase(), event.EndForced(),
                 event.Duration(), event.HzNominal()),
            " 2 3 2 3 250 50");
  EXPECT_EQ(Text(event.VNominal(), event.VNominalL1(), event.VNominalL2(), event.VNominalL3(),
                 event.ANominal(), event.PNominal(), event.OvervoltageThreshold()),
            " 230 230.01 0.2 1 5 2000 110");
  const auto wave = As<QDValueComplexXFO>(rows[0].values[1]);
  ASSERT_EQ(wave.Size(), 256);
  EXPECT_DOUBLE_EQ(wave.Value(0), 3);
  EXPECT_EQ((wave.Date(2) - At(3)).TotalUSeconds(), 60'781);
  EXPECT_DOUBLE_EQ(As<QDValueComplexXFO>(rows[0].values[2]).Value(0), 600);
  EXPECT_FALSE(rows[0].values[3].IsComplex());

  // Graphs and tables of waveforms look for an event of the fourth phase.
  QDDateTime nearest;
  EXPECT_TRUE(NearestDateEVQRecord(analyser.device.get(), At(60), nearest, 8, kFileEvq));
  EXPECT_EQ(nearest, At(3, 100));

  QDEveLoggerInfo info;
  info.AddVariable(L"PQ.TEVE");
  QDEveLoggerData diary;
  diary.Setup(info);
  EXPECT_TRUE(diary.SelectData(At(0), At(60)));
  EXPECT_EQ(diary.RecordGroup().NRecords(), 1);
}

TEST_F(AnalyserHistory, GivesAKestromsInterruptionOfHoursItsWholeDuration) {
  Analyser analyser(kKestrom);
  AnalyserFile& file = analyser.state.files["EVQ"] = {{}, {0x5000 + 342, 343, 362, 344}};
  file.Add(Unix(0), {0, 500, 0, 900'000});
  analyser.CatchUp();
  const std::vector<Row> rows = Rows({L"HXEVQ"});
  ASSERT_EQ(rows.size(), 1u);
  EXPECT_EQ(As<QDValueComplexXEVQ>(rows[0].values[0]).Duration(), 9'000'000);
}

}  // namespace
