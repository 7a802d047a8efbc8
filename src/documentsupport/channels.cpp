#include "documentsupport/channels.h"

#include "documentsupport/document.h"
#include "driversupport/driver_variable.h"
#include "driversupport/variable_names.h"
#include "support/variable_codes.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_elements.h"

namespace {

constexpr int kHighestOrder = 50;

struct Family {
  QDDriverFlags data_kind;
  std::wstring_view code;
  bool has_phase;  // behind the code; else the code is the whole
  Channel::Kind kind;
  int text;
  int magnitude = 0;  // of the variables of single orders, for JoinArmonicVarName
};

// The first that fits counts.
constexpr Family kFamilies[] = {
    {kFlagHarmonics, L"ARMVN", false, Channel::kVoltage, 33928_text, 53},
    {kFlagHarmonics, L"ARMV", true, Channel::kVoltage, 808_text, 51},
    {kFlagHarmonics, L"ARMAN", false, Channel::kCurrent, 33074_text, 52},
    {kFlagHarmonics, L"ARMA", true, Channel::kCurrent, 809_text, 50},
    {kFlagHarmonics, L"ARMMXCV", true, Channel::kVoltageMaxima, 33085_text, 84},
    {kFlagHarmonics, L"ARMMXPV", true, Channel::kCurrent, 33086_text, 85},
    {kFlagWaveform, L"FOV", true, Channel::kVoltage, 33075_text},
    {kFlagWaveform, L"FOAN", false, Channel::kCurrent, 33077_text},
    {kFlagWaveform, L"FOA", true, Channel::kCurrent, 33076_text},
    {kFlagExtendedWaveform, L"FOXV", true, Channel::kVoltage, 33075_text},
    {kFlagExtendedWaveform, L"FOXA", true, Channel::kCurrent, 33076_text},
};

// 0 when the device has none of the second order.
int CountOrders(const QDWString& device, int magnitude, int phase) {
  int orders = 0;
  for (int order = 2; order <= kHighestOrder; ++order) {
    QDWString code;
    JoinArmonicVarName(code, magnitude, order, phase);
    if (!QDDriverVariable(JoinDriverVariable(device, code)).Lock()) break;
    orders = order;
  }
  return orders;
}

}  // namespace

std::optional<Channel> ChannelOf(const QDWString& name, QDDriverFlags data_kind) {
  QDWString filter, parameter, device, code;
  SplitFilterDriverVariable(name, filter, parameter, device, code);
  for (const Family& family : kFamilies) {
    if (family.data_kind != data_kind || !code.View().starts_with(family.code)) continue;
    const std::string phase = WideToUtf8(code.View().substr(family.code.size()));
    if (!family.has_phase && !phase.empty()) continue;
    Channel channel{family.kind, ""};
    AppendTextId(channel.title, family.text);
    if (family.has_phase) AppendText(channel.title, " L" + phase);
    if (family.magnitude) {
      channel.orders = CountOrders(device, family.magnitude, ReadInt(phase.c_str()) - 1);
    }
    return channel;
  }
  return std::nullopt;
}
