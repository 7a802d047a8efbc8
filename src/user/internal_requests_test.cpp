#include "user/internal_requests.h"

#include <gtest/gtest.h>

#include <deque>
#include <future>

#include "user/login_window.h"
#include "user/security_testing.h"
#include "user/user_context.h"
#include "user/user_rights.h"

namespace {

using Manager = QDSecurityManager;

// The test's thread is the window thread. What people would enter is given before; an empty name
// cancels.
class ScriptedWindow : public QDLoginWindow {
 public:
  ScriptedWindow() { SetLoginWindow(this); }
  ~ScriptedWindow() override {
    SetLoginWindow(nullptr);
    UserLoginOut();
  }

  bool AskForLogin(CWnd*, const QDWString&, QDWString& name, QDWString& password) override {
    EXPECT_FALSE(entries.empty());
    if (entries.empty()) return false;
    name = entries.front().first;
    password = entries.front().second;
    entries.pop_front();
    return !name.IsEmpty();
  }
  bool IsWindowThread() const override { return std::this_thread::get_id() == window_thread_; }
  bool PostAuthorizeUser(int type, const wchar_t* name) override {
    const std::lock_guard lock(mutex_);
    posted_.emplace_back(type, name);
    return true;
  }
  void HandleAuthorizeUser() override {
    std::unique_lock lock(mutex_);
    while (!posted_.empty()) {
      const auto [type, name] = posted_.front();
      posted_.pop_front();
      lock.unlock();
      UserContextAuthorized(nullptr, type, name);
      lock.lock();
    }
  }
  // Runs a request on another thread, and the windows meanwhile.
  bool During(const std::function<bool()>& request) {
    auto answer = std::async(std::launch::async, request);
    while (answer.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) {
      HandleAuthorizeUser();
    }
    return answer.get();
  }

  std::deque<std::pair<const wchar_t*, const wchar_t*>> entries;

 private:
  const std::thread::id window_thread_ = std::this_thread::get_id();
  std::mutex mutex_;
  std::deque<std::pair<int, const wchar_t*>> posted_;
};

std::atomic<int> requests = 0;

bool CountAndAnswer(QDTcpSocket& socket, QDHttpRequest& request) {
  ++requests;
  return AnswerByRights(socket, request);
}

struct Program {
  Program() {
    plant.setup.SetHttpServerPort(test.server.Port());
    requests = 0;
  }
  ~Program() { CancelClientManager(nullptr); }

  static bool GetMeter() {
    QDString out;
    return HttpGet(Manager::kDevice, L"Meter", "/device/Meter", out) && out == kSecret;
  }
  static bool PutMeter() { return HttpPut(Manager::kDevice, L"Meter", "/device/Meter", "x", 1); }

  SecuredPlant plant;
  const TestServer test{4, &CountAndAnswer};
  ScriptedWindow window;
};

// Stands for any window; nobody looks into it.
CWnd* SomeWindow() {
  static int window;
  return reinterpret_cast<CWnd*>(&window);
}

}  // namespace

TEST(InternalRequests, AskForALoginAndKeepIt) {
  Program program;
  program.window.entries = {{L"ana", L"wrong"}, {L"ana", L"pw"}};
  EXPECT_TRUE(program.window.During(&Program::GetMeter));
  EXPECT_TRUE(program.window.During(&Program::GetMeter));
  EXPECT_TRUE(program.window.During(&Program::PutMeter));
  EXPECT_STREQ(QDUserContext::Get().Accepted().name, L"ana");
  // The windows know the user too.
  EXPECT_TRUE(CanAccessResources(Manager::kDevice, L"Meter", SomeWindow()));
  EXPECT_TRUE(IsUserAuthentified());
  UserLoginOut();
  EXPECT_FALSE(IsUserAuthentified());
  program.window.entries = {{L"", L""}};
  EXPECT_FALSE(program.window.During(&Program::GetMeter)) << "cancelled";
}

