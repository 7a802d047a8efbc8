#include <future>

#include "platform/system/threads.h"
#include "systemevents/system_event_file.h"
#include "systemevents/system_events_server.h"
#include "web/plant_testing.h"

TEST(AStranger, HasNoBodyParsed) {
  WebPlant plant;
  plant.Secure();
  for (const char* path : {"values/resetValues.xml", "devices/forceVariables.xml?id=2",
                           "devices/writeSetup.xml?id=2"}) {
    EXPECT_EQ(plant.Ask(path, "no document").status, 401) << path;
    EXPECT_EQ(plant.Ask(path, "no document", "owner").status, 400) << path;
  }
}

TEST(AStranger, ShowsInTheDiaryButCannotFillIt) {
  QDSystemEventsServer diary;
  XmlDocument preferences;
  ASSERT_TRUE(preferences.Parse("<p><SaveSystemEvents>T</SaveSystemEvents></p>"));
  diary.loadCfg(preferences.Root());
  WebPlant plant;
  plant.Secure();
  constexpr int kNoted = QDSystemEventsServer::kStrangersAMinute;
  const std::string long_name(1000, 'x');
  std::vector<std::future<WebPlant::Answer>> flood;
  for (int i = 0; i < kNoted; ++i) {
    // Each is refused twice: without a login, and with a wrong one.
    flood.push_back(std::async(std::launch::async, [&] {
      return plant.Ask("devices/varsViewer.xml?id=" + long_name, "", long_name.c_str());
    }));
  }
  for (auto& answer : flood) EXPECT_EQ(answer.get().status, 401);
  EXPECT_EQ(plant.Ask("devices/varsViewer.xml?id=2", "", "stranger").status, 401);

  QDWString path;
  QDSystemEventFile file;
  ASSERT_TRUE(file.Open(diary.systemEventFileName(path, QDDateTime::UTC()), true));
  EXPECT_EQ(file.NRecords(), kNoted + 1) << "a user's refusal is noted all the same";
  uintmax_t bytes = 0;
  const std::filesystem::path folder = std::filesystem::path(NativePath(path)).parent_path();
  for (const auto& entry : std::filesystem::directory_iterator(folder)) bytes += entry.file_size();
  EXPECT_LT(bytes, 4000u);
  EXPECT_TRUE(diary.AdmitStranger(GetTickCount() + 60000));
}
