#include "driversupport/devices/common/model_device.h"

#include "driversupport/connections/driver_connection.h"
#include "driversupport/counters/period_record.h"
#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/devices/common/name_pattern.h"
#include "driversupport/history/continued_file.h"
#include "tools/log_file.h"
#include "tools/texts/text_id.h"

namespace {

// In registers or coils. The compiler names a kind that is missing here or below.
int Width(Raw raw) {
  switch (raw) {
    case Raw::kU16:
    case Raw::kU16OrNone:
    case Raw::kS16:
    case Raw::kBit:
    case Raw::kBitRun:
    case Raw::kCoil:
    case Raw::kInvertedCoil:
      return 1;
    case Raw::kU32:
    case Raw::kS32:
    case Raw::kSplitS32:
    case Raw::kS32ByPower:
    case Raw::kS32NegatedByPower:
      return 2;
    case Raw::kU32AndThousandths:
      return 3;
  }
  return 0;
}

// Whether the field tells that there is no reading. No quantity comes near the ends of 32 bits, and
// no counter of alarms stays at half of 16.
bool SaysNone(const ModelTables::BlockField& field, bool is_counter, const ModbusStation& reply) {
  switch (field.raw) {
    case Raw::kU16OrNone:
      return reply.Register(field.address) == 0xFFFF;
    case Raw::kU16:
      return is_counter && IsNoReading(reply.Register(field.address), 16, true);
    case Raw::kU32:
    case Raw::kU32AndThousandths:
      return IsNoReading(reply.Pair(field.address), 32);
    default:
      return false;
  }
}

double RawNumber(const ModelTables::BlockField& field, const ModbusStation& reply) {
  switch (field.raw) {
    case Raw::kU16:
    case Raw::kU16OrNone:
      return reply.Register(field.address);
    case Raw::kS16:
      return static_cast<int16_t>(reply.Register(field.address));
    case Raw::kBit:
    case Raw::kBitRun:
      return reply.Register(field.address) >> field.bit & 1;
    case Raw::kU32:
      return reply.Pair(field.address);
    case Raw::kS32:
    case Raw::kSplitS32:
    case Raw::kS32ByPower:
    case Raw::kS32NegatedByPower:
      return reply.SignedPair(field.address);
    case Raw::kU32AndThousandths:
      return reply.Pair(field.address) + reply.Register(field.address + 2) * 0.001;
    case Raw::kCoil:
      return reply.Coil(field.address);
    case Raw::kInvertedCoil:
      return !reply.Coil(field.address);
  }
  return 0;
}

}  // namespace

QDModelDevice::QDModelDevice(const ModelTables& tables)
    : QDDriverDevice(tables.Size()), tables_(tables) {
  for (int i = 0; i < tables.Size(); ++i) SetVariable(i, tables.MakeVariable(i));
  Variable(L"VDTTM")->SetValue(QDDateTime::LTC().OleDateTime());
  Variable(L"STATUS")->SetValue(kStatusStarting);
}

bool QDModelDevice::Start() {
  QDDriverDevice::Start();
  pending_resets_ = 0;
  refuses_resets_ = false;
  SetFlags(Model().flags);
  return true;
}

bool QDModelDevice::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDDriverDevice::VariableValueInfo(index, info)) return false;
  const auto is_this = [&](const Output& output) {
    return tables_.Find(output.variable) == static_cast<int>(index);
  };
  if (std::ranges::any_of(Model().outputs, is_this) ||
      NameMatchesAny(Model().switches, info.name)) {
    info.enum_codes = {0, 1};
    info.enum_texts = {"<textId>IDS_00607</textId>", "<textId>IDS_00608</textId>"};
  }
  return true;
}

bool QDModelDevice::ResetVariableValue(unsigned index) {
  // At once: a reply decoded between the two would bring the old extreme back.
  CSingleLock lock(&mutex_, TRUE);
  if (!QDDriverDevice::ResetVariableValue(index)) return false;
  AskResets(ResetsOf(index));
  return true;
}

