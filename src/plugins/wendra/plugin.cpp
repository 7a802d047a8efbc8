#include "plugins/wendra/device_cfg.h"
#include "plugins/wendra/quantities.h"
#include "tools/format.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

using namespace ui;

namespace {

UnitsTable Units(QDDriverDevice&) {
  return {{
              // name, caption, units, most decimals, usual decimals
              {L"D", 398_text, units::kPercent, 1, 1},
              {L"A", 126_text, units::kAmperes, 3, 3},
          },
          L"A|D"};
}

LimitsTable Limits(QDDriverDevice&) {
  return {{{.tab = {},
            .rows = {{.key = L"COS",
                      .title = 32961_text,
                      .unit = {},
                      .sides = Sides::kPowerFactor,
                      .head = 3329_text,
                      .nominal_text = 32964_text,
                      .side_by_side = true},
                     {L"A", 126_text, L"(A)"},
                     {L"DA", 347_text, L"(%)", Sides::kUpper, Nominal::kBelow100}},
            .lines = L"A DA|COS",
            .checked_last = L"COS"}}};
}

using CDlgUnitsWendra = TableDialog<UnitsDialog, Units>;
using CDlgLimitsWendra = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarWendra : public SelectionDialog {
 public:
  explicit CDlgSelectVarWendra(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  Words Note() const override { return {}; }

  void AddPages() override {
    BeginPage({});
    std::vector<Cell> boxes{AddGeneralBox()};
    if (Asks(kLiveKinds)) boxes.push_back(AddOutputsBox());
    EndPage({Column(std::move(boxes))});
  }

  Cell AddGeneralBox() {
    const int frame = Add(kGroupBox, 3329_text);
    std::vector<int> boxes;
    std::vector<Cell> lines;
    for (const WendraQuantity& quantity : kWendraQuantities) {
      if (!quantity.logged && !Asks(kLiveKinds)) continue;
      lines.push_back(Put(boxes.emplace_back(AddBox(quantity.code, quantity.label))));
    }
    if (!Asks(kLiveKinds)) lines.push_back(Put(AddButton(183_text, boxes)));
    return Box(frame, {Row{kBigGap, Column(std::move(lines)), kBigGap}});
  }

  Cell AddOutputsBox() {
    const int frame = Add(kGroupBox, 571_text);
    std::vector<Cell> lines{Put(AddBox(L"DO0", 32053_text))}, steps;
    for (int n = 1; n <= kWendraSteps; ++n) {
      const QDWString code = QDFormat(L"DO%d", n);
      if (!IsOffered(code)) continue;
      steps.push_back(Sized(100 / kStepsInLine, Put(AddBox(code, QDFormat(L"%d", n)))));
    }
    for (size_t first = 0; first < steps.size(); first += kStepsInLine) {
      std::vector<Cell> line;
      for (size_t i = first; i < first + kStepsInLine; ++i) {
        line.insert(line.end(), {i < steps.size() ? steps[i] : Cell(100 / kStepsInLine), 0});
      }
      lines.push_back(Row(std::move(line)));
    }
    return Box(frame, {Row{kBigGap, Column(std::move(lines)), kBigGap}});
  }
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgWendra>, {.picture = 973}},
    {OptionsButton::kUnits, Open<CDlgUnitsWendra>},
    {OptionsButton::kLimits, Open<CDlgLimitsWendra>},
};
constexpr Plugin kPlugin{.buttons = kButtons, .select = Open<CDlgSelectVarWendra>};

const PluginEntry InitializeUsrDriver_Wendra(QDDriverDeviceWendra::GetThisClass(), kPlugin);

}  // namespace
