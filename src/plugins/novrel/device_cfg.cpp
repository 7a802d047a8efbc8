#include "plugins/novrel/device_cfg.h"

using namespace ui;

QDDeviceCfgNovrel::QDDeviceCfgNovrel(const OptionsCall& call)
    : AnalyserSetupDialog(call, cfg_), analyser_(static_cast<QDDriverDeviceNovrel&>(call.device)) {}

void QDDeviceCfgNovrel::AddPages() {
  constexpr int kWidth = 700;
  BeginPage({});
  const Cell information = AddIdentity(cfg_.Model() == 1 ? TypeName() : L"???");
  const Cell left = Column{AddDistortion(), AddEnergy()};
  const Cell demand = AddDemand(
      ThreePhaseDemands(cfg_.HasMdCurrentIII(), cfg_.HasMdCurrentByPhase()), HasSlicingWindow());
  EndPage({Column{information, Row{Sized(60, left), demand}}, kWidth});
}

// A fixed window has to end within the save period.
bool QDDeviceCfgNovrel::IsValid() {
  return CheckMaxDemand(HasSlicingWindow() ? INT_MAX : cfg_.DataPeriod());
}
