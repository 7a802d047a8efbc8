#include "driversupport/parking/bus_testing.h"
#include "driversupport/parking/harrow.h"
#include "driversupport/parking/ilvane.h"
#include "driversupport/variable.h"
#include "platform/system/threads.h"
#include "testing/idle_driver.h"
#include "testing/logged_texts.h"

namespace {

// A counter whose values the test sets.
class SetCounter : public IdleDriver {
 public:
  SetCounter(const wchar_t* name, double empty, double crossing = 0) : IdleDriver(2) {
    for (int i = 0; const wchar_t* variable : {L"EMPTY", L"CROSSINGZONE"}) {
      SetVariable(i++, std::make_unique<CVariable>(variable, nullptr, kSampleLast, 0, 0, 0,
                                                   kNotStored, uint16_t{0}, 0u));
    }
    SetId(name);
    SetName(name);
    Set(empty, crossing);
  }
  const wchar_t* Class() const override { return driver_type::kVirtualParking; }
  void Set(double empty, double crossing = 0) {
    Variable(0)->SetValue(empty);
    Variable(1)->SetValue(crossing);
  }
  // As after a start.
  void Forget() { Variable(0)->ResetValue(); }
};

class Displays : public BusTest {
 protected:
  std::string Shown() { return bus_.Display(7)->shown; }

