#include <sstream>

#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/devices/meters/tamrik.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

// The bytes that a page of the guide shows: those at the beginning of the lines of its examples.
std::string ShownBytes(const std::string& page) {
  std::string bytes;
  std::ifstream file(page);
  for (std::string line; std::getline(file, line);) {
    if (!line.starts_with("    ")) continue;
    std::istringstream numbers(line.substr(0, line.find("  ", 4)));
    for (unsigned byte; numbers >> std::hex >> byte;) bytes += static_cast<char>(byte);
  }
  return bytes;
}

TEST(MonthlyFile, IsAsTheGuideShowsIt) {
  const QDMeridaneSetup setup;
  const TemporaryRoot root;
  PolledInstrument meter;
  meter.unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 326'000'000);  // its model
  meter.unit.Set(SimulatedModbusUnit::kCoils, 10048, 1);
  QDDriverDeviceTamrik device;
  Configure(device);
  const auto set = [&](int address, std::initializer_list<uint32_t> values) {
    for (const uint32_t value : values) {
      meter.unit.Set32(SimulatedModbusUnit::kInputRegisters, address, value);
      address += 2;
    }
  };
  const auto store = [&](int minute) {
    const QDDateTime end(2026, 12, 1, 12, minute, 0, 0, 0);
    device.DoOneHzCall(end - QDDateTimeSpan(0, 0, 0, 1, 0, 0));
    meter.Pass(device);
    device.DoOneHzCall(end);
  };
  set(96, {2343, 15'200, 3'480, 501});  // its maxima
  set(0, {2310, 12'000, 2'700, 500, 118'500'000});
  store(15);
  set(0, {2304, 12'500, 2'800, 500, 118'500'700});
  store(30);
  EXPECT_EQ(root.Read(L"C:\\data\\2026\\12\\Line 1 12-2026.std") +
                root.Read(L"C:\\data\\2026\\12\\Line 1 12-2026.istd"),
            ShownBytes(MERIDANE_SOURCES "/docs/files.md"));
}

}  // namespace
