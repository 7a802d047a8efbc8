#include "driversupport/driver.h"

#include <gtest/gtest.h>

#include <future>
#include <string>

#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "testing/idle_driver.h"

namespace {

// A driver that tells when it is freed.
class TestDriver : public IdleDriver {
 public:
  explicit TestDriver(const wchar_t* name, const wchar_t* type = L"Tamrik", bool is_virtual = false)
      : IdleDriver(3, is_virtual), type_(type) {
    const auto add = [this](int index, const wchar_t* variable) {
      SetVariable(index, std::make_unique<COutputVariable>(variable, nullptr, kSampleLast, 0, 0, 0,
                                                           kNotStored, uint16_t{0}, 2u));
      Variable(index)->SetValue(index + 1);
    };
    add(0, L"VI1");
    add(1, L"VDTTM");
    add(2, L"STATUS");
    ++alive;
    SetName(name);
    SetId((std::wstring(L"id-") + name).c_str());
  }
  ~TestDriver() override { --alive; }

  const wchar_t* Class() const override { return type_; }
  bool CanLockDriver(const wchar_t* name) override {
    return std::wstring_view(name).starts_with(L"R$SYS");
  }

  static inline std::atomic<int> alive{0};

 private:
  const wchar_t* type_;
};

TEST(DriverRegistry, FindsTheFirstDriverOfAnIdOrName) {
  TestDriver system(L"R$SYSTEM", L"R$SYS", true);
  TestDriver first(L"Boiler");
  TestDriver second(L"id-Boiler");  // named like the other's id
  TestDriver reserved(L"R$SYSTEM-like");
  struct {
    const wchar_t* name;
    QDDriver* found;
  } cases[] = {
      {L"Boiler", &first},
      {L"id-Boiler", &first},
      {L"id-id-Boiler", &second},
      {L"boiler", nullptr},
      {L"R$SYS", &system},
      {L"R$SYSTEM-like", &system},
      {L"R$CAL_Costs", nullptr},
      {L"id-R$SYSTEM", &system},
      {L"", nullptr},
      {L"DefaultName", nullptr},
      {L"id-R$SYSTEM-like", &reserved},
  };
  for (const auto& c : cases) {
    QDDriver* found = QDDriver::LockDriver(c.name);
    EXPECT_EQ(found, c.found) << std::string(c.name, c.name + std::wcslen(c.name));
    if (found) QDDriver::UnlockDriver(found);
    EXPECT_FALSE(first.Locked());
  }
  first.SetName(L"Pump");
  EXPECT_EQ(QDDriver::LockDriver(L"Boiler"), nullptr);

  // A text that was both its id and its name stays the one when it is no longer the other.
  first.SetId(L"Pump");
  first.SetId(L"id-Pump");
  const LockedDriver pump(L"Pump");
  EXPECT_TRUE(pump && &*pump == &first);
}

TEST(DriverRegistry, FreesADeletedDriverWhenNobodyHoldsIt) {
  const int before = TestDriver::alive;
  auto* driver = new TestDriver(L"Held");
  QDDriverVariable handle(L"Held.VI1");
  ASSERT_TRUE(handle.Lock());
  {
    QDDriverVariable second;
    second = handle;  // a hold of its own
    handle.Unlock();

    QDDriver::DeleteDriver(driver);
    EXPECT_EQ(QDDriver::LockDriver(L"Held"), nullptr);
    EXPECT_EQ(TestDriver::alive, before + 1);
    EXPECT_TRUE(second.HasValue());
  }
  EXPECT_EQ(TestDriver::alive, before);
  QDDriver::DeleteDriver(new TestDriver(L"Free"));
  EXPECT_EQ(TestDriver::alive, before);
}

TEST(DriverRegistry, StandsSixteenThreadsWhileDriversComeAndGo) {
  constexpr int kThreads = 16, kRounds = 300, kNames = 8;
  std::atomic<int> running{kThreads};
  const auto name = [](int i) { return L"Device " + std::to_wstring(i % kNames); };
  std::vector<QDDriver*> drivers;
  for (int i = 0; i < kNames; ++i) drivers.push_back(new TestDriver(name(i).c_str()));
  std::vector<std::thread> threads;
  std::atomic<int> reads{0};
  for (int t = 0; t < kThreads; ++t) {
    threads.emplace_back([&, t] {
      QDValue value;
      for (int i = 0; i < kRounds; ++i) {
        QDDriverVariable variable((name(i + t) + L".VI1").c_str());
        if (!variable.Lock()) continue;
        value.SetNumeric(i);
        variable.SetValue(value);
        if (variable.ReadValue(value) && value.Numeric() == 1) ++reads;
        tagSVariableInfo info;
        variable.Info(info);
      }
      --running;
    });
  }
  for (int i = 0; running > 0; ++i) {
    QDDriver::DeleteDriver(drivers[i % kNames]);
    drivers[i % kNames] = new TestDriver(name(i).c_str());
  }
  for (std::thread& thread : threads) thread.join();
  for (QDDriver* driver : drivers) QDDriver::DeleteDriver(driver);
  EXPECT_GT(reads, 0);
}

TEST(QDDriver, LosesItsValuesWithTheInstrument) {
  struct {
    const wchar_t* type;
    int status;
    bool keeps;
  } cases[] = {
      {L"Tamrik", 34, false}, {L"Tamrik", 18, true}, {L"IPCAM", 34, true}, {L"ipcam", 34, false}};
  for (const auto& c : cases) {
    TestDriver driver(L"Meter", c.type);
    EXPECT_TRUE(driver.SetStatus(c.status));
    EXPECT_EQ(driver.Status(), c.status);
    EXPECT_EQ(driver.HasValue(0), c.keeps) << c.status;
    EXPECT_TRUE(driver.HasValue(1)) << "VDTTM stays";
  }
}

// Two devices whose values depend on each other's status would wait for ever.
TEST(QDDriver, IsReadWhileItsLockIsHeld) {
  struct BusyDriver : TestDriver {
    using TestDriver::mutex_;
    using TestDriver::TestDriver;
  } driver(L"Meter");
  CSingleLock lock(&driver.mutex_, TRUE);
  std::future<int> status = std::async(std::launch::async, [&driver] {
    QDValue value;
    return driver.HasValue(0) && driver.ReadValue(0, value) ? driver.Status() : -1;
  });
  EXPECT_EQ(status.wait_for(std::chrono::seconds(20)), std::future_status::ready);
  lock.Unlock();
  EXPECT_EQ(status.get(), 3);
}

TEST(QDDriver, KeepsItsStatusWhenItsValuesBeginAnew) {
  TestDriver driver(L"Meter");
  driver.ResetVariablesValue();
  QDValue value;
  EXPECT_FALSE(driver.HasValue(0));
  EXPECT_TRUE(driver.ReadValue(2, value));
  EXPECT_EQ(value.Numeric(), 3);
}

TEST(QDDriver, AnswersFalseToUnknownVariables) {
  TestDriver driver(L"Meter");
  QDValue value;
  unsigned index = 0;
  EXPECT_FALSE(driver.Value(3, value));
  EXPECT_FALSE(driver.HasValue(~0u));
  EXPECT_FALSE(driver.ResetVariableValue(3));
  EXPECT_FALSE(driver.LockVariable(L"vi1", index));
  ASSERT_TRUE(driver.LockVariable(L"VDTTM", index));
  EXPECT_EQ(index, 1u);
  driver.Variable(1)->Disable();
  EXPECT_FALSE(driver.LockVariable(L"VDTTM", index));

  std::wstring names;
  for (auto i = driver.VariableNamesBegin(); i != QDDriver::VariableNamesEnd(); ++i) {
    names += i.Name();
    names += ' ';
  }
  EXPECT_EQ(names, L"VI1 VDTTM STATUS ");
}

TEST(QDDriver, DescribesItselfToTheWebClient) {
  QDMeridaneSetup setup;
  TestDriver driver(L"R$CAL_Costs & more", L"R$CAL", true);
  QDString xml;
  driver.DeviceInfoXml(xml);
  EXPECT_STREQ(xml,
               "<id>R$CAL_Costs &amp; more</id><name>Costs &amp; more</name>"
               "<description></description><type>R$CAL</type>"
               "<typeDescription></typeDescription>");
}

TEST(VariableNames, SplitAndJoin) {
  struct {
    const wchar_t *name, *filter, *parameter, *device, *variable;
  } cases[] = {
      {L"Line 1.VI1", L"", L"", L"Line 1", L"VI1"},
      {L"Line 1.A.B", L"", L"", L"Line 1", L"A.B"},
      {L"Day.XDCT@Peak:Line 1.AE", L"Day.XDCT", L"Peak", L"Line 1", L"AE"},
      {L"a:b@c@d:M.AE", L"a:b@c", L"d", L"M", L"AE"},
      {L"Day.XDCT:M.AE", L"Day.XDCT", L"", L"M", L"AE"},
  };
  for (const auto& c : cases) {
    QDWString filter, parameter, device, variable;
    SplitFilterDriverVariable(c.name, filter, parameter, device, variable);
    EXPECT_STREQ(filter, c.filter);
    EXPECT_STREQ(parameter, c.parameter);
    EXPECT_STREQ(device, c.device);
    EXPECT_STREQ(variable, c.variable);
    EXPECT_STREQ(JoinFilterDriverVariable(filter, parameter, device, variable), c.name);
  }
  QDWString device, variable;
  SplitDriverVariable(L"VI1", device, variable);
  EXPECT_TRUE(device.IsEmpty());
  EXPECT_STREQ(variable, L"VI1");
}

TEST(VariableNames, KnowThePrefixesOfVirtualDrivers) {
  struct {
    const wchar_t *name, *prefix, *rest;
  } cases[] = {{L"R$CAL_Costs", L"R$CAL", L"Costs"},
               {L"R$PKC_", L"R$PKC", L""},
               {L"R$EVE", L"R$EVE", L""},
               {L"R$SYS", L"", L""},
               {L"Line 1", L"", L"Line 1"}};
  for (const auto& c : cases) {
    QDWString prefix, rest;
    SplitDriverName(c.name, prefix, rest);
    EXPECT_STREQ(prefix, c.prefix);
    EXPECT_STREQ(rest, c.rest);
  }
}

TEST(QDDriverVariable, BindsOnlyWhatExists) {
  QDMeridaneSetup setup;
  TestDriver driver(L"Meter");
  struct {
    const wchar_t* name;
    bool bound;
  } cases[] = {{L"Meter.VI1", true},
               {L"id-Meter.VI1", true},
               {L"Meter.VI2", false},
               {L"Other.VI1", false},
               {L"VI1", false},
               {L".VI1", false},
               {L"Nowhere.XDCT@Peak:Meter.VI1", false}};
  for (const auto& c : cases) {
    QDDriverVariable variable(c.name);
    EXPECT_EQ(variable.Lock(), c.bound);
    EXPECT_EQ(driver.Locked(), c.bound);
    QDWString text;
    EXPECT_STREQ(variable.Format(text), c.bound ? L"1" : L"#");
  }
  EXPECT_FALSE(driver.Locked());
}

TEST(DriverTypes, AllowWhatTheirRowSays) {
  EXPECT_EQ(QDDriver::MaxStNum(L"Cadwel"), 65535);
  EXPECT_EQ(QDDriver::MaxStNum(L"FalkoTCP"), 1);
  EXPECT_EQ(QDDriver::MaxStNum(L"arvel"), 0);
  EXPECT_FALSE(QDDriver::CanSelected(L"Quarnel"));
  EXPECT_TRUE(QDDriver::HasConfig(L"Quarnel"));
  EXPECT_TRUE(QDDriver::CanAuthentifiedForced(L"Dovrin"));
  EXPECT_FALSE(QDDriver::CanAuthentifiedConfig(L"Dovrin"));
}

TEST(DriverTypes, ListTheirChildrenAndConnections) {
  struct {
    const wchar_t *type, *child, *later_child, *other;
  } cases[] = {{L"COM_RS", L"Pelmar", L"Jandoral", L"ArvelTCP"},
               {L"COM_UDP", L"Pelmar", L"Brannoc", L"Jandoral"},
               {L"COM_MBTCP", L"Pelmar", L"Brannoc", L"Hadrel"},
               {L"COM_PARKING", L"Harrow", L"Cadwel", L"Talvery"},
               {L"Xarel", L"Ostrak", L"Brannoc", L"Wendra"},
               {L"Zephan", L"Ostrak", L"Brannoc", L"Wendra"},
               {L"Elmara", L"Pelmar", L"Brannoc", L"Hadrel"}};
  for (const auto& c : cases) {
    std::vector<QDWString> list;
    EXPECT_TRUE(QDDriver::CanHasChilds(c.type, L"", list));
    const auto first = std::find(list.begin(), list.end(), c.child);
    EXPECT_NE(std::find(first, list.end(), c.later_child), list.end()) << WideToUtf8(c.type);
    EXPECT_EQ(std::count(list.begin(), list.end(), c.other), 0) << WideToUtf8(c.type);
    for (const QDWString& child : list) EXPECT_TRUE(QDDriver::CanSelected(child));
  }
  std::vector<QDWString> list{L"kept"};
  EXPECT_FALSE(QDDriver::CanHasChilds(L"COM_TCP", L"", list));
  EXPECT_FALSE(QDDriver::HasConnection(L"Arvel", list));
  EXPECT_EQ(list.size(), 1u);
  EXPECT_TRUE(QDDriver::HasConnection(L"Zephan", list));
  EXPECT_STREQ(list.back(), L"ModbusTCP");
}

}  // namespace
