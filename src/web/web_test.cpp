#include "core/main_cfg.h"
#include "events/event_system.h"
#include "remote/http_testing.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "system/comm_system.h"
#include "testing/idle_driver.h"
#include "testing/temporary_root.h"
#include "tools/crc16.h"
#include "tools/guid.h"
#include "user/security_manager.h"
#include "web/html_text.h"
#include "web/process_http_request.h"
#include "web/request_path.h"
#include "web/services.h"

namespace {

constexpr char kDeclaration[] = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)";

std::string Document(const char* root, const std::string& content) {
  return Format("%s<%s>%s</%s>", kDeclaration, root, content, root);
}

class Meter : public IdleDriver {
 public:
  explicit Meter(const wchar_t* name) : IdleDriver(5) {
    const auto add = [this](int index, const wchar_t* code, int units,
                            std::optional<double> value) {
      SetVariable(index,
                  std::make_unique<CVariable>(code, "<textStr>Title &lt;1&gt;</textStr>",
                                              kSampleAverage, units, 0, 1, 0x1000, 4, 0x14u));
      if (value) Variable(index)->SetValue(*value);
    };
    add(0, L"VI1", 1, 230.1234567);
    add(1, L"VDTTM", 13, 45356.60436343);
    add(2, L"NEVER", 13, 0);
    add(3, L"T1.AE", 1, -1.5);
    add(4, L"UNREAD", 1, {});
    SetName(name);
    SetId(L"7");
    SetDescription(L"In the <cellar>");
  }
  const wchar_t* Class() const override { return L"Arvel"; }
};

// The services over a server of this process.
class WebServices : public testing::Test {
 protected:
  // The status, or the whole answer with its head.
  std::string Status(const std::string& path, const std::string& options = "") const {
    return RunClient("curl -sg -o /dev/null -w '%{http_code}' " + options + " '" +
                     server_.Url(path) + "'");
  }
  std::string Body(const std::string& path, const std::string& options = "") const {
    return RunClient("curl -sg " + options + " '" + server_.Url(path) + "'");
  }

  // The program's folder is C:\\plant\\bin; html/ and lng/ lie beside it.
  void SetUp() override {
    root_.Write(L"C:\\plant\\html\\index.html", "<html><HEAD></HEAD></html>");
    root_.Write(L"C:\\plant\\html\\pictures\\long.txt", std::string(100000, 'x'));
    root_.Write(L"C:\\plant\\secret", "not for the web");
    configuration_.Create(L"main");
    configuration_.Publish();
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDCommSystem system_;
  QDEventSystem events_;
  QDSecurityManager security_;
  TestServer server_{4, &OneAtATime<&ProcessHttpRequest>};
};

}  // namespace

TEST(RequestPath, NeverLeavesItsFolder) {
  struct {
    const char* target;
    const char* path;  // null: refused
  } cases[] = {
      {"/", ""},
      {"", ""},
      {"//html///a.b/./c/", "html/a.b/c/"},
      {"/services/user/values.xml?var=A.B", "services/user/values.xml?var=A.B"},
      {"/html/../secret", nullptr},
      {"/html/..", nullptr},
      {"/html/.", nullptr},
      {"/.hidden", nullptr},
      {"/html/a?b=/../c", nullptr},
  };
  for (const auto& c : cases) {
    QDString path("before");
    EXPECT_EQ(NormalizeRequestPath(c.target, path), c.path != nullptr) << c.target;
    EXPECT_STREQ(path, c.path ? c.path : "") << c.target;
  }
}

TEST(HtmlText, FindsTheHead) {
  EXPECT_EQ(FindHeadTagEnd("<html><HeaD>x"), 12u);
  EXPECT_EQ(FindHeadTagEnd("<head lang='en'>"), 16u);
  EXPECT_EQ(FindHeadTagEnd("<<head>"), 7u);
  EXPECT_EQ(FindHeadTagEnd(""), 0u);
}

