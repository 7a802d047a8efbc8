#include "driversupport/devices/quality/quality_testing.h"

namespace {

using AnalyserSetup = QualityTest;
using SetupFile = QDJandorSetupFile;

bool IsSealed(std::string_view range) {
  int sum = 1;
  for (const char byte : range) sum += static_cast<uint8_t>(byte);
  return sum % 256 == 0;
}

TEST_F(AnalyserSetup, IsTakenWholeOrNotAtAll) {
  // Its blocks end at 154, 178, 378, 382, 384, 386 and 400.
  const std::string whole = SimulatedAnalyser::UnprogrammedSetup(kKestrom, 10) + "more";
  struct {
    SetupFile::Model model;
    size_t length;
    int damaged_at, status;
  } cases[] = {
      {SetupFile::kJandor, 0, -1, 260},    {SetupFile::kJandor, 154, -1, 260},
      {SetupFile::kJandor, 178, -1, 2},    {SetupFile::kJandor, 380, -1, 260},
      {SetupFile::kJandor, 384, -1, 2},    {SetupFile::kJandor, 404, 390, 2},
      {SetupFile::kJandor, 404, 3, 36},    {SetupFile::kJandor, 404, 33, 36},
      {SetupFile::kJandor, 404, 70, 36},   {SetupFile::kJandor, 404, 150, 36},
      {SetupFile::kJandor, 404, 160, 36},  {SetupFile::kJandor, 404, 383, 36},
      {SetupFile::kKestrom, 382, -1, 2},   {SetupFile::kKestrom, 384, -1, 260},
      {SetupFile::kKestrom, 399, -1, 260}, {SetupFile::kKestrom, 404, 390, 36},
      {SetupFile::kKestrom, 404, -1, 2},
  };
  for (const auto& c : cases) {
    std::string file = whole.substr(0, c.length);
    if (c.damaged_at >= 0) file[c.damaged_at] ^= 1;
    SetupFile setup(c.model);
    setup.FromBytes(file);
    EXPECT_EQ(setup.Status(), c.status) << c.length << " " << c.damaged_at;
    EXPECT_EQ(setup.Bytes(), setup.IsValid() ? file : "");
  }
}

TEST_F(AnalyserSetup, FillsTextsWithSpacesAndPassesOverFieldsThatItLacks) {
  SetupFile setup(SetupFile::kKestrom);
  ASSERT_TRUE(setup.FromBytes(SimulatedAnalyser::UnprogrammedSetup(kKestrom, 10).substr(0, 178)));
  setup.SetMeasurePoint("Bus");
  setup.SetCommentary("More than sixteen characters");
  setup.SetNominalPower(5);
  EXPECT_EQ(setup.MeasurePoint(), "Bus     ");
  EXPECT_EQ(setup.Commentary(), "More than sixtee");
  EXPECT_EQ(setup.Version(), "V2.10");
  EXPECT_EQ(setup.NominalPower(), 0);
}

TEST_F(AnalyserSetup, IsProgrammedOnceWithWhatTheOptionsGive) {
  struct {
    SimulatedAnalyser::Model model;
    const char* options;
    int capacity, count;
    std::vector<std::pair<int, int>> words;  // by their places, from 1 on
  } cases[] = {
      {kJandorin, "0D00000000", 400, 69, {{2, 4}, {12, 0x216E}, {25, 500}, {26, 0x41F5}}},
      {kJandorin, "0100000500", 400, 76, {{25, 0x0320}, {28, 0xE000}, {31, 0x03F7}}},
      {kJandoral, "0100000100", 400, 162, {{77, 8}, {107, 0x43F6}, {108, 0x802E}, {114, 0x3B}}},
      {kJandoral, "0100280100", 400, 188, {{112, 0x0386}, {160, 0x0389}, {188, 0x23C6}}},
      {kJandoral, "0300000100", 30, 30, {{30, 0xE002}}},
      {kKestrom, "0300200004", 400, 352, {{9, 0x216E}, {194, 0x802E}, {352, 0x4000 + 799}}},
      {kKestrom, "0500000004", 400, 136, {{10, 500}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.options);
    Analyser analyser(c.model);
    auto& state = analyser.state;
    state.options = c.options;
    state.setup = SimulatedAnalyser::UnprogrammedSetup(c.model, c.capacity);
    state.setup.replace(362 + 2 * c.capacity, 2, "\x09\xF6");  // nine inputs
    analyser.Pass();
    analyser.Restart();
    analyser.Pass();
    EXPECT_EQ(analyser.device->Status(), 1);
    EXPECT_EQ(state.Count("AST"), 1);
    EXPECT_EQ(state.SetupField(154, 2), c.count);
    for (const auto& [place, word] : c.words) {
      EXPECT_EQ(state.SetupField(154 + 2 * place, 2), word) << place;
    }
  }
}

TEST_F(AnalyserSetup, GoesBothWaysThroughSzAndRz) {
  BenchedAnalyser<LrzszBench> analyser(kKestrom);
  auto& state = analyser.state;
  state.setup = SimulatedAnalyser::UnprogrammedSetup(kKestrom, 1000) + "\x18\x11\r$*";
  analyser.Pass();
  const std::string before = state.setup;
  const GUID guid = analyser.device->DriverGUID();

  QDQualityAnalyser::CDeviceCfg cfg;
  ASSERT_TRUE(analyser.Serve([&] { return analyser.device->GetDeviceCfg(cfg); }));
  EXPECT_STREQ(cfg.Id(), L"PQ");
  EXPECT_EQ(cfg.SetupFile().SerialNumber(), "PQ12345678");
  EXPECT_EQ(cfg.SetupFile().HzMaximum(), 5150);
  cfg.SetupFile().SetPrimaryVoltage(25'000);
  cfg.SetupFile().SetConnection(0);
  cfg.SetupFile().SetPeriod(300);
  cfg.SetupFile().SetNominalPower(7);
  cfg.SetupFileChanged(true);
  ASSERT_TRUE(analyser.Serve([&] { return analyser.device->SetDeviceCfg(cfg); }));

  EXPECT_EQ(analyser.bench.programs, 4);
  EXPECT_EQ(*(std::ranges::find(state.commands.rbegin(), state.commands.rend(), "AST") + 1),
            "RZCSTD-PROG.SET");
  EXPECT_EQ(state.SetupField(32, 4), 25'000);
  EXPECT_TRUE(IsSealed(state.setup.substr(32, 36)));
  EXPECT_EQ(state.SetupField(158, 2), 0);  // the first line voltage
  EXPECT_EQ(state.SetupField(2370, 4), 7);
  EXPECT_TRUE(IsSealed(state.setup.substr(2366, 14)));
  EXPECT_EQ(state.setup.substr(2158, 208), before.substr(2158, 208));
  EXPECT_TRUE(state.setup.ends_with("\x18\x11\r$*"));
  EXPECT_EQ(state.Count("WPS"), 0);

  EXPECT_TRUE(analyser.Offers(L"VI12"));
  EXPECT_EQ(analyser.Info(L"AI1").period, 300);
  EXPECT_FALSE(analyser.device->DriverGUID() == guid);
}

TEST_F(AnalyserSetup, NewPasswordsHoldAlsoWhenAnAnswerIsLost) {
  for (const bool acknowledges : {true, false}) {
    Analyser analyser(kJandoral);
    auto& state = analyser.state;
    analyser.Pass();
    QDQualityAnalyser::CDeviceCfg cfg;
    cfg.SetReadPwd("42");
    cfg.SetWritePwd("secret");
    EXPECT_TRUE(analyser.device->SetDeviceCfg(cfg));
    EXPECT_EQ(state.Count("WPS"), 0);

    state.ignores = [&](const std::string& command) {
      if (acknowledges) return command == "PAS";
      if (command.starts_with("WPS")) state.read_password = "0042", state.write_password = "secr";
      return command.starts_with("WPS");
    };
    cfg.PasswordChanged(true);
    EXPECT_EQ(analyser.Serve([&] { return analyser.device->SetDeviceCfg(cfg); }), acknowledges);
    analyser.Pass();
    EXPECT_EQ(analyser.device->Status(), 1);
    EXPECT_EQ(analyser.device->ReadPwd() + analyser.device->WritePwd(), "0042secr");
    EXPECT_EQ(state.Count("RZC"), 0);
  }
}

TEST_F(AnalyserSetup, ThatIsNotAppliedCountsAsNotWritten) {
  Analyser analyser(kJandoral);
  analyser.Pass();
  QDQualityAnalyser::CDeviceCfg cfg;
  ASSERT_TRUE(analyser.Serve([&] { return analyser.device->GetDeviceCfg(cfg); }));
  cfg.SetupFile().SetConnection(0);
  cfg.SetupFileChanged(true);
  analyser.state.ignores = [](const std::string& command) { return command == "AST"; };
  EXPECT_FALSE(analyser.Serve([&] { return analyser.device->SetDeviceCfg(cfg); }));
  EXPECT_EQ(analyser.state.Count("AST"), 6);
  EXPECT_TRUE(analyser.Offers(L"VI1"));

  analyser.state.ignores = [&](const std::string& command) {
    if (command == "AST") analyser.state.setup = analyser.state.sent_setup;
    return command == "AST";  // only the answers are lost
  };
  EXPECT_FALSE(analyser.Serve([&] { return analyser.device->SetDeviceCfg(cfg); }));
  analyser.Pass();
  EXPECT_TRUE(analyser.Offers(L"VI12"));
}

}  // namespace
