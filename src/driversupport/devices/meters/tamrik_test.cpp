#include "driversupport/devices/meters/tamrik.h"

#include <future>

#include "driversupport/devices/common/polling_testing.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

class TamrikTest : public testing::Test {
 protected:
  TamrikTest() {
    meter_.FillWithAddresses(1500);
    SetModel(326);
    SetPackedByte(0, 0x02);  // the output is an alarm
    SetPackedByte(6, 1);
    Configure(device_);
  }
  void SetModel(uint32_t model) {
    meter_.unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, model * 1'000'000);
  }
  void SetPackedByte(int place, int value) {
    for (int bit = 0; bit < 8; ++bit) {
      meter_.unit.Set(SimulatedModbusUnit::kCoils, 10000 + place * 8 + bit, value >> bit & 1);
    }
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  PolledInstrument meter_;
  QDDriverDeviceTamrik device_;
};

TEST_F(TamrikTest, ReadsEveryValueFromItsPlace) {
  meter_.unit.Set(SimulatedModbusUnit::kCoils, 0, 1);
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  ExpectReadings(device_, {{L"VI1", 0.1},
                           {L"AI1", 131.075},
                           {L"API1", 262.149},
                           {L"HZI", 39322.3},
                           {L"AE", 524.297},
                           {L"PAE", 655.371},
                           {L"VMX1", 629155.3},
                           {L"HZMX", 668477.5},
                           {L"DO1", 1}});
}

TEST_F(TamrikTest, KnowsItsModelAndWhetherItHasAnOutput) {
  struct {
    uint32_t model;
    int model_byte, output_modes;
    int status;
    bool has_output;
  } cases[] = {
      {325, 1, 0x02, 66, true}, {326, 2, 0x02, 66, true}, {326, 1, 0x40, 1, false},
      {326, 1, 0x12, 1, true},  {326, 1, 0x30, 1, true},  {3260, 1, 0x02, 1, true},
  };
  for (const auto& c : cases) {
    SetModel(c.model);
    SetPackedByte(6, c.model_byte);
    SetPackedByte(0, c.output_modes);
    device_.Start();
    meter_.Pass(device_);
    EXPECT_EQ(device_.Status(), c.status) << c.model;
    if (c.status != 1) continue;
    unsigned index = 0;
    EXPECT_EQ(device_.LockVariable(L"DO1", index), c.has_output) << c.output_modes;
    EXPECT_EQ(device_.Flags(), c.has_output ? 0x7Fu : 0x77u);
  }
}

TEST_F(TamrikTest, AsksOnceAPassWhileTheMeterIsMute) {
  meter_.Pass(device_);
  meter_.unit.Misbehave(SimulatedUnit::kException, 4);
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), 34);
  EXPECT_FALSE(device_.HasValue(0));
  const int before = meter_.unit.Requests();
  meter_.Pass(device_);
  EXPECT_EQ(meter_.unit.Requests(), before + 1);
  meter_.unit.Misbehave(SimulatedUnit::kHealthy);
  meter_.Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  EXPECT_TRUE(device_.HasValue(0));
}

TEST_F(TamrikTest, HasTheOthersOfItsLineIdentifiedOnceItWasExchanged) {
  const auto set_number = [this](uint32_t number) {
    meter_.unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 326'000'000 + number);
  };
  set_number(1);
  meter_.Pass(device_);
  QDDriverDeviceTamrik other;
  Configure(other);
  meter_.Pass(other);
  meter_.unit.Misbehave(SimulatedUnit::kException, 4);
  meter_.Pass(device_);
  meter_.unit.Misbehave(SimulatedUnit::kHealthy);
  set_number(2);
  meter_.Pass(device_);
  meter_.Pass(other);
  EXPECT_EQ(other.SerialNumber(), 326'000'002u);
}

