#include "driversupport/devices/morvath/morvath.h"

#include "driversupport/connections/driver_connection.h"
#include "support/protected_password.h"
#include "tools/dates/date_text.h"
#include "tools/format.h"
#include "tools/log_file.h"

using namespace morvath;

namespace {

constexpr uint32_t kAllContracts = 255;
constexpr int kSerialNumber = 768, kFirmware = 769;  // registers

// The serial number begins with the model.
constexpr uint32_t kOlderModel = 342, kNewerModel = 388, kNumbersOfModel = 1'000'000;
constexpr uint32_t ModelOf(uint32_t serial_number) { return serial_number / kNumbersOfModel; }
constexpr bool IsKnown(uint32_t model) { return model == kOlderModel || model == kNewerModel; }
constexpr bool HasFixedScales(uint32_t model, int firmware) {
  return model == kNewerModel || (model == kOlderModel && firmware >= 30);
}

// The computer's own, unless the name is a known one.
REG_TZI_FORMAT ZoneOf(const wchar_t* olson) {
  for (const TimeZoneKey& zone : TimeZoneKeys()) {
    if (zone.olson == olson) return zone.tzi;
  }
  return TimeZone::Local().Rules();
}

uint32_t AccessKeyOf(const XmlNode& node) {
  QDString key;
  if (!UnprotectPassword(node.Value(L"Access", L"0"), key)) {
    LogLine(L"The access key of \"%s\" was stored on another computer: enter it again\n",
            node.Value(L"Name").Text());
  }
  return static_cast<uint32_t>(ReadInt64(key.Text()));
}

}  // namespace

QDDriverDeviceMorvath::QDDriverDeviceMorvath() : QDModelDevice(morvath::Tables()) {
  silence_.SetAttempts({.usual = 4, .once_lost = 3});
  request_tries_ = 4;
  for (const wchar_t* name : {L"TC1", L"TC2", L"TC3", L"QUAD", L"MD"}) Variable(name)->SetValue(0);
  SetHasContract(kAllContracts);
}

QDWString QDDriverDeviceMorvath::ContractedPowerKey(int contract, int period) {
  return QDFormat(L"ContractedPowersC%dT%d", contract + 1, period + 1);
}

bool QDDriverDeviceMorvath::LoadCfg(const XmlNode& node) {
  if (!QDModelDevice::LoadCfg(node)) return false;
  SetHasContract(static_cast<uint32_t>(ReadInt64(node.Value(L"ShowContract", L"255"))));
  for (int contract = 0; contract < kContracts; ++contract) {
    for (int period = 0; period < kTariffs; ++period) {
      SetContractedPower(contract, period,
                         ReadInt(node.Value(ContractedPowerKey(contract, period))));
    }
  }
  IecSettings iec;
  iec.download = node.Value(L"DownloadIEC", L"F") != L"F";
  iec.link = {static_cast<uint16_t>(ReadInt(node.Value(L"AddressLink"))),
              static_cast<uint16_t>(ReadInt(node.Value(L"Measure"))), AccessKeyOf(node)};
  if (iec.download) iec.zone = ZoneOf(node.Value(L"OlsonZone"));
  const std::lock_guard lock(iec_mutex_);
  if (iec.download && !iec_.download) version_pending_ = true;
  iec_ = iec;
  return true;
}

bool QDDriverDeviceMorvath::SaveCfg(XmlNode& node) {
  if (!QDModelDevice::SaveCfg(node)) return false;
  node.SetValue(L"ShowContract", QDFormat(L"%u", contract_mask_.load()));
  for (int i = 0; i < kContracts * kTariffs; ++i) {
    node.SetValue(ContractedPowerKey(i / kTariffs, i % kTariffs), contracted_powers_[i].load());
  }
  return true;
}

QDDriverDeviceMorvath::IecSettings QDDriverDeviceMorvath::Iec() const {
  const std::lock_guard lock(iec_mutex_);
  return iec_;
}

