#include "driversupport/devices/common/model_device.h"

#include "driversupport/connections/driver_connection.h"
#include "driversupport/history/std_file.h"

QDModelDevice::QDModelDevice(const ModelTables& tables)
    : QDDriverDevice(tables.Size()), tables_(tables) {
  for (int i = 0; i < tables.Size(); ++i) SetVariable(i, tables.MakeVariable(i));
  Variable(L"VDTTM")->SetValue(QDDateTime::LTC().OleDateTime());
  Variable(L"STATUS")->SetValue(kStatusStarting);
}

bool QDModelDevice::Start() {
  QDDriverDevice::Start();
  pending_resets_ = 0;
  SetFlags(Model().flags);
  return true;
}

// --- What users see and ask -------------------------------------------------------------------

bool QDModelDevice::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDDriverDevice::VariableValueInfo(index, info)) return false;
  for (const Output& output : Model().outputs) {
    if (tables_.Find(output.variable) != static_cast<int>(index)) continue;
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
    const int factor = group.scaled ? ReadInt(unit->Value(L"Factor", L"500")) : 0;
    const XmlNode* decimals = unit->Node(L"Decimals");
    const int shown = decimals ? ReadInt(decimals->Value()) : group.decimals;
    for (int member : tables_.UnitMembers(static_cast<int>(i))) {
      Variable(member)->SetUserUnits(factor, shown);
    }
  }
}

// --- The polling cycle ------------------------------------------------------------------------

int QDModelDevice::Work(QDDriverConnection& connection) {
  if (const std::optional<int> answer = PrepareWork(connection)) return *answer;
  if (!PreparePolling(connection) || !WriteResets(connection)) return CountFailure();
  WriteForcedOutputs(connection);
  return ReadBlock(connection);
}

bool QDModelDevice::WriteResets(QDDriverConnection& connection) {
  for (const Reset& reset : Model().resets) {
    // A request that comes meanwhile stands for itself.
    if (!(pending_resets_.fetch_and(~reset.which) & reset.which)) continue;
    for (int coil : reset.coils) {
      if (coil == 0 || Station(connection).WriteCoil(coil)) continue;
      AskResets(reset.which);
      return false;
    }
    failures_ = 0;
    fresh_values_ = false;
    if (reset.restart) step_ = 0;
  }
  return true;
}

void QDModelDevice::WriteForcedOutputs(QDDriverConnection& connection) {
  if (!ForcePending()) return;
  for (const ForcedValue& forced : TakeForcedValues()) {
    for (const Output& output : Model().outputs) {
      if (tables_.Find(output.variable) != static_cast<int>(forced.index)) continue;
      const bool on = static_cast<int>(forced.value) != 0;
      if (!Station(connection).WriteCoil(output.coil, on)) RetryForcedValue(forced);
    }
  }
}

int QDModelDevice::ReadBlock(QDDriverConnection& connection) {
  const Block& block = Model().blocks[step_];
  ModbusStation station = Station(connection);
  const bool read = block.function == 1
                        ? station.ReadCoils(block.start, block.count)
                        : station.ReadRegisters(block.start, block.count, block.function);
  if (!read) return CountFailure();
  failures_ = 0;
  if (block.none_yet != 0 && station.Pair(block.start) == block.none_yet) {
    step_ = 0;
    return kTurnOver;
  }
  {
    CSingleLock lock(&mutex_, TRUE);
    // These extremes are about to be reset: they are read again afterwards.
    if (pending_resets_ & block.stale_after) return kCallAgain;
    Decode(step_, station);
  }
  step_ = NextBlock(step_);
  return step_ < static_cast<int>(Model().blocks.size()) ? kCallAgain : FinishCycle(connection);
}

int QDModelDevice::NextBlock(int block) const {
  const auto skipped = [this](int i) {
    const int only_with = tables_.OnlyWith(i);
    return (only_with >= 0 && !Variable(only_with)->Enabled()) || SkipsBlock(i);
  };
  do {
    ++block;
  } while (block < static_cast<int>(Model().blocks.size()) && skipped(block));
  return block;
}

int QDModelDevice::FinishCycle(QDDriverConnection& connection) {
  CompleteCycle();
  int status = kStatusCommunicating;
  if (!EndCycle(connection, status)) return CountFailure();
  SetStatus(status);
  return kTurnOver;
}

void QDModelDevice::Decode(int block, const ModbusStation& reply) {
  for (const ModelTables::BlockField& field : tables_.Fields(block)) {
    const auto number = [&] {
      switch (field.raw) {
        case Raw::kU16:
          return reply.Register(field.address) * field.scale;
        case Raw::kU32:
          return reply.Pair(field.address) * field.scale;
        case Raw::kU32AndThousandths:
          return reply.Pair(field.address) + reply.Register(field.address + 2) * 0.001;
        case Raw::kCoil:
          return reply.Coil(field.address) ? 1.0 : 0.0;
        default:
          return static_cast<int32_t>(reply.Pair(field.address)) * field.scale;
      }
    };
    double value = number();
    if (field.export_variable >= 0) {
      const bool by_power = field.raw == Raw::kS32ByPower;
      const bool exported =
          by_power ? static_cast<int32_t>(reply.Pair(field.sign_address)) < 0 : value < 0;
      if (exported && !by_power) value = -value;
      Variable(field.variable)->SetValue(exported ? 0 : value);
      Variable(field.export_variable)->SetValue(exported ? value : 0);
    } else {
      Variable(field.variable)->SetValue(value);
    }
  }
  DecodeMore(block, reply);
}

