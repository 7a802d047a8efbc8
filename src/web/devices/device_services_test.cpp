#include "core/driver_services.h"
#include "driversupport/devices/gmodbus.h"
#include "testing/logged_texts.h"
#include "testing/stored_driver.h"
#include "testing/wait_for.h"
#include "tools/pictures.h"
#include "tools/xml/xml_testing.h"
#include "web/plant_testing.h"
#include "xmlsupport/driver_layout_metrics.h"

namespace {

constexpr char kMeter[] = "?id=A&B <1>";
constexpr char kScreen[] = "?cxDpi=96?cyDpi=96?fontHeight=13";

XmlDocument Parsed(const WebPlant::Answer& answer) {
  XmlDocument document;
  EXPECT_EQ(answer.status, 200);
  EXPECT_TRUE(document.Parse(answer.body.c_str())) << answer.body;
  return document;
}

std::string Forcing(const std::string& name, const std::string& value) {
  return "<forceVar><forceName>" + name + "</forceName><forceValue>" + value +
         "</forceValue></forceVar>";
}

}  // namespace

TEST(DeviceServices, ListTheGroupsOfDevices) {
  WebPlant plant;
  XmlDocument types;
  types.Parse("<Drivers><Driver><Id>GMODBUS</Id><Name>Generic</Name></Driver></Drivers>");
  plant.setup.ReadDriversSetup(types.Root());
  EXPECT_EQ(Texts(*Parsed(plant.Ask("devices/devices.xml")).Root()),
            "name=A & co id=A&B <1> id=Relay name=b id=Relay ");
  plant.root.Write(L"C:\\Cfg\\default.xcal",
                   "<main><g><name>Sums</name></g><g><name>all</name></g></main>");
  EXPECT_TRUE(Texts(*Parsed(plant.Ask("devices/devices.xml")).Root())
                  .ends_with("id=Relay textId=IDS_34089 id=R$CAL_all id=R$CAL_Sums "));
}

TEST(DeviceServices, SendEachPictureOnce) {
  const WebPlant plant;
  const XmlDocument document =
      Parsed(plant.Ask(std::string("devices/deviceInfo.xml?id=99") + kMeter + "?id=Relay?id=Line"));
  std::string devices, pictures;
  std::map<QDWString, int> references;
  for (const XmlNode* node : document.Root()->Childs()) {
    if (node->Tag() == L"device") {
      devices += WideToUtf8(node->Value(L"id").View()) + " ";
      ++references[node->Value(L"image/imageId")];
      for (const XmlNode* view : node->Node(L"views")->Childs()) {
        ++references[view->Value(L"image/imageId")];
      }
    } else {
      EXPECT_TRUE(references.contains(node->Value(L"imageId")));
      pictures += "+";
    }
  }
  EXPECT_EQ(devices, "A&B <1> Relay Line ");
  // Two types and two views, where this build has pictures.
  EXPECT_EQ(pictures, PicturePath(74).IsEmpty() ? "" : "++++");
  EXPECT_EQ(references.size(), 4u);
}

