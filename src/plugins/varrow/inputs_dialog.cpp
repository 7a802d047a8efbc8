#include "plugins/varrow/inputs_dialog.h"

#include "core/main_cfg.h"
#include "driversupport/devices/common/pulse_factor.h"
#include "tools/numbers.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

using namespace ui;

namespace {

using Dialog = CDlgInputsVarrow;
enum {
  kCounterBox = 6000,
  kCounterLabels,
  kFlowBox = 6007,
  kFlowLabels,
  kMinutesLabel = 6011,
  kWindowLabel = 6018,
};
constexpr Control kControls[] = {
    {kCounterBox, kGroupBox, Text(668)},
    {kCounterLabels + Dialog::kDescription, kLabel, Text(284)},
    {kCounterLabels + Dialog::kUnit, kLabel, Text(295)},
    {kCounterLabels + Dialog::kFactor, kLabel, Text(667)},
    {Run(Dialog::kCounter, 2), kEdit},
    {Dialog::kCounter + Dialog::kFactor, kEdit, {}, {.number = true}},
    {kFlowBox, kGroupBox, Text(669)},
    {kFlowLabels + Dialog::kDescription, kLabel, Text(284)},
    {kFlowLabels + Dialog::kUnit, kLabel, Text(295)},
    {kFlowLabels + Dialog::kFactor, kLabel, Text(667)},
    {Run(Dialog::kFlow, 2), kEdit},
    {Dialog::kFlow + Dialog::kFactor, kEdit, {}, {.number = true}},
    {Dialog::kFlowEnabled, kCheckBox, Text(32986)},
    {kMinutesLabel, kLabel},
    {Dialog::kMinutes, kEdit, {}, {.limit = 2, .digits = true}},
    {kWindowLabel, kLabel},
    {Dialog::kWindow, kEdit, {}, {.limit = 3, .digits = true}},
};
constexpr int kWidth = 560;
constexpr int kMostMinutes = 99, kLongestWindow = 900, kMinute = 60;

Cell QuantityLine(int labels, int fields) {
  return Row{Sized(50, LabelAbove(labels, fields)), LabelAbove(labels + 1, fields + 1),
             LabelAbove(labels + 2, fields + 2)};
}

XmlNode& ChildOf(XmlNode& node, const wchar_t* tag) {
  XmlNode* child = node.Node(tag);
  return child ? *child : *node.NewChild(tag);
}

}  // namespace

void CDlgInputsVarrow::Quantity::Load(const XmlNode& node) {
  description = node.Value(L"Description");
  unit = node.Value(L"Unit");
  factor = ReadDouble(node.Value(L"Factor", L"1"));
}

void CDlgInputsVarrow::Quantity::Save(XmlNode& node) const {
  node.SetValue(L"Description", description);
  node.SetValue(L"Unit", unit);
  node.SetValue(L"Factor", PulseFactorText(factor));
}

CDlgInputsVarrow::CDlgInputsVarrow(const OptionsCall& call)
    : FormDialog(call.parent),
      meter_(static_cast<QDDriverDeviceVarrow&>(call.device)),
      node_(call.node) {
  OnClick(kFlowEnabled, &Dialog::OnFlowEnabled);
}

bool CDlgInputsVarrow::OnInitDialog() {
  SetWindowText(Words(665_text).text);
  BeginPage({});
  Add(kControls);
  SetDlgItemText(kMinutesLabel, Words(666_text).text += L" (min)");
  SetDlgItemText(kWindowLabel, Words(32987_text).text += L" (s)");
  const Row timing{Sized(50, Column{100, Put(kFlowEnabled)}), LabelAbove(kMinutesLabel, kMinutes),
                   LabelAbove(kWindowLabel, kWindow)};
  EndPage({Column{Box(kCounterBox, {QuantityLine(kCounterLabels, kCounter)}),
                  Box(kFlowBox, {QuantityLine(kFlowLabels, kFlow), timing})},
           kWidth});
  Finish();

  Load();
  Show(kCounter, loaded_.counter);
  Show(kFlow, loaded_.flow.quantity);
  const auto show = [this](int id, int value, int most, int otherwise) {
    SetDlgItemText(id, QDFormat(L"%d", value >= 1 && value <= most ? value : otherwise));
  };
  show(kMinutes, loaded_.flow.minutes, kMostMinutes, Flow().minutes);
  show(kWindow, loaded_.flow.window, kLongestWindow, Flow().window);
  CheckDlgButton(kFlowEnabled, loaded_.flow_enabled);
  OnFlowEnabled();
  return true;
}

