// What the program reads when it starts, and what its own web server tells its main window.
#include "app/configuration.h"
#include "app/program_setup.h"
#include "app/status_tree.h"
#include "core/main_cfg.h"
#include "fuzz/fuzz.h"
#include "platform/ui/testing/script.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "testing/temporary_root.h"

namespace {

size_t Count(const std::vector<StatusTree::Node>& nodes) {
  size_t count = nodes.size();
  for (const StatusTree::Node& node : nodes) count += Count(node.nodes);
  return count;
}

}  // namespace

TEST(Fuzz, StatusTree) {
  ThrowAt(
      [](std::string_view bytes) {
        StatusTree tree;
        if (!ReadStatusTree(std::string(bytes).c_str(), tree)) return;
        EXPECT_LE(Count(tree.nodes) * 8, bytes.size());
        EXPECT_LE(tree.devices.size() * 4, bytes.size());
      },
      {"<tree><id>A</id><type>BYCONNECTION</type><image><imageId>i</"
       "imageId><image64>Qk06AAAAAAAAADYA"
       "AAAoAAAAAQAAAAEAAAABABgAAAAAAAQAAAAAAAAAAAAAAAAAAAAAAAAA/wD/AA==</image64></image><devices>"
       "<device><id>1</id><type>COM_RS</type><name>b</name><info><text><textStr>One</textStr></"
       "text>"
       "<imageId>i</imageId></info></device><device><id>2</id><complexName><text><textId>IDS_00436"
       "</textId></text></complexName></device></devices><views><view><id>A</id></view></views>"
       "<root><device><id>1</id><imageId>i</imageId><device><id>2</id></device><device><text>"
       "<textStr>S</textStr></text></device></device></root></tree>"});
}

TEST(Fuzz, ProgramSetup) {
  const TemporaryRoot root;
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(L"program.xcfg", bytes);
        const QDMeridaneSetup setup;
        InitProgramSetup();
        EXPECT_FALSE(setup.CfgPath().IsEmpty());
      },
      {"<main><Base><SplashBmp>a.bmp</SplashBmp><ClientIco>b.bmp</ClientIco><ProgramCode>Oxbel "
       "Scada"
       "</ProgramCode></Base><Drivers><Driver><Id>Arvel</Id><Name>Analyser</Name></Driver><Driver>"
       "<Id>COM_RS</Id><Name></Name></Driver></Drivers></main>"});
}

// Whatever it holds: the program starts, with a configuration that it can save and load again.
TEST(Fuzz, Configuration) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  QDMainCfg configuration;
  const QDSystemEventsServer diary;
  QDCommSystem devices;
  ThrowAt(
      [&](std::string_view bytes) {
        root.Write(L"C:\\plant\\Cfg\\default.xcfg", bytes);
        ASSERT_TRUE(LoadConfiguration());
        const size_t count = devices.Drivers().size();
        EXPECT_TRUE(configuration.Save());
        ASSERT_TRUE(LoadConfiguration());
        EXPECT_EQ(devices.Drivers().size(), count);
      },
      {"<main><Information><Version>2.7.2a</Version></"
       "Information><CommSystem><Device><Driver>COM_RS"
       "</Driver><Id>1</Id><Name>L</Name><Port>3</Port><ChildDevices><ChildDevice><Driver>Tamrik"
       "</Driver><Id>2</Id><Name>T</Name><StNum>1</StNum></ChildDevice></ChildDevices></Device>"
       "</CommSystem><UnitSetups><UnitSetup><DriverId>2</DriverId><Unit><Name>VI1</Name><Decimals>1"
       "</Decimals><Factor>3</Factor></Unit></UnitSetup></UnitSetups><Preferences><Authentication>F"
       "</Authentication><SaveSystemEvents>T</SaveSystemEvents><SMTP><Server>m</Server><Port>25"
       "</Port></SMTP><RSS><active>T</active><items>2</items></RSS></Preferences></main>"});
  devices.Reset();
}
