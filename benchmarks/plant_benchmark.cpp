// The program itself with a whole plant: 1,000 devices of mixed models on 100 lines, which all
// store, 10,000 alarms, 1,000 calculated variables and 16 viewers. Its start stands beside that of
// 1,000 Arvels, and its polling beside that of the same plant without alarms and viewers, which
// runs at the same time.
#include <cstdio>

#include "plant_program.h"

namespace {

constexpr int kStarts = 5;
constexpr int kSavePeriod = 60;  // each device stores once while it is measured
constexpr std::chrono::seconds kWarmUp(20), kMeasured(kSavePeriod);

void Launch(PlantProgram& program) {
  if (program.Launch()) return;
  throw std::runtime_error("the program does not answer: " + program.Read("output"));
}

// From the start to the first answer, in seconds.
struct Starts {
  std::vector<double> clock, processor;

  void Add(PlantProgram& program) {
    clock.push_back(Milliseconds([&] { Launch(program); }) / 1000);
    processor.push_back(program.Used().seconds);
    program.End(SIGKILL);
  }
};

void PrintRow(const char* what, double ours, double other, const char* goal) {
  std::printf("%-24s %8.2f %8.2f %6.2f   %s\n", what, ours, other, ours / other, goal);
}

void MeasureStart(PlantProgram& whole) {
  PlantProgram arvels(kSavePeriod, MixedPlant::kArvels);
  Starts ours, theirs;
  for (int i = 0; i < kStarts; ++i) {
    ours.Add(whole);
    theirs.Add(arvels);
  }
  std::puts("                            whole   Arvels  ratio   goal");
  PrintRow("start, s", Median(ours.clock), Median(theirs.clock), "a ratio of at most 2");
  PrintRow("its processor time, s", Median(ours.processor), Median(theirs.processor), "");
}

// How many devices have stored something since then.
int Storing(const PlantProgram& program, std::filesystem::file_time_type since) {
  int count = 0;
  for (const auto& file : std::filesystem::recursive_directory_iterator(program.DataFolder())) {
    count += file.path().extension() == ".std" && file.last_write_time() >= since;
  }
  return count;
}

void MeasureRunning(PlantProgram& whole) {
  PlantProgram bare(kSavePeriod);
  bare.plant.WriteFormulas(bare.CfgFolder());
  Launch(whole);
  Launch(bare);
  const PlantViewers viewers(whole.plant, whole.http_port);
  std::this_thread::sleep_for(kWarmUp);

  struct Counts {
    double requests, processor, answers, failures;
  };
  const auto count = [&](const PlantProgram& program) {
    return Counts{static_cast<double>(program.plant.Requests()), program.Used().seconds,
                  static_cast<double>(viewers.Answers()), static_cast<double>(viewers.Failures())};
  };
  const auto begin = std::filesystem::file_time_type::clock::now();
  const Counts before[] = {count(whole), count(bare)};
  const double seconds = Milliseconds([] { std::this_thread::sleep_for(kMeasured); }) / 1000;
  const Counts after[] = {count(whole), count(bare)};
  const auto rate = [&](int plant, double Counts::*what) {
    return (after[plant].*what - before[plant].*what) / seconds;
  };

  std::puts("                            whole     bare  ratio");
  PrintRow("requests to devices, /s", rate(0, &Counts::requests), rate(1, &Counts::requests),
           "a ratio of at least 0.9");
  PrintRow("cores", rate(0, &Counts::processor), rate(1, &Counts::processor), "at most 1");
  PrintRow("memory, MB", whole.Used().megabytes, bare.Used().megabytes, "at most 250");
  std::printf("%d of %d devices have stored; the viewers got %.1f answers a second, %.0f failed\n",
              Storing(whole, begin), whole.plant.Devices(), rate(0, &Counts::answers),
              after[0].failures - before[0].failures);
}

}  // namespace

int main() try {
  PlantProgram whole(kSavePeriod);
  whole.plant.WriteFormulas(whole.CfgFolder());
  whole.plant.WriteAlarms(whole.CfgFolder());
  MeasureStart(whole);
  MeasureRunning(whole);
} catch (const std::exception& problem) {
  std::fprintf(stderr, "%s\n", problem.what());
  return 1;
}
