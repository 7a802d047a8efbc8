#include "driversupport/devices/meters/dovrin.h"

#include <cmath>

#include "driversupport/devices/common/channel_rows.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kHolding = 3;

constexpr VariableRow kRows[] = {PlainRow(L"RC", "32236"), PlainRow(L"RN", "32144"),
                                 PlainRow(L"RT", "32237"), Forcible(PlainRow(L"ST", "32238"))};
constexpr VariableGroup kVariables[] = {{kRows}, {kTimeAndStatusForEvents}};
constexpr Field kFields[] = {
    {1, L"RC", Raw::kU16}, {2, L"RN", Raw::kU16}, {3, L"RT", Raw::kU16}, {4, L"ST", Raw::kU16}};
constexpr Block kBlocks[] = {{kHolding, 1, 4, {{{kFields}}}}};
constexpr int kRates[] = {19200};

constexpr DeviceModel kModel = {
    .type = driver_type::kDovrin,
    .flags = 0x1C,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .identity = {kHolding, 10000, 1'000'000, 901},
};

struct State {
  int code, text;
};
constexpr State kStates[] = {{0, 32179_text}, {1, 32240_text}, {2, 32241_text},
                             {4, 32242_text}, {8, 32243_text}, {10, 32244_text}};
// By the coil that gives them.
constexpr State kCommands[] = {{16, 32168_text}, {17, 32180_text}};

const State* CommandOf(double number) {
  return std::ranges::find(kCommands, std::trunc(number), &State::code);
}

}  // namespace

QDDriverDeviceDovrin::QDDriverDeviceDovrin() : QDModelDevice(TablesOf<kModel>()) {}

bool QDDriverDeviceDovrin::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDModelDevice::VariableValueInfo(index, info)) return false;
  if (!Variable(static_cast<int>(index))->CanForce()) return !info.forcing;
  for (const State& state : info.forcing ? std::span<const State>(kCommands) : kStates) {
    info.enum_codes.push_back(state.code);
    info.enum_texts.push_back(QDFormat("<textId>IDS_%05d</textId>", state.text));
  }
  return true;
}

bool QDDriverDeviceDovrin::TakesValue(unsigned, double number) {
  return CommandOf(number) != std::end(kCommands);
}

void QDDriverDeviceDovrin::WriteForcedOutputs(QDDriverConnection& connection) {
  for (const ForcedValue& forced : TakeForcedValues()) {
    ModbusStation station = Station(connection);
    const auto coil = static_cast<int>(CommandOf(forced.value) - kCommands);
    if (!station.WriteCoil(coil)) NotForced(forced, station.Lacks());
  }
}

bool QDDriverDeviceDovrin::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                     int) {
  constexpr int kTries = 3, kStationAt = 0;
  const uint16_t number = LowWord(station > 0 ? station : StNum());
  return Attempt(kTries, [&] { return Station(connection).WriteRegister(kStationAt, number); });
}

bool QDDriverDeviceDovrin::GetDeviceCfg(CDeviceCfg& cfg) {
  return RequestRecord(cfg, 2, [&](auto& connection, auto&) {
    ModbusStation station = Station(connection);
    return cfg.ReadVersionText(station, kHolding);
  });
}
