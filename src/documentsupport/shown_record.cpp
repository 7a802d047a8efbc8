#include "documentsupport/shown_record.h"

#include "driversupport/history/record_search.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"

namespace {

constexpr int kFileKinds = 6;
constexpr int kQualityEvents = 1;

// A device and where its variables have records.
struct Source {
  LockedDriver device;
  unsigned files = 0;                   // a bit a kind of file
  uint8_t phases = 0;                   // of the power-quality events; 0: any
  std::vector<unsigned> captures = {};  // the variables that are harmonics or waveforms
};

// The phases whose events a variable has.
void AddPhases(std::wstring_view code, uint8_t& phases) {
  constexpr std::wstring_view kVoltages = L"VEVQ";
  if (code.starts_with(kVoltages) && code.size() > kVoltages.size()) {
    const int phase = code[kVoltages.size()] - L'0';
    if (phase >= 1 && phase <= 3) phases |= 1 << (phase - 1);
  } else if (code.starts_with(L"FOXV") || code.starts_with(L"FOXA")) {
    phases = 8;
  }
}

std::vector<Source> SourcesOf(const std::vector<QDWString>& names) {
  std::vector<Source> sources;
  for (const QDWString& name : names) {
    QDWString filter, parameter, device, code;
    SplitFilterDriverVariable(name, filter, parameter, device, code);
    auto source = std::find_if(sources.begin(), sources.end(),
                               [&](const Source& known) { return device == known.device->Name(); });
    if (source == sources.end()) {
      LockedDriver driver(device);
      if (!driver) continue;
      sources.push_back({std::move(driver)});
      source = sources.end() - 1;
    }
    WithVariable(*source->device, code, [&](unsigned index, const tagSVariableInfo& info) {
      const unsigned files = source->device->VariableFileInfo(index);
      source->files |= files;
      if (info.flags & (kFlagHarmonics | kFlagWaveform)) source->captures.push_back(index);
      if (files & 1 << kQualityEvents) AddPhases(code.View(), source->phases);
    });
  }
  return sources;
}

// One direction, for each way in which records are dated.
struct Search {
  decltype(&NextDateSTDRecord) values;
  decltype(&NextDateCapture) captures;
  decltype(&NextDateEVQRecord) events;
};
constexpr Search kNearest{NearestDateSTDRecord, NearestDateCapture, NearestDateEVQRecord};
constexpr Search kPrevious{PreviousDateSTDRecord, PreviousDateCapture, PreviousDateEVQRecord};
constexpr Search kNext{NextDateSTDRecord, NextDateCapture, NextDateEVQRecord};

// The record closest to the date, of those that the search finds; invalid when there is none.
QDDateTime Closest(const std::vector<Source>& sources, const QDDateTime& date,
                   const Search& search) {
  QDDateTime closest;
  for (const Source& source : sources) {
    for (int kind = 0; kind < kFileKinds; ++kind) {
      if (!(source.files & 1u << kind)) continue;
      const QDDriver* device = &*source.device;
      QDDateTime found;
      const bool is_found = kind == kQualityEvents && source.phases
                                ? search.events(device, date, found, source.phases, kind)
                            : source.captures.empty()
                                ? search.values(device, date, found, kind)
                                : search.captures(device, date, found, kind, source.captures);
      if (!is_found) continue;
      if (!closest.Valid() || (found - date).Abs() < (closest - date).Abs()) closest = found;
    }
  }
  return closest;
}

}  // namespace

ShownRecord::ShownRecord(const std::vector<QDWString>& names, const QDDateTime& date,
                         int milliseconds, bool with_neighbours) {
  {
    const std::vector<Source> sources = SourcesOf(names);
    const QDDateTime asked = date.Valid() ? date : QDDateTime::UTC();
    const QDDateTime nearest = Closest(sources, asked, kNearest);
    range_.begin = nearest.Valid() ? nearest : asked;
    if (nearest.Valid() && with_neighbours) {
      previous_ = Closest(sources, nearest, kPrevious);
      next_ = Closest(sources, nearest, kNext);
    }
  }
  range_.end = range_.begin + QDDateTimeSpan(0, 0, 0, 0, milliseconds, 0);
  QDLoggerInfo info;
  for (const QDWString& name : names) info.AddVariable(name);
  data_.Setup(info);
  data_.SelectData(range_.begin, range_.end);
  records_ = &data_.RecordGroup({});
  if (records_->NRecords() > 0) record_ = *records_->Begin();
  data_.ReleaseDrivers();
}

void ShownRecord::AppendButtons(std::string& out, std::string_view params,
                                ButtonReach reach) const {
  AppendPreviousButton(out, {previous_, range_.begin}, params, reach);
  AppendNextButton(out, {next_, range_.begin}, params, reach);
  AppendGoToButton(out, {Date(), {}}, params);
}
