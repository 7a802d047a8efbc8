#include "plugins/parking/device_cfg.h"

#include "tools/format.h"
#include "tools/numbers.h"

using namespace ui;

namespace {

constexpr int kDialogWidth = 400;  // pixels

}  // namespace

BusDeviceSetup::BusDeviceSetup(const OptionsCall& call)
    : DeviceSetupDialog(call), instrument_(static_cast<QDParkingDevice&>(call.device)) {}

bool BusDeviceSetup::ReadConfiguration() {
  if (!instrument_.GetDeviceCfg(read_)) return false;
  brightness_ = SettingOf(L"brightness");
  return true;
}

bool BusDeviceSetup::WriteConfiguration() {
  QDDriverDevice::QDDeviceCfg sent = read_;
  PutChanges(*sent.Document().Root());
  sent_ = sent;
  return instrument_.SetDeviceCfg(sent);
}

std::optional<BusDeviceSetup::Setting> BusDeviceSetup::SettingOf(const wchar_t* tag) const {
  const XmlNode* node = Record().Node(tag);
  if (!node) return std::nullopt;
  const int lowest = ReadInt(node->Value(L"minValue"));
  const int highest = ReadInt(node->Value(L"maxValue"));
  if (lowest >= highest) return std::nullopt;
  return Setting{lowest, highest, std::clamp(ReadInt(node->Value(L"value")), lowest, highest)};
}

bool BusDeviceSetup::Differs(const wchar_t* tag, int value) const {
  if (sent_.Document().Node(tag)) return true;  // the instrument may have taken it
  // One outside its range is shown at the range's end, and left alone.
  if (const std::optional<Setting> shown = SettingOf(tag)) return value != shown->value;
  return ReadInt(Record().Value(QDFormat(L"%s/value", tag), L"-1")) != value;
}

Cell BusDeviceSetup::AddIdentity() {
  const auto told = [this](const wchar_t* key) {
    return Record().Value(QDFormat(L"information/%s", key), L"?");
  };
  const Cell box = AddInformation({0, told(L"name"), told(L"model"), told(L"version")});
  SetDlgItemText(kStation, told(L"stNum"));  // in hexadecimal
  SetDlgItemText(kDescription, told(L"description"));
  return box;
}

int BusDeviceSetup::ShowPercentage(int label, int brightness) {
  const double percent =
      100.0 * (brightness - brightness_->lowest) / (brightness_->highest - brightness_->lowest);
  SetDlgItemText(label, NumberText(percent, 1) += L" %");
  return static_cast<int>(percent);
}

void BusDeviceSetup::OnOK() {
  if (!saves_node_ && Pending() == kNoChange) return EndDialog(IDOK);
  DeviceSetupDialog::OnOK();
}

void QDLedCtrl::SetLevel(int dim_percent) {
  constexpr int kLedPicture = 1745;
  const auto fade = [](COLORREF colour, const void* context) {
    const int saturation = 100 - *static_cast<const int*>(context);
    const int grey = (GetRValue(colour) + GetGValue(colour) + GetBValue(colour)) / 3;
    const auto faded = [&](int channel) { return grey + (channel - grey) * saturation / 100; };
    return RGB(faded(GetRValue(colour)), faded(GetGValue(colour)), faded(GetBValue(colour)));
  };
  CBitmap led = CBitmap::Load(kLedPicture);
  led.MapPixels(fade, &dim_percent, SystemColour(Colour::kFace));
  SetBitmap(led);
}

QDDeviceCfgCadwel::QDDeviceCfgCadwel(const OptionsCall& call) : BusDeviceSetup(call) {
  saves_node_ = false;
  On(Event::kScroll, kSlider, &QDDeviceCfgCadwel::ShowBrightness);
}

void QDDeviceCfgCadwel::AddPages() {
  constexpr int kSettingsHeight = -65;  // millimetres
  BeginPage({});
  std::vector<Cell> rows{AddIdentity()};
  std::vector<Cell> settings;
  if (const std::optional<Setting> height = SettingOf(L"height")) {
    settings.push_back(AddHeight(*height));
  }
  if (brightness_) settings.push_back(AddBrightness());
  if (settings.size() == 1) settings = {25, settings.front(), 25};
  if (!settings.empty()) rows.push_back(Sized(kSettingsHeight, Row(std::move(settings))));
  EndPage({Column(std::move(rows)), kDialogWidth});
}

