#include "driversupport/counters/counter_sources.h"

#include <gtest/gtest.h>

#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

TEST(CounterSource, GoesOnWhileTheSameCounterIsReadInTheSameWay) {
  const struct {
    const char* what;
    CounterSource earlier, later;
    bool goes_on;
  } cases[] = {
      {"the same", {123, 1, L"x"}, {123, 1, L"x"}, true},
      {"another way", {123, 1, L"x"}, {123, 1, L"y"}, false},
      {"another instrument at its station", {123, 1, L"x"}, {124, 1, L"x"}, false},
      {"the same at another station", {123, 1, L"x"}, {123, 2, L"x"}, true},
      {"one without a number", {0, 1, L"x"}, {0, 1, L"x"}, true},
      {"one without a number at another station", {0, 1, L"x"}, {0, 2, L"x"}, false},
      {"a line on which it tells its number", {0, 1, L"x"}, {123, 1, L"x"}, true},
  };
  for (const auto& c : cases) EXPECT_EQ(c.later.GoesOnFrom(c.earlier), c.goes_on) << c.what;
}

class CounterSourcesTest : public testing::Test {
 protected:
  // What another object of the device says of readings of these.
  static std::vector<int> Anew(const CounterSources::ByCode& sources) {
    CounterSources noted;
    noted.Load(L"7");
    return noted.BeginningAnew(sources);
  }

  const QDMeridaneSetup setup_;
  const TemporaryRoot root_;
  const QDDateTime record_{2031, 5, 1, 0, 0, 0, 0, 0};
  const CounterSource meter_{0, 1, L" an item, \"30\" \\"}, other_{0, 2, meter_.way};
};

TEST_F(CounterSourcesTest, KeepsWhatEachCounterWasAReadingOf) {
  using Codes = std::vector<int>;
  EXPECT_EQ(Anew({{5, meter_}}), Codes()) << "there is no note yet";
  CounterSources sources;
  sources.Load(L"7");
  sources.Stored({{5, meter_}, {6, meter_}}, record_);
  EXPECT_EQ(Anew({{5, meter_}, {6, other_}, {8, other_}}), Codes{6});
  sources.WereSet({5});
  EXPECT_EQ(Anew({{5, meter_}, {6, meter_}}), Codes{5});
  sources.Stored({{5, meter_}}, record_);
  EXPECT_EQ(Anew({{5, meter_}, {6, meter_}}), Codes());
}

TEST_F(CounterSourcesTest, BeginAnewForANewDeviceUnlessASerialNumberTellsThatTheyAreTheSame) {
  const CounterSource numbered{123, 1, L"x"}, exchanged{124, 1, L"x"};
  CounterSources earlier;
  earlier.Load(L"7", L"Boiler");
  earlier.Stored({{5, meter_}, {6, numbered}}, record_);
  CounterSources::BeginAnew(L"8", L"7");
  CounterSources present;
  present.Load(L"8", L"Boiler");
  EXPECT_EQ(present.BeginningAnew({{5, meter_}, {6, numbered}, {8, numbered}}),
            (std::vector<int>{5, 8}));
  EXPECT_EQ(present.BeginningAnew({{6, exchanged}}), std::vector<int>{6});
  present.Stored({{5, meter_}, {6, exchanged}}, record_);
  EXPECT_TRUE(present.BeginningAnew({{5, meter_}, {6, exchanged}}).empty());
  CounterSources::BeginAnew(L"9", L"");
  present.Load(L"9");
  EXPECT_EQ(present.BeginningAnew({{5, meter_}}), std::vector<int>{5});
  const std::string log = root_.Read(L"C:\\log.txt");
  EXPECT_NE(log.find("\"Boiler\" has another serial number, 124 in place of 123"), log.npos) << log;
}

TEST_F(CounterSourcesTest, FollowsAnInstrumentThatIsGivenAnotherStation) {
  CounterSources sources;
  sources.Load(L"7");
  sources.Stored({{5, meter_}}, record_);
  CounterSources::Renumber(L"7", 2);
  EXPECT_TRUE(Anew({{5, other_}}).empty());
  EXPECT_FALSE(Anew({{5, meter_}}).empty());
  CounterSources::BeginAnew(L"7", L"7");
  CounterSources::Renumber(L"7", 2);
  EXPECT_FALSE(Anew({{5, other_}}).empty()) << "another one may have got the number";
}

}  // namespace
