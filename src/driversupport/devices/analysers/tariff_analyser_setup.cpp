// Reading and writing the set-up of Dunmar and Bosk.
#include "driversupport/devices/analysers/tariff_analyser.h"

namespace {

using Cfg = TariffAnalyserCfg;

constexpr int kCounterDigits = 9;
constexpr int kGenerated = 3;  // from a type of energy to that of generated energy

// In the instrument's order: the command that reads them, and their type in the record.
constexpr struct {
  const char* read;
  int type;
} kEnergies[] = {{"RWH", 0}, {"RLH", 2}, {"RCH", 1}};

bool HasAlarms(const Cfg& cfg) { return cfg.IsAlarm(0) || cfg.IsAlarm(1); }
bool HasOutputs(const Cfg& cfg) { return cfg.IsAnalogOutput(0) || cfg.IsAnalogOutput(1); }

void SetChannels(Cfg& cfg, std::array<bool, 2> alarms, std::array<bool, 2> outputs) {
  for (int i : {0, 1}) {
    cfg.SetAlarm(i, alarms[i]);
    cfg.SetAnalogOutput(i, outputs[i]);
  }
}

bool ReadEnergies(KorvexStation& korvex, int tariffs, Cfg& cfg) {
  if (tariffs == 0) return true;
  const int sides = cfg.HasFourQuadrant() ? 2 : 1;
  for (const auto& energy : kEnergies) {
    const std::string command = std::string(energy.read) + (tariffs > 1 ? "X3" : "X0");
    if (!korvex.Ask(command, tariffs * sides * kCounterDigits)) return false;
    for (int i = 0; i < tariffs * sides; ++i) {
      cfg.SetEnergyCounter(energy.type + i % sides * kGenerated, i / sides,
                           korvex.Number(i * kCounterDigits, kCounterDigits));
    }
  }
  return true;
}

bool WriteEnergies(KorvexStation& korvex, int tariffs, const Cfg& cfg) {
  const auto write = [&](std::string command, int first_type) {
    if (tariffs > 1) command += "X3";
    for (int tariff = 0; tariff < tariffs; ++tariff) {
      for (const auto& energy : kEnergies) {
        command += Format("%09d", cfg.EnergyCounter(first_type + energy.type, tariff));
      }
    }
    return korvex.Order(command);
  };
  if (!cfg.EnergyCounterLoad() || tariffs == 0) return true;
  return write("WCE", 0) && (!cfg.HasFourQuadrant() || write("WCe", kGenerated));
}

// Puts the present counts where the set-up to be written has none of its own.
bool TakeRunningEnergies(KorvexStation& korvex, int tariffs, Cfg& cfg) {
  std::vector<std::pair<int, int>> running;
  for (int type = 0; type < Cfg::kEnergyTypes; ++type) {
    for (int tariff = 0; tariff < Cfg::kTariffs; ++tariff) {
      if (cfg.EnergyCounter(type, tariff) == Cfg::kRunsOn) running.emplace_back(type, tariff);
    }
  }
  if (!cfg.EnergyCounterLoad() || running.empty()) return true;
  for (const auto& [type, tariff] : running) cfg.SetEnergyCounter(type, tariff, 0);
  Cfg present = cfg;
  if (!ReadEnergies(korvex, tariffs, present)) return false;
  for (const auto& [type, tariff] : running) {
    cfg.SetEnergyCounter(type, tariff, present.EnergyCounter(type, tariff));
  }
  return true;
}

// In place of an alarm, a relay may give a pulse for an amount of energy.
bool GivesPulses(int code) {
  return code >= 32 && code <= 52 && code != 35 && code != 42 && code != 49;
}

// A relay that is neither alarm nor pulse output keeps the thresholds of its alarm.
bool ReadAlarms(KorvexStation& korvex, Cfg& cfg) {
  if (!HasAlarms(cfg)) return true;
  if (!korvex.AskToWriteBack("RCA", 50)) return false;
  for (int alarm : {0, 1}) {
    const int at = 25 * alarm;
    cfg.SetAlarmCode(alarm, korvex.Number(at, 2));
    cfg.SetAlarmMax(alarm, korvex.Number(at + 2, 9));
    cfg.SetAlarmMin(alarm, korvex.Number(at + 11, 9));
    cfg.SetAlarmDelay(alarm, korvex.Number(at + 20, 4));
  }
  if (cfg.AlarmCode(0) != 0 && cfg.AlarmCode(1) != 0) return true;
  if (!korvex.AskToWriteBack("RCC", 22)) return false;
  for (int alarm : {0, 1}) {
    const int code = korvex.Number(11 * alarm, 2);
    if (cfg.AlarmCode(alarm) != 0 || code == 0) continue;
    cfg.SetAlarmCode(alarm, code);
    cfg.SetAlarmMax(alarm, korvex.Number(11 * alarm + 2, 9));
    cfg.SetAlarmMin(alarm, 0);
    cfg.SetAlarmDelay(alarm, 0);
  }
  return true;
}

// Writes both alarms, if the card has any.
bool WriteAlarms(KorvexStation& korvex, const Cfg& cfg) {
  const auto write = [&](int alarm) {
    const int code = cfg.AlarmCode(alarm);
    const std::string head = Format("%02d%02d%09d", alarm + 1, code, cfg.AlarmMax(alarm));
    if (GivesPulses(code)) return korvex.Order("WCC" + head);
    return korvex.Order("WCA" + head +
                        Format("%09d%04d", cfg.AlarmMin(alarm), cfg.AlarmDelay(alarm)));
  };
  return !HasAlarms(cfg) || (write(0) && write(1));
}

bool ReadOutputs(KorvexStation& korvex, Cfg& cfg) {
  if (!HasOutputs(cfg)) return true;
  if (!korvex.AskToWriteBack("RDA", 26)) return false;
  for (int output : {0, 1}) {
    cfg.SetAnalogOutputType(output, korvex.Number(13 * output, 2));
    cfg.SetAnalogOutputCode(output, korvex.Number(13 * output + 2, 2));
    cfg.SetAnalogOutputZero(output, korvex.Number(13 * output + 4, 9));
  }
  if (!korvex.AskToWriteBack("RFE", 18)) return false;
  for (int output : {0, 1}) cfg.SetAnalogOutputFullScale(output, korvex.Number(9 * output, 9));
  return true;
}

bool WriteOutputs(KorvexStation& korvex, const Cfg& cfg) {
  const auto write = [&](int output) {
    return !cfg.IsAnalogOutput(output) ||
           korvex.Order(Format("WDA%02d%02d%02d%09d%09d", output + 1, cfg.AnalogOutputType(output),
                               cfg.AnalogOutputCode(output), cfg.AnalogOutputZero(output),
                               cfg.AnalogOutputFullScale(output)));
  };
  return write(0) && write(1);
}

bool WriteDeviceCfg(KorvexStation& korvex, QDProgress& progress, int tariffs, Cfg cfg) {
  return TakeRunningEnergies(korvex, tariffs, cfg) && korvex.WriteTransformers(cfg) &&
         Reach(progress, 1) &&
         korvex.Order(Format("WPE%02d%02d", cfg.MaxDemandPeriod(), cfg.MaxDemandVar())) &&
         Reach(progress, 2) && WriteEnergies(korvex, tariffs, cfg) && Reach(progress, 3) &&
         WriteAlarms(korvex, cfg) && Reach(progress, 4) && WriteOutputs(korvex, cfg);
}

}  // namespace

