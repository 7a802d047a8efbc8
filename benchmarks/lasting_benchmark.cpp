// The program itself on the whole plant of plant_benchmark.cpp, with a fast clock over a year's end
// and the end of summer time. Round after round its lines are cut, and it goes to edit mode and
// back with a changed configuration; in the first rounds and at the end it is killed. All the while
// voltages fail and return. No record or alarm may be lost or doubled, and the process must hold in
// the end what it held after five minutes.
//
//   lasting_benchmark [MINUTES]      30 by default, at least 5
#include <cmath>
#include <cstdio>

#include "fast_clock.h"
#include "plant_audit.h"
#include "plant_program.h"
#include "virtual_display.h"

namespace {

// By the program's clock.
constexpr int kSpeed = 30, kSavePeriod = 900;
constexpr double kNewYear = 1'893'456'000;  // of 2030, a Tuesday, in UTC
// Summer time ends half an hour after that, so that even a short run sees both.
constexpr char kZone[] = "TZ=WIN0SUM,M10.1.0,M1.1.2/1:30";
constexpr int kSummerOffset = 3600;

// In real seconds. A round begins with a save period, and has five.
constexpr int kRound = 150;
constexpr double kKillAt = 30.7;  // while the records are being written
constexpr double kCutAt = 50, kMendAt = 70, kEditAt = 92, kRunAt = 102;
constexpr int kOutage = 20, kOutageEvery = 200;
constexpr int kReaction = 12;

constexpr int kSettlingRounds = 2;
constexpr int kCutOneIn = 10;
constexpr double kMemoryAllowance = 1.05;

void Require(bool holds, const char* otherwise) {
  if (!holds) throw std::runtime_error(otherwise);
}

int Occurrences(const std::string& text, std::string_view part) {
  int count = 0;
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++count;
  return count;
}

class LastingRun {
 public:
  explicit LastingRun(int rounds) : rounds_(rounds) {
    plant_.WriteFormulas(program_.CfgFolder());
    plant_.WriteAlarms(program_.CfgFolder());
    const int rounds_before = rounds / 2;
    clock_ = {FastClock::RealNow(), kNewYear - (rounds_before * kRound + 30) * kSpeed, kSpeed};
    program_.environment = {display_.Setting(), clock_.Setting(), kZone,
                            "LD_PRELOAD=" FAST_CLOCK_LIBRARY};
    diary_.run.begin = clock_.begin;
    diary_.outages.resize(plant_.Devices());
  }

  // False when a check has failed.
  bool Run() {
    Gap([this] { Launch(); });
    diary_.gaps.back().time.begin = clock_.begin;
    const bool lasts = Live();
    diary_.run.end = clock_.Now();
    Gap([this] { Kill(); });
    return Audit() && lasts;
  }

  std::string Complaints() const {
    return program_.Read("output") + program_.Read("root/drive_c/log.txt");
  }

 private:
  double Elapsed() const { return FastClock::RealNow() - clock_.real_begin; }
  void SleepUntil(double elapsed) const {
    std::this_thread::sleep_for(std::chrono::duration<double>(elapsed - Elapsed()));
  }

  // Notes the time that the job takes as one without records and alarms; gives it in real seconds.
  template <typename Job>
  double Gap(Job job) {
    const double begin = clock_.Now();
    job();
    diary_.gaps.push_back({{begin, clock_.Now()}});
    return (clock_.Now() - begin) / kSpeed;
  }

  void Launch() { Require(program_.Launch(), "the program does not answer"); }
  void Kill() { Require(program_.End(SIGKILL) == SIGKILL, "the program has ended by itself"); }

  bool Live() {
    const PlantViewers viewers(plant_, program_.http_port);
    const std::jthread grid([this](const std::stop_token& stop) { FailVoltages(stop); });
    std::puts("minute  threads  descriptors      MB  to edit mode  to run mode  answers");
    const int settling = std::min(kSettlingRounds, rounds_ - 1);
    PlantProgram::Use settled{}, use{};
    SleepUntil(kReaction + Elapsed());
    Require(LocalOffset() == kSummerOffset, "the program does not begin in summer time");
    for (int round = 0; round < rounds_; ++round) {
      const double begin = round * kRound;
      if (round < settling) KillAndLaunch(begin);
      CutLines(begin, round);
      const auto [to_edit, to_run] = ChangeModes(begin, round);
      use = LeastUse(begin + kRound);
      if (round < settling) settled = use;
      std::printf("%6.1f  %7d  %11d  %6.1f  %10.1f s  %9.1f s  %7d\n", Elapsed() / 60, use.threads,
                  use.descriptors, use.megabytes, to_edit, to_run, viewers.Answers());
    }
    Require(LocalOffset() == 0, "the program has not left summer time");
    const bool lasts = use.threads <= settled.threads && use.descriptors <= settled.descriptors &&
                       use.megabytes <= settled.megabytes * kMemoryAllowance;
    if (!lasts) std::puts("the process has grown");
    return lasts;
  }

  // Device after device loses its voltage for a while.
  void FailVoltages(const std::stop_token& stop) {
    const int devices = plant_.Devices(), at_once = devices * kOutage / kOutageEvery;
    for (int step = 0; !stop.stop_requested(); ++step) {
      SleepUntil(static_cast<double>(step) * kOutageEvery / devices);
      diary_.outages[step % devices].push_back({clock_.Now(), INFINITY});
      plant_.SetVoltage(step % devices, false);
      if (step < at_once) continue;
      diary_.outages[(step - at_once) % devices].back().end = clock_.Now();
      plant_.SetVoltage((step - at_once) % devices, true);
    }
  }