// --- Identification ---------------------------------------------------------------------------

bool QDModelDevice::ReadIdentity(QDDriverConnection& connection, const Identity& identity,
                                 bool probe) {
  ModbusStation station = Station(connection);
  if (!station.ReadRegisters(identity.address, 2, identity.function)) return false;
  return probe || station.Pair(identity.address) / identity.divisor == identity.code ||
         RefuseModel();
}

bool QDModelDevice::ReadFirmwareVersion(QDDriverConnection& connection, int bytes, int& version) {
  ModbusStation station = Station(connection);
  if (!station.ReadRegisters(1400, 3)) return false;
  version = 0;
  for (int i = 0; i < bytes; ++i) {
    const uint8_t digit = station.Byte(i);
    if (digit >= '0' && digit <= '9') version = version * 10 + digit - '0';
  }
  return true;
}

int QDModelDevice::RateCode(int baud) const {
  const auto rate = std::find(Model().rates.begin(), Model().rates.end(), baud);
  return rate == Model().rates.end() ? -1 : static_cast<int>(rate - Model().rates.begin());
}

void QDModelDevice::EnableVariable(int index, bool enable) {
  enable ? Variable(index)->Enable() : Variable(index)->Disable();
}

// --- Records ----------------------------------------------------------------------------------

void QDModelDevice::DoOneHzCall(const QDDateTime& now) {
  if (!SaveDue(now)) return;
  PrepareRecord();
  if (fresh_values_ && SaveDone(now, StoreRecord(PeriodStart(now)))) RecordStored();
}

bool QDModelDevice::StoreRecord(const QDDateTime& date) {
  QDStdFile file;
  if (!OpenMonth(file, date)) return false;
  const int date_index = file.StdCode2VarIndex(kStdDate);
  if (date_index < 0 || !file.NewRecord()) return false;
  file.SetValue(date_index, date.OleDateTime());

  std::vector<CVariable*> stored;
  {
    CSingleLock lock(&mutex_, TRUE);
    for (int i = 0; i < NVars(); ++i) {
      CVariable& variable = *Variable(i);
      if (!variable.Stored() || !variable.Enabled()) continue;
      const int column = file.StdCode2VarIndex(variable.StdCode());
      if (column < 0) continue;
      file.SetValue(column, StoredValue(i, variable));
      stored.push_back(&variable);
    }
  }
  // A failed record leaves the period's samples for the next one.
  if (!file.Update()) return false;
  CSingleLock lock(&mutex_, TRUE);
  for (CVariable* variable : stored) variable->ResetStdValue();
  return true;
}

bool QDModelDevice::OpenMonth(QDStdFile& file, const QDDateTime& time) const {
  QDWString path;
  FileName(path, time, kFileStd);
  return OpenToAdd(file, path, [&] { return CreateStd(path); });
}

bool QDModelDevice::CreateStd(const wchar_t* path) const {
  StdFileTemplate header(Model().file_tag, "Alpha", 1);
  for (const StdHeader& row : Model().header) {
    header.AddHeaderVariable(
        row.type, row.code,
        static_cast<double>(row.value == kSavePeriod ? Period().TotalSeconds() : row.value));
  }
  AddHeader(header);
  for (int i = 0; i < NVars(); ++i) {
    const CVariable& variable = *Variable(i);
    if (variable.Stored() && variable.Enabled()) {
      header.AddRecordVariable(variable.StdType(), variable.StdCode());
    }
  }
  return QDStdFile::Create(path, header);
}

// --- What most models leave as it is ----------------------------------------------------------

bool QDModelDevice::PreparePolling(QDDriverConnection&) { return true; }
bool QDModelDevice::SkipsBlock(int) const { return false; }
void QDModelDevice::DecodeMore(int, const ModbusStation&) {}
bool QDModelDevice::EndCycle(QDDriverConnection&, int&) { return true; }
uint32_t QDModelDevice::ResetsOf(unsigned) const {
  return Model().resets.empty() ? 0 : Model().resets[0].which;
}
void QDModelDevice::PrepareRecord() {}
double QDModelDevice::StoredValue(int, CVariable& variable) const { return variable.StdValue(); }
void QDModelDevice::RecordStored() {}
std::optional<Counter> QDModelDevice::CounterOf(int index) const {
  const Counter* counter = tables_.CounterOf(index);
  return counter ? std::optional(*counter) : std::nullopt;
}
void QDModelDevice::AddHeader(StdFileTemplate&) const {}
