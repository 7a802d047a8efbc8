#include "plugins/morvath/device_cfg.h"

#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/numbers.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/image_button.h"

using namespace ui;
using morvath::kContracts, morvath::kTariffs;

namespace {

QDDriverDeviceMorvath& MeterOf(QDDriverDevice& device) {
  return static_cast<QDDriverDeviceMorvath&>(device);
}

// Each contract with each of its tariffs, from 0.
constexpr auto kPowerPlaces = [] {
  std::array<std::pair<int, int>, kContracts * kTariffs> places;
  for (int i = 0; i < kContracts * kTariffs; ++i) places[i] = {i / kTariffs, i % kTariffs};
  return places;
}();

}  // namespace

Cell CDlgDriverCfgMorvath::AddMore() {
  constexpr int kFrame = 6278;
  const int mask = ReadInt(node_.Value(L"ShowContract", L"255"));
  AddControl({kFrame, kGroupBox, Text(32313)});
  std::vector<Cell> boxes;
  for (int i = 0; i < kContracts; ++i) {
    AddControl({kContractBoxes[i], kCheckBox, Numbered(i + 1)});
    CheckDlgButton(kContractBoxes[i], mask >> i & 1);
    boxes.push_back(Put(kContractBoxes[i]));
  }
  stored_contracts_ = TickedContracts();
  return Box(kFrame, {Row(std::move(boxes))});
}

uint32_t CDlgDriverCfgMorvath::TickedContracts() const {
  uint32_t mask = 0;
  for (int i = 0; i < kContracts; ++i) mask |= IsDlgButtonChecked(kContractBoxes[i]) ? 1u << i : 0;
  return mask;
}

bool CDlgDriverCfgMorvath::HasChanged() const {
  return QDDlgDriverDeviceCfg::HasChanged() || TickedContracts() != stored_contracts_;
}

void CDlgDriverCfgMorvath::SaveCfg() {
  MeterOf(device_).SetHasContract(TickedContracts());
  if (TickedContracts() != stored_contracts_) device_.InvalidateDriverGUID();
  QDDlgDriverDeviceCfg::SaveCfg();
}

QDDeviceCfgMorvath::QDDeviceCfgMorvath(const OptionsCall& call)
    : DeviceSetupDialog(call), meter_(MeterOf(call.device)) {}

bool QDDeviceCfgMorvath::OnInitDialog() {
  DeviceSetupDialog::OnInitDialog();
  SetWindowText(Words(528_text, TypeName()).text);
  return true;
}

void QDDeviceCfgMorvath::AddPages() {
  constexpr int kWidth = 400;
  const auto shown = [this](Kind kind, int id, const QDWString& text) {
    const Control control[] = {{id, kind, text.Text(), {.readOnly = true}}};
    Add(control);
    return Put(id);
  };
  const auto fact = [&](int caption, int id, const QDWString& text) {
    return Column{Put(Add(kLabel, caption)), kLabelEditGap,
                  Row{kMediumGap, shown(kLabel, id, text)}};
  };
  const auto side = [&](int id, double value) {
    return shown(kEdit, id, NumberText(value, 1, false));
  };
  const auto ratio = [&](int caption, int id, double primary, double secondary) {
    return Row{Put(Add(kLabel, caption)), side(id, primary), side(id + 1, secondary)};
  };
  BeginPage({});
  const int information = Add(kGroupBox, 282_text), ratios = Add(kGroupBox, 287_text);
  EndPage(
      {Column{Box(information,
                  {Row{fact(283_text, kStation, QDFormat(L"%d", cfg_.StNum())),
                       fact(32314_text, kSerialNumber, QDFormat(L"%d", cfg_.NumSerie()))},
                   Row{fact(290_text, kName, cfg_.Id()),
                       fact(286_text, kFirmware, QDFormat(L"%.1f", cfg_.Version() / 10.0))},
                   fact(284_text, kRemark, node_.Value(L"Description"))}),
              Box(ratios,
                  {Row{Put(Add(kLabel)), Put(Add(kLabel, 288_text)), Put(Add(kLabel, 289_text))},
                   ratio(122_text, kRatios, cfg_.PrimaryVoltage(), cfg_.SecondaryVoltage()),
                   ratio(126_text, kRatios + 2, cfg_.PrimaryCurrent(), cfg_.SecondaryCurrent())})},
       kWidth});
}