bool QDDriverDeviceMorvath::Start() {
  QDModelDevice::Start();
  ShowContractedPowers();
  polled_contract_ = -1;
  downloads_.Start();
  return true;
}

bool QDDriverDeviceMorvath::VariableInfo(unsigned index, tagSVariableInfo& info) {
  if (!QDModelDevice::VariableInfo(index, info)) return false;
  const int place = static_cast<int>(index);
  if (place >= At().closure_families && place < At().closure_value) info.period = 3600;
  return true;
}

bool QDDriverDeviceMorvath::HasContract(int contract) const {
  return contract >= 1 && contract <= kContracts && (contract_mask_ >> (contract - 1) & 1);
}

void QDDriverDeviceMorvath::SetHasContract(uint32_t mask) {
  contract_mask_ = mask;
  for (int i = 0; i < kEnergyQuantities * kFamilyRun; ++i) {
    EnableVariable(At().tariff_energies + i, HasContract(i % kFamilyRun / kContractRun + 1));
  }
}

int QDDriverDeviceMorvath::ActualTariff(int contract) const {
  return HasContract(contract) ? static_cast<int>(Variable(QDFormat(L"TC%d", contract))->Value())
                               : 0;
}

int QDDriverDeviceMorvath::ActiveQuadrant() const {
  return static_cast<int>(Variable(At().quadrant)->Value());
}

void QDDriverDeviceMorvath::SetContractedPower(int contract, int period, int watts) {
  const int place = contract * kTariffs + period;
  CSingleLock lock(&mutex_, TRUE);
  contracted_powers_[place] = watts;
  Variable(At().contracted_powers + place)->SetValue(watts);
}

void QDDriverDeviceMorvath::ShowContractedPowers() {
  CSingleLock lock(&mutex_, TRUE);
  for (int i = 0; i < kContracts * kTariffs; ++i) {
    Variable(At().contracted_powers + i)->SetValue(contracted_powers_[i]);
  }
}

bool QDDriverDeviceMorvath::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(kSerialNumber, 2)) return false;
  const uint32_t serial_number = station.Pair(kSerialNumber);
  TakeSerialNumber(serial_number, kNumbersOfModel);
  if (probe) return true;
  if (!IsKnown(ModelOf(serial_number))) return RefuseModel();
  can_download_ = false;
  if (!ReadScales(station, serial_number)) return false;
  if (Iec().download) PrepareDownloads(connection);  // a refusal is told now, not hours later
  return true;
}

// A meter that refuses this, as one with another access key, is polled all the same.
bool QDDriverDeviceMorvath::PrepareDownloads(QDDriverConnection& connection) {
  if (can_download_) return true;
  const IecSettings iec = Iec();
  can_download_ = downloads_.Identify(connection, iec.link, iec.zone);
  if (!std::exchange(refusal_told_, !can_download_) && !can_download_) {
    AnnounceInLog(
        Format(L"\"%s\" gives no load curve and no closures: check its access key, link "
               L"address and measuring point\n",
               Name()));
  }
  return can_download_;
}

// All readings depend on them, so a late reply must not pass for one.
bool QDDriverDeviceMorvath::ReadScales(ModbusStation& station, uint32_t serial_number) {
  constexpr int kScaleCode = 336;
  constexpr double kScales[] = {0.01, 0.1, 1, 10, 100, 1000};
  if (!station.ReadToWriteBack(kFirmware, 1)) return false;
  if (HasFixedScales(ModelOf(serial_number), station.Register(kFirmware))) {
    scales_ = {.current = 0.001, .power = 0.01, .energy = 1};
    return true;
  }
  if (!station.ReadToWriteBack(kScaleCode, 1)) return false;
  const size_t code = station.Register(kScaleCode);
  const double scale = code < std::size(kScales) ? kScales[code] : 1;
  scales_ = {.current = 1, .power = scale, .energy = scale};
  return true;
}

