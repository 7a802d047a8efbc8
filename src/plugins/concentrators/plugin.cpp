// The buttons and the choices of variables of the four pulse concentrators.
#include "plugins/concentrators/device_cfg.h"
#include "plugins/concentrators/inputs.h"
#include "plugins/concentrators/models.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/units_dialog.h"
#include "xmlsupport/creator_view.h"

namespace {

UnitsTable Units(QDDriverDevice&) {
  return {.rows = {{L"C1", 668_text, {}}, {L"F1", 669_text, {}}}, .decimals_label = 913_text};
}

QDWString WithUnit(const QDWString& title, const QDWString& unit) {
  return unit.IsEmpty() ? title : QDFormat(L"%s (%s)", title.Text(), unit.Text());
}

LimitsRow FlowLimits(const XmlNode* device, int n) {
  const XmlNode* flow = device ? device->NodeV(L"Flows/Flow?Num=%d?", n) : nullptr;
  const auto setting = [flow](const wchar_t* key) { return flow ? flow->Value(key) : QDWString(); };
  const QDWString description = setting(L"Description");
  return {.key = QDFormat(L"F%d", n),
          .title = WithUnit(description.IsEmpty() ? Words(34204_text, n).text : description,
                            setting(L"Unit")),
          .unit = {},
          .sides = Sides::kBoth,
          .present = setting(L"Enabled") == L"T",
          .block = L"flows"};
}

bool SetupLimits(const OptionsCall& call) {
  const int flows = ConcentratorOf(call.device).Inputs();
  const int per_tab = LookOf(call.device).inputs_per_tab;
  LimitsTable table{.pages = {}, .missing = Missing::kGreyed, .stores_greyed = true};
  for (int first = 1; first <= flows; first += per_tab) {
    LimitsPage& page = table.pages.emplace_back();
    const int last = first + per_tab - 1;
    if (flows > per_tab) page.tab = {QDFormat(QDLoadString(32266_text).Text(), first, last)};
    for (int n = first; n <= last; ++n) page.rows.push_back(FlowLimits(call.node, n));
  }
  return LimitsDialog(call, std::move(table)).DoModal() == IDOK;
}

struct VariableFamily {
  const wchar_t* code;
  int title;
  int unnamed;  // the text for one that the driver lacks
  bool of_outputs = false;
  bool has_tariffs = false;
};
constexpr VariableFamily kCounters{L"C", 487_text, 32065_text, false, true};
constexpr VariableFamily kInputs{L"DI", 570_text, 572_text};
constexpr VariableFamily kOutputs{L"DO", 571_text, 573_text, true};
constexpr VariableFamily kPulses{L"DOP", 34205_text, 573_text, true};
constexpr VariableFamily kFlows{L"F", 669_text, 34204_text, false, true};

std::vector<VariableChoice> ChoicesOf(QDDriver& driver, const VariableFamily& family,
                                      bool with_units) {
  const QDPulseConcentrator& concentrator = ConcentratorOf(driver);
  const int count = family.of_outputs ? concentrator.Outputs() : concentrator.Inputs();
  std::vector<VariableChoice> choices;
  for (int n = 1; n <= count; ++n) {
    const QDWString code = QDFormat(L"%s%d", family.code, n);
    const std::optional<FoundVariable> found = FindVariable(driver, code);
    const QDWString title = found ? VariableTitle(found->info) : Words(family.unnamed, n).text;
    choices.push_back({code, found && with_units ? WithUnit(title, found->Unit()) : title});
  }
  return choices;
}

class CDlgSelectVarConcentrator : public SelectionDialog {
 public:
  explicit CDlgSelectVarConcentrator(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  // False, and no page, when none of them is offered.
  bool AddFamily(const VariableFamily& family) {
    std::vector<VariableChoice> choices = ChoicesOf(call_.driver, family, true);
    if (std::ranges::none_of(choices, [this](auto& one) { return IsOffered(one.code); })) {
      return false;
    }
    if (family.has_tariffs && Asks(kFlagDiscriminable)) {
      for (VariableChoice& choice : choices) choice.caption.text += L" *";
    }
    AddChecks({family.title}, family.title, choices, LookOf(call_.driver).choice_columns);
    return true;
  }

  void AddPages() override {
    bool any = false;
    for (const VariableFamily& family : {kCounters, kInputs, kOutputs, kFlows}) {
      any |= AddFamily(family);
    }
    if (any) return;
    BeginPage({});
    EndPage({ui::Column{}});
  }
};

// A group is filled line after line; this order makes the numbers run down its columns.
std::vector<VariableChoice> DownColumns(const std::vector<VariableChoice>& choices, int columns) {
  const size_t lines = (choices.size() + columns - 1) / columns;
  std::vector<VariableChoice> ordered;
  for (size_t line = 0; line < lines; ++line) {
    for (size_t i = line; i < choices.size(); i += lines) ordered.push_back(choices[i]);
  }
  return ordered;
}

bool SelectOutput(const SelectionCall& call) {
  std::vector<OutputGroup> groups;
  for (const VariableFamily& family : {kCounters, kOutputs, kPulses}) {
    const std::vector<VariableChoice> choices = ChoicesOf(call.driver, family, false);
    int columns = LookOf(call.driver).choice_columns;
    while (choices.size() % columns != 0) --columns;  // all are equally long
    if (!choices.empty()) groups.push_back({family.title, DownColumns(choices, columns), columns});
  }
  return OutputDialog(call, std::move(groups), OutputDialog::kAll).DoModal() == IDOK;
}

template <int kDevicePicture, int kInputsPicture>
constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgConcentrator>, {.picture = kDevicePicture}},
    {OptionsButton::kInOut,
     Open<TableDialog<ChannelsDialog, ConcentratorInputs>>,
     {.picture = kInputsPicture, .text = 662_text}},
    {OptionsButton::kUnits, Open<TableDialog<UnitsDialog, Units>>, {.picture = kDevicePicture}},
    {OptionsButton::kLimits, SetupLimits},
};
template <int kDevicePicture, int kInputsPicture>
constexpr Plugin kPlugin{.buttons = kButtons<kDevicePicture, kInputsPicture>,
                         .select = Open<CDlgSelectVarConcentrator>,
                         .select_output = SelectOutput};

const PluginEntry InitializeUsrDriver_Xarel(QDDriverTCPDeviceXarel::GetThisClass(),
                                            kPlugin<1923, 1924>);
const PluginEntry InitializeUsrDriver_Zephan(QDDriverTCPDeviceZephan::GetThisClass(),
                                             kPlugin<673, 674>);
const PluginEntry InitializeUsrDriver_Yalden(QDDriverDeviceYalden::GetThisClass(),
                                             kPlugin<1906, 1907>);
const PluginEntry InitializeUsrDriver_Abrel(QDDriverDeviceAbrel::GetThisClass(), kPlugin<856, 857>);

}  // namespace
