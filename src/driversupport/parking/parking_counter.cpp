#include "driversupport/parking/parking_counter.h"

#include <cstring>

#include "driversupport/devices/common/model_tables.h"
#include "driversupport/devices/common/variable_places.h"
#include "driversupport/locked_driver.h"
#include "driversupport/parking/bus_rows.h"
#include "driversupport/parking/cadwel.h"
#include "driversupport/variable_names.h"
#include "platform/system/threads.h"
#include "support/driver_types.h"
#include "support/value.h"
#include "tools/format.h"
#include "tools/hex.h"
#include "tools/identifiers.h"
#include "tools/log_file.h"
#include "tools/xml/xml_nodes.h"

namespace {

using Cadwel = QDDriverDeviceCadwel;

constexpr DWORD kCountPause = 500;  // milliseconds

// How long after a start its sensors may answer for the first time. A line can open late.
constexpr DWORD kPatienceMs = 2 * 60 * 1000;

constexpr KeptNumber::Kind kZoneCount = {L"vpc", L"its zone of the car park counts anew",
                                         L"its zone of the car park may lose its count", true};

// In the text beside that count, behind the detectors' lines: how many cars there are beyond a full
// zone's places.
constexpr char kSurplus[] = "surplus ";

constexpr VariableRow Places(const wchar_t* name, const char* title, SampleModes samples = kMean) {
  return PlainRow(name, title, samples, 3);
}
constexpr VariableRow Percent(const wchar_t* name, const char* title) {
  return Measured(kUnitsPercent, 3, Places(name, title));
}

constexpr VariableRow kRows[] = {
    Places(L"EMPTY", "34340"),
    Places(L"FULL", "34341"),
    Places(L"ERROR", "34342"),
    Places(L"UNKNOWN", "34343"),
    Places(L"EMPTYRESERVED", "34344"),
    Places(L"FULLRESERVED", "34345"),
    Places(L"ERRORRESERVED", "34346"),
    Places(L"UNKNOWNRESERVED", "34347"),
    Places(L"EMPTYTOTAL", "34348"),
    Places(L"FULLTOTAL", "34349"),
    Places(L"ERRORTOTAL", "34350"),
    Places(L"UNKNOWNTOTAL", "34351"),
    Places(L"TOTAL", "34352", kLastOne),
    Percent(L"EMPTYPERCENT", "34340 - 34304"),
    Percent(L"FULLPERCENT", "34341 - 34304"),
    Percent(L"ERRORPERCENT", "34342 - 34304"),
    Percent(L"UNKNOWNPERCENT", "34343 - 34304"),
    Percent(L"EMPTYRESERVEDPERCENT", "34344 - 34304"),
    Percent(L"FULLRESERVEDPERCENT", "34345 - 34304"),
    Percent(L"ERRORRESERVEDPERCENT", "34346 - 34304"),
    Percent(L"UNKNOWNRESERVEDPERCENT", "34347 - 34304"),
    Percent(L"EMPTYTOTALPERCENT", "34348 - 34304"),
    Percent(L"FULLTOTALPERCENT", "34349 - 34304"),
    Percent(L"ERRORTOTALPERCENT", "34350 - 34304"),
    Percent(L"UNKNOWNTOTALPERCENT", "34351 - 34304"),
    PlainRow(L"CROSSINGZONE", "34353"),
    kMovementsRow,
    OccupancyRow(3),
    kBrightnessRow,
    Forcible(OfferedFor(0, PlainRow(L"OFFSET", "34772"))),
};
constexpr VariableGroup kVariables[] = {{kRows}, {kTimeAndStatus}};
constexpr uint32_t kForAllUses = kFlagEvent | kFlagScreen | kForHistory;
constexpr DeviceModel kModel = {
    driver_type::kVirtualParking, kForAllUses | kFlagForcible, {}, kVariables, {}};

std::optional<int> ReadWhole(QDDriverVariable& variable) {
  QDValue value;
  return variable.ReadValue(value) ? std::optional(Truncated(value.Numeric())) : std::nullopt;
}

template <typename Counting>
void AddBound(std::list<Counting>& list, const XmlNode& counter, const wchar_t* path) {
  for (const XmlNode* element : ChildrenAt(&counter, path)) {
    if (!list.emplace_back(*element).IsBound()) list.pop_back();
  }
}

int64_t Sum(const std::list<Detector>& detectors, int64_t (Detector::*number)() const) {
  int64_t sum = 0;
  for (const Detector& detector : detectors) sum += (detector.*number)();
  return sum;
}

void LogMissingDevices(const XmlNode& counter) {
  QDWString missing;
  for (const QDWString& device : MissingDevices(counter)) {
    if (!missing.IsEmpty()) missing += L", ";
    missing += device;
  }
  if (missing.IsEmpty()) return;
  LogLine(L"The car park's counter \"%s\" counts without devices that are not there: %s\n",
          counter.Value(L"name").Text(), missing.Text());
}

}  // namespace

