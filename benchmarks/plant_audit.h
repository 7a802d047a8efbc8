#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "testing/mixed_plant.h"

// In seconds since 1970, UTC, by the program's clock.
struct TimeSpan {
  double begin, end;

  bool Meets(const TimeSpan& other) const { return begin <= other.end && other.begin <= end; }
};

// What has happened to a plant and to the program that watched it.
struct PlantDiary {
  // A time in which the program could not do its work: on one line, or on all.
  struct Gap {
    TimeSpan time;
    int line = -1;
    bool stores = false;  // only the alarms were out
  };

  TimeSpan run{};
  std::vector<Gap> gaps;
  std::vector<std::vector<TimeSpan>> outages;  // of each device: when it had no voltage
};

// Compares the files that the program has left with the diary, and prints the first faults.
class PlantAudit {
 public:
  struct Count {
    int due = 0;      // must be there once
    int excused = 0;  // too near to a gap for that; an alarm: to a cut of its line
    int lost = 0, doubled = 0;
    int wrong = 0;      // damaged, or without a cause
    double latest = 0;  // of alarms: the longest time from the voltage's return to their end

    bool IsSound() const { return due > 0 && lost + doubled + wrong == 0; }
  };

  // The program needs up to `reaction` seconds to take up its work, or to notice a change.
  PlantAudit(const MixedPlant& plant, const PlantDiary& diary, std::filesystem::path data_folder,
             double reaction);

  // A record of each device for each save period.
  Count Records(int save_period);
  // An activation with its end for each outage, also where the program was killed or had another
  // mode meanwhile, and no others.
  Count Alarms();
  // The times of a device's records, as they follow each other in its files.
  std::vector<int64_t> RecordTimes(int device, Count& count);

 private:
  struct Activation {
    int64_t begin;
    std::vector<int64_t> ends;
  };

  std::vector<std::filesystem::path> Months(const std::string& name, const char* extension) const;
  std::vector<Activation> Activations(int device, Count& count);
  void CheckOutage(int device, const TimeSpan& outage, const std::vector<Activation>& found,
                   Count& count);
  bool IsNear(const PlantDiary::Gap& gap, int device, const TimeSpan& time) const;
  // Whether the program has had the time to notice something within that time.
  bool HasWatched(const TimeSpan& time) const;
  void Fault(int& counter, const char* what, const std::string& name, double time);

  const MixedPlant& plant_;
  const PlantDiary& diary_;
  const std::filesystem::path data_folder_;
  const double reaction_;
  int printed_ = 0;
};
