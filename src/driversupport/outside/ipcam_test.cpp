#include "driversupport/outside/ipcam.h"

#include "driversupport/outside/outside_testing.h"
#include "platform/system/threads.h"
#include "testing/lighttpd.h"
#include "testing/scripted_host.h"

namespace {

using Request = ScriptedHost::Request;
constexpr char kStream[] =
    "HTTP/1.0 200 OK\r\nContent-Type: multipart/x-mixed-replace;boundary=b\r\n\r\n--b\r\n";
constexpr char kPart[] = "Content-Type: image/jpeg\r\n\r\n";

class Camera : public OutsideTest<QDDriverIPCAM> {
 protected:
  void Run(int port, const std::string& more) {
    Load(more + Format("<Address>127.0.0.1</Address><Socket>%d</Socket><Uri>/a b?c</Uri>", port));
    EXPECT_TRUE(device_.Start());
  }
  // As Base64.
  std::string Picture() {
    QDValue value;
    EXPECT_TRUE(device_.Value(0, value));
    const auto* image = static_cast<const QDValueComplexImageBuffer*>(value.Complex());
    return image ? image->Image().Text() : "";
  }
  bool Shows(const char* picture) {
    return WaitFor([&] { return Picture() == picture; });
  }
  static void LetPass(DWORD milliseconds) { SetTickCountForTest(GetTickCount() + milliseconds); }
};

TEST_F(Camera, FetchesSinglePicturesForThoseWhoLookAndNoSoonerThanItMay) {
  std::atomic<int> shots = 0;
  const ScriptedHost camera([&](const Request& request) {
    EXPECT_EQ(request.head,
              "GET /a%20b?c HTTP/1.0\r\nHost: 127.0.0.1\r\n"
              "User-Agent: QDImageTransaction/1.0\r\n\r\n");
    return request.Reply(200, ++shots == 1 ? "one" : "two", "image/gif");
  });
  Run(camera.Port(), "<RefreshTime>600</RefreshTime>");
  ASSERT_TRUE(Becomes(L"STATUS", 65));
  EXPECT_EQ(shots, 0);
  ASSERT_TRUE(Shows("b25l"));
  ASSERT_TRUE(WaitFor([&] { return Picture() == "b25l" && Read(L"STATUS") == 65; }));
  EXPECT_EQ(shots, 1);
  LetPass(600000);
  EXPECT_TRUE(Shows("dHdv"));

  XmlDocument saved;
  saved.Create(L"Device");
  ASSERT_TRUE(device_.SaveCfg(*saved.Root()));
  EXPECT_TRUE(saved.Value(L"RefreshTime") == L"600" && saved.Value(L"Streaming") == L"F");

  // Also without any time to wait it rests once nobody looks.
  Run(camera.Port(), "");
  EXPECT_TRUE(WaitFor([&] { return !Picture().empty() && shots > 3; }));
  EXPECT_TRUE(Becomes(L"STATUS", 65));
}

TEST_F(Camera, FollowsAStreamOverItsBreaksUntilNobodyLooks) {
  std::atomic<int> connections = 0;
  std::atomic<bool> has_seen_the_first = false;
  const ScriptedHost camera([&](const Request& request) {
    request.Send(kStream + std::string(kPart));
    if (++connections == 1) return !request.Send("one\r\n--b\r\n");
    if (connections == 2) {
      while (request.Send(std::string(65536, 'x'))) continue;  // a picture without an end
      return false;
    }
    WaitFor([&] { return has_seen_the_first.load(); });
    return request.Send("two\r\n--b\r\n");
  });
  Run(camera.Port(), "<Streaming>T</Streaming>");
  EXPECT_TRUE(Shows("b25l"));
  has_seen_the_first = true;
  ASSERT_TRUE(Shows("dHdv"));
  EXPECT_EQ(Read(L"STATUS"), 33);
  LetPass(10000);
  EXPECT_TRUE(Becomes(L"STATUS", 65));
  EXPECT_EQ(connections, 3);
}

TEST_F(Camera, TakesAPictureFromAWebServerThatWantsALoginInTheRequest) {
  std::optional<Lighttpd> server(std::in_place, R"(server.modules = ("mod_access")
      mimetype.assign = (".jpg" => "image/jpeg")
      $HTTP["querystring"] != "user=ana&pwd=pw" { url.access-deny = ("") })");
  server->Write("shot.jpg", "\xFF\xD8\xFF");
  ASSERT_TRUE(server->Start());
  const int port = server->Port();
  Run(port, "<Uri>/shot.jpg?user=ana&amp;pwd=pw</Uri>");
  EXPECT_TRUE(Shows("/9j/"));

  server.reset();
  Run(port, "<Streaming>T</Streaming>");
  EXPECT_TRUE(WaitFor([&] { return Picture() == "/9j/" && Read(L"STATUS") == 34; }));
}

}  // namespace
