#include "core/dde_values.h"

#include "driversupport/variable.h"
#include "support/meridane_setup.h"
#include "testing/dde_client.h"
#include "testing/temporary_root.h"
#include "tools/texts/locale_information.h"

namespace {

using namespace std::string_literals;

// "Meter", of the id 7, with the variable V of two decimals.
class Meter : public QDDriver {
 public:
  Meter() : QDDriver(1) {
    SetVariable(0, std::make_unique<CVariable>(L"V", nullptr, kSampleLast, kUnitsVolt, 0, 2,
                                               kNotStored, 0, 0));
    QDDriver::SetId(L"7");
    QDDriver::SetName(L"Meter");
  }
  void Set(double value) { Variable(0)->SetValue(value); }

  const wchar_t* Class() const override { return L"Test"; }
  bool Start() override { return true; }
  void Stop() override {}
  bool Stopped() override { return true; }
};

class DdeValues : public testing::Test {
 protected:
  DdeValues() { SetupLocalize(); }
  ~DdeValues() override { QDDriver::DeleteDriver(meter_); }
  void Start() {
    ASSERT_TRUE(server_.Start());
    ASSERT_TRUE(
        server_.AddService(QDDDEValues::kService, &QDDDEValues::CanConnect, &QDDDEValues::Connect));
  }
  DdeClient NewClient() {
    return DdeClient([this] { server_.DDEInstance().Dispatch(); });
  }
  // What the client has got after the next tick.
  static std::string Tick(DdeClient& client) {
    QDDDEValues::UpdateValues();
    const std::optional<DdeMessage> message = client.TakeData();
    return message ? message->data.c_str() : "nothing";
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  Meter* meter_ = new Meter;
  QDDDEServer server_;
};

TEST_F(DdeValues, AcceptsOnlyLinksToVariablesOfDevices) {
  Start();
  DdeClient client = NewClient();
  EXPECT_FALSE(client.Connect(L"Other", L"Meter"));
  EXPECT_FALSE(client.Connect(L"RNSTDValues", L"Nobody"));
  EXPECT_FALSE(client.Ask(XTYP_ADVSTART, L"V"));
  ASSERT_TRUE(client.Connect(L"rnstdvalues", L"7"));
  EXPECT_FALSE(client.Ask(XTYP_ADVSTART, L"W"));
  EXPECT_TRUE(client.Ask(XTYP_ADVSTART, L"v"));
  for (const DdeType type : {XTYP_REQUEST, XTYP_POKE, XTYP_EXECUTE, XTYP_CONNECT_CONFIRM}) {
    EXPECT_FALSE(client.Ask(type, L"V"));
  }
}

TEST_F(DdeValues, SendsAValueInEachFormat) {
  meter_->Set(6021.75);
  const struct {
    bool local;
    uint32_t asked, given;
    std::string data;
  } cases[] = {
      {true, CF_TEXT, CF_TEXT, "6,021.75\r\n\0"s},
      {true, CF_OEMTEXT, CF_OEMTEXT, "6,021.75\r\n\0"s},
      {true, 2, CF_TEXT, "6,021.75\r\n\0"s},
      {true, CF_UNICODETEXT, CF_UNICODETEXT, "6\0,\0000\0002\0001\0.\0007\0005\0\r\0\n\0\0\0"s},
      {true, kXlTable, kXlTable, "\x10\0\4\0\1\0\1\0\1\0\x08\0\0\0\0\0\xC0\x85\xB7\x40"s},
      {false, CF_TEXT, CF_TEXT, "6021.750000\r\n\0"s},
  };
  for (const auto& c : cases) {
    const RegistryKey machine(HKEY_LOCAL_MACHINE, setup_.RegisterKey().View());
    if (!c.local) machine.WriteDword(L"DDE_UseLocalNumberFormat", 0);
    Start();
    DdeClient client = NewClient();
    ASSERT_TRUE(client.Connect(L"RNSTDValues", L"Meter") &&
                client.Ask(XTYP_ADVSTART, L"V", c.asked));
    QDDDEValues::UpdateValues();
    const DdeMessage message = client.TakeData().value_or(DdeMessage());
    EXPECT_EQ(message.format, c.given);
    EXPECT_EQ(message.data, c.data);
    server_.Stop();
  }
}

TEST_F(DdeValues, SendsChangesToEachClientAlsoAfterTheDeviceWasMadeAnew) {
  meter_->Set(1);
  Start();
  DdeClient first = NewClient(), second = NewClient();
  for (DdeClient* client : {&first, &second}) {
    ASSERT_TRUE(client->Connect(L"RNSTDValues", L"Meter") && client->Ask(XTYP_ADVSTART, L"V"));
  }
  EXPECT_EQ(Tick(first), "1.00\r\n");
  EXPECT_EQ(Tick(second), "1.00\r\n");
  EXPECT_EQ(Tick(first), "nothing");
  EXPECT_TRUE(second.Ask(XTYP_ADVSTOP, L"V"));
  meter_->Set(2);
  EXPECT_EQ(Tick(first), "2.00\r\n");
  EXPECT_EQ(Tick(second), "nothing");

  EXPECT_FALSE(meter_->Locked());
  QDDriver::DeleteDriver(meter_);
  EXPECT_EQ(Tick(first), "nothing");
  meter_ = new Meter;
  EXPECT_EQ(Tick(first), "nothing");  // it has not read anything yet
  meter_->Set(3);
  EXPECT_EQ(Tick(first), "3.00\r\n");
}

TEST_F(DdeValues, IsNotHeldUpByAClientThatStopsReading) {
  Start();
  DdeClient sleeper = NewClient(), reader = NewClient();
  for (DdeClient* client : {&sleeper, &reader}) {
    ASSERT_TRUE(client->Connect(L"RNSTDValues", L"Meter") && client->Ask(XTYP_ADVSTART, L"V"));
  }
  for (int i = 1; i < 1000; ++i) {
    meter_->Set(i);
    ASSERT_EQ(Tick(reader), std::to_string(i) + ".00\r\n");
    server_.DDEInstance().Dispatch();
  }
}

}  // namespace
