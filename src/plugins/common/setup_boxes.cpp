#include "plugins/common/setup_boxes.h"

#include "driversupport/devices/common/demand_device.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

enum {
  kRatiosBox = 5017,
  kPrimaryHeading,
  kSecondaryHeading,
  kVoltageLabel,
  kCurrentLabel,
  kDistortionBox = 5034,
  kSlashes = 5062,
};

constexpr int kHighestCurrent = 10000, kHighestSecondary = 999;
constexpr int64_t kLargestProduct = 20'000'000;

constexpr Control kDemandControls[] = {
    {DemandFields::kBox, kGroupBox, Text(294)},
    {DemandFields::kPeriodLabel, kLabel, Text(63282)},
    {DemandFields::kPeriod, kEdit, {}, {.limit = 5, .digits = true}},
    {DemandFields::kWindowLabel, kLabel, Text(172)},
    {DemandFields::kWindow, kComboBox},
    {DemandFields::kVariableLabel, kLabel, Text(306)},
    {DemandFields::kVariable, kComboBox},
    {DemandFields::kReset, kImageButton, Text(296), {.image = 102}},
};
// In the order of their list.
constexpr int kWindows[] = {QDDemandDevice::kSliding, QDDemandDevice::kFixed};

constexpr Control kDistortionControls[] = {
    {kDistortionBox, kGroupBox, Text(298)},
    {DistortionFields::kThd, kRadioButton, Text(299), {.group = true}},
    {DistortionFields::kThd + 1, kRadioButton, Text(300)},
};

Cell RatioLine(const Cell& label, const Cell& primary, const Cell& slash, const Cell& secondary) {
  return Row{Sized(40, label), kSmallGap, Sized(25, primary),  0,
             Sized(10, slash), 0,         Sized(25, secondary)};
}

}  // namespace

RatioFields::Ratios RatioFields::Ratios::Of(const TransformerCfg& record) {
  return {record.PrimaryVoltage(), record.SecondaryVoltage(), record.PrimaryCurrent()};
}

void RatioFields::Ratios::WriteTo(TransformerCfg& record) const {
  record.SetPrimaryVoltage(primary_voltage);
  record.SetSecondaryVoltage(secondary_voltage);
  record.SetPrimaryCurrent(primary_current);
}

std::vector<Control> RatioFields::Controls(int highest_voltage) {
  const int digits = QDFormat(L"%d", highest_voltage).GetLength();
  return {
      {kRatiosBox, kGroupBox, Text(287)},
      {kPrimaryHeading, kLabel, Text(288), {.centred = true}},
      {kSecondaryHeading, kLabel, Text(289), {.centred = true}},
      {kVoltageLabel, kLabel, Text(122)},
      {kCurrentLabel, kLabel, Text(126)},
      {Run(kSlashes, 2), kLabel, L"/", {.centred = true}},
      {kPrimaryVoltage, kEdit, {}, {.limit = digits, .digits = true}},
      {kSecondaryVoltage, kEdit, {}, {.limit = 3, .digits = true}},
      {kPrimaryCurrent, kEdit, {}, {.limit = 5, .digits = true}},
      {kSecondaryCurrent, kEdit, {}, {.disabled = true}},
  };
}

Cell RatioFields::Layout() {
  return Box(kRatiosBox, {RatioLine(0, Put(kPrimaryHeading), 0, Put(kSecondaryHeading)),
                          RatioLine(Put(kVoltageLabel), Put(kPrimaryVoltage), Put(kSlashes),
                                    Put(kSecondaryVoltage)),
                          RatioLine(Put(kCurrentLabel), Put(kPrimaryCurrent), Put(kSlashes + 1),
                                    Put(kSecondaryCurrent))});
}

void RatioFields::Show(FormDialog& dialog, const Ratios& ratios, const wchar_t* secondary_current) {
  dialog.SetDlgItemText(kPrimaryVoltage, QDFormat(L"%d", ratios.primary_voltage));
  dialog.SetDlgItemText(kSecondaryVoltage, QDFormat(L"%d", ratios.secondary_voltage));
  dialog.SetDlgItemText(kPrimaryCurrent, QDFormat(L"%d", ratios.primary_current));
  dialog.SetDlgItemText(kSecondaryCurrent, secondary_current);
}

bool RatioFields::CheckEach(FormDialog& dialog, int highest_voltage, const Ratios& read,
                            Ratios& ratios) {
  const auto typed = [&dialog](int id) { return ReadInt(dialog.GetDlgItemText(id)); };
  ratios = {typed(kPrimaryVoltage), typed(kSecondaryVoltage), typed(kPrimaryCurrent)};
  if (ratios.primary_current != read.primary_current &&
      (ratios.primary_current < 1 || ratios.primary_current > kHighestCurrent)) {
    return dialog.Refuse(kPrimaryCurrent,
                         QDFormat(Words(323_text).text.Text(), 1, kHighestCurrent));
  }
  if (ratios.primary_voltage != read.primary_voltage &&
      (ratios.primary_voltage < 1 || ratios.primary_voltage > highest_voltage)) {
    return dialog.Refuse(kPrimaryVoltage,
                         QDFormat(Words(324_text).text.Text(), 1.0 * highest_voltage));
  }
  return ratios.secondary_voltage == read.secondary_voltage || ratios.secondary_voltage >= 1 ||
         dialog.Refuse(kSecondaryVoltage, {657_text, kHighestSecondary});
}

bool RatioFields::Check(FormDialog& dialog, int highest_voltage, const Ratios& read,
                        Ratios& ratios) {
  if (!CheckEach(dialog, highest_voltage, read, ratios)) return false;
  const auto product = [](const Ratios& of) {
    return int64_t{of.primary_voltage} * of.primary_current;
  };
  return product(ratios) == product(read) || product(ratios) <= kLargestProduct ||
         dialog.Refuse(kPrimaryVoltage, 891_text);
}

std::span<const Control> DemandFields::Controls() { return kDemandControls; }

Cell DemandFields::Layout() {
  return Box(kBox,
             {Row{Sized(40, LabelAbove(kPeriodLabel, kPeriod)), LabelAbove(kWindowLabel, kWindow)},
              LabelAbove(kVariableLabel, kVariable), Row{10, Put(kReset), 10}});
}

void DemandFields::Show(CDialog& dialog, int period, int window) {
  dialog.SetDlgItemText(kPeriod, QDFormat(L"%d", period));
  auto& windows = dialog.Item<CComboBox>(kWindow);
  for (const int text : {518_text, 519_text}) windows.AddString(Words(text).text);
  windows.SetCurSel(window == kWindows[1] ? 1 : 0);
}

int DemandFields::Window(const CDialog& dialog) {
  return kWindows[dialog.Item<CComboBox>(kWindow).GetCurSel()];
}

bool DemandFields::CheckPeriod(FormDialog& dialog, int period) {
  constexpr int kLongestPeriod = 60;
  return (period >= 1 && period <= kLongestPeriod) || dialog.Refuse(kPeriod, 321_text);
}

std::span<const Control> DistortionFields::Controls() { return kDistortionControls; }

Cell DistortionFields::Layout() {
  return Box(kDistortionBox, {Put(kThd), kHalfSmallGap, Put(kThd + 1)});
}
