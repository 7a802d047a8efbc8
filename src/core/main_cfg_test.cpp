#include "core/main_cfg.h"

#include <gtest/gtest.h>

#include <condition_variable>
#include <thread>

#include "testing/temporary_root.h"

namespace {

constexpr char kDocument[] =
    "<main><CommSystem>"
    "<Device><Id>1</Id><Name>Line</Name><ChildDevices>"
    "<ChildDevice><Id>11</Id><Name>A</Name></ChildDevice>"
    "<ChildDevice><Id>A?/B</Id><Name>11</Name></ChildDevice></ChildDevices></Device>"
    "<Device><Id>A</Id><Name>11</Name></Device>"
    "</CommSystem></main>";

QDWString IdOf(const XmlNode* node) { return node ? node->Value(L"Id") : L"none"; }

TEST(QDMainCfg, FindsDevicesConnectionByConnection) {
  QDMainCfg cfg;
  EXPECT_EQ(cfg.DeviceNode(L"A"), nullptr);
  ASSERT_TRUE(cfg.Parse(kDocument));
  EXPECT_EQ(&QDMainCfg::Get(), &cfg);
  EXPECT_EQ(IdOf(cfg.DeviceNode(L"Line")), L"1");
  EXPECT_EQ(IdOf(cfg.DeviceNode(L"A")), L"11");   // a device before the later connection
  EXPECT_EQ(IdOf(cfg.DeviceNode(L"11")), L"11");  // ids before names
  EXPECT_EQ(IdOf(cfg.DeviceNode(L"A?/B")), L"A?/B");
  EXPECT_EQ(cfg.DeviceNode(L"a"), nullptr);

  cfg.Publish();
  const QDDeviceNodes nodes(cfg.Snapshot());
  for (const wchar_t* name : {L"Line", L"1", L"A", L"11", L"A?/B", L"a", L""}) {
    EXPECT_EQ(IdOf(nodes.Find(name)), IdOf(cfg.DeviceNode(name))) << WideToUtf8(name);
  }
}

TEST(QDMainCfg, ShowsOtherThreadsOnlyWhatIsPublished) {
  QDMainCfg cfg;
  ASSERT_TRUE(cfg.Parse(kDocument));
  cfg.Publish();
  const auto before = cfg.Snapshot();
  cfg.Root()->SetValue(L"Information/Version", L"2");
  EXPECT_EQ(cfg.Snapshot()->Value(L"Information/Version"), L"");
  cfg.SetDirty(true);
  EXPECT_EQ(cfg.Snapshot()->Value(L"Information/Version"), L"2");
  EXPECT_EQ(before->Value(L"Information/Version"), L"");
  EXPECT_EQ(IdOf(QDMainCfg::DeviceNode(*before, L"Line")), L"1");
  cfg.Reset(L"other.xcfg");
  EXPECT_FALSE(cfg.Snapshot()->IsOK());
  EXPECT_EQ(cfg.FileName(), L"other.xcfg");
}

TEST(QDMainCfg, ChangesNodesInTheWindowThread) {
  QDMainCfg cfg;
  cfg.Create(L"main");
  std::mutex mutex;
  std::condition_variable posted;
  std::function<void()> job;
  QDMainCfg::SetWindowThread([&](std::function<void()> run) {
    const std::lock_guard lock(mutex);
    job = std::move(run);
    posted.notify_one();
  });
  std::atomic<std::thread::id> ran_on;
  std::thread worker([&] {
    EXPECT_TRUE(cfg.Change([&](QDMainCfg& document) {
      ran_on = std::this_thread::get_id();
      document.Root()->SetValue(L"a", L"1");
      return true;
    }));
    EXPECT_EQ(cfg.Snapshot()->Value(L"a"), L"1");
  });
  {
    std::unique_lock lock(mutex);
    posted.wait(lock, [&] { return job != nullptr; });
  }
  job();
  worker.join();
  EXPECT_EQ(ran_on.load(), std::this_thread::get_id());

  QDMainCfg::SetWindowThread(nullptr);
  EXPECT_FALSE(cfg.Change([](QDMainCfg&) { return false; }));
}

TEST(QDMainCfg, SaysThatAChangeCouldNotBeMadeInTime) {
  QDMainCfg cfg;
  std::function<void()> late;
  QDMainCfg::SetWindowThread([&](std::function<void()> run) { late = std::move(run); });
  bool is_changed = false;
  const auto change = [&](QDMainCfg&) { return is_changed = true; };
  EXPECT_THROW(cfg.Change(change), QDMainCfg::Busy);
  late();
  EXPECT_FALSE(is_changed);
  QDMainCfg::SetWindowThread(nullptr);
}

TEST(QDMainCfg, RunsOneDevicesChangeWhileTheWindowThreadWaitsForIt) {
  QDMainCfg cfg;
  int posted = 0;
  QDMainCfg::SetWindowThread([&](const std::function<void()>& run) {
    ++posted;
    run();
  });
  const QDMainCfg::Loan loan(L"Meter");
  const std::pair<const wchar_t*, int> changes[] = {
      {nullptr, 1}, {L"Other", 2}, {L"Meter", 2}, {L"Meter", 3}};
  for (const auto& [device, posted_so_far] : changes) {
    EXPECT_TRUE(cfg.Change([](QDMainCfg&) { return true; }, device));
    EXPECT_EQ(posted, posted_so_far);
  }
  QDMainCfg::SetWindowThread(nullptr);
}

TEST(QDMainCfg, StoresAChangeOfADeviceOrTakesItBack) {
  const TemporaryRoot root;
  const wchar_t* const path = L"C:\\plant\\default.xcfg";
  QDMainCfg cfg;
  ASSERT_TRUE(cfg.Parse(kDocument));
  cfg.SetFileName(path);
  int applied = 0;
  const auto set = [&](const wchar_t* text) {
    return cfg.ChangeDevice(
        L"11", L"A", [&](XmlNode& device) { device.SetValue(L"Input/Text", text); },
        [&](XmlNode& device) {
          EXPECT_NE(root.Read(path).find("<Text>Door</Text>"), std::string::npos);
          applied += device.Value(L"Input/Text") == text;
        });
  };
  EXPECT_TRUE(set(L"Door"));
  std::filesystem::create_directory(NativePath(path) + '~');  // as on a full disk
  EXPECT_THROW(set(L"Gate"), QDMainCfg::NotStored);
  EXPECT_EQ(cfg.DeviceNode(L"A")->Value(L"Input/Text"), L"Door");
  EXPECT_EQ(cfg.Snapshot()->Value(L"CommSystem/Device/ChildDevices/ChildDevice/Input/Text"),
            L"Door");
  EXPECT_EQ(applied, 1);
  EXPECT_NE(root.Read(L"C:\\log.txt").find("set-up of A"), std::string::npos);
  EXPECT_FALSE(cfg.Dirty());
}

}  // namespace
