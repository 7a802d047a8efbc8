#include "driversupport/outside/opc_client.h"

#include "driversupport/outside/outside_testing.h"
#include "testing/simulated_opc_server.h"

namespace {

// For the item "G.<id>". What `more` says counts before the rest.
std::string Item(const std::string& id, const std::string& more = "") {
  return Format(
      "<variable>%s<id>%s</id><name>%s</name><type>NUMERIC</type><group>G</group><item>%s</item>"
      "<wr>READ</wr><format>ORIGINAL</format><sampleMode>last</sampleMode></variable>",
      more, id, id, id);
}

struct TestClient : QDDriverOPCClient {
  // Has what is forced next look as if it had been written in vain for minutes.
  std::atomic<bool> ages{false};
  void DoWork() override {
    constexpr std::chrono::seconds kStep(10);
    constexpr int kMany = 12;
    if (ages && ForcePending()) {
      auto time = std::chrono::steady_clock::now() - 2 * kMany * kStep;
      for (int i = 0; i < kMany; ++i, time += kStep) {
        for (const ForcedValue& forced : TakeForcedValues()) {
          forced_values_.Fail(forced, ForcedValues::kUnconfirmed, time);
        }
      }
      ages = false;
    }
    QDDriverOPCClient::DoWork();
  }
};

class OpcClient : public OutsideTest<TestClient> {
 protected:
  ~OpcClient() override { Halt(); }
  void Run(const std::string& items, const std::string& more = "") {
    Load(more + "<Address>" + WideToUtf8(LocalOpcServer::kUrl) + "</Address>", items);
    EXPECT_TRUE(device_.Start());
  }
  void Set(const wchar_t* id, double number) { server_->Set(id, {OpcVariant::kDouble, number}); }

