#include "testing/simulated_plant.h"

#include <gtest/gtest.h>

#include "testing/temporary_root.h"

TEST(SimulatedPlant, SaysWhatItDoesNotUnderstand) {
  const TemporaryRoot root;
  struct {
    const char* text;
    const char* error;
  } cases[] = {
      {"terminal COM1 modbus-rtu # the first line\n\nunit 1\ninput 0*2 wave 2300 40 60\n"
       "coil 3 is 1\nholding 1 steps 30 0 1\ninput 8*4 count 100000 3.5",
       ""},
      {"unit 1", "line 1 is not understood: unit 1"},
      {"tcp 0 modbus-tcp\nunit 1\ninput 0 wave 1 2", "line 3 is not understood: input 0 wave 1 2"},
      {"tcp 0 modbus-tcp\nunit 1\ninput x is 2", "line 3 is not understood: input x is 2"},
      {"since 5\ntcp 0 modbus-tcp\nunit 1\ninput 1 clock\ninput 2 day 1 3 + wave 0 1",
       "line 5 is not understood: input 2 day 1 3 + wave 0 1"},
      {"tcp 0 car-park\nsensor 1 is 1\ndisplay 2\nmodule 3 9 is 1",
       "line 4 is not understood: module 3 9 is 1"},
      {"tcp 0 quality\nanalyser kestrom 1\nanalyser jandoral 1",
       "line 3 is not understood: analyser jandoral 1"},
      {"tcp 0 modbus-tcp\nunit 1\ninput 0*2 are 1 2\ninput 4 are 3 x",
       "line 4 is not understood: input 4 are 3 x"},
      {"tcp x modbus-tcp", "cannot open tcp x"},
  };
  for (const auto& c : cases) {
    SimulatedPlant plant;
    std::string error;
    EXPECT_EQ(plant.Start(c.text, error), *c.error == 0);
    EXPECT_EQ(error, c.error);
  }
}

TEST(SimulatedPlant, MovesItsValuesByTheClock) {
  double now = 0;
  SimulatedPlant plant([&] { return now; });
  std::string error;
  ASSERT_TRUE(
      plant.Load("since 86400\ntcp 5020 modbus-tcp\nunit 1\n"
                 "input 0 day 100 200 + wave 0 10 4\ninput 1*2 count 65536 2\n"
                 "input 3 steps 10 7 8\ninput 4 clock",
                 error))
      << error;
  const struct {
    double time;
    std::vector<int> registers;
  } cases[] = {
      {86400, {100, 1, 0, 7, 2, 1, 1970, 0, 0, 0}},
      {86400 + 21601, {160, 1, 43202, 7, 2, 1, 1970, 6, 0, 1}},
      {86400 - 10, {100, 0, 65516, 8, 1, 1, 1970, 23, 59, 50}},  // before it began
  };
  for (const auto& c : cases) {
    now = c.time;
    Bytes request{1, 4, 0, 0, 0, 10, 0x70, 0x0D};
    const Bytes reply = plant.Ask("5020", request);
    ASSERT_EQ(reply.size(), 25u);
    for (size_t i = 0; i < 10; ++i) {
      EXPECT_EQ(reply[3 + 2 * i] << 8 | reply[4 + 2 * i], c.registers[i]) << c.time << ' ' << i;
    }
  }
  EXPECT_TRUE(plant.Ask("5021", {1, 4, 0, 0, 0, 10, 0x70, 0x0D}).empty());
}
