#include <future>
#include <map>

#include "web/plant_testing.h"
#include "web/routes.h"

namespace {

// How a route is asked for a device; "%s" stands for it, escaped in a body. A route that serves the
// program as a whole needs a user, whichever.
struct Way {
  enum Right { kDevice, kEvents, kAnyUser };

  const char* route;
  Right right;
  int status;  // for the owner
  const char* query;
  const char* body = "";
};

const Way kWays[] = {
    {"system/status.xml", Way::kAnyUser, 200, ""},
    {"system/information.xml", Way::kAnyUser, 200, ""},
    {"system/languageStrings.xml", Way::kAnyUser, 400, ""},
    {"devices/devices.xml", Way::kAnyUser, 200, ""},
    {"devices/deviceInfo.xml", Way::kAnyUser, 200, "?id=%s"},
    {"devices/devicesSelectionInfo.xml", Way::kAnyUser, 200, "?id=%s"},
    {"devices/statusTable.xml", Way::kAnyUser, 200, "?device=%s"},
    {"devices/statusTree.xml", Way::kAnyUser, 200, ""},
    {"devices/statusTree.xml", Way::kAnyUser, 200, "?type=BYDRIVER"},
    {"user/devices.xml", Way::kAnyUser, 200, ""},
    {"user/deviceInfo.xml", Way::kAnyUser, 200, "?id=%s"},
    {"user/varInfo.xml", Way::kAnyUser, 200, "?var=%s.V"},
    {"system/eventsActions.xml", Way::kEvents, 200, ""},
    {"events/notified.xml", Way::kEvents, 200, ""},
    {"events/actived.xml", Way::kEvents, 200, ""},
    {"events/logger.xml", Way::kEvents, 200, "?begin=01012024?end=01012024"},
    {"events/table.xml", Way::kEvents, 200, ""},
    {"events/acknowledge.xml", Way::kEvents, 204, "", "<eventsAck/>"},
    {"reports/information.xml", Way::kAnyUser, 200, ""},
    // The right to a device is none to a report of its name.
    {"reports/reportLayout.xml", Way::kDevice, 401, "?id=%s"},
    {"reports/reportState.xml", Way::kDevice, 401, "?id=%s"},
    {"scadas/information.xml", Way::kAnyUser, 200, ""},
    // Nor to a screen.
    {"scadas/scadaLayout.xml", Way::kDevice, 401, "?id=%s"},
    {"scadas/scadaState.xml", Way::kDevice, 401, "?id=%s"},
    {"scadas/forceVariablesSetup.xml", Way::kDevice, 401, "?id=2?var=%s.Out"},
    {"scadas/forceVariables.xml", Way::kDevice, 401, "?id=2", "<forceVariables/>"},
    // No model here has screens or set-ups of its own.
    {"devices/varsViewer.xml", Way::kDevice, 404, "?id=%s?cxDpi=96?cyDpi=96?fontHeight=13"},
    {"devices/varsSelection.xml", Way::kDevice, 404,
     "?id=%s?type=SCADA?cxDpi=96?cyDpi=96?fontHeight=13"},
    {"devices/readSetup.xml", Way::kDevice, 501, "?id=%s?cxDpi=96?cyDpi=96?fontHeight=13"},
    {"devices/writeSetup.xml", Way::kDevice, 400, "?id=%s", "<main/>"},
    {"devices/deviceState.xml", Way::kDevice, 200, "?id=%s"},
    // No such device has events.
    {"devices/eventsTable.xml", Way::kDevice, 404, "?device=%s"},
    {"devices/eventsTable.xml", Way::kDevice, 404, "?device=%s.TMOV"},
    {"devices/eventsTable.xml", Way::kDevice, 404, "?var=%s.V"},
    {"devices/eventsTable.xml", Way::kDevice, 404, "?device=R$EVE:%s"},
    {"devices/eventsTable.xml", Way::kDevice, 404, "?var=Day.XDCT@Peak:%s.V"},
    {"devices/forceVariablesSetup.xml", Way::kDevice, 400, "?id=%s?var=%s.Out"},
    {"devices/forceVariables.xml", Way::kDevice, 204, "?id=%s",
     "<forceVariables><forceVar><forceName>%s.Out</forceName><forceValue>1</forceValue></forceVar>"
     "</forceVariables>"},
    {"user/forceVariables.xml", Way::kDevice, 204, "?id=%s", "<forceVariables/>"},
    {"values/resetValues.xml", Way::kDevice, 204, "", "<resetValues><id>%s.V</id></resetValues>"},
    {"values/resetValues.xml", Way::kDevice, 204, "",
     "<resetValues><id>Day.XDCT@Peak:%s.V</id></resetValues>"},
    {"logger/table.xml", Way::kDevice, 200, "?var=%s.V"},
    {"logger/table.xml", Way::kDevice, 200, "?var=Day.XDCT@Peak:%s.V"},
    {"logger/graph.xml", Way::kDevice, 200, "?var=%s.V"},
    {"logger/graph.xml", Way::kDevice, 200, "?var=Day.XDCT@Peak:%s.V"},
    {"user/values.xml", Way::kDevice, 200, "?id=%s"},
    {"user/values.xml", Way::kDevice, 200, "?var=%s.V"},
    // These names are none of its own: nobody has such a device.
    {"user/values.xml", Way::kDevice, 401, "?var=[%s.V]"},
    {"user/values.xml", Way::kDevice, 401, "?var=Day.XDCT@Peak:%s.V"},
    // 404: the period is missing, once the right is there.
    {"user/records.xml", Way::kDevice, 404, "?var=%s.V"},
    {"user/records.xml", Way::kDevice, 200, "?var=%s.V?begin=01012024?end=01012024"},
    {"user/records.xml", Way::kDevice, 404, "?var=[%s.V]"},
    {"user/records.xml", Way::kDevice, 404, "?var=Day.XDCT@Peak:%s.V"},
};

std::string With(std::string text, const std::string& device) {
  for (size_t at; (at = text.find("%s")) != text.npos;) text.replace(at, 2, device);
  return text;
}

std::string Escaped(const std::string& text) {
  std::string out;
  AppendEscaped(out, text);
  return out;
}

WebPlant::Answer Ask(const WebPlant& plant, const Way& way, const std::string& device,
                     const char* user) {
  return plant.Ask(way.route + With(way.query, device), With(way.body, Escaped(device)), user);
}

}  // namespace

