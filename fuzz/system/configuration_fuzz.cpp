#include "fuzz/fuzz.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "system/comm_system.h"
#include "testing/generic_plant.h"
#include "testing/temporary_root.h"

// Whatever the configuration says: what loads describes itself, and goes without a trace.
TEST(Fuzz, CommSystem) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  QDCommSystem system;
  const std::string models =
      "<CommSystem><Device><Driver>COM_RS</Driver><Name>L</Name><Port>3</Port><ChildDevices>"
      "<ChildDevice><Driver>Arvel</Driver><Name>A</Name><StNum>1</StNum></ChildDevice>"
      "<ChildDevice><Driver>Tamrik</Driver><Name>T</Name><SavePeriod>30</SavePeriod></ChildDevice>"
      "</ChildDevices></Device></CommSystem>";
  ThrowAt(
      [&](std::string_view bytes) {
        XmlDocument document;
        if (!document.Parse(std::string(bytes).c_str())) return;
        system.LoadCfg(*document.Root());
        for (QDDriver* driver : system.Drivers()) {
          QDString xml;
          driver->DeviceInfoXml(xml);
          tagSVariableInfo info;
          for (unsigned i = 0; driver->VariableInfo(i, info); ++i) continue;
        }
        system.Reset();
        ASSERT_TRUE(system.Drivers().empty());
      },
      {GenericPlant({1502, 1503}, 1, 2), models});
}

// A device of each type, with all that it saves of itself.
TEST(Fuzz, DevicesOfEveryType) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  const auto make = [](const wchar_t* type) {
    QDDriver* parent = QDCommSystem::NewParentDriver(type);
    return std::unique_ptr<QDDriver>(parent ? parent : QDCommSystem::NewChildDriver(type));
  };
  std::vector<std::string> samples;
  for (int row = 0; *setup.DriverType(row); ++row) {
    const std::unique_ptr<QDDriver> driver = make(setup.DriverType(row));
    if (!driver) continue;
    XmlDocument node;
    node.Parse(
        "<d><Id>1</Id><Name>D</Name><StNum>1</StNum><Address>127.0.0.1</Address>"
        "<Socket>502</Socket><Port>3</Port></d>");
    node.Root()->SetValue(L"Driver", setup.DriverType(row));
    if (driver->LoadCfg(*node.Root())) driver->SaveCfg(*node.Root());
    QDString text;
    node.CreateXmlCode(text);
    samples.emplace_back(text.View().substr(text.View().find("<d>")));
  }
  ASSERT_FALSE(samples.empty());
  ThrowAt(
      [&](std::string_view bytes) {
        XmlDocument node;
        if (!node.Parse(std::string(bytes).c_str())) return;
        const std::unique_ptr<QDDriver> driver = make(node.Value(L"Driver"));
        if (!driver || !driver->LoadCfg(*node.Root())) return;
        QDString xml;
        driver->DeviceInfoXml(xml);
        driver->SaveCfg(*node.Root());
        node.CreateXmlCode(xml);
        EXPECT_TRUE(XmlDocument().Parse(xml));
      },
      samples);
}

TEST(Fuzz, CalculatedVariables) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  QDCommSystem system;
  ThrowAt(
      [&](std::string_view bytes) {
        XmlDocument document;
        if (!document.Parse(std::string(bytes).c_str())) return;
        system.ResetCalculatedVariablesCfg(document.Root());
        QDValue value;
        for (QDDriver* driver : system.VirtualDrivers()) driver->ReadValue(0, value);
      },
      {"<g><variablesGroup><name>Sums</name><variables><variable><name>S</name>"
       "<sampleMode>MAX</sampleMode><value>[R$CAL_Sums.P]+1</value></variable><variable>"
       "<name>P</name><value>2*MAX([R$SYS.TEVE],3)</value></variable></variables>"
       "</variablesGroup></g>"});
}

// The counters of a car park, and the displays that show them.
TEST(Fuzz, CarPark) {
  constexpr int kWithCarPark = 0x11;
  AllowManyOpenFiles();  // each line that is made has some
  const TemporaryRoot root;
  QDMeridaneSetup setup;
  setup.SetVersion(kWithCarPark);
  QDCommSystem system;
  XmlDocument devices;
  devices.Parse(
      "<CommSystem><Device><Driver>COM_RS</Driver><Id>1</Id><Name>L</Name><Port>3</Port>"
      "<ChildDevices><d><Driver>Cadwel</Driver><Id>2</Id><Name>S</Name><StNum>1</StNum></d>"
      "<d><Driver>Harrow</Driver><Id>3</Id><Name>H</Name><StNum>2</StNum></d>"
      "<d><Driver>Talvery</Driver><Id>4</Id><Name>T</Name><StNum>3</StNum></d>"
      "<d><Driver>Galdor</Driver><Id>5</Id><Name>G</Name><StNum>4</StNum></d></ChildDevices>"
      "</Device></CommSystem>");
  ASSERT_TRUE(system.LoadCfg(*devices.Root()));
  const std::string detector = "<fennickId>G</fennickId><fennickInput>1</fennickInput>";
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(setup.CfgFile(L"default.xpark"), bytes);
        EXPECT_TRUE(system.ResetParkingCfg());
        QDValue value;
        for (QDDriver* driver : system.VirtualDrivers()) driver->ReadValue(0, value);
      },
      {"<oxbel><counters><counter><id>n</id><name>North</name><parkId>1A</parkId><sensors><sensor>S"
       "</sensor></sensors><crossingZones><z>" +
       detector +
       "<time>60</time></z></crossingZones></counter><counter><id>y"
       "</id><name>Yard</name><hasZoneNoSensor>T</hasZoneNoSensor><totalPlaces>90</totalPlaces>"
       "<inputs><i>" +
       detector + "</i></inputs><outputs><o>" + detector +
       "</o></outputs><counterSensors><c>n</c></counterSensors></counter></counters><displays>"
       "<d><id>H</id><counters><c>R$PKC_North</c></counters></d></displays><ilvanes><i><id>T</id>"
       "<counters><num>1</num><counter>R$PKC_Yard</counter></counters></i></ilvanes></oxbel>"});
}