void QDModelDevice::UpdateUserUnits(const XmlNode& node) {
  for (size_t i = 0; i < Model().units.size(); ++i) {
    const UnitGroup& group = Model().units[i];
    const XmlNode* unit = node.NodeV(L"Unit?Name=%s?", group.name);
    if (!unit) continue;
    const auto number = [unit](const wchar_t* key, int missing) {
      const XmlNode* element = unit->Node(key);
      return element ? ReadInt(element->Value()) : missing;
    };
    const int factor = group.scaled ? number(L"Factor", group.factor) : 0;
    const int shown = number(L"Decimals", group.decimals);
    for (int member : tables_.UnitMembers(static_cast<int>(i))) {
      Variable(member)->SetUserUnits(factor, shown);
    }
  }
}

int QDModelDevice::Work(QDDriverConnection& connection) {
  const uint32_t known = serial_number_;
  const std::optional<int> answer = PrepareWork(connection);
  if (!answer && known != 0 && serial_number_ == known && connection.IsInDoubt()) {
    if (!TellsNumber(connection)) return CountFailure();
    connection.EndDoubt();
    if (version_pending_) return kCallAgain;
  }
  if (known != 0 && serial_number_ != known) NoteExchange(connection);
  if (answer) return *answer;
  if (!PreparePolling(connection) || !WriteResets(connection)) return CountFailure();
  if (ForcePending()) WriteForcedOutputs(connection);
  step_ = NextBlock(step_ - 1);  // the options may have changed
  return step_ < static_cast<int>(Model().blocks.size()) ? ReadBlock(connection)
                                                         : FinishCycle(connection);
}

bool QDModelDevice::TellsNumber(QDDriverConnection& connection) {
  const uint32_t known = serial_number_;
  const bool answers = ReadVersion(connection, true);
  const uint32_t told = std::exchange(serial_number_, known);
  // Another instrument, unless a gateway says 0 for one that is off.
  if (told != known && told != 0) CheckIdentity();
  return answers;
}

bool QDModelDevice::WriteResets(QDDriverConnection& connection) {
  for (const Reset& reset : Model().resets) {
    // A request that comes meanwhile stands for itself.
    if (!(pending_resets_.fetch_and(~reset.which) & reset.which)) continue;
    if (!WriteReset(connection, reset)) {
      AskResets(reset.which);
      return false;
    }
    silence_.NoteValues();
    fresh_values_ = false;
    if (reset.restart) step_ = 0;
  }
  return true;
}

bool QDModelDevice::WriteReset(QDDriverConnection& connection, const Reset& reset) {
  return std::ranges::all_of(reset.coils, [&](int coil) {
    return coil == 0 || SwitchOnToReset(connection, coil, reset.function);
  });
}

bool QDModelDevice::SwitchOnToReset(QDDriverConnection& connection, int coil, int function) {
  ModbusStation station = Station(connection);
  if (station.WriteCoil(coil, true, function)) return true;
  if (station.Lacks() && !std::exchange(refuses_resets_, true)) {
    AnnounceInLog(
        Format(L"\"%s\" refuses to reset its extremes: what is stored is older than its period\n",
               Name()));
  }
  return station.Lacks();
}

void QDModelDevice::WriteForcedOutputs(QDDriverConnection& connection) {
  for (const ForcedValue& forced : TakeForcedValues()) {
    for (const Output& output : Model().outputs) {
      if (tables_.Find(output.variable) != static_cast<int>(forced.index)) continue;
      const bool on = static_cast<int>(forced.value) != 0;
      ModbusStation station = Station(connection);
      if (!station.WriteCoil(output.coil, on)) NotForced(forced, station.Lacks());
    }
  }
}

