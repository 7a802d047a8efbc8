#include "scada/scada_server.h"

#include <future>

#include "core/debug_info.h"
#include "reports/report_testing.h"
#include "scada/screen_kind.h"
#include "testing/stored_driver.h"
#include "web/plant_testing.h"

namespace {

constexpr char kMetrics[] = "?cxDpi=96?cyDpi=96?fontHeight=13";
constexpr char kCloseRelay[] =
    "<forceVariables><forceVar><forceName>[Relay.Out]</forceName><forceValue>1</forceValue>"
    "</forceVar></forceVariables>";

std::string Forced(const char* name, const char* value) {
  return Format("<variable><id>%s</id><value>%s</value></variable>", name, value);
}

class Screens : public testing::Test {
 protected:
  Screens() { server_.Start(); }
  ~Screens() override { server_.Stop(); }

  void Write(const char* name, const std::string& elements) const {
    plant_.root.Write(Utf8ToWide(Format("C:\\Cfg\\7.%s.XSCN", name)).c_str(),
                      "<scadaLayout><page>" + elements + "</page><id>7</id></scadaLayout>");
  }
  XmlDocument Ask(const std::string& path) const {
    const WebPlant::Answer answer = plant_.Ask("scadas/" + path);
    XmlDocument document;
    EXPECT_TRUE(document.Parse(answer.body.c_str())) << path << " " << answer.status;
    return document;
  }
  static std::string At(const XmlDocument& document, const wchar_t* path) {
    return WideToUtf8(document.Value(path, L"absent").View());
  }

