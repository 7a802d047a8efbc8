#include "driversupport/devices/modules/elmara.h"

#include "driversupport/devices/common/channel_rows.h"
#include "driversupport/devices/common/user_titles.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kCount = QDDriverTCPDeviceElmara::kInputs;
constexpr VariableRow kInputRow[] = {PlainRow(L"DI#", "572#")};
constexpr VariableGroup kVariables[] = {{kInputRow, ValueKind::kInstant, 1, kCount},
                                        {kTimeAndStatus}};
constexpr Block kBlocks[] = {{3, 0, 4, {RunAt(kInputBits, 0, kCount)}}};
constexpr int kRates[] = {9600};

constexpr DeviceModel kModel = {
    .type = driver_type::kElmara,
    .flags = 0x14,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .switches = L"DI#",
};

}  // namespace

QDDriverTCPDeviceElmara::QDDriverTCPDeviceElmara() : DeviceWithLine(TablesOf<kModel>()) {
  SetFlags(kModel.flags);
}

bool QDDriverTCPDeviceElmara::LoadCfg(const XmlNode& node) {
  if (!DeviceWithLine::LoadCfg(node)) return false;
  if (const XmlNode* inputs = node.Node(L"Inputs")) UpdateUserInputs(*inputs);
  return true;
}

bool QDDriverTCPDeviceElmara::SaveCfg(XmlNode& node) {
  if (!DeviceWithLine::SaveCfg(node)) return false;
  XmlNode* inputs = node.Node(L"Inputs");
  if (!inputs) inputs = node.NewChild(L"Inputs");
  inputs->Reset();
  CSingleLock lock(&mutex_, TRUE);
  for (int n = 0; n < kInputs; ++n) {
    XmlNode& input = *inputs->NewChild(L"Input");
    input.SetValue(L"Num", n + 1);
    input.SetValue(L"Description", descriptions_[n]);
  }
  return true;
}

void QDDriverTCPDeviceElmara::UpdateUserInputs(const XmlNode& inputs) {
  constexpr int kUndescribed = 32066_text;
  CSingleLock lock(&mutex_, TRUE);
  ForEachDescription(&inputs, kInputs, [this](int number, const QDWString& text) {
    descriptions_[number - 1] =
        text.IsEmpty() ? QDFormat(QDLoadString(kUndescribed).Text(), number) : text;
    Variable(number - 1)->SetTitleXml(ChannelTitle(text, kUndescribed, number));
  });
}

bool QDDriverTCPDeviceElmara::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (index >= static_cast<unsigned>(NVars()) || !DeviceWithLine::VariableValueInfo(index, info))
    return false;
  info.maximum = UINT32_MAX;
  return true;
}

bool QDDriverTCPDeviceElmara::ReadVersion(QDDriverConnection& connection, bool) {
  const Block& inputs = kBlocks[0];
  return Station(connection).ReadRegisters(inputs.start, inputs.count, inputs.function);
}

bool QDDriverTCPDeviceElmara::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 2, [&](auto& connection, auto&) {
    ModbusStation station = Station(connection);
    return cfg.ReadVersionText(station, 3);
  });
}