int QDModelDevice::ReadBlock(QDDriverConnection& connection) {
  const Block& block = Model().blocks[step_];
  ModbusStation station = Station(connection);
  const int count = BlockCount(step_);
  const auto read = [&] {
    return block.function == kReadCoils ? station.ReadCoils(block.start, count)
                                        : station.ReadRegisters(block.start, count, block.function);
  };
  if (!read()) return CountFailure();
  const bool says_nothing = block.function != kReadCoils && station.SaysNothing(0);
  double gain = 0;
  if (says_nothing || HasJumped(step_, station, gain)) {
    if (!TellsNumber(connection)) return CountFailure();
    if (version_pending_) return kCallAgain;
    // Its gateway has answered for it, as the reply got lost.
    if (says_nothing && !read()) return CountFailure();
  }
  usual_gain_ = std::max(usual_gain_, gain);
  if (block.none_yet != 0 && station.Pair(block.start) == block.none_yet) {
    ForgetValues(step_);
    return BlockDone(connection);
  }
  {
    CSingleLock lock(&mutex_, TRUE);
    // These extremes are about to be reset: they are read again afterwards.
    if (pending_resets_ & block.stale_after) return kCallAgain;
    if (IsSetAtItsKeys() && HasLeaped(step_, station)) {
      // Once the instrument is identified anew, its values are taken wherever they stand.
      for (const int i : tables_.Counters()) Variable(i)->invalidateInstantaneousValue();
      for (const auto& field : tables_.Fields(step_)) {
        Variable(field.variable)->invalidateInstantaneousValue();
      }
      CheckIdentity();
      step_ = 0;
      return kCallAgain;
    }
    Decode(step_, station);
  }
  return BlockDone(connection);
}

int QDModelDevice::BlockDone(QDDriverConnection& connection) {
  silence_.NoteValues();
  step_ = NextBlock(step_);
  return step_ < static_cast<int>(Model().blocks.size()) ? kCallAgain : FinishCycle(connection);
}

int QDModelDevice::NextBlock(int block) const {
  const auto enabled = [this](int variable) { return Variable(variable)->Enabled(); };
  const auto skipped = [&](int i) {
    const std::vector<int>& users = tables_.OnlyWith(i);
    return (!users.empty() && std::ranges::none_of(users, enabled)) || SkipsBlock(i) ||
           (Model().blocks[i].before_records && !record_is_near_);
  };
  do {
    ++block;
  } while (block < static_cast<int>(Model().blocks.size()) && skipped(block));
  return block;
}

int QDModelDevice::FinishCycle(QDDriverConnection& connection) {
  constexpr double kFading = 0.95;
  usual_gain_ *= kFading;
  CompleteCycle();
  int status = kStatusCommunicating;
  // No failure is counted: the next pass's blocks would forget it, and the line's other devices
  // never have their turn.
  if (EndCycle(connection, status)) SetStatus(status);
  return kTurnOver;
}

void QDModelDevice::ForgetValues(int block) {
  CSingleLock lock(&mutex_, TRUE);
  for (const auto& field : tables_.Fields(block)) Variable(field.variable)->ResetValue();
}

void QDModelDevice::Decode(int block, const ModbusStation& reply) {
  NoteCounterSource();
  const bool says_nothing = Model().blocks[block].function != kReadCoils && reply.SaysNothing();
  for (const ModelTables::BlockField& field : tables_.Fields(block)) {
    if (reply.Has(field.address, Width(field.raw)) && Variable(field.variable)->Enabled()) {
      says_nothing ? Variable(field.variable)->invalidateInstantaneousValue()
                   : DecodeField(field, reply);
    }
  }
  DecodeMore(block, reply);
  if (has_stored_) return;
  for (const int counter : tables_.Counters()) {
    double last = 0;
    if (Variable(counter)->ReadLast(last) && last > 0) counted_.insert(counter);
  }
}

void QDModelDevice::DecodeField(const ModelTables::BlockField& field, const ModbusStation& reply) {
  CVariable& variable = *Variable(field.variable);
  if (SaysNone(field, tables_.CounterOf(field.variable) != nullptr, reply)) {
    return variable.invalidateInstantaneousValue();
  }
  if (field.zero_with >= 0 && Variable(field.zero_with)->Value() == 0) return variable.SetValue(0);
  const double scale = field.scale == kOwnScale ? FieldScale(field.variable) : field.scale;
  const double value = RawNumber(field, reply) * scale;
  const bool splits = field.raw == Raw::kSplitS32;
  if (field.export_variable < 0) return variable.SetValue(splits && value < 0 ? 0 : value);

  const bool exported = splits ? value < 0 : reply.SignedPair(field.sign_address) < 0;
  variable.SetValue(exported ? 0 : value);
  const double as_exported = field.raw == Raw::kS32ByPower ? value : 0 - value;
  Variable(field.export_variable)->SetValue(exported ? as_exported : 0);
}

