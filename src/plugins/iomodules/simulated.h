#pragma once

#include "driversupport/devices/common/korvex_testing.h"
#include "plugins/testing/documents.h"
#include "support/driver_types.h"
#include "testing/simulated_car_park.h"

// A Hadrel of that variant, on a line that speaks Korvex. Its first analog input is at a fifth of
// the counts of a "T5".
struct HadrelPlant : PluginPlant {
  explicit HadrelPlant(const char* version = "T510", const std::string& more = "")
      : PluginPlant(driver_type::kHadrel, more) {
    module.in_korvex = true;
    module.Say("VER", version);
    module.Say("RRW000118", "0001" + std::string(18, '0'));
    module.Say("RRW010018", "0100" + std::string(18, '0'));
    module.Say("RDW008008", "0080" + std::string(64, '0'));
    module.Say("RDW009008", "009000000320" + std::string(56, '0'));
    module.Say("RDW009802", "0098" + std::string(16, '0'));
    line.Add(module);
    EXPECT_TRUE(line.OpenTcp());
    XmlNode& connection = *configuration.DeviceNode(L"1");
    connection.SetValue(L"Driver", driver_type::kComGenericTcp);
    connection.SetValue(L"Socket", line.Port());
    configuration.SetDirty(true);
    Restart();
  }

  KorvexUnit module;
  SimulatedLine line{kKorvex};
};

// A Fennick of version 1.2 that communicates.
struct FennickPlant : PluginPlant {
  explicit FennickPlant(const std::string& more = "") : PluginPlant(driver_type::kFennick, more) {
    unit.Set(SimulatedModbusUnit::kInputRegisters, 1000, 0x1B0C);
    Start();
  }
};

// A Galdor with that firmware (in tenths) that communicates, on the bus of a car park.
struct GaldorPlant : PluginPlant {
  explicit GaldorPlant(const std::string& more = "", int firmware = 16, bool both_ways = false)
      : PluginPlant(driver_type::kGaldor, more) {
    bus.Add(SimulatedParkingBus::kModule, 1)->firmware = firmware;
    bus.Module(1)->both_ways = both_ways;
    line.Add(bus);
    EXPECT_TRUE(line.OpenTcp());
    XmlNode& connection = *configuration.DeviceNode(L"1");
    connection.SetValue(L"Driver", driver_type::kComGenericTcp);
    connection.SetValue(L"Socket", line.Port());
    connection.SetValue(L"TimeOut", 20000);
    configuration.SetDirty(true);
    Restart();
  }

  SimulatedParkingBus bus;
  SimulatedLine line{kUnframed};
};

// "Num=1 Description=Door ": what the device's node holds in that list.
inline std::string Channels(const PluginPlant& plant, const wchar_t* list) {
  return plant.Stored(Format(L"CommSystem/Device/ChildDevices/ChildDevice/%s", list).c_str());
}

inline testing::AssertionResult Shows(const XmlDocument& document, const std::string& part) {
  const std::string outline = Outline(*document.Root());
  if (outline.find(part) != outline.npos) return testing::AssertionSuccess();
  return testing::AssertionFailure() << part << "\nis not in\n" << outline;
}