  void KillAndLaunch(double round_begin) {
    SleepUntil(round_begin + kKillAt);
    Gap([this] {
      Kill();
      Launch();
    });
  }

  void CutLines(double round_begin, int round) {
    SleepUntil(round_begin + kCutAt);
    const double begin = clock_.Now();
    for (int line = round % kCutOneIn; line < plant_.Lines(); line += kCutOneIn) plant_.Cut(line);
    SleepUntil(round_begin + kMendAt);
    for (int line = round % kCutOneIn; line < plant_.Lines(); line += kCutOneIn) {
      Require(WaitFor([&] { return plant_.Mend(line); }), "a line's port has been taken");
      diary_.gaps.push_back({{begin, clock_.Now()}, line});
    }
  }

  // Chooses from the menu, and waits until all lines have been opened anew.
  void ChooseMode(const std::string& keys) {
    const int connections = plant_.Connections();
    display_.Type("Meridane$", "alt+c Up Right " + keys);
    Require(WaitFor([&] { return plant_.Connections() >= connections + plant_.Lines(); }),
            "the mode has not changed");
  }

  // Gives the seconds that each change has taken.
  std::pair<double, double> ChangeModes(double round_begin, int round) {
    SleepUntil(round_begin + kEditAt);
    const double to_edit = Gap([this] { ChooseMode("Return"); });
    const double edited_from = clock_.Now();
    const std::string description = "Round " + std::to_string(round);
    plant_.WriteDevices(program_.CfgFolder(), kSavePeriod, program_.http_port);
    program_.Replace(program_.kConfiguration, "<StNum>",
                     "<Description>" + description + "</Description><StNum>");
    SleepUntil(round_begin + kRunAt);
    diary_.gaps.push_back({.time = {edited_from, clock_.Now()}, .stores = true});
    const double to_run = Gap([this] {
      ChooseMode("Down Return");
      Require(WaitFor([this] { return program_.Answers(); }), "run mode has no web server");
    });
    const std::string device = program_.Get("user/deviceInfo.xml?id=" + MixedPlant::DeviceName(0));
    Require(Occurrences(device, description) > 0, "the configuration has not been reloaded");
    return {to_edit, to_run};
  }

  // Of the last seconds before that time: a file that is being written is no leak.
  PlantProgram::Use LeastUse(double until) const {
    PlantProgram::Use least{0, INFINITY, INT_MAX, INT_MAX};
    for (int seconds = 5; seconds > 0; --seconds) {
      SleepUntil(until - seconds);
      const PlantProgram::Use use = program_.Used();
      least = {use.seconds, std::min(least.megabytes, use.megabytes),
               std::min(least.threads, use.threads), std::min(least.descriptors, use.descriptors)};
    }
    return least;
  }

  // How far the local time of a line's last pass is ahead of UTC, in seconds of whole hours.
  int LocalOffset() const {
    const std::string answer = program_.Get("user/values.xml?var=Line0.VDTTM");
    std::tm local{};
    const size_t value = answer.find("<value>");
    Require(value != answer.npos && strptime(&answer[value], "<value>%d%m%Y%H%M%S", &local),
            "a line does not tell its time");
    return static_cast<int>(std::lround((timegm(&local) - clock_.Now()) / 3600)) * 3600;
  }

  bool Audit() {
    PlantAudit audit(plant_, diary_, program_.DataFolder(), kReaction * kSpeed);
    const PlantAudit::Count records = audit.Records(kSavePeriod), alarms = audit.Alarms();
    std::puts("             due  near a gap  lost  doubled  wrong");
    for (const auto& [name, count] : {std::pair("records", records), {"alarms", alarms}}) {
      std::printf("%-7s  %7d  %10d  %4d  %7d  %5d\n", name, count.due, count.excused, count.lost,
                  count.doubled, count.wrong);
    }
    std::printf("the slowest alarm ended after %.1f s\n", alarms.latest / kSpeed);
    return ServesItsRecords(audit) && records.IsSound() && alarms.IsSound();
  }

  // Started once more, for a device of each model. The lines are cut: it stores no further ones.
  bool ServesItsRecords(PlantAudit& audit) {
    for (int line = 0; line < plant_.Lines(); ++line) plant_.Cut(line);
    Launch();
    bool all = true;
    for (int device = 0; device < std::ssize(MixedPlant::AllModels()); ++device) {
      const std::string name = MixedPlant::DeviceName(device);
      const int served = Occurrences(
          program_.Get("user/records.xml?begin=01122029?end=01022030?period=FILE?var=" + name +
                       ".VI1"),
          "<record>");
      PlantAudit::Count count;
      const auto stored = static_cast<int>(audit.RecordTimes(device, count).size());
      if (served != stored)
        std::printf("%s: %d of %d records served\n", name.c_str(), served, stored);
      all = all && served == stored;
    }
    return all;
  }

  const int rounds_;
  const VirtualDisplay display_;
  PlantProgram program_{kSavePeriod};
  MixedPlant& plant_ = program_.plant;
  FastClock clock_;
  PlantDiary diary_;  // while it lives, the outages are those of FailVoltages alone
};

}  // namespace

int main(int count, char** arguments) {
  const int rounds = (count == 2 ? std::atoi(arguments[1]) : 30) * 60 / kRound;
  if (rounds < 2) {
    std::fputs("usage: lasting_benchmark [MINUTES], at least 5\n", stderr);
    return 2;
  }
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  std::optional<LastingRun> run;
  try {
    if (run.emplace(rounds).Run()) return 0;
  } catch (const std::exception& problem) {
    std::printf("%s\n", problem.what());
  }
  if (run) std::printf("The program has said:\n%.4000s", run->Complaints().c_str());
  return 1;
}
