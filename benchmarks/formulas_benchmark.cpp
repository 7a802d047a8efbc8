// Evaluates prepared formulas with ours and with muparser in turn, and prints how long ours takes
// in terms of the other. Then: reading device variables among few and many drivers.
#include <muParser.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "driversupport/formulas/evaluator.h"
#include "measure.h"
#include "testing/stored_driver.h"

namespace {

constexpr int kEvaluations = 5'000;
constexpr int kRounds = 400;

// The same text for both. minutesinperiod() is asked at each evaluation, so that what depends on it
// cannot be worked out beforehand.
struct Sample {
  const char* what;
  const char* text;
};
constexpr Sample kSamples[] = {
    {"on constants", "(3*0.5+3)/4-(3-7)*(2.5+3/9)+3*1.21-(3+0.25)*0.18/(3+100)"},
    {"from one that changes",
     "((((minutesinperiod()*0.5+3)/4-7)*2.5+9)/1.21-0.25)*0.18+100-(42+17)*3.6/1000-9"},
    {"with functions",
     "sqrt(minutesinperiod()*2+9)/max(7,12)+abs(3-minutesinperiod())*0.5-sin(2/60)*cos(2/60)"},
};

template <typename Call>
double Nanoseconds(Call call) {
  return Milliseconds([&] {
           for (int i = 0; i < kEvaluations; ++i) call();
         }) *
         1e6 / kEvaluations;
}

QDDateTime begin_of_period(2024, 1, 1, 0, 0, 0, 0, 0);
QDDateTime end_of_period(2024, 1, 1, 1, 0, 0, 0, 0);
double MinutesInPeriod() { return (end_of_period - begin_of_period).TotalMinutes(); }

void Compare(const Sample& sample) {
  QDEvaluator formula(Utf8ToWide(sample.text).c_str());
  formula.SetPeriod(begin_of_period, end_of_period);
  if (formula.AnalizeExpression() != 0) std::abort();

  mu::Parser peer;
  peer.DefineFun("minutesinperiod", MinutesInPeriod, false);
  peer.SetExpr(sample.text);

  double result = 0, expected = 0;
  int type = 0;
  double ours = 1e9, theirs = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    ours = std::min(ours, Nanoseconds([&] {
                      if (formula.Evaluate(result, type) != 0) std::abort();
                    }));
    theirs = std::min(theirs, Nanoseconds([&] { expected = peer.Eval(); }));
  }
  if (std::abs(result - expected) > 1e-9 * std::abs(expected)) std::abort();
  std::printf("%-24s %6.1f ns   muparser %6.1f ns   ratio %.2f (at most 1)\n", sample.what, ours,
              theirs, ours / theirs);
}

// A formula over two devices, among so many.
double TimeOfDevices(int count) {
  std::vector<std::unique_ptr<StoredDriver>> devices;
  for (int i = 0; i < count; ++i) {
    devices.push_back(std::make_unique<StoredDriver>(Format(L"Line %d", i).c_str(),
                                                     std::vector<StoredDriver::Column>{{L"P"}}));
    devices.back()->Variable(0)->SetValue(i);
  }
  QDEvaluator formula(Format(L"[Line 1.P]*0.12+[Line %d.P]", count - 1).c_str());
  if (formula.AnalizeExpression() != 0) std::abort();
  double best = 1e9, result = 0;
  int type = 0;
  for (int round = 0; round < kRounds; ++round) {
    best = std::min(best, Nanoseconds([&] {
                      if (formula.Evaluate(result, type) != 0) std::abort();
                    }));
  }
  return best;
}

}  // namespace

int main() {
  std::printf("15 operations\n");
  for (const Sample& sample : kSamples) Compare(sample);
  const double few = TimeOfDevices(10);
  const double many = TimeOfDevices(10'000);
  std::printf("two device variables\n");
  std::printf("among 10 drivers         %6.0f ns\n", few);
  std::printf("among 10,000 drivers     %6.0f ns   %.2f times (goal: no growth)\n", many,
              many / few);
}
