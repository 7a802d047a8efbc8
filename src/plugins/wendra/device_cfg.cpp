#include "plugins/wendra/device_cfg.h"

#include "tools/format.h"
#include "tools/numbers.h"

using namespace ui;

namespace {

// By their codes.
constexpr const wchar_t* kPhases[] = {L"t-1", L"t-2", L"t-3", L"t-4", L"t-5", L"t-6"};
constexpr const wchar_t* kSequences[] = {L"1.1.1", L"1.2.2", L"1.2.4", L"2.4.8", L"1.1.2"};

QDWString NameOf(int code, std::span<const wchar_t* const> names) {
  return code >= 0 && code < std::ssize(names) ? names[code] : L"?";
}

QDWString Number(double value, int most_decimals = 3) {
  return NumberText(value, -most_decimals, false);
}

// Capacitive values lie above 100.
QDWString CosPhiText(int hundredths) {
  if (hundredths == 100) return Number(1);
  const bool capacitive = hundredths > 100;
  return QDFormat(L"%s   -   (%s)",
                  Number((capacitive ? 200 - hundredths : hundredths) / 100.0).Text(),
                  Words(capacitive ? 130_text : 131_text).text.Text());
}

}  // namespace

QDDeviceCfgWendra::QDDeviceCfgWendra(const OptionsCall& call)
    : DeviceSetupDialog(call), regulator_(static_cast<QDDriverDeviceWendra&>(call.device)) {}

void QDDeviceCfgWendra::AddPages() {
  constexpr int kWidth = 500;
  BeginPage({});
  EndPage({Column{AddInformation({cfg_.StNum(), cfg_.Id(), TypeName(), Number(cfg_.Version(), 2)}),
                  AddRatio(), AddSettings()},
           kWidth});
}

Cell QDDeviceCfgWendra::AddField(int id, const Words& caption, const QDWString& value) {
  const int label = Add(kLabel, caption);
  const Control field[] = {{id, kEdit, value.Text(), {.readOnly = true}}};
  Add(field);
  return LabelAbove(label, id);
}

Cell QDDeviceCfgWendra::AddRatio() {
  const int frame = Add(kGroupBox, 287_text);
  const auto low = [this](const Words& text, const Traits& traits) {
    return Column{100, Put(Add(kLabel, text, traits)), kHalfSmallGap};
  };
  return Box(frame,
             {Row{Sized(40, low(126_text, {})),
                  Sized(25, AddField(kPrimaryCurrent, 288_text, Number(cfg_.PrimaryCurrent()))),
                  Sized(10, low(L"/", {.centred = true})),
                  AddField(kSecondaryCurrent, 289_text, Number(cfg_.SecundaryCurrent()))}});
}

Cell QDDeviceCfgWendra::AddSettings() {
  const int frame = Add(kGroupBox, 875_text);
  const Column left{
      AddField(kFirstStep, WithUnit(32966_text, L"A"), Number(cfg_.FirstCapacitorCurrent())),
      AddField(kCosPhi, 32967_text, CosPhiText(static_cast<int>(cfg_.CosPhi()))),
      AddField(kDistortion, WithUnit(32968_text, L"%"), Number(cfg_.DistortionFactor())),
      AddField(kPhase, 32969_text, NameOf(cfg_.VoltagePhase(), kPhases))};
  const Column right{
      AddField(kDisconnection, WithUnit(32970_text, L"s"), Number(cfg_.DisconnectionTime())),
      AddField(kConnection, WithUnit(32971_text, L"s"), Number(cfg_.ConnectionTime())),
      AddField(kSteps, 32972_text, Number(cfg_.CapacitorsNumber())),
      AddField(kSequence, 32973_text, NameOf(cfg_.ConnectionSequence(), kSequences))};
  return Box(frame, {Row{left, right}});
}
