#include <sstream>

#include "driversupport/connections/driver_connection_rs.h"
#include "driversupport/devices/quality/quality_tables.h"
#include "driversupport/devices/quality/quality_testing.h"
#include "testing/wait_for.h"

namespace {

using QualityAnalysers = QualityTest;

// Those of the names, set apart by spaces, that the device offers.
std::wstring Offered(const BenchedAnalyser<>& analyser, const wchar_t* names) {
  std::wistringstream words(names);
  std::wstring offered;
  for (std::wstring name; words >> name;) {
    if (analyser.Offers(name.c_str())) offered += (offered.empty() ? L"" : L" ") + name;
  }
  return offered;
}

TEST_F(QualityAnalysers, HaveTheirVariablesInTheirPlaces) {
  struct {
    const QualityModel& model;
    const wchar_t* name;
    int index, word;
    uint32_t flags;
  } cases[] = {
      {JandorModel(), L"VI31", 5, 0x1002, 0x74},
      {JandorModel(), L"NPFI3", 35, 41, 0x74},
      {JandorModel(), L"VNI", 55, 0x1000 + 1015, 0x74},
      {JandorModel(), L"NIEE", 73, 0xC000, 0x60},
      {JandorModel(), L"STCIV3", 96, 0x1000 + 814, 0x60},
      {JandorModel(), L"KAA", 100, 0xC000, 0x60},
      {JandorModel(), L"ARM50A3", 400, 0x1000 + 799, 0x60},
      {JandorModel(), L"ARM50MXPV3", 694, 0x1000 + 1598, 0x60},
      {JandorModel(), L"V2INFV", 719, 0x1000 + 860, 0x60},
      {JandorModel(), L"DVSUPV", 746, 0x5000 + 873, 0x60},
      {JandorModel(), L"DI20", 776, 0xC000, 0x14},
      {JandorModel(), L"PST2DI20", 835, 0x1000 + 963, 0x60},
      {JandorModel(), L"DEVQ1", 858, 0xC000, 0x400},
      {JandorModel(), L"STATUS", 867, 0xC000, 0x14},
      {KestromModel(), L"HZI", 50, 0x5000 + 44, 0x74},
      {KestromModel(), L"KAA", 77, 0xC000, 0x60},
      {KestromModel(), L"ARM2A1", 231, 0x1000 + 651, 0x60},
      {KestromModel(), L"FOXA3", 383, 0xC000, 0x8000},
      {KestromModel(), L"NER", 392, 0x516E, 0x40},
      {KestromModel(), L"STATUS", 394, 0xC000, 0x14},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(WideToUtf8(c.name));
    ASSERT_EQ(c.model.tables.Find(c.name), c.index);
    const auto variable = c.model.tables.MakeVariable(c.index);
    EXPECT_EQ(variable->StdType() + variable->StdCode(), c.word);
    EXPECT_EQ(variable->Flags(), c.flags);
  }
}

// Of a month: the highest of its days.
TEST_F(QualityAnalysers, SumMaximaUpAsMaxima) {
  const ModelTables& tables = JandorModel().tables;
  for (const wchar_t* name : {L"ARM2MXCV1", L"ARM50MXPV3", L"ARMMXCV1"}) {
    EXPECT_EQ(tables.MakeVariable(tables.Find(name))->SampleMode(), kSampleMax) << WideToUtf8(name);
  }
}

TEST_F(QualityAnalysers, OfferWhatTheirOptionsSay) {
  const wchar_t* const names =
      L"VI1 VI12 AI1 AEB VNI ANI FDV13 FDVI2 KDV KDA ARM15V3 ARM16V1 ARM15A3 ARM41MXCV1 FOV1 FOA1 "
      L"HZMINT DI9 DI10 PST3DI9";
  struct {
    SimulatedAnalyser::Model model;
    const char* options;
    const wchar_t* offered;
    uint32_t flags;
  } cases[] = {
      {kJandoral, "0301280100",
       L"VI1 AI1 AEB VNI ANI FDV13 FDVI2 KDV KDA ARM15V3 ARM16V1 ARM15A3 ARM41MXCV1 FOV1 FOA1 DI9 "
       L"PST3DI9",
       0x1FF6},
      {kJandoral, "0C04000600", L"VI1 AI1 AEB ARM15V3 ARM16V1 ARM15A3 DI9", 0x1EF6},
      {kJandorin, "0101200500", L"VI1 VNI FDV13 KDV ARM15V3 FOV1", 0x1FF4},
      {kJandorin, "0100000000", L"VI1 KDV ARM15V3 FOV1", 0x1FF4},
      {kKestrom, "0501200004", L"VI1 AI1 AEB FDV13 FDVI2 KDA ARM15V3 ARM15A3", 0x190F6},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.options);
    Analyser analyser(c.model);
    analyser.state.options = c.options;
    analyser.state.setup.replace(364, 2, "\x09\xF6");  // nine inputs
    analyser.Pass();
    EXPECT_EQ(analyser.device->Status(), 1);
    EXPECT_EQ(Offered(analyser, names), c.offered);
    EXPECT_EQ(analyser.device->Flags(), c.flags);
    EXPECT_EQ(analyser.state.Count("WUT1"), 1);
  }
}

