// A year of ten variables, a record each 30 s: the memory that a data set takes and the time to
// fill it and to sum it up by days, beside ten plain arrays of numbers.
#include <cstdio>

#include "driversupport/logged/logger_data.h"
#include "measure.h"
#include "testing/idle_driver.h"

namespace {

constexpr int kVariables = 10;
constexpr int kRecords = 365 * 2880;
constexpr QDDateTimeSpan kPeriod(0, 0, 0, 30, 0, 0);
constexpr QDDateTimeSpan kDay(1, 0, 0, 0, 0, 0);
const QDDateTime kBegin(2023, 1, 1, 0, 0, 0, 0, 0);

double Number(int record, int variable) { return record * 0.5 + variable; }

// Gives a record each 30 s, from `offset` on.
class Meter : public IdleDriver {
 public:
  Meter(const wchar_t* name, int variables, int offset)
      : IdleDriver(variables), offset_(0, 0, 0, offset, 0, 0) {
    for (int i = 0; i < variables; ++i) {
      SetVariable(
          i, std::make_unique<CVariable>((L"V" + std::to_wstring(i)).c_str(), nullptr,
                                         kSampleAverage, 0, 0, 0, uint16_t{0}, uint16_t{0}, 0u));
    }
    SetId(name);
    SetName(name);
  }
  using QDDriver::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime&) override {
    data.SetPeriod(kPeriod);
    std::vector<int> places;
    int place = 0;
    for (auto wanted = data.Info().VarsBegin(); wanted != data.Info().VarsEnd(); ++wanted) {
      const auto* variable = dynamic_cast<const QDDriverVariable*>(wanted->get());
      if (variable->Driver() == this) places.push_back(place);
      ++place;
    }
    QDDateTime time = from + offset_;
    for (int i = 0; i < kRecords; ++i, time += kPeriod) {
      QDLoggerData::CDataRecord record = data.NewRecord(time);
      for (const int at : places) record.SetValue(at, Number(i, at));
    }
    return true;
  }

 private:
  const QDDateTimeSpan offset_;
};

struct Figures {
  double megabytes, fill, days;
};

void Keep(Figures& best, const Figures& now) {
  best = {now.megabytes, std::min(best.fill, now.fill), std::min(best.days, now.days)};
}

Figures PlainArrays() {
  Figures figures;
  const double before = AllocatedMegabytes();
  std::vector<std::vector<double>> columns(kVariables, std::vector<double>(kRecords));
  figures.fill = Milliseconds([&] {
    for (int i = 0; i < kRecords; ++i) {
      for (int v = 0; v < kVariables; ++v) columns[v][i] = Number(i, v);
    }
  });
  figures.megabytes = AllocatedMegabytes() - before;
  double sum = 0;
  figures.days = Milliseconds([&] {
    for (int i = 0; i < kRecords; i += 2880) {
      for (const std::vector<double>& column : columns) {
        double day = 0;
        for (int j = i; j < i + 2880; ++j) day += column[j];
        sum += day / 2880;
      }
    }
  });
  if (sum == 0) std::abort();
  return figures;
}

Figures DataSet(std::initializer_list<const wchar_t*> meters, int variables_each) {
  QDLoggerInfo info;
  for (const wchar_t* meter : meters) {
    for (int i = 0; i < variables_each; ++i) {
      info.AddVariable((meter + (L".V" + std::to_wstring(i))).c_str());
    }
  }
  Figures figures;
  const double before = AllocatedMegabytes();
  QDLoggerData data;
  data.Setup(info);
  figures.fill =
      Milliseconds([&] { data.SelectData(kBegin, kBegin + QDDateTimeSpan(365, 0, 0, 0, 0, 0)); });
  figures.megabytes = AllocatedMegabytes() - before;
  figures.days = Milliseconds([&] {
    if (data.RecordGroup(kDay).NRecords() < 365) std::abort();
  });
  return figures;
}

}  // namespace

int main() {
  const Meter one(L"One", 10, 0), first(L"First", 5, 0), same(L"Same", 5, 0),
      other(L"Other", 5, 10);
  Figures plain{0, 1e9, 1e9}, alone = plain, together = plain, apart = plain;
  for (int round = 0; round < 5; ++round) {
    Keep(plain, PlainArrays());
    Keep(alone, DataSet({L"One"}, 10));
    Keep(together, DataSet({L"First", L"Same"}, 5));
    Keep(apart, DataSet({L"First", L"Other"}, 5));
  }
  std::printf("%-38s %8s %6s %8s %8s\n", "a year of 10 variables", "MB", "ratio", "fill ms",
              "days ms");
  const auto print = [&](const char* name, const Figures& f) {
    std::printf("%-38s %8.0f %6.2f %8.0f %8.0f\n", name, f.megabytes, f.megabytes / plain.megabytes,
                f.fill, f.days);
  };
  print("plain arrays of numbers", plain);
  print("data set, one device", alone);
  print("data set, two devices, same dates", together);
  print("data set, two devices, other dates", apart);
  std::puts("(each ratio: at most 2)");
}
