#include "plant_audit.h"

#include <algorithm>
#include <cstdio>
#include <map>

#include "driversupport/history/std_file.h"
#include "driversupport/history/virtual_file.h"
#include "events/event_file.h"
#include "platform/system/storage/files.h"
#include "tools/guid.h"

namespace {

constexpr int kMostPrinted = 30;

int64_t Seconds(const QDDateTime& time) { return int64_t{time.Seconds()} + QDDateTime::kEpoch; }

// Goes by the file's bytes, as its index could not show a double. False when the two disagree.
template <typename File>
bool ReadTimes(const std::filesystem::path& path, std::vector<int64_t>& times) {
  const std::wstring stored = StoredPath(path.string());
  const size_t before = times.size();
  File file;
  const bool is_whole = file.ReadThrough(stored.c_str(), false, [&] {
    QDDateTime time;
    const bool has_date = file.RecordDate(time);
    times.push_back(Seconds(time));
    return has_date;
  });
  return is_whole && file.Open(stored.c_str(), true) &&
         file.NRecords() == static_cast<int>(times.size() - before);
}

}  // namespace

PlantAudit::PlantAudit(const MixedPlant& plant, const PlantDiary& diary,
                       std::filesystem::path data_folder, double reaction)
    : plant_(plant), diary_(diary), data_folder_(std::move(data_folder)), reaction_(reaction) {}

void PlantAudit::Fault(int& counter, const char* what, const std::string& name, double time) {
  ++counter;
  if (++printed_ > kMostPrinted) return;
  const auto seconds = static_cast<time_t>(time);
  char text[32];
  std::strftime(text, sizeof text, "%F %T", std::gmtime(&seconds));
  std::printf("%s: %s, %s UTC\n", name.c_str(), what, text);
}

std::vector<std::filesystem::path> PlantAudit::Months(const std::string& name,
                                                      const char* extension) const {
  std::vector<std::filesystem::path> files;
  for (const double seconds : {diary_.run.begin, diary_.run.end}) {
    const auto time = QDDateTime::FromSeconds(static_cast<uint32_t>(seconds - QDDateTime::kEpoch));
    const auto path = data_folder_ / Format("%04d/%02d/%s %02d-%04d.%s", time.Year(), time.Month(),
                                            name, time.Month(), time.Year(), extension);
    if (exists(path) && (files.empty() || files.back() != path)) files.push_back(path);
  }
  return files;
}

bool PlantAudit::IsNear(const PlantDiary::Gap& gap, int device, const TimeSpan& time) const {
  return (gap.line < 0 || gap.line == plant_.LineOf(device)) &&
         time.Meets({gap.time.begin, gap.time.end + reaction_});
}

bool PlantAudit::HasWatched(const TimeSpan& time) const {
  const double end = std::min(time.end, diary_.run.end);
  double since = time.begin;
  for (const PlantDiary::Gap& gap : diary_.gaps) {  // in their order
    if (gap.line >= 0 || !gap.time.Meets({since, end})) continue;
    if (gap.time.begin - since >= reaction_) return true;
    since = gap.time.end;
  }
  return end - since >= reaction_;
}

std::vector<int64_t> PlantAudit::RecordTimes(int device, Count& count) {
  const std::string name = MixedPlant::DeviceName(device);
  const auto read = plant_.IsDescribed(device) ? &ReadTimes<QDVirtualFile> : &ReadTimes<QDStdFile>;
  std::vector<int64_t> times;
  for (const std::filesystem::path& path : Months(name, "std")) {
    if (!read(path, times)) Fault(count.wrong, "a damaged file", path.filename(), diary_.run.end);
  }
  return times;
}

PlantAudit::Count PlantAudit::Records(int save_period) {
  Count count;
  for (int device = 0; device < plant_.Devices(); ++device) {
    const std::string name = MixedPlant::DeviceName(device);
    const std::vector<int64_t> times = RecordTimes(device, count);
    int64_t known = 0;
    const int64_t first = (static_cast<int64_t>(diary_.run.begin) / save_period + 1) * save_period;
    for (int64_t time = first; time <= diary_.run.end; time += save_period) {
      const int64_t stored = std::ranges::count(times, time);
      const double due = static_cast<double>(time);
      const bool is_excused = std::ranges::any_of(diary_.gaps, [&](const PlantDiary::Gap& gap) {
        return !gap.stores && IsNear(gap, device, {due, due + reaction_});
      });
      ++(is_excused ? count.excused : count.due);
      if (stored == 0 && !is_excused) Fault(count.lost, "no record", name, due);
      if (stored > 1) Fault(count.doubled, "more than one record", name, due);
      known += stored;
    }
    if (known != std::ssize(times))
      Fault(count.wrong, "a record out of time", name, diary_.run.end);
  }
  return count;
}