TEST_F(TamrikTest, TellsItsNumberBeforeItsNextValuesOnceItsLineWasSilent) {
  const auto requests = [this] {
    const int before = meter_.unit.Requests();
    meter_.Pass(device_);
    return meter_.unit.Requests() - before;
  };
  meter_.connection.patience = std::chrono::hours(1);
  for (const bool another_was_given_up : {false, true}) {
    const auto exchange = [&](uint32_t number) {
      meter_.unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 326'000'000 + number);
      const auto now = Silence::Time::clock::now();
      another_was_given_up ? meter_.connection.NoteSilence(now)
                           : meter_.connection.NoteAnswer(now - std::chrono::seconds(5));
    };
    exchange(1);
    requests();
    const int usual = requests();
    exchange(1);
    EXPECT_EQ(requests(), usual + 1) << another_was_given_up;
    EXPECT_EQ(requests(), usual) << another_was_given_up;
    exchange(2);
    requests();
    EXPECT_EQ(device_.SerialNumber(), 326'000'002u) << another_was_given_up;
  }
}

TEST_F(TamrikTest, TellsItsNumberBeforeACounterThatHasJumpedIsTaken) {
  constexpr uint32_t kOne = 326'000'001, kOther = 326'000'002;
  const auto requests = [this](uint32_t number, int energy) {
    meter_.unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, number);
    meter_.unit.Set32(SimulatedModbusUnit::kInputRegisters, 8, energy);
    const int before = meter_.unit.Requests();
    meter_.Pass(device_);
    ExpectReadings(device_, {{L"AE", energy / 1000.0}});
    return meter_.unit.Requests() - before;
  };
  requests(kOne, 5'000'000);
  const int usual = requests(kOne, 5'000'000);
  EXPECT_EQ(requests(kOne, 5'000'300), usual + 1) << "its load begins";
  EXPECT_EQ(requests(kOne, 5'000'900), usual) << "it counts";
  requests(kOther, 5'004'000);
  EXPECT_EQ(device_.SerialNumber(), kOther) << "0.06 % apart";
  requests(kOne, 5'001'000);
  EXPECT_EQ(requests(kOne, 5'100'000), usual + 1) << "it was set";
  for (const int energy : {5'200'000, 4'000'000}) {
    requests(kOther, energy);
    EXPECT_EQ(device_.SerialNumber(), kOther);
    requests(kOne, 5'100'000);
    EXPECT_EQ(device_.SerialNumber(), kOne);
  }
  EXPECT_EQ(requests(0, 0), usual + 1) << "its gateway answers for it";
  EXPECT_EQ(requests(0, 0), usual);
  requests(kOther, 5'100'000);
  EXPECT_EQ(device_.SerialNumber(), kOther);
}

TEST_F(TamrikTest, ResetsTheMaximaBeforeItReadsThemAgain) {
  meter_.Pass(device_);
  // After the reset the meter has no maxima for a while.
  meter_.unit.Set32(SimulatedModbusUnit::kInputRegisters, 96, 0x80000001);
  EXPECT_TRUE(device_.ResetVariableValue(4));
  meter_.unit.Set(SimulatedModbusUnit::kCoils, 0, 1);
  meter_.unit.Set32(SimulatedModbusUnit::kInputRegisters, 4, -2411);  // the wrong way round
  meter_.Pass(device_);
  EXPECT_TRUE(meter_.Coil(2102));
  EXPECT_FALSE(device_.HasValue(4));
  ExpectReadings(device_, {{L"DO1", 1}, {L"API1", 0}});  // the pass went on
  meter_.unit.Set32(SimulatedModbusUnit::kInputRegisters, 96, 2305);
  meter_.Pass(device_);
  ExpectReadings(device_, {{L"VMX1", 230.5}});
}

TEST_F(TamrikTest, ForgetsMaximaThatComeDuringAReset) {
  class Meter : public QDDriverDeviceTamrik {
   public:
    uint32_t ResetsOf(unsigned index) const override {
      if (meanwhile) meanwhile();
      return QDDriverDeviceTamrik::ResetsOf(index);
    }
    std::function<void()> meanwhile;
  } device;
  Configure(device);
  meter_.Pass(device);
  device.Work(meter_.connection);  // the next block is that of the maxima
  std::future<int> polling;
  device.meanwhile = [&] {
    polling = std::async(std::launch::async, [&] { return device.Work(meter_.connection); });
    polling.wait_for(std::chrono::milliseconds(200));
  };
  EXPECT_TRUE(device.ResetVariableValue(4));
  polling.get();
  EXPECT_FALSE(device.HasValue(4));
}

