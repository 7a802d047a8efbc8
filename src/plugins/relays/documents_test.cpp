#include "core/driver_services.h"
#include "plugins/relays/simulated.h"
#include "testing/wait_for.h"
#include "tools/xml/xml_testing.h"
#include "xmlsupport/driver_layout_metrics.h"

namespace {

using driver_type::kOstrak, driver_type::kPelmar;
using Parameters = QDDriverServices::Parameters;
using Registers = std::vector<int>;

constexpr char kPump[] =
    "<Channels><Channel><Num>1</Num><Description>Pump</Description></Channel>"
    "<Channel><Num>2</Num><Description>Channel 2</Description></Channel></Channels>";

void ExpectParts(const XmlDocument& document, std::initializer_list<const char*> parts) {
  ASSERT_TRUE(document.IsOK());
  const std::string outline = Outline(*document.Root());
  for (const char* part : parts) EXPECT_PRED_FORMAT2(testing::IsSubstring, part, outline);
}

// "ST1=16 if ST1:3 ": what the button forces, and in which states it can be pressed.
std::string Forces(const XmlNode& button) {
  const auto code = [](const QDWString& name) {
    return WideToUtf8(name.Mid(name.Find(L'.') + 1).View());
  };
  std::string text;
  for (const XmlNode* child : button.Childs()) {
    if (child->Tag() == L"variable") {
      text += Format("%s=%d ", code(child->Value(L"id")), ReadInt(child->Value(L"value")));
    } else if (child->Tag() == L"condition") {
      text +=
          Format("if %s:%d ", code(child->Value(L"variable/id")), ReadInt(child->Value(L"begin")));
    } else if (child->Tag() == L"requestMsg") {
      text += "asks ";
    }
  }
  return text;
}

// By code; none when they are not well-formed.
std::map<std::string, std::string> SupportValues(QDDriver& driver) {
  ScreenOf(driver);  // registers the documents
  QDString xml;
  QDDriverServices::ProcessHttpDeviceSupportVarsValues(&driver, xml);
  XmlDocument state;
  std::map<std::string, std::string> values;
  if (!state.Parse(Format("<state>%s</state>", xml.Text()).c_str())) return values;
  const QDWString device = QDWString(driver.Name()) += L".";
  for (const XmlNode* variable : state.Root()->Childs()) {
    const QDWString id = variable->Value(L"id");
    EXPECT_TRUE(id.StartsWith(device));
    values[WideToUtf8(id.Mid(device.GetLength()).View())] = Outline(*variable->Node(L"text"));
  }
  return values;
}

// Waits until the variables of these codes have these values, "3 0 1 ".
void ExpectSupport(QDDriver& driver, const std::vector<std::string>& codes, const char* expected) {
  std::string values;
  WaitFor([&] {
    auto all = SupportValues(driver);
    values.clear();
    for (const std::string& code : codes) values += all[code] + " ";
    return values == expected;
  });
  EXPECT_EQ(values, expected);
}

struct Form {
  bool accepted;
  XmlDocument document;