TEST_F(QualityAnalysers, RefuseOthersAndAnswersThatAreTooShort) {
  struct {
    SimulatedAnalyser::Model model;
    const char* options;
    const char* format;
    int status;
  } cases[] = {
      {kJandoral, "03000005", "000022", 66}, {kJandorin, "03000006", "000022", 66},
      {kJandoral, "03000007", "000022", 66}, {kKestrom, "03000001FB", "000022", 66},
      {kJandoral, "03000001", "000021", 66}, {kJandorin, "0300000", "000022", 34},
      {kKestrom, "030000010", "000022", 34}, {kJandoral, "03000001", "000022", 1},
  };
  for (const auto& c : cases) {
    Analyser analyser(c.model);
    analyser.state.options = c.options;
    analyser.state.setup.replace(16, 6, c.format);
    analyser.state.SetSetup(26, 2, 0);
    analyser.Pass();
    EXPECT_EQ(analyser.device->Status(), c.status) << c.options;
  }
}

TEST_F(QualityAnalysers, AreAskedWithTheirOwnPasswordsAndTheAccessCodeOfTheSettings) {
  Analyser analyser(kJandoral);
  analyser.state.access_code = "4711";
  analyser.state.read_password = "ab12";
  analyser.state.write_password = "0007";
  analyser.state.captures[3] = '1';
  analyser.Pass();
  EXPECT_EQ(analyser.device->Status(), 34);

  UserSettings().WriteString(L"AnalyserAccessCode", L"4711");
  analyser.Restart();
  analyser.state.ignores = [lost = 2](const std::string&) mutable { return lost-- > 0; };
  analyser.Pass();
  EXPECT_EQ(analyser.device->Status(), 1);
  EXPECT_EQ(analyser.state.captures, "00/00/92/00:00:00 0000 00/00/92/00:00:00 0000");
  EXPECT_EQ(analyser.state.Count("WCD"), 1);
  EXPECT_EQ(analyser.state.Count("WUT1"), 0);
}

TEST_F(QualityAnalysers, AreIdentifiedAnewAfterTheirLineWasClosed) {
  Analyser analyser(kJandoral);
  analyser.Pass();
  QDDriverConnectionRS closed;
  analyser.device->Work(closed);
  analyser.Pass();
  EXPECT_EQ(analyser.state.Count("TAR"), 2);
}

TEST_F(QualityAnalysers, HoldTheirLineUpForOneQuestionATurnWhileTheyAreAway) {
  Analyser analyser(kJandoral);
  analyser.Pass();
  analyser.state.ignores = [](const std::string&) { return true; };
  analyser.Pass();
  const int before = static_cast<int>(analyser.state.commands.size());
  analyser.Pass(3);
  EXPECT_EQ(analyser.state.commands.size(), before + 3);
}

TEST_F(QualityAnalysers, ShowTheValuesOfTheMoment) {
  for (const auto model : {kJandoral, kKestrom}) {
    Analyser analyser(model);
    // Each field holds its own place; then the exponents, and some that are negative.
    for (int at = 26; at < 202; at += 8) analyser.state.SetValue(at, 8, at);
    for (int at = 202; at < 226; at += 4) analyser.state.SetValue(at, 4, at);
    for (int at = 274; at < 314; at += 8) analyser.state.SetValue(at, 8, at);
    for (int at = 348; at < 444; at += 8) analyser.state.SetValue(at, 8, at);
    const int fields[][3] = {{314, 2, 1},   {316, 2, -3},  {318, 2, 2},  {322, 2, -2},
                             {324, 2, -1},  {326, 2, -1},  {328, 2, 0},  {444, 2, -1},
                             {74, 8, -100}, {146, 8, -50}, {130, 8, -7}, {178, 8, -777},
                             {447, 8, 15},  {455, 8, 25},  {463, 2, -1}, {465, 2, -2}};
    for (const auto& [at, digits, number] : fields) analyser.state.SetValue(at, digits, number);
    analyser.Pass();
    ExpectReadings(
        *analyser.device,
        {{L"VI1", 260},    {L"VI3", 420},     {L"AI2", 0.058},  {L"API1", 0},     {L"NAPI1", 10},
         {L"API2", 8.2},   {L"NAPI2", 0},     {L"IPI3", 11.4},  {L"CPI1", 12.2},  {L"NCPI2", 0.7},
         {L"PFI1", 0},     {L"NPFI1", -0.5},  {L"PFI3", 1.62},  {L"HZI", 17},     {L"VAI", 0},
         {L"NVAI", 77.7},  {L"DVI2", 2.06},   {L"DAI3", 22.2},  {L"FDV13", 282},  {L"FDVI3", 306},
         {L"AE", 3.48356}, {L"NAE", 3.64372}, {L"IE", 3.80388}, {L"NCE", 4.28436}});
    if (model == kJandoral) ExpectReadings(*analyser.device, {{L"VNI", 1.5}, {L"ANI", 0.25}});
  }
}

