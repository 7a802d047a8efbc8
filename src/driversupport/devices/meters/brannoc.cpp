#include "driversupport/devices/meters/brannoc.h"

#include <cmath>

#include "driversupport/counters/counter_history.h"
#include "driversupport/devices/common/channel_rows.h"
#include "driversupport/devices/common/quantities.h"
#include "driversupport/history/std_file.h"
#include "platform/system/threads.h"
#include "support/driver_types.h"

namespace {

using enum Phases;

constexpr int kModules = QDDriverDeviceBrannoc::kMostSlaves + 1;
constexpr int kChannels = 8;
constexpr uint32_t kLogged = 0x74;
constexpr uint16_t kNoValue = 0xFFFF;

// A module's registers, and its variables: the currents come first in both.
constexpr int kRegisters = 11, kVoltageAt = 8, kInputsAt = 9, kNumberAt = 10;
constexpr int kModuleVariables = 18, kVoltage = 8, kFirstInput = 9, kNumber = 17;
constexpr int FirstOf(int module) { return 2 + module * kModuleVariables; }

// Storage codes go by register. Older files count them from 1, where they fall among the codes that
// are scaled as voltages, powers and so on; no scale applies up here.
constexpr uint16_t kCodeBase = 2500;

// name, phases, title, samples, units, factor, decimals, user decimals, flags, type, codes
constexpr VariableRow kCurrentRow[] = {
    {L"AI#", kNone, "160 #", kMean, kUnitsAmpere, 0, 2, -1, kLogged, kStdDouble, {kCodeBase + 1}}};
constexpr VariableRow kVoltageRow[] = {
    {L"VI", kNone, "157", kMean, kUnitsVolt, 0, 1, -1, kLogged, kStdDouble, {kCodeBase + 9}}};
constexpr VariableRow kInputRow[] = {PlainRow(L"DI#", "572#", kMean)};
constexpr VariableRow kNumberRow[] = {PlainRow(L"NPER", "283")};

constexpr auto kVariables = [] {
  constexpr VariableGroup kOfModule[] = {{kCurrentRow, ValueKind::kInstant, 1, kChannels},
                                         {kVoltageRow},
                                         {kInputRow, ValueKind::kInstant, 1, kChannels},
                                         {kNumberRow}};
  std::array<VariableGroup, 1 + kModules * std::size(kOfModule)> groups = {{{kTimeAndStatus}}};
  size_t next = 1;
  for (int module = 0; module < kModules; ++module) {
    for (VariableGroup group : kOfModule) {
      group.module = module;
      group.code_offset = module * kRegisters;
      groups[next++] = group;
    }
  }
  return groups;
}();

// One a module.
constexpr auto kBlocks = [] {
  std::array<Block, kModules> blocks = {};
  for (int module = 0; module < kModules; ++module)
    blocks[module] = {4, module * kRegisters, kRegisters};
  return blocks;
}();

constexpr int kRates[] = {9600, 19200, 38400, 57600};
constexpr UnitGroup kUnits[] = {{L"V", true, 1, L"VI M#VI"}, {L"A", true, 1, L"AI# M#AI#"}};

constexpr DeviceModel kModel = {
    .type = driver_type::kBrannoc,
    .flags = kLogged,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .identity = {4, 10000, 10'000'000, 111},
    .file_tag = "DrvBrannoc",
    .header = quantity::kMeterHeader,
    .units = kUnits,
};

bool HasNewCodes(const QDStdFile& file) { return file.StdCode2VarIndex(kCodeBase + 1) >= 0; }

}  // namespace

QDDriverDeviceBrannoc::QDDriverDeviceBrannoc() : QDModelDevice(TablesOf<kModel>()) {}

bool QDDriverDeviceBrannoc::ReadVersion(QDDriverConnection& connection, bool probe) {
  constexpr int kSlavesAt = 2100;
  if (!QDModelDevice::ReadVersion(connection, probe)) return false;
  if (probe) return true;
  ModbusStation station = Station(connection);
  if (!station.ReadToWriteBack(kSlavesAt, 1) || station.Register(kSlavesAt) > kMostSlaves)
    return false;
  slaves_ = station.Register(kSlavesAt);
  for (int index = FirstOf(1); index < NVars(); ++index) {
    EnableVariable(index, index < FirstOf(slaves_ + 1));
  }

  for (int module = 0; module <= slaves_; ++module) {
    const int address = module * kRegisters + kNumberAt;
    if (!station.ReadRegisters(address, 1)) return false;
    if (station.Register(address) == kNoValue) continue;
    CSingleLock lock(&mutex_, TRUE);
    Variable(FirstOf(module) + kNumber)->SetValue(station.Register(address));
  }
  return true;
}