bool QDModelDevice::HasJumped(int block, const ModbusStation& reply, double& gained) {
  constexpr double kFewCounts = 10, kManyCounts = 100, kSmallPart = 0.001, kFarMore = 4;
  const CSingleLock lock(&mutex_, TRUE);
  if (serial_number_ == 0 || read_from_.serial_number != serial_number_) return false;
  return std::ranges::any_of(tables_.Fields(block), [&](const ModelTables::BlockField& field) {
    CVariable& counter = *Variable(field.variable);
    if (!tables_.CounterOf(field.variable) || !counter.Enabled() ||
        !(has_stored_ || counter.HasStdValue() || counter.HasValue()) ||
        !reply.Has(field.address, Width(field.raw)) || SaysNone(field, true, reply)) {
      return false;
    }
    const double scale = field.scale == kOwnScale ? FieldScale(field.variable) : field.scale;
    const double last = counter.Value(), gain = RawNumber(field, reply) * scale - last;
    gained = std::max(gained, gain / scale);
    return gain < 0 || gain > std::clamp(kFarMore * usual_gain_ * scale, kFewCounts * scale,
                                         std::max(kManyCounts * scale, kSmallPart * last));
  });
}

bool QDModelDevice::HasLeaped(int block, const ModbusStation& reply) const {
  // Another decimal makes a count ten times another, rounded and with what is counted meanwhile.
  // Other values leap by themselves, but seldom all at once and as from watts to kilowatts.
  constexpr double kLeap = 5, kOtherScale = 1000, kRounding = 2.1;
  // A motor that starts takes its currents along, which every scale leaves alone.
  constexpr double kLoad = 30;
  int others = 0, leaping = 0;
  bool has_other_load = false;
  for (const ModelTables::BlockField& field : tables_.Fields(block)) {
    double last = 0;
    if (!reply.Has(field.address, Width(field.raw)) || !Variable(field.variable)->ReadLast(last) ||
        last == 0) {
      continue;
    }
    const bool is_scaled = field.scale == kOwnScale;
    const bool counts = is_scaled && tables_.CounterOf(field.variable);
    const double scale = is_scaled ? FieldScale(field.variable) : field.scale;
    const double ratio = RawNumber(field, reply) * scale / last;
    const double leap = std::max(std::abs(ratio), 1 / std::abs(ratio));
    if (!is_scaled) {
      has_other_load |= leap > kLoad;
      continue;
    }
    if (counts && leap > kLeap) return true;
    if (counts || ratio == 0) continue;  // nothing is the same in every scale
    ++others;
    leaping += leap > kOtherScale / kRounding && leap < kOtherScale * kRounding;
  }
  return others > 1 && leaping == others && !has_other_load;
}

bool QDModelDevice::ReadVersion(QDDriverConnection& connection, bool probe) {
  const Identity& identity = Model().identity;
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(identity.address, 2, identity.function)) return false;
  // The model's code and the serial number are one number.
  TakeSerialNumber(station.Pair(identity.address), identity.divisor);
  return probe || station.Pair(identity.address) / identity.divisor == identity.code ||
         RefuseModel();
}

bool QDModelDevice::ReadFirmwareVersion(QDDriverConnection& connection, int bytes, int& version,
                                        bool* flash) {
  ModbusStation station = Station(connection);
  if (!station.ReadToWriteBack(1400, 3)) return false;
  if (flash) *flash = station.Byte(0) == 'F';
  version = station.Digits(bytes);
  return true;
}

