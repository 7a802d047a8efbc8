#include "plugins/gorran/device_cfg.h"

#include "plugins/common/analyser_variants.h"
#include "tools/format.h"

using namespace ui;

QDDeviceCfgGorran::QDDeviceCfgGorran(const OptionsCall& call)
    : AlarmAnalyserSetupDialog(call, cfg_,
                               {.unlocked = PasswordFields::kSecondDefault,
                                .with_delay_off = false,
                                .hides_missing_alarms = true,
                                .drops_zeros = true}),
      analyser_(static_cast<QDDriverDeviceGorran&>(call.device)) {}

void QDDeviceCfgGorran::AddPages() {
  constexpr int kWidth = 760;
  BeginPage({});
  const Cell information =
      AddInformation({cfg_.StNum(), cfg_.Id(), TypeName() += VariantSuffix(cfg_),
                      QDFormat(L"%.2f", cfg_.Version() / 100.0)});
  const Cell password = AddPassword();
  const Cell ratios = AddRatios(HighestVoltage(cfg_), cfg_.ProgramVTransformation());
  const Cell demand = AddDemand(
      IsThreePhase(cfg_) ? ThreePhaseDemands(false, false)
                         : Demands(std::begin(kOnePhaseDemands), std::end(kOnePhaseDemands)),
      false);
  HideWindow();
  EndPage({Column{Row{Sized(60, information), password}, Row{Sized(60, ratios), demand},
                  Row{Sized(60, AddDistortion()), AddEnergy()},
                  AddAlarms(303_text, AlarmVariablesOf(cfg_))},
           kWidth});
}

// Its window is fixed, and so has to end within the save period.
bool QDDeviceCfgGorran::IsValid() {
  return CheckPassword() && CheckRatios() && CheckMaxDemand(cfg_.DataPeriod()) && CheckAlarms();
}
