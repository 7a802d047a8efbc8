// All threads of the engine at once: lines, records, alarms and viewers, on a small mixed plant.
// Its worth is mostly what the sanitizers see meanwhile.
#include "core/main_cfg.h"
#include "events/event_server.h"
#include "platform/system/storage/files.h"
#include "scada/scada_server.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/plant_viewers.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"
#include "user/security_manager.h"
#include "web/server_testing.h"

namespace {

constexpr int kLines = 7, kDevicesOnLine = 2, kSavePeriod = 30;

class WholePlant : public testing::Test {
 protected:
  WholePlant() {
    setup_.SetCfgPath(L"C:\\Cfg\\");
    setup_.SetDataPath(L"C:\\Data\\");
    const std::string folder = RootFolder() + "/drive_c/Cfg";
    plant_.WriteDevices(folder, kSavePeriod, 0);
    plant_.WriteFormulas(folder);
    plant_.WriteAlarms(folder);
  }
  ~WholePlant() override { Stop(); }

  // As the program enters run mode, but with viewers who go on asking.
  void Start() {
    ASSERT_TRUE(configuration_.Load(setup_.CfgFile(L"default.xcfg")));
    configuration_.Publish();
    system_.LoadCfg(*configuration_.Node(L"CommSystem"));
    system_.LoadCalculatedVariablesCfg();
    events_.LoadCfg();
    system_.LoadEventsVariablesCfg();
    system_.Start();
    events_.Start();
    QDScadaServer::instance->Start();
  }
  void Stop() {
    QDScadaServer::instance->Stop();
    events_.Stop();
    system_.Reset();
  }

  // How often the answer of a service holds the text.
  int Count(const std::string& service, std::string_view text) const {
    const std::string body = web_.Ask(service).body;
    int count = 0;
    for (size_t at = 0; (at = body.find(text, at)) != body.npos; ++at) ++count;
    return count;
  }
  bool ComeToBeActive(int alarms) const {
    return WaitFor([&] { return Count("events/actived.xml", "<event>") == alarms; });
  }
  void SetVoltages(bool present) {
    for (int device = 0; device < plant_.Devices(); ++device) plant_.SetVoltage(device, present);
  }
  // Tells the lines a time by which a save period passes in a fraction of a second.
  void HurryRecords() {
    constexpr int kSpeed = 100;
    const auto passed = std::chrono::duration_cast<std::chrono::seconds>(
        (std::chrono::steady_clock::now() - begin_) * kSpeed);
    const QDDateTime later =
        QDDateTime::UTC() + QDDateTimeSpan(0, 0, 0, static_cast<int>(passed.count()), 0, 0);
    for (QDDriver* line : system_.ParentDrivers()) line->OneHzCall(later);
  }
  // The parameters for yesterday to tomorrow.
  static std::string TheseDays() {
    const QDDateTimeSpan day(1, 0, 0, 0, 0, 0);
    const QDDateTime begin = QDDateTime::UTC() - day, end = begin + day + day + day;
    return Format("?begin=%02d%02d%04d?end=%02d%02d%04d", begin.Day(), begin.Month(), begin.Year(),
                  end.Day(), end.Month(), end.Year());
  }

  const std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now();
  const TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  MixedPlant plant_{kLines, MixedPlant::AllModels(), kDevicesOnLine};
  QDCommSystem system_;
  QDEventServer events_;
  const ServedWeb web_;
};

TEST_F(WholePlant, StoresAndRaisesAlarmsThroughACutAndAReload) {
  const PlantViewers viewers(plant_, web_.server.server.Port(), std::chrono::milliseconds(500));
  Start();
  SetVoltages(false);
  ASSERT_TRUE(ComeToBeActive(plant_.Devices()));
  plant_.Cut(0);
  SetVoltages(true);
  ASSERT_TRUE(WaitFor([&] { return Count("user/values.xml?var=Line0.STATUS", ">1.0") == 0; }));
  ASSERT_TRUE(WaitFor([&] { return plant_.Mend(0); }));
  ASSERT_TRUE(ComeToBeActive(0));

  Stop();
  Start();
  const int answers = viewers.Answers();
  for (int device = 0; device < plant_.Devices(); ++device) {
    const std::string records =
        "user/records.xml?period=ALL?var=" + MixedPlant::DeviceName(device) + ".VI1" + TheseDays();
    const auto has_stored = [&] {
      HurryRecords();
      return Count(records, "<value>") == 1;
    };
    EXPECT_TRUE(WaitFor(has_stored)) << records;
  }
  EXPECT_TRUE(WaitFor([&] { return viewers.Answers() > answers + 2 * MixedPlant::kScreens; }));
  // More where a busy machine has made a device fall silent.
  EXPECT_GE(Count("events/logger.xml" + TheseDays(), "<disabledDelay>"), plant_.Devices());
}

}  // namespace