TEST(DeviceServices, OfferTheDevicesToChooseFrom) {
  WebPlant plant;
  plant.system.Start();
  plant.root.Write(L"C:\\Cfg\\Day.XDCT",
                   "<main><hourTypes><hour><id>1</id><name>Peak</name></hour>"
                   "<hour><name></name></hour></hourTypes></main>");
  struct {
    const char* query;
    const char* devices;  // name, whether it is enabled and visible
    const char* groups;
  } cases[] = {
      {"", "Line:FT A&B <1>:TT Relay:TT R$SYS:TT ",
       "name=A & co device=A&B <1> device=Relay name=b device=Relay device=R$SYS "},
      {"?type=TEVE", "Line:FT A&B <1>:FT Relay:FT R$SYS:TT ",
       "name=A & co device=A&B <1> device=Relay name=b device=Relay device=R$SYS "},
      {"?id=3?id=99", "Line:FF A&B <1>:TF Relay:TT R$SYS:TF ",
       "name=A & co device=A&B <1> device=Relay name=b device=Relay device=R$SYS "},
      {"?deviceType=R$SYS", "R$SYS:TT ", "name=A & co name=b device=R$SYS "},
      {"?notDeviceType=R$SYS?notDeviceType=COM_MBTCP", "A&B <1>:TT Relay:TT ",
       "name=A & co device=A&B <1> device=Relay name=b device=Relay "},
      {"?deviceType=GMODBUS?notDeviceType=GMODBUS", "",
       "name=A & co device=A&B <1> device=Relay name=b device=Relay device=R$SYS "},
  };
  for (const auto& c : cases) {
    const XmlDocument document =
        Parsed(plant.Ask(std::string("devices/devicesSelectionInfo.xml") + c.query));
    std::string devices;
    if (const XmlNode* list = document.Node(L"devices")) {
      for (const XmlNode* device : list->Childs()) {
        devices += WideToUtf8(device->Value(L"id").View()) + ":" +
                   WideToUtf8(device->Value(L"enabled").View()) +
                   WideToUtf8(device->Value(L"visible").View()) + " ";
      }
    }
    EXPECT_EQ(devices, c.devices) << c.query;
    EXPECT_EQ(Texts(*document.Node(L"root")), c.groups) << c.query;
    EXPECT_EQ(document.Node(L"loggers")->Size(), 9);
  }
  const XmlDocument all = Parsed(plant.Ask("devices/devicesSelectionInfo.xml"));
  const XmlNode* const events = all.Node(L"devices/device?id=R$SYS?/directVars");
  const XmlNode* const discriminators = all.Node(L"discriminators");
  ASSERT_TRUE(events && discriminators);
  EXPECT_EQ(Texts(*events), "TEVE=R$SYS.TEVE ");
  EXPECT_EQ(Texts(*discriminators), "id=Day hour=Peak ");
}

TEST(DeviceServices, TellTheStateOfADevice) {
  WebPlant plant;
  const std::string path = std::string("devices/deviceState.xml") + kMeter;
  EXPECT_EQ(Texts(*Parsed(plant.Ask("devices/deviceState.xml?id=99")).Root()), "");
  plant.system.Start();
  std::string state;
  EXPECT_TRUE(WaitFor([&] {
    const XmlDocument document = Parsed(plant.Ask(path));
    state = Texts(*document.Root());
    return state.find(" device=A&B <1> id=A&B <1>.VDTTM date=") != state.npos &&
           state.find("id=A&B <1>.Out value=0.000000 ") != state.npos;
  })) << state;
  EXPECT_NE(state.find("id=A&B <1>.STATUS value=1.000000 id=A&B <1>.V value=4711.000000 "),
            state.npos)
      << state;
}

