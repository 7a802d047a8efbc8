#include <numbers>

#include "driversupport/devices/quality/analyser_station.h"
#include "driversupport/devices/quality/file_header.h"
#include "driversupport/devices/quality/quality_testing.h"
#include "driversupport/history/std_file.h"
#include "driversupport/save_failures.h"

namespace {

constexpr int kHour = 3600, kDay = 24 * kHour;
using enum QDDriverDevice::FileType;

class AnalyserDownloads : public QualityTest {
 protected:
  // Voltages in hundredths, among them a 29, which scaling would cut to 28.
  static AnalyserFile Measurements(int primary = 1) {
    return {{{0x5000 + 310, 600}, {0x2000 + 320, -2}, {316, primary}}, {4, 0x4034, 0x802E}};
  }
  // A record each ten minutes, both ends included.
  void Record(AnalyserFile& file, int from, int to) const {
    for (int at = from; at <= to; at += 600) file.Add(Unix(at), {29, at / 600.0, 1000.029 + at});
  }
  // What the device has stored for the month of that time.
  template <typename Benched>
  std::string Stored(const Benched& analyser, int seconds, int type = kFileStd) const {
    std::string bytes;
    ReadFileBytes(Path(*analyser.device, seconds, type), bytes);
    return bytes;
  }
  template <typename Benched>
  void ExpectAllStored(const Benched& analyser, const char* letters, int type) const {
    const AnalyserFile& file = analyser.state.files.at(letters);
    EXPECT_TRUE(Stored(analyser, -1, type) == file.Image(0, Unix(-1))) << letters;
    EXPECT_TRUE(Stored(analyser, 0, type) == file.Image(Unix(0))) << letters;
  }
  // The hours that were asked for of the measurements, without the second on each side.
  static std::vector<int> Windows(const SimulatedAnalyser::State& state) {
    std::vector<int> hours;
    for (const std::string& command : state.commands) {
      const auto hour = [&](int at) { return std::stoi(command.substr(at + 9, 2)); };
      if (command.starts_with("SZPSTD-PROG.STD")) hours.push_back((hour(32) - hour(15) + 24) % 24);
    }
    return hours;
  }
};

TEST_F(AnalyserDownloads, StoreEachRecordOnceAndUnchangedAcrossAMonthsEndAGapAndARestart) {
  BenchedAnalyser<LrzszBench> analyser(kJandoral);
  AnalyserFile& file = analyser.state.files["STD"] = Measurements();
  Record(file, -3 * kHour, 2 * kHour);
  Record(file, 2 * kDay + 2 * kHour, 2 * kDay + 5 * kHour);
  analyser.Pass(7);
  EXPECT_TRUE(Stored(analyser, 0) == file.Image(Unix(0), Unix(50 * 60)));
  analyser.Restart();
  analyser.CatchUp();
  ExpectAllStored(analyser, "STD", kFileStd);

  Record(file, 2 * kDay + 6 * kHour, 2 * kDay + 6 * kHour);
  analyser.Restart();
  analyser.CatchUp();
  ExpectAllStored(analyser, "STD", kFileStd);
  EXPECT_EQ(analyser.device->Status(), 1);
}

TEST_F(AnalyserDownloads, CrossAGapInGrowingStepsWhetherItsFilesAreEmptyOrHaveAHeader) {
  for (const bool empty_files : {false, true}) {
    std::filesystem::remove_all(root_.Path() + "/drive_c/data");
    Analyser analyser(kKestrom);
    analyser.state.empty_files = empty_files;
    AnalyserFile& file = analyser.state.files["STD"] = Measurements();
    Record(file, -kHour, -kHour);
    Record(file, 40 * kHour, 54 * kHour);
    analyser.CatchUp();
    EXPECT_EQ(Windows(analyser.state), (std::vector{2, 2, 4, 6, 8, 10, 10, 2, 2, 2, 2, 2, 2, 2}));
    ExpectAllStored(analyser, "STD", kFileStd);
  }
}

TEST_F(AnalyserDownloads, TakeTurnsAndRestWhenThereIsNothingNew) {
  struct {
    SimulatedAnalyser::Model model;
    const char *options, *asked;
  } cases[] = {{kJandoral, "0311000100", "STD EVQ H24 EVE "},
               {kJandoral, "0311200100", "STD EVQ H24 EVE ZAB "},
               {kKestrom, "0311200104", "STD EVQ EVE "}};
  for (const auto& c : cases) {
    Analyser analyser(c.model);
    analyser.state.options = c.options;
    std::string asked;
    analyser.state.ignores = [&](const std::string& command) {
      if (!command.starts_with("DIF")) return false;
      asked += command.substr(12) + " ";
      EXPECT_EQ(analyser.device->Status(), 17);
      return false;
    };
    analyser.Pass(60);
    EXPECT_TRUE(asked.starts_with(c.asked)) << asked;
    // A new hour may have begun meanwhile.
    EXPECT_LE(asked.size(), 2 * strlen(c.asked));
    EXPECT_EQ(analyser.state.Count("SZP"), 0);
  }
}

TEST_F(AnalyserDownloads, RefuseAFileThatIsDamagedWholeAndAskForItAgain) {
  const std::function<void(std::string&)> spoilers[] = {
      [](std::string& file) { file.pop_back(); },
      [](std::string& file) { file += "xy"; },
      [](std::string& file) { file[file.size() - 3] ^= 1; },
      [](std::string& file) { file[5] ^= 1; },
  };
  Analyser analyser(kKestrom);
  Record(analyser.state.files["STD"] = Measurements(), -kHour, 3 * kHour);
  for (const int at : {-5, 5}) analyser.state.files["EVE"].Add(Unix(at), {7});
  for (const auto& spoil : spoilers) {
    analyser.state.spoil_file = [&](std::string& file) {
      if (analyser.state.commands.back().starts_with("SZP")) spoil(file);
    };
    analyser.Pass(3);
    EXPECT_EQ(Stored(analyser, -1) + Stored(analyser, -1, kFileEve), "");
  }
  const std::string log = root_.Read(L"C:\\log.txt");
  EXPECT_NE(log.find("damaged STD-PROG.STD"), log.npos);
  EXPECT_EQ(log.find("damaged STD-PROG.STD"), log.rfind("damaged STD-PROG.STD"));

  analyser.state.spoil_file = nullptr;
  analyser.CatchUp();
  ExpectAllStored(analyser, "STD", kFileStd);
  ExpectAllStored(analyser, "EVE", kFileEve);
}

TEST_F(AnalyserDownloads, GoPastARecordThatStaysDamagedButNotPastACut) {
  for (const bool cut : {true, false}) {
    Analyser analyser(kKestrom);
    AnalyserFile& file = analyser.state.files["STD"] = Measurements();
    AnalyserFile& diary = analyser.state.files["EVE"];
    Record(file, 0, 3 * kHour);
    for (const int at : {0, 600, 1200}) diary.Add(Unix(at), {7});
    const auto second_record = [&](const AnalyserFile& of) {
      return of.Image(Unix(600), Unix(600)).substr(of.Image(0, 0).size());
    };
    analyser.state.spoil_file = [&](std::string& sent) {
      for (const std::string& record : {second_record(file), second_record(diary)}) {
        const size_t at = sent.find(record);
        if (at != sent.npos) cut ? sent.resize(at + 1) : void(sent[at + 4] ^= 1);
      }
    };
    analyser.Pass(9);
    EXPECT_EQ(Stored(analyser, 0) + Stored(analyser, 0, kFileEve), "");
    analyser.Pass(9);
    for (const auto& [type, of] : {std::pair(kFileStd, &file), {kFileEve, &diary}}) {
      std::string sound = of->Image();
      sound.erase(sound.find(second_record(*of)), second_record(*of).size());
      EXPECT_TRUE(Stored(analyser, 0, type) == (cut ? "" : sound)) << type << " " << cut;
    }
    EXPECT_EQ(root_.Read(L"C:\\log.txt").find("sound records") == std::string::npos, cut);
  }
}

TEST_F(AnalyserDownloads, FetchALongEventThatIsRecordedAfterShortOnesThatBeganLater) {
  constexpr int kEnd = 6 * kDay;
  for (const bool restart : {false, true}) {
    std::filesystem::remove_all(root_.Path() + "/drive_c/data");
    Analyser analyser(kJandorin);
    AnalyserFile& events = analyser.state.files["EVQ"] = {{}, {0x5000 + 342}};
    TransferState transfer;
    AnalyserStation station(analyser.bench, 1, {}, transfer);
    FileDownload download(kFileEvq);
    const auto fetch = [&](int now) {
      download.Continue(*analyser.device, station, At(now), &DownloadedFile::SaveStdFileDownloaded);
    };
    events.Add(Unix(kHour - 600), {0x2002});
    events.Add(Unix(kHour - 30), {0x1002});
    events.Add(Unix(kHour - 900), {0x0002});
    fetch(kHour);
    events.Add(Unix(10), {0x0002});
    events.Add(Unix(kEnd - 60), {0x1002});
    if (restart) download = FileDownload(kFileEvq);
    for (int window = 0; window < 2; ++window) fetch(kEnd);
    EXPECT_TRUE(Stored(analyser, 0, kFileEvq) == events.Image()) << restart;
  }
}

TEST_F(AnalyserDownloads, FetchALongEventThatWasUnderWayAtTheStart) {
  Analyser analyser(kJandorin);
  AnalyserFile& events = analyser.state.files["EVQ"] = {{}, {0x5000 + 342}};
  TransferState transfer;
  AnalyserStation station(analyser.bench, 1, {}, transfer);
  events.Add(Unix(60), {0x1002});
  for (const int now : {kHour, kDay}) {
    FileDownload download(kFileEvq);
    const auto fetch_all = [&](int time) {
      while (download.IsDue(At(time))) {
        download.Continue(*analyser.device, station, At(time),
                          &DownloadedFile::SaveStdFileDownloaded);
      }
    };
    fetch_all(now);
    events.Add(Unix(now == kHour ? 10 : 20), {0x0002});
    fetch_all(now + kHour);
    EXPECT_EQ(Stored(analyser, 0, kFileEvq).size(), events.Image().size()) << now;
  }
}

TEST_F(AnalyserDownloads, TakeOneRoundHoweverLongTheComputerSlept) {
  Analyser analyser(kJandorin);
  TransferState transfer;
  AnalyserStation station(analyser.bench, 1, {}, transfer);
  FileDownload download(kFileStd);
  int rounds = 0;
  for (const QDDateTime now = At(20 * kDay); download.IsDue(now); ++rounds) {
    download.Continue(*analyser.device, station, now, &DownloadedFile::SaveStdFileDownloaded);
  }
  EXPECT_LE(rounds, 2);
}

TEST_F(AnalyserDownloads, GoOnWhenAClockThatWasDaysAheadIsSetBack) {
  for (const bool tells_span : {true, false}) {
    std::filesystem::remove_all(root_.Path() + "/drive_c/data");
    Analyser analyser(kJandorin);
    analyser.state.ignores = [&](const std::string& command) {
      return !tells_span && command.starts_with("DIF");
    };
    AnalyserFile& file = analyser.state.files["STD"] = Measurements();
    TransferState transfer;
    AnalyserStation station(analyser.bench, 1, {}, transfer);
    FileDownload download(kFileStd);
    for (const auto& [end, ahead] : {std::pair(kHour, 20 * kDay), {3 * kHour, 0}}) {
      Record(file, end - kHour, end);
      const QDDateTime now = At(end + ahead);
      while (download.IsDue(now)) {
        download.Continue(*analyser.device, station, now, &DownloadedFile::SaveStdFileDownloaded);
      }
      EXPECT_TRUE(Stored(analyser, 0) == file.Image()) << tells_span << " " << end;
    }
  }
}

// It is wrong for three records, whose readings then are too high or too low for their dates. Some
// analysers date a record a second late now and then.
TEST_F(AnalyserDownloads, CountNothingTwiceThatAClockHasWrittenWhileItWasWrong) {
  for (const int minutes_ahead : {20, 30, 50, 55, 180, -30, -35}) {
    for (const int late : {0, 1}) {
      SCOPED_TRACE(Format("%d minutes ahead, %d s late", minutes_ahead, late));
      std::filesystem::remove_all(root_.Path() + "/drive_c/data");
      Analyser analyser(kJandorin);
      AnalyserFile& file = analyser.state.files["STD"] = Measurements();
      for (int at = 0; at <= 6 * kHour; at += 600) {
        const bool is_wrong = at > kHour && at < kHour + 2400;
        const int off = is_wrong ? minutes_ahead * 60 : at % 1800 == 0 ? late : 0;
        file.Add(Unix(at + off), {29, at / 600.0, 1000.029 + at});
      }
      analyser.CatchUp();

      QDStdFile month;
      ASSERT_TRUE(month.Open(Path(*analyser.device, 0, kFileStd), true));
      EXPECT_GE(month.NRecords(), 7 + 27);
      double reading = 0;
      for (int i = 0; month.GoRecord(i); ++i) {
        EXPECT_GT(month.VarValue(3), std::exchange(reading, month.VarValue(3)));
      }
    }
  }
}

TEST_F(AnalyserDownloads, KeepWhatStandsBeforeEarlierRecordsWhenItsTimeComesOnce) {
  Analyser analyser(kJandorin);
  AnalyserFile file = Measurements();
  Record(file, kHour, 2 * kHour);
  Record(file, 0, kHour - 600);
  DownloadedFile piece(*analyser.device, kFileStd, file.Image(), At(0));
  EXPECT_EQ(piece.SaveStdFileDownloaded(), DownloadedFile::kStored);
  EXPECT_EQ(Stored(analyser, 0).size(), file.Image().size());
}

TEST_F(AnalyserDownloads, KeepAKestromsEventsThatBeginTogetherEachOnce) {
  Analyser analyser(kKestrom);
  AnalyserFile& events = analyser.state.files["EVQ"] = {{}, {0x5000 + 342, 343, 362, 344}};
  for (const int word : {0x001, 0x050, 0x0A0}) events.Add(Unix(5), {1.0 * word, 500, 7, 4});
  analyser.CatchUp();
  analyser.Restart();
  analyser.CatchUp();

  QDStdFile stored;
  ASSERT_TRUE(stored.Open(Path(*analyser.device, 0, kFileEvq), true));
  std::string found;
  for (int i = 0; stored.GoRecord(i); ++i) {
    QDDateTime date;
    stored.RecordDate(date);
    found += Format("%X at %d, ", static_cast<int>(stored.VarValue(1)), date.MSecond());
  }
  EXPECT_EQ(found, "1 at 70, 50 at 71, A0 at 72, ");
}

TEST_F(AnalyserDownloads, LoseNothingWhenATransferBreaksOrAFileCannotBeWritten) {
  Analyser analyser(kKestrom);
  Record(analyser.state.files["STD"] = Measurements(), -3 * kHour, 5 * kHour);
  analyser.Pass(3);
  analyser.state.spoil_frames = [](std::string& frames) { frames.resize(frames.size() / 2); };
  analyser.Pass(6);
  analyser.state.spoil_frames = nullptr;

  // A file stands where the later month's folder belongs.
  const auto folder =
      std::filesystem::path(NativePath(Path(*analyser.device, 0, kFileStd))).parent_path();
  std::filesystem::create_directories(folder.parent_path());
  std::ofstream(folder) << "in the way";
  analyser.Pass(9);
  EXPECT_TRUE(HistoryCannotBeStored());
  std::filesystem::remove(folder);
  analyser.CatchUp();
  EXPECT_FALSE(HistoryCannotBeStored());
  ExpectAllStored(analyser, "STD", kFileStd);
}

TEST_F(AnalyserDownloads, KeepUpWithAnAnalyserThatRecordsNow) {
  Analyser analyser(kJandoral);
  analyser.bench.analyser.KeepRecording(1);
  analyser.CatchUp();
  EXPECT_LE(QDDateTime::UTC() - NewestDownloaded(*analyser.device, kFileStd),
            QDDateTimeSpan(0, 0, 15, 0, 0, 0));
}

TEST_F(AnalyserDownloads, AskForAllUpToNowWhenTheAnalyserDoesNotTellWhatItHas) {
  Analyser analyser(kJandoral);
  Record(analyser.state.files["STD"] = Measurements(), -3 * kHour, 3 * kHour);
  analyser.state.ignores = [](const std::string& command) { return command.starts_with("DIF"); };
  analyser.Pass();
  ExpectAllStored(analyser, "STD", kFileStd);
}

TEST_F(AnalyserDownloads, EndWhenTheDeviceStops) {
  Analyser analyser(kKestrom);
  Record(analyser.state.files["STD"] = Measurements(), 0, kHour);
  analyser.state.spoil_frames = [&](std::string&) {
    if (analyser.state.Count("SZP") > 0) analyser.device->QDQualityAnalyser::Stop();
  };
  analyser.Pass();
  EXPECT_TRUE(analyser.device->Stopped());
  EXPECT_EQ(analyser.bench.unanswered, 3);
  EXPECT_EQ(Stored(analyser, 0), "");
}

TEST_F(AnalyserDownloads, GoOnWithTheMonthWhenTheAnalyserRecordsOtherwise) {
  Analyser analyser(kJandoral);
  Record(analyser.state.files["STD"] = Measurements(), -kHour, -600);
  analyser.CatchUp();
  const std::string before = Stored(analyser, -1);

  for (const int primary : {20'000, 30'000}) {
    AnalyserFile& file = analyser.state.files["STD"] = Measurements(primary);
    Record(file, -kHour, primary / 5);
    analyser.Restart();
    analyser.CatchUp();
  }
  EXPECT_TRUE(Stored(analyser, -1) == before);
  QDStdFile month;
  ASSERT_TRUE(month.Open(Path(*analyser.device, 0, kFileStd), true));
  EXPECT_EQ(month.NRecords(), 11);
  EXPECT_EQ(HeaderValue(month, 316), 30'000);
}

TEST_F(AnalyserDownloads, LeaveNoGapWhenThePeriodBecomesShorter) {
  Analyser analyser(kJandoral);
  Record(analyser.state.files["STD"] = Measurements(), 600, 1200);
  analyser.CatchUp();
  analyser.state.SetSetup(142, 2, 60);
  AnalyserFile& file = analyser.state.files["STD"] = {{{0x5000 + 310, 60}}, {4}};
  for (int at = 1260; at <= 1800; at += 60) {
    file.Add(Unix(at), {1.0 * at});
    if (at % 180 != 0) continue;
    analyser.Restart();
    analyser.CatchUp();
  }
  QDStdFile month;
  ASSERT_TRUE(month.Open(Path(*analyser.device, 0, kFileStd), true));
  EXPECT_EQ(month.NRecords(), 2 + 10);
}

TEST_F(AnalyserDownloads, KeepTheFirstEventAndAllThatShareASecond) {
  Analyser analyser(kJandorin);
  AnalyserFile& diary = analyser.state.files["EVE"];
  AnalyserFile& events =
      analyser.state.files["EVQ"] = {{{0x2000 + 489, 1}}, {0x5000 + 342, 0x5000 + 896}};
  const auto add = [&](int at, int event, int word) {
    diary.Add(Unix(at), {1.0 * event});
    events.Add(Unix(at), {1.0 * word, 4}, AnalyserFile::VoltageBlock({word}));
  };
  add(-20 * kHour, 1, 0x0001);
  analyser.CatchUp();
  EXPECT_TRUE(Stored(analyser, -1, kFileEve) == diary.Image());

  add(9, 2, 0x0002);
  add(9, 2, 0x1002);
  analyser.Restart();
  analyser.CatchUp();
  add(9, 2, 0x2002);
  add(30, 3, 0x0003);
  analyser.Restart();
  analyser.CatchUp();
  ExpectAllStored(analyser, "EVE", kFileEve);
  ExpectAllStored(analyser, "EVQ", kFileEvq);
}

// Five cycles of 64 samples, of which the first comes before the event; a sag in between.
std::vector<int> Wave(int sag_from, int sag_to) {
  std::vector<int> samples;
  for (int i = 0; i < 320; ++i) {
    const double peak = i >= sag_from && i < sag_to ? 1000 : 3253;
    samples.push_back(static_cast<int>(peak * std::sin(i * std::numbers::pi / 32)));
  }
  return samples;
}

TEST_F(AnalyserDownloads, TimeAKestromsEventsInMillisecondsAndCheckThemByTheirWaveforms) {
  const std::vector<int> whole = Wave(0, 0), early = Wave(40, 150), lasting = Wave(40, 320);
  struct {
    const char* name;
    int word, tenths_of_hertz, half_cycle;
    std::vector<std::vector<int>> waves;
    int start, duration;  // milliseconds
    double before_event;
  } cases[] = {
      {"began and ended earlier", 0x001, 500, 0, {early}, -5, 40, 1.5},
      {"only began earlier", 0x001, 500, 37, {lasting}, 365, 45, 1.5},
      {"only ended earlier", 0x001, 500, 57, {whole}, 570, 35, 2},
      {"ended by force", 0x401, 500, 0, {early}, -5, 45, 1.5},
      {"ends on another phase", 0x021, 500, 0, {lasting, lasting, whole}, -5, 40, 1.5},
      {"on a phase that is missing", 0x051, 500, 0, {early}, 0, 40, 2},
      {"no sag", 0x002, 600, 119, {early}, 991, 33, 2},
      {"no waveform, nor frequency", 0x001, 0, 10, {}, 100, 40, 0},
  };
  // At 132 kV the samples are far beyond 16 bits once they are scaled.
  for (const int primary : {110, 132'000}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(Format("%s, %d V", c.name, primary));
      std::filesystem::remove_all(root_.Path() + "/drive_c/data");
      Analyser analyser(kKestrom);
      AnalyserFile& file = analyser.state.files["EVQ"] = {
          {{0x2000 + 489, 2},
           {0x2000 + 320, -1},
           {316, primary},
           {377, 1100},
           {367, 1},
           {369, 1},
           {386, 2300},
           {363 + 2, 2300 * 2300},
           {340, 900}},
          {0x5000 + 342, 0x5000 + 343, 0x3000 + 362, 0x5000 + 344, 4, 0x5000 + 896}};
      const std::string block = c.waves.empty() ? "" : AnalyserFile::SampleBlock(2, 10, c.waves);
      file.Add(
          Unix(0),
          {1.0 * c.word, 1.0 * c.tenths_of_hertz, 1.0 * c.half_cycle, 4, 29, 1.0 * block.size()},
          block);
      analyser.CatchUp();
      // It comes once more with the next one.
      file.Add(Unix(60), {2});
      analyser.Restart();
      analyser.CatchUp();

      QDStdFile stored;
      QDDateTime date;
      ASSERT_TRUE(stored.Open(Path(*analyser.device, c.start < 0 ? -1 : 0, kFileEvq), true));
      ASSERT_EQ(stored.NRecords(), c.start < 0 ? 1 : 2);
      ASSERT_TRUE(stored.GoFirst() && stored.RecordDate(date));
      EXPECT_EQ((date - At(0)).TotalMSeconds(), c.start);
      EXPECT_EQ(stored.RecordVariable(3).word, 976);
      EXPECT_EQ(stored.VarStdCode(4), 977);
      EXPECT_EQ(static_cast<int>(stored.VarValue(4)), c.duration);
      EXPECT_DOUBLE_EQ(stored.VarValue(5), 2.9);
      const auto* waves =
          static_cast<const QDStdFile::QDStdExtraValueSamples*>(stored.ExtraValues());
      EXPECT_EQ(waves ? waves->PreTrigger : 0, c.before_event);
    }
  }
}

}  // namespace
