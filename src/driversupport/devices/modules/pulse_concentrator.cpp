#include "driversupport/devices/modules/pulse_concentrator.h"

#include <cmath>

#include "driversupport/devices/common/user_titles.h"
#include "driversupport/devices/modules/write_together.h"
#include "driversupport/forcing.h"
#include "driversupport/variable_titles.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

namespace {

// Registers of the models with outputs. A bit an output, a byte a timer.
constexpr int kOutputStates = 0x1000, kPulseCommand = 0x1500, kTimers = 0x2500, kFirmware = 0x3500;

constexpr double kLargestCount = 4294967295.0;
constexpr int kUsualFlowTime = 60;

// The low 32 bits of the whole number next to it.
uint32_t Count(double value) {
  return static_cast<uint32_t>(
      static_cast<int64_t>(std::fmod(std::round(value), kLargestCount + 1)));
}

// A list's element is named after its children: "Counters" holds a "Counter" for each input.
std::wstring ListOf(const wchar_t* tag) { return std::wstring(tag) + L's'; }

const XmlNode* Numbered(const XmlNode* list, const wchar_t* tag, int channel) {
  return list ? list->NodeV(L"%s?Num=%d?", tag, channel + 1) : nullptr;
}

QDWString DescriptionOf(const XmlNode* list, const wchar_t* tag, int channel) {
  const XmlNode* node = Numbered(list, tag, channel);
  return node ? node->Value(L"Description") : QDWString();
}

// Replaces the list; `save` fills the child of each channel.
template <typename Save>
void SaveList(XmlNode& device, const wchar_t* tag, int count, Save save) {
  device.EraseTag(ListOf(tag).c_str());
  XmlNode& list = *device.NewChild(ListOf(tag).c_str());
  for (int channel = 0; channel < count; ++channel) {
    XmlNode& child = *list.NewChild(tag);
    child.SetValue(L"Num", channel + 1);
    save(channel, child);
  }
}

}  // namespace

void QDPulseConcentrator::CDeviceCfg::SetCounterValue(int n, uint32_t value) {
  if (set_.test(n) && value != counters_[n]) changed_.set(n);
  counters_[n] = value;
  set_.set(n);
}

void QDPulseConcentrator::CDeviceCfg::ForgetCounters() {
  set_.reset();
  changed_.reset();
}

QDPulseConcentrator::QDPulseConcentrator(const ModelTables& tables, const ConcentratorModel& model)
    : QDPulseDevice(tables, {32065_text, 34204_text, true}, kUsualFlowTime),
      model_(model),
      first_output_(tables.Find(L"DO1")),
      first_pulse_(tables.Find(L"DOP1")),
      input_texts_(Inputs()),
      output_texts_(model.outputs) {}

bool QDPulseConcentrator::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDPulseDevice::VariableValueInfo(index, info)) return false;
  if (const int pulse = static_cast<int>(index) - first_pulse_; pulse >= 0 && pulse < Outputs()) {
    info.enum_codes = {1};
    info.enum_texts = {"<textId>IDS_34205</textId>"};
  }
  info.maximum = kLargestCount;
  const int input = static_cast<int>(index) - CounterIndex(0);
  if (info.forcing && input >= 0 && input < Inputs()) {
    const double factor = CounterFactor(input);
    info.maximum *= factor;
    info.user_decimals = std::max(info.user_decimals, DecimalsOf(factor));
  }
  return true;
}

bool QDPulseConcentrator::LoadCfg(const XmlNode& node) {
  if (!QDPulseDevice::LoadCfg(node)) return false;
  UpdateUserCounters(node.Node(L"Counters"));
  UpdateUserFlows(node.Node(L"Flows"));
  UpdateUserDigitalInputs(node.Node(ListOf(model_.input_tag).c_str()));
  UpdateUserDigitalOutputs(node.Node(L"DigitalOutputs"));
  return true;
}

