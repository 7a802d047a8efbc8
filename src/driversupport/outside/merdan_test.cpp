#include "driversupport/outside/merdan.h"

#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "driversupport/history/virtual_file.h"
#include "driversupport/outside/outside_testing.h"
#include "support/file_names.h"
#include "testing/scripted_host.h"
#include "testing/silent_host.h"
#include "tools/dates/date_text.h"

namespace {

using Request = ScriptedHost::Request;
constexpr char kShown[] = "<hasScada>T</hasScada>";
constexpr char kReported[] = "<hasReport>T</hasReport><hasGSTD>T</hasGSTD><save>T</save>";
constexpr QDDateTimeSpan kHour(0, 1, 0, 0, 0, 0);

constexpr char kStatus[] = "<systemStatus/>";

// Another installation, which runs. A test says what else it answers.
struct OtherInstallation : ScriptedHost {
  explicit OtherInstallation(const Script& script)
      : ScriptedHost([script](const Request& request) {
          return request.target.ends_with("status.xml") ? request.Reply(200, kStatus)
                                                        : script(request);
        }) {}
};

// "V<n>" here is "Far.V<n>" there.
std::string Variables(int first, int count, const std::string& more) {
  std::string variables;
  for (int i = first; i < first + count; ++i) {
    AppendFormat(variables,
                 "<variable>%s<id>V%d</id><idMerdan>Far.V%d</idMerdan><varCode>%d</varCode>"
                 "<wr>READ</wr><sampleMode>last</sampleMode></variable>",
                 more, i, i, i + 1);
  }
  return variables;
}

std::string Counters(int count) {
  std::string counters = Variables(0, count, kReported);
  for (size_t at; (at = counters.find("last")) != counters.npos;) {
    counters.replace(at, 4, "differential");
  }
  return counters;
}

std::string Field(const char* tag, int variable, const std::string& value) {
  return Format("<%s><id>Far.V%d</id><value>%s</value></%s>", tag, variable, value, tag);
}
constexpr char kAlive[] = "<variable><id>Far.STATUS</id><value>1.000000</value></variable>";

// An older release writes 0 for what has no value.
TEST(RemoteValues, AreThoseThatADeviceHasReallyMeasured) {
  const std::string value = Field("variable", 0, "0.000000");
  const auto state = [](const char* code, const char* text) {
    return Format("<variable><id>Far.%s</id><value>%s</value></variable>", code, text);
  };
  const std::string alive = state("STATUS", "1.000000");
  const std::string read = state("VDTTM", "27122026061500");
  const struct {
    const char* what;
    std::string answer;
    bool counts;
  } cases[] = {
      {"alive", alive + read + value + alive, true},
      {"never read", alive + state("VDTTM", "") + value + alive, false},
      {"silent", state("STATUS", "34.000000") + read + value, false},
      {"silent meanwhile", alive + read + value + state("STATUS", "34.000000"), false},
      {"stores its history", state("STATUS", "129.000000") + read + value, true},
      {"has no time of its own", alive + value, true},
      {"does not tell", value, false},
  };
  const std::vector<QDWString> names = {L"Far.V0"};
  for (const auto& c : cases) {
    std::vector<RemoteValue> values;
    RemoteDevices devices;
    EXPECT_TRUE(ReadRemoteValues("<values>" + c.answer + "</values>", names, 0, values, devices));
    EXPECT_EQ(values.size(), c.counts) << c.what;
  }
}

// The server cuts off longer targets.
TEST(RemoteValues, AreAskedForInTargetsThatFit) {
  std::vector<QDWString> names;
  for (int i = 0; i < 60; ++i) {
    names.push_back(QDFormat(L"%02d Gr\u00FCn und Blau im Keller hinten.VI1", i));
  }
  size_t asked = 0;
  for (const RemoteNames run : InRequests(names)) {
    QDString target;
    URI2Web(target, ValuesRequest(run));
    EXPECT_LT(target.GetLength(), 3900);
    asked += run.size();
  }
  EXPECT_EQ(asked, names.size());
}

struct SteppedInstallation : QDDriverMerdan {
  using QDDriverMerdan::Prepare;
  using QDDriverMerdan::TakeStep;
};

class Installation : public OutsideTest<SteppedInstallation> {
 protected:
  Installation() { setup_.SetCfgPath(L"C:\\"); }
  ~Installation() override { Halt(); }
  void LoadFor(int port, const std::string& variables) {
    Load(Format("<Address>127.0.0.1</Address><Socket>%d</Socket>", port), variables);
  }
  void Run(int port, const std::string& variables) {
    LoadFor(port, variables);
    EXPECT_TRUE(device_.Start());
  }
  static std::vector<std::string> Requests(const ScriptedHost& host, const char* service) {
    std::vector<std::string> requests = host.Requests();
    std::erase_if(requests,
                  [&](const auto& target) { return target.find(service) == target.npos; });
    return requests;
  }
  // As once a day.
  void DownloadFrom(const ScriptedHost& host) {
    device_.Prepare();
    for (size_t asked = 0; asked != host.Requests().size() || asked == 0;) {
      asked = host.Requests().size();
      device_.TakeStep();
    }
  }
  // Ended after so many requests.
  void BeginDownload(int steps) {
    device_.Prepare();
    while (steps-- > 0) device_.TakeStep();
  }
  // The history that was there when the outage began.
  void Store(const QDDateTime& date, double value) {
    QDWString path;
    device_.FileName(path, date, QDDriverDevice::kFileStd);
    QDVirtualFile::CNewFileTemplate header(L"1.0");
    header.AddHeaderVariable(60);
    header.AddHeaderVariable(L"Dev");
    QDVirtualFile file;
    ASSERT_TRUE(QDVirtualFile::Create(path, header) && file.Open(path, false) && file.NewRecord());
    file.SetDateRecord(date.OleDateTime());
    file.SetValue(1, value);
    ASSERT_TRUE(file.Update());
  }
  double SumSince(const QDDateTime& first) {
    double sum = 0;
    for (const auto& [time, gain] : History(L"V0", first, QDDateTime::UTC())) sum += gain;
    return sum;
  }
};

TEST_F(Installation, PollsWhatScreensAndEventsNeedThirtyAtATime) {
  const OtherInstallation host([](const Request& request) {
    return request.Reply(200, std::string("<values>") + kAlive + Field("variable", 0, "1") +
                                  Field("variable", 0, "2") + Field("variable", 1, "none") +
                                  Field("variable", 2, "1e999") + Field("variable", 30, "3") +
                                  Field("variable", 60, "12") + "</values>");
  });
  Run(host.Port(), Variables(0, 30, kShown) + Variables(30, 30, kReported) +
                       Variables(60, 1, "<hasEvent>T</hasEvent><unitsFactor>3</unitsFactor>") +
                       Variables(61, 1, kShown + std::string("<wr>WRITE</wr>")));
  ASSERT_TRUE(Becomes(L"V60", 12));
  EXPECT_EQ(Read(L"V0"), 2);
  EXPECT_EQ(Read(L"V1"), 0);
  for (const wchar_t* code : {L"V2", L"V3", L"V30"}) EXPECT_TRUE(std::isnan(Read(code)));
  const std::vector<std::string> requests = host.Requests();
  EXPECT_EQ(requests.at(0), "/services/system/status.xml");
  EXPECT_EQ(std::ranges::count(requests.at(1), '?'), 30 + 4);
  EXPECT_EQ(requests.at(2),
            "/services/user/values.xml?var=Far.STATUS?var=Far.VDTTM?var=Far.V60?var=Far.STATUS"
            "?onlyKnown=true");

  XmlDocument units;
  units.Create(L"UnitSetup");
  device_.UpdateUserUnits(*units.Root());
  tagSVariableValueInfo info;
  ASSERT_TRUE(device_.VariableValueInfo(62, info));
  EXPECT_EQ(info.minimum, info.maximum) << "any number, also one below zero";
  EXPECT_EQ(device_.PresentAsForced(62), std::nullopt) << "the device there may take raw numbers";
  EXPECT_EQ(std::tuple(info.units_factor, info.user_unit_factor, info.flags, info.period),
            std::tuple(3, 3, uint32_t{kFlagEvent}, 60));
}

TEST_F(Installation, SendsAForcedValueUntilItIsTakenAndThenTheNewerOne) {
  std::atomic<int> puts = 0;
  const OtherInstallation host([&](const Request& request) {
    if (request.body.empty()) return request.Reply(200, "<values/>");
    if (++puts == 2) Force(L"V0", 0);  // while the first one is on its way
    return request.Reply(puts == 1 ? 503 : 204);
  });
  Run(host.Port(), Variables(0, 1, "<wr>WRITE</wr><hasForced>T</hasForced>"));
  ASSERT_TRUE(Force(L"V0", 3.14159));
  ASSERT_TRUE(WaitFor([&] { return puts == 3; }));
  Halt();
  const auto put = [](const char* value) {
    return Format(
        "/services/devices/forceVariables.xml?id=Far <?xml version=\"1.0\" encoding=\"UTF-8\" "
        "standalone=\"yes\"?><forceVariables><forceVar><forceName>Far.V0</forceName>"
        "<forceValue>%s</forceValue></forceVar></forceVariables>",
        value);
  };
  EXPECT_EQ(Requests(host, "force"),
            (std::vector{put("3.141590"), put("3.141590"), put("0.000000")}));
}

TEST_F(Installation, GivesUpAForcedValueThatIsRefused) {
  const OtherInstallation host([](const Request& request) {
    return request.body.empty() ? request.Reply(200, "<values/>") : request.Reply(403);
  });
  Run(host.Port(), Variables(0, 1, "<wr>WRITE</wr><hasForced>T</hasForced>"));
  root_.Write(L"C:\\log.txt", "");
  ASSERT_TRUE(Force(L"V0", 1));
  EXPECT_TRUE(WaitFor([&] {
    return root_.Read(L"C:\\log.txt").find("refuses the value forced on V0\n") != std::string::npos;
  }));
}

TEST_F(Installation, GoesOnAfterDamagedAndEndlessAnswers) {
  enum Mood { kSound, kCutShort, kEndless };
  std::atomic<Mood> mood = kSound;
  std::atomic<int> value = 1;
  const OtherInstallation host([&](const Request& request) {
    const Mood now = mood;
    const std::string begin =
        "<values>" + (kAlive + Field("variable", 0, now == kSound ? std::to_string(value) : "666"));
    if (now != kEndless) return request.Reply(200, begin + (now == kSound ? "</values>" : ""));
    request.Send("HTTP/1.1 200 OK\r\nContent-Length: 2000000000\r\n\r\n" + begin);
    while (request.Send(std::string(65536, ' '))) continue;
    return false;
  });
  Run(host.Port(), Variables(0, 1, kShown));
  for (const Mood bad : {kCutShort, kEndless}) {
    ASSERT_TRUE(Becomes(L"V0", value));
    mood = bad;
    EXPECT_TRUE(Becomes(L"STATUS", 34));
    EXPECT_TRUE(std::isnan(Read(L"V0")));
    ++value;
    mood = kSound;
  }
  Halt();
}

// Without logins the other one leaves it out of its answer, as it has another name there by now.
TEST_F(Installation, GoesOnWithoutADeviceThatIsRefusedOrLeftOut) {
  for (const bool is_refused : {true, false}) {
    root_.Write(L"C:\\log.txt", "");
    std::atomic<bool> is_gone = false;
    const OtherInstallation host([&](const Request& request) {
      if (is_gone && is_refused && request.target.find("Gone.") != std::string::npos) {
        return request.Reply(403);
      }
      const char* gone =
          "<variable><id>Gone.STATUS</id><value>1</value></variable>"
          "<variable><id>Gone.V</id><value>5</value></variable>";
      return request.Reply(200, std::string("<values>") + (is_gone ? "" : gone) + kAlive +
                                    Field("variable", 0, is_gone ? "2" : "1") + "</values>");
    });
    Run(host.Port(),
        "<variable><hasScada>T</hasScada><id>W</id><idMerdan>Gone.V</idMerdan>"
        "<varCode>9</varCode><wr>READ</wr></variable>" +
            Variables(0, 1, kShown));
    ASSERT_TRUE(Becomes(L"W", 5));
    is_gone = true;
    ASSERT_TRUE(Becomes(L"V0", 2));
    EXPECT_TRUE(std::isnan(Read(L"W")));
    EXPECT_EQ(Read(L"STATUS"), 1);
    is_gone = false;
    EXPECT_TRUE(Becomes(L"W", 5));
    Halt();
    const std::string log = root_.Read(L"C:\\log.txt");
    EXPECT_EQ(log.find("\"Gone\""), log.rfind("\"Gone\"")) << log;
    EXPECT_NE(log.find("\"Gone\""), log.npos) << is_refused;
  }
}

TEST_F(Installation, LosesItsValuesWithTheOtherOne) {
  std::atomic<int> refused = 0;
  std::atomic<bool> is_away = false;
  const ScriptedHost host([&](const Request& request) {
    if (!is_away && request.target.ends_with("status.xml")) return request.Reply(200, kStatus);
    if (!is_away) {
      return request.Reply(
          200, std::string("<values>") + kAlive + Field("variable", 0, "60") + "</values>");
    }
    // Its program has ended, and comes back with another password.
    return ++refused > 3 && request.Reply(403);
  });
  Run(host.Port(), Variables(0, 1, kShown));
  ASSERT_TRUE(Becomes(L"V0", 60));
  is_away = true;
  ASSERT_TRUE(Becomes(L"STATUS", 34));
  EXPECT_TRUE(std::isnan(Read(L"V0")));
  ASSERT_TRUE(WaitFor([&] { return refused > 6; }));
  Halt();
  const std::string log = root_.Read(L"C:\\log.txt");
  EXPECT_NE(log.find("refuses the login"), log.npos) << log;
  EXPECT_EQ(log.find("refuses"), log.rfind("refuses")) << log;
}

TEST_F(Installation, IsNotReachedWhereAnotherWebServerAnswers) {
  const ScriptedHost proxy(
      [](const Request& request) { return request.Reply(200, "<html><body/></html>"); });
  Run(proxy.Port(), Variables(0, 1, kShown));
  ASSERT_TRUE(WaitFor([&] { return proxy.Requests().size() >= 3; }));
  EXPECT_EQ(Read(L"STATUS"), 34);
  EXPECT_TRUE(Requests(proxy, "values").empty());
}

// A request to such a host lasts twenty seconds, twice as long as these waits do.
TEST_F(Installation, IsReadReloadedAndStoppedWhileTheOtherHostIsSilent) {
  const OtherInstallation mute([](const Request&) { return true; });
  Run(mute.Port(), Variables(0, 1, kShown));
  ASSERT_TRUE(WaitFor([&] { return mute.Requests().size() == 2; }));
  QDDriverMerdan::CDeviceCfg cfg;
  EXPECT_TRUE(device_.GetDeviceCfg(cfg));
  EXPECT_EQ(cfg.Login().port, mute.Port());
  EXPECT_EQ(Read(L"STATUS"), 1);
  EXPECT_EQ(mute.Requests().size(), 2u);

  const SilentHost dead;
  LoadFor(dead.Port(), Variables(0, 2, kShown));
  EXPECT_FALSE(device_.Stopped());
  EXPECT_FALSE(device_.GetDeviceCfg(cfg));
  EXPECT_EQ(cfg.VariablesSize(), 1);
  Halt();
}

TEST_F(Installation, DownloadsWhatItHasMissedOverAGap) {
  // The other one has a record each third hour, but for the 30 hours that follow our last.
  QDDateTime last = QDDateTime::UTC() - QDDateTimeSpan(0, 61, 0, 0, 0, 0);
  last.AdjustToPeriod(kHour);
  const OtherInstallation host([&](const Request& request) {
    // All of them, whatever is asked, the one that we have, and one of the next year.
    std::string records = "<recordGroup><record><dateTime>" + DateText(last) + "</dateTime>" +
                          Field("field", 0, "0") + "</record>";
    for (int hour = 31; hour <= 61; hour += 3) {
      const QDDateTime date = last + QDDateTimeSpan(0, hour < 60 ? hour : 9000, 0, 0, 0, 0);
      records += "<record><dateTime>" + DateText(date) + "</dateTime>" +
                 Field("field", 0, std::to_string(hour)) +
                 (hour % 2 ? Field("field", 30, "7") : "") + "</record>";
    }
    return request.Reply(200, records + "</recordGroup>");
  });
  LoadFor(host.Port(), Variables(0, 31, kReported));
  Store(last, 0);
  ASSERT_TRUE(device_.Start());
  const QDDateTime far_on = last + QDDateTimeSpan(400, 0, 0, 0, 0, 0);
  const auto is_whole = [&] { return History(L"V0", last, far_on).contains(58 * 3600); };
  ASSERT_TRUE(WaitFor(is_whole));
  Halt();

  std::map<int, double> all = {{0, 0}}, odd;
  for (int hour = 31; hour < 60; hour += 3) {
    all[hour * 3600] = hour;
    if (hour % 2) odd[hour * 3600] = 7;
  }
  EXPECT_EQ(History(L"V0", last, far_on), all);
  EXPECT_EQ(History(L"V30", last, far_on), odd);
  // Each request goes on where the one before ended, and comes back for what is stored there late.
  const std::vector<std::string> requests = Requests(host, "records");
  const std::string begin = "?begin=" + DateText(last - QDDateTimeSpan(0, 3, 0, 0, 0, 0));
  EXPECT_TRUE(requests.at(1).ends_with("?var=Far.V30" + begin +
                                       "?end=" + DateText(last + QDDateTimeSpan(1, 0, 0, 1, 0, 0)) +
                                       "?period=FILE"));
  EXPECT_TRUE(requests.at(3).find("?end=" + DateText(last + QDDateTimeSpan(2, 0, 0, 1, 0, 0))) !=
              std::string::npos);
}

// As after all later months were deleted, to have them fetched again.
TEST_F(Installation, GoesOnFromItsLastRecordHoweverOldThatIs) {
  const OtherInstallation host(
      [](const Request& request) { return request.Reply(200, "<recordGroup/>"); });
  QDDateTime last = QDDateTime::UTC() - QDDateTimeSpan(800, 0, 0, 0, 0, 0);
  last.AdjustToPeriod(kHour);
  LoadFor(host.Port(), Variables(0, 1, kReported));
  Store(last, 0);
  ASSERT_TRUE(device_.Start());
  ASSERT_TRUE(WaitFor([&] { return !Requests(host, "records").empty(); }));
  const std::string begin = "?begin=" + DateText(last - QDDateTimeSpan(0, 3, 0, 0, 0, 0));
  EXPECT_NE(Requests(host, "records")[0].find(begin), std::string::npos);
}

TEST_F(Installation, TakesWhatIsStoredOrCorrectedThereLater) {
  QDDateTime hour = QDDateTime::UTC() - QDDateTimeSpan(0, 2, 0, 0, 0, 0);
  hour.AdjustToPeriod(kHour);
  std::atomic<int> total = 5;
  const OtherInstallation host([&](const Request& request) {
    const std::string late = total > 5 ? Field("field", 1, "7") : "";
    return request.Reply(200, "<recordGroup><record><dateTime>" + DateText(hour) + "</dateTime>" +
                                  Field("field", 0, std::to_string(total)) + late +
                                  "</record></recordGroup>");
  });
  LoadFor(host.Port(), Variables(0, 2, kReported));
  Store(hour - kHour, 1);
  const QDDateTime end = hour + kHour;
  for (; total < 10; ++total) {
    LoadFor(host.Port(), Variables(0, 2, kReported));
    ASSERT_TRUE(device_.Start());
    const std::map<int, double> expected = {{0, total}};
    ASSERT_TRUE(WaitFor([&] { return History(L"V0", hour, end) == expected; })) << total;
    Halt();
    EXPECT_EQ(History(L"V1", hour, end).size(), total > 5);
  }
  QDWString path;
  device_.FileName(path, hour, QDDriverDevice::kFileStd);
  QDVirtualFile file;
  ASSERT_TRUE(file.Open(path, true));
  EXPECT_LE(file.NRecords(), 4);
}

// Each corrects all that is stored. The month's file is not written anew for each of its records.
TEST_F(Installation, WritesLittleForManyCorrections) {
  constexpr int kRecords = 500, kCorrections = 6;
  QDDateTime first = QDDateTime::UTC() - QDDateTimeSpan(0, 10, 0, 0, 0, 0);
  first.AdjustToPeriod(kHour);
  std::atomic<int> value = 1;
  const OtherInstallation host([&](const Request& request) {
    std::string records = "<recordGroup>";
    for (int i = 0; i < kRecords; ++i) {
      records += "<record><dateTime>" + DateText(first + QDDateTimeSpan(0, 0, i, 0, 0, 0)) +
                 "</dateTime>" + Field("field", 0, std::to_string(value)) + "</record>";
    }
    return request.Reply(200, records + "</recordGroup>");
  });
  LoadFor(host.Port(), Variables(0, 1, kReported));
  Store(first, 0);
  const auto written = [] {
    std::ifstream io("/proc/self/io");
    std::string name;
    for (long bytes; io >> name >> bytes;) {
      if (name == "wchar:") return bytes;
    }
    return -1L;
  };
  const long begin = written();
  for (; value <= kCorrections; ++value) {
    DownloadFrom(host);
    EXPECT_EQ(SumSince(first), kRecords * value);
  }
  if (begin < 0) GTEST_SKIP() << "this machine does not count what is written";
  constexpr long kRecord = 24, kOnceEach = kCorrections * kRecords * kRecords * kRecord;
  EXPECT_LT(written() - begin, kOnceEach / 10);
}

TEST_F(Installation, LooksBackForWhatIsHandedInThereDaysLater) {
  // Two meters there, with a record each twelfth hour; the line to the second one was cut on
  // the first day.
  constexpr int kStep = 12, kHours = 62 * 24, kCut = kStep, kMended = 60 * 24;
  QDDateTime first = QDDateTime::UTC() - QDDateTimeSpan(0, kHours, 0, 0, 0, 0);
  first.AdjustToPeriod(kHour);
  std::atomic<bool> is_cut = true;
  const OtherInstallation host([&](const Request& request) {
    std::string records = "<recordGroup>";
    for (int hour = 0; hour < kHours; hour += kStep) {
      const bool lacks = is_cut && hour >= kCut && hour < kMended;
      records += "<record><dateTime>" + DateText(first + QDDateTimeSpan(0, hour, 0, 0, 0, 0)) +
                 "</dateTime>" + Field("field", 0, "1") + (lacks ? "" : Field("field", 1, "1")) +
                 "</record>";
    }
    return request.Reply(200, records + "</recordGroup>");
  });
  LoadFor(host.Port(), Variables(0, 2, kReported));
  Store(first, 1);
  const auto records_of = [&](const wchar_t* variable) {
    const QDDateTime end = first + QDDateTimeSpan(0, kHours, 0, 0, 0, 0);
    return static_cast<int>(History(variable, first, end).size());
  };
  DownloadFrom(host);
  EXPECT_EQ(records_of(L"V0"), kHours / kStep);
  EXPECT_EQ(records_of(L"V1"), (kHours - kMended + kCut) / kStep);
  is_cut = false;
  BeginDownload(45);  // ended when the last month is right
  EXPECT_LT(records_of(L"V1"), kHours / kStep);
  DownloadFrom(host);
  EXPECT_EQ(records_of(L"V1"), kHours / kStep);
}

// The meter has no records on two days of each week, and once stood still for two of them.
TEST_F(Installation, LooksBackForMoreThanAMonthOnlyBehindSomethingNew) {
  constexpr int kDays = 200, kStill = 150, kMovesAgain = kStill + 14;
  QDDateTime first = QDDateTime::UTC() - QDDateTimeSpan(kDays - 1, 1, 0, 0, 0, 0);
  first.AdjustToPeriod(kHour);
  std::atomic<int> gain = 1;
  const auto gain_of = [&](int day) {
    return day >= kStill && day < kMovesAgain ? 0 : gain.load();
  };
  const auto has_record = [](int day) { return day % 7 < 5; };
  const OtherInstallation host([&](const Request& request) {
    std::string records = "<recordGroup>";
    for (int day = 0; day < kDays; ++day) {
      records += "<record><dateTime>" + DateText(first + QDDateTimeSpan(day, 0, 0, 0, 0, 0)) +
                 "</dateTime>" + Field("field", 1, "1") +
                 (has_record(day) ? Field("field", 0, std::to_string(gain_of(day))) : "") +
                 "</record>";
    }
    return request.Reply(200, records + "</recordGroup>");
  });
  LoadFor(host.Port(), Counters(2));
  Store(first, 1);
  for (int day = 0; day < 2; ++day) DownloadFrom(host);
  const size_t asked = Requests(host, "records").size();
  DownloadFrom(host);
  constexpr size_t kMonth = 31, kDownload = 1;
  EXPECT_LE(Requests(host, "records").size() - asked, kMonth + kDownload);
  gain = 2;
  DownloadFrom(host);
  double sum = 0;
  for (int day = 0; day < kDays; ++day) sum += has_record(day) ? gain_of(day) : 0;
  EXPECT_EQ(SumSince(first), sum);
}

// A limit has no records there: it is told for each minute from the begin of a request on, with its
// present value. A stored output has some.
class ForcedThere : public Installation, public testing::WithParamInterface<const char*> {};
TEST_P(ForcedThere, IsComparedWhereItHasRecords) {
  const char* device = GetParam();
  constexpr int kDays = 40, kDaySeconds = 86400;
  QDDateTime first = QDDateTime::UTC() - QDDateTimeSpan(kDays, 2, 0, 0, 0, 0);
  first.AdjustToPeriod(kHour);
  std::atomic<int> limit = 1;
  const OtherInstallation host([&](const Request& request) {
    QDDateTime begin;
    const size_t at = request.target.find("?begin=");
    if (at == std::string::npos) return request.Reply(200, "<values/>");
    ParseDateTime(QDString(request.target.substr(at + 7, 14)), begin, false);
    std::string records = "<recordGroup>";
    for (int64_t time = begin.Seconds(); time < begin.Seconds() + 2 * kDaySeconds; time += 60) {
      if ((time - first.Seconds()) % kDaySeconds >= 60) continue;  // one a day is enough here
      records +=
          "<record><dateTime>" + DateText(QDDateTime::FromSeconds(time)) + "</dateTime>" +
          Format("<field><id>%s.V0</id><value>%d</value></field></record>", device, limit.load());
    }
    return request.Reply(200, records + "</recordGroup>");
  });
  std::string variables = Variables(0, 1, kReported + std::string("<hasForced>T</hasForced>"));
  variables.replace(variables.find("Far.V0"), 3, device);
  LoadFor(host.Port(), variables);
  Store(first, 1);
  DownloadFrom(host);
  DownloadFrom(host);
  EXPECT_EQ(History(L"V0", first, QDDateTime::UTC()).size(), kDays + 1);
  limit = 2;
  const size_t asked = Requests(host, "records").size();
  DownloadFrom(host);
  const size_t days = Requests(host, "records").size() - asked;
  EXPECT_EQ(days > kDays, device == std::string("Far"));
}
INSTANTIATE_TEST_SUITE_P(Each, ForcedThere, testing::Values("Far", "R$CAL_Limits"));

// As a plant does that was restored from its backup. One of its meters was exchanged besides: its
// first record has nothing of what was used before. The head office was off for some days since.
class InstallationAfterDaysOff : public Installation, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(Days, InstallationAfterDaysOff, testing::Values(6, 14));

TEST_P(InstallationAfterDaysOff, TakesBackWhatACounterThereTellsInItsNextRecord) {
  constexpr int kStep = 3, kBackup = kStep, kRestored = 132;
  const int hours = kRestored + 12 + GetParam() * 24;
  QDDateTime first = QDDateTime::UTC() - QDDateTimeSpan(0, hours, 0, 0, 0, 0);
  first.AdjustToPeriod(kHour);
  std::atomic<bool> is_restored = false;
  std::atomic<int> present = kRestored;
  // One device's energy less another one's, computed there or in a third installation.
  const std::string totals[] = {"R$CAL_Sums.V2", "Far.R$CAL_Sums_V3"};
  const auto total_gain = [](int from, int until) {
    int gain = 0;
    for (int hour = from; hour < until; hour += kStep) gain += hour % 2 ? -3 : 4;
    return gain;
  };
  const OtherInstallation host([&](const Request& request) {
    std::string records = "<recordGroup>";
    for (int hour = 0; hour < present; hour += kStep) {
      if (is_restored && hour > kBackup && hour < kRestored) continue;
      const bool is_next = is_restored && hour == kRestored;
      records += "<record><dateTime>" + DateText(first + QDDateTimeSpan(0, hour, 0, 0, 0, 0)) +
                 "</dateTime>" +
                 Field("field", 0, std::to_string(is_next ? (kRestored - kBackup) / kStep : 1)) +
                 Field("field", 1, is_next ? "0" : "1");
      for (const std::string& total : totals) {
        records += "<field><id>" + total + "</id><value>" +
                   std::to_string(total_gain(is_next ? kBackup + kStep : hour, hour + 1)) +
                   "</value></field>";
      }
      records += "</record>";
    }
    return request.Reply(200, records + "</recordGroup>");
  });
  std::string counters = Counters(4);
  counters.replace(counters.find("Far.V2"), 6, totals[0]);
  LoadFor(host.Port(), counters.replace(counters.find("Far.V3"), 6, totals[1]));
  Store(first, 1);
  const QDDateTime end = first + QDDateTimeSpan(0, hours, 0, 0, 0, 0);
  const auto sum_of = [&](const wchar_t* variable) {
    double sum = 0;
    for (const auto& [time, gain] : History(variable, first, end)) sum += gain;
    return sum;
  };
  DownloadFrom(host);
  is_restored = true;
  present = hours;
  for (const int steps : {4, GetParam() + 4}) BeginDownload(steps);
  for (int day = 0; day < 2; ++day) {
    DownloadFrom(host);
    EXPECT_EQ(sum_of(L"V0"), hours / kStep);
    EXPECT_EQ(History(L"V0", first, end).size(), 2u + (hours - kRestored) / kStep);
    EXPECT_EQ(sum_of(L"V1"), hours / kStep - 1);
    EXPECT_EQ(sum_of(L"V2"), total_gain(0, hours));
    EXPECT_EQ(sum_of(L"V3"), total_gain(0, hours));
  }
  if (GetParam() > 7) return;  // its past is no longer compared
  is_restored = false;         // the disk could be read after all
  DownloadFrom(host);
  EXPECT_EQ(History(L"V0", first, end).size(), static_cast<size_t>(hours / kStep));
}

// Each record there has what was gained since the one before, of which another backup lacks some.
// A second meter was silent for a while.
struct RestoredPlant {
  bool operator()(const Request& request) const {
    std::string records = "<recordGroup>";
    for (int i = 0, told = -1, second_told = -1; i < present; ++i) {
      if (i > backup && i < restored) continue;
      const QDDateTime date = first + QDDateTimeSpan(0, 0, minutes * i, 0, 0, 0);
      records += "<record><dateTime>" + DateText(date) + "</dateTime>" +
                 Field("field", 0, std::to_string(i - std::exchange(told, i)));
      if (i < 5 || i >= 72) {
        records += Field("field", 1, std::to_string(i - std::exchange(second_told, i)));
      }
      records += "</record>";
    }
    return request.Reply(200, records + "</recordGroup>");
  }
  const QDDateTime first;
  const int minutes;  // between two records
  std::atomic<int> backup = 0, restored = 0, present = 0;
};

TEST_F(Installation, CountsOnceWhatIsToldAgainAfterEachOfSeveralBackups) {
  constexpr int kHours = 6 * 24, kRestored = 60;
  QDDateTime first = QDDateTime::UTC() - QDDateTimeSpan(0, kHours, 0, 0, 0, 0);
  first.AdjustToPeriod(kHour);
  RestoredPlant plant{first, 60};
  const OtherInstallation host(std::ref(plant));
  plant.present = kRestored - 5;
  LoadFor(host.Port(), Counters(1));
  Store(first, 1);
  DownloadFrom(host);
  plant.present = kRestored;
  for (const int hour : {20, 40, 10, 10, kRestored - 1}) {
    plant.backup = hour;
    plant.restored = plant.present.load();
    plant.present += 10;
    DownloadFrom(host);
    EXPECT_EQ(SumSince(first), plant.present) << hour;
  }
}

// An old one by mistake: the newer one follows after so many requests, while the head office is
// stopped or goes on.
TEST_F(Installation, CountsOnceWhatANewerBackupHasAgain) {
  constexpr int kOld = 10, kNew = 60, kMore = 3;
  QDDateTime first = QDDateTime::UTC() - QDDateTimeSpan(0, 6 * 24, 0, 0, 0, 0);
  first.AdjustToPeriod(kHour);
  RestoredPlant plant{first, 60};
  const auto restore = [&](int backup) {
    plant.backup = backup;
    plant.restored = plant.present.load();
    plant.present += kMore;
  };
  std::atomic<int> requests_left = 0;
  const OtherInstallation host([&](const Request& request) {
    if (requests_left > 0 && --requests_left == 0) restore(kNew);
    return plant(request);
  });
  plant.present = 80;
  LoadFor(host.Port(), Counters(2));
  Store(first, 1);
  DownloadFrom(host);
  for (const int requests : {1, 6, 8}) {
    for (const int backup : {kOld, kNew}) {
      const double sum = SumSince(first);
      restore(backup);
      BeginDownload(requests);
      EXPECT_GE(SumSince(first), sum) << requests;
      EXPECT_LE(SumSince(first), plant.present) << requests;
    }
    DownloadFrom(host);
    EXPECT_EQ(SumSince(first), plant.present) << requests;

    restore(kOld);
    DownloadFrom(host);
    requests_left = requests;
    DownloadFrom(host);
    DownloadFrom(host);
    EXPECT_EQ(SumSince(first), plant.present) << requests;
  }
}

// The plant was restored, and some of its answers are damaged from then on.
class UntoldInstallation : public Installation {
 protected:
  UntoldInstallation() {
    QDDateTime first = QDDateTime::UTC() - QDDateTimeSpan(0, 6 * 24, 0, 0, 0, 0);
    first.AdjustToPeriod(kHour);
    plant_.emplace(first, 60);
  }
  QDDateTime At(int hour) const { return plant_->first + QDDateTimeSpan(0, hour, 0, 0, 0, 0); }
  // Damaged if it holds that hour, and if so many answers with it were sound.
  bool Answer(const Request& request, int hour, int sound) {
    const size_t begin = request.target.find("?begin="), end = request.target.find("?end=");
    if (!is_damaged_ || begin == std::string::npos) return (*plant_)(request);
    QDDateTime from, to;
    ParseDateTime(QDString(request.target.substr(begin + 7, 14)), from, false);
    ParseDateTime(QDString(request.target.substr(end + 5, 14)), to, false);
    const bool has_it = from <= At(hour) && At(hour) <= to;
    return has_it && told_++ >= sound ? request.Reply(200, "<recordGroup><rec")
                                      : (*plant_)(request);
  }
  // It is restored after so many hours. The head office stores that one all the same, and is right
  // once the answers are sound again.
  void ExpectNews(const ScriptedHost& host, int restored, int more, int hour) {
    LoadFor(host.Port(), Counters(1));
    Store(plant_->first, 1);
    DownloadFrom(host);
    is_damaged_ = true;
    plant_->backup = 10;
    plant_->restored = restored;
    plant_->present += more;
    BeginDownload(60);
    EXPECT_EQ(History(L"V0", At(hour), At(hour + 1)).size(), 1u);
    is_damaged_ = false;
    DownloadFrom(host);
    EXPECT_EQ(SumSince(plant_->first), plant_->present);
  }

