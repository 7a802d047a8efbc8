#include "driversupport/device.h"

#include <gtest/gtest.h>

#include "driversupport/connections/driver_connection_sockets.h"
#include "driversupport/variable.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "testing/logged_texts.h"
#include "testing/wait_for.h"

namespace {

class TestDevice : public QDDriverDevice {
 public:
  TestDevice() : QDDriverDevice(2) {
    SetVariable(0, std::make_unique<CVariable>(L"STATUS", nullptr, kSampleLast, 0, 0, 0, kNotStored,
                                               uint16_t{0}, 0u));
    SetVariable(1, std::make_unique<COutputVariable>(L"DO1", nullptr, kSampleLast, 0, 0, 0,
                                                     kNotStored, uint16_t{0}, 0u));
  }
  const wchar_t* Class() const override { return L"Tamrik"; }
  bool ReadVersion(QDDriverConnection&, bool) override { return true; }
  bool CanSetBaudRate() const override { return false; }
  void Read(double output) { Variable(1)->SetValue(output); }
  // Ends its turn without an answer to so many attempts.
  int LeaveUnanswered(QDDriverConnection& line, int attempts = 2) {
    while (attempts-- > 0) CountFailure();
    PrepareWork(line);
    return Status();
  }

  using QDDriverDevice::CheckIdentity;
  using QDDriverDevice::CountFailure;
  using QDDriverDevice::forced_values_;
  using QDDriverDevice::NotForced;
  using QDDriverDevice::PrepareWork;
  using QDDriverDevice::Request;
  using QDDriverDevice::request_;
  using QDDriverDevice::silence_;
  using QDDriverDevice::step_;
};

struct OpenLine : QDDriverConnectionModbusTCP {
  bool CanDoTransaction() const override { return true; }
  std::chrono::milliseconds Patience() const override { return patience; }
  using QDDriverConnectionModbusTCP::NoteAnswer;
  using QDDriverConnectionModbusTCP::NoteLoss;