std::vector<QDWString> MissingDevices(const XmlNode& counter) {
  std::vector<QDWString> missing;
  const auto look_for = [&missing](const QDWString& device) {
    if (!LockedDriver(device) && !std::ranges::count(missing, device)) missing.push_back(device);
  };
  for (const XmlNode* sensor : ChildrenAt(&counter, L"sensors")) look_for(sensor->Value());
  for (const wchar_t* detectors : {L"crossingZones", L"inputs", L"outputs"}) {
    for (const XmlNode* detector : ChildrenAt(&counter, detectors)) {
      look_for(detector->Value(L"fennickId"));
    }
  }
  return missing;
}

QDDriverVirtualParkingCounter::QDDriverVirtualParkingCounter()
    : QDDriverVirtual(TablesOf<kModel>().Size()),
      parking_id_(GetNewId()),
      thread_([this] { Work(); }, [] {}) {
  static_assert(PlaceOf(kVariables, L"TOTAL") == kTotal &&
                PlaceOf(kVariables, L"CROSSINGZONE") == kCrossingZone &&
                PlaceOf(kVariables, L"VDTTM") == kTime);
  for (int i = 0; i < NVars(); ++i) SetVariable(i, TablesOf<kModel>().MakeVariable(i));
  Variable(kTime)->SetValue(QDDateTime::LTC().OleDateTime());
  QDDriverVirtual::SetStatus(kStatusStarting);
}

QDDriverVirtualParkingCounter::~QDDriverVirtualParkingCounter() {
  QDDriverVirtualParkingCounter::Stop();
  thread_.Halt();
}

const wchar_t* QDDriverVirtualParkingCounter::Class() const { return kModel.type; }

bool QDDriverVirtualParkingCounter::CanLockDriver(const wchar_t* name) {
  const std::wstring_view wanted = name;
  return wanted.starts_with(kModel.type) && wanted == Name();
}

int QDDriverVirtualParkingCounter::GenerateParkingSetup(std::vector<BYTE>& out,
                                                        bool with_places) const {
  const auto append = [&out](uint32_t number) {
    for (int shift = 24; shift >= 0; shift -= 8) out.push_back(static_cast<BYTE>(number >> shift));
  };
  append(parking_id_);
  if (with_places) append(static_cast<uint32_t>(places_) << 16);
  return with_places ? 8 : 4;
}

bool QDDriverVirtualParkingCounter::VariableInfo(unsigned index, tagSVariableInfo& info) {
  if (!QDDriverVirtual::VariableInfo(index, info)) return false;
  info.period = StoredPeriod().TotalSeconds();
  return true;
}

bool QDDriverVirtualParkingCounter::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDDriverVirtual::VariableValueInfo(index, info)) return false;
  if (index == kBright) info.maximum = 100;
  if (index == kEmpty || index == kOffset) {
    info.maximum = Truncated(places_ * 1.5);
    info.minimum = Truncated(places_ * -1.5);
  }
  return true;
}

bool QDDriverVirtualParkingCounter::SetValue(unsigned index, const QDValue& value) {
  if (!QDDriverVirtual::SetValue(index, value)) return false;
  if (thread_.Running()) Count();
  return true;
}

