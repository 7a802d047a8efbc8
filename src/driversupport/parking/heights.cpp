#include "driversupport/parking/heights.h"

#include <algorithm>

namespace {

constexpr int kFirstCode = 8;
constexpr struct Step {
  int least, shown;
} kSteps[] = {{kLowestHeight, 155}, {160, 170}, {180, 185}, {190, 200}, {210, 220},
              {230, 240},           {250, 260}, {270, 275}, {280, 290}, {300, 310},
              {320, 330},           {340, 350}, {360, 370}, {380, 390}, {400, 400}};

const Step& StepOf(int code) {
  const int index = code - kFirstCode;
  return kSteps[index >= 0 && index < std::ssize(kSteps) ? index : 0];
}

}  // namespace

int HeightCode(int height, int highest) {
  const int possible = std::clamp(height, kLowestHeight, highest);
  const Step* const above = std::ranges::upper_bound(kSteps, possible, {}, &Step::least);
  return kFirstCode + static_cast<int>(above - kSteps) - 1;
}

int LeastHeight(int code) { return StepOf(code).least; }

int ShownHeight(int code, int highest) {
  return LeastHeight(code) > highest ? kSteps[0].shown : std::min(StepOf(code).shown, highest);
}
