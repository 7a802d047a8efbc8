#include "driversupport/devices/analysers/corrin.h"

#include <filesystem>

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/devices/common/analyser_testing.h"
#include "driversupport/devices/common/korvex_testing.h"

namespace {

class CorrinTest : public KorvexTest {
 protected:
  CorrinTest() {
    unit_.Say("VER", "r405");
    Configure(device_);
  }
  Opened<QDDriverDeviceCorrin> device_;
};

TEST_F(CorrinTest, ReadsEveryValueFromItsPlace) {
  ExpectVariables(device_, 324,
                  {{15, L"HZI", 0x5000, 44, 3, 1, 0x74},
                   {65, L"ARM17V2", 0x1000, 566, 3, 3, 0x74},
                   {166, L"ARM1A1", 0x7000, 650, 3, 3, 0x74},
                   {315, L"ARM50A3", 0x1000, 799, 3, 3, 0x74},
                   {321, L"ARMV3", 0xC000, 0, 9, 1, 0x80}});
  Set32(0, 0xFFFFFFFE);
  Set32(2, 230);
  Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  EXPECT_EQ(unit_.Get(SimulatedModbusUnit::kHoldingRegisters, 0), 1) << "asks for new harmonics";
  ExpectReadings(device_, {{L"VI1", 4294967294},
                           {L"AI3", 655.371},
                           {L"DVI1", PairAt(12) / 10},
                           {L"DAI3", PairAt(22) / 10},
                           {L"HZI", PairAt(24) / 10},
                           {L"VI31", PairAt(30)},
                           {L"ARM1V2", 230 * 0.258},
                           {L"ARM1A3", 655.371 * 0.261},
                           {L"ARM2V1", 26.2},
                           {L"ARM19A3", 36.9},
                           {L"ARM20V1", 37.0},
                           {L"ARM40A1", 49.1},
                           {L"ARM50A3", 55.5}});
  // As a gateway says that has lost it: an alarm must not take it for a voltage.
  Set32(0, 0xFFFFFFFF);
  Pass(device_);
  EXPECT_FALSE(device_.HasValue(IndexOf(device_, L"VI1")));
  EXPECT_TRUE(device_.HasValue(IndexOf(device_, L"HZI")));
  Save(device_);
  EXPECT_EQ(Header(device_), "DrvCorrin 310=900 320=-1 321=-3 307=0 392=1 393=-3");
}

TEST_F(CorrinTest, StaysInModbusWhileOneOfItsRepliesSaysNothing) {
  Pass(device_);
  unit_.TakeCommands();
  for (int address = 490; address < 556; address += 2) Set32(address, -1);
  Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  EXPECT_EQ(unit_.TakeCommands(), "");
}

TEST_F(CorrinTest, StoresAllDigitsOfTheFirstHarmonicsAlsoInAMonthBegunWithTenths) {
  StdFileTemplate begun("DrvCorrin", "Alpha", 1);
  begun.AddHeaderVariable(kStdUnsigned16, kStdPeriod, 900);
  for (uint16_t code : {550, 750}) begun.AddRecordVariable(kStdUnsigned32, code);
  QDStdFile file;
  ASSERT_TRUE(QDStdFile::Create(Path(device_), begun) && file.Open(Path(device_), false));
  ASSERT_TRUE(file.NewRecord());
  file.SetValue(0, Quarter(1).OleDateTime());
  file.SetValue(1, 226.1);
  file.SetValue(2, 0.4);
  ASSERT_TRUE(file.Update());
  file.Close();

  Set32(2, 230);
  Save(device_);
  Pass(device_);
  Save(device_);
  EXPECT_EQ(History({L"ARM1V2", L"ARM1A3"}), "226.100 0.400\n59.340 171.052\n");
}

TEST_F(CorrinTest, IsNotPolledAsAnotherModelOrWithAnOldFirmware) {
  for (const auto& [version, status] : {std::pair("r305", 66), {"r204", 258}, {"r2050", 34}}) {
    unit_.Say("VER", version);
    device_.Start();
    Pass(device_);
    Pass(device_);
    EXPECT_EQ(device_.Status(), status) << version;
    EXPECT_FALSE(device_.HasValue(0));
  }
}

TEST_F(CorrinTest, LeavesItsLineToTheOthersWhicheverRequestItWasSilentAtFirst) {
  struct BreakingLine : InstantLine {
    using InstantLine::InstantLine;
    void DoTransaction(QDDeviceTransaction& transaction, bool wait) override {
      is_cut = answers-- <= 0;
      InstantLine::DoTransaction(transaction, wait);
    }
    int answers = 0;
  } line(unit_);
  for (const int answers : {0, 1, 2}) {
    line.answers = 100;
    PassOver(line, device_);
    ASSERT_EQ(device_.Status(), 1);
    line.answers = answers;
    PassOver(line, device_);
    line.waited = 0;
    PassOver(line, device_);
    EXPECT_LT(line.waited, 1000) << answers;
  }
}

TEST_F(CorrinTest, IsFoundInModbusWhenOnlyItsReplyToThatCommandIsLost) {
  struct : KorvexUnit {
    Bytes Answer(const Bytes& request) override {
      const Bytes answer = KorvexUnit::Answer(request);
      return request == ToBytes("MBS") ? Bytes() : answer;
    }
  } unit;
  unit.Say("VER", "r205");
  unit.in_korvex = true;
  InstantLine line(unit);
  PassOver(line, device_);
  EXPECT_EQ(device_.Status(), 1);
  EXPECT_EQ(line.waited, 4000);
}

TEST_F(CorrinTest, LetsOthersHaveTheirTurnsWhileAGatewayAnswersForIt) {
  struct : KorvexUnit {
    Bytes Answer(const Bytes& request) override {
      if (!is_off) return KorvexUnit::Answer(request);
      if (request[0] >= 'A') return {};
      Bytes answer = SimulatedModbusUnit::Answer(request);
      if (request[0] == 4) std::fill(answer.begin() + 2, answer.end(), 0xFF);
      return answer;
    }
    bool is_off = false;
  } unit;
  unit.Say("VER", "r205");
  InstantLine line(unit);
  PassOver(line, device_);
  unit.is_off = true;
  for (int turn = 0; turn < 3; ++turn) PassOver(line, device_);
  line.waited = 0;
  for (int turn = 0; turn < 3; ++turn) PassOver(line, device_);
  EXPECT_LT(line.waited, 5000);
}

TEST_F(CorrinTest, IsCalledBackToModbusOnASerialLine) {
  BothFramings framing;
  SimulatedLine serial(framing);
  serial.Add(unit_);
  std::filesystem::create_directories(root_.Path() + "/serial");
  ASSERT_TRUE(serial.OpenTerminal(root_.Path() + "/serial/COM3"));
  QDDriverConnectionRS port;
  XmlDocument cfg;
  cfg.Parse("<Line><Name>Port</Name><Port>3</Port><BaudRate>19200</BaudRate></Line>");
  ASSERT_TRUE(port.LoadCfg(*cfg.Root()) && port.Open());

  Pass(device_);
  unit_.TakeCommands();
  unit_.in_korvex = true;
  PassOver(port, device_);
  EXPECT_EQ(device_.Status(), 1) << "it was silent for a moment only";
  EXPECT_EQ(unit_.TakeCommands(), "MBS");
  EXPECT_EQ(port.SilenceOfAll().silent_since, Silence::Time::max()) << "others are called, too";
  PassOver(port, device_);
  EXPECT_EQ(device_.Status(), 1);
}

// The next one would else be lost with it when one of its replies gets lost, too.
TEST_F(CorrinTest, MakesNoSilenceOfItsLineByBeingCalledInKorvex) {
  struct : InstantLine {
    using InstantLine::InstantLine;
    std::chrono::milliseconds Patience() const override { return std::chrono::seconds(5); }
    void DoTransaction(QDDeviceTransaction& transaction, bool wait) override {
      InstantLine::DoTransaction(transaction, wait);
      last_asked = Time::clock::now();
    }
    Time last_asked;
  } line(unit_);
  Opened<QDDriverDeviceCorrin> next;
  Configure(next);
  PassOver(line, device_);
  PassOver(line, next);
  line.is_cut = true;
  PassOver(line, device_);
  EXPECT_GT(line.waited, 4000);
  EXPECT_GE(line.SilenceOfAll().silent_since, line.last_asked);
  line.waited = 0;
  PassOver(line, next);
  EXPECT_LT(line.waited, 1000) << "one question, and no call";
}

TEST_F(CorrinTest, IsOnlyPolledOverModbusTcp) {
  PolledInstrument network;
  network.Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  EXPECT_FALSE(device_.SetupDeviceCommunications(network.connection, 5, 0));
  QDDriverDeviceCorrin::CDeviceCfg cfg;
  EXPECT_FALSE(WhilePolled(device_, network.connection, [&] { return device_.GetDeviceCfg(cfg); }));
}

TEST_F(CorrinTest, ChangesItsLine) {
  struct {
    const char* present;
    int station, baud;
    bool done;
    const char* commands;
  } cases[] = {
      {"9600", -1, 9600, true, "VER RRS RRS"},
      {"9600", -1, 38400, false, ""},
      {"9600", 0, 19200, true, "VER RRS RRS WRS0108119209600 INI INI MBS"},
      {"1200", 7, 0, true, "VER RRS RRS WRS0708119209600 INI INI MBS"},
  };
  for (const auto& c : cases) {
    unit_.in_korvex = true;
    unit_.Say("RRS", std::string("01081") + c.present + "4800");
    EXPECT_EQ(device_.SetupDeviceCommunications(line_, c.station, c.baud), c.done);
    EXPECT_EQ(unit_.TakeCommands(), c.commands);
  }
}

TEST_F(CorrinTest, ReadsAndWritesItsSetUp) {
  unit_.Say("TAR", "02420");
  unit_.Say("RRT", "00040011000100");
  unit_.Say("RMA", "1");
  unit_.Say("RCO", "00500100080020");
  Pass(device_);
  QDDriverDeviceCorrin::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_STREQ(cfg.Version(), L"r405");
  EXPECT_EQ(
      std::tuple(cfg.PrimaryVoltage(), cfg.SecondaryVoltage(), cfg.AlarmMax(1), cfg.AlarmDelay(0)),
      std::tuple(400, 110, 80, 10));
  EXPECT_EQ(Write(device_, cfg), "WRT00040011000100 WMA1 WCO00500100080020 MBS");

  unit_.Say("TAR", "00030");
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_EQ(Write(device_, cfg), "WRT00040011000100 WMA1 MBS");
  unit_.Say("WMA1", "ERR");
  EXPECT_EQ(Write(device_, cfg), "failed");
}

TEST_F(CorrinTest, TakesNoDistortionForOneOfAnotherKind) {
  Pass(device_);
  Save(device_);
  QDDriverDeviceCorrin::CDeviceCfg cfg;
  cfg.SetDistortion(false);
  EXPECT_TRUE(Write(device_, cfg).ends_with("WMA0 MBS"));
  Pass(device_);
  Save(device_);
  EXPECT_EQ(Header(device_), "DrvCorrin 310=900 320=-1 321=-3 307=1 392=1 393=-3");
  EXPECT_EQ(History({L"VI1", L"DVI1"}), "1.000 -\n1.000 1.300\n");

  XmlDocument saved;
  saved.Create(L"Device");
  device_.SaveCfg(*saved.Root());
  EXPECT_STREQ(saved.Value(L"Distortion"), L"D");
}

}  // namespace
