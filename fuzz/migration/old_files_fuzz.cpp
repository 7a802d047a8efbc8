#include "fuzz/fuzz.h"
#include "migration/migration_testing.h"

using namespace old_installations;

// These installations are thrown away: waiting for the disk would only take time.
extern "C" int fsync(int) { return 0; }
extern "C" int fdatasync(int) { return 0; }

namespace {

using Installation = void (*)(const std::string&, const std::string&);

void Put24Installation(const std::string&, const std::string&) {
  Put(Cfg(L"default.xcfg"), "<main><Information><Version>2.4</Version></Information></main>");
}

// Whatever that one file of the installation holds, the start goes on, and the next finds nothing
// left to do. `sample` takes the place of what it holds there.
void ThrowAtFile(Installation put, const wchar_t* path, std::string sample = {}) {
  if (sample.empty()) {
    Plant plant;
    put("1502", "8080");
    sample = plant.root.Read(path);
  }
  ThrowAt(
      [&](std::string_view bytes) {
        Plant plant;
        plant.display = {{1024, 1, 26000}, {768, 1, 19500}};  // a huge report has few pixels
        put("1502", "8080");
        Put(path, bytes);
        ASSERT_TRUE(plant.Start());
        const bool is_converted = plant.configuration.IsOK();
        const std::string files = Listing(Cfg(L""));
        ASSERT_TRUE(plant.Start());
        EXPECT_EQ(plant.configuration.IsOK(), is_converted);
        EXPECT_EQ(Listing(Cfg(L"")), files);
      },
      {sample});
}

TEST(Fuzz, BraceConfiguration) { ThrowAtFile(PutBraceInstallation, L"..\\cfg\\Default.cfg"); }
TEST(Fuzz, BraceUsers) { ThrowAtFile(PutBraceInstallation, L"..\\cfg\\security.cfg"); }
TEST(Fuzz, BraceTariff) { ThrowAtFile(PutBraceInstallation, L"..\\cfg\\Tarifs\\Day.trf"); }
TEST(Fuzz, BraceScreenList) { ThrowAtFile(PutBraceInstallation, L"..\\cfg\\scada\\default.apl"); }
TEST(Fuzz, BraceScreen) { ThrowAtFile(PutBraceInstallation, L"..\\cfg\\scada\\Main.scr"); }
TEST(Fuzz, BraceStyle) { ThrowAtFile(PutBraceInstallation, L"..\\cfg\\scada\\Big.sty"); }
TEST(Fuzz, AlarmLog) { ThrowAtFile(PutBraceInstallation, L"..\\DATA\\Alarms 12-2008.alm"); }

TEST(Fuzz, LayoutBefore25) {
  ThrowAtFile(
      Put24Installation, L"C:\\New\\Cfg\\Bill.xrpt",
      "<d><page><width>900</width><height>700</height><background>Qk0=</background>"
      "<floodfill><hotX>9</hotX><hotY>9</hotY><tolerance>3</tolerance><control/></floodfill>"
      "<conditioned><control><date><value>01072009120000</value><format>h\"a'\"</format></date>"
      "</control></conditioned><formule><format>05.02</format></formule>"
      "<image><valueFile>a.bmp</valueFile></image><screen><value>a.xscn</value></screen>"
      "<show><logger><var>[a#b]</var></logger></show></page><formules><formule/></formules></d>");
}

TEST(Fuzz, StyleBefore25) {
  ThrowAtFile(Put24Installation, L"C:\\New\\Cfg\\Big.xsty",
              "<d><font>A</font><style>3</style><size>1e9</size><color>FF</color></d>");
}

TEST(Fuzz, Configuration25) { ThrowAtFile(Put25Installation, L"C:\\New\\Cfg\\default.xcfg"); }
TEST(Fuzz, Users25) { ThrowAtFile(Put25Installation, L"C:\\New\\Cfg\\Security.xcfg"); }
TEST(Fuzz, Screen25) { ThrowAtFile(Put25Installation, L"C:\\New\\Cfg\\Hall.xscn"); }
TEST(Fuzz, Events25) { ThrowAtFile(Put25Installation, L"C:\\New\\Cfg\\default.xeve"); }
TEST(Fuzz, EventFile25) { ThrowAtFile(Put25Installation, L"C:\\New\\Data\\Events 03-2009.eve"); }
TEST(Fuzz, Annotations25) {
  ThrowAtFile(Put25Installation, L"C:\\New\\Data\\Annotations 03-2009.dat");
}
TEST(Fuzz, MeterHistory25) { ThrowAtFile(Put25Installation, L"C:\\Own\\Bill 03-2009.std"); }

}  // namespace