bool QDDriverVirtualParkingCounter::LoadCfg(const XmlNode& counter, const XmlNode& counters) {
  const QDWString id = counter.Value(L"id"), parking_id = counter.Value(L"parkId");
  if (!parking_id.IsEmpty()) parking_id_ = HtoL(parking_id.Text(), parking_id.GetLength());
  has_no_sensors_ = IsTrue(counter, L"hasZoneNoSensor");
  LogMissingDevices(counter);
  AddBound(crossing_zones_, counter, L"crossingZones");
  AddBound(entries_, counter, L"inputs");
  AddBound(exits_, counter, L"outputs");
  AddSensors(&counter);
  for (const XmlNode* other : ChildrenAt(&counter, L"counterSensors")) {
    if (other->Value() != id) AddSensors(counters.NodeV(L"counter?id=%s?", other->Value().Text()));
  }
  places_ =
      has_no_sensors_ ? ReadInt(counter.Value(L"totalPlaces")) : static_cast<int>(sensors_.size());
  if (has_no_sensors_) kept_offset_.emplace(kZoneCount, id, places_);
  OfferVariables();

  // The name comes last, as others find the counter by it from then on.
  SetName(JoinDriverName(kModel.type, counter.Value(L"name")));
  SetId(id);
  return true;
}

void QDDriverVirtualParkingCounter::AddSensors(const XmlNode* counter) {
  for (const XmlNode* sensor : ChildrenAt(counter, L"sensors")) AddSensor(sensor->Value());
}

void QDDriverVirtualParkingCounter::AddSensor(const wchar_t* name) {
  const LockedDriver driver(name);
  auto* const device = driver ? dynamic_cast<Cadwel*>(&*driver) : nullptr;
  if (!device || std::ranges::count(sensors_, device, &Sensor::device) > 0) return;
  Sensor& sensor = sensors_.emplace_back(LockedDriver(name), device);
  sensor.state.Setup(QDFormat(L"%s.STATE", device->Name()));
  sensor.mode.Setup(QDFormat(L"%s.MODE", device->Name()));
  sensor.state.Lock();
  sensor.mode.Lock();
}

void QDDriverVirtualParkingCounter::OfferVariables() {
  if (!has_no_sensors_) {
    Variable(kOffset)->Disable();
    for (const Index i : {kEmptyTotal, kFullTotal, kEmptyTotalPercent, kFullTotalPercent, kTotal}) {
      Variable(i)->SetFlags(kForAllUses);
    }
    return;
  }
  const CVariable& empty = *Variable(kEmpty);
  SetVariable(kEmpty, std::make_unique<COutputVariable>(
                          empty.Name(), empty.TitleXml(), empty.SampleMode(), empty.MeasureUnits(),
                          0, empty.Decimals(), kNotStored, uint16_t{0}, kForAllUses));
  for (int i = 0; i <= kBright; ++i) {
    if (i == kFull || i == kTotal || i == kEmptyPercent || i == kFullPercent) {
      Variable(i)->SetFlags(kForAllUses);
    } else if (i != kEmpty && i != kOccupancy) {
      Variable(i)->Disable();
    }
  }
}

bool QDDriverVirtualParkingCounter::Start() {
  if (thread_.Running()) return true;
  thread_.Halt();
  Prepare(QDDateTime::UTC());
  thread_.Start();
  return true;
}

void QDDriverVirtualParkingCounter::Prepare(const QDDateTime& now) {
  SetStatus(kStatusStarting);
  SetFlags(kModel.flags);
  save_clock_.Start(now, kPeriod);
  save_clock_.Load(Id());
  const std::lock_guard lock(count_mutex_);
  started_ = GetTickCount();
  offset_ = kept_offset_ ? kept_offset_->Read().value_or(0) : 0;
  const std::string totals = kept_offset_ ? kept_offset_->Text() : "";
  offset_ += Detector::KeptCars(totals);
  const size_t at = totals.find(kSurplus);
  surplus_ = at == totals.npos ? 0 : ReadInt(totals.c_str() + at + std::strlen(kSurplus));
  // Cars for which a full zone has no places any more may have some now.
  if (kept_offset_ && kept_offset_->HadOtherBasis()) offset_ += std::exchange(surplus_, 0);
  for (CrossingZone& zone : crossing_zones_) zone.Start();
  for (auto* detectors : {&entries_, &exits_}) {
    for (Detector& detector : *detectors) detector.Start(totals);
  }
  const CSingleLock values(&mutex_, TRUE);
  // Its sensors have yet to tell their places, also when they were only stopped for a while.
  for (int i = 0; !has_no_sensors_ && i < kCrossingZone; ++i) Variable(i)->ResetValue();
  Variable(kTotal)->SetValue(places_);
}