TEST_F(WebServices, AnswersEveryRequestWithItsStatus) {
  struct {
    const char* path;
    const char* options;
    const char* status;
  } cases[] = {
      {"/", "", "307"},
      {"/html/index.html", "", "200"},
      {"/html/index.html?x=1", "", "404"},
      {"/html/", "", "404"},
      {"/html/pictures", "", "404"},
      {"/html/../secret", "--path-as-is", "404"},
      {"/html/..%5Csecret", "", "404"},
      {"/html/%2E%2E/secret", "--path-as-is", "404"},
      // No UTF-8: points and slashes in too many bytes, and a byte that hides the points behind it.
      {"/html/%C0%AE%C0%AE/secret", "", "404"},
      {"/html/%C0%AE%C0%AE%C1%9Csecret", "", "404"},
      {"/html/%80../secret", "--path-as-is", "404"},
      {"//services/./system//status.xml", "--path-as-is", "200"},
      {"/services/system/status.xmlx", "", "200"},
      {"/services/system/nothing.xml", "", "404"},
      {"/services/nowhere/status.xml", "", "404"},
      {"/services/system/status.xml", "-X DELETE", "501"},
      {"/services/system/status.xml", "-T /dev/null -H 'Content-Length: 0'", "400"},
      {"/services/system/status.xml", "-d x", "404"},
      {"/services/system/status.xml", "-X PUT -H 'Content-Length: 4194305'", "413"},
  };
  for (const auto& c : cases) EXPECT_EQ(Status(c.path, c.options), c.status) << c.path;
}

// Not with the values of those that it has read.
TEST_F(WebServices, RefusesToReadHalfOfALongQuestion) {
  const std::string path = "/services/user/values.xml";
  const std::string many(4094 - path.size(), '?');  // as many as it reads
  EXPECT_EQ(Status(path + many), "200");
  EXPECT_EQ(Status(path + many + '?'), "414");
}

TEST_F(WebServices, TakesNoBodyForTheNextRequest) {
  // Both go over one connection; a body that spells a request must not be answered.
  const std::string statuses =
      RunClient(R"(printf 'GET /html/none HTTP/1.1\r\n\r\n' | curl -s -o /dev/null -o /dev/null )"
                R"(-w '%{http_code} %{num_connects} ' -X GET --data-binary @- )" +
                server_.Url("/html/index.html") + " " + server_.Url("/html/index.html"));
  EXPECT_EQ(statuses, "200 1 200 0 ");
}

TEST_F(WebServices, TellsTheTypeOfAFileByItsEnding) {
  EXPECT_EQ(Status("/html/index.html", "-w '%{content_type} '"), "text/html ");
  EXPECT_EQ(Status("/html/pictures/long.txt", "-w '%{content_type} '"), " ") << "it is not known";
}

TEST_F(WebServices, ServesFilesToCaches) {
  EXPECT_EQ(Body("/html/pictures/long.txt").size(), 100000u);
  const std::string head = Body("/html/pictures/long.txt", "-D - -o /dev/null");
  const size_t at = head.find("Last-Modified:") + 14;
  const std::string written = head.substr(at, head.find('\r', at) - at);
  EXPECT_EQ(Status("/html/pictures/long.txt", "-H 'If-Modified-Since: " + written + "'"), "304");
  EXPECT_EQ(Status("/html/pictures/long.txt", "-H 'If-Modified-Since: Sat, 1 Jan 2050 1:1:1 GMT'"),
            "200");
}

