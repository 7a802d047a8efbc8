#include "driversupport/devices/arvel/arvel.h"

#include <cmath>

#include "driversupport/counters/counter_readings.h"
#include "driversupport/devices/arvel/arvel_registers.h"
#include "driversupport/devices/common/history_walk.h"
#include "driversupport/history/std_file.h"

namespace {

const ModelTables& Tables() {
  static const ModelTables tables(kArvelModel);
  return tables;
}

constexpr int kMaximaOffset = 82, kMinimaOffset = 164;  // from an instantaneous value to its own
constexpr int kTemperature = 81;
constexpr int kFirstEnergy = 678, kEnergyFamilies = 8;  // of a tariff
// From a tariff's energy to what the counter read where a period began, and where it ended.
constexpr int kEnergyReadings[] = {80, 160};
// Active, inductive, capacitive and apparent power, in the order of the instrument: the first
// phase's variable of what is imported and of what is exported.
constexpr struct {
  int imported;
  int exported;
} kPowerVariables[] = {{16, 40}, {24, 48}, {20, 44}, {12, 36}};

double ScaleOf(int decimals) { return std::pow(10, -decimals); }

}  // namespace

QDDriverDeviceArvel::QDDriverDeviceArvel() : QDModelDevice(::Tables()) {
  SetTemperatureUnit(0);
  std::ranges::fill(chosen_counter_decimals_, -1);
  std::ranges::fill(chosen_analog_decimals_, -1);
  const int of_nominal = RegisterUnitsText(L"% Vn");
  for (int i = kArvelHalfCycleEvents; i < kArvelEvents; ++i) {
    Variable(i)->SetMeasureUnits(of_nominal);
  }
  Variable(kArvelEvents)->Disable();
  EnableTariffVariables(1);
  // Until the instrument has told its number of tariffs.
  for (int further = 1; further < kArvelTariffs; ++further) {
    for (int family = 0; family < kEnergyFamilies; ++family) {
      for (int reading : kEnergyReadings) {
        EnableVariable(kFirstEnergy + reading + family * kArvelTariffs + further, false);
      }
    }
    for (int exported : {6, 7, 14, 15}) {
      EnableVariable(kArvelFirstDemand + exported * kArvelTariffs + further, true);
    }
  }
}

bool QDDriverDeviceArvel::LoadCfg(const XmlNode& node) {
  if (!QDModelDevice::LoadCfg(node)) return false;
  distortion_is_thd_ = node.Value(L"Distortion", L"THD") == L"THD";
  return true;
}

bool QDDriverDeviceArvel::SaveCfg(XmlNode& node) {
  QDModelDevice::SaveCfg(node);
  node.SetValue(L"Distortion", distortion_is_thd_ ? L"THD" : L"D");
  return true;
}

bool QDDriverDeviceArvel::VariableInfo(unsigned index, tagSVariableInfo& info) {
  if (!QDModelDevice::VariableInfo(index, info)) return false;
  if (index >= kArvelHalfCycleEvents && index < kArvelEvents) info.period = 0;
  return true;
}

uint16_t QDDriverDeviceArvel::VariableFileInfo(unsigned index) {
  constexpr uint16_t kNone = 0, kPeriodic = 1, kEvents = 2;
  if (index >= kArvelTime) return kNone;
  return index >= kArvelHalfCycleEvents && index < kArvelEvents ? kEvents : kPeriodic;
}

void QDDriverDeviceArvel::UpdateUserUnits(const XmlNode& node) {
  QDModelDevice::UpdateUserUnits(node);
  for (int i = 0; i < kArvelInputs; ++i) {
    const auto chosen = [&](const wchar_t* path) {
      const XmlNode* unit = node.NodeV(path, i + 1);
      return unit ? ReadInt(unit->Value(L"Decimals", L"-1")) : -1;
    };
    chosen_analog_decimals_[i] = chosen(L"Unit?Name=AI%d?");
    chosen_counter_decimals_[i] = chosen(L"Unit?Name=C%d?");
    ShowDecimals(i);
  }
}