  std::optional<RestoredPlant> plant_;
  std::atomic<bool> is_damaged_ = false;
  std::atomic<int> told_ = 0;
};

// It goes on storing meanwhile.
TEST_F(UntoldInstallation, StoresWhatIsNewThoughAPastDayThereCannotBeTold) {
  constexpr int kDamaged = 50, kPresent = 80;
  const OtherInstallation host([&](const Request& request) {
    if (is_damaged_ && request.target.find("?begin=") != std::string::npos) ++plant_->present;
    return Answer(request, kDamaged, 0);
  });
  plant_->present = plant_->restored = plant_->backup = kPresent;
  ExpectNews(host, kPresent, 0, kPresent);
}

// It could still tell its newest records when the comparison began.
TEST_F(UntoldInstallation, StoresWhatIsNewThoughWhatWasToldCannotBeToldAgain) {
  constexpr int kPresent = 60, kMore = 60;
  const OtherInstallation host(
      [&](const Request& request) { return Answer(request, kPresent, 1); });
  plant_->present = kPresent;
  ExpectNews(host, kPresent, kMore, kPresent + kMore - 1);
}

// Whatever ends it between two records: a full disk does so, too.
TEST_F(Installation, CountsOnceWhereverTheStoringOfAnotherBackupEnds) {
  constexpr int kFirst = 16, kSecond = 20, kPresent = 23;
  constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0);
  const QDDateTime now = QDDateTime::UTC();
  QDDateTime first = now - QDDateTimeSpan(0, 12, 0, 0, 0, 0);
  if (first.Month() != now.Month()) first = first - kDay;  // all in one file
  first.AdjustToPeriod(kHour);
  RestoredPlant plant{first, 30};
  const OtherInstallation host(std::ref(plant));
  LoadFor(host.Port(), Counters(1));
  Store(first, 1);
  plant.present = kFirst;
  DownloadFrom(host);
  const auto restore = [&](int backup, int restored, int present) {
    plant.backup = backup;
    plant.restored = restored;
    plant.present = present;
  };
  restore(4, kFirst, kSecond);
  DownloadFrom(host);
  restore(13, kSecond, kPresent);

