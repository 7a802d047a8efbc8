#include "driversupport/devices/protection/ostrak_trips.h"

#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/common/leakage_relay.h"
#include "driversupport/history/monthly_files.h"
#include "driversupport/logged/month_files.h"

namespace {

constexpr int kSlots = 100, kLargestBatch = 30, kChannels = 8;
constexpr int kRing = 1024, kSlotSize = 4;  // registers: two of time, current, channel and check
constexpr uint16_t kChannelCode = 4000;

int SlotAddress(int slot) { return kRing + kSlotSize * slot; }
int InRing(int slot) { return (slot + kSlots) % kSlots; }

// Invalid when the fields make no date.
QDDateTime Unpack(uint32_t packed) {
  const auto bits = [packed](int lowest, int count) {
    return static_cast<int>(packed >> lowest & ((1u << count) - 1));
  };
  const QDDateTime time(2000 + bits(26, 6), bits(22, 4), bits(17, 5), bits(12, 5), bits(6, 6),
                        bits(0, 6), 0, 0);
  return time.Valid() && PackRelayTime(time) == packed
             ? time
             : QDDateTime::FromSeconds(QDDateTime::kInvalid);
}

// The current record's time, without the count that stands in its milliseconds.
QDDateTime WholeSecond(const QDStdFile& file) {
  QDDateTime time;
  file.RecordDate(time);
  return QDDateTime::FromSeconds(time.Seconds());
}

int CodedValue(const QDStdFile& file, uint16_t code) {
  return static_cast<int>(static_cast<int64_t>(file.VarValue(file.StdCode2VarIndex(code))));
}

bool HasTripColumns(const QDStdFile& file) {
  return file.StdCode2VarIndex(kStdDate) >= 0 && file.StdCode2VarIndex(kChannelCode) >= 0 &&
         file.StdCode2VarIndex(kLeakageCode) >= 0;
}

int RecordsOfSecond(QDStdFile& file, const QDDateTime& time) {
  const int first = file.SearchByTime(time, 1);
  int count = 0;
  while (first >= 0 && file.GoRecord(first + count) && WholeSecond(file) == time) ++count;
  return count;
}

}  // namespace

uint32_t PackRelayTime(const QDDateTime& time) {
  return static_cast<uint32_t>(time.Year() - 2000) << 26 | time.Month() << 22 | time.Day() << 17 |
         time.Hour() << 12 | time.Minute() << 6 | time.Second();
}

void TripLog::SetWriteIndex(int slot) {
  if (slot > kSlots) return;
  write_index_ = InRing(slot);
  if (state_ == State::kNotStarted) {
    read_index_ = write_index_;
    state_ = State::kCatchingUp;
  }
  if (state_ == State::kCatchingUp && SlotsLeftBehind() <= 0) EndCatchUp();
}

// Trips that came meanwhile have taken the oldest slots.
int TripLog::SlotsLeftBehind() const {
  return kSlots - gone_back_ - InRing(write_index_ - read_index_);
}

void TripLog::EndCatchUp() { state_ = State::kFollowing; }

// A batch does not go round the ring's end.
int TripLog::BatchSize() const {
  switch (state_) {
    case State::kCatchingUp:
      return std::min({kLargestBatch, SlotsLeftBehind(), InRing(read_index_ - gone_back_ - 1) + 1});
    case State::kFollowing:
      return std::min({kLargestBatch, InRing(write_index_ - read_index_), kSlots - read_index_});
    default:
      return 0;
  }
}

bool TripLog::ReadEvents(ModbusStation& station) {
  const int count = BatchSize();
  const bool backwards = state_ == State::kCatchingUp;
  const int first = backwards ? InRing(read_index_ - gone_back_ - count) : read_index_;
  if (!station.ReadRegisters(SlotAddress(first), kSlotSize * count)) return false;
  if (backwards) {
    gone_back_ += count;
    int slot = first + count - 1;
    while (slot >= first && TakeEarlier(station, slot)) --slot;
    if (slot >= first || SlotsLeftBehind() <= 0) EndCatchUp();
    return true;
  }
  for (int slot = first; slot < first + count; ++slot) {
    if (const std::optional<tagEvent> event = EventAt(station, slot)) pending_.push_back(*event);
  }
  read_index_ = InRing(first + count);
  return true;
}

bool TripLog::TakeEarlier(const ModbusStation& reply, int slot) {
  const std::optional<tagEvent> event = EventAt(reply, slot);
  // A damaged slot is passed over; an empty one was never written.
  if (!event) return reply.Pair(SlotAddress(slot)) != 0 || reply.Pair(SlotAddress(slot) + 2) != 0;
  if (IsStored(*event)) return false;
  pending_.push_front(*event);
  return true;
}

