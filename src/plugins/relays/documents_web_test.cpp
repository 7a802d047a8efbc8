// The relays as a viewer meets them: through the web server.
#include <future>

#include "plugins/relays/simulated.h"
#include "testing/wait_for.h"
#include "tools/xml/xml_elements.h"
#include "user/security_manager.h"
#include "web/server_testing.h"

namespace {

using Registers = std::vector<int>;

// Of a relay that runs.
class Viewer {
 public:
  explicit Viewer(const RelayPlant& plant, const std::string& id = "Meter") : id_("?id=" + id) {
    ScreenOf(plant.Driver());  // registers the documents
  }

  ServedWeb::Answer Ask(const std::string& service, const std::string& more,
                        const std::string& body = "") const {
    return web_.Ask("devices/" + service + id_ + more, body);
  }
  XmlDocument Get(const std::string& service, const std::string& more) const {
    XmlDocument document;
    EXPECT_TRUE(document.Parse(Ask(service, more).body.c_str())) << service;
    return document;
  }
  // The status of the answer.
  int Post(int channel, const char* threshold, const char* delay) const {
    std::string form = "<form>";
    for (const auto& [field, value] : {std::pair("threshold", threshold), {"delay", delay}}) {
      form += Format("<variable><id>channel%d:Meter.%s</id><value>%s</value></variable>", channel,
                     field, value);
    }
    return Ask("writeSetup.xml", Format("?ch=%d", channel), form + "</form>").status;
  }
  // Waits until the device's state gives the variable that value.
  bool ComesToShow(const wchar_t* name, const wchar_t* value) const {
    return WaitFor([&] {
      const XmlDocument state = Get("deviceState.xml", "?type=ALL");
      const XmlNode* shown = state.IsOK() ? state.Root()->NodeV(L"variable?id=%s?", name) : nullptr;
      return shown && shown->Value(L"text/textValue/value") == value;
    });
  }

 private:
  const std::string id_;
  const QDSecurityManager security_;
  const ServedWeb web_;
};

const std::string kMetrics = "?cxDpi=96?cyDpi=96?fontHeight=13";

TEST(PelmarOnTheWeb, GivesAndTakesTheSetUpOfAChannelWhileItAnswers) {
  LoggingPlant plant(driver_type::kPelmar);
  plant.Put(269, {500});
  plant.Start();
  const Viewer viewer(plant);
  const XmlDocument form = viewer.Get("readSetup.xml", kMetrics + "?ch=3");
  ASSERT_TRUE(form.IsOK());
  Registers selected;
  for (const XmlNode* list : All(*form.Root(), L"comboBox")) {
    selected.push_back(ReadInt(list->Value(L"option?selected=T?/value")));
  }
  EXPECT_EQ(selected, (Registers{500, 800}));

  EXPECT_EQ(viewer.Post(3, "300", "400"), 204);
  EXPECT_EQ(plant.Written(267, 16),
            (Registers{0, 0, 300, 0, 0, 0, 0, 0, 0, 0, 400, 0, 0, 0, 0, 0}));

  plant.CutLine();
  EXPECT_EQ(viewer.Ask("readSetup.xml", kMetrics + "?ch=3").status, 503);
}

TEST(QuenbyOnTheWeb, IsNotSwitchedOffByAThresholdThatDoesNotFit) {
  QuenbyPlant plant(false);
  plant.unit.Set(SimulatedModbusUnit::kHoldingRegisters, 5, 3);
  plant.Start();
  const Viewer viewer(plant);
  const Registers before = plant.Written(0, 40);
  EXPECT_EQ(viewer.Post(2, "256", "5"), 400);
  EXPECT_EQ(plant.Written(0, 40), before);
  EXPECT_EQ(viewer.Post(2, "4", "5"), 204);
  EXPECT_EQ(plant.Written(5), Registers{4});
}

TEST(QuenbyOnTheWeb, LetsASecondBrowserWaitForTheSetUpOfTheFirst) {
  QuenbyPlant plant(false);
  plant.Start();
  const Viewer viewer(plant);
  QDDriver& relay = plant.Driver();
  std::future<int> second;
  // It asks while the relay is identified anew, and would be refused at once.
  plant.unit.Compute(SimulatedModbusUnit::kInputRegisters, 3, 1, [&](int) {
    if (relay.Status() == kStatusStarting && !second.valid()) {
      second = std::async(std::launch::async,
                          [&] { return viewer.Ask("readSetup.xml", kMetrics + "?ch=1").status; });
      second.wait_for(std::chrono::milliseconds(200));
    }
    return 50;
  });
  EXPECT_EQ(viewer.Post(2, "4", "5"), 204);
  ASSERT_TRUE(second.valid());
  EXPECT_EQ(second.get(), 200);
}

TEST(OstrakOnTheWeb, ShowsATripAndIsResetByItsScreensButton) {
  LoggingPlant plant(driver_type::kOstrak);
  plant.configuration.DeviceNode(L"2")->SetValue(L"Name", L"A&B");
  plant.configuration.SetDirty(true);
  plant.Restart();
  const Viewer viewer(plant, "A&B");
  EXPECT_TRUE(viewer.ComesToShow(L"A&B.LedVar1", L"1"));
  plant.Put(10, {3});
  EXPECT_TRUE(viewer.ComesToShow(L"A&B.LedVar1", L"3"));

  const XmlDocument screen = viewer.Get("varsViewer.xml", kMetrics);
  ASSERT_TRUE(screen.IsOK());
  const XmlNode& reset = *All(*screen.Root(), L"forceValues").at(0);
  std::string body = "<forceVariables><forceVar>";
  AppendElement(body, "forceName", reset.Value(L"variable/id").Text());
  AppendElement(body, "forceValue", reset.Value(L"variable/value").Text());
  EXPECT_EQ(viewer.Ask("forceVariables.xml", "", body + "</forceVar></forceVariables>").status,
            204);
  EXPECT_TRUE(WaitFor([&] { return plant.Written(769) == Registers{0xFFFF}; }));
}

TEST(RastelOnTheWeb, GivesTheTotalThatItsScreenNames) {
  RastelPlant plant(true);
  plant.Put(23, {3, 4});
  plant.Start();
  const Viewer viewer(plant);
  const XmlDocument screen = viewer.Get("varsViewer.xml", kMetrics);
  ASSERT_TRUE(screen.IsOK());
  EXPECT_NE(ControlOf(screen, L"ReconnectionTotalCounterVar"), nullptr);
  EXPECT_TRUE(viewer.ComesToShow(L"Meter.ReconnectionTotalCounterVar", L"7"));
}

}  // namespace