TEST_F(WebServices, LinksTheStartPageToTheNewsFeed) {
  XmlDocument feed;
  ASSERT_TRUE(feed.Parse("<rss><url>plant</url><active>T</active></rss>"));
  ASSERT_TRUE(setup_.ReadRssSetup(feed.Root()));
  events_.LoadRssCfg(feed.Root());
  const std::string page = Body("/html/index.html");
  EXPECT_TRUE(page.starts_with(R"(<html><HEAD><link rel="alternate" type="application/rss+xml")"))
      << page;
  EXPECT_TRUE(page.ends_with(Format(R"(href="http://plant:%d/html/events.rss" /></HEAD></html>)",
                                    setup_.HttpServerPort())))
      << page;
  // There is one before the first alarm, and nobody may keep it for hours.
  QDEventFeed::Save(events_.Feed().TakeNews().value());
  const std::string answer = Body("/html/events.rss", "-i");
  EXPECT_NE(answer.find("<rss "), answer.npos) << answer;
  EXPECT_NE(answer.find("Cache-control: no-cache"), answer.npos) << answer;
  EXPECT_EQ(answer.find("Expires"), answer.npos) << answer;
}

TEST_F(WebServices, TellsValuesOfVariablesAndDevices) {
  const Meter meter(L"A&B <1>");
  const std::string voltage =
      "<variable><id>A&amp;B &lt;1&gt;.VI1</id><value>230.123457</value></variable>";
  struct {
    const char* query;
    std::string values;
  } cases[] = {
      {"", ""},
      {"?VAR=7.VI1", ""},
      {"?var=Missing.VI1", ""},
      {"?var=7.VI2", ""},
      {"?var=7.VI1", "<variable><id>7.VI1</id><value>230.123457</value></variable>"},
      {"?var=A%26amp;B%20%26lt;1%26gt;.VI1", voltage},
      {"?var=7.T1.AE", "<variable><id>7.T1.AE</id><value>-1.500000</value></variable>"},
      {"?var=7.VDTTM", "<variable><id>7.VDTTM</id><value>05032024143017</value></variable>"},
      {"?var=7.NEVER", "<variable><id>7.NEVER</id><value></value></variable>"},
      {"?var=7.UNREAD", "<variable><id>7.UNREAD</id><value>0.000000</value></variable>"},
      {"?var=7.UNREAD?var=7.VI1?onlyKnown=true",
       "<variable><id>7.VI1</id><value>230.123457</value></variable>"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Body(std::string("/services/user/values.xml") + c.query),
              Document("values", c.values))
        << c.query;
  }
  const std::string all = Body("/services/user/values.xml?var=7.VI1?id=7");
  EXPECT_EQ(all.find(voltage), sizeof kDeclaration - 1 + 8);
  EXPECT_TRUE(all.ends_with("<id>7.VI1</id><value>230.123457</value></variable></values>"));
}

TEST_F(WebServices, DescribesVariables) {
  const Meter meter(L"Meter1");
  EXPECT_EQ(
      Body("/services/user/varInfo.xml?var=Meter1.VI1"),
      Document("varInfo",
               "<var><id>Meter1.VI1</id><title>Title &lt;1&gt;</title>"
               "<hasValue>T</hasValue><hasLogger>T</hasLogger><sampleMode>average</sampleMode>"
               "<measureUnits>#V</measureUnits><unitsFactor>0</unitsFactor>"
               "<decimals>1</decimals></var>"));
  const std::string raw = Body("/services/user/varInfo.xml?id=Meter1?mode=raw");
  EXPECT_NE(raw.find("<id>Meter1.VI1</id><title><text><textStr>Title &lt;1&gt;</textStr></text>"
                     "</title><hasScada>T</hasScada><hasReport>"),
            raw.npos)
      << raw;
  EXPECT_EQ(Body("/services/user/varInfo.xml?id=Meter1?id=Missing?id=Meter1?mode=raw"), raw);
  const std::string device = Body("/services/user/deviceInfo.xml?id=Meter1?id=Missing");
  EXPECT_NE(device.find("<device><id>Meter1</id><description>In the &lt;cellar&gt;</description>"
                        "<type>Arvel</type><typeDescription></typeDescription><var>Meter1.VI1"),
            device.npos)
      << device;
}

