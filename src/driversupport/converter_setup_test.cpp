#include "driversupport/converter_setup.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include "testing/simulated_converter.h"

namespace {

constexpr int kTimeOut = 1000;

struct Converter : SimulatedConverter {
  Converter() { setup.Setup("127.0.0.1", static_cast<WORD>(Port())); }
  QDCarvix setup;
};

QDCarvix::Cfg Settings() {
  return {.ip = inet_addr("10.1.2.3"),
          .netmask = inet_addr("255.255.240.0"),
          .gateway = inet_addr("10.1.2.1"),
          .port = 10001,
          .protocol = QDCarvix::kUdp,
          .intervalMs = 52,
          .baudRate = 57600,
          .dataBits = 7,
          .parity = 2,
          .stopBits = 2,
          .optionByte = 0x5A,
          .interfaceMode = 3};
}

}  // namespace

TEST(QDCarvix, ReadsWhatItWrote) {
  Converter converter;
  QDCarvix::Cfg read;
  ASSERT_TRUE(converter.setup.PutCfg(Settings(), false, kTimeOut));
  ASSERT_TRUE(converter.setup.GetCfg(read, kTimeOut));
  EXPECT_EQ(read, Settings());
  const Bytes record = converter.Record();
  EXPECT_EQ(Bytes(&record[4], &record[12]), (Bytes{10, 1, 2, 3, 0, 0, 12, 0x2D}));
  EXPECT_EQ(record[20], 0xFB);

  // What the converter does not know becomes the nearest that it does.
  struct {
    int QDCarvix::Cfg::*field;
    int written;
    int read;
  } cases[] = {
      {&QDCarvix::Cfg::intervalMs, 100, 250},   {&QDCarvix::Cfg::intervalMs, 0, 0},
      {&QDCarvix::Cfg::intervalMs, 14, 12},     {&QDCarvix::Cfg::intervalMs, 6000, 0},
      {&QDCarvix::Cfg::baudRate, 14400, 38400}, {&QDCarvix::Cfg::protocol, 0, QDCarvix::kTcp},
  };
  for (const auto& c : cases) {
    QDCarvix::Cfg settings = Settings();
    settings.*c.field = c.written;
    EXPECT_TRUE(converter.setup.PutCfg(settings, false, kTimeOut) &&
                converter.setup.GetCfg(read, kTimeOut));
    EXPECT_EQ(read.*c.field, c.read) << c.written;
  }
  QDCarvix::Cfg usual = Settings();
  usual.netmask = inet_addr("255.255.255.0");
  EXPECT_TRUE(converter.setup.PutCfg(usual, false, kTimeOut));
  EXPECT_EQ(converter.Record()[10], 0);
  EXPECT_TRUE(converter.setup.GetCfg(read, kTimeOut));
  EXPECT_EQ(read, usual);
}

TEST(QDCarvix, ChangesTheLineOfAModbusTcpConverterAndKeepsTheRest) {
  Converter converter;
  ASSERT_TRUE(converter.setup.PutCfg(Settings(), false, kTimeOut));
  converter.SetByte(100, 77);
  QDCarvix::Cfg changed = Settings();
  changed.parity = 0;
  changed.stopBits = 1;
  changed.dataBits = 8;
  changed.baudRate = 9600;
  changed.port = 1;
  ASSERT_TRUE(converter.setup.PutModbusTCPCfg(changed, false, kTimeOut));
  QDCarvix::Cfg read;
  ASSERT_TRUE(converter.setup.GetCfg(read, kTimeOut));
  changed.port = Settings().port;
  EXPECT_EQ(read, changed);
  EXPECT_EQ(converter.Record()[100], 77);
}

TEST(QDCarvix, TellsFirmwareAndHardwareAddress) {
  Converter converter;
  int flag = 0;
  int version = 0;
  BYTE mac[6] = {};
  ASSERT_TRUE(converter.setup.GetFirmwareInfo(flag, version, mac, kTimeOut));
  EXPECT_EQ(flag, 1);
  EXPECT_EQ(version, 605);
  EXPECT_EQ(mac[5], 5);
}

TEST(QDCarvix, RefusesOtherAnswersAndNone) {
  Converter converter;
  QDCarvix::Cfg read;
  converter.Show(123);
  EXPECT_FALSE(converter.setup.GetCfg(read, kTimeOut));
  converter.setup.Setup("localhost", 30718);
  EXPECT_FALSE(converter.setup.GetCfg(read, kTimeOut));
  converter.setup.Setup("127.0.0.1", 9);
  EXPECT_FALSE(converter.setup.GetCfg(read, 10));
}