bool QDDriverDeviceMorvath::SkipsBlock(int block) const {
  const int contract = Model().blocks[block].id - kContractBlocks;
  return contract >= 0 && contract != polled_contract_;
}

double QDDriverDeviceMorvath::FieldScale(int variable) const {
  if (variable >= At().energies) return scales_.energy;
  return Variable(variable)->MeasureUnits() == kUnitsAmpere ? scales_.current : scales_.power;
}

// Its load curve has kWh, whatever the scale of its registers.
double QDDriverDeviceMorvath::CountsAs(int, const StdLayout* kept) const {
  return kept ? 1 : scales_.energy;
}

void QDDriverDeviceMorvath::DecodeMore(int block, const ModbusStation& reply) {
  if (reply.SaysNothing()) return;
  const int id = Model().blocks[block].id;
  if (id == kMainBlock) DecodeMainBlock(reply);
  if (id == kLineVoltageBlock) SetMean(At().line_voltages);
  if (id == kTariffBlock) ChooseNextContract();
  if (id >= kContractBlocks) {
    DecodeContract(id - kContractBlocks, reply, Model().blocks[block].start);
  }
}

void QDDriverDeviceMorvath::DecodeMainBlock(const ModbusStation& reply) {
  constexpr int kFrequencyAt = 1860, kReactiveAt = 1870;
  double reactive = 0;  // in the end that of the three phases
  for (int phase = 0; phase < kPhaseRun; ++phase) {
    reactive = reply.SignedPair(kReactiveAt + 2 * phase) * scales_.power;
    Variable(At().capacitive_powers + phase)->SetValue(reactive < 0 ? -reactive : 0);
    Variable(At().inductive_powers + phase)->SetValue(reactive < 0 ? 0 : reactive);
  }
  for (int first_phase : {At().voltages, At().currents, At().power_factors}) SetMean(first_phase);
  Variable(At().frequency)->SetValue(reply.Pair(kFrequencyAt) * 0.1);
  const bool imports = Variable(At().active_powers + kThreePhases)->Value() >= 0;
  Variable(At().quadrant)->SetValue(reactive < 0 ? (imports ? 4 : 3) : (imports ? 1 : 2));
}

void QDDriverDeviceMorvath::SetMean(int first_phase) {
  double sum = 0;
  for (int phase = 0; phase < kThreePhases; ++phase) sum += Variable(first_phase + phase)->Value();
  Variable(first_phase + kThreePhases)->SetValue(sum / 3);
}

// A cycle reads the tariffs of one contract.
void QDDriverDeviceMorvath::ChooseNextContract() {
  const int before = std::exchange(polled_contract_, -1);
  for (int step = 1; step <= kContracts && polled_contract_ < 0; ++step) {
    const int contract = (before + step) % kContracts;
    if (HasContract(contract + 1)) polled_contract_ = contract;
  }
}

void QDDriverDeviceMorvath::DecodeContract(int contract, const ModbusStation& reply, int address) {
  for (int quantity = 0; quantity < kEnergyQuantities; ++quantity) {
    const int first = At().tariff_energies + quantity * kFamilyRun + contract * kContractRun;
    for (int tariff = 0; tariff < kContractRun; ++tariff, address += 2) {
      Variable(first + tariff)->SetValue(reply.Pair(address) * scales_.energy);
    }
  }
}

bool QDDriverDeviceMorvath::EndCycle(QDDriverConnection& connection, int& status) {
  constexpr int kRestMilliseconds = 400;
  ShowContractedPowers();
  if (Iec().download && !version_pending_) {
    const QDDateTime now = QDDateTime::UTC();
    if (downloads_.Due(now)) SetStatus(kStatusDownloading);
    if (!downloads_.Due(now) || PrepareDownloads(connection)) downloads_.TakeTurn(connection, now);
  }
  SetStatus(status);
  connection.Pause(kRestMilliseconds);
  return true;
}

