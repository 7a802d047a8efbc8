#include "user/http_rights.h"

#include <gtest/gtest.h>

#include <future>

#include "remote/http_client.h"
#include "tools/crc16.h"
#include "user/security_testing.h"
#include "user/wrong_logins.h"

namespace {

using Manager = QDSecurityManager;

std::string Refusal(const std::string& of) {
  return "<HTML>Acess to resource " + of + ".</HTML>\n";
}

// The digest headers with which a request was granted or refused, as they go over the line.
struct Login {
  QDHttpAuthorization authorization;
  QDString header;

  Login(const TestServer& test, const char* user_agent, const char* target) {
    const std::string head =
        RunClient("curl -si -A '" + std::string(user_agent) + "' " + test.Url("/device/Meter"));
    const size_t challenge = head.find("Digest realm");
    authorization.Parse(head.substr(challenge, head.find("\r\n", challenge) - challenge).c_str());
    authorization.SetMethod(QDHttpRequest::kGet);
    authorization.UpdateDigest(target, nullptr, "ana", "pw");
    authorization.DigestOutput(header);
  }
};

}  // namespace

TEST(CanAccessResourcesFromHttp, AnswersCurlByRights) {
  const SecuredPlant plant;
  const TestServer test(4, &AnswerByRights);
  const struct {
    const char* options;
    const char* path;
    int status;
    std::string body;
  } cases[] = {
      {"--digest -u ana:pw", "/device/Meter", 200, kSecret},
      {"--digest -u ana:pw", "/a%20b/Meter", 200, kSecret},
      {"--digest -u ana:pw", "/device/Relay", 401, Refusal("Relay not granted to user 'ana'")},
      {"--digest -u ana:no", "/device/Meter", 401, Refusal("Meter not granted to user 'ana'")},
      {"--digest -u bob:pw", "/device/Meter", 401, Refusal("Meter not granted to user 'bob'")},
      {"--digest -u foreign:", "/device/Meter", 401,
       Refusal("Meter not granted to user 'foreign'")},
      {"--basic -u ana:pw", "/device/Meter", 401, Refusal("Meter not granted to user 'ana'")},
      {"", "/device/Meter", 401, Refusal("Meter not granted")},
      {"", "/applet/Meter", 203, Refusal("Meter not granted")},
      {"", "/device/%3Cscript%3E", 401, Refusal("&lt;script&gt; not granted")},
      {"--anyauth -u ana:pw -H 'Expect:' -T /etc/hostname", "/device/Meter", 204, ""},
  };
  for (const auto& c : cases) {
    const std::string command = std::string("curl -s -w '%{http_code}' ") + c.options;
    EXPECT_EQ(RunClient(command + " '" + test.Url(c.path) + "'"), c.body + std::to_string(c.status))
        << c.options << " " << c.path;
  }
}

TEST(CanAccessResourcesFromHttp, ALoginServesOneTargetAndOneProgram) {
  const SecuredPlant plant;
  const TestServer test(4, &AnswerByRights);
  Login login(test, "viewer", "/device/Meter");
  const auto ask = [&](const std::string& agent, const char* path, const std::string& header) {
    const std::string head =
        RunClient("curl -si -A " + agent + " -H '" + header + "' '" + test.Url(path) + "'");
    return head.substr(9, 3) + (head.find("stale=true") != head.npos ? " stale" : "");
  };
  const std::string header = login.header.Text();
  EXPECT_EQ(ask("viewer", "/device/Meter", header), "200");
  EXPECT_EQ(ask("viewer", "/device/Meter?x", header), "401") << "overheard, for another target";
  EXPECT_EQ(ask("other", "/device/Meter", header), "401 stale");

  // A nonce of the past, of the future, and one that nobody has made.
  const std::string nonce = login.authorization.Nonce().Text();
  // Its sum can be computed, the digits behind it cannot.
  const uint32_t earlier = std::stoul(nonce.substr(0, 8), nullptr, 16) - 1;
  const uint32_t summed[] = {earlier, Manager::Get().FirstServerValue(),
                             Manager::Get().SecondServerValue()};
  QDCRC16 sum;
  sum.Add(summed, sizeof summed);
  for (const std::string& changed :
       {Format("%08X%04X", earlier, sum.Value()) + nonce.substr(12), "00000000" + nonce.substr(8),
        "7FFFFFFF" + nonce.substr(8), nonce.substr(0, 8) + "0000", std::string("x"),
        std::string()}) {
    QDHttpAuthorization forged = login.authorization;
    forged.Parse(("Digest nonce=\"" + changed + "\"").c_str());
    forged.UpdateDigest("/device/Meter", nullptr, "ana", "pw");
    QDString line;
    forged.DigestOutput(line);
    EXPECT_EQ(ask("viewer", "/device/Meter", line.Text()), "401 stale") << changed;
  }
}

