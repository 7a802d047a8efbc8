#include "plugins/concentrators/inputs.h"

#include "driversupport/devices/common/pulse_factor.h"
#include "driversupport/devices/modules/elmara.h"
#include "plugins/concentrators/models.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"

namespace {

enum Setting { kDescription, kUnit, kFactor, kTime, kWindow };

constexpr int kSecondsOfAMinute = 60;
constexpr int kLongestTime = 99;     // minutes
constexpr int kLongestWindow = 900;  // seconds

QDWString ShownFactor(const QDWString& stored) {
  constexpr int kUpToTenDecimals = -10;
  return NumberText(ReadDouble(stored), kUpToTenDecimals);
}
QDWString StoredFactor(const QDWString& shown, const QDWString&) {
  return PulseFactorText(ReadUserNumber(shown));
}

// A time is stored in seconds, and typed in steps of so many.
template <int kStep>
ChannelSetting TimeSetting(const wchar_t* element, const QDWString& heading, int share, int digits,
                           const wchar_t* usual) {
  return {.element = element,
          .heading = heading,
          .share = share,
          .traits = {.limit = digits, .digits = true},
          .usual = usual,
          .show = [](const QDWString& stored) { return QDFormat(L"%d", ReadInt(stored) / kStep); },
          .store = [](const QDWString& shown,
                      const QDWString&) { return QDFormat(L"%d", ReadInt(shown) * kStep); }};
}

// From the description to that setting.
std::vector<ChannelSetting> SettingsUpTo(Setting last) {
  std::vector<ChannelSetting> settings{
      {L"Description", 284_text, 30, {.limit = 17}},
      {L"Unit", 295_text, 15, {.limit = 7}},
      {L"Factor", 667_text, 18, {.limit = 12, .number = true}, L"1", ShownFactor, StoredFactor},
      TimeSetting<kSecondsOfAMinute>(L"Time", QDLoadString(666_text) += L" (min)", 17, 2, L"60"),
      TimeSetting<1>(L"Window", QDLoadString(32987_text) += L" (s)", 20, 3, L"30"),
  };
  settings.erase(settings.begin() + last + 1, settings.end());
  return settings;
}

// Nothing where there is no reason.
std::optional<ChannelFault> Fault(int family, const Words& channel, Setting setting, int heading,
                                  const QDWString& reason) {
  if (reason.IsEmpty()) return std::nullopt;
  return ChannelFault{
      setting, QDFormat(L"%s\n\n%s\n\n%s: %s", QDLoadString(family).Text(), channel.text.Text(),
                        QDLoadString(heading).Text(), reason.Text())};
}

QDWString FactorFault(const ChannelTexts& channel) {
  return IsValidNumber(channel.shown[kFactor].Text(), -1) ? QDWString() : QDLoadString(349_text);
}

QDWString RangeFault(const QDWString& shown, int most) {
  const int value = ReadInt(shown);
  return value >= 1 && value <= most ? QDWString()
                                     : QDFormat(QDLoadString(32926_text).Text(), 1, most);
}

std::optional<ChannelFault> CheckCounter(const ChannelTexts& counter) {
  return Fault(487_text, {32065_text, counter.number}, kFactor, 667_text, FactorFault(counter));
}

std::optional<ChannelFault> CheckFlow(const ChannelTexts& flow) {
  const QDWString name = QDFormat(L"%s %d", QDLoadString(669_text).Text(), flow.number);
  const std::tuple<Setting, int, QDWString> checks[] = {
      {kFactor, 667_text, FactorFault(flow)},
      {kWindow, 32987_text, RangeFault(flow.shown[kWindow], kLongestWindow)},
      {kTime, 666_text, RangeFault(flow.shown[kTime], kLongestTime)},
  };
  for (const auto& [setting, heading, reason] : checks) {
    if (auto fault = Fault(32278_text, name, setting, heading, reason)) return fault;
  }
  return std::nullopt;
}

}  // namespace

ChannelsTable ConcentratorInputs(QDDriverDevice& device) {
  using Driver = QDPulseConcentrator;
  Driver& driver = ConcentratorOf(device);
  const auto tell = [&driver](void (Driver::*update)(const XmlNode*)) {
    return std::bind_front(update, &driver);
  };
  const int inputs = driver.Inputs(), outputs = driver.Outputs();
  const ConcentratorLook& look = LookOf(device);

  std::vector<ChannelFamily> families{
      {.caption = 487_text,
       .tag = L"Counter",
       .count = inputs,
       .settings = SettingsUpTo(kFactor),
       .apply = tell(&Driver::UpdateUserCounters),
       .check = CheckCounter,
       .per_tab = look.inputs_per_tab},
      {.caption = 570_text,
       .tag = outputs > 0 ? L"DigitalInput" : L"Digital",
       .count = inputs,
       .settings = SettingsUpTo(kDescription),
       .apply = tell(&Driver::UpdateUserDigitalInputs),
       .per_tab = look.inputs_per_tab},
      {.caption = 571_text,
       .tag = L"DigitalOutput",
       .count = outputs,
       .settings = SettingsUpTo(kDescription),
       .apply = tell(&Driver::UpdateUserDigitalOutputs),
       .per_tab = look.outputs_per_tab},
      {.caption = 32278_text,
       .tag = L"Flow",
       .count = inputs,
       .settings = SettingsUpTo(kWindow),
       .apply = tell(&Driver::UpdateUserFlows),
       .check = CheckFlow,
       .per_tab = look.inputs_per_tab,
       .switched = true},
  };
  std::erase_if(families, [](const ChannelFamily& family) { return family.count == 0; });
  return {families};
}

ChannelsTable ElmaraInputs(QDDriverDevice& device) {
  auto& panel = static_cast<QDDriverTCPDeviceElmara&>(device);
  const ChannelFamily inputs{
      .caption = {},
      .tag = L"Input",
      .count = QDDriverTCPDeviceElmara::kInputs,
      .settings = SettingsUpTo(kDescription),
      .apply = [&panel](const XmlNode* list) { panel.UpdateUserInputs(*list); },
      .blocks = 5};
  return {{inputs}};
}