TEST(DeviceServices, ForceOutputsForThoseWhoMay) {
  WebPlant plant;
  plant.Secure();
  plant.system.Start();
  const auto coil = [](const SimulatedModbusUnit& unit) {
    return unit.Get(SimulatedModbusUnit::kCoils, 5);
  };
  const auto force = [&](const std::string& id, const std::string& body, const char* user) {
    return plant
        .Ask("devices/forceVariables.xml?id=" + id, "<forceVariables>" + body + "</forceVariables>",
             user)
        .status;
  };
  EXPECT_EQ(force("A&B <1>", Forcing("[A&amp;B &lt;1&gt;.Out]", "1"), "owner"), 204);
  EXPECT_TRUE(WaitFor([&] { return coil(plant.meter) == 1; }));
  for (const char* value : {"0", "1 "}) {
    EXPECT_EQ(force("2", Forcing("A&amp;B &lt;1&gt;.Out", value), "owner"), 204);
    EXPECT_TRUE(WaitFor([&] { return coil(plant.meter) == *value - '0'; })) << "by its number";
  }

  // What would change nothing or something else is left out. Then the newest command wins.
  EXPECT_EQ(
      force("A&B <1>",
            Forcing("Relay.Out", "1") + Forcing("A&amp;B &lt;1&gt;.X:Relay.Out", "1") +
                Forcing("A&amp;B &lt;1&gt;.Out", "") + Forcing("A&amp;B &lt;1&gt;.Out", "on") +
                Forcing("A&amp;B &lt;1&gt;.Out", "-1e999") +
                Forcing("A&amp;B &lt;1&gt;.Out", "0,5") + Forcing("A&amp;B &lt;1&gt;.Out", "0x10") +
                Forcing("A&amp;B &lt;1&gt;.V", "7") + Forcing("Relay.Out", "1"),
            "owner"),
      204);
  EXPECT_EQ(LoggedTexts(plant.root),
            "\"Relay.Out\" cannot be forced to \"1\"\n"
            "\"A&B <1>.X:Relay.Out\" cannot be forced to \"1\"\n"
            "\"A&B <1>.Out\" cannot be forced to \"on\"\n"
            "\"A&B <1>.Out\" cannot be forced to \"-1e999\"\n"
            "\"A&B <1>.Out\" cannot be forced to \"0,5\"\n"
            "\"A&B <1>.Out\" cannot be forced to \"0x10\"\n"
            "\"A&B <1>.V\" cannot be forced to \"7\"\n");
  EXPECT_EQ(force("A&B <1>", Forcing("A&amp;B &lt;1&gt;.Out", "0"), "stranger"), 401);
  const int asked = plant.meter.Requests();
  EXPECT_TRUE(plant.meter.WaitForRequests(asked + 6));
  EXPECT_EQ(coil(plant.meter), 1);
  EXPECT_EQ(coil(plant.relay), 0);
  plant.meter.SetDelay(200);
  for (const char* value : {"0", "1", "0"}) {
    EXPECT_EQ(force("A&B <1>", Forcing("A&amp;B &lt;1&gt;.Out", value), "owner"), 204);
  }
  EXPECT_TRUE(WaitFor([&] { return coil(plant.meter) == 0; }));
  plant.meter.SetDelay(0);
  EXPECT_TRUE(plant.meter.WaitForRequests(plant.meter.Requests() + 6));
  EXPECT_EQ(coil(plant.meter), 0);

  EXPECT_EQ(plant.Ask("devices/forceVariables.xml?id=99", "<forceVariables/>", "owner").status,
            404);
  EXPECT_EQ(plant.Ask(std::string("devices/forceVariables.xml") + kMeter, "<x/>", "owner").status,
            400);
}