void QDDriverVirtualParkingCounter::Stop() {
  if (!thread_.Running()) return;
  thread_.Stop();
  if (has_no_sensors_) Count();  // counts the cars since the thread's last count
}

void QDDriverVirtualParkingCounter::Work() {
  Count();
  OneHzCall(QDDateTime::UTC());
  thread_.Sleep(kCountPause);
}

void QDDriverVirtualParkingCounter::Count() {
  const std::lock_guard lock(count_mutex_);
  // Whoever forces the free places knows them without the totals.
  if (has_no_sensors_ && !ReadDetectors() && !ForcePending()) return KeepCount(TakenPlaces());
  if (ForcePending()) WorkForceVariables();
  if (has_no_sensors_) {
    WorkWithZoneNoSensors();
  } else if (!WorkWithSensors()) {
    return;
  }
  const CSingleLock values(&mutex_, TRUE);
  Variable(kTime)->SetValue(QDDateTime::LTC().OleDateTime());
  SetStatus(kStatusCommunicating);
}

// Under the driver's mutex.
void QDDriverVirtualParkingCounter::SetCount(int index, int count) {
  Variable(index)->SetValue(count);
  Variable(kEmptyPercent + index)->SetValue(places_ > 0 ? 100.0 * count / places_ : 0);
}

// Whether the sensor has neither answered nor been given up since the start.
bool QDDriverVirtualParkingCounter::Awaits(Sensor& sensor) {
  if (Status() != kStatusStarting || GetTickCount() - started_ >= kPatienceMs) return false;
  // The sensors of a car park start after its counters.
  if (!sensor.device->IsStarted()) return true;
  return ReadWhole(sensor.state).value_or(Cadwel::kNotAsked) == Cadwel::kNotAsked &&
         sensor.device->Status() != kStatusWrongModel;
}

bool QDDriverVirtualParkingCounter::WorkWithSensors() {
  std::array<int, 2 * kTallies> counts{};
  bool is_known = true;
  for (Sensor& sensor : sensors_) {
    is_known &= !Awaits(sensor);
    const std::optional<int> state = ReadWhole(sensor.state);
    const int mode = ReadWhole(sensor.mode).value_or(Cadwel::kNormal);
    const Tally tally = state == Cadwel::kFree       ? kFreePlaces
                        : state == Cadwel::kOccupied ? kFullPlaces
                        : state == Cadwel::kLost     ? kLostPlaces
                                                     : kUnknownPlaces;
    if (state && (mode == Cadwel::kReserved || mode == Cadwel::kForbidden)) {
      ++counts[kFirstReserved + int{tally}];
    } else {
      ++counts[mode == Cadwel::kNormal ? tally : kUnknownPlaces];
    }
  }
  int64_t crossing = 0;
  for (CrossingZone& zone : crossing_zones_) crossing += zone.Cars();

  const CSingleLock values(&mutex_, TRUE);
  for (int tally = is_known ? kFreePlaces : kLostPlaces; tally < kTallies; ++tally) {
    SetCount(tally, counts[tally]);
    SetCount(kFirstReserved + tally, counts[kFirstReserved + tally]);
    SetCount(kEmptyTotal + tally, counts[tally] + counts[kFirstReserved + tally]);
  }
  Variable(kCrossingZone)->SetValue(static_cast<double>(crossing));
  return is_known;
}