  LocalOpcServer server_;
};

TEST(OpcVariable, DecodesEveryTypeAndFormat) {
  using enum OpcVariant::Type;
  const std::string cents = "<format>FORCED</format><precision>2</precision>";
  const std::string sign = "<sign>T</sign>";
  const std::string analog =
      "<analog>T</analog><analogType>1</analogType><analogFullScale>100</analogFullScale>"
      "<analogPrecision>12</analogPrecision>";
  const struct {
    std::string form;
    OpcVariant raw;
    double value;
  } cases[] = {
      {"<precision>2</precision>" + sign, {kDouble, 1234.5}, 1234.5},
      {cents, {kDouble, 1234.5}, 12.345},
      {cents + sign, {kDouble, 123456.9}, 1234.56},
      {cents, {kSingle, 65535.5}, 655.355},
      {cents + sign, {kSingle, 65535.5}, -0.01},
      {"", {kUnsigned32, 70001}, 70001},
      {cents, {kUnsigned32, 70001}, 700.01},
      {cents + sign, {kUnsigned32, 0x1FFFE}, -0.02},
      {cents + sign, {kText, 0, L"12.5"}, 0.125},
      {"", {kText, 7, L"abc"}, 0},
      {analog, {kDouble, 4096}, 100},
  };
  for (const auto& c : cases) {
    XmlDocument document;
    ASSERT_TRUE(document.Parse(Item("X", c.form).c_str()));
    EXPECT_DOUBLE_EQ(OpcVariable(*document.Root()).Decode(c.raw), c.value) << c.form;
  }
}

TEST_F(OpcClient, ReadsBlockByBlockWhatCanBeRead) {
  server_->specification = kOpcDa2;
  for (const wchar_t* id : {L"G.A", L"G.W", L"G.T", L"G.B"}) Set(id, 5);
  Run(Item("A") + Item("W", "<wr>WRITE</wr>") + Item("Missing") + Item("T", "<type>TEXT</type>") +
          Item("B"),
      "<maxRegisters>3</maxRegisters>");
  ASSERT_TRUE(Becomes(L"B", 5));
  EXPECT_EQ(Read(L"A"), 5);
  for (const wchar_t* code : {L"W", L"Missing", L"T"}) EXPECT_TRUE(std::isnan(Read(code)));
  EXPECT_EQ(server_->Reads().at(0), 2u);
  EXPECT_EQ(server_->Reads().at(1), 2u);
  EXPECT_EQ(device_.OpcStatus(), 2);
  Halt();
  EXPECT_EQ(device_.OpcStatus(), 3);

  QDDriverOPCClient::CDeviceCfg cfg;
  ASSERT_TRUE(device_.GetDeviceCfg(cfg));  // although its thread does not run
  EXPECT_EQ(cfg.VariablesSize(), 5);
  EXPECT_TRUE(cfg.ServerAddress() == LocalOpcServer::kUrl);
}

TEST_F(OpcClient, LosesItsValuesWhileTheServerFails) {
  Set(L"G.A", 1);
  server_->state = kOpcFailed;
  Run(Item("A"));
  EXPECT_TRUE(Becomes(L"STATUS", 34));
  server_->state = kOpcRunning;
  ASSERT_TRUE(Becomes(L"A", 1));

  server_->state = 4;  // suspended
  EXPECT_TRUE(Becomes(L"STATUS", 34));
  EXPECT_TRUE(std::isnan(Read(L"A")));
  Set(L"G.A", 2);
  server_->state = kOpcRunning;
  EXPECT_TRUE(Becomes(L"A", 2));

  server_->fails_reads = true;
  Set(L"G.A", 3);
  EXPECT_TRUE(Becomes(L"STATUS", 34));
  EXPECT_TRUE(std::isnan(Read(L"A")));
  server_->fails_reads = false;
  EXPECT_TRUE(Becomes(L"A", 3));
}

TEST_F(OpcClient, WritesTheNewestForcedValueUntilItIsTaken) {
  Set(L"G.Out", 0);
  server_->refuses_writes = true;
  Run(Item("In") + Item("Out", "<wr>READ_WRITE</wr>"));
  ASSERT_TRUE(Becomes(L"Out", 0));
  EXPECT_FALSE(Force(L"In", 1));
  EXPECT_TRUE(Force(L"Out", 1));
  EXPECT_TRUE(WaitFor([&] { return server_->writes >= 2; }));
  EXPECT_TRUE(Force(L"Out", 2.5));
  server_->refuses_writes = false;
  EXPECT_TRUE(Becomes(L"Out", 2.5));
}

TEST_F(OpcClient, KeepsAForcedValueForAControllerThatIsAwayBehindItsServer) {
  Set(L"G.Out", 0);
  Set(L"G.Other", 7);
  Run(Item("Out", "<wr>READ_WRITE</wr>") + Item("Other"));
  ASSERT_TRUE(Becomes(L"Out", 0));
  server_->Remove(L"G.Out");
  const size_t reads = server_->Reads().size();
  ASSERT_TRUE(WaitFor([&] { return server_->Reads().size() > reads + 1; }));
  device_.ages = true;
  EXPECT_TRUE(Force(L"Out", 1));
  EXPECT_TRUE(WaitFor([&] { return !device_.ages; }));
  const int writes = server_->writes;
  EXPECT_TRUE(WaitFor([&] { return server_->writes > writes + 1; }));
  Set(L"G.Out", 0);
  EXPECT_TRUE(Becomes(L"Out", 1));
}

TEST_F(OpcClient, TellsOfAForcedValueForAnItemThatItsServerNeverHad) {
  Set(L"G.Other", 7);
  Run(Item("Out", "<wr>READ_WRITE</wr>") + Item("Other"));
  ASSERT_TRUE(Becomes(L"Other", 7));
  device_.ages = true;
  EXPECT_TRUE(Force(L"Out", 1));
  EXPECT_TRUE(WaitFor([&] { return !device_.ages; }));
  ASSERT_TRUE(WaitFor([] { return _waccess(L"C:\\log.txt", 0) == 0; }));
  EXPECT_TRUE(WaitFor([&] {
    return root_.Read(L"C:\\log.txt").find("does not confirm the value forced on Out\n") !=
           std::string::npos;
  }));
}

class OpcCounter : public OpcClient {
 protected:
  void Run(const std::string& more) {
    OpcClient::Run(Item("N", more + "<save>T</save><varCode>7</varCode><incremental>T</incremental>"
                                    "<sampleMode>differential</sampleMode>"),
                   "<SavePeriod>60</SavePeriod>");
  }
  void Store(double reading) {
    Set(L"G.N", reading);
    ASSERT_TRUE(Becomes(L"N", reading));
    // The next read begins when this cycle is complete.
    const size_t reads = server_->Reads().size();
    ASSERT_TRUE(WaitFor([&] { return server_->Reads().size() > reads; }));
    device_.OneHzCall(begin_ + QDDateTimeSpan(0, 0, stored_++, 0, 0, 0));
  }
  // What it has gained, by the seconds from the first record.
  std::map<int, double> Gained() const { return History(L"N", begin_, begin_ + kHour); }

 private:
  static constexpr QDDateTimeSpan kHour{0, 1, 0, 0, 0, 0};
  static QDDateTime Begin() {
    QDDateTime time = QDDateTime::UTC() + kHour;
    time.AdjustToPeriod({0, 0, 1, 0, 0, 0});
    return time;
  }
  const QDDateTime begin_ = Begin();
  int stored_ = 0;
};

TEST_F(OpcCounter, StoresACycleOncePerPeriodAndIsLoadedOverItsTop) {
  Run("<nbits>8</nbits>");
  for (const double reading : {250, 254, 3}) Store(reading);
  EXPECT_EQ(Gained(), (std::map<int, double>{{0, 4}, {60, 5}}));
}

TEST_F(OpcCounter, GainsNothingByBeingForcedToAnotherReading) {
  Run("<wr>READ_WRITE</wr>");
  Store(100);
  EXPECT_TRUE(Force(L"N", 5000));
  ASSERT_TRUE(Becomes(L"N", 5000));
  for (const double reading : {5001, 5004}) Store(reading);
  EXPECT_EQ(Gained(), (std::map<int, double>{{60, 3}}));
}

}  // namespace