// What a model's plug-in adds.
TEST(DeviceServices, ShowTheScreensAndSetUpsOfAModel) {
  const CRuntimeClass* const model = QDDriverDeviceGMODBUS::GetThisClass();
  const QDDriverServices::TestEntries documents;
  ASSERT_TRUE(QDDriverServices::Add(model, nullptr, nullptr, nullptr));
  QDDriverServices::AddDeviceVarsViewer(
      model, [](QDDriver*, QDString& xml, QDWString& type, void* metrics) {
        const auto* lengths = static_cast<QDDriverLayoutMetrics*>(metrics);
        xml = Format("<view>%s %d</view>", WideToUtf8(type.View()),
                     lengths->Size2Pixels(LAYOUT_SIZE_LABEL).cy)
                  .c_str();
        return true;
      });
  QDDriverServices::AddDeviceVarsSelection(
      model, [](QDDriver*, QDString& xml, uint32_t kinds, QDWString& discriminator, void*) {
        xml = Format("<kinds>%X %s</kinds>", kinds, WideToUtf8(discriminator.View())).c_str();
        return true;
      });
  QDDriverServices::AddDeviceSupportVarsValues(model, [](QDDriver*, QDString& xml) {
    xml = "<more/>";
    return true;
  });
  QDDriverServices::AddDeviceReadSetup(
      model, [](QDDriver*, QDDriverServices::Parameters& parameters, QDString& xml, void*) {
        if (parameters.empty()) return true;
        xml = "<setup/>";
        return parameters[0] != L"refused";
      });
  QDDriverServices::AddDeviceWriteSetup(
      model, [](QDDriver*, QDDriverServices::Parameters& parameters, const XmlDocument& document) {
        return parameters.size() == 2 && document.Value(L"a") == L"1";
      });

  const WebPlant plant;
  const std::string meter = kMeter, screen = kScreen;
  struct {
    std::string path, body;
    int status;
    const char* answer;
  } cases[] = {
      {"varsViewer.xml" + meter + screen + "?type=TEXT", "", 200, "<view>TEXT 13</view>"},
      {"varsViewer.xml" + meter + "?cxDpi=0?cyDpi=96?fontHeight=13", "", 400, ""},
      {"varsViewer.xml?id=99" + screen, "", 404, ""},
      {"varsViewer.xml?id=Line" + screen, "", 404, ""},
      {"varsSelection.xml" + meter + screen + "?type=SCADA?type=REPORT", "", 200,
       "<kinds>30 </kinds>"},
      {"varsSelection.xml" + meter + screen + "?discriminator=Day", "", 200,
       "<kinds>2 Day</kinds>"},
      {"varsSelection.xml" + meter + screen + "?type=X", "", 404, ""},
      {"varsSelection.xml" + meter + "?type=SCADA", "", 400, ""},
      {"readSetup.xml" + meter + screen + "?ch=1", "", 200, "<setup/>"},
      {"readSetup.xml" + meter + screen, "", 503, ""},
      {"readSetup.xml" + meter + screen + "?refused", "", 501, ""},
      {"readSetup.xml?ch=1" + screen, "", 400, ""},
      {"writeSetup.xml" + meter + "?cxDpi=1?ch=1", "<main><a>1</a></main>", 204, ""},
      {"writeSetup.xml" + meter + "?ch=1", "<main><a>1</a></main>", 400, ""},
      {"writeSetup.xml" + meter + "?cxDpi=1?ch=1", "<main><a>1</main>", 400, ""},
      {"writeSetup.xml?ch=1", "<main/>", 404, ""},
  };
  for (const auto& c : cases) {
    const WebPlant::Answer answer = plant.Ask("devices/" + c.path, c.body);
    EXPECT_EQ(answer.status, c.status) << c.path;
    EXPECT_EQ(answer.body, c.answer) << c.path;
  }
  const std::string state = "devices/deviceState.xml" + meter;
  const QDWString id = Parsed(plant.Ask(state)).Value(L"id");
  EXPECT_EQ(Parsed(plant.Ask(state)).Value(L"id"), id);
  EXPECT_EQ(plant.Ask("devices/writeSetup.xml" + meter + "?a?b", "<main><a>1</a></main>").status,
            204);
  EXPECT_NE(Parsed(plant.Ask(state + "?type=ALL")).Value(L"id"), id);
  EXPECT_TRUE(plant.Ask(state + "?type=ALL").body.ends_with("<more/></deviceState>"));
  for (const char* other : {"?type=all", "?type=ALL?type=TEXT"}) {
    EXPECT_FALSE(plant.Ask(state + other).body.ends_with("<more/></deviceState>")) << other;
  }
}

TEST(DeviceServices, ShowTheForcingFormForOneDeviceOnly) {
  const WebPlant plant;
  const std::string path = "devices/forceVariablesSetup.xml?id=3" + std::string(kScreen) +
                           "?var=Relay.Out?var=Day@x:A&B <1>.Out?var=Relay.x:A&B <1>.V?var=3.V";
  const std::string form = plant.Ask(path + "?var=A&B <1>.Out").body;
  EXPECT_NE(form.find("<device>3</device>"), form.npos) << form;
  EXPECT_NE(form.find("<id>Relay.Out</id>"), form.npos) << form;
  EXPECT_EQ(form.find("A&amp;B"), form.npos) << form;
}

TEST(DeviceServices, ResetWhatExists) {
  struct Register : StoredDriver {
    using StoredDriver::StoredDriver;
    bool ResetVariableValue(unsigned index) override {
      resets += std::to_string(index) + " ";
      return true;
    }
    std::string resets;
  };
  const WebPlant plant;
  Register peaks(L"A&B", {{L"VMAX", kSampleMax}, {L"AMAX", kSampleMax}});
  EXPECT_EQ(plant
                .Ask("values/resetValues.xml",
                     "<resetValues><id>A&amp;B.AMAX</id><id>A&amp;B.Missing</id><x>A&amp;B.AMAX</x>"
                     "<id>A&amp;B.VMAX</id></resetValues>")
                .status,
            204);
  EXPECT_EQ(peaks.resets, "1 0 ");
  EXPECT_EQ(plant.Ask("values/resetValues.xml", "<reset/>").status, 400);
}