TEST_F(TamrikTest, ForcesItsOutput) {
  meter_.Pass(device_);
  unsigned index = 0;
  ASSERT_TRUE(device_.LockVariable(L"DO1", index));
  QDValue on;
  on.SetNumeric(1);
  EXPECT_TRUE(device_.SetValue(index, on));
  meter_.unit.Misbehave(SimulatedUnit::kException, 4, 1);
  device_.Work(meter_.connection);
  meter_.unit.Set(SimulatedModbusUnit::kCoils, 1, 0);  // as if it had refused
  meter_.Pass(device_);
  EXPECT_TRUE(meter_.Coil(1)) << "tried again";
}

TEST_F(TamrikTest, ReadsAndWritesItsSetUp) {
  meter_.Pass(device_);
  std::atomic<bool> polls{true};
  std::thread polling([&] {
    while (polls) device_.Work(meter_.connection);
  });
  QDDriverDeviceTamrik::CDeviceCfg cfg;
  EXPECT_TRUE(device_.GetDeviceCfg(cfg));
  EXPECT_STREQ(cfg.Id(), L"Line 1");
  EXPECT_TRUE(cfg.IsAlarm());
  EXPECT_EQ(cfg.AlarmMax(), 1150 * 65536 + 1151);
  EXPECT_EQ(cfg.AlarmDelay(), 1154);
  EXPECT_EQ(cfg.AlarmCode(), 1155 >> 8);

  cfg.SetAlarmMin(-2);
  cfg.SetAlarmCode(7);
  EXPECT_TRUE(device_.SetDeviceCfg(cfg));
  polls = false;
  polling.join();
  const auto written = [this](int address) {
    return meter_.unit.Get(SimulatedModbusUnit::kHoldingRegisters, address);
  };
  EXPECT_EQ(written(1150), 1150);
  EXPECT_EQ(written(1152), 0xFFFF);
  EXPECT_EQ(written(1153), 0xFFFE);
  EXPECT_EQ(written(1155), 0x0700);
  EXPECT_TRUE(meter_.Coil(2000));
}

TEST_F(TamrikTest, StoresNothingBetweenARestartOfItsValuesAndTheNextWholeCycle) {
  meter_.Pass(device_);
  unsigned energy = 0;
  ASSERT_TRUE(device_.LockVariable(L"AE", energy));
  auto restarted = std::async(std::launch::async, [this] { return device_.RestartValues(); });
  while (device_.HasValue(energy)) device_.Work(meter_.connection);
  EXPECT_TRUE(restarted.get());
  EXPECT_EQ(device_.Status(), 1);

  const auto stores_in = [this](int hours) {
    device_.DoOneHzCall(QDDateTime::UTC() + QDDateTimeSpan(0, hours, 0, 0, 0, 0));
    return !FindFiles(L"C:\\data\\*").empty();
  };
  EXPECT_FALSE(stores_in(1));
  meter_.Pass(device_);
  EXPECT_TRUE(stores_in(2));
}

TEST_F(TamrikTest, ChangesItsLine) {
  meter_.Set(1001, 2 << 8);  // 4800
  struct {
    int station, baud;
    bool done;
    int number, rate;  // written; -1: nothing
  } cases[] = {{0, 0, true, -1, -1},
               {0, 4800, true, -1, -1},
               {0, 19200, false, -1, -1},
               {5, 0, true, 5, 2 << 8},
               {0, 9600, true, 1, 3 << 8}};
  for (const auto& c : cases) {
    const auto register_value = [&](int address) {
      return meter_.unit.Get(SimulatedModbusUnit::kHoldingRegisters, address);
    };
    meter_.unit.Set(SimulatedModbusUnit::kHoldingRegisters, 1000, -1);
    EXPECT_EQ(device_.SetupDeviceCommunications(meter_.connection, c.station, c.baud), c.done);
    EXPECT_EQ(register_value(1000), c.number & 0xFFFF);
    EXPECT_EQ(c.number < 0 ? -1 : register_value(1001), c.rate);
  }
}

}  // namespace