void QDDriverDeviceArvel::EnableTariffVariables(int tariffs) {
  // Tariff 1 stays as it is, unless the instrument has none.
  for (int tariff = tariffs > 0 ? 2 : 1; tariff <= kArvelTariffs; ++tariff) {
    const bool enable = tariff <= tariffs;
    for (int family = 0; family < kEnergyFamilies; ++family) {
      const int energy = kFirstEnergy + family * kArvelTariffs + tariff - 1;
      EnableVariable(energy, enable);
      for (int reading : kEnergyReadings) EnableVariable(energy + reading, true);
    }
    for (int family = 0; family < 2 * kDemandFamilies; ++family) {
      EnableVariable(kArvelFirstDemand + family * kArvelTariffs + tariff - 1, enable);
    }
  }
}

bool QDDriverDeviceArvel::Start() {
  QDModelDevice::Start();
  for (auto& power : power_extremes_) {
    for (auto& kind : power) std::fill(std::begin(kind), std::end(kind), PowerExtreme{});
  }
  for (Slot& slot : slots_) {
    slot.code = kNoCard;
    slot.options = 0;
    slot.read_pending = false;
  }
  StartDownloads();
  // It may be silent for long, or have been taken down: its history stays.
  if (QDStdFile newest; OpenNewestMonth(*this, newest).Valid()) {
    if (const int tariffs = StoredTariffs(newest); tariffs > 1) EnableTariffVariables(tariffs);
  }
  return true;
}

int QDDriverDeviceArvel::StoredTariffs(const QDStdFile& file) const {
  int tariffs = 0;
  const auto count = [&](int first, int families) {
    for (int i = 0; i < families * kArvelTariffs; ++i) {
      const CVariable& variable = *Variable(first + i);
      if (variable.Stored() && file.StdCode2VarIndex(variable.StdCode()) >= 0) {
        tariffs = std::max(tariffs, i % kArvelTariffs + 1);
      }
    }
  };
  count(kFirstEnergy, kEnergyFamilies);
  count(kArvelFirstDemand, 2 * kDemandFamilies);
  return tariffs;
}

bool QDDriverDeviceArvel::ResetVariablesValue() {
  for (auto& family : demands_) std::fill(std::begin(family), std::end(family), 0.0);
  return QDModelDevice::ResetVariablesValue();
}

bool QDDriverDeviceArvel::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(11100, 5)) return false;
  if (probe) return true;
  const char model[] = {static_cast<char>(station.Byte(0)), static_cast<char>(station.Byte(1)),
                        static_cast<char>(station.Byte(2)), static_cast<char>(station.Byte(3))};
  if (std::string_view(model, 4) != "0430") return RefuseModel();
  if (!ReadSlotTable(connection)) return false;
  // The memory card may have been exchanged while it was silent: the present day is fetched whole.
  schedules_[kRecords].words_done = 0;

  // The form in which it gives its values.
  if (!station.ReadRegisters(12161, 1)) return false;
  if (station.Register(12161) != 1 && !station.WriteRegisters(12161, {1})) return false;

  if (!CheckClock(station) || !station.ReadToWriteBack(12160, 1)) return false;
  SetTemperatureUnit(station.Register(12160));
  if (!station.ReadToWriteBack(10072, 1)) return false;
  EnableTariffVariables(std::min<int>(station.Register(10072), kArvelTariffs));
  CopyDemandUnits();
  // With a sliding window the demand is reset after each record.
  if (!station.ReadToWriteBack(10030, 2)) return false;
  demand_window_ = station.Register(10031) == 0 ? kSliding : kFixed;
  SetFlags(Model().flags);
  return true;
}

// Its records and ours carry UTC. Small differences are left alone.
bool QDDriverDeviceArvel::CheckClock(ModbusStation& station) {
  using arvel::kClock;
  if (!station.ReadRegisters(kClock, 6)) return false;
  const QDDateTime theirs(station.Register(kClock + 2), station.Register(kClock + 1),
                          station.Register(kClock), station.Register(kClock + 3),
                          station.Register(kClock + 4), station.Register(kClock + 5), 0, 0);
  return (theirs.Valid() && (QDDateTime::UTC() - theirs).Abs() < arvel::kClockTolerance) ||
         SetClock(station);
}