using Powers = QDDeviceContractedPowersCfgMorvath;

Powers::QDDeviceContractedPowersCfgMorvath(const OptionsCall& call)
    : FormDialog(call.parent), meter_(MeterOf(call.device)), node_(*call.node) {
  OnClick(kRead, &Powers::OnRead);
}

int Powers::DoModal() {
  const int result = FormDialog::DoModal();
  if (result == IDOK) return result;
  // The device has taken what was read from the meter, and would store it with the next change.
  for (const auto& [contract, period] : kPowerPlaces) {
    meter_.SetContractedPower(contract, period, ReadInt(Stored(contract, period)));
  }
  return result;
}

bool Powers::OnInitDialog() {
  constexpr int kWidth = 420;
  static constexpr Control kControls[] = {
      {Run(FieldOf(0, 0), kContracts * kTariffs), kEdit, {}, {.limit = 9, .digits = true}},
      {kRead, kImageButton, Text(34455), {.image = 798}},
  };
  SetWindowText(Words(34456_text, QDMeridaneSetup::Get().DriverName(meter_.ModelClass())).text);
  BeginPage({});
  const int frame = Add(kGroupBox, QDLoadString(34334) += L" (W)");
  Add(kControls);
  EnableDlgItem(kRead, node_.Value(L"DownloadIEC", L"F") != L"F");

  std::vector<Cell> headings{Put(Add(kLabel))};
  for (int contract = 1; contract <= kContracts; ++contract) {
    headings.push_back(Put(Add(kLabel, {32308_text, contract})));
  }
  std::vector<Cell> rows{Row(std::move(headings))};
  for (int period = 0; period < kTariffs; ++period) {
    std::vector<Cell> row{Put(Add(kLabel, {32056_text, period + 1}))};
    for (int contract = 0; contract < kContracts; ++contract) {
      SetDlgItemText(FieldOf(contract, period), Stored(contract, period));
      row.push_back(Put(FieldOf(contract, period)));
    }
    rows.insert(rows.end(), {kHalfSmallGap, Row(std::move(row))});
  }
  EndPage({Box(frame, {Column(std::move(rows)), Row{25, Put(kRead), 25}}), kWidth});
  Finish();
  return true;
}

QDWString Powers::Stored(int contract, int period) const {
  return node_.Value(QDDriverDeviceMorvath::ContractedPowerKey(contract, period), L"0");
}

QDWString Powers::Typed(int contract, int period) const {
  return GetDlgItemText(FieldOf(contract, period));
}

void Powers::OnRead() {
  // What the meter does not tell stays as it is shown.
  QDDriverDeviceMorvath::CDeviceContractedPowersCfg powers;
  for (const auto& [contract, period] : kPowerPlaces) {
    powers.SetContractedPower(contract, period, ReadInt(Typed(contract, period)));
  }
  if (!meter_.GetDeviceContractedPowersCfg(powers)) {
    AfxMessageBox(330_text, MB_OK, this);
    return;
  }
  for (const auto& [contract, period] : kPowerPlaces) {
    SetDlgItemText(FieldOf(contract, period),
                   QDFormat(L"%d", powers.ContractedPower(contract, period)));
  }
}

bool Powers::HasChanged() const {
  return std::ranges::any_of(kPowerPlaces, [this](const auto& place) {
    return Typed(place.first, place.second) != Stored(place.first, place.second);
  });
}

bool Powers::IsValid() {
  constexpr int kMostWatts = 999'999'999;
  for (const auto& [contract, period] : kPowerPlaces) {
    const int64_t watts = ReadInt64(Typed(contract, period));
    if (watts >= 0 && watts <= kMostWatts) continue;
    RefuseField(FieldOf(contract, period),
                QDFormat(L"%s\n\n%s\n\n%s", Words(32308_text, contract + 1).text.Text(),
                         Words(32056_text, period + 1).text.Text(),
                         QDFormat(QDLoadString(32926), 0, kMostWatts).Text()));
    return false;
  }
  return true;
}

void Powers::OnOK() {
  if (!HasChanged()) return EndDialog(IDCANCEL);
  if (!IsValid()) return;
  for (const auto& [contract, period] : kPowerPlaces) {
    meter_.SetContractedPower(contract, period, ReadInt(Typed(contract, period)));
  }
  meter_.SaveCfg(node_);
  EndDialog(IDOK);
}
