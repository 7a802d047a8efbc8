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
      {"tcp x modbus-tcp", "cannot open tcp x"},
  };
  for (const auto& c : cases) {
    SimulatedPlant plant;
    std::string error;
    EXPECT_EQ(plant.Start(c.text, error), *c.error == 0);
    EXPECT_EQ(error, c.error);
  }
}
