#include "system/device_pasts.h"

#include <gtest/gtest.h>

#include "driversupport/counters/counter_sources.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_testing.h"

namespace {

using Codes = std::vector<int>;

std::string Device(const char* id, const char* name, const char* type,
                   const std::string& more = "") {
  return Format("<ChildDevice><Id>%s</Id><Name>%s</Name><Driver>%s</Driver>%s</ChildDevice>", id,
                name, type, more);
}

class DevicePasts : public testing::Test {
 protected:
  // An editor leaves these devices, on a line of their own.
  void Edit(const std::string& devices, const std::string& more = "") {
    const XmlDocument before(plant_);
    ASSERT_TRUE(plant_.Parse(("<main><CommSystem><Device><Id>line</Id><Name>Line</Name>"
                              "<Driver>COM_RS</Driver><ChildDevices>" +
                              devices + "</ChildDevices></Device></CommSystem>" + more +
                              "<GoneDevices/></main>")
                                 .c_str()));
    if (const XmlNode* gone = before.Node(L"GoneDevices")) {
      *plant_.Node(L"GoneDevices") = *gone;
    }
    SettleDevicePasts(*before.Root(), *plant_.Root());
  }
  const XmlNode& First() const {
    return **plant_.Node(L"CommSystem/Device/ChildDevices")->ChildsBegin();
  }
  // Which of these begin anew when the device stores them now.
  static Codes Anew(const wchar_t* id, const CounterSources::ByCode& sources) {
    CounterSources noted;
    noted.Load(id);
    return noted.BeginningAnew(sources);
  }

