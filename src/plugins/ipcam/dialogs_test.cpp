#include "plugins/testing/dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "driversupport/outside/ipcam.h"
#include "platform/system/threads.h"
#include "plugins/ipcam/camera_dialog.h"
#include "testing/scripted_host.h"

namespace {

using Dialog = QDDlgNewModifyIPCAM;
enum { kName = 5001, kAddress = 5005, kPort = 5007, kRequest = 5009 };

class CameraPlugin : public SetupTest {
 protected:
  CameraPlugin() {
    Configure(
        Parent("IPCAM", "Door", "<Address>cam</Address><Socket>80</Socket><Uri>/shot.jpg</Uri>"));
    node_.Parse("<Device><Id>7</Id><Driver>IPCAM</Driver></Device>");
  }
  bool Edit() { return EditParentDriver(nullptr, node_.Root(), Root()); }
  QDWString Port() const { return QDWString(std::to_wstring(camera_.Port())); }

  XmlDocument node_;
  // It knows one request. Any other takes the ten seconds that a camera is given.
  const ScriptedHost camera_{[](const ScriptedHost::Request& request) {
    if (request.target == "/user/image_up.cgi?camera=1")
      return request.Reply(200, "x", "image/png");
    SetTickCountForTest(GetTickCount() + 10000);
    return request.Reply(404);
  }};
};

TEST_F(CameraPlugin, FindsTheRequestThatTheCameraAnswers) {
  ui::Script script;
  script.On<Dialog>([&](ui::User& user) {
    EXPECT_EQ(user.Text(kPort), L"80");
    user.Type(kName, L"Yard");
    user.Type(kAddress, L"127.0.0.1");
    user.Type(kPort, Port());
    user.Click(Dialog::kVideo);
    user.Click(Dialog::kSearch);
    user.Click(IDOK);
  });
  ASSERT_TRUE(Edit());
  EXPECT_EQ(camera_.Requests().at(0), "/cgi-bin/nph-update_4ch.cgi?CH=1");
  EXPECT_EQ(XmlOf(node_.Root()),
            Format("<Device><Id>7</Id><Driver>IPCAM</Driver><Name>Yard</Name><Description>"
                   "</Description><Address>127.0.0.1</Address><Socket>%d</Socket><RefreshTime>60"
                   "</RefreshTime><Uri>/user/image_up.cgi?camera=1</Uri><Type>TCP</Type>"
                   "<Streaming>F</Streaming></Device>",
                   camera_.Port()));
}

TEST_F(CameraPlugin, SearchesTheRequestsOfItsFileAndAsksBeforeItKeepsASilentCamera) {
  root_.Write(L"C:\\plant\\ipcam.xcfg", "<list><r><uri>/own</uri></r></list>");
  ui::Script script;
  script
      .On<Dialog>([&](ui::User& user) {
        user.Type(kAddress, L"127.0.0.1");
        user.Type(kPort, Port());
        user.Click(Dialog::kSearch);
      })
      .OnMessage(34242)
      .On<Dialog>(Enters({{kName, L"Yard"}, {kRequest, L"cgi/snap.jpg"}}))
      .OnMessage(375, IDNO)
      .On<Dialog>(Clicks(IDOK))
      .OnMessage(375, IDYES);
  ASSERT_TRUE(Edit());
  EXPECT_EQ(camera_.Requests().at(0), "/own");
  EXPECT_EQ(node_.Value(L"Uri"), L"/cgi/snap.jpg");
}

TEST_F(CameraPlugin, RefusesWhatNoCameraCanHave) {
  const std::string before = XmlOf(node_.Root());
  ui::Script script;
  script.On<Dialog>(Enters({{kName, L"Door"}}))
      .OnMessage(34234)
      .On<Dialog>(Enters({{kAddress, L"cam"}, {kPort, L"70000"}}))
      .OnMessage(366)
      .On<Dialog>(Enters({{kPort, L"80"}}))
      .OnMessage(34236)
      .On<Dialog>(Enters({{kRequest, L"shot.jpg"}, {Dialog::kRefresh, L""}}))
      .OnMessage(34237)
      .On<Dialog>(Enters({{Dialog::kRefresh, L"5"}}))
      .OnMessage(360)
      .On<Dialog>(Enters({{kName, L"Yard"}}))
      .OnMessage(L"There is already a device of the type IPCAM")
      .On<Dialog>(Clicks(IDCANCEL));
  EXPECT_FALSE(Edit());
  EXPECT_EQ(XmlOf(node_.Root()), before);
}

TEST_F(CameraPlugin, Walk) {
  ui::Walk({{"camera", [&] { Edit(); }}});
}

TEST(CameraDocuments, ShowAndOfferThePicture) {
  PluginPlant plant(L"IPCAM");
  EXPECT_TRUE(All(*ScreenOf(plant.Driver()).Root(), L"variable").empty());  // it starts
  plant.Start(QDDriverIPCAM::kStatusUnwatched);
  EXPECT_NE(Outline(*ScreenOf(plant.Driver()).Root()).find("100:dynamicImage(IMG)"),
            std::string::npos)
      << Outline(*ScreenOf(plant.Driver()).Root());
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagScreen)), "IMG ");
  EXPECT_FALSE(SelectionOf(plant.Driver(), kFlagReport).IsOK());
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent, 0, {L"Meter.IMG"}), "Meter.IMG Meter.IMG ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "cancelled");
}

}  // namespace
