#include "driversupport/devices/meters/brannoc.h"
#include "plugins/brannoc/modules.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/setup_dialog.h"
#include "usrsupport/units_dialog.h"

using namespace ui;

namespace {

constexpr UnitChoice kCurrents[] = {{L"kA", L"3"}, {L"A", L"0"}, {L"mA", L"-3"}};

UnitsTable Units(QDDriverDevice&) {
  // name, caption, units, most decimals, usual decimals
  return {{{L"V", 122_text, units::kVolts, 2, 1}, {L"A", 126_text, kCurrents, 3, 2}}};
}

LimitsTable Limits(QDDriverDevice&) {
  return {{{.tab = {},
            .rows = {{L"VPN", 157_text, L"(V)", Sides::kBoth}, {L"A", 126_text, L"(A)"}},
            .lines = L"VPN=60 A=40"}}};
}

using CDlgUnitsBrannoc = TableDialog<UnitsDialog, Units>;
using CDlgLimitsBrannoc = TableDialog<LimitsDialog, Limits>;

// The inputs of the concentrator and of its modules that serve every kind of use asked for.
class CDlgSelectVarBrannoc : public SelectionDialog {
 public:
  explicit CDlgSelectVarBrannoc(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  Words Note() const override { return {}; }

  bool IsListed(const ModuleVariable& variable) const {
    return variable.kind != ModuleVariable::kStation && IsOffered(variable.code);
  }

  void AddPages() override {
    const auto listed = [this](const ModuleVariable& variable) { return IsListed(variable); };
    for (const ModuleRange& range : ModuleRangesOf(call_.driver)) {
      if (std::ranges::none_of(range.modules.front().variables, listed)) continue;
      if (range.own) {
        AddModule(range.caption, range.modules.front());
        continue;
      }
      BeginSubPages({range.caption.InUsersLanguage()});
      for (const BrannocModule& module : range.modules) AddModule(module.caption, module);
      EndSubPages();
    }
  }

  void AddModule(const ModuleCaption& caption, const BrannocModule& module) {
    constexpr int kWidth = 720;                      // pixels; the tabs of eight modules fit
    constexpr int kBoxWidth = -6, kLineHeight = -6;  // millimetres
    BeginPage({caption.InUsersLanguage()});
    std::vector<Cell> lines;
    for (const ModuleVariable& variable : module.variables) {
      if (!IsListed(variable)) continue;
      const int box = AddBox(variable.code), label = AddButton(variable.label, {box});
      if (!lines.empty()) lines.push_back(kHalfSmallGap);
      lines.push_back(
          Sized(kLineHeight, Row{25, Sized(45, Put(label)), 5, Sized(kBoxWidth, Put(box)), 25}));
    }
    EndPage({Column(std::move(lines)), kWidth});
  }
};

// What the concentrator says of itself, and the primary current of its transformers. It only shows:
// OK ends as Cancel.
class QDDeviceCfgBrannoc : public DeviceSetupDialog {
 public:
  explicit QDDeviceCfgBrannoc(const OptionsCall& call)
      : DeviceSetupDialog(call), concentrator_(static_cast<QDDriverDeviceBrannoc&>(call.device)) {}

 private:
  enum { kRatioBox = 5011, kPrimaryHeading = 5012, kCurrentLabel = 5014, kPrimaryCurrent = 5016 };

  bool ReadConfiguration() override { return concentrator_.GetDeviceCfg(cfg_); }

  QDWString ModelText() const {
    const QDWString model = cfg_.Value(L"information/model");
    if (model == L"UNKNOWN") return L"???";
    return (TypeName() += L"-") += model;
  }

  void AddPages() override {
    static constexpr Control kControls[] = {
        {kRatioBox, kGroupBox, Text(287)},
        {kPrimaryHeading, kLabel, Text(288)},
        {kCurrentLabel, kLabel, Text(126)},
        {kPrimaryCurrent, kEdit, {}, {.disabled = true}},
    };
    constexpr int kWidth = 400;
    BeginPage({});
    const Cell information =
        AddInformation({ReadInt(cfg_.Value(L"information/stNum")), concentrator_.Name(),
                        ModelText(), cfg_.Value(L"information/version")});
    Add(kControls);
    SetDlgItemText(kPrimaryCurrent, cfg_.Value(L"transformationRelation/primaryCurrent"));
    const Row ratio{15, Column{100, Put(kCurrentLabel), kHalfSmallGap},
                    LabelAbove(kPrimaryHeading, kPrimaryCurrent), 15};
    EndPage({Column{information, Box(kRatioBox, {ratio})}, kWidth});
  }

  QDDriverDeviceBrannoc& concentrator_;
  XmlDocument cfg_;
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgBrannoc>, {.picture = 2354}},
    {OptionsButton::kUnits, Open<CDlgUnitsBrannoc>},
    {OptionsButton::kLimits, Open<CDlgLimitsBrannoc>},
};
constexpr Plugin kPlugin{.buttons = kButtons, .select = Open<CDlgSelectVarBrannoc>};

const PluginEntry InitializeUsrDriver_Brannoc(QDDriverDeviceBrannoc::GetThisClass(), kPlugin);

}  // namespace