TEST_F(QualityAnalysers, InDeltaShowLineVoltages) {
  Analyser analyser(kJandoral);
  analyser.state.SetSetup(64, 2, 0);
  analyser.Pass();
  EXPECT_FALSE(analyser.Offers(L"VI1"));
  ExpectReadings(*analyser.device, {{L"VI12", 230.1}, {L"VI31", 230.3}});
}

TEST_F(QualityAnalysers, ReadOnlyWhatStandsBeforeTheChecksum) {
  Analyser analyser(kJandoral);
  analyser.state.options = "0314000100";
  analyser.state.setup.replace(364, 2, "\x08\xF7");
  analyser.state.SetValue(467, 8, 0x05010285);
  analyser.Pass();
  ExpectReadings(*analyser.device, {{L"DI1", 1}, {L"DI2", 0}, {L"DI3", 1}, {L"DI5", 0}});
  EXPECT_FALSE(analyser.device->HasValue(analyser.Index(L"DI8")));

  for (const auto& [length, status] : {std::pair(473, 1), {467, 1}, {466, 34}}) {
    ExpectReadings(*analyser.device, {{L"DI1", 1}, {L"DI2", 0}, {L"DI3", 1}});
    analyser.state.values.resize(length);
    analyser.Pass();
    EXPECT_EQ(analyser.device->Status(), status) << length;
  }
}

TEST_F(QualityAnalysers, GetTheTimeWhenTheirClockIsMoreThanHalfAMinuteOff) {
  Analyser analyser(kKestrom);
  // The time that an answer takes makes a clock seem further behind.
  analyser.state.clock_ahead = 30;
  analyser.Pass();
  EXPECT_EQ(analyser.state.Count("WCL"), 0);
  analyser.state.clock_ahead = -31;
  analyser.Pass();
  EXPECT_EQ(analyser.state.Count("WCL"), 1);
  EXPECT_GT(analyser.state.clock_ahead, -31);

  analyser.Restart();
  analyser.state.clock_ahead = 3600;
  analyser.state.commands.clear();
  EXPECT_TRUE(analyser.device->ReadVersion(analyser.bench, false));
  EXPECT_EQ(analyser.state.Count("WCL"), 1);
}

TEST_F(QualityAnalysers, ShowForSomeSecondsThatAnEventWasCounted) {
  Analyser analyser(kKestrom);
  analyser.state.SetValue(330, 6, 0x030303);
  analyser.Pass();
  analyser.state.SetValue(338, 2, 4);
  analyser.Pass();
  ExpectReadings(*analyser.device, {{L"ALEVEI1", 0}, {L"ALEVES1", 0}, {L"ALEVES2", 1}});

  EventIndicator indicator;
  indicator.Count(3, 0);
  indicator.Count(4, UINT32_MAX - 999);
  EXPECT_FALSE(indicator.Expire(4000));
  EXPECT_TRUE(indicator.Expire(4001));
  indicator.Count(4, 5000);
  EXPECT_FALSE(indicator.IsLit());
}

TEST_F(QualityAnalysers, TellTheFileAndPeriodOfEachVariable) {
  Analyser jandor(kJandoral);
  jandor.state.options = "0311200100";
  jandor.state.SetSetup(142, 2, 60);
  EXPECT_EQ(jandor.device->VariableFileInfo(jandor.Index(L"AE")), 1);
  jandor.Pass();
  struct {
    const wchar_t* name;
    int file, period;
  } cases[] = {{L"VI1", 1, 60},  {L"NIEE", 32, 900},  {L"ARM2MXCV1", 4, 86400},
               {L"ARMV1", 1, 0}, {L"ARMMXPV3", 4, 0}, {L"VEVQ3", 2, 0},
               {L"TEVE", 1, 60}, {L"STATUS", 0, 60}};
  for (const auto& c : cases) {
    EXPECT_EQ(jandor.device->VariableFileInfo(jandor.Index(c.name)), c.file) << WideToUtf8(c.name);
    EXPECT_EQ(jandor.Info(c.name).period, c.period) << WideToUtf8(c.name);
  }

  jandor.Restart();
  jandor.state.SetSetup(142, 2, 0);
  jandor.Pass();
  EXPECT_EQ(jandor.device->Period().TotalSeconds(), 600);
}