bool QDTariffAnalyser::ReadSetup(Cfg& cfg) {
  return ReadInKorvex(
      cfg, 8, [&](auto& korvex, auto& progress) { return ReadDeviceCfg(korvex, progress, cfg); });
}

bool QDTariffAnalyser::ReadDeviceCfg(KorvexStation& korvex, QDProgress& progress, Cfg& cfg) const {
  if (!korvex.AskVersion()) return false;
  cfg.SetVersion(Utf8ToWide(korvex.Text(0, 4)).c_str());
  cfg.SetModel(ModelOfVersion(korvex.Text(0, 4)));
  cfg.SetFourQuadrant(IsFourQuadrant(cfg.Model()));
  cfg.SetTHD(HasTHD(cfg.Model()));
  cfg.SetNeutralCurrent(HasNeutralCurrent(cfg.Model()));

  if (!Reach(progress, 1) || !korvex.AskToWriteBack("TAR", 5)) return false;
  ReadCard(korvex, cfg);
  cfg.SetScale(korvex.Text(4, 1)[0] - '0');
  if (!Reach(progress, 2) || !korvex.ReadTransformers(cfg)) return false;
  if (!Reach(progress, 3) || !korvex.AskToWriteBack("RPE", 4)) return false;
  cfg.SetMaxDemandPeriod(korvex.Number(0, 2));
  cfg.SetMaxDemandVar(korvex.Number(2, 2));
  return Reach(progress, 4) && ReadEnergies(korvex, TariffsOf(cfg.Card()), cfg) &&
         Reach(progress, 6) && ReadAlarms(korvex, cfg) && Reach(progress, 7) &&
         ReadOutputs(korvex, cfg) && Reach(progress, 8);
}

bool QDTariffAnalyser::WriteSetup(const Cfg& cfg) {
  return WriteInKorvex(5, [&](auto& korvex, auto& progress) {
    if (cfg.EnergyCounterLoad()) {
      CountersWereSet(Tables().Matching(L"AET# IET# CET# NAET# NIET# NCET#"));
    }
    // New ratios may change the instrument's scale, even when the rest of the set-up gets lost. So
    // it is identified again, and what this pass has read is dropped.
    version_pending_ = true;
    step_ = 0;
    if (!WriteDeviceCfg(korvex, progress, TariffsOf(cfg.Card()), cfg)) return false;
    TakeDemandVariable(cfg.MaxDemandVar());
    return true;
  });
}

bool QDDriverDeviceDunmar::GetDeviceCfg(CDeviceCfg& cfg) {
  const bool read = ReadSetup(cfg);
  const std::wstring_view version = cfg.Version();
  if (version.size() > 2) cfg.SetVoltageInput(version[2] - '0');
  return read;
}

void QDDriverDeviceDunmar::ReadCard(const KorvexStation& answer, Cfg& cfg) const {
  const char letter = answer.Text(3, 1)[0];
  const bool alarms = letter == '3', mixed = letter == '6', outputs = letter == 'C';
  cfg.SetCard(alarms ? kAlarmsCard : mixed ? kMixedCard : outputs ? kOutputsCard : kUnknown);
  SetChannels(cfg, {alarms, alarms || mixed}, {outputs || mixed, outputs});
}

bool QDDriverDeviceBosk::GetDeviceCfg(CDeviceCfg& cfg) {
  const bool read = ReadSetup(cfg);
  cfg.SetEnergy(HasEnergy(cfg.Card()));
  cfg.SetThreeTariff(HasThreeTariff(cfg.Card()));
  return read;
}

void QDDriverDeviceBosk::ReadCard(const KorvexStation& answer, Cfg& cfg) const {
  const int card = answer.Number(0, 4);
  cfg.SetCard(card);
  SetChannels(cfg, {card == kAlarmsCard, card == kAlarmsCard}, {card == kOutputCard, false});
}