// Whole, it would stay in memory for as long as its viewer is slow to take it.
TEST_F(WebServices, SendsALongAnswerInPieces) {
  struct Pieces : QDHttpResponseText {
    using QDHttpResponse::Send;
    bool Send(const char* piece, int length) override {
      longest = std::max(longest, length);
      return QDHttpResponseText::Send(piece, length);
    }
    int longest = 0;
  };
  const Meter meter(L"Meter1");
  const struct {
    WebService serve;
    const char* parameter;
  } cases[] = {
      {&ServeVariableInfo, "?var=7.VI1"}, {&ServeUserDeviceInfo, "?id=7"}, {&ServeValues, "?id=7"}};
  for (const auto& c : cases) {
    std::string query;
    for (int i = 0; i < 2000; ++i) query += c.parameter;
    QDHttpRequest request;
    Pieces response;
    WebCall call{request, response, query};
    EXPECT_TRUE(c.serve(call));
    EXPECT_GT(response.text.GetLength(), 200'000) << c.parameter;
    EXPECT_LT(response.longest, 100'000) << c.parameter;
  }
}

// Viewers ask it again and again, and load anew whatever has another mark.
TEST_F(WebServices, MarksWhatHasChanged) {
  const auto status = [this] {
    return Document(
        "systemStatus",
        Format("<deviceStatus>1</deviceStatus><deviceId>%s</deviceId><scadaId>%s</scadaId>"
               "<reportId>%s</reportId><activeEvents>0</activeEvents>",
               guidtoc(setup_.DeviceId()).Text(), guidtoc(setup_.ScadaId()).Text(),
               guidtoc(setup_.ReportId()).Text()));
  };
  EXPECT_EQ(Body("/services/system/status.xml"), status());
  setup_.InvalidateScadaId();
  EXPECT_EQ(Body("/services/system/status.xml"), status());
}

TEST_F(WebServices, HandsOutLanguageTables) {
  // One text, number 436: "A".
  const char table[] = {0, 1, 1, char(0xB4), 0, 0, 0, 12, 0, 1, 0, 0, 'A'};
  std::string bytes(table, sizeof table);
  QDCRC16 check;
  check.Add(bytes.data(), 10);
  bytes[10] = static_cast<char>(check.Value() >> 8);
  bytes[11] = static_cast<char>(check.Value());
  root_.Write(L"..\\lng\\Merdan.en.stc", bytes);

  const std::string strings =
      "<strings><string><id>IDS_00436</id><text>A</text></string></strings>";
  for (const char* query : {"?lng=en", "?lng=xx", "?lng=en?id=IDS_00436?id=IDS_00001"}) {
    EXPECT_NE(Body(std::string("/services/system/languageStrings.xml") + query).find(strings),
              std::string::npos)
        << query;
  }
  EXPECT_EQ(Status("/services/system/languageStrings.xml"), "400");
  root_.Write(L"..\\lng\\Merdan.en.stc", "damaged");
  EXPECT_EQ(Status("/services/system/languageStrings.xml?lng=en"), "404");
}

TEST_F(WebServices, IntroducesTheProgram) {
  configuration_.Root()->SetValue(L"Preferences/StartScreen", L"Plant & more");
  configuration_.Root()->SetValue(L"Preferences/Client/ActiveMenu", L"F");
  configuration_.SetDirty(true);
  setup_.SetProgramName(L"Meridane");
  root_.Write(L"..\\lng\\merdan.lng", "en x English 9\nes x Spanish 10\n");
  root_.Write(L"..\\lng\\Merdan.es.stc", "any");
  const std::string information = Body("/services/system/information.xml");
  for (const char* part :
       {"<systemInformation><name>Meridane</name><version>2.7.2a</version><splash></splash>",
        "<type>30</type><mainScada>Plant &amp; more</mainScada>",
        "<language><id>es</id><name>Español</name><enName>Spanish</enName></language></"
        "languages>"}) {
    EXPECT_NE(information.find(part), information.npos) << part << "\n" << information;
  }
  EXPECT_EQ(information.find("<id>en</id>"), information.npos);
}
