// Reading a variable by name among few and many drivers, and the memory of many analysers.
#include <cstdio>
#include <string>
#include <vector>

#include "driversupport/driver_variable.h"
#include "measure.h"
#include "support/value.h"
#include "testing/idle_driver.h"

namespace {

class Analyser : public IdleDriver {
 public:
  Analyser(int number, int variables) : IdleDriver(variables) {
    for (int i = 0; i < variables; ++i) {
      const std::wstring name = L"V" + std::to_wstring(i);
      SetVariable(i, std::make_unique<CVariable>(name.c_str(), "<textId>IDS_00157</textId>",
                                                 kSampleAverage, kUnitsVolt, 0, 2, uint16_t{0x1000},
                                                 static_cast<uint16_t>(i), 0x74u));
      Variable(i)->SetValue(i);
    }
    SetId(std::to_wstring(number).c_str());
    SetName((L"Line " + std::to_wstring(number)).c_str());
  }
};

std::vector<QDDriver*> Make(int drivers, int variables) {
  std::vector<QDDriver*> made;
  for (int i = 0; i < drivers; ++i) made.push_back(new Analyser(i, variables));
  return made;
}

void Delete(const std::vector<QDDriver*>& drivers) {
  for (QDDriver* driver : drivers) QDDriver::DeleteDriver(driver);
}

// Nanoseconds a read. Ten names are asked either way, so that the processor's caches serve both
// alike.
double TimeOfRead(int drivers, int variables) {
  constexpr int kReads = 20'000, kNames = 10;
  const std::vector<QDDriver*> made = Make(drivers, variables);
  std::vector<std::wstring> names;
  for (int i = 0; i < kNames; ++i) {
    names.push_back(L"Line " + std::to_wstring(i * (drivers / kNames)) + L".V" +
                    std::to_wstring(variables - 1));
  }
  double best = 1e9;
  for (int run = 0; run < 5; ++run) {
    const double time = Milliseconds([&] {
      for (int i = 0; i < kReads; ++i) {
        QDDriverVariable variable(names[i % kNames].c_str());
        QDValue value;
        if (!variable.Lock() || !variable.ReadValue(value)) std::abort();
      }
    });
    best = std::min(best, time * 1e6 / kReads);
  }
  Delete(made);
  return best;
}

}  // namespace

int main() {
  // In turn, so that whatever else the machine does meets all three.
  double few = 1e9, many = 1e9, large = 1e9;
  for (int round = 0; round < 12; ++round) {
    few = std::min(few, TimeOfRead(10, 20));
    many = std::min(many, TimeOfRead(10'000, 20));
    large = std::min(large, TimeOfRead(10, 1200));
  }
  std::printf("read by name, 10 drivers            %7.0f ns\n", few);
  std::printf("read by name, 10,000 drivers        %7.0f ns   %.2f times (at most 1.3)\n", many,
              many / few);
  std::printf("read by name, 1,200 variables each  %7.0f ns   %.2f times (at most 1.3)\n", large,
              large / few);

  const double before = AllocatedMegabytes();
  const std::vector<QDDriver*> analysers = Make(1000, 1200);
  std::printf("1,000 analysers of 1,200 variables  %7.1f MB (at most 100)\n",
              AllocatedMegabytes() - before);
  Delete(analysers);
}