  std::chrono::milliseconds patience{0};
};

XmlDocument Parse(const char* text) {
  XmlDocument document;
  EXPECT_TRUE(document.Parse(text));
  return document;
}

TEST(QDDriverDevice, ReadsAndWritesItsConfiguration) {
  QDMeridaneSetup setup;
  struct {
    const char* read;
    int period;
    const char* written;
  } cases[] = {
      {"<D><Name>Line 1</Name><StNum>7</StNum><SavePeriod>10</SavePeriod>"
       "<STDPath>D:\\Hist</STDPath></D>",
       30,
       "<D><Name>Line 1</Name><StNum>7</StNum><SavePeriod>30</SavePeriod>"
       "<STDPath>D:\\Hist\\</STDPath><Id></Id><Description></Description></D>"},
      {"<D><Name>Line 1</Name><STDPath></STDPath><Discriminator>Day.XDCT</Discriminator></D>", 900,
       "<D><Name>Line 1</Name><Discriminator>Day.XDCT</Discriminator><Id></Id>"
       "<Description></Description><StNum>0</StNum><SavePeriod>900</SavePeriod></D>"},
  };
  for (const auto& c : cases) {
    TestDevice device;
    XmlDocument document = Parse(c.read);
    EXPECT_TRUE(device.LoadCfg(*document.Root()));
    EXPECT_EQ(device.Period().TotalSeconds(), c.period);
    EXPECT_TRUE(device.SaveCfg(*document.Root()));
    QDString written, expected;
    document.CreateXmlCode(written);
    Parse(c.written).CreateXmlCode(expected);
    EXPECT_STREQ(written, expected);
  }
  TestDevice nameless;
  EXPECT_FALSE(nameless.LoadCfg(*Parse("<D><Id>1</Id></D>").Root()));
}

TEST(QDDriverDevice, NamesItsFilesByMonth) {
  QDMeridaneSetup setup;
  TestDevice device;
  device.SetName(L"Line 1");
  device.SetSTDPath((std::wstring(300, L'x') + L"\\").c_str());
  QDWString path;
  device.FileName(path, QDDateTime(2012, 3, 31, 23, 59, 59, 0, 0), QDDriverDevice::kFileEva);
  EXPECT_STREQ(path, (std::wstring(300, L'x') + L"\\2012\\03\\Line 1 03-2012.eva").c_str());
}

TEST(QDDriverDevice, CountsRefusalsAnewOnceItsLineWasClosedOrItWasSilent) {
  OpenLine open;
  QDDriverConnectionModbusTCP closed;
  QDMeridaneSetup setup;
  TestDevice device;
  const auto refuse = [&device](auto time) {
    for (const QDDriver::ForcedValue& forced : device.forced_values_.Take()) {
      device.forced_values_.Fail(forced, ForcedValues::kRefused, time);
    }
  };
  for (QDDriverConnection* line : {&closed, static_cast<QDDriverConnectionModbusTCP*>(&open)}) {
    device.forced_values_.Ask(1, 7);
    refuse(std::chrono::steady_clock::now() - std::chrono::minutes(1));
    device.LeaveUnanswered(*line);
    refuse(std::chrono::steady_clock::now());
    EXPECT_TRUE(device.forced_values_.Waiting());
  }
}

TEST(QDDriverDevice, IsLostOnceItsSilenceHasLasted) {
  OpenLine line;
  QDMeridaneSetup setup;
  TestDevice device;
  device.Start();
  EXPECT_EQ(device.LeaveUnanswered(line, 0), kStatusCommunicating);
  EXPECT_TRUE(device.IsHeard());
  line.patience = std::chrono::hours(1);
  EXPECT_EQ(device.LeaveUnanswered(line), kStatusCommunicating);
  EXPECT_EQ(device.LeaveUnanswered(line), kStatusCommunicating);
  EXPECT_FALSE(device.IsHeard()) << "what it has counted or shows may be old";
  line.patience = {};
  EXPECT_EQ(device.LeaveUnanswered(line), kStatusNoCommunication);
}

TEST(QDDriverDevice, IsAskedOnceWhereNothingAnswersSinceAnotherWasGivenUp) {
  OpenLine line;
  line.patience = std::chrono::milliseconds(1);
  QDMeridaneSetup setup;
  TestDevice first, second;
  for (TestDevice* device : {&first, &second}) {
    device->Start();
    device->PrepareWork(line);
  }
  ASSERT_TRUE(WaitFor([&] { return first.LeaveUnanswered(line) == kStatusNoCommunication; }));
  EXPECT_EQ(second.LeaveUnanswered(line, 1), kStatusNoCommunication);
  EXPECT_FALSE(second.PrepareWork(line)) << "it is asked again in each pass";

  line.NoteAnswer();
  second.silence_.NoteValues();
  second.SetStatus(kStatusCommunicating);
  first.LeaveUnanswered(line);
  second.LeaveUnanswered(line, 1);
  EXPECT_TRUE(second.IsHeard()) << "the first was away before";
}

TEST(QDDriverDevice, IsLostBeforeItsNextTurnWhereNothingAnswersAnyMore) {
  OpenLine line;
  line.patience = std::chrono::milliseconds(1);
  QDMeridaneSetup setup;
  struct SilentDevice : TestDevice {
    int Work(QDDriverConnection& connection) override {
      EXPECT_TRUE(WaitFor([&] {
        const auto [since, patience] = connection.SilenceOfAll();
        return since == Silence::Time::max() || Silence::Time::clock::now() >= since + patience;
      }));
      for (int i = 0; i < 2; ++i) {
        static_cast<OpenLine&>(connection).NoteLoss();
        CountFailure();
      }
      return *PrepareWork(connection);
    }
  } devices[3];
  for (SilentDevice& device : devices) {
    device.Start();
    device.PrepareWork(line);
    line.Add(&device);
  }
  line.DoWork();
  for (SilentDevice& device : devices) EXPECT_EQ(device.Status(), kStatusNoCommunication);
}

TEST(QDDriverDevice, IsAskedAgainWhereASingleReplyWasAwaitedForTheWholePatience) {
  OpenLine line;
  QDMeridaneSetup setup;
  TestDevice first, second;
  for (TestDevice* device : {&first, &second}) {
    device->Start();
    device->PrepareWork(line);
    line.Add(device);
  }
  line.patience = std::chrono::hours(1);
  first.LeaveUnanswered(line);
  const auto over = Silence::Time::clock::now() + std::chrono::milliseconds(1);
  ASSERT_TRUE(WaitFor([&] { return Silence::Time::clock::now() >= over; }));
  line.patience = std::chrono::milliseconds(1);

  line.NoteLoss();
  second.CountFailure();
  EXPECT_FALSE(second.PrepareWork(line));
  EXPECT_FALSE(first.PrepareWork(line));
  line.NoteLoss();
  EXPECT_EQ(second.LeaveUnanswered(line, 1), kStatusNoCommunication);
  EXPECT_EQ(first.LeaveUnanswered(line, 0), kStatusNoCommunication) << "nobody answers";
}

// A device that answers, unless it is silent, and notes its turns.
class TakingTurns : public TestDevice {
 public:
  TakingTurns(const char* name, std::string& turns, bool is_silent = false)
      : name_(name), turns_(turns), is_silent_(is_silent) {
    Start();
  }
  int Work(QDDriverConnection& connection) override {
    if (const auto answer = PrepareWork(connection)) return *answer;
    turns_ += name_;
    if (is_silent_) return CountFailure();
    if (work) work();
    silence_.NoteValues();
    return kTurnOver;
  }
  void LineHasChanged() override { turns_ += "closed "; }