// False until the first count is possible.
bool QDDriverVirtualParkingCounter::ReadDetectors() {
  bool awaited = false;
  for (auto* detectors : {&entries_, &exits_}) {
    for (Detector& detector : *detectors) {
      detector.Read();
      awaited |= detector.IsAwaited();
    }
  }
  for (Sensor& sensor : sensors_) awaited |= Awaits(sensor);
  return !awaited || Status() != kStatusStarting;
}

// In the 32 bits in which totals and the offset wrap.
int32_t QDDriverVirtualParkingCounter::TakenPlaces() const {
  return static_cast<int32_t>(offset_ + Sum(entries_, &Detector::Cars) -
                              Sum(exits_, &Detector::Cars));
}

// A restart goes on from so many taken places; with another number of places also from the surplus.
void QDDriverVirtualParkingCounter::KeepCount(int64_t taken, int64_t surplus) {
  const auto offset = static_cast<int32_t>(taken + Sum(exits_, &Detector::LastingCount) -
                                           Sum(entries_, &Detector::LastingCount));
  std::string totals;
  for (const Detector& entry : entries_) totals += entry.ToKeep('+');
  for (const Detector& exit : exits_) totals += exit.ToKeep('-');
  surplus += surplus_;
  if (surplus > 0) totals += Format("%s%d\n", kSurplus, surplus);
  // A total that has yet to come would be taken for that of a new detector.
  const auto is_known = [](const auto& detectors) {
    return std::ranges::all_of(detectors, &Detector::IsKnown);
  };
  kept_offset_->Write(offset, is_known(entries_) && is_known(exits_) ? totals : "");
}

void QDDriverVirtualParkingCounter::WorkWithZoneNoSensors() {
  // The places that a sensor finds free belong to another counter.
  int64_t places = places_;
  for (Sensor& sensor : sensors_) places -= ReadWhole(sensor.state) == Cadwel::kFree;
  const int64_t room = std::max<int64_t>(places, 0);
  const auto answer = [](const auto& detectors) {
    return std::ranges::all_of(detectors, &Detector::Answers);
  };
  const bool is_whole = answer(entries_) && answer(exits_);
  int32_t taken = TakenPlaces();
  // An exit has counted too many cars. The next ones that come count all the same.
  if (is_whole && taken < 0) offset_ -= std::exchange(taken, 0);
  const int64_t free = std::clamp<int64_t>(places - taken, 0, room);
  const int64_t full = std::clamp<int64_t>(places_ - free, 0, room);

  if (free > 0) surplus_ = 0;

  // As many as are shown, unless a module's cars are missing in that.
  if (is_whole) {
    KeepCount(places - free, taken - (places - free));
  } else {
    KeepCount(taken);
  }

  const CSingleLock values(&mutex_, TRUE);
  SetCount(kEmpty, static_cast<int>(free));
  SetCount(kFull, static_cast<int>(full));
  Variable(kOffset)->SetValue(static_cast<double>(free));
  Variable(kOccupancy)->SetValue(Variable(kFullPercent)->Value());
  record_due_ = true;
}

void QDDriverVirtualParkingCounter::WorkForceVariables() {
  bool has_free_places = false;
  for (const ForcedValue& forced : TakeForcedValues()) {
    if (forced.index == kBright) {
      ForceBrightness(forced.value);
    } else if (std::exchange(has_free_places, true)) {
      RetryForcedValue(forced);  // OFFSET has to wait until EMPTY is known
    } else {
      ForceFreePlaces(Truncated(forced.value));
    }
  }
}

void QDDriverVirtualParkingCounter::ForceBrightness(double percent) {
  QDValue value;
  value.SetNumeric(Truncated(percent));
  for (const Sensor& sensor : sensors_) {
    QDDriverVariable brightness(QDFormat(L"%s.BRIGHT", sensor.device->Name()));
    if (brightness.Lock()) brightness.SetValue(value);
  }
  const CSingleLock values(&mutex_, TRUE);
  Variable(kBright)->SetValue(percent);
}

void QDDriverVirtualParkingCounter::ForceFreePlaces(int places) {
  for (auto* detectors : {&entries_, &exits_}) {
    for (Detector& detector : *detectors) detector.Rebase();
  }
  offset_ = int64_t{places_} - places;
  surplus_ = 0;
}