bool QDPulseConcentrator::SaveCfg(XmlNode& node) {
  if (!QDPulseDevice::SaveCfg(node)) return false;
  const auto describe = [](const std::vector<QDWString>& texts) {
    return [&texts](int n, XmlNode& child) { child.SetValue(L"Description", texts[n]); };
  };
  CSingleLock lock(&mutex_, TRUE);
  SaveList(node, L"Flow", Inputs(), [this](int n, XmlNode& child) { SaveFlow(n, child); });
  SaveList(node, L"Counter", Inputs(), [this](int n, XmlNode& child) { SaveCounter(n, child); });
  SaveList(node, model_.input_tag, Inputs(), describe(input_texts_));
  if (Outputs() > 0) SaveList(node, L"DigitalOutput", Outputs(), describe(output_texts_));
  return true;
}

void QDPulseConcentrator::UpdateUserCounters(const XmlNode* node) {
  for (int n = 0; n < Inputs(); ++n) LoadCounter(n, Numbered(node, L"Counter", n));
}

void QDPulseConcentrator::UpdateUserFlows(const XmlNode* node) {
  for (int n = 0; n < Inputs(); ++n) LoadFlow(n, Numbered(node, L"Flow", n));
}

void QDPulseConcentrator::UpdateUserDigitalInputs(const XmlNode* node) {
  const int first = Tables().Place(L"DI1");
  CSingleLock lock(&mutex_, TRUE);
  for (int n = 0; n < Inputs(); ++n) {
    input_texts_[n] = DescriptionOf(node, model_.input_tag, n);
    Variable(first + n)->SetTitleXml(ChannelTitle(input_texts_[n], 572_text, n + 1));
  }
}

void QDPulseConcentrator::UpdateUserDigitalOutputs(const XmlNode* node) {
  CSingleLock lock(&mutex_, TRUE);
  for (int n = 0; n < Outputs(); ++n) {
    output_texts_[n] = DescriptionOf(node, L"DigitalOutput", n);
    const QDString title = ChannelTitle(output_texts_[n], 573_text, n + 1);
    QDString pulse_title;
    JoinVarTitle(pulse_title, "IDS_34205", " - ", title.Text());
    Variable(first_output_ + n)->SetTitleXml(title);
    Variable(first_pulse_ + n)->SetTitleXml(pulse_title);
  }
}

void QDPulseConcentrator::WriteForcedOutputs(QDDriverConnection& connection) {
  Forced presets, switches, pulses;
  const auto taken = TakeForcedValues();
  for (const ForcedValue& forced : taken) {
    const int index = static_cast<int>(forced.index);
    if (index < CounterIndex(Inputs())) {
      ForcedValue preset = forced;
      preset.value /= CounterFactor(index - CounterIndex(0));
      if (std::isfinite(preset.value)) presets.push_back(preset);
    } else if (index < first_pulse_) {
      switches.push_back(forced);
    } else if (forced.value > 0) {
      pulses.push_back(forced);
    }
  }
  ModbusStation station = Station(connection);
  WritePresets(station, presets);
  const auto retry = [this](const ForcedValue& failed, bool refused) {
    NotForced(failed, refused);
  };
  WriteTogether(
      station, switches, [&](auto some) { return WriteSwitches(station, some); }, retry);
  WriteTogether(
      station, pulses, [&](auto some) { return WritePulses(station, some); }, retry);
}

// Once the instrument leaves one unanswered, the others wait for the next pass.
void QDPulseConcentrator::WritePresets(ModbusStation& station, const Forced& presets) {
  bool answers = true;
  for (const ForcedValue& preset : presets) {
    const int input = static_cast<int>(preset.index) - CounterIndex(0);
    if (answers && WriteCounter(station, input, Count(preset.value))) continue;
    answers = answers && station.Lacks();
    NotForced(preset, answers);
  }
}