TEST(InternalRequests, GiveUpAfterTwoWrongLogins) {
  Program program;
  program.window.entries = {{L"ana", L"x"}, {L"bob", L"y"}};
  EXPECT_FALSE(program.window.During(&Program::GetMeter));
  EXPECT_TRUE(QDUserContext::Get().Accepted().name.IsEmpty());
}

TEST(InternalRequests, OfTheWindowThreadAskAtOnce) {
  Program program;
  program.window.entries = {{L"ana", L"pw"}};
  EXPECT_TRUE(Program::GetMeter());
}

TEST(InternalRequests, OfTheSystemNeedNoLogin) {
  Program program;
  QDString out;
  EXPECT_TRUE(HttpGet(Manager::kSystem, L"SYSTEM", "/SYSTEM", out));
  EXPECT_STREQ(out, kSecret);
  // Nor does a refusal ask for one.
  EXPECT_FALSE(HttpGet(Manager::kSystem, L"SYSTEM", "/device/Meter", out));
}

TEST(InternalRequests, GoToNoOtherProgramThatHasThePort) {
  Program program;
  program.plant.setup.SetHttpServerListens(false);
  EXPECT_FALSE(Program::GetMeter());
  EXPECT_FALSE(Program::PutMeter());
  EXPECT_EQ(requests, 0);
}

TEST(InternalRequests, RepeatAFailedGetOnce) {
  Program program;
  QDString out = "old";
  EXPECT_FALSE(HttpGet(Manager::kSystem, L"SYSTEM", "/fail", out));
  EXPECT_EQ(requests, 2);
  EXPECT_TRUE(out.IsEmpty());
  EXPECT_FALSE(HttpPut(Manager::kSystem, L"SYSTEM", "/fail", "", 0));
  EXPECT_EQ(requests, 3);
}

TEST(InternalRequests, ToOtherInstallationsAskNobody) {
  Program program;
  const int port = program.test.server.Port();
  QDString out;
  EXPECT_TRUE(HttpGet("localhost", port, "/device/Meter", "ana", "pw", out));
  EXPECT_STREQ(out, kSecret);
  EXPECT_FALSE(HttpGet("localhost", port, "/device/Relay", "ana", "pw", out));
  EXPECT_TRUE(HttpPut("localhost", port, "/device/Meter", "ana", "pw", "x", 1));
  EXPECT_FALSE(HttpPut("localhost", port, "/device/Meter", "ana", "no", "x", 1));
}

TEST(CanAccessResources, AsksUpToThreeTimes) {
  Program program;
  CWnd* const window = SomeWindow();
  EXPECT_FALSE(CanAccessResources(Manager::kDevice, L"Meter", nullptr));
  program.window.entries = {{L"ana", L"x"}, {L"", L""}};
  EXPECT_FALSE(CanAccessResources(Manager::kDevice, L"Meter", window));
  program.window.entries = {{L"ana", L"x"}, {L"ana", L"y"}, {L"foreign", L""}};
  EXPECT_FALSE(CanAccessResources(Manager::kDevice, L"Meter", window));
  program.window.entries = {{L"ana", L"x"}, {L"ana", L"y"}, {L"ana", L"pw"}};
  EXPECT_TRUE(CanAccessResources(Manager::kDevice, L"Meter", window));
  // Another right needs another user.
  program.window.entries = {{L"Ana", L""}};
  EXPECT_TRUE(CanAccessResources(Manager::kReport, L"r", window));
  EnableSecurityManager(false);
  EXPECT_TRUE(CanAccessResources(Manager::kReport, L"none", nullptr));
  EXPECT_FALSE(IsUserAuthentified());
}

TEST(CanAccessResources, ShowsTheLoginThatAnotherThreadWaitsFor) {
  Program program;
  program.window.entries = {{L"ana", L"pw"}};
  auto request = std::async(std::launch::async, &Program::GetMeter);
  // The request holds the login lock once it has asked; this thread then waits for it.
  while (requests < 2) std::this_thread::yield();
  EXPECT_TRUE(CanAccessResources(Manager::kDevice, L"Meter", SomeWindow()));
  EXPECT_TRUE(request.get());
}
