#include "driversupport/devices/meters/wendra.h"

#include <cmath>
#include <map>
#include <utility>

#include "driversupport/devices/common/channel_rows.h"
#include "support/driver_types.h"

namespace {

using enum Phases;
using enum Raw;

constexpr int kSteps = 14;
constexpr uint32_t kLogged = 0x74;
constexpr int kPrimaryAt = 101, kStepsAt = 110, kOutputsAt = 113;

// name, phases, title, samples, units, factor, decimals, user decimals, flags, type, codes
constexpr VariableRow kValues[] = {
    {L"AI", kNone, "160", kMean, kUnitsAmpere, 0, 3, -1, kLogged, 0x1000, {11}},
    {L"DAI", kNone, "924", kMean, kUnitsPercent, 0, 1, -1, kLogged, 0x5000, {1014}},
    {L"COSI", kNone, "32961", kMeanPowerFactor, kUnitsPowerFactor, 0, 2, -1, kLogged, 0, {1033}},
    PlainRow(L"QUADRANT", "32962"),
    PlainRow(L"ALARM", "32963"),
    PlainRow(L"DO0", "573#", kMean),
};
constexpr VariableRow kStepRow[] = {PlainRow(L"DO#", "573#", kMean)};
constexpr VariableGroup kVariables[] = {
    {kValues}, {kStepRow, ValueKind::kInstant, 1, kSteps}, {kTimeAndStatus}};

// at, variable, raw, scale
constexpr Field kFields[] = {
    {1, L"COSI", kU16OrNone, 0.01},
    {2, L"AI", kU16OrNone, kOwnScale},
    {3, L"DAI", kU16OrNone},
    {4, L"QUADRANT", kU16},
    {7, L"ALARM", kU16},
    BitField(kOutputsAt, L"DO0", 15),
};
constexpr Block Single(int field, FieldGroup more = {}) {
  return {4, kFields[field].at, 1, {{{std::span(kFields).subspan(field, 1)}, more}}};
}
constexpr Block kBlocks[] = {Single(0),
                             BeforeRecords({4, kPrimaryAt, 1}),
                             Single(1),
                             Single(2),
                             Single(3),
                             Single(4),
                             Single(5, RunAt(kOutputBits, kOutputsAt, kSteps))};

constexpr int kRates[] = {1200, 2400, 4800, 9600};
constexpr StdHeader kHeader[] = {{0x5000, 310, kSavePeriod},
                                 {0x2000, 321, -3},
                                 {0x2000, 495, -2},
                                 {0x2000, 307, 0},
                                 {0x2000, 392, 1}};
constexpr UnitGroup kUnits[] = {{L"A", true, 0, L"AI"}, {L"D", false, 1, L"DAI"}};

constexpr DeviceModel kModel = {
    .type = driver_type::kWendra,
    .flags = kLogged,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .file_tag = "DrvWendra",
    .header = kHeader,
    .units = kUnits,
};

// What a count of the current is worth, by the transformer's primary current.
double CurrentScale(const ModbusStation& reply) {
  const int primary = reply.Register(kPrimaryAt);
  return primary <= 9 ? 0.01 : primary <= 99 ? 0.1 : 1;
}

}  // namespace

QDDriverDeviceWendra::QDDriverDeviceWendra() : QDModelDevice(TablesOf<kModel>()) {}

bool QDDriverDeviceWendra::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  // One that is away is asked once: its line waits for each question.
  if (!station.ReadIdentity(kPrimaryAt, 1)) return false;
  if (probe) return true;
  if (!station.ReadToWriteBack(kPrimaryAt, 1)) return false;
  const double scale = CurrentScale(station);
  if (std::exchange(current_scale_, scale) != scale) {
    // The period's samples had the former scale.
    fresh_values_ = false;
    CSingleLock lock(&mutex_, TRUE);
    Variable(L"AI")->Reset();
  }
  if (!station.ReadToWriteBack(kStepsAt, 1)) return station.Lacks();
  const int first = Tables().Place(L"DO1");
  for (int step = 0; step < kSteps; ++step)
    EnableVariable(first + step, step < station.Register(kStepsAt));
  return true;
}

// The current comes next, and is read with the new scale.
void QDDriverDeviceWendra::DecodeMore(int, const ModbusStation& reply) {
  if (reply.Has(kPrimaryAt) && CurrentScale(reply) != current_scale_) CheckIdentity();
}

bool QDDriverDeviceWendra::GetDeviceCfg(CDeviceCfg& cfg) {
  static constexpr int kAddresses[] = {5, 101, 102, 103, 104, 105, 106, 107, 108, 109, 110};
  return RequestRecord(cfg, std::size(kAddresses), [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    std::map<int, int> read;
    for (int address : kAddresses) {
      if (!station.ReadRegisters(address, 1)) return false;
      read[address] = station.Register(address);
      if (!Reach(progress, static_cast<int>(read.size()))) return false;
    }
    cfg.SetVersion(read[5]);
    cfg.SetPrimaryCurrent(read[kPrimaryAt]);
    cfg.SetSecundaryCurrent(5);
    cfg.SetFirstCapacitorCurrent(read[103] / std::pow(10, read[102]));
    cfg.SetVoltagePhase(read[104]);
    cfg.SetConnectionSequence(read[105]);
    cfg.SetCosPhi(read[106]);
    cfg.SetDistortionFactor(read[107]);
    cfg.SetConnectionTime(read[108]);
    cfg.SetDisconnectionTime(read[109]);
    cfg.SetCapacitorsNumber(read[kStepsAt]);
    return true;
  });
}
