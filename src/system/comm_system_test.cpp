#include "system/comm_system.h"

#include "support/driver_types.h"

namespace {

std::vector<std::string> happened;

// Writes down what is asked of it; takes a moment to stop.
class ComputedDriver : public QDDriver {
  RUNTIME_CLASS_OF(ComputedDriver, QDDriver)

  explicit ComputedDriver(const wchar_t* type, const wchar_t* name)
      : QDDriver(0, true), type_(type) {
    SetName(name);
  }
  ~ComputedDriver() override { happened.push_back("delete"); }
  const wchar_t* Class() const override { return type_; }
  bool CanLockDriver(const wchar_t* name) override { return std::wstring_view(Name()) == name; }
  bool Start() override {
    happened.push_back("start");
    polls_left_ = 3;
    return true;
  }
  void Stop() override { happened.push_back("stop"); }
  bool Stopped() override { return polls_left_ == 0 || --polls_left_ == 0; }

 private:
  const wchar_t* const type_;
  int polls_left_ = 0;
};

using Events = std::vector<std::string>;

TEST(QDCommSystem, StartsStopsAndDeletesWhatItOwns) {
  happened.clear();
  QDCommSystem::SetEventLog([](int code) { happened.push_back(std::to_string(code)); });
  {
    QDCommSystem system;
    system.AddVirtualDriver(std::make_unique<ComputedDriver>(L"R$CAL", L"R$CAL_a"));
    system.Stop();  // nothing runs yet
    system.Start();
    EXPECT_TRUE(system.Running());
    system.Stop();
    EXPECT_FALSE(system.Running());
    system.Start();
  }
  EXPECT_EQ(happened, (Events{"16", "start", "stop", "15", "16", "start", "stop", "15", "delete"}));
  QDCommSystem::SetEventLog(nullptr);
}

TEST(QDCommSystem, DeletesNoDriverThatSomebodyHolds) {
  QDCommSystem system;
  system.AddVirtualDriver(std::make_unique<ComputedDriver>(L"R$CAL", L"R$CAL_a"));
  system.AddVirtualDriver(std::make_unique<ComputedDriver>(L"R$EVE", L"R$EVE_b"));
  system.Start();
  happened.clear();
  QDDriver* held = QDDriver::LockDriver(L"R$CAL_a");
  {
    const QDHeldDrivers walked = system.VirtualDrivers();
    system.DeleteVirtualDrivers(driver_type::kVirtualCalculated);
    EXPECT_EQ(system.VirtualDrivers().size(), 1u);
    EXPECT_EQ(QDDriver::LockDriver(L"R$CAL_a"), nullptr);
    EXPECT_STREQ(walked[0]->Name(), L"R$CAL_a");
  }
  EXPECT_EQ(happened, Events{"stop"});
  QDDriver::UnlockDriver(held);
  EXPECT_EQ(happened, (Events{"stop", "delete"}));
  system.Reset();
  EXPECT_TRUE(system.VirtualDrivers().empty());
}

}  // namespace
