#include "driversupport/connections/early_questions.h"

#include <gtest/gtest.h>

namespace {

using std::chrono::milliseconds;
using Time = EarlyQuestions::Time;

// A line whose turns and questions take as long as told, and a record in its tenth pass, which
// makes each device's next turn a third longer. Every tenth may answer sooner than the others.
struct Polled {
  double longest_wait = 0, ordinary_pass = 0;  // seconds
};
Polled Poll(int devices, milliseconds turn, milliseconds question, milliseconds soonest) {
  constexpr int kPasses = 15, kPassOfRecord = 10;
  EarlyQuestions questions;
  Time now{std::chrono::hours(1)};
  std::optional<Time> record;
  std::vector<Time> heard(devices, now);
  Polled polled;
  const auto hear = [&](int device, milliseconds took) {
    const auto waited = std::chrono::duration<double>(now - heard[device]).count();
    polled.longest_wait = std::max(polled.longest_wait, waited);
    now += took;
    heard[device] = now;
  };
  std::vector<bool> begins_anew(devices);
  milliseconds last{};
  for (int pass = 0; pass < kPasses; ++pass) {
    const Time begin = now;
    questions.BeginPass(last, devices);
    if (pass == kPassOfRecord - 1) polled.longest_wait = 0;  // it has begun long ago
    for (int device = 0; device < devices; ++device) {
      if (pass == kPassOfRecord && device == devices / 3) {
        record = now;
        begins_anew.assign(devices, true);
      }
      hear(device, begins_anew[device] ? turn * 4 / 3 : turn);
      begins_anew[device] = false;
      questions.NoteTurn(device, now);
      const bool is_after_record = record && now - *record < std::chrono::minutes(1);
      while (const std::optional<int> next = questions.Next(now, is_after_record)) {
        const milliseconds took = *next % 10 == 0 ? soonest : question;
        hear(*next, took);
        questions.NoteAnswer(took);
      }
    }
    last = std::chrono::duration_cast<milliseconds>(now - begin);
    if (pass == kPassOfRecord - 1) polled.ordinary_pass = last.count() / 1000.0;
  }
  return polled;
}

}  // namespace

TEST(EarlyQuestions, LetNobodyWaitForLongAndTakeLittleTime) {
  const struct {
    const char* line;
    int devices, turn, question, soonest;  // milliseconds
    double longest_wait, longer_pass;      // at most: seconds, and a share
  } cases[] = {
      {"usual", 31, 900, 100, 100, 20, 0.12},
      {"slow", 31, 1530, 170, 170, 26, 0.25},
      {"of many", 100, 270, 30, 30, 19, 0.12},
      {"of models with many values", 31, 3000, 100, 100, 27, 0.14},
      {"short", 10, 1530, 170, 170, 21, 0},
      {"where some answer much sooner", 100, 2250, 250, 20, 170, 0.25},
      {"where a question takes as long as a turn", 300, 100, 100, 100, 41, 0.01},
  };
  for (const auto& c : cases) {
    const Polled polled =
        Poll(c.devices, milliseconds(c.turn), milliseconds(c.question), milliseconds(c.soonest));
    EXPECT_LE(polled.longest_wait, c.longest_wait) << c.line;
    EXPECT_LE(polled.ordinary_pass, c.devices * c.turn / 1000.0 * (1 + c.longer_pass)) << c.line;
  }
}
