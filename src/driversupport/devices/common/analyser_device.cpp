// How the panel analysers are identified, reset and set up. analyser_readings.cpp decodes them.
#include "driversupport/devices/common/analyser_device.h"

#include "driversupport/devices/common/analyser_tables.h"
#include "driversupport/history/std_file.h"
#include "tools/texts/text_id.h"

using namespace analyser;

namespace {

// The options decide which registers are written, so no late reply may pass for them.
bool ReadOptions(ModbusStation& station) {
  return station.ReadToWriteBack(kOptions, kOptionCount, kReadCoils);
}

}  // namespace

QDAnalyserDevice::QDAnalyserDevice(const AnalyserTables& tables)
    : QDDemandDevice(tables, tables.Analyser().demands), analyser_tables_(tables) {}

const AnalyserModel& QDAnalyserDevice::Analyser() const { return analyser_tables_.Analyser(); }

bool QDAnalyserDevice::LoadCfg(const XmlNode& node) {
  if (!QDDemandDevice::LoadCfg(node)) return false;
  distortion_is_thd_ = node.Value(L"Distortion", L"THD") == L"THD";
  if (Analyser().chooses_window) LoadWindow(node);
  return true;
}

bool QDAnalyserDevice::SaveCfg(XmlNode& node) {
  if (!QDDemandDevice::SaveCfg(node)) return false;
  node.SetValue(L"Distortion", distortion_is_thd_ ? L"THD" : L"D");
  if (Analyser().chooses_window) SaveWindow(node);
  return true;
}

bool QDAnalyserDevice::Start() {
  for (auto& side : reactive_maxima_) std::ranges::fill(side, 0.0);
  return QDDemandDevice::Start();
}

bool QDAnalyserDevice::ReadVersion(QDDriverConnection& connection, bool probe) {
  constexpr int kModelNumber = 10000;
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(kModelNumber, 2)) return false;
  TakeSerialNumber(station.Pair(kModelNumber), Analyser().divisor);
  if (probe) return true;
  const uint32_t code = station.Pair(kModelNumber) / Analyser().divisor;
  if (std::ranges::count(Analyser().codes, code) == 0) return RefuseModel();
  model_code_ = static_cast<int>(code);
  if (!ReadFirmware(connection) || !ReadOptions(station)) return false;
  if (!TakeOptions(connection, station)) return false;

  AnalyserCfg demand;
  if (OffersDemand(station.Option(kDemandOption)) && !ReadDemand(station, demand)) return false;
  ChooseDemand(DemandOf(demand.MaxDemandVar()));
  SetCanSlide(CanSlide());
  SetFlags((Model().flags & ~(kFlagForcible | kFlagHarmonics)) |
           (outputs_ > 0 ? uint32_t{kFlagForcible} : 0) |
           (HasArmonic() ? uint32_t{kFlagHarmonics} : 0));
  return true;
}

bool QDAnalyserDevice::ReadFirmware(QDDriverConnection& connection) {
  return ReadFirmwareVersion(connection, 5, version_, &flash_);
}

bool QDAnalyserDevice::OffersDemand(bool option) const {
  return option || !Analyser().demand_is_option;
}

QDAnalyserDevice::DemandChoice QDAnalyserDevice::DemandOf(int code) const {
  switch (code) {
    case 2:
      return {kOfCurrent, KnowsDemandByPhase()};
    case 36:
      return {kOfCurrent};
    case 16:
      return {kOfActivePower};
    case 34:
      return {kOfApparentPower};
    default:
      return {};
  }
}

bool QDAnalyserDevice::ChooseDemand(const DemandChoice& choice) {
  const bool present = choice.quantity.has_value();
  const bool changed = present != HasDemand() || choice.by_phase != demand_by_phase_;
  demand_by_phase_ = choice.by_phase;
  SetDemandQuantity(choice.quantity);
  const bool single_phase = Analyser().phases == 1;
  EnableVariables(L"MD$# NMD$#", single_phase ? present : choice.by_phase);
  EnableVariables(L"MD$ NMD$", present && !choice.by_phase);
  return changed;
}

void QDAnalyserDevice::TakeHarmonics(int highest) {
  highest_harmonic_ = highest;
  EnableVariables(L"ARMA*", highest > 0);
  for (int index : Tables().Matching(L"ARM#A*")) {
    const wchar_t* order = Variable(index)->Name() + std::size("ARM") - 1;
    EnableVariable(index, ReadInt(order) <= highest);
  }
}

void QDAnalyserDevice::TakeNeutralCurrent(bool present) {
  lacks_neutral_current_ = !present;
  EnableVariables(L"AN$", present);
}

