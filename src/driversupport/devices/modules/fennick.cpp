#include "driversupport/devices/modules/fennick.h"

#include <cmath>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/devices/common/channel_rows.h"
#include "driversupport/devices/common/user_titles.h"
#include "driversupport/devices/modules/write_together.h"
#include "support/driver_types.h"
#include "tools/texts/text_id.h"

namespace {

using Fennick = QDDriverDeviceFennick;

constexpr int kInputsAt = 32;
constexpr int kOutputsAt = 41;     // states in the high byte, commands in the low one
constexpr int kIdentityAt = 1000;  // the model in the high byte, the version in the low one

constexpr VariableGroup kVariables[] = {
    {kDigitalInputRow, ValueKind::kInstant, 1, Fennick::kInputs},
    {kDigitalOutputRow, ValueKind::kInstant, 1, Fennick::kOutputs},
    {kTimeAndStatus},
};
constexpr Field kStates[] = {BitField(kOutputsAt, L"DO1", 8), BitField(kOutputsAt, L"DO2", 9),
                             BitField(kOutputsAt, L"DO3", 10), BitField(kOutputsAt, L"DO4", 11)};
constexpr Block kBlocks[] = {
    {4, kInputsAt, 1, {RunAt(kInputBits, kInputsAt, Fennick::kInputs)}},
    {4, kOutputsAt, 1, {{{kStates}}}},
};
constexpr int kRates[] = {19200};

constexpr DeviceModel kModel = {
    .type = driver_type::kFennick,
    .flags = 0x1C,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .switches = L"DI# DO#",
};

}  // namespace

QDDriverDeviceFennick::QDDriverDeviceFennick() : QDModelDevice(TablesOf<kModel>()) {}

bool QDDriverDeviceFennick::LoadCfg(const XmlNode& node) {
  UpdateUserInputsOutputs(node.Node(L"Inputs"), node.Node(L"Outputs"));
  return QDModelDevice::LoadCfg(node);
}

void QDDriverDeviceFennick::UpdateUserInputsOutputs(const XmlNode* inputs, const XmlNode* outputs) {
  ForEachDescription(inputs, kInputs, [this](int number, const QDWString& text) {
    Variable(number - 1)->SetTitleXml(ChannelTitle(text, 572_text, number));
  });
  ForEachDescription(outputs, kOutputs, [this](int number, const QDWString& text) {
    Variable(kInputs + number - 1)->SetTitleXml(ChannelTitle(text, 573_text, number));
  });
}

bool QDDriverDeviceFennick::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  return QDModelDevice::VariableValueInfo(index, info) && index < kInputs + kOutputs;
}

int QDDriverDeviceFennick::Work(QDDriverConnection& connection) {
  constexpr int kDataBits = 8, kNoParity = 0, kOneStopBit = 0;
  connection.SetOutput(kRates[0], kDataBits, kNoParity, kOneStopBit);
  return QDModelDevice::Work(connection);
}

bool QDDriverDeviceFennick::ReadVersion(QDDriverConnection& connection, bool probe) {
  constexpr int kModelCode = 27;
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(kIdentityAt, 1)) return false;
  return probe || station.HighByte(kIdentityAt) == kModelCode || RefuseModel();
}

void QDDriverDeviceFennick::WriteForcedOutputs(QDDriverConnection& connection) {
  constexpr int kCommandBits = 0x0F;  // switching one off also clears those above them
  ModbusStation station = Station(connection);
  const auto write = [&](std::span<const ForcedValue> outputs) {
    if (!station.ReadToWriteBack(kOutputsAt, 1)) return false;
    int commands = station.LowByte(kOutputsAt);
    for (const ForcedValue& forced : outputs) {
      const int bit = 1 << (forced.index - kInputs);
      commands = std::abs(forced.value) >= 1 ? commands | bit : commands & ~bit & kCommandBits;
    }
    return station.WriteRegister(kOutputsAt, LowWord(commands));
  };
  WriteTogether(station, TakeForcedValues(), write,
                [this](const ForcedValue& forced, bool refused) { NotForced(forced, refused); });
}

bool QDDriverDeviceFennick::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 2, [&](auto& connection, auto&) {
    ModbusStation station = Station(connection);
    if (!station.ReadRegisters(kIdentityAt, 1)) return false;
    cfg.SetModel(station.HighByte(kIdentityAt));
    cfg.SetVersion(station.LowByte(kIdentityAt));
    return true;
  });
}
