#include "driversupport/parking/galdor.h"

#include "driversupport/parking/bus_testing.h"

namespace {

class Galdor : public BusTest {
 protected:
  Galdor() { Start(module_, Bus::kModule, 9); }
  static std::string Title(const wchar_t* variable) { return Info(variable).title_xml; }

  Served<QDDriverDeviceGaldor> module_;
};

TEST_F(Galdor, AsksHowItCountsAsItsFirmwareAllows) {
  const struct {
    int firmware;
    bool both_ways, direction;
    const char* sent;
    bool has_eight;
  } cases[] = {
      {14, true, true, "9:5 9:32 9:49 9:33", false},
      {15, false, true, "9:5 9:98 9:32 9:49 9:33", false},
      {15, true, false, "9:5 9:98 9:32 9:49 9:33 9:34", true},
      {16, true, false, "9:5 9:100 9:32 9:49 9:33", false},
      {16, true, true, "9:5 9:100 9:98 9:32 9:49 9:33 9:34", true},
  };
  for (const auto& c : cases) {
    bus_.Module(9)->firmware = c.firmware;
    bus_.Module(9)->both_ways = c.both_ways;
    bus_.Module(9)->direction = c.direction;
    module_.Start();
    EXPECT_EQ(Pass(module_), c.sent);
    EXPECT_EQ(Offers(L"D9.CDP8"), c.has_eight) << c.sent;
    std::vector<BYTE> setup;
    EXPECT_EQ(module_.GenerateParkingSetup(setup), 3);
    EXPECT_EQ(setup, (Bytes{0, 9, c.has_eight}));
  }
}

TEST_F(Galdor, ReadsItsChannelsAndCountsOnAfterALoss) {
  bus_.Module(9)->both_ways = true;
  bus_.Module(9)->inputs = 0x82;
  bus_.Module(9)->outputs = 0x08;
  bus_.Module(9)->pulses = {1, 2, 3, 4, 5, 6, 7, 8};
  Pass(module_);
  for (const auto& [name, value] : {std::pair(L"D9.DI1", 0),
                                    {L"D9.DI2", 1},
                                    {L"D9.DI8", 1},
                                    {L"D9.DO1", 0},
                                    {L"D9.DO4", 1},
                                    {L"D9.CDP1", 1},
                                    {L"D9.CDP5", 5},
                                    {L"D9.CDP8", 8}}) {
    EXPECT_EQ(Read(name), value) << WideToUtf8(name);
  }
  bus_.Module(9)->silent = true;
  Pass(module_);
  EXPECT_EQ(Read(L"D9.CDP4"), kNoValue);
  bus_.Module(9)->silent = false;
  bus_.Module(9)->pulses[3] = 10;
  Pass(module_);
  EXPECT_EQ(Read(L"D9.CDP4"), 10);
  EXPECT_FALSE(Info(L"D9.CDP4").flags & kFlagForcible);
}

TEST_F(Galdor, CommunicatesAgainOnceAllItsCountersAreRead) {
  bus_.Module(9)->both_ways = true;
  Pass(module_);
  for (const bool line_closes : {false, true}) {
    for (int step = 0; step < 3; ++step) module_.Work(line_);  // all but the last counters
    line_.is_open = !line_closes;
    bus_.Module(9)->silent = true;
    Pass(module_);
    EXPECT_NE(module_.Status(), kStatusCommunicating);
    line_.is_open = true;
    bus_.Module(9)->silent = false;
    const uint32_t cars = bus_.Module(9)->pulses[0] += 30;
    Pass(module_);
    EXPECT_EQ(module_.Status(), kStatusCommunicating);
    EXPECT_EQ(Read(L"D9.CDP1"), cars) << line_closes;
  }
}

TEST_F(Galdor, ForcesOutputsOnceItCan) {
  bus_.Module(9)->outputs = 0x35;
  Pass(module_);
  Force(L"D9.DO2", 0);
  EXPECT_EQ(Pass(module_), "9:49 9:48=05 9:32 9:49 9:33");
  Force(L"D9.DO4", 1);
  bus_.Module(9)->silent = true;
  Pass(module_);
  bus_.Module(9)->silent = false;
  EXPECT_EQ(Pass(module_), "9:49 9:48=0D 9:32 9:49 9:33");
  EXPECT_EQ(Read(L"D9.DO4"), 1);
}

TEST_F(Galdor, SwapsDefaultTitlesAndKeepsTheUsers) {
  const std::string counters =
      "<Counters><Counter><Num>2</Num><Description>Ramp &amp; "
      "gate</Description></Counter></Counters>";
  Configure(
      module_, 9,
      counters + "<Outputs><Output><Num>3</Num><State>NORMALLY_CLOSED</State></Output></Outputs>");
  Pass(module_);
  EXPECT_NE(Title(L"D9.CDP1").find("34013"), std::string::npos);
  EXPECT_EQ(WriteSetup(module_,
                       "<information><version>1.6</version></information>"
                       "<bothWayCounters>T</bothWayCounters><enableDirection>T</enableDirection>"),
            "9:99=00 9:97=01");
  Pass(module_);
  EXPECT_NE(Title(L"D9.CDP1").find("34618"), std::string::npos);
  EXPECT_NE(Title(L"D9.CDP5").find("34619"), std::string::npos);
  EXPECT_EQ(Title(L"D9.CDP2"), "<textStr>Ramp &amp; gate</textStr>");

  XmlDocument saved = Parsed(counters);
  module_.SaveCfg(*saved.Root());
  EXPECT_EQ(XmlOf(saved.Node(L"Counters")), counters);
  EXPECT_EQ(saved.Node(L"Inputs")->Size(), 0);
  EXPECT_EQ(saved.Value(L"Outputs/Output?Num=3?/State"), L"NORMALLY_CLOSED");
  EXPECT_EQ(saved.Value(L"Outputs/Output?Num=4?/State"), L"NORMALLY_OPEN");
}

TEST_F(Galdor, ExchangesTheSetupOfItsFirmware) {
  bus_.Module(9)->direction = false;
  Pass(module_);
  EXPECT_EQ(ReadSetup(module_),
            "<bothWayCounters>F</bothWayCounters><enableDirection>F</enableDirection>");
  bus_.Module(9)->firmware = 15;
  EXPECT_EQ(ReadSetup(module_), "<bothWayCounters>F</bothWayCounters>");
  EXPECT_EQ(WriteSetup(module_, "<information><version>1.5</version></information>"), "9:97=00");
  EXPECT_EQ(module_.Status(), kStatusStarting);
}

}  // namespace