  SetCounter north_{L"North", 5.9, 1}, south_{L"South", 11};
  Served<QDDriverDeviceHarrow> harrow_;
  Served<QDDriverDeviceIlvane> ilvane_;
};

TEST_F(Displays, HarrowSendsTheFreePlacesWhenTheyChange) {
  for (const QDDriver* counter : std::array<QDDriver*, 4>{&north_, &south_, &north_, &ilvane_}) {
    harrow_.AddParkingCounter(counter);
  }
  Start(harrow_, Bus::kDisplay, 7);
  EXPECT_EQ(Pass(harrow_), "7:5 7:5 7:64=0430303135");
  EXPECT_EQ(Pass(harrow_), "7:5");
  EXPECT_EQ(Read(L"D7.VALUE"), 15);
  EXPECT_EQ(Info(L"D7.VALUE").maximum, 999);
  south_.Set(12345);
  Pass(harrow_);
  EXPECT_EQ(Shown(), "0999");
  EXPECT_EQ(Pass(harrow_), "7:5");
  south_.Set(1, 9);
  Force(L"D7.BRIGHT", 150);
  EXPECT_EQ(Pass(harrow_), "7:5 7:64=0430303030 7:65=01FA");
  bus_.Display(7)->silent = true;
  Pass(harrow_);
  bus_.Display(7)->silent = false;
  EXPECT_EQ(Pass(harrow_), "7:5 7:64=0430303030") << "it may have been without power";
  EXPECT_EQ(Pass(harrow_), "7:5");
  south_.Set(20);
  north_.Forget();
  EXPECT_EQ(Pass(harrow_), "7:5") << "it keeps its number until all counters know theirs";
  SetTickCountForTest(GetTickCount() + 600'000);
  EXPECT_EQ(Pass(harrow_), "7:5 7:64=0430303230") << "the controller of one may be off for days";
  EXPECT_EQ(Pass(harrow_), "7:5");
  SetTickCountForTest(GetTickCount() + 300'000);
  EXPECT_EQ(Pass(harrow_), "7:5 7:64=0430303230") << "it may have been away for some seconds";
  EXPECT_EQ(Pass(harrow_), "7:5");
}

TEST_F(Displays, HarrowHasASetupAndSpeedsByModelAndFirmware) {
  const struct {
    int model, firmware;
    bool is_fast, has_setup;
  } cases[] = {{30, 13, false, false}, {45, 14, true, true}, {46, 14, false, true}};
  EXPECT_TRUE(harrow_.CanBaudRateCommunicate(19200));
  for (const auto& c : cases) {
    Start(harrow_, Bus::kDisplay, 7);
    bus_.Display(7)->model = c.model;
    bus_.Display(7)->firmware = c.firmware;
    Pass(harrow_);
    EXPECT_EQ(harrow_.SetupDeviceCommunications(line_, 7, 9600), c.is_fast) << c.model;
    EXPECT_EQ(ReadSetup(harrow_).starts_with("<brightness>"), c.has_setup) << c.model;
    EXPECT_EQ(WriteSetup(harrow_, "<brightness><value>10</value></brightness>"),
              c.has_setup ? "7:65=010A" : " failed");
  }
}

std::string Slot(int number, int symbol, int zero_symbol, const char* colour,
                 const char* zero_colour) {
  return Format(
      "<Counter><Num>%d</Num><Symbol>%d</Symbol><ZeroSymbol>%d</ZeroSymbol>"
      "<SymbolColor>%s</SymbolColor><ZeroSymbolColor>%s</ZeroSymbolColor></Counter>",
      number, symbol, zero_symbol, colour, zero_colour);
}

TEST_F(Displays, IlvaneSendsAllSlotsAtEachPass) {
  const std::string first_slots = Slot(0, 2, 0, "FF0000", "00FF00") +
                                  Slot(1, 3, 0, "00FF00", "0000FF") +
                                  Slot(2, 3, 1, "00FF00", "FF0000") +
                                  Slot(3, 0, 0, "FF0000", "FF0000") + Slot(4, 9, 0, "123456", "");
  const std::string wrong_slots = Slot(8, 1, 1, "FF0000", "") + Slot(5, 10, 1, "FF0000", "");
  for (const int slot : {0, 3, 4, 8}) ilvane_.AddParkingCounter(&north_, slot);
  ilvane_.AddParkingCounter(&south_, 0);
  Start(ilvane_, Bus::kMultiDisplay, 7, "<Counters>" + first_slots + wrong_slots + "</Counters>");
  EXPECT_EQ(Read(L"D7.ARROW1"), kNoValue);
  Pass(ilvane_);
  using namespace std::string_literals;
  EXPECT_EQ(Shown(),
            "\x42"
            "0015"
            "\x81"
            "0000"
            "\x43"
            "0000"
            "\0"
            "0004"
            "\x29"
            "0004"
            "\0"
            "0000"
            "\0"
            "0000"
            "\0"
            "0000"s);
  for (const auto& [name, text] : {std::pair(L"D7.ARROW1", L"1038541010101010"),
                                   {L"D7.ARROW2", L"8142241818244281"},
                                   {L"D7.COLOR2", L"0000FF"}}) {
    QDDriverVariable variable(name);
    QDValue value;
    EXPECT_TRUE(variable.Lock() && variable.ReadValue(value));
    EXPECT_EQ(value.String(), text);
  }
  Pass(ilvane_);
  EXPECT_EQ(bus_.Display(7)->heard[68], 2);
  north_.Forget();
  Force(L"D7.BRIGHT", 100);
  EXPECT_EQ(Pass(ilvane_), "7:5 7:65=01FA");
  north_.Set(5.9, 1);
  EXPECT_EQ(Read(L"D7.VALUE1"), 15);

  XmlDocument saved = Parsed("<Counters><Old></Old></Counters>");
  ilvane_.SaveCfg(*saved.Root());
  EXPECT_TRUE(
      XmlOf(saved.Node(L"Counters")).starts_with("<Counters>" + Slot(0, 2, 0, "FF0000", "00FF00")));
  EXPECT_EQ(saved.Node(L"Counters")->Size(), 8);

  south_.Set(123456);
  for (const auto& [digits, shown] : {std::pair(2, "0099"), {7, "9999"}}) {
    Configure(ilvane_, 7, Format("<numDigits>%d</numDigits>", digits));
    Pass(ilvane_);
    EXPECT_EQ(Shown().substr(0, 6), "\0"s + shown + "\0"s);
  }
}

TEST_F(Displays, TellWhatWasForcedInVainButNotTheirFreePlaces) {
  {
    QDDriverDeviceHarrow harrow;
    QDDriverDeviceIlvane ilvane;
    Start(harrow, Bus::kDisplay, 8);
    Start(ilvane, Bus::kMultiDisplay, 9);
    for (const wchar_t* name : {L"D8.VALUE", L"D8.BRIGHT", L"D9.VALUE8", L"D9.BRIGHT"}) {
      Force(name, 5);
    }
  }
  EXPECT_EQ(LoggedTexts(root_),
            "\"D9\" was left without the value forced on BRIGHT\n"
            "\"D8\" was left without the value forced on BRIGHT\n");
}

TEST_F(Displays, IlvaneExchangesBrightnessAndRefresh) {
  Start(ilvane_, Bus::kMultiDisplay, 7);
  Pass(ilvane_);
  const std::string brightness = "<brightness><value>100</value></brightness>";
  EXPECT_EQ(WriteSetup(ilvane_, brightness), " failed");
  EXPECT_EQ(WriteSetup(ilvane_, brightness + "<refresh><value>9</value></refresh>"),
            "7:65=0164 7:69=09");
  ReadSetup(ilvane_);
  EXPECT_EQ(cfg_.Document().Value(L"brightness/value"), L"100");
  EXPECT_EQ(cfg_.Document().Value(L"refresh/value"), L"9");
  EXPECT_EQ(cfg_.Document().Value(L"Counters/Counter?Num=7?/SymbolColor"), L"00FF00");
  bus_.Display(7)->silent = true;
  bus_.TakeRequests();
  EXPECT_EQ(ReadSetup(ilvane_), "failed");
  EXPECT_EQ(bus_.TakeRequests(), "7:5 7:5");
}

}  // namespace
