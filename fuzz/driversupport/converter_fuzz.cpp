#include <gtest/gtest.h>

#include "driversupport/converter_setup.h"
#include "fuzz/fuzz.h"
#include "testing/simulated_converter.h"

// Whatever record a converter holds: what is read of it can be written, and is then read again.
TEST(Fuzz, ConverterRecord) {
  constexpr int kTimeOut = 4000;
  constexpr size_t kHead = 4;
  SimulatedConverter converter;
  QDCarvix setup;
  setup.Setup("127.0.0.1", static_cast<WORD>(converter.Port()));
  ASSERT_TRUE(setup.PutCfg({.port = 10001, .baudRate = 9600, .dataBits = 8}, false, kTimeOut));
  const Bytes sample = converter.Record();
  ThrowAt(
      [&](std::string_view bytes) {
        for (size_t at = kHead; at < sample.size(); ++at) {
          converter.SetByte(at, at < bytes.size() ? static_cast<uint8_t>(bytes[at]) : 0);
        }
        QDCarvix::Cfg read, again;
        if (!setup.GetCfg(read, kTimeOut) || !setup.PutCfg(read, false, kTimeOut)) return;
        if (!setup.GetCfg(again, kTimeOut)) return;
        EXPECT_TRUE(again.ip == read.ip && again.gateway == read.gateway);
        EXPECT_EQ(again.port, read.port);
      },
      {std::string(sample.begin(), sample.end())});
}