  // "1 2 [100] ": the options' values of a combo box, the selected one marked.
  std::string Options(size_t combo) const {
    std::string text;
    for (const XmlNode* option : All(*All(*document.Root(), L"comboBox").at(combo), L"option")) {
      text += Format(option->Value(L"selected") == L"T" ? "[%d] " : "%d ",
                     ReadInt(option->Value(L"value")));
    }
    return text;
  }
};

Form ReadSetup(QDDriver& driver, Parameters parameters) {
  ScreenOf(driver);
  QDDriverLayoutMetrics metrics;
  metrics.SetupMetrics(96, 96, 13);
  QDString xml;
  Form form{QDDriverServices::ProcessHttpDeviceReadSetup(&driver, parameters, xml, &metrics), {}};
  EXPECT_TRUE(xml.IsEmpty() || form.document.Parse(xml));
  return form;
}

// The fields are like {"channel3:Meter.delay", "400"}.
bool WriteSetup(QDDriver& driver, Parameters parameters,
                const std::vector<std::pair<const char*, const char*>>& fields) {
  ScreenOf(driver);
  std::string xml = "<form>";
  for (const auto& [id, value] : fields) {
    xml += Format("<variable><id>%s</id><value>%s</value></variable>", id, value);
  }
  XmlDocument form;
  EXPECT_TRUE(form.Parse((xml + "</form>").c_str()));
  return QDDriverServices::ProcessHttpDeviceWriteSetup(&driver, parameters, form);
}

TEST(OstrakScreen, HasABoxForEachChannel) {
  LoggingPlant plant(kOstrak, kPump);
  plant.Reconnect();
  plant.Put(521, {1});
  plant.Start();
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_STREQ(screen.Value(L"type"), L"TEXT");
  ExpectParts(screen, {"25:box(Pump H[", "25:box(#32147 2 H[", "25:box(#32147 5 V[100:",
                       "label(#32286", "label(#32300", "showTable(#32209 HST1 HST2 HST3 HST4 HST6)",
                       "] -4:valueCondition(condition(ST6 "});
  // The bar is in mA, the current of the trip in amperes.
  EXPECT_EQ(Zones(ControlOf(screen, L"AELI6")), "300-500 500-593.75 225-300");
  EXPECT_EQ(Zones(ControlOf(screen, L"AELD6")), "-1 1-");
  EXPECT_EQ(Zones(ControlOf(screen, L"AELI2")), "1.8-3 3-3.562 1.35-1.8");

  const std::vector<const XmlNode*> buttons = All(*screen.Root(), L"forceValues");
  ASSERT_EQ(buttons.size(), 11u);
  EXPECT_EQ(Forces(*buttons[0]), "ST1=16 if ST1:3 ");
  EXPECT_EQ(Forces(*buttons[3]), "RFC2=1 if ST2:0 if ST2:1 asks ");
  EXPECT_TRUE(Forces(*buttons[10]).starts_with("ST1=16 ST2=16 ST3=16 ST4=16 ST6=16 if ST1:3 "));
  EXPECT_STREQ(All(*screen.Root(), L"setupDialog").back()->Value(L"parameter/value"), L"6");
}

TEST(OstrakSupportValues, FollowTheChannelsWhateverTheRelayIsCalled) {
  LoggingPlant plant(kOstrak);
  plant.Reconnect();
  plant.configuration.DeviceNode(L"2")->SetValue(L"Name", L"A&B]");
  plant.configuration.SetDirty(true);
  plant.Restart();
  const struct {
    int channel, state, pre_alarm, remote_trip;
    const char* led_info_detected;
  } cases[] = {
      {1, 3, 0, 0, "3 0 1 "}, {1, 3, 0, 1, "3 3 0 "}, {1, 2, 0, 1, "4 2 1 "},
      {2, 2, 0, 1, "3 3 1 "}, {2, 1, 1, 0, "2 1 0 "}, {2, 0, 0, 0, "1 0 0 "},
      {2, 9, 0, 0, "0 0 0 "}, {5, 3, 1, 0, "0 0 0 "},
  };
  for (const auto& c : cases) {
    plant.Put(9 + c.channel, {c.state});
    plant.Put(30 + c.channel, {c.pre_alarm});
    plant.Put(543 + c.channel, {c.remote_trip});
    const std::string n = std::to_string(c.channel);
    ExpectSupport(plant.Driver(), {"LedVar" + n, "InfoVar" + n, "ShowDetectedVar" + n},
                  c.led_info_detected);
  }
}

TEST(PelmarSelection, KeepsEveryCheckLevelWithItsChannel) {
  LoggingPlant plant(kPelmar, kPump);
  plant.Start();
  const XmlDocument logged = SelectionOf(plant.Driver(), kFlagStandard);
  EXPECT_EQ(Offered(logged),
            "AELI1 AELI2 AELI3 AELI4 AELI6 HST1 HST2 HST3 HST4 HST5 HST6 HST7 HST8 ");
  ExpectParts(logged, {"H[-3 -3 34:box(X", "multiCheck(Pump AELI1 HST1)",
                       "multiCheck(#32147 5 HST5)", "check(AELI4) 11 -6 11 -5:check(AELI6)"});
  const XmlDocument live = SelectionOf(plant.Driver(), kFlagScreen);
  EXPECT_TRUE(Offered(live).ends_with("AELD6 DO1 DO2 DO3 DO4 DO6 DO0 "));
  ExpectParts(live, {"multiCheck(#32190 DO0)", "check(ST6) 14 -6 14 1]"});
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagEvent)), Offered(live));
  // Who asks for several uses at once gets all that has one of them.
  const std::string both = Offered(SelectionOf(plant.Driver(), kFlagEvent | kFlagStandard));
  EXPECT_EQ(both, Offered(live) + "HST1 HST2 HST3 HST4 HST5 HST6 HST7 HST8 ");
}