TEST_F(QualityAnalysers, TakeTheUsersUnits) {
  Analyser analyser(kJandoral);
  XmlDocument units;
  units.Parse(
      "<U><Unit><Name>AE</Name><Factor>6</Factor><Decimals>2</Decimals></Unit>"
      "<Unit><Name>D</Name></Unit></U>");
  analyser.device->UpdateUserUnits(*units.Root());
  EXPECT_EQ(analyser.Info(L"NAEB").user_unit_factor, 6);
  EXPECT_EQ(analyser.Info(L"CE").user_unit_factor, 3);
  EXPECT_EQ(analyser.Info(L"DAI2").user_decimals, 1);
  EXPECT_EQ(analyser.Info(L"FDV12").measure_units, QDDriver::RegisterUnitsText(L"°"));
}

TEST_F(QualityAnalysers, AJandorTakesAnotherStationAndOnASerialLineAnotherSpeed) {
  Analyser analyser(kJandoral);
  analyser.state.rate = "3840";
  EXPECT_FALSE(analyser.device->SetupDeviceCommunications(analyser.bench, 0, 19200));
  EXPECT_TRUE(analyser.device->SetupDeviceCommunications(analyser.bench, 0, 0));
  EXPECT_EQ(analyser.state.commands, (std::vector<std::string>{"RRS", "RRS"}));

  SimulatedLine line(kUnframed);
  line.Add(analyser.bench.analyser);
  std::filesystem::create_directories(root_.Path() + "/serial");
  ASSERT_TRUE(line.OpenTerminal(root_.Path() + "/serial/COM3"));
  XmlDocument cfg;
  cfg.Parse("<L><Port>3</Port><TimeOut>60000</TimeOut></L>");
  QDDriverConnectionRS serial;
  ASSERT_TRUE(serial.LoadCfg(*cfg.Root()) && serial.Open());
  EXPECT_FALSE(analyser.device->SetupDeviceCommunications(serial, 0, 38400));
  EXPECT_TRUE(analyser.device->SetupDeviceCommunications(serial, 7, 19200));
  line.Close();
  EXPECT_EQ(analyser.state.commands.back(), "WRS0708119201920");
}

TEST_F(QualityAnalysers, RunOnLinesOfTheirOwn) {
  QDDriverContainerJandorTCP jandor(QDDriverDeviceJandor::kJandorin);
  QDDriverTCPDeviceKestrom kestrom;
  const std::pair<QDDriver*, SimulatedAnalyser::Model> cases[] = {{&jandor, kJandorin},
                                                                  {&kestrom, kKestrom}};
  for (const auto& one : cases) {
    QDDriver* const driver = one.first;
    SimulatedAnalyser analyser(one.second);
    std::atomic<int> frames = 0;
    analyser.With([&frames](SimulatedAnalyser::State& state) {
      state.files["STD"] = AnalyserFile({}, {4});
      state.files["STD"].Add(time(nullptr) - 3600, {1});
      // It would take minutes.
      state.spoil_file = [&state](std::string& file) {
        if (state.Count("SZP") > 0) file.resize(10'000'000);
      };
      state.spoil_frames = [&](std::string&) { frames += state.Count("SZP"); };
    });
    SimulatedLine line(kUnframed);
    line.Add(analyser);
    ASSERT_TRUE(line.OpenTcp());
    XmlDocument cfg;
    cfg.Parse("<D><Name>PQ</Name><StNum>1</StNum><Address>127.0.0.1</Address><Type>UDP</Type></D>");
    cfg.Root()->SetValue(L"Driver", driver->Class());
    cfg.Root()->SetValue(L"Socket", line.Port());
    cfg.Root()->SetValue(L"TimeOut", 60'000);
    EXPECT_FALSE(driver->LoadCfg(*cfg.Root()));
    EXPECT_FALSE(driver->Start());

    cfg.Root()->SetValue(L"Type", L"TCP");
    ASSERT_TRUE(driver->LoadCfg(*cfg.Root()) && driver->Start());
    unsigned last = 0;  // of those that are compared
    ASSERT_TRUE(driver->LockVariable(L"HZI", last));
    EXPECT_TRUE(WaitFor([&] { return driver->HasValue(last); }));
    ExpectReadings(*driver, {{L"VI1", 230.1}, {L"HZI", 50}});
    EXPECT_FALSE(driver->Stopped());
    EXPECT_TRUE(WaitFor([&] { return frames > 2; }));
    driver->Stop();
    EXPECT_TRUE(WaitFor([&] { return driver->Stopped(); }));
    EXPECT_TRUE(WaitFor(
        [&] { return analyser.With([](const auto& state) { return state.given_up; }) == 1; }));
  }
}

}  // namespace
