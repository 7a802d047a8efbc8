#include "plugins/lomant/documents.h"
#include "plugins/lomant/quantities.h"
#include "tools/format.h"

using namespace lomant;
using screen::Horizontal, screen::kGap, screen::kLabelLine, screen::Piece, screen::Vertical;

namespace {

constexpr ScreenRow kBankPowers[] = {
    {kCapacitorBankPower, 34744_text, {L"ACP", kUpperLimits, true}}};

}  // namespace

Piece QDViewXmlCreatorLomant::CreateTextView() {
  CreateImages();
  QDDriverControlTab tabs;
  tabs.AddTab(CreateMeasurePage(kInstant), 138, TextId(138_text));
  tabs.AddTab(CreateMeasurePage(kMaximum), 136, TextId(136_text));
  tabs.AddTab(CreateMeasurePage(kMinimum), 137, TextId(137_text));
  tabs.AddTab(CreateHarmonicsPage(kVoltageHarmonic, L"ARM%dV", 808_text), 142, TextId(808_text));
  tabs.AddTab(CreateHarmonicsPage(kCurrentHarmonic, L"ARM%dA", 809_text), 143, TextId(809_text));
  tabs.AddTab(CreateHarmonicsPage(kCapacitorHarmonic, L"ARM%dAC", 34727_text), 143,
              TextId(34727_text));
  tabs.AddTab(CreateAlarmsPage(), kAlarmPicture, TextId(303_text));
  const Horizontal reset{kGap, {50, ResetButton(32252_text)}, 50};
  return screen::PaddedAcross(Vertical{
      kGap, {kLabelLine, StatusRow()}, kGap, {100, tabs}, kGap, {screen::kEditLine, reset}, kGap});
}

void QDViewXmlCreatorLomant::CreateImages() {
  // Pixels; the switch is as high as a lamp.
  constexpr int kLamp = 19, kSwitchWidth = 15, kMargin = 2;
  // Sizes are negative: the lower one is the larger.
  const int line = screen::HeightOfSize(metrics_, kLabelLine);
  const QDDriverLayoutMetrics::Lengths lamp = metrics_.Pixels2Size(kLamp + kMargin);
  pictures_ = {.open_switch = EmbedPicture(2122),
               .blank = EmbedPicture(2123),
               .grey = EmbedPicture(2119),
               .red = EmbedPicture(2120),
               .green = EmbedPicture(2121),
               .lamp_cell = {std::min(line, lamp.cx), std::min(line, lamp.cy)},
               .switch_width = std::min(line, metrics_.Pixels2Size(kSwitchWidth + kMargin).cx)};
}

Piece QDViewXmlCreatorLomant::Lamp(const wchar_t* code, std::initializer_list<Light> lights,
                                   int align) const {
  QDDriverControlCondition lamp;
  for (const Light& light : lights) {
    lamp.NewCondition(
        FullName(code), light.begin, light.end,
        {{.tooltip = TextId(light.tooltip), .picture = light.picture, .horizontal_align = align}});
  }
  lamp.default_objects = {{.picture = pictures_.grey, .horizontal_align = align}};
  return lamp;
}

// Of the minima it keeps only those of power factor and cos phi.
Piece QDViewXmlCreatorLomant::CreateMeasurePage(int kind) {
  if (kind == kMinimum) {
    return screen::PaddedAcross(
        CreateColumn({{CreateTextBox({128_text, kMinimum, kPowers}, kind), 1}}));
  }
  const bool instant = kind == kInstant;
  return SideBySide(
      CreateColumn(
          {{CreateTextBox({122_text, kMaximum, kVoltages}, kind), 1},
           {CreateTextBox({126_text, kMaximum, kCurrents}, kind), 1},
           {instant ? CreateEnergyBox(TextId(32271_text), TextId(32270_text)) : Piece(), 1},
           {instant ? CreateStepsBox() : Piece(), 2}}),
      CreateColumn({{CreateTextBox({32269_text, kMaximum, kPowers}, kind), 3},
                    {CreateGeneratedBox(32268_text, kPowers, kind, L""), 3},
                    {CreateTextBox({34769_text, kMaximum, kBankPowers}, kind), 1}}));
}

// Two columns; the first has the larger half.
Piece QDViewXmlCreatorLomant::CreateStepsBox() {
  Pieces steps;
  for (int step = 1; step <= kLomantSteps; ++step) steps.push_back(CreateStepRow(step));
  steps = screen::Present(std::move(steps));
  const size_t count = (steps.size() + 1) / 2;
  steps.resize(2 * count);
  Pieces lines;
  for (size_t i = 0; i < count; ++i)
    lines.push_back(Horizontal{{50, steps[i]}, kGap, {50, steps[i + count]}});
  return CreateBoxLayout(TextId(34478_text), lines);
}

Piece QDViewXmlCreatorLomant::CreateStepRow(int step) const {
  const QDWString code = QDFormat(L"C%d", step);
  if (!Find(code)) return {};
  const Piece lamp =
      Lamp(code, {{0, 0, pictures_.grey, 32180_text}, {1, INT_MAX, pictures_.red, 32179_text}});
  return Horizontal{kGap,
                    {100, screen::Label(TextId(34728_text, step), screen::kLabelFont)},
                    kGap,
                    {pictures_.lamp_cell.cx, lamp}};
}

Piece QDViewXmlCreatorLomant::CreateHarmonicsPage(int magnitude, const wchar_t* limits_key,
                                                  int title) {
  constexpr int kHalf = kOrders / 2;
  return SideBySide(CreateHarmonicColumn({magnitude, kHalf, limits_key, title}, 1),
                    CreateHarmonicColumn({magnitude, kOrders, limits_key, title}, kHalf + 1));
}