void QDAnalyserDevice::CountOutputs(const ModbusStation& options) {
  outputs_ = options.Option(kFirstOutputOption) + options.Option(kSecondOutputOption);
  EnableVariables(L"DO1", outputs_ > 0);
  EnableVariables(L"DO2", outputs_ > 1);
}

bool QDAnalyserDevice::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                 int baud) {
  return WriteLineSettings(connection, station, baud);
}

bool QDAnalyserDevice::SendDeviceReset(int coil) {
  return RequestReset(coil, coil == kResetEnergies ? Tables().Counters() : std::vector<int>());
}

bool QDAnalyserDevice::WriteReset(QDDriverConnection& connection, const Reset& reset) {
  if (!QDDemandDevice::WriteReset(connection, reset)) return false;
  if (reset.which != kExtremesReset || !Analyser().resets_fixed_demand || CanSlide()) return true;
  return SwitchOnToReset(connection, kResetDemand);
}

void QDAnalyserDevice::AddMeasuresHeader(StdFileTemplate& header) const {
  header.AddHeaderVariable(kStdSigned8, 307, distortion_is_thd_ ? 0.0 : 1.0);
  header.AddHeaderVariable(kStdSigned8, 392, 1.0);
  header.AddHeaderVariable(kStdSigned8, 393, -3.0);
}

void QDAnalyserDevice::AddHeader(StdFileTemplate& header) const {
  AddMeasuresHeader(header);
  AddDemandHeader(header);
}

bool QDAnalyserDevice::WriteSetup(const AnalyserCfg& cfg, int steps, const SetupAttempt& attempt) {
  return RequestWrite(steps, [&](auto& connection, QDProgress& progress) {
    const auto write = [&] {
      progress.SetPos(0);
      return attempt(connection, progress);
    };
    if (!Attempt(request_tries_, write) || !Station(connection).ApplySettings()) return false;
    distortion_is_thd_ = cfg.DistortionAsTHD();
    const int demand = OffersDemand(cfg.HasMaxDemand()) ? cfg.MaxDemandVar() : 0;
    if (ChooseDemand(DemandOf(demand))) InvalidateDriverGUID();
    return true;
  });
}

bool QDAnalyserDevice::ReadIdentityCfg(QDDriverConnection& connection, ModbusStation& station,
                                       AnalyserCfg& cfg) {
  cfg.SetDataPeriod(Period().TotalSeconds() / 60);
  if (!ReadOptions(station) || !ReadFirmware(connection)) return false;
  cfg.SetVoltageInput(station.Options(10009, 3));
  cfg.SetCurrentInput(station.Options(10013, 3));
  cfg.SetMaxDemand(OffersDemand(station.Option(kDemandOption)));
  cfg.SetVersion(version_);
  cfg.SetFlashModel(flash_);
  cfg.SetNumSerie(model_code_);
  return true;
}

bool QDAnalyserDevice::ReadUsualCfg(ModbusStation& station, QDProgress& progress,
                                    AlarmAnalyserCfg& cfg) {
  return Reach(progress, 2) && ReadPassword(station, cfg) && ReadTransformers(station, cfg) &&
         Reach(progress, 3) && ReadAlarms(station, cfg) && Reach(progress, 4) &&
         (!cfg.HasMaxDemand() || ReadDemand(station, cfg)) && Reach(progress, 5);
}

bool QDAnalyserDevice::WriteUsualCfg(ModbusStation& station, QDProgress& progress,
                                     const AlarmAnalyserCfg& cfg) {
  return Reach(progress, 1) && WriteDemand(station, cfg) && Reach(progress, 2) &&
         WriteAlarms(station, cfg) && Reach(progress, 3) && WritePassword(station, cfg) &&
         Reach(progress, 4);
}

bool QDAnalyserDevice::ReadDeviceCfg(
    AlarmAnalyserCfg& cfg, const std::function<void(const ModbusStation& options)>& take) {
  return RequestRecord(cfg, 6, [&](auto& connection, auto& progress) {
    ModbusStation station = Station(connection);
    if (!ReadIdentityCfg(connection, station, cfg)) return false;
    cfg.SetModel(station.Options(10092, 4));
    cfg.SetSpecial(SpecialOptions(station));
    cfg.SetAlarm(0, station.Option(kFirstOutputOption));
    take(station);
    return ReadUsualCfg(station, progress, cfg);
  });
}

bool QDAnalyserDevice::WriteDeviceCfg(const AlarmAnalyserCfg& cfg) {
  return WriteSetup(cfg, 5, [&](auto& connection, auto& progress) {
    ModbusStation station = Station(connection);
    return WriteTransformers(station, cfg) && WriteUsualCfg(station, progress, cfg);
  });
}