// A register without a value, as of a slave that is gone, takes those of its variables away.
void QDDriverDeviceBrannoc::DecodeMore(int block, const ModbusStation& reply) {
  const int start = block * kRegisters, first = FirstOf(block);
  const auto take = [&](int at, int variable, double scale) {
    const uint16_t raw = reply.Register(start + at);
    if (raw == kNoValue) return Variable(first + variable)->invalidateInstantaneousValue();
    Variable(first + variable)->SetValue(static_cast<int16_t>(raw) * scale);
  };
  const uint16_t inputs = reply.Register(start + kInputsAt);
  for (int n = 0; n < kChannels; ++n) {
    take(n, n, 0.01);
    CVariable& input = *Variable(first + kFirstInput + n);
    inputs == kNoValue ? input.invalidateInstantaneousValue() : input.SetValue(inputs >> n & 1);
  }
  take(kVoltageAt, kVoltage, 0.1);
  take(kNumberAt, kNumber, 1);
}

double QDDriverDeviceBrannoc::StoredValue(int, CVariable& variable) const {
  return variable.HasValue() || variable.HasStdValue() ? variable.StdValue() : std::nan("");
}

RecordColumn QDDriverDeviceBrannoc::OwnColumn(QDStdFile& file, int index) const {
  RecordColumn stored = NumbersOf(file, Variable(index)->Stored() ? StoredColumn(file, index) : -1);
  if (!stored) return {};
  return [stored] {
    const std::optional<double> value = stored();
    return value && std::isnan(*value) ? std::nullopt : value;
  };
}

// A file of the old codes keeps its columns: the new codes would hide them.
bool QDDriverDeviceBrannoc::OpenMonth(QDStdFile& file, const QDDateTime& time) {
  return (file.Open(FilePath(time, kFileStd), false) && !HasNewCodes(file)) ||
         QDModelDevice::OpenMonth(file, time);
}

int QDDriverDeviceBrannoc::StoredColumn(const QDStdFile& file, int index) const {
  const uint16_t code = Variable(index)->StdCode();
  if (HasNewCodes(file)) return file.StdCode2VarIndex(code);
  return code - kCodeBase == kStdDate ? -1 : file.StdCode2VarIndex(code - kCodeBase);
}

bool QDDriverDeviceBrannoc::GetDeviceCfg(XmlDocument& cfg) {
  return RequestRead(3, [&](auto& connection, QDProgress& progress) {
    cfg.Create(L"deviceCfg");
    cfg.Root()->SetValue(L"information/id", Name());
    cfg.Root()->SetValue(L"information/description", Description());
    cfg.Root()->SetValue(L"information/stNum", StNum());
    return Attempt(request_tries_, [&] { return ReadCfg(connection, progress, *cfg.Root()); });
  });
}

bool QDDriverDeviceBrannoc::ReadCfg(QDDriverConnection& connection, QDProgress& progress,
                                    XmlNode& cfg) {
  constexpr DWORD kPause = 300;  // between two of these requests
  ModbusStation station = Station(connection);
  if (!Reach(progress, 0) || !station.ReadCoils(10000, 96)) return false;
  cfg.SetValue(L"information/model", station.Options(10088, 8) == 1 ? L"485" : L"UNKNOWN");

  Sleep(kPause);
  if (!Reach(progress, 1) || !station.ReadRegisters(1400, 3)) return false;
  const wchar_t version[] = {station.LowByte(1400), L'.', station.LowByte(1401),
                             station.HighByte(1402), 0};
  cfg.SetValue(L"information/version", version);

  Sleep(kPause);
  if (!Reach(progress, 2) || !station.ReadRegisters(1100, 3)) return false;
  cfg.SetValue(L"transformationRelation/primaryCurrent", station.Pair(1100));
  cfg.SetValue(L"transformationRelation/secondaryCurrent", uint32_t{station.Register(1102)});
  return Reach(progress, 3);
}