bool QDModelDevice::WriteLineSettings(QDDriverConnection& connection, int station, int baud) {
  constexpr int kTries = 3, kUsualCode = 4;
  const int wanted = RateCode(baud);
  if (baud != 0 && wanted < 0) return false;
  ModbusStation instrument = Station(connection);
  if (!Attempt(kTries, [&] { return instrument.ReadToWriteBack(1000, 3); })) return false;
  const int present = instrument.HighByte(1001);
  if (station < 1 && (baud == 0 || wanted == present)) return true;

  const int fastest = static_cast<int>(Model().rates.size()) - 1;
  int code = baud == 0 ? present : wanted;
  if (code > fastest) code = std::min(fastest, kUsualCode);
  const uint16_t settings[] = {TwoBytes(0, station < 1 ? StNum() : station), TwoBytes(code, 0),
                               TwoBytes(1, 0)};
  if (!Attempt(kTries, [&] { return instrument.WriteRegisters(1000, settings); })) return false;
  return instrument.ApplySettings();  // it may speak with the new ones when it answers this
}

int QDModelDevice::RateCode(int baud) const {
  const auto rate = std::find(Model().rates.begin(), Model().rates.end(), baud);
  return rate == Model().rates.end() ? -1 : static_cast<int>(rate - Model().rates.begin());
}

void QDModelDevice::EnableVariable(int index, bool enable) {
  enable ? Variable(index)->Enable() : Variable(index)->Disable();
}

void QDModelDevice::EnableVariables(std::wstring_view patterns, bool enable) {
  for (int index : tables_.Matching(patterns)) EnableVariable(index, enable);
}

bool QDModelDevice::RequestRead(int steps, const QDDeviceRequest::Job& job) {
  return RequestWithProgress(605_text, true, [&](auto& connection, QDProgress& progress) {
    progress.SetRange(0, steps);
    return job(connection, progress);
  });
}

bool QDModelDevice::RequestWrite(int steps, const QDDeviceRequest::Job& job) {
  return RequestWithProgress(606_text, false, [&](auto& connection, QDProgress& progress) {
    progress.SetRange(0, steps);
    return job(connection, progress);
  });
}

bool QDModelDevice::RequestReset(int coil, const std::vector<int>& counters, int function) {
  return Request([&](auto& connection, auto&) {
    if (!Station(connection).WriteCoil(coil, true, function)) return false;
    CountersWereSet(counters);
    return true;
  });
}

bool QDModelDevice::RequestRecord(QDCfgRecord& record, int steps,
                                  const QDDeviceRequest::Job& attempt) {
  return RequestRead(steps, [&](auto& connection, QDProgress& progress) {
    record.SetStNum(StNum());
    record.SetId(Name());
    return Attempt(request_tries_, [&] {
      return Reach(progress, 0) && attempt(connection, progress) && Reach(progress, steps);
    });
  });
}

void QDModelDevice::DoOneHzCall(const QDDateTime& now) {
  if (!Model().file_tag) return;
  record_is_near_ = SaveClock::IsNearlyDue(now, Period());
  const auto end = save_clock_.Due(now, Period(), [this](const SaveClock::Times& stored) {
    RemoveRecords<QDStdFile>(MonthPathOf(*this, kFileStd), Period(), stored);
  });
  if (!end) return;
  // A lost instrument shows no values, not even its last demand.
  if (Status() != kStatusNoCommunication) PrepareRecord();
  if (fresh_values_ && SaveDone(StoreRecord(*end))) RecordStored();
}

bool QDModelDevice::StoreRecord(const QDDateTime& date) {
  PeriodRecord<QDStdFile> record(mutex_);
  QDStdFile& file = record.Month();
  if (!OpenMonth(file, date) || !record.Begin(FilePath(date, kFileStd), date, Period(),
                                              &counter_sources_, SourcesOfReadings())) {
    return false;
  }

  std::vector<CVariable*> stored;
  std::vector<int> negative;
  {
    CSingleLock lock(&mutex_, TRUE);
    for (int i = 0; i < NVars(); ++i) {
      CVariable& variable = *Variable(i);
      if (!variable.Stored() || !variable.Enabled()) continue;
      const int column = StoredColumn(file, i);
      if (column < 0 || LacksReading(i)) continue;
      stored.push_back(&variable);
      const double value = StoredValue(i, variable);
      if (value < 0 && !ModelTables::HoldsSign(file.VarStdType(column))) {
        negative.push_back(i);  // it would become a huge number
      } else {
        file.SetValue(column, value);
      }
    }
  }
  for (const int i : negative) {
    if (!told_negative_.insert(i).second) continue;
    LogLine(L"%s.%s is negative, which its history cannot hold\n", Name(), Variable(i)->Name());
  }
  // A failed record leaves the period's samples for the next one.
  if (!record.Store()) return false;
  NoteStored();
  CSingleLock lock(&mutex_, TRUE);
  for (CVariable* variable : stored) variable->ResetStdValue();
  return true;
}

