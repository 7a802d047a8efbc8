// From an analyser's registers to what browsers get of its history.
#include "core/main_cfg.h"
#include "driversupport/devices/analysers/eskel.h"
#include "driversupport/devices/common/analyser_testing.h"
#include "remote/http_testing.h"
#include "system/comm_system.h"
#include "user/security_testing.h"
#include "web/process_http_request.h"

namespace {

using AnalyserRecords = AnalyserTest;

TEST_F(AnalyserRecords, GiveIncreasesAndThePowersThatAreNotStored) {
  QDMainCfg configuration;
  configuration.Create(L"main");
  configuration.Publish();
  QDCommSystem system;
  QDSecurityManager security;
  QDDriverDeviceEskel eskel;
  Configure(eskel);
  Become(297'000'000, " 5.11 ", {10095});
  Set32(0, {2000, 10'000, 1500, 0, 0, 0, 0, 250, 0, 0, 0, 0, 0});
  for (int energy : {1'000'000, 1'007'000}) {
    Set32(60, energy);
    Pass(eskel);
    Save(eskel);
  }

  TestServer server(2, &OneAtATime<&ProcessHttpRequest>);
  const std::string day = Format("0103%d", Quarter(0).Year());
  const std::string xml =
      RunClient("curl -sg --compressed '" +
                server.Url("/services/user/records.xml?begin=" + day + "?end=" + day) +
                "?var=Line%201.AE?var=Line%201.VAI1?var=Line%201.API?period=FILE'");
  EXPECT_NE(xml.find("<dateTime>" + day +
                     "001500</dateTime>"
                     "<field><id>Line 1.AE</id><value>7.000000</value></field>"
                     "<field><id>Line 1.VAI1</id><value>2.000000</value></field>"
                     "<field><id>Line 1.API</id><value>1.750000</value></field>"),
            xml.npos)
      << xml;
}

}  // namespace