  WebPlant plant_{"Meter"};
  QDScadaServer& server_ = *QDScadaServer::instance;
};

TEST_F(Screens, FollowTheirDevices) {
  Write("Hall",
        FormulaXml("count", "[Meter.V]+1") +
            ElementXml("conditioned", "switch",
                       CaseXml("[Relay.Out]&lt;1", ElementXml("staticImage", "open")) +
                           CaseXml("[Relay.Out]&gt;0", ElementXml("staticImage", "closed"))) +
            ElementXml("floodFill", "bar",
                       CaseXml("[Relay.Out]&gt;0", "<color>0000FF</color>") +
                           CaseXml("[Meter.V]&gt;0", "<color>00FF00</color>")));
  plant_.system.Start();
  const auto shown = [this] {
    const XmlDocument state = Ask("scadaState.xml?id=Hall");
    return At(state, L"control?id=count?/text/textValue/value") + " " +
           At(state, L"control?id=switch?/condition") + " " + At(state, L"control?id=bar?/color");
  };
  EXPECT_TRUE(WaitFor([&] { return shown() == "4712 0 00FF00"; })) << shown();
  plant_.meter.Set(SimulatedModbusUnit::kInputRegisters, 0, 9);
  plant_.relay.Set(SimulatedModbusUnit::kCoils, 5, 1);
  EXPECT_TRUE(WaitFor([&] { return shown() == "10 1 0000FF"; })) << shown();
}

// Whoever has the right to the screen needs none to the devices that it draws.
TEST_F(Screens, TellTheStateOfTheCarParkThatTheyShow) {
  StoredDriver place{L"Place", {{L"STATE"}}};
  place.Take(0, 2);
  Write("Floor", ElementXml("parkingSensor", "one", "<sensorName>Place</sensorName>") +
                     ElementXml("parkingDisplay", "none", "<displayName>Gone</displayName>"));
  const XmlDocument state = Ask("scadaState.xml?id=Floor");
  EXPECT_EQ(At(state, L"control?id=one?/variable?id=Place.STATE?/text/textValue/value"),
            "2.000000");
  EXPECT_EQ(At(state, L"control?id=none?"), "absent");
}

TEST_F(Screens, GiveNoViewerAStateOlderThanHisRequest) {
  constexpr int kViewers = 4;
  StoredDriver meter{L"M", {{L"V0"}, {L"V1"}, {L"V2"}, {L"V3"}}};
  std::string elements;
  for (int i = 0; i < kViewers; ++i) {
    elements += FormulaXml(std::to_string(i).c_str(), Format("[M.V%d]", i).c_str());
  }
  Write("Hall", elements);
  const auto view = [&](int own) {
    const std::wstring path = Format(L"control?id=%d?/text/textValue/value", own);
    for (int value = 1; value <= 20; ++value) {
      meter.Take(own, value);
      EXPECT_EQ(At(Ask("scadaState.xml?id=Hall"), path.c_str()), std::to_string(value));
    }
  };
  std::vector<std::future<void>> viewers;
  for (int i = 0; i < kViewers; ++i) viewers.push_back(std::async(std::launch::async, view, i));
  for (std::future<void>& viewer : viewers) viewer.get();
}

TEST_F(Screens, AreServedWithoutFormulasAndAnewOnceSaved) {
  Write("Hall", ElementXml("floodFill", "bar",
                           CaseXml("1&gt;0", "<color>0000FF</color>") +
                               "<image><image64>AAECAw==</image64></image>"));
  const XmlDocument first = Ask("scadaLayout.xml?id=Hall?isApplet=true");
  EXPECT_EQ(At(first, L"page/floodFill/control/condition"), "absent");
  EXPECT_EQ(At(first, L"page/floodFill/image/image64"), "AAECAw==");
  EXPECT_EQ(At(first, L"id"), At(Ask("scadaState.xml?id=Hall"), L"id"));

  Write("Hall", ElementXml("showTable", "t"));
  plant_.setup.InvalidateScadaId();
  const XmlDocument second = Ask("scadaLayout.xml?id=Hall");
  EXPECT_EQ(At(second, L"page/showTable/type"), "TSTD");
  EXPECT_NE(At(second, L"id"), At(first, L"id"));
}

TEST_F(Screens, AreListedAndFoundByTheirWholeName) {
  for (const char* name : {"beta", "A.b", "R&D"}) Write(name, "");
  EXPECT_TRUE(
      plant_.Ask("scadas/information.xml")
          .body.ends_with("<scadaInformation><screens><screen>A.b</screen><screen>beta"
                          "</screen><screen>R&amp;D</screen></screens></scadaInformation>"));
  const struct {
    const char *path, *body;
    int status;
  } cases[] = {
      {"scadaState.xml?id=b", "", 404},
      {"scadaLayout.xml?isApplet=true?id=beta", "", 404},
      {"forceVariablesSetup.xml?id=b*", "", 404},
      {"forceVariablesSetup.xml?id=beta?var=Relay.Out", "", 400},
      {"forceVariables.xml?id=b", kCloseRelay, 404},
      {"forceVariables.xml?id=b?id=beta", "<forceValues/>", 400},
  };
  for (const auto& [path, body, status] : cases) {
    EXPECT_EQ(plant_.Ask(std::string("scadas/") + path, body).status, status) << path;
  }
}

TEST_F(Screens, ForceOutputsInRunModeForThoseWhoMay) {
  Write("Hall", ElementXml("forceValues", "f", Forced("Relay.Out", "1")));
  const auto person = [](const char* name, const char* right) {
    return std::pair(
        Format("<Profile><Name>%s</Name><Resources><R><Type>%s</Type><Id>7</Id></R></Resources>"
               "</Profile>",
               name, right),
        Format("<User><Name>%s</Name><Password>pw</Password><Profiles><P><Name>%s</Name></P>"
               "</Profiles></User>",
               name, name));
  };
  const auto owner = person("owner", "Force"), guest = person("guest", "Screen");
  plant_.root.Write(L"C:\\Cfg\\Security.xcfg", "<main><Security><Profiles>" + owner.first +
                                                   guest.first + "</Profiles><Users>" +
                                                   owner.second + guest.second +
                                                   "</Users></Security></main>");
  plant_.security.SetEnabled(true);
  plant_.system.Start();
  const auto force = [this](const char* user) {
    return plant_.Ask("scadas/forceVariables.xml?id=Hall", kCloseRelay, user).status;
  };
  const auto coil = [this] { return plant_.relay.Get(SimulatedModbusUnit::kCoils, 5); };

  EXPECT_EQ(plant_.Ask("scadas/scadaState.xml?id=Hall", "", "guest").status, 200);
  EXPECT_EQ(force("guest"), 401);
  server_.Stop();
  EXPECT_EQ(force("owner"), 503);
  EXPECT_EQ(plant_.Ask("scadas/scadaState.xml?id=Hall", "", "guest").status, 503);
  EXPECT_TRUE(plant_.relay.WaitForRequests(plant_.relay.Requests() + 6));
  EXPECT_EQ(coil(), 0);
  server_.Start();
  EXPECT_EQ(force("owner"), 204);
  EXPECT_TRUE(WaitFor([&] { return coil() == 1; }));
  plant_.setup.SetRuntime(false);
  EXPECT_EQ(force("owner"), 404);
}

TEST_F(Screens, ForceNothingButWhatTheirElementsName) {
  Write("Hall", ElementXml("forceValues", "f", Forced("Meter.Out", "1")));
  plant_.system.Start();
  const std::string form = std::string("scadas/forceVariablesSetup.xml?id=Hall") + kMetrics;
  EXPECT_NE(plant_.Ask(form + "?var=Relay.Out").body.find("IDS_34296"), std::string::npos);
  EXPECT_EQ(plant_.Ask("scadas/forceVariables.xml?id=Hall", kCloseRelay).status, 204);
  EXPECT_TRUE(plant_.relay.WaitForRequests(plant_.relay.Requests() + 6));
  EXPECT_EQ(plant_.relay.Get(SimulatedModbusUnit::kCoils, 5), 0);
}

TEST_F(Screens, OfferAFormForWhatCanBeForced) {
  std::string named;
  for (const char* name : {"Valve.P", "[Relay.Out]", "Meter.V", "Gone.Out", "Meter.Out"}) {
    named += Forced(name, "1");
  }
  Write("Hall", ElementXml("forceValues", "f", named));
  StoredDriver valve{L"Valve", {{L"P", kSampleMax}}};
  valve.Variable(0)->SetFlags(kFlagForcible);
  valve.Variable(0)->SetUnits(0, 0);
  valve.Variable(0)->SetUserUnits(3, 2);
  valve.Take(0, 1500);
  const std::string path = std::string("scadas/forceVariablesSetup.xml?id=Hall") + kMetrics;
  const std::string form =
      plant_.Ask(path + "?var=Valve.P?var=Relay.Out?var=Meter.V?var=Gone.Out?var=Meter.Out").body;
  size_t at = 0;
  for (const char* piece : {"<screen>Hall</screen>", "<id>Meter.Out</id>", "<id>Relay.Out</id>",
                            "<factor>1000</factor>", "<id>Valve.P</id>", "<value>1.50</value>"}) {
    at = form.find(piece, at);
    ASSERT_NE(at, form.npos) << piece << "\n" << form;
  }
  EXPECT_EQ(form.find("Meter.V"), form.npos);
  EXPECT_EQ(form.find("IDS_34296"), form.npos);
  EXPECT_NE(plant_.Ask(path + "?var=Meter.V").body.find("IDS_34296"), form.npos);
}

TEST_F(Screens, AreCheckedElementByElementAndStillServed) {
  WriteReport(plant_.root, "Bill", "");
  plant_.root.Write(L"C:\\Cfg\\default.xeve",
                    "<main><eventsGroups><g><id>G</id></g></eventsGroups></main>");
  XmlDocument bus;
  ASSERT_TRUE(bus.Parse("<C><L><Driver>COM_RS</Driver><Name>Bus</Name><ChildDevices/></L></C>"));
  for (const wchar_t* type : {L"Cadwel", L"Harrow", L"Talvery", L"CO"}) {
    XmlNode& device = *bus.Node(L"L/ChildDevices")->NewChild(L"D");
    for (const wchar_t* key : {L"Driver", L"Id", L"Name"}) device.SetValue(key, type);
  }
  plant_.system.LoadCfg(*bus.Root());
  const struct {
    const char* tag;
    std::string children;
    std::vector<int> types;
  } cases[] = {
      {"staticImage", "<image><imageId>deleted</imageId></image>", {11}},
      {"showScada", "<scada>Hall</scada>", {}},
      {"showScada", "", {12}},
      {"showScada", "<scada>Bill</scada>", {13}},
      {"launchApp", "", {14}},
      {"floodFill", "", {15}},
      {"floodFill", CaseXml("1+", "") + CaseXml("[Gone.V]&gt;1", ""), {16, 17}},
      {"forceValues", "", {18}},
      {"forceValues",
       Forced("Relay.Out", "1") + Forced("Gone.Out", "1") + Forced("Relay.V", "1") +
           Forced("Relay.Out", "") + Forced("Relay.Out", "1,5"),
       {19, 20, 21, 22}},
      {"showDevice", "", {23}},
      {"showDevice", "<device>Gone</device>", {24}},
      {"showReport",
       "<report>Bill</report><begin>01012020000000</begin><end>01022020000000</end>",
       {}},
      {"showReport", "", {25}},
      {"showReport", "<report>Gone</report><begin>soon</begin>", {26, 27}},
      {"showHistoricEvents", "<group>G</group>", {}},
      {"showHistoricEvents", "<group>H</group>", {28}},
      {"showGraph", "", {29}},
      {"showTable", Forced("Meter.V", "") + Forced("Gone.V", "") + Forced("Wrong.V", ""), {30, 30}},
      {"parkingSensor", "", {38}},
      {"parkingSensor", "<sensorName>Cadwel</sensorName>", {}},
      {"parkingSensor", "<sensorName>Harrow</sensorName>", {39}},
      {"parkingDisplay", "<displayName>Harrow</displayName>", {}},
      {"parkingDisplay", "<displayName>Gone</displayName>", {42}},
      {"parkingTalvery", "<displayName>Harrow</displayName>", {47}},
      {"parkingTalvery", "<displayName>Talvery</displayName><counter>9</counter>", {48}},
      {"monoxideSensor", "<sensorName>CO</sensorName>", {}},
      {"monoxideSensor", "<sensorName>Gone</sensorName>", {50}},
  };
  StoredDriver wrong{L"Wrong", {{L"V"}}};
  wrong.Variable(0)->SetFlags(0);
  for (const auto& [tag, children, expected] : cases) {
    Write("Hall", ElementXml(tag, "e", children));
    plant_.setup.InvalidateScadaId();
    QDDebugInfo warnings;
    QDScadaDebugger().Debug();
    std::vector<int> types;
    for (int i = 0; i < warnings.Size(); ++i) {
      types.push_back(warnings.WarningType(i));
      EXPECT_EQ(warnings.ResourceType(i), QDDebugInfo::kScreen);
      EXPECT_STREQ(warnings.Info(i), L"e");
    }
    EXPECT_EQ(types, expected) << tag << children;
    EXPECT_EQ(plant_.Ask("scadas/scadaState.xml?id=Hall").status, 200);
  }
}

}  // namespace