bool QDDriverDeviceArvel::SetClock(ModbusStation& station) {
  // Our clock may have been the wrong one, and have led to other days.
  schedules_[kRecords] = {schedules_[kRecords].rounds};
  // It may also be wrong now, and put right in some minutes.
  clock_checks_ = OncePerPeriod({0, 0, 5, 0, 0, 0});
  return arvel::WriteClock(station);
}

void QDDriverDeviceArvel::SetTemperatureUnit(int code) {
  const int units = RegisterUnitsText(code == 0 ? L"\u00B0C" : L"\u00B0F");
  for (int offset : {0, kMaximaOffset, kMinimaOffset}) {
    Variable(kTemperature + offset)->SetMeasureUnits(units);
  }
}

// Demands are shown in the units that the user chose for the quantity itself.
void QDDriverDeviceArvel::CopyDemandUnits() {
  constexpr int kApparentPower = 12, kActivePower = 16, kCurrent = 8;
  constexpr int kSources[kDemandFamilies] = {kActivePower, kApparentPower, kCurrent,
                                             kCurrent,     kCurrent,       kCurrent,
                                             kActivePower, kApparentPower};
  for (int i = kArvelFirstDemand; i <= kArvelLastDemand; ++i) {
    const int family = (i - kArvelFirstDemand) / kArvelTariffs % kDemandFamilies;
    const CVariable& source = *Variable(kSources[family]);
    CVariable& demand = *Variable(i);
    demand.SetUnits(source.UnitsFactor(), source.Decimals());
    demand.SetUserUnits(source.UserUnitFactor(), source.UserDecimals());
    demand.SetMeasureUnits(source.MeasureUnits());
  }
}

bool QDDriverDeviceArvel::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                    int baud) {
  constexpr int kTries = 3, kFallback = 1;
  const int wanted = RateCode(baud);
  if (baud != 0 && wanted < 0) return false;
  ModbusStation instrument = Station(connection);
  if (!Attempt(kTries, [&] { return instrument.ReadToWriteBack(10020, 6); })) return false;
  const int present = instrument.Register(10022);
  if (station < 1 && (baud == 0 || wanted == present)) return true;

  int code = baud == 0 ? present : wanted;
  if (code >= static_cast<int>(Model().rates.size())) code = kFallback;
  const auto number = static_cast<uint16_t>((station < 1 ? StNum() : station) & 0xFF);
  const auto rate = static_cast<uint16_t>(code);
  if (!Attempt(kTries, [&] {
        return instrument.WriteRegisters(10020, {0, number, rate, 0, 1, 0});
      })) {
    return false;
  }
  return instrument.ApplySettings();
}

bool QDDriverDeviceArvel::SendDeviceClock() {
  return Request([this](QDDriverConnection& connection, QDProgress&) {
    ModbusStation station = Station(connection);
    return Attempt(request_tries_, [&] { return SetClock(station); });
  });
}

bool QDDriverDeviceArvel::SendDeviceReset(int coil) {
  constexpr int kEnergies = 2100;
  std::vector<int> counters = Tables().Counters();
  std::erase_if(counters, [coil](int i) { return coil != kEnergies || i >= kArvelCounter; });
  return RequestReset(coil, counters);
}

bool QDDriverDeviceArvel::SendDeviceFormatMemory() {
  constexpr int kFormat = 18002;
  return Request([this](QDDriverConnection& connection, QDProgress&) {
    // Its files begin anew, and may have outgrown the old ones by the next download.
    for (auto& schedule : schedules_) schedule.Restart();
    return Attempt(request_tries_, [&] { return Station(connection).WriteCoil(kFormat); });
  });
}

bool QDDriverDeviceArvel::SkipsBlock(int block) const {
  if (block == kArvelDigitalInputs) return !digital_card_;
  if (block == kArvelAnalogInputs) return !analog_card_;
  return block >= kArvelMaxDemands && demand_window_ == kFixed;
}