TEST(PelmarSetUp, IsReadAndWrittenByChannel) {
  LoggingPlant plant(kPelmar);
  plant.Put(269, {500});
  plant.Start();
  const Form form = ReadSetup(plant.Driver(), {L"ch=3", L"ch=2"});
  ExpectParts(form.document, {"requestMsg(#326) requestMsg(#32207)", "box(#32147 3 H[-3 100:V["});
  EXPECT_STREQ(All(*form.document.Root(), L"comboBox").at(1)->Value(L"id"),
               L"channel3:Meter.delay");
  EXPECT_TRUE(form.Options(0).starts_with("30 50 100 200 300 400 [500] 600 "));
  EXPECT_TRUE(form.Options(0).ends_with(" 6000 1250 "));
  EXPECT_EQ(form.Options(1), "1 2 100 400 [800] 1000 3000 5000 10000 2500 ");

  // A value of the user's that has changed since.
  plant.Put(269, {250});
  EXPECT_TRUE(ReadSetup(plant.Driver(), {L"ch=3"}).Options(0).ends_with(" 1250 [250] "));

  for (const wchar_t* refused : {L"ch=9", L"ch=", L"CH=3"}) {
    EXPECT_FALSE(ReadSetup(plant.Driver(), {refused}).accepted) << refused;
  }
  const Form unused = ReadSetup(plant.Driver(), {L"ch=5"});
  EXPECT_TRUE(unused.accepted && !unused.document.IsOK());

  EXPECT_TRUE(WriteSetup(plant.Driver(), {L"ch=2", L"ch=3"},
                         {{"channel03:Meter.threshold", "3e2"},
                          {"channel3:Meter.delay", "400.000"},
                          {"channel2:Meter.delay", "100"},
                          {"channel3:meter.delay", "100"},
                          {"channel3:Meter.delayOff", "abc"}}));
  EXPECT_EQ(plant.Written(268, 10), (Registers{0, 300, 0, 0, 0, 0, 0, 0, 0, 400}));

  plant.CutLine();
  const Form silent = ReadSetup(plant.Driver(), {L"ch=3"});
  EXPECT_TRUE(silent.accepted && !silent.document.IsOK());
}

TEST(OstrakSetUp, FollowsTheWorkMode) {
  LoggingPlant plant(kOstrak);
  plant.Reconnect();
  plant.Put(521, {1});
  plant.Put(556, {60000});
  plant.Put(564, {400});
  plant.Start();
  const Form first = ReadSetup(plant.Driver(), {L"ch=1"});
  ExpectParts(first.document, {"-3 34:V[", "label(#32144)] -1 100:label(3)"});
  EXPECT_EQ(first.Options(1), "[1] 2 100 400 800 1000 3000 5000 10000 2500 ");

  const Form second = ReadSetup(plant.Driver(), {L"ch=2"});
  EXPECT_TRUE(second.Options(0).starts_with("300 500 1000 2000 [3000] "));
  EXPECT_TRUE(second.Options(1).ends_with("10000 [60000] 2500 "));
  EXPECT_EQ(second.Options(2), "100 [400] 800 1000 3000 5000 10000 60000 2500 ");

  const auto write = [&](const char* field, const char* value) {
    return WriteSetup(
        plant.Driver(), {L"ch=2"},
        {{"channel2:Meter.threshold", "500"}, {"channel2:Meter.delay", "2"}, {field, value}});
  };
  EXPECT_FALSE(write("channel2:Meter.delayoff", "800"));
  EXPECT_TRUE(write("channel2:Meter.delayOff", "800"));
  EXPECT_EQ(plant.Written(564), Registers{800});
}