bool QDPulseConcentrator::WriteCounter(ModbusStation& station, int input, uint32_t count) {
  const int address = model_.counters_at + 2 * input;
  // The counter may be set even when the answer gets lost.
  RestartFlow(input);
  if (model_.takes_whole_counter) {
    return station.WriteRegisters(address, {HighWord(count), LowWord(count)});
  }
  return station.WriteRegister(address, HighWord(count)) &&
         station.WriteRegister(address + 1, LowWord(count));
}

bool QDPulseConcentrator::WriteSwitches(ModbusStation& station,
                                        std::span<const ForcedValue> switches) const {
  if (!station.ReadToWriteBack(kOutputStates, 1)) return false;
  std::bitset<16> states = station.Register(kOutputStates);
  for (const ForcedValue& forced : switches)
    states[forced.index - first_output_] = forced.value > 0;
  return station.WriteRegisters(kOutputStates, {LowWord(states.to_ulong())});
}

bool QDPulseConcentrator::WritePulses(ModbusStation& station,
                                      std::span<const ForcedValue> pulses) const {
  int mask = 0;
  for (const ForcedValue& forced : pulses) mask |= 1 << (forced.index - first_pulse_);
  return station.WriteRegisters(kPulseCommand, {LowWord(mask)});
}

bool QDPulseConcentrator::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, Outputs() > 0 ? 3 : 2, [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    // The record may hold earlier readings. The counters have run on since, and must not look
    // changed by the user.
    cfg.ForgetCounters();
    return ReadCfgVersion(station, cfg) && Reach(progress, 1) && ReadCounters(station, cfg) &&
           Reach(progress, 2) && ReadTimers(station, cfg);
  });
}

bool QDPulseConcentrator::ReadCfgVersion(ModbusStation& station, CDeviceCfg& cfg) {
  constexpr int kDigits = 5;
  if (!station.ReadRegisters(kFirmware, 3)) return false;
  const int hundredths = station.Digits(kDigits);
  cfg.SetVersion(QDFormat(L"%d.%02d", hundredths / 100, hundredths % 100));
  return true;
}

bool QDPulseConcentrator::ReadCounters(ModbusStation& station, CDeviceCfg& cfg) const {
  if (!station.ReadRegisters(model_.counters_at, 2 * Inputs(), model_.function)) return false;
  for (int n = 0; n < Inputs(); ++n)
    cfg.SetCounterValue(n, station.Pair(model_.counters_at + 2 * n));
  return true;
}

bool QDPulseConcentrator::ReadTimers(ModbusStation& station, CDeviceCfg& cfg) const {
  if (Outputs() > 0 && !station.ReadToWriteBack(kTimers, Outputs() / 2)) return false;
  for (int n = 0; n < Outputs(); n += 2) {
    cfg.SetTimerValue(n, station.LowByte(kTimers + n / 2));
    cfg.SetTimerValue(n + 1, station.HighByte(kTimers + n / 2));
  }
  return true;
}

bool QDPulseConcentrator::SetDeviceCfg(CDeviceCfg& cfg) {
  return RequestWrite(Inputs() + 1, [&](auto& connection, QDProgress& progress) {
    ModbusStation station = Station(connection);
    return Attempt(request_tries_, [&] {
      for (int n = 0; n < Inputs(); ++n) {
        progress.SetPos(n);
        if (cfg.CounterChanged(n) && !WriteCounter(station, n, cfg.CounterValue(n))) return false;
      }
      return WriteTimers(station, cfg);
    });
  });
}

bool QDPulseConcentrator::WriteTimers(ModbusStation& station, const CDeviceCfg& cfg) const {
  std::vector<uint16_t> registers;
  for (int n = 0; n < Outputs(); n += 2) {
    registers.push_back(TwoBytes(cfg.TimerValue(n + 1), cfg.TimerValue(n)));
  }
  return registers.empty() || station.WriteRegisters(kTimers, registers);
}