std::vector<PlantAudit::Activation> PlantAudit::Activations(int device, Count& count) {
  const std::string name = MixedPlant::AlarmName(device);
  std::vector<Activation> activations;
  std::map<std::string, size_t> places;  // by id
  for (const std::filesystem::path& path : Months(name, "suc")) {
    QDEventFile file;
    bool is_sound = file.Open(StoredPath(path.string()).c_str(), true);
    for (int i = 0; i < file.NRecords() && (is_sound = file.GoRecord(i)); ++i) {
      GUID guid;
      QDDateTime time;
      file.EventId(guid);
      file.DateValue(time);
      const std::string id(guidtoc(guid).View());
      if (file.EventValue() == kEventActivated) {
        places[id] = activations.size();
        activations.push_back({Seconds(time), {}});
      } else if (places.contains(id)) {
        activations[places[id]].ends.push_back(Seconds(time));
      } else {
        Fault(count.lost, "an end without its activation", name, Seconds(time));
      }
    }
    if (!is_sound) Fault(count.wrong, "a damaged file", path.filename(), diary_.run.end);
  }
  return activations;
}

void PlantAudit::CheckOutage(int device, const TimeSpan& outage,
                             const std::vector<Activation>& found, Count& count) {
  const std::string name = MixedPlant::AlarmName(device);
  const TimeSpan time{outage.begin, outage.end + reaction_};
  // A value that is lost ends an alarm, and when it is back it says so anew.
  const auto cuts = std::ranges::count_if(diary_.gaps, [&](const PlantDiary::Gap& gap) {
    return gap.line >= 0 && IsNear(gap, device, time);
  });
  const bool is_due = cuts == 0 && HasWatched(outage);
  ++(is_due ? count.due : count.excused);
  const auto ends_twice = [](const Activation& one) { return one.ends.size() > 1; };
  if (std::ssize(found) > 1 + cuts || std::ranges::any_of(found, ends_twice)) {
    Fault(count.doubled, "raised or ended too often", name, outage.begin);
  } else if (found.empty()) {
    if (is_due) Fault(count.lost, "not raised", name, outage.begin);
  } else if (cuts > 0) {
    return;
  } else if (found[0].ends.empty()) {
    if (HasWatched({outage.end, diary_.run.end})) {
      Fault(count.lost, "not ended", name, outage.begin);
    }
  } else if (const double late = found[0].ends[0] + 1 - outage.end; late < 0) {
    Fault(count.wrong, "ended too early", name, outage.end);
  } else if (HasWatched({outage.end, time.end + 1})) {
    count.latest = std::max(count.latest, late);
  }
}

PlantAudit::Count PlantAudit::Alarms() {
  Count count;
  for (int device = 0; device < plant_.Devices(); ++device) {
    std::vector<Activation> rest = Activations(device, count);
    for (const TimeSpan& outage : diary_.outages[device]) {
      const auto others = std::ranges::stable_partition(rest, [&](const Activation& one) {
        return one.begin + 1 >= outage.begin && one.begin <= outage.end + reaction_;
      });
      CheckOutage(device, outage, {rest.begin(), others.begin()}, count);
      rest.erase(rest.begin(), others.begin());
    }
    for (const Activation& one : rest) {
      Fault(count.wrong, "raised without a cause", MixedPlant::AlarmName(device), one.begin);
    }
    for (int alarm = 1; alarm < MixedPlant::kAlarmsOfDevice; ++alarm) {
      const std::string name = MixedPlant::AlarmName(device, alarm);
      if (!Months(name, "suc").empty()) Fault(count.wrong, "has a log", name, diary_.run.end);
    }
  }
  return count;
}