TEST(QuenbyScreen, MarksOnlyChannelsThatReconnect) {
  for (const bool with_sequences : {false, true}) {
    QuenbyPlant plant(with_sequences);
    plant.Put(25, {0b0011, 0, 0, 0, 0, 0, 45});
    plant.Start();
    const XmlDocument screen = ScreenOf(plant.Driver());
    const std::string outline = Outline(*screen.Root());
    EXPECT_GT(outline.find("label(#32286"), outline.find("box(#32147 2"));
    ExpectParts(screen, {"label(#32286", "label(Id:  0.3 A", "label(td:  100 ms",
                         "box(#32147 3 V[100:", "box(#32147 4 H[", "label(Id:  ? A", "label(td:  ?",
                         ":setupDialog(#32282 tooltip(#32996) parameter) -2] -2])"});
    EXPECT_EQ(Zones(ControlOf(screen, L"AELI2")), "0.18-0.3 0.3-0.356 0.135-0.18");
    const std::vector<const XmlNode*> buttons = All(*screen.Root(), L"forceValues");
    ASSERT_EQ(buttons.size(), 7u);
    EXPECT_EQ(Forces(*buttons[2]), "RST2=0 if ST2:1 if ST2:2 ");
    EXPECT_EQ(Forces(*buttons[3]), "RST2=1 if ST2:0 asks ");
    const auto lamps = All(*All(*screen.Root(), L"valueCondition").front(), L"imageId");
    EXPECT_NE(lamps.at(1)->Value(), lamps.at(0)->Value());
    EXPECT_EQ(lamps.at(2)->Value(), lamps.at(1)->Value()) << "tripped by a command";
    ExpectSupport(plant.Driver(), {"ShowDetectedVar1", "ShowDetectedVar2"}, "0 1 ");
  }
}

TEST(QuenbyScreen, ShowsThePreAlarmAsTheRelayHasIt) {
  const struct {
    int row;
    const char *lamp, *text;
  } cases[] = {{0, ":staticImage", "label(#32180 tooltip(#33003))"},
               {5, "condition(DO0", "label(#32991 tooltip(#33004))"}};
  for (const auto& c : cases) {
    QuenbyPlant plant(false);
    plant.Put(14, {c.row});
    plant.Start();
    const XmlDocument screen = ScreenOf(plant.Driver());
    ExpectParts(screen, {c.lamp, c.text});
    EXPECT_EQ(Zones(ControlOf(screen, L"AELI2")), "0.3-0.356 0.225-0.3") << "no warning zone";
  }
}

TEST(QuenbySelection, HasOnlyTheLeakageForTables) {
  QuenbyPlant plant(false);
  plant.Start();
  const XmlDocument logged = SelectionOf(plant.Driver(), kFlagStandard);
  EXPECT_EQ(Offered(logged), "AELI1 AELI2 AELI3 AELI4 ");
  ExpectParts(logged, {"H[-3 50:box(X", "-2 50:box(#32165 V[-3 -5:H[-2 100:multiCheck(#183 "});
  for (const uint32_t kinds : {uint32_t{kFlagEvent}, kFlagEvent | kFlagReport}) {
    ExpectParts(SelectionOf(plant.Driver(), kinds), {"20:box(#33814", "check(DO0)"});
  }
}

TEST(QuenbySetUp, TakesOnlyRowsOfItsTables) {
  QuenbyPlant plant(true);
  plant.Start();
  const Form form = ReadSetup(plant.Driver(), {L"ch=2"});
  EXPECT_EQ(form.Options(0), "0 1 2 [3] 4 5 6 ");
  ExpectParts(form.document, {"label(#32144 :  6 )", "label(#32959 :  8\" (6) )",
                              "label(#32960 :  15')", "label(#32884 :  #32886)"});
  std::string sources;
  for (const XmlNode* one : All(*form.document.Root(), L"dependency")) sources += Texts(*one);
  EXPECT_EQ(sources,  // 30 mA, and off
            "id=channel2:Meter.threshold value=1.000 enabled=T id=channel2:Meter.delay value=0.000 "
            "enabled=F "
            "id=channel2:Meter.threshold value=0.000 enabled=T id=channel2:Meter.delay value=0.000 "
            "enabled=F ");
  ExpectParts(ReadSetup(plant.Driver(), {L"ch=1"}).document, {"label(#32144 :  #358)"});

  const auto write = [&](const char* threshold) {
    return WriteSetup(plant.Driver(), {L"ch=2"},
                      {{"channel2:Meter.threshold", threshold}, {"channel2:Meter.delay", "5"}});
  };
  for (const char* refused : {"256", "7", "-1", "-0.9", "abc", "", "2x", "nan", "1e30"}) {
    EXPECT_FALSE(write(refused)) << refused;
  }
  EXPECT_FALSE(WriteSetup(plant.Driver(), {L"ch=2"}, {{"channel2:Meter.delay", "5"}}));
  EXPECT_EQ(plant.Written(0, 40), Registers(40));
  EXPECT_TRUE(write(" 4.9 "));
  EXPECT_EQ(plant.Written(4, 6), (Registers{0, 4, 0, 0, 0, 5}));
}

