#pragma once

#include "core/main_cfg.h"
#include "events/event_server.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "user/security_manager.h"
#include "web/server_testing.h"

// An installation behind its web server: a line with the devices "A&B <1>" (id 2) and "Relay" (id
// 3), simulated, and polled once the system starts. Each has the counter V, which reads 4711, and a
// coil Out, which can be forced.
struct WebPlant {
  // Other names for the devices, as XML has them.
  explicit WebPlant(const char* meter_name = "A&amp;B &lt;1&gt;", const char* relay_name = "Relay")
      : meter(1), relay(2) {
    setup.SetCfgPath(L"C:\\Cfg\\");
    setup.SetRuntime(true);
    for (SimulatedModbusUnit* unit : {&meter, &relay}) {
      unit->Set(SimulatedModbusUnit::kInputRegisters, 0, 4711);
      line.Add(*unit);
    }
    EXPECT_TRUE(line.OpenTcp());
    const auto device = [](const char* id, const char* name, const char* station) {
      return Format(
          "<ChildDevice><Driver>GMODBUS</Driver><Id>%s</Id><Name>%s</Name><StNum>%s</StNum>"
          "<SavePeriod>0</SavePeriod><variables>"
          "<variable><id>V</id><name>V</name><type>NUMERIC</type><wr>READ</wr>"
          "<initAddress>0</initAddress><registers>1</registers><save>T</save>"
          "<sampleMode>differential</sampleMode><varCode>1</varCode></variable>"
          "<variable><id>Out</id><name>Out</name><type>BINARY</type><wr>READ_WRITE</wr>"
          "<initAddress>5</initAddress><registers>1</registers></variable>"
          "</variables></ChildDevice>",
          id, name, station);
    };
    const std::string text =
        Format(
            "<main><CommSystem><Device><Driver>COM_MBTCP</Driver><Id>1</Id><Name>Line</Name>"
            "<Address>127.0.0.1</Address><Socket>%d</Socket><ChildDevices>",
            line.Port()) +
        device("2", meter_name, "1") + device("3", relay_name, "2") +
        "</ChildDevices></Device></CommSystem>"
        "<DeviceGroups><Groups><Group><Id>b</Id><Devices><d><Id>3</Id></d></Devices></Group>"
        "<Group><Id>A &amp; co</Id><Devices><d><Id>3</Id></d><d><Id>2</Id></d><d><Id>99</Id></d>"
        "</Devices></Group></Groups></DeviceGroups></main>";
    EXPECT_TRUE(configuration.Parse(text.c_str()));
    configuration.Publish();
    root.Write(L"C:\\Cfg\\default.xcfg", text);
    EXPECT_TRUE(system.LoadCfg(*configuration.Node(L"CommSystem")));
  }
  ~WebPlant() {
    security.SetEnabled(false);
    system.Reset();
  }

  // Users with the password "pw": "owner" of the first device and the events, "stranger" of the
  // second device.
  void Secure() {
    const auto profile = [](const char* name, const char* id) {
      std::string resources;
      for (const char* right : {"Device", "DeviceForce", "DeviceConfig"}) {
        resources += Format("<R><Type>%s</Type><Id>%s</Id></R>", right, id);
      }
      if (name == std::string_view("owner")) {
        for (const char* right : {"Actions", "Notified", "Actived", "Acknowledge", "Logger"}) {
          resources += Format("<R><Type>Event</Type><Id>%s</Id></R>", right);
        }
      }
      return Format("<Profile><Name>%s</Name><Resources>%s</Resources></Profile>", name, resources);
    };
    const auto user = [](const char* name) {
      return Format(
          "<User><Name>%s</Name><Password>pw</Password><Profiles><P><Name>%s</Name></P>"
          "</Profiles></User>",
          name, name);
    };
    root.Write(L"C:\\Cfg\\Security.xcfg", "<main><Security><Profiles>" + profile("owner", "2") +
                                              profile("stranger", "3") + "</Profiles><Users>" +
                                              user("owner") + user("stranger") +
                                              "</Users></Security></main>");
    security.SetEnabled(true);
  }

  using Answer = ServedWeb::Answer;
  Answer Ask(const std::string& path, const std::string& body = "",
             const char* user = nullptr) const {
    return web.Ask(path, body, user);
  }
  Answer AskPath(const std::string& path, const std::string& body = "",
                 const char* user = nullptr) const {
    return web.AskPath(path, body, user);
  }

  TemporaryRoot root;
  QDMeridaneSetup setup;
  QDMainCfg configuration;
  SimulatedModbusUnit meter, relay;
  SimulatedLine line{kModbusTcp};
  QDCommSystem system;
  QDEventServer events;
  QDSecurityManager& security = QDSecurityManager::Get();
  const ServedWeb web;
  const TestServer& server = web.server;
};