void QDDriverDeviceArvel::DecodeMore(int block, const ModbusStation& reply) {
  if (reply.SaysNothing() && block != kArvelDigitalInputs) return;  // those have counters
  constexpr int kPhaseBlocks = 3, kTotalBlock = 4;  // among those of one kind of extremes
  const int start = Model().blocks[block].start;
  for (int first : {kArvelMaxima, kArvelMinima}) {
    const bool minima = first == kArvelMinima;
    const int place = block - first;
    if (place >= 0 && place < kPhaseBlocks) TakePowerExtremes(reply, start + 8, minima, place);
    if (place == kTotalBlock) TakePowerExtremes(reply, start, minima, kPhases - 1);
  }
  // Only now all extremes are of this cycle.
  if (block == kArvelMinima + kTotalBlock) UpdatePowerValues();

  if (block == kArvelDemands) {
    for (int tariff = 0; tariff < kArvelTariffs; ++tariff) {
      TrackDemands(reply, start + 12 * tariff, tariff, 2, demand_window_ == kSliding);
    }
  } else if (block >= kArvelMaxDemands && block < kArvelDigitalInputs) {
    const int first = (block - kArvelMaxDemands) * 3;
    for (int i = 0; i < 3; ++i) TrackDemands(reply, start + 24 * i, first + i, 4, true);
  } else if (block == kArvelDigitalInputs) {
    for (int i = 0; i < kArvelInputs; ++i) {
      const uint32_t count = reply.Pair(start + 2 * i);
      if (!reply.SaysNothing()) Variable(kArvelDigital + i)->SetValue(count != 0);
      CVariable& counter = *Variable(kArvelCounter + i);
      IsNoReading(count, 32) ? counter.invalidateInstantaneousValue()
                             : counter.SetValue(count * ScaleOf(counter_decimals_[i]));
    }
  } else if (block == kArvelAnalogInputs) {
    for (int i = 0; i < kArvelInputs; ++i) {
      const auto reading = static_cast<int32_t>(reply.Pair(start + 2 * i));
      Variable(kArvelAnalog + i)->SetValue(reading * ScaleOf(analog_decimals_[i]));
    }
  }
}

// Four powers, each in the first two of four registers.
void QDDriverDeviceArvel::TakePowerExtremes(const ModbusStation& reply, int start, bool minima,
                                            int phase) {
  for (int power = 0; power < kPowers; ++power) {
    const double value = static_cast<int32_t>(reply.Pair(start + 4 * power)) * 0.0001;
    power_extremes_[power][minima][phase] = {std::max(value, 0.0), std::max(0.0, -value)};
  }
}

// The instrument's extremes carry signs. Ours are magnitudes, apart for import and export: the
// greatest import is a maximum, the greatest export a minimum there.
void QDDriverDeviceArvel::UpdatePowerValues() {
  const auto set = [this](int variable, double a, double b) {
    Variable(variable + kMaximaOffset)->SetValue(std::max(a, b));
    Variable(variable + kMinimaOffset)->SetValue(std::min(a, b));
  };
  for (int phase = 0; phase < kPhases; ++phase) {
    for (int power = 0; power < kPowers; ++power) {
      const PowerExtreme& maximum = power_extremes_[power][0][phase];
      const PowerExtreme& minimum = power_extremes_[power][1][phase];
      set(kPowerVariables[power].imported + phase, maximum.imported, minimum.imported);
      set(kPowerVariables[power].exported + phase, maximum.exported, minimum.exported);
    }
  }
}

// Six values: both powers, which may be exported, and the currents.
void QDDriverDeviceArvel::TrackDemands(const ModbusStation& reply, int start, int tariff,
                                       int registers_each, bool keep_larger) {
  constexpr int kValues = 6, kSigned = 2;
  const auto track = [&](int family, double value) {
    double& demand = demands_[family][tariff];
    demand = keep_larger ? std::max(demand, value) : value;
  };
  for (int i = 0; i < kValues; ++i) {
    const double value = static_cast<int32_t>(reply.Pair(start + registers_each * i)) * 0.0001;
    track(i, i < kSigned ? std::max(value, 0.0) : value);
    if (i < kSigned) track(kValues + i, std::max(0.0, -value));
  }
}