Cell QDDeviceCfgCadwel::AddHeight(const Setting& height) {
  static constexpr Control kControls[] = {{kHeight, kHeightCtrl}};
  const int frame = Add(kGroupBox, Words(34018_text).text += L" (cm)");
  Add(kControls);
  auto& scale = Item<QDParkingHeightCtrl>(kHeight);
  scale.SetRange(height.lowest, height.highest);
  scale.SetPos(height.value);
  return Box(frame, {Put(kHeight)});
}

Cell QDDeviceCfgCadwel::AddBrightness() {
  static constexpr Control kControls[] = {
      {kPercentage, kLabel, {}, {.centred = true}},
      {kSlider, kVerticalSlider},
      {kLed, {&Make<QDLedCtrl>, CStatic::kPicture}},
  };
  const int frame = Add(kGroupBox, 34014_text);
  Add(kControls);
  auto& slider = Item<CSliderCtrl>(kSlider);
  slider.SetRange(brightness_->lowest, brightness_->highest);
  slider.SetPos(Mirrored(brightness_->value));
  ShowBrightness();
  return Box(frame, {Row{Sized(40, Column{Put(kPercentage), Put(kSlider)}), Put(kLed)}});
}

void QDDeviceCfgCadwel::ShowBrightness() {
  Item<QDLedCtrl>(kLed).SetLevel(100 - ShowPercentage(kPercentage, Brightness()));
}

QDDeviceCfgCadwel::Change QDDeviceCfgCadwel::IsModified() {
  return HasNewHeight() || HasNewBrightness() ? kInstrumentChange : kNoChange;
}

// The sensor is sent only what has changed.
void QDDeviceCfgCadwel::PutChanges(XmlNode& record) const {
  for (const wchar_t* tag : {L"height", L"brightness"}) record.EraseTag(tag);
  if (HasNewHeight()) record.SetValue(L"height/value", Height());
  if (HasNewBrightness()) record.SetValue(L"brightness/value", Brightness());
}

DisplaySetup::DisplaySetup(const OptionsCall& call, int picture)
    : BusDeviceSetup(call), picture_(CBitmap::Load(picture)) {
  On(Event::kScroll, kSlider, &DisplaySetup::ShowBrightness);
}

Cell DisplaySetup::AddBrightness() {
  const Traits traits{.hidden = !brightness_, .centred = true};
  const Control controls[] = {
      {kPercentage, kLabel, {}, traits},
      {kSlider, ui::kSlider, {}, traits},
      {kDigits, kPicture, {}, traits},
  };
  const int frame = Add(kGroupBox, 34014_text, {.hidden = !brightness_});
  Add(controls);
  if (brightness_) {
    auto& slider = Item<CSliderCtrl>(kSlider);
    slider.SetRange(brightness_->lowest, brightness_->highest);
    slider.SetPos(brightness_->value);
    ShowBrightness();
  }
  const Row row{Column{Put(kPercentage), Put(kSlider)}, Sized(40, Put(kDigits))};
  return Box(frame, {Sized(QDLayout::Pixels2Size(picture_.Height()).cy - 1, row)});
}

void DisplaySetup::ShowBrightness() {
  const int percent = ShowPercentage(kPercentage, Brightness());
  Item<CStatic>(kDigits).SetBitmap(picture_.Darker(100 - percent));
}

void DisplaySetup::PutChanges(XmlNode& record) const {
  if (brightness_) record.SetValue(L"brightness/value", Brightness());
}

QDDeviceCfgHarrow::QDDeviceCfgHarrow(const OptionsCall& call) : DisplaySetup(call, 1755) {
  saves_node_ = false;
}

void QDDeviceCfgHarrow::AddPages() {
  BeginPage({});
  EndPage({Column{AddIdentity(), AddBrightness()}, kDialogWidth});
}