std::optional<TripLog::tagEvent> TripLog::EventAt(const ModbusStation& reply, int slot) {
  const int at = SlotAddress(slot);
  int sum = 0;
  for (int i = at; i < at + kSlotSize; ++i) sum += reply.HighByte(i) + reply.LowByte(i);
  const tagEvent event = {reply.Pair(at), reply.Register(at + 2), reply.HighByte(at + 3)};
  const bool sound = sum % 256 == 0xFF && event.channel >= 1 && event.channel <= kChannels &&
                     Unpack(event.date).Valid();
  return sound ? std::optional(event) : std::nullopt;
}

QDWString TripLog::HSTFileName(const QDDateTime& time) const {
  return device_.FilePath(time, QDDriverDevice::kFileHst);
}

bool TripLog::CreateHst(const wchar_t* path) const {
  StdFileTemplate header(file_tag_, "Alpha", 1);
  for (const StdHeader& row : kRelayHeader) {
    if (row.code != kStdPeriod) {
      header.AddHeaderVariable(row.type, row.code, static_cast<double>(row.value));
    }
  }
  header.AddRecordVariable(kStdSigned8, kChannelCode);
  header.AddRecordVariable(kStdUnsigned32, kLeakageCode);
  // Counts the trips of one second, since a file takes no time twice.
  header.AddRecordVariable(kStdUnsigned16, kStdMilliseconds);
  return QDStdFile::Create(path, header);
}

bool TripLog::IsStored(const tagEvent& event) const {
  // Only records of that very time are compared. Later ones tell nothing, as the relay's clock may
  // have been put back.
  const QDDateTime time = Unpack(event.date).LTC2UTC();
  QDStdFile file;
  if (!file.Open(HSTFileName(time), true)) return false;
  for (int i = file.SearchByTime(time, 1); i >= 0 && file.GoRecord(i); ++i) {
    if (WholeSecond(file) != time) break;
    if (CodedValue(file, kLeakageCode) == event.current &&
        CodedValue(file, kChannelCode) == event.channel) {
      return true;
    }
  }
  return false;
}

void TripLog::SaveEvents() {
  if (state_ != State::kFollowing || pending_.empty()) return;
  QDStdFile file;
  const auto open = [&](const wchar_t* path, const QDDateTime&) {
    return OpenToAdd(file, path, [&] { return CreateHst(path); });
  };
  MonthlyFiles months(file, MonthPathOf(device_, QDDriverDevice::kFileHst), open);
  while (!pending_.empty() && months.Store(Unpack(pending_.front().date).LTC2UTC(),
                                           [&] { return Store(file, pending_.front()); })) {
    pending_.pop_front();
  }
}

// True also for a trip that the file can never take: older files hold only one a second.
bool TripLog::Store(QDStdFile& file, const tagEvent& event) {
  constexpr int kMostInASecond = 1000;
  if (!HasTripColumns(file)) return false;
  const QDDateTime time = Unpack(event.date).LTC2UTC();
  const int count_column = file.StdCode2VarIndex(kStdMilliseconds);
  const int before = RecordsOfSecond(file, time);
  if (before >= (count_column < 0 ? 1 : kMostInASecond)) return true;
  if (!file.NewRecord()) return false;
  file.SetValue(file.StdCode2VarIndex(kStdDate), time.OleDateTime());
  file.SetValue(file.StdCode2VarIndex(kChannelCode), static_cast<double>(event.channel));
  file.SetValue(file.StdCode2VarIndex(kLeakageCode), static_cast<double>(event.current));
  if (count_column >= 0) file.SetValue(count_column, static_cast<double>(before));
  return file.Update();
}

bool TripLog::IsTripVariable(int index) const {
  return index >= first_variable_ && index < first_variable_ + kChannels;
}

bool TripLog::LoadHistoric(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) const {
  data.SetPeriod(device_.Period());
  return LoadMonths(from, to, [&](const QDDateTime& month) {
    return LoadFile(data, from, to, HSTFileName(month));
  });
}

bool TripLog::LoadFile(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
                       const wchar_t* path) const {
  // The distance at which two trips of one channel in the same second are shown.
  constexpr QDDateTimeSpan kApart(0, 0, 0, 0, 20, 0);
  QDStdFile file;
  if (!file.Open(path, true) || !HasTripColumns(file)) return false;
  const std::vector<WantedVariable> wanted = WantedVariables(data.Info(), device_);
  for (int i = file.SearchByTime(from, 1); i >= 0 && i < file.NRecords(); ++i) {
    if (!file.GoRecord(i) || WholeSecond(file) < from) continue;
    if (WholeSecond(file) > to) break;
    const int index = first_variable_ + CodedValue(file, kChannelCode) - 1;
    for (const WantedVariable& variable : wanted) {
      if (variable.index != index || !IsTripVariable(index)) continue;
      QDDateTime time = WholeSecond(file);
      while (data.NewRecord(time).IsValid(variable.position)) time += kApart;
      data.NewRecord(time).SetValue(variable.position, CodedValue(file, kLeakageCode) / 1000.0);
    }
  }
  return true;
}
