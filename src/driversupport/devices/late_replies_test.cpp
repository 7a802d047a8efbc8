#include "driversupport/devices/common/korvex_testing.h"
#include "driversupport/devices/meters/brannoc.h"
#include "driversupport/devices/meters/energy_meter.h"
#include "driversupport/devices/meters/tamrik.h"
#include "driversupport/devices/meters/wendra.h"
#include "driversupport/variable.h"

namespace {

using Registers = std::map<int, int>;

template <typename Device>
std::string Offered(const Opened<Device>& device) {
  std::string names;
  for (int i = 0; i < device.NVars(); ++i) {
    const auto& variable = *device.Variable(i);
    if (variable.Enabled()) names += WideToUtf8(variable.Name()) + " ";
  }
  return names;
}

// Identifies the instrument once for each request that this takes: in place of its own reply, the
// request gets the late one to another request, of the same length.
template <typename Device>
void ExpectNothingKeptOfALateReply(const Registers& registers) {
  SimulatedModbusUnit instrument(1);
  for (int i = 0; i < 0x4000; ++i) instrument.Set(instrument.kInputRegisters, i, i);
  for (const auto& [at, value] : registers) instrument.Set(instrument.kInputRegisters, at, value);
  for (const int coil : {10000, 10004, 10048}) instrument.Set(instrument.kCoils, coil, 1);

  int requests = 0;
  std::string right;
  for (int late = 0; late <= requests; ++late) {
    std::map<size_t, Bytes> before;  // by their lengths
    requests = 0;
    ScriptedUnit line_end(1, [&](const Bytes& request) {
      const Bytes own = instrument.Answer(request);
      const Bytes other = std::exchange(before[own.size()], own);
      return ++requests == late && !other.empty() ? other : own;
    });
    InstantLine line(line_end);
    Opened<Device> device;
    Configure(device);
    for (int pass = 0; pass < 2; ++pass) {
      while (device.Work(line) == 1) {
      }
    }
    EXPECT_EQ(device.Status(), 1);
    if (late == 0) right = Offered(device);
    EXPECT_EQ(Offered(device), right) << typeid(Device).name() << ", request " << late;
  }
}

}  // namespace

TEST(LateReplies, HideAndAddNoVariables) {
  QDMeridaneSetup setup;
  TemporaryRoot root;
  const auto model = [](uint32_t number, Registers others) {
    others.insert({{10000, number >> 16}, {10001, number & 0xFFFF}});
    return others;
  };
  ExpectNothingKeptOfALateReply<QDDriverDeviceWendra>({{101, 300}, {110, 6}});
  ExpectNothingKeptOfALateReply<QDDriverDeviceTamrik>(model(326'000'001, {}));
  ExpectNothingKeptOfALateReply<QDDriverDeviceBrannoc>(model(1'110'000'001, {{2100, 3}}));
  ExpectNothingKeptOfALateReply<QDDriverDeviceUlvane>(model(4'260'000'001, {{1106, 0}}));
  ExpectNothingKeptOfALateReply<QDDriverDeviceSorvan>(
      model(1'010'000'001, {{1106, 1}, {1117, 0}, {1118, 0}, {1122, 1}}));
}