bool QDModelDevice::OpenMonth(QDStdFile& file, const QDDateTime& time) {
  StdLayout layout;
  return layout.Take(NewFile()) && OpenToContinue(file, FilePath(time, kFileStd), layout, time);
}

void QDModelDevice::AddModelHeader(StdFileTemplate& header) const {
  for (const auto& [type, code, value] : Model().header) {
    header.AddHeaderVariable(type, code, value == kSavePeriod ? Period().TotalSeconds() : value);
  }
}

StdFileTemplate QDModelDevice::NewFile() {
  StdFileTemplate header(Model().file_tag, "Alpha", 1);
  AddModelHeader(header);
  AddHeader(header);
  int columns = 1;  // the date
  bool has_all = true;
  const CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; i < NVars(); ++i) {
    const CVariable& variable = *Variable(i);
    if (variable.Stored() && variable.Enabled()) {
      header.AddRecordVariable(StoredType(i), variable.StdCode());
      ++columns;
      has_all &= !LacksReading(i);
    }
  }
  for (int i = 0; !has_all && i < columns; i += 32) {
    header.AddRecordVariable(kStdUnsigned32, kStdLacking);
  }
  return header;
}

bool QDModelDevice::LacksReading(int index) const {
  CVariable& variable = *Variable(index);
  if (!tables_.CounterOf(index)) return false;
  return !(variable.HasStdValue() || variable.HasValue()) ||
         (variable.StdValue() == 0 && counted_.contains(index));
}

bool QDModelDevice::LacksFirstReading() {
  const CSingleLock lock(&mutex_, TRUE);
  const auto lacks = [this](int counter) {
    return Variable(counter)->Enabled() && LacksReading(counter);
  };
  // A gateway loses all at once. One that is 0 beside others was reset, and may stay so for ever.
  const auto counts = [this](int counter) { return Variable(counter)->StdValue() > 0; };
  return !has_stored_ && std::ranges::any_of(tables_.Counters(), lacks) &&
         std::ranges::none_of(tables_.Counters(), counts);
}

void QDModelDevice::NoteStored() {
  // A gateway may take longer to have it back.
  if (LacksFirstReading()) return;
  has_stored_ = true;
  counted_.clear();
}

bool QDModelDevice::PreparePolling(QDDriverConnection&) { return true; }
bool QDModelDevice::SkipsBlock(int) const { return false; }
int QDModelDevice::BlockCount(int block) const { return Model().blocks[block].count; }
double QDModelDevice::FieldScale(int) const { return 1; }
void QDModelDevice::DecodeMore(int, const ModbusStation&) {}
bool QDModelDevice::EndCycle(QDDriverConnection&, int&) { return true; }
uint32_t QDModelDevice::ResetsOf(unsigned) const {
  return Model().resets.empty() ? 0 : Model().resets[0].which;
}
void QDModelDevice::PrepareRecord() {}
double QDModelDevice::StoredValue(int, CVariable& variable) const { return variable.StdValue(); }
std::optional<CounterRange> QDModelDevice::CounterOf(int index) const {
  const CounterRange* counter = tables_.CounterOf(index);
  return counter ? std::optional(*counter) : std::nullopt;
}
double QDModelDevice::CountsAs(int counter, const StdLayout*) const {
  return CounterOf(counter)->step;
}
uint16_t QDModelDevice::StoredType(int index) const { return Variable(index)->StdType(); }
int QDModelDevice::StoredColumn(const QDStdFile& file, int index) const {
  return file.StdCode2VarIndex(Variable(index)->StdCode());
}
void QDModelDevice::AddHeader(StdFileTemplate&) const {}