TEST(WebRights, AreCheckedOnEveryRouteAndForEveryFormOfName) {
  WebPlant plant;
  plant.root.Write(L"C:\\Cfg\\7.2.XSCN", "<scadaLayout/>");
  plant.Secure();
  std::set<std::string> walked;
  std::vector<std::future<void>> walks;
  for (const Way& way : kWays) {
    walked.insert(way.route);
    for (const char* device : {"A&B <1>", "2"}) {
      walks.push_back(std::async(std::launch::async, [&plant, &way, device] {
        const std::string what = With(way.route + std::string(way.query) + way.body, device);
        EXPECT_EQ(Ask(plant, way, device, "owner").status, way.status) << what;
        for (const char* user : {"stranger", static_cast<const char*>(nullptr)}) {
          if (user && way.right == Way::kAnyUser) continue;
          const WebPlant::Answer answer = Ask(plant, way, device, user);
          EXPECT_EQ(answer.status, 401) << what;
          EXPECT_TRUE(answer.body.starts_with("<HTML>Acess to resource ")) << what;
        }
      }));
    }
  }
  for (std::future<void>& walk : walks) walk.get();
  for (const WebRoute& route : WebRoutes()) {
    const std::string path = std::string(route.group) + std::string(route.name);
    EXPECT_TRUE(walked.contains(path)) << "no way to ask " << path;
  }
}

// Names are the users' choice, and one device can be called as another's id, or as what no device
// is.
TEST(WebRights, AreThoseToTheDeviceThatIsRead) {
  {
    WebPlant plant("3", "2");
    plant.Secure();
    for (const char* text : {"2", "3"}) {
      const std::string path = std::string("devices/deviceState.xml?id=") + text;
      const WebPlant::Answer answer = plant.Ask(path, "", "owner");
      EXPECT_NE(answer.body.find("<device>3</device>"), answer.body.npos) << answer.body;
      EXPECT_EQ(plant.Ask(path, "", "stranger").status, 401) << text;
    }
  }
  WebPlant plant("R$SYS", "R$CAL_Sums");
  plant.Secure();
  EXPECT_EQ(plant.Ask("devices/deviceState.xml?id=R$SYS", "", "owner").status, 401);
  EXPECT_EQ(plant.Ask("devices/deviceState.xml?id=2", "", "owner").status, 200);
}

TEST(WebRights, OfACodeAreThoseToEveryDeviceThatHasIt) {
  {
    WebPlant plant;
    plant.Secure();
    EXPECT_EQ(plant.Ask("user/values.xml?var=V", "", "owner").status, 401);
    EXPECT_EQ(plant.Ask("user/values.xml?var=Nowhere", "", "owner").status, 200);
  }
  // Of two devices with one name, the name means the first.
  WebPlant plant("Twin", "Twin");
  plant.Secure();
  plant.system.Start();
  const std::string values = plant.Ask("user/values.xml?var=V", "", "owner").body;
  EXPECT_NE(values.find("<variable>"), values.npos) << values;
  EXPECT_EQ(values.find("<variable>"), values.rfind("<variable>")) << values;
}

// A device's name can hold whatever XML gives a meaning.
TEST(WebAnswers, AreWellFormed) {
  const WebPlant plant;
  for (const Way& way : kWays) {
    if (*way.body) continue;
    const WebPlant::Answer answer = Ask(plant, way, "A&B <1>", nullptr);
    if (answer.status != 200) continue;
    plant.root.Write(L"C:\\answer.xml", answer.body);
    int status = -1;
    const std::string errors =
        RunCommand("xmllint --noout '" + plant.root.Path() + "/drive_c/answer.xml' 2>&1", &status);
    EXPECT_EQ(status, 0) << way.route << way.query << "\n" << errors;
  }
}