  const QDMeridaneSetup setup_;
  const TemporaryRoot root_;
  XmlDocument plant_;
};

constexpr char kHeatAndGas[] =
    "<lastVarCode>3</lastVarCode><variables><variable><id>HEAT</id><varCode>2</varCode></variable>"
    "<variable><id>GAS</id><varCode>3</varCode></variable></variables>";

TEST_F(DevicePasts, GoOnUnderTheNameWhileCountersBeginAnew) {
  plant_.Create(L"main");
  Edit(Device("a", "Boiler", "GMODBUS", kHeatAndGas));
  const CounterSource meter{17, 1, L"x"}, unnumbered{0, 1, L"x"};
  CounterSources noted;
  noted.Load(L"a");
  noted.Stored({{2, meter}, {3, unnumbered}}, QDDateTime::UTC());

  Edit("");
  Edit(Device("b", "boiler", "GMODBUS"));
  EXPECT_STREQ(First().Value(L"Id"), L"b") << "who might see the one may not see the other";
  EXPECT_EQ(HistoryCodes(First()), (std::map<QDWString, int>{{L"GAS", 3}, {L"HEAT", 2}}));
  EXPECT_EQ(HighestCode(First()), 3);
  EXPECT_FALSE(plant_.Node(L"GoneDevices"));
  EXPECT_EQ(Anew(L"b", {{2, meter}, {3, unnumbered}, {4, meter}}), (Codes{3, 4}))
      << "only a serial number tells that it is the same";
  EXPECT_EQ(Anew(L"b", {{2, {18, 1, L"x"}}}), Codes{2});
}

TEST_F(DevicePasts, KeepTheWeightOfTheirPulses) {
  const std::string water = "<Counter><Num>1</Num><Unit>l</Unit><Factor>10</Factor></Counter>";
  for (const bool in_one_go : {true, false}) {
    plant_.Create(L"main");
    Edit(Device("a", "Water", "Abrel", "<Counters>" + water + "</Counters><Digitals>1</Digitals>"));
    if (!in_one_go) Edit("");
    Edit(Device("b", "Water", "Abrel"));
    EXPECT_STREQ(First().Value(L"Counters/Counter?Num=1?/Factor"), L"10") << in_one_go;
    EXPECT_TRUE(First().Node(L"Digitals")) << "what its inputs are called";
  }
}

TEST_F(DevicePasts, KeepWhatInputsAreCalledInAnotherModelsWords) {
  const std::string room = "<Description>Pump room</Description>";
  const std::string digitals = "<Digitals><Digital>" + room + "</Digital></Digitals>";
  const std::string inputs =
      "<DigitalInputs><DigitalInput>" + room + "</DigitalInput></DigitalInputs>";
  plant_.Create(L"main");
  Edit(Device("a", "Water", "Abrel", digitals) + Device("b", "Halls", "Xarel", inputs));
  Edit(Device("c", "Water", "Yalden") + Device("d", "Halls", "Zephan"));
  EXPECT_EQ(XmlOf(First().Node(L"DigitalInputs")), inputs);
  EXPECT_FALSE(First().Node(L"Digitals")) << "it would come back when it is out of date";
  const XmlNode& halls = *plant_.Node(L"CommSystem/Device/ChildDevices/ChildDevice?Name=Halls?");
  EXPECT_EQ(XmlOf(halls.Node(L"Digitals")), digitals);
}

TEST_F(DevicePasts, LeaveAlsoWhatIsSetForADeviceToTheOneInItsPlace) {
  const std::string groups =
      "<DeviceGroups><Devices><Device><Id>%s</Id></Device></Devices><Groups><Group><Id>Hall</Id>"
      "<Devices>%s</Devices></Group></Groups></DeviceGroups><UnitSetups><UnitSetup><DriverId>a"
      "</DriverId></UnitSetup></UnitSetups>";
  const auto with = [&](const char* id, const char* in_hall) {
    return Format(groups.c_str(), id, in_hall);
  };
  for (const char* type : {"Arvel", "Varrow"}) {
    plant_.Create(L"main");
    Edit(Device("a", "Boiler", "Arvel",
                "<SavePeriod>60</SavePeriod><HistoryFiles><Name>Oven</Name></HistoryFiles>"),
         with("other", "<Device><Id>a</Id></Device>"));
    Edit(Device("b", "Boiler", type), with("b", ""));
    EXPECT_STREQ(First().Value(L"Id"), L"a");
    EXPECT_STREQ(First().Value(L"SavePeriod"), L"60");
    EXPECT_STREQ(First().Value(L"HistoryFiles/Name"), L"Oven") << "they have yet to follow";
    EXPECT_EQ(Texts(*plant_.Node(L"DeviceGroups")), "Id=Hall Id=a ");
    EXPECT_EQ(plant_.Node(L"UnitSetups")->Size(), type == std::string("Arvel"));
    EXPECT_EQ(Anew(L"a", {{5, {0, 1, L"x"}}}), Codes{5});
  }
}

TEST_F(DevicePasts, FollowWhoHasTakenAPlaceThroughFurtherChangesOfNames) {
  plant_.Create(L"main");
  Edit(Device("a", "Oven", "Tamrik") + Device("b", "Crane", "Tamrik"));
  XmlDocument edited(plant_);
  XmlNode& devices = *edited.Node(L"CommSystem/Device/ChildDevices");
  const auto named = [&](const wchar_t* id) { return ChildWith(&devices, nullptr, L"Id", id); };
  const auto replace = [&](const wchar_t* former, const wchar_t* id) {
    const QDWString name = named(former)->Value(L"Name");
    NoteRemovedDevice(*edited.Root(), *named(former));
    devices.RemoveChild(named(former));
    XmlNode& device = *devices.NewChild(L"ChildDevice");
    for (const auto& [key, value] :
         {std::pair(L"Id", id), {L"Name", name.Text()}, {L"Driver", L"Tamrik"}}) {
      device.SetValue(key, value);
    }
    NoteAddedDevice(*edited.Root(), device);
  };
  named(L"a")->SetValue(L"Name", L"Crane");
  named(L"b")->SetValue(L"Name", L"Oven");
  replace(L"b", L"c");
  replace(L"c", L"d");
  named(L"d")->SetValue(L"Name", L"Kiln");
  SettleDevicePasts(*plant_.Root(), *edited.Root());
  ASSERT_TRUE(named(L"b")) << "its files follow by the id";
  EXPECT_STREQ(named(L"b")->Value(L"Name"), L"Kiln");
  EXPECT_EQ(named(L"b")->Size(), 3) << "nothing is left of the edition";
  EXPECT_FALSE(edited.Node(L"GoneDevices") || edited.Node(L"RemovedDevices"));
}

TEST_F(DevicePasts, StayWithDevicesThatWereThereBefore) {
  plant_.Create(L"main");
  ASSERT_TRUE(plant_.Parse(
      ("<main><CommSystem><Device><ChildDevices>" + Device("a", "Boiler", "GMODBUS", kHeatAndGas) +
       Device("b", "Boiler 2", "GMODBUS") + "</ChildDevices></Device></CommSystem></main>")
          .c_str()));
  Edit(Device("b", "Boiler", "GMODBUS"));
  EXPECT_TRUE(HistoryCodes(First()).empty());
  EXPECT_TRUE(Anew(L"b", {{5, {0, 1, L"x"}}}).empty());
  EXPECT_FALSE(plant_.Node(L"GoneDevices/Device?Name=Boiler?"));
}

}  // namespace
