#include "plugins/eskel/device_cfg.h"

#include "platform/ui/message_box.h"
#include "plugins/common/analyser_variants.h"
#include "support/meridane_setup.h"
#include "tools/format.h"

using namespace ui;

namespace {

constexpr int kWidth = 760;
constexpr int kVestrinSeries = 353;

}  // namespace

QDDeviceCfgEskel::QDDeviceCfgEskel(const OptionsCall& call)
    : AlarmAnalyserSetupDialog(call, cfg_, {}),
      analyser_(static_cast<QDDriverDeviceEskel&>(call.device)) {}

void QDDeviceCfgEskel::AddPages() {
  BeginPage({});
  const Cell information = AddIdentity(ModelText());
  const Cell password = AddPassword();
  const Cell ratios = AddRatios(HighestVoltage(cfg_), cfg_.ProgramVTransformation());
  const Cell demand = AddDemand(
      IsThreePhase(cfg_) ? ThreePhaseDemands(cfg_.HasMdCurrentIII(), cfg_.HasMdCurrentByPhase())
                         : Demands(std::begin(kOnePhaseDemands), std::end(kOnePhaseDemands)),
      HasSlicingWindow());
  if (!HasSlicingWindow()) HideWindow();
  const AlarmOptions options{cfg_.HasCurrentNeutral(), cfg_.HasAlarmsL123()};
  EndPage({Column{Row{Sized(60, information), password}, Row{Sized(60, ratios), demand},
                  Row{Sized(60, AddDistortion()), AddEnergy()},
                  AddAlarms(303_text, AlarmVariablesOf(cfg_, options))},
           kWidth});
}

QDWString QDDeviceCfgEskel::ModelText() const {
  QDWString text = IsThreePhase(cfg_) ? TypeName() : L"???";
  if (cfg_.Model() == 1 && cfg_.NumSerie() == kVestrinSeries) {
    text = QDFormat(L"%s3", QDMeridaneSetup::Get().DriverName(driver_type::kVestrin));
  }
  return text += VariantSuffix(cfg_);
}

bool QDDeviceCfgEskel::ConfirmDemand() {
  constexpr int kLastUnreliable = 702;
  if (DemandCode() != kOfEachCurrent || cfg_.NumSerie() != kVestrinSeries ||
      cfg_.Version() > kLastUnreliable) {
    return true;
  }
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  const QDWString warning =
      QDFormat(Words(823_text).text.Text(), setup.DriverName(driver_type::kVestrin),
               setup.ProgramName().Text());
  return AfxMessageBox(warning, MB_OKCANCEL | MB_ICONWARNING, this) == IDOK;
}

bool QDDeviceCfgEskel::IsValid() {
  return CheckPassword() && CheckRatios() && ConfirmDemand() && CheckMaxDemand() && CheckAlarms();
}
