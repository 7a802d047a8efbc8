#pragma once

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <string>
#include <vector>

// How long the job takes.
template <typename Job>
double Milliseconds(Job job) {
  const auto begin = std::chrono::steady_clock::now();
  job();
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - begin;
  return time.count();
}

// The middle of many runs, free of what else the machine did.
inline double Median(std::vector<double> values) {
  std::sort(values.begin(), values.end());
  return values[values.size() / 2];
}

// The time that all processors together have spent on this process.
inline double ProcessorSeconds() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
         (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

// What this process has allocated, and how much of the machine's memory it holds in all.
inline double AllocatedMegabytes() {
  const struct mallinfo2 info = mallinfo2();
  return static_cast<double>(info.uordblks + info.hblkhd) / 1e6;
}
inline double ResidentMegabytes(pid_t process = getpid()) {
  std::ifstream file("/proc/" + std::to_string(process) + "/statm");
  double total = 0, resident = 0;
  file >> total >> resident;
  return resident * sysconf(_SC_PAGESIZE) / 1e6;
}

// How much more of it this process holds at the most while the job runs.
template <typename Job>
double PeakMegabytes(Job job) {
  const double before = ResidentMegabytes();
  std::ofstream("/proc/self/clear_refs") << 5;  // the peak begins anew
  job();
  std::ifstream status("/proc/self/status");
  std::string word;
  double kilobytes = 0;
  while (status >> word && word != "VmHWM:") continue;
  status >> kilobytes;
  return kilobytes * 1024 / 1e6 - before;
}