  std::signal(SIGXFSZ, SIG_IGN);
  rlimit old_limit;
  getrlimit(RLIMIT_FSIZE, &old_limit);
  QDWString path;
  device_.FileName(path, first, QDDriverDevice::kFileStd);
  constexpr size_t kRecord = 24;
  for (int i = 0; i < kPresent; ++i) {
    const rlimit limit{root_.Read(path).size() + kRecord, old_limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
    DownloadFrom(host);
    setrlimit(RLIMIT_FSIZE, &old_limit);
  }
  DownloadFrom(host);
  EXPECT_EQ(SumSince(first), kPresent);
}

// It has the steps of that meter which is stored the least often, also for its past.
TEST_F(Installation, TakesBackWhatATotalThereTellsInLongerSteps) {
  constexpr int kRecords = 2 * 96;
  constexpr QDDateTimeSpan kDays(2, 1, 0, 0, 0, 0);
  QDDateTime first = QDDateTime::UTC() - kDays;
  first.AdjustToPeriod(kHour);
  std::atomic<int> step = 1;
  const OtherInstallation host([&](const Request& request) {
    std::string records = "<recordGroup>";
    for (int i = 0; i < kRecords; i += step) {
      records += "<record><dateTime>" + DateText(first + QDDateTimeSpan(0, 0, 15 * i, 0, 0, 0)) +
                 "</dateTime>" + Field("field", 0, std::to_string(i % 4 < 2 ? 3 * step : 0)) +
                 "</record>";
    }
    return request.Reply(200, records + "</recordGroup>");
  });
  LoadFor(host.Port(), Counters(1));
  Store(first, 3);
  for (; step <= 2; ++step) {
    DownloadFrom(host);
    double sum = 0;
    for (const auto& [time, gain] : History(L"V0", first, first + kDays)) sum += gain;
    EXPECT_EQ(sum, kRecords / 4 * 6) << step;
  }
}

// Each once, not those that are as they were chosen, and none of an instrument that is silent.
TEST_F(Installation, TellsOfVariablesThatAreGoneOrChangedThere) {
  const auto described = [](int variable, const char* mode, const char* units, int factor) {
    return Format(
        "<var><id>Far.V%d</id><sampleMode>%s</sampleMode><measureUnits>%s</measureUnits>"
        "<unitsFactor>%d</unitsFactor></var>",
        variable, mode, units, factor);
  };
  std::atomic<int> status = kStatusNoCommunication;
  const OtherInstallation host([&](const Request& request) {
    if (request.target.find("varInfo") == std::string::npos) {
      return request.Reply(200, Format("<values><variable><id>Far.STATUS</id><value>%d</value>"
                                       "</variable></values>",
                                       status.load()));
    }
    return request.Reply(
        200, "<varInfo>" + described(0, "last", "#WH", 3) + described(1, "differential", "#WH", 3) +
                 described(2, "last", "#W", 3) + described(3, "last", "#WH", 6) + "</varInfo>");
  });
  LoadFor(
      host.Port(),
      Variables(0, 5, kReported + std::string("<units>#WH</units><unitsFactor>3</unitsFactor>")));
  root_.Write(L"C:\\log.txt", "");
  const auto live_a_day = [&] {
    device_.Prepare();
    for (int step = 0; step < 5; ++step) device_.TakeStep();
  };
  live_a_day();
  EXPECT_EQ(root_.Read(L"C:\\log.txt"), "");
  status = kStatusCommunicating;
  live_a_day();
  live_a_day();
  const std::string log = root_.Read(L"C:\\log.txt");
  std::string told;
  for (int i = 0; i < 5; ++i) {
    const std::string name = Format("\"Far.V%d\"", i);
    if (log.find(name) != log.npos && log.find(name) == log.rfind(name)) told += std::to_string(i);
  }
  EXPECT_EQ(told, "1234") << log;
  EXPECT_EQ(Requests(host, "varInfo").size(), 3u);
}

TEST_F(Installation, BeginsItsHistoryNowWhenItHasNone) {
  const OtherInstallation host(
      [](const Request& request) { return request.Reply(200, "<values/>"); });
  const QDDateTime begin = QDDateTime::UTC();
  Run(host.Port(), Variables(0, 1, kShown + std::string(kReported)));
  ASSERT_TRUE(WaitFor([&] { return Requests(host, "values").size() >= 2; }));
  Halt();
  // Unless the next download has just come due.
  if (begin.Hour() == QDDateTime::UTC().Hour()) {
    EXPECT_TRUE(Requests(host, "records").empty());
  }
}

}  // namespace