uint32_t QDDriverDeviceArvel::ResetsOf(unsigned index) const {
  return index >= kArvelFirstDemand && index <= kArvelLastDemand ? kArvelDemand : kArvelExtremes;
}

bool QDDriverDeviceArvel::IsDemand(int index) const {
  return index >= kArvelFirstDemand && index < kArvelFirstDemand + kDemandFamilies * kArvelTariffs;
}

// A fixed window ends with the save period: only then its demand is known.
void QDDriverDeviceArvel::PrepareRecord() {
  // A cycle that ends at this moment has not yet left its record to the card.
  if (IsHistoryOnCard() && Status() != kStatusMemoryCardError) fresh_values_ = false;
  if (demand_window_ != kFixed) return;
  CSingleLock lock(&mutex_, TRUE);
  for (int family = 0; family < kDemandFamilies; ++family) {
    for (int tariff = 0; tariff < kArvelTariffs; ++tariff) {
      const int variable = kArvelFirstDemand + family * kArvelTariffs + tariff;
      const double demand = demands_[family][tariff];
      Variable(variable)->SetValue(demand);
      Variable(variable + kDemandFamilies * kArvelTariffs)->SetValue(demand);
    }
  }
}

double QDDriverDeviceArvel::StoredValue(int index, CVariable& variable) const {
  if (!IsDemand(index)) return variable.StdValue();
  const int place = index - kArvelFirstDemand;
  return demands_[place / kArvelTariffs][place % kArvelTariffs];
}

// The instrument's extremes begin anew with each record.
void QDDriverDeviceArvel::RecordStored() {
  if (demand_window_ == kSliding) {
    AskResets(kArvelDemand);
    for (auto& family : demands_) std::fill(std::begin(family), std::end(family), 0.0);
  }
  AskResets(kArvelExtremes);
}

void QDDriverDeviceArvel::AddHeader(StdFileTemplate& header) const {
  constexpr uint16_t kByte = 0x2000, kFirstCounter = 394;
  header.AddHeaderVariable(kByte, 307, distortion_is_thd_ ? 0.0 : 1.0);
  header.AddHeaderVariable(kByte, 392, 1.0);
  header.AddHeaderVariable(kByte, 393, -3.0);
  for (const uint16_t neutral_voltage_or_frequency : {466, 475}) {
    header.AddHeaderVariable(kByte, neutral_voltage_or_frequency, -2.0);
  }
  header.AddHeaderVariable(kByte, 495, -3.0);
  for (int i = 0; i < kArvelInputs; ++i) {
    const CVariable& counter = *Variable(kArvelCounter + i);
    if (!counter.Stored() || !counter.Enabled()) continue;
    header.AddHeaderVariable(kByte, static_cast<uint16_t>(kFirstCounter + i),
                             static_cast<double>(-counter_decimals_[i]));
  }
}

// Files have no exponent fine enough for unbalances, K factors, flicker, first harmonics and those
// of the neutral. A memory card records by the table's types.
uint16_t QDDriverDeviceArvel::StoredType(int index) const {
  const CVariable& variable = *Variable(index);
  const int code = variable.StdCode();
  const bool is_first_harmonic = code >= 500 && code < 800 && code % 50 == 0;
  const bool has_no_exponent =
      variable.Name()[0] == L'K' || (code >= 182 && code <= 184) || (code >= 1900 && code < 2000);
  return is_first_harmonic || has_no_exponent ? uint16_t{kStdDouble}
                                              : QDModelDevice::StoredType(index);
}

// An input counts in steps of its scale.
std::optional<CounterRange> QDDriverDeviceArvel::CounterOf(int index) const {
  const std::optional<CounterRange> counter = QDModelDevice::CounterOf(index);
  if (!counter || index < kArvelCounter) return counter;
  return InSteps(*counter, ScaleOf(counter_decimals_[index - kArvelCounter]));
}

// The card's files tell the scale of their time.
double QDDriverDeviceArvel::CountsAs(int counter, const StdLayout* kept) const {
  if (!kept || counter < kArvelCounter) return QDModelDevice::CountsAs(counter, kept);
  return StdScaleOf(static_cast<uint16_t>(Variable(counter)->StdCode()), *kept, false).factor;
}