TEST(RastelDocuments, OfThePlainVariantShowItsPreAlarm) {
  RastelPlant plant(false);
  plant.Put(20, {1, 0, 45});
  plant.Start();
  const XmlDocument screen = ScreenOf(plant.Driver());
  ExpectParts(screen, {"33:box(#32934", "label(#32286"});
  EXPECT_EQ(Zones(ControlOf(screen, L"AELI")), "0.18-0.3 0.3-0.356 0.135-0.18");
  EXPECT_EQ(Forces(*All(*screen.Root(), L"forceValues").at(0)), "RST=0 if DO1:1 if DO1:2 ");
  ExpectSupport(plant.Driver(), {"ShowDetectedVar", "ReconnectionTotalCounterVar"}, "1  ");
  ExpectParts(SelectionOf(plant.Driver(), kFlagScreen),
              {"multiCheck(#32901 DO0)", "multiCheck(#32900 DO1)"});

  ExpectParts(ReadSetup(plant.Driver(), {L"ch=1"}).document,
              {"label(50 Hz)", "label(#32133 :  60 %)", "label(#32890 :  0.750000 -3 s)"});
  plant.Put(7, {5, 13});
  ExpectParts(ReadSetup(plant.Driver(), {L"ch=1"}).document,
              {"label(#32133 :  #32991)", "label(#32890 :  ? s)"});
  EXPECT_FALSE(ReadSetup(plant.Driver(), {L"ch=2"}).accepted);
}

TEST(RastelDocuments, OfTheOtherVariantCountItsReconnections) {
  RastelPlant plant(true);
  plant.Put(22, {45, 3, 4});
  plant.Start();
  const XmlDocument screen = ScreenOf(plant.Driver());
  ExpectParts(screen, {"(#32940 border) 50:H[50:value(border RCPD) 50:value(border RCTD)]",
                       "(#32941 border) 50:H[50:value(border RCPM) 50:value(border RCTM)]",
                       "value(border ReconnectionTotalCounterVar)", "label(#32941 +  #32946)",
                       "condition(ST #33011))"});  // and no word when nothing is known
  EXPECT_EQ(Forces(*All(*screen.Root(), L"forceValues").at(1)), "RST=1 if ST:0 if ST:1 asks ");
  ExpectSupport(plant.Driver(), {"ShowDetectedVar", "ReconnectionTotalCounterVar"}, "1 7 ");
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagScreen)), "AELI AELD ");
  // Row 0 is a sequence in one table, and none in the other.
  ExpectParts(ReadSetup(plant.Driver(), {L"ch=1"}).document,
              {"box(#32940 H[-3 100:V[25 -4:label(#32144 :  6 )",
               "box(#32941 H[-3 100:V[25 -4:label(#358)"});
}

TEST(RastelSetUp, OffersAndTakesTheRelaysOwnThresholds) {
  RastelPlant plant(true);
  // Ten rows of 40 mA; each is read twice.
  plant.unit.Compute(SimulatedModbusUnit::kInputRegisters, 34, 1,
                     [reads = 0](int) mutable { return reads++ / 2 % 11 < 10 ? 40 : 0; });
  plant.Start();
  const Form form = ReadSetup(plant.Driver(), {L"ch=1"});
  EXPECT_EQ(form.Options(0), "0 1 [2] 3 4 5 6 7 8 9 ");
  ExpectParts(form.document, {"0.040000 2"});

  const auto write = [&](const wchar_t* channel, const char* threshold) {
    return WriteSetup(plant.Driver(), {channel},
                      {{"channel1:Meter.threshold", threshold}, {"channel1:Meter.delay", "5"}});
  };
  EXPECT_FALSE(write(L"ch=2", "5") || write(L"ch=1", "10") || write(L"ch=1", "65541"));
  EXPECT_TRUE(write(L"ch=1", "9"));
  EXPECT_EQ(plant.Written(4, 2), (Registers{9, 5}));
}

}  // namespace