  std::function<void()> work;

 private:
  const char* const name_;
  std::string& turns_;
  const bool is_silent_;
};

TEST(QDDriverDevice, IsAskedAgainBetweenTwoOthersBeforeItIsLost) {
  OpenLine line;
  QDMeridaneSetup setup;
  std::string turns;
  TakingTurns silent("silent ", turns, true), second("second ", turns), third("third ", turns);
  for (QDDriver* device : {&silent, &second, &third}) line.Add(device);
  line.patience = std::chrono::hours(1);
  second.work = [&] {
    EXPECT_EQ(silent.Status(), kStatusCommunicating);
    line.NoteAnswer();
    line.patience = std::chrono::milliseconds(1);
    const auto over = Silence::Time::clock::now() + line.patience;
    EXPECT_TRUE(WaitFor([&] { return Silence::Time::clock::now() >= over; }));
  };
  line.DoWork();
  EXPECT_EQ(turns, "silent silent second silent silent third ");
  EXPECT_EQ(silent.Status(), kStatusNoCommunication);
}

TEST(QDDriverDevice, LeavesTheFirstTurnsToOthersWhenItIsSilentFromTheStart) {
  OpenLine line;
  QDMeridaneSetup setup;
  std::string turns;
  struct : TakingTurns {
    using TakingTurns::TakingTurns;
    bool ReadVersion(QDDriverConnection&, bool) override { return false; }
  } dead("dead ", turns);
  TakingTurns second("second ", turns), third("third ", turns);
  for (QDDriver* device : std::initializer_list<QDDriver*>{&dead, &second, &third}) {
    line.Add(device);
  }
  line.patience = std::chrono::hours(1);
  const auto answer = [&] {
    line.NoteAnswer();
    line.patience = std::chrono::milliseconds(1);
    const auto over = Silence::Time::clock::now() + line.patience;
    EXPECT_TRUE(WaitFor([&] { return Silence::Time::clock::now() >= over; }));
  };
  second.work = third.work = answer;
  line.DoWork();
  EXPECT_EQ(dead.Status(), kStatusStarting);
  line.DoWork();
  EXPECT_EQ(dead.Status(), kStatusNoCommunication);
}

TEST(QDDriverDevice, ServesAUserBeforeItsOwnTurn) {
  for (const bool is_set_up : {false, true}) {
    OpenLine line;
    QDMeridaneSetup setup;
    std::string turns;
    TakingTurns first("first ", turns), second("second ", turns), third("third ", turns);
    line.patience = std::chrono::hours(1);
    for (TakingTurns* device : {&first, &second, &third}) {
      line.Add(device);
      device->PrepareWork(line);
    }
    std::thread user;
    first.work = [&] {
      user = std::thread([&] {
        EXPECT_TRUE(third.Request([&](auto&, auto&) {
          if (is_set_up) third.CheckIdentity();
          turns += "request ";
          return true;
        }));
      });
      EXPECT_TRUE(WaitFor([&] { return third.request_.IsWaiting(); }));
    };
    line.DoWork();
    user.join();
    EXPECT_EQ(turns,
              is_set_up ? "first request third second third " : "first request second third ")
        << "after a set-up it is identified at once";
  }
}

TEST(QDDriverDevice, HearsThatItsLineWasClosedAlsoInAnothersTurn) {
  struct : OpenLine {
    bool CanDoTransaction() const override { return is_open; }
    bool Open() override { return is_open = true; }
    bool is_open = false;
  } line;
  QDMeridaneSetup setup;
  std::string turns;
  TakingTurns first("first ", turns), second("second ", turns);
  for (QDDriver* device : {&first, &second}) line.Add(device);
  line.DoWork();
  line.DoWork();
  EXPECT_EQ(turns, "closed first closed second first second ");
}

TEST(QDDriverDevice, GoesOnWithItsPassAfterALineWasClosedForAMoment) {
  struct : OpenLine {
    bool CanDoTransaction() const override { return false; }
  } closed;
  QDMeridaneSetup setup;
  TestDevice device;
  device.Start();
  device.Read(1);
  device.step_ = 3;
  device.PrepareWork(closed);
  EXPECT_EQ(device.step_, 3);
  device.SetStatus(kStatusNoCommunication);
  device.PrepareWork(closed);
  EXPECT_EQ(device.step_, 0) << "all values are gone";
}

TEST(QDDriverDevice, TellsThatItsLineIsClosedAlsoWhenItWasSilentBefore) {
  struct : OpenLine {
    bool CanDoTransaction() const override { return is_open; }
    bool Open() override { return is_open; }
    bool is_open = true;
  } line;
  QDMeridaneSetup setup;
  struct : TestDevice {
    int Work(QDDriverConnection& connection) override { return *PrepareWork(connection); }
  } device;
  device.Start();
  line.Add(&device);
  line.patience = std::chrono::hours(1);
  for (int i = 0; i < 2; ++i) device.CountFailure();
  line.DoWork();
  line.patience = {};
  line.is_open = false;
  line.DoWork();
  EXPECT_EQ(device.Status(), kStatusNotOpen);
}

TEST(QDDriverDevice, TellsWhatWasForcedInVain) {
  const TemporaryRoot root;
  QDMeridaneSetup setup;
  auto time = std::chrono::steady_clock::now() - std::chrono::hours(1);
  double value = 0;
  {
    TestDevice device;
    device.SetName(L"Line 1");
    // Whether a forced value is given up after two minutes without a confirmation.
    const auto is_given_up = [&] {
      device.forced_values_.Ask(1, ++value);
      for (int i = 0; i < 12; ++i, time += std::chrono::seconds(10)) {
        for (const QDDriver::ForcedValue& forced : device.forced_values_.Take()) {
          device.forced_values_.Fail(forced, ForcedValues::kUnconfirmed, time);
        }
      }
      for (const QDDriver::ForcedValue& forced : device.forced_values_.Take()) {
        device.NotForced(forced, false);
      }
      return !device.forced_values_.Waiting();
    };
    EXPECT_FALSE(is_given_up()) << "it may be away behind a gateway, or have nothing to read";
    device.Read(7);
    EXPECT_TRUE(is_given_up());
    EXPECT_EQ(LoggedTexts(root), "\"Line 1\" does not confirm the value forced on DO1\n");

    // One that answers nothing at all gets it as soon as it does.
    OpenLine line;
    device.LeaveUnanswered(line);
    device.Read(7);
    EXPECT_FALSE(is_given_up());
    root.Write(L"C:\\log.txt", "");
  }
  EXPECT_EQ(LoggedTexts(root), "\"Line 1\" was left without the value forced on DO1\n");
}

class GivenUp : public QDSilentProgress {
 public:
  bool Cancelled() const override { return true; }
};

TEST(QDDeviceRequest, EndsInEveryCase) {
  int place = 0;  // the jobs do not look at their connection
  auto& connection = reinterpret_cast<QDDriverConnection&>(place);
  const auto ask = [](QDDeviceRequest& request, bool answer) {
    QDSilentProgress progress;
    return request.Run([answer](auto&, auto&) { return answer; }, progress);
  };
  QDDeviceRequest request;
  EXPECT_FALSE(ask(request, true)) << "the device has not started";

  request.Open();
  for (bool answer : {true, false}) {
    std::thread polling([&] {
      while (!request.Serve(connection)) std::this_thread::yield();
    });
    EXPECT_EQ(ask(request, answer), answer);
    EXPECT_EQ(request.LastResult(), answer ? QDDeviceRequest::kDone : QDDeviceRequest::kFailed);
    polling.join();
  }
  {
    GivenUp progress;
    EXPECT_FALSE(request.Run([](auto&, auto&) { return true; }, progress));
    EXPECT_FALSE(request.Serve(connection)) << "nothing is left to do";
  }
  for (auto end : {&QDDeviceRequest::Fail, &QDDeviceRequest::Refuse}) {
    std::thread polling([&] {
      while (request.LastResult() != QDDeviceRequest::kRunning) std::this_thread::yield();
      (request.*end)();
    });
    EXPECT_FALSE(ask(request, true));
    polling.join();
  }
}

TEST(QDDriverDevice, RefusesRequestsWithoutAnInstrument) {
  QDMeridaneSetup setup;
  TestDevice device;
  device.Start();
  for (int status : {kStatusStarting, kStatusNotOpen}) {
    device.SetStatus(status);
    EXPECT_FALSE(device.Request([](auto&, auto&) { return true; }));
    EXPECT_EQ(device.request_.LastResult(), QDDeviceRequest::kNone);
  }
}

TEST(QDDriverDevice, IsReadyForTheNextRequestAfterASetUp) {
  QDMeridaneSetup setup;
  struct : TestDevice {
    // It restarts after a set-up, and misses some questions.
    bool ReadVersion(QDDriverConnection&, bool) override {
      return Status() != kStatusStarting || ++asked % 4 == 0;
    }
    int asked = 0;
  } device;
  OpenLine line;
  device.Start();
  device.SetStatus(kStatusCommunicating);
  for (int i = 0; i < 2; ++i) {
    std::atomic<bool> is_refused = false;
    std::thread polling([&] {
      while (!device.request_.IsWaiting() && !is_refused) std::this_thread::yield();
      device.PrepareWork(line);
    });
    const bool is_done =
        device.Request([&](auto&, auto&) { return device.SetStatus(kStatusStarting); });
    is_refused = !is_done;
    polling.join();
    EXPECT_TRUE(is_done);
  }
}

}  // namespace