void CDlgInputsVarrow::Load() {
  if (const XmlNode* counter = node_->Node(L"Counter")) loaded_.counter.Load(*counter);
  const XmlNode* flow = node_->Node(L"Flow");
  if (!flow) return;
  loaded_.flow_enabled = IsTrue(*flow, L"Enabled");
  loaded_.flow.quantity.Load(*flow);
  loaded_.flow.minutes = ReadInt(flow->Value(L"Time")) / kMinute;
  loaded_.flow.window = ReadInt(flow->Value(L"Window"));
}

// A factor shows all the decimals that it is stored with: it is read back from its field.
void CDlgInputsVarrow::Show(int first_id, const Quantity& quantity) {
  constexpr int kUpToTenDecimals = -10;
  SetDlgItemText(first_id + kDescription, quantity.description);
  SetDlgItemText(first_id + kUnit, quantity.unit);
  SetDlgItemText(first_id + kFactor, NumberText(quantity.factor, kUpToTenDecimals));
}

void CDlgInputsVarrow::OnFlowEnabled() {
  for (int id = kFlowLabels; id <= kWindowLabel; ++id) {
    if (id != kFlowEnabled) GetDlgItem(id)->EnableWindow(IsDlgButtonChecked(kFlowEnabled));
  }
}

CDlgInputsVarrow::Quantity CDlgInputsVarrow::Typed(int first_id) const {
  return {GetDlgItemText(first_id + kDescription), GetDlgItemText(first_id + kUnit),
          ReadUserNumber(GetDlgItemText(first_id + kFactor))};
}

CDlgInputsVarrow::Inputs CDlgInputsVarrow::Typed() const {
  if (!IsDlgButtonChecked(kFlowEnabled)) return {Typed(kCounter), false, loaded_.flow};
  return {Typed(kCounter),
          true,
          {Typed(kFlow), ReadInt(GetDlgItemText(kMinutes)), ReadInt(GetDlgItemText(kWindow))}};
}

bool CDlgInputsVarrow::CheckFactor(int id) {
  const QDWString text = GetDlgItemText(id);
  if (!text.IsEmpty() && IsValidNumber(text.Text(), -1)) return true;
  RefuseField(id, 349_text);
  return false;
}

bool CDlgInputsVarrow::CheckRange(int id, int name, int most) {
  const int value = ReadInt(GetDlgItemText(id));
  if (value >= 1 && value <= most) return true;
  const QDWString range = QDFormat(Words(32926_text).text.Text(), 1, most);
  RefuseField(id, QDFormat(L"%s\n\n%s", Words(name).text.Text(), range.Text()));
  return false;
}

void CDlgInputsVarrow::Save(const Inputs& inputs) {
  XmlNode& counter = ChildOf(*node_, L"Counter");
  inputs.counter.Save(counter);
  meter_.UpdateUserCounter(counter);

  XmlNode& flow = ChildOf(*node_, L"Flow");
  SetFlag(flow, L"Enabled", inputs.flow_enabled);
  inputs.flow.quantity.Save(flow);
  flow.SetValue(L"Time", inputs.flow.minutes * kMinute);
  flow.SetValue(L"Window", inputs.flow.window);
  meter_.UpdateUserFlow(flow);
  QDMainCfg::Get().SetDirty(true);
}

void CDlgInputsVarrow::OnOK() {
  const Inputs typed = Typed();
  if (typed == loaded_) return EndDialog(IDCANCEL);
  if (!CheckFactor(kCounter + kFactor)) return;
  if (typed.flow_enabled &&
      !(CheckFactor(kFlow + kFactor) && CheckRange(kWindow, 32987_text, kLongestWindow) &&
        CheckRange(kMinutes, 666_text, kMostMinutes))) {
    return;
  }
  Save(typed);
  EndDialog(IDOK);
}
