#include "driversupport/devices/common/modbus_station.h"

#include "driversupport/devices/common/korvex_station.h"
#include "driversupport/devices/common/korvex_testing.h"

// A late reply to another request stands among the readings, and must not become a command.
TEST(Stations, TakeNothingToWriteBackUntilTwoRepliesInARowAgree) {
  const struct {
    const char* what;
    std::vector<int> replies;  // -1: none
    int taken;                 // -1: fails
    size_t requests;
  } cases[] = {
      {"healthy", {7, 7}, 7, 2},
      {"a wrong one first", {9, 7, 7}, 7, 3},
      {"two of them", {7, 9, 7, 7}, 7, 4},
      {"never two alike", {7, 9, 7, 9, 9}, -1, 4},
      {"the first is lost", {-1, 7, 7}, 7, 3},
      {"one is lost in between", {7, -1, 7, 7}, 7, 4},
      {"silent", {-1, -1}, -1, 2},
      {"silent at last", {7, -1, -1}, -1, 3},
  };
  enum Reading { kRegisters, kCoils, kKorvex };
  for (const Reading reading : {kRegisters, kCoils, kKorvex}) {
    for (const auto& c : cases) {
      size_t requests = 0;
      ScriptedUnit unit(1, [&](const Bytes&) -> Bytes {
        const int reply = c.replies.at(requests++);
        if (reply < 0) return {};
        if (reading == kKorvex) return ToBytes(std::to_string(reply));
        return reading == kCoils ? Bytes{1, 1, uint8_t(reply)} : Bytes{4, 2, 0, uint8_t(reply)};
      });
      InstantLine line(unit);
      int taken = -1;
      if (reading == kKorvex) {
        KorvexStation korvex(line, 1);
        if (korvex.AskToWriteBack("RMA", 1)) taken = korvex.Number(0, 1);
      } else {
        ModbusStation station(line, 1);
        if (reading == kCoils) {
          if (station.ReadToWriteBack(300, 8, 1)) taken = station.Byte(0);
        } else if (station.ReadToWriteBack(300, 1)) {
          taken = station.Register(300);
        }
        EXPECT_FALSE(station.Lacks()) << "the caller tries again";
      }
      EXPECT_EQ(taken, c.taken) << c.what;
      EXPECT_EQ(requests, c.requests) << c.what;
    }
  }
}

// As gateways answer for an instrument that is off.
TEST(Stations, SayNothingWithAllBitsOrTheEndOfANumberInEachPair) {
  const struct {
    std::vector<uint16_t> registers;
    bool says_nothing;
  } cases[] = {
      {{0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF}, true},
      {{0x7FFF, 0xFFFF, 0x7FFF, 0xFFFF, 0x7FFF}, true},
      {{0x8000, 0, 0x8000, 0, 0x8000, 0}, true},
      {{0x8000, 0, 0x8000, 0, 0x8000, 1}, false},
      {{0, 0, 0, 0, 0, 0}, false},
      {{230, 0, 230, 0, 230, 0}, false},
      {{0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF}, false},  // states that are all on
  };
  for (const auto& c : cases) {
    const int count = static_cast<int>(c.registers.size());
    ScriptedUnit unit(1, [&](const Bytes&) {
      Bytes reply = {4, static_cast<uint8_t>(2 * count)};
      for (const uint16_t value : c.registers) {
        reply.push_back(static_cast<uint8_t>(value >> 8));
        reply.push_back(static_cast<uint8_t>(value));
      }
      return reply;
    });
    InstantLine line(unit);
    ModbusStation station(line, 1);
    ASSERT_TRUE(station.ReadRegisters(300, count));
    EXPECT_EQ(station.SaysNothing(), c.says_nothing) << c.registers[0] << " in " << count;
  }
}