bool QDDriverDeviceMorvath::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 4, [&](auto& connection, QDProgress& progress) {
    return ReadDeviceCfg(connection, progress, cfg);
  });
}

bool QDDriverDeviceMorvath::ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress,
                                          CDeviceCfg& cfg) {
  constexpr int kRatios = 337;
  ModbusStation station = Station(connection);
  if (!station.ReadRegisters(kSerialNumber, 2)) return false;
  const uint32_t model = ModelOf(station.Pair(kSerialNumber));
  cfg.SetNumSerie(station.SignedPair(kSerialNumber));
  if (!Reach(progress, 1) || !station.ReadRegisters(kFirmware, 1)) return false;
  cfg.SetVersion(station.Register(kFirmware));
  if (!Reach(progress, 2) || !station.ReadRegisters(kRatios, 8)) return false;
  const double scale = HasFixedScales(model, cfg.Version()) ? 0.1 : 1;
  cfg.SetPrimaryVoltage(station.Pair(kRatios) * scale);
  cfg.SetSecondaryVoltage(station.Pair(kRatios + 2) * scale);
  cfg.SetPrimaryCurrent(station.Pair(kRatios + 4) * scale);
  cfg.SetSecondaryCurrent(station.Pair(kRatios + 6) * scale);
  return Reach(progress, 3);
}

bool QDDriverDeviceMorvath::GetDeviceContractedPowersCfg(CDeviceContractedPowersCfg& cfg) {
  return RequestRead(kContracts, [&](auto& connection, QDProgress& progress) {
    return ReadDeviceContractedPowersCfg(connection, progress, cfg);
  });
}

bool QDDriverDeviceMorvath::ReadDeviceContractedPowersCfg(QDDriverConnection& connection,
                                                          QDProgress& progress,
                                                          CDeviceContractedPowersCfg& cfg) {
  MorvathSession session(connection, Iec().link);
  if (!session.Accepted()) return false;
  for (int contract = 0; contract < kContracts; ++contract) {
    if (!Reach(progress, contract)) return false;
    const uint8_t number[] = {static_cast<uint8_t>(contract + 1)};
    const MorvathFrame answer = session.Ask(MorvathSession::kContractedPowers, number);
    for (const auto& [period, watts] : ReadMorvathContractedPowers(answer)) {
      SetContractedPower(contract, period, watts);
      cfg.SetContractedPower(contract, period, watts);
    }
  }
  return true;
}

bool QDDriverDeviceMorvath::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                      int baud) {
  return SpecialSetupDeviceCommunications(connection, station, baud) == kAddressChanged;
}

QDDriverDeviceMorvath::AddressChange QDDriverDeviceMorvath::SpecialSetupDeviceCommunications(
    QDDriverConnection& connection, int station, int) {
  constexpr int kTries = 3, kAddress = 8, kUnlock = 34, kApply = 16456, kApplyInOlder = 16397;
  constexpr uint16_t kUnlockKey = 0xAA;
  ModbusStation meter = Station(connection);
  if (!meter.ReadToWriteBack(kSerialNumber, 2)) return kAddressFailed;
  const uint32_t model = ModelOf(meter.Pair(kSerialNumber));
  if (!IsKnown(model) || !meter.ReadToWriteBack(kFirmware, 1)) return kAddressFailed;
  const bool older = meter.Register(kFirmware) < (model == kOlderModel ? 40 : 22);

  const auto write = [&](int address, uint16_t value) {
    return Attempt(kTries, [&] { return meter.WriteRegisters(address, {value}); });
  };
  if (older && !write(kUnlock, kUnlockKey)) return kAddressFailed;
  if (!write(kAddress, TwoBytes(0, station < 1 ? StNum() : station))) return kAddressFailed;
  if (Attempt(kTries, [&] { return meter.WriteCoil(older ? kApplyInOlder : kApply); })) {
    return kAddressChanged;
  }
  return older ? kAddressUnconfirmed : kAddressFailed;
}
