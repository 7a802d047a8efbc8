#include "fuzz/fuzz.h"
#include "plugins/concentrators/simulated.h"
#include "plugins/testing/posted.h"

TEST(Fuzz, ElmaraForm) {
  ConcentratorPlant plant(driver_type::kElmara);
  ScreenOf(plant.Driver());  // registers the documents
  const std::string input = PostedChannel("QuorvInput", 50,
                                          {{"description", "A &amp; B"},
                                           {"unit", "m"},
                                           {"factor", "1e30"},
                                           {"time", "60"},
                                           {"type", "NO"}});
  ThrowAt([&](std::string_view bytes) { PostSetup(plant, L"type=INPUTS", bytes); },
          {"<f>" + input + "</f>"});
}