TEST(CanAccessResourcesFromHttp, AnOverheardLoginChangesNothing) {
  const SecuredPlant plant;
  const TestServer test(4, &AnswerByRights);
  Login login(test, "viewer", "/device/Meter");
  const auto ask = [&](const std::string& options) {
    const std::string head =
        RunClient("curl -si -A viewer -H '" + std::string(login.header.Text()) + "' " + options +
                  " " + test.Url("/device/Meter"));
    return head.substr(9, 3) + (head.find("stale=true") != head.npos ? " stale" : "");
  };
  EXPECT_EQ(ask("") + ask(""), "200200") << "who only reads may repeat it";
  login.authorization.SetMethod(QDHttpRequest::kPut);
  for (int count = 0; count < 2; ++count) {
    login.authorization.UpdateDigest("/device/Meter", nullptr, "ana", "pw");
    login.authorization.DigestOutput(login.header);
    EXPECT_EQ(ask("-X PUT -d on"), "204");
    EXPECT_EQ(ask("-X PUT -d off"), "401 stale");
  }
}

TEST(CanAccessResourcesFromHttp, RefusesWrongLoginsOneAfterTheOther) {
  const SecuredPlant plant;
  const TestServer test(4, &AnswerByRights);
  constexpr int kGuesses = 8;
  const auto begin = WrongLogins::Clock::now();
  std::vector<std::future<int>> guesses;
  for (int i = 0; i < kGuesses; ++i) {
    guesses.push_back(std::async(std::launch::async, [&test] {
      return QDHttpClient().Get("127.0.0.1", test.server.Port(), "/device/Meter", "ana", "no");
    }));
  }
  for (std::future<int>& guess : guesses) EXPECT_EQ(guess.get(), 401);
  EXPECT_GE(WrongLogins::Clock::now() - begin, kGuesses * WrongLogins::kRefusal);
}

TEST(CanAccessResourcesFromHttp, OurClientLogsInWithBothKindsOfProtection) {
  const SecuredPlant plant;
  const TestServer test(4, &AnswerByRights);
  QDHttpClient client;
  const int port = test.server.Port();
  const std::string body(10000, 'x');
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(client.Put("127.0.0.1", port, "/a \"b\"/Meter", body.data(), 10000, "ana", "pw"),
              204);
    while (client.Read() >= 0) continue;
    EXPECT_EQ(client.Get("127.0.0.1", port, "/device/Meter", "ana", "pw"), 200);
    while (client.Read() >= 0) continue;
  }
  EXPECT_EQ(client.Get("127.0.0.1", port, "/device/Meter", "ana", "no"), 401);
}

TEST(CanAccessResourcesFromHttp, FreesTheBodyOfWhoHasNoLogin) {
  const SecuredPlant plant;
  QDHttpRequest request;
  QDTcpSocket none;
  QDHttpResponse response(&none);
  request.Body().assign(QDHttpRequest::kLongestBody, 'x');
  EXPECT_FALSE(CanAccessResourcesFromHttp(Manager::kDevice, L"Meter", request, response, false));
  EXPECT_LT(request.Body().capacity(), 100u);
}

TEST(CanAccessResourcesFromHttp, WantsEveryRightOfAList) {
  const SecuredPlant plant;
  QDHttpRequest request;
  QDTcpSocket none;
  QDHttpResponse response(&none);
  const Manager::QDResource both[] = {{Manager::kDevice, L"Meter"}, {Manager::kDevice, L"Relay"}};
  EXPECT_FALSE(CanAccessResourcesFromHttp(both, request, response, false));
  Manager::Get().SetEnabled(false);
  EXPECT_TRUE(CanAccessResourcesFromHttp(both, request, response, false));
  EXPECT_FALSE(QDSecurityManagerEnabled());
}
