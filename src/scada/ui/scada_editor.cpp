#include "scada/ui/scada_editor.h"

#include "reports/ui/image_pages.h"
#include "scada/action_elements.h"
#include "scada/flood_fill.h"
#include "scada/parking_elements.h"
#include "scada/screen_kind.h"
#include "scada/ui/element_pages.h"
#include "scada/ui/fill_area.h"
#include "support/meridane_setup.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kTools = 62000;  // the strip
constexpr int kToolSize = 18;
constexpr int kFirstTool = 10;
constexpr COLORREF kWithoutRules = RGB(190, 215, 245);

bool HasParking() { return QDMeridaneSetup::Get().HasParking(); }

// An area to click has no look of its own: the picture of its tool in a corner tells what it does.
void DrawToolMark(ElementPainter& painter, const QDCardControl& element, const RECT& place) {
  const int left = ScreenEditorKind().Element(element.Tag())->image * kToolSize;
  const int size = std::min({kToolSize, place.Width(), place.Height()});
  painter.Dc().StretchBitmap({place.right - size, place.top, place.right, place.top + size},
                             CBitmap::Load(kTools).Part({left, 0, left + kToolSize, kToolSize}));
}

void DrawParkingDevice(ElementPainter& painter, const QDCardControl& element, const RECT& place) {
  DrawToolMark(painter, element, place);
  const QDWString& device = static_cast<const ParkingElement&>(element).device;
  painter.DrawText(device, {}, element.color, element.align, place);
}

// In the colour of its first rule.
void DrawFloodFill(ElementPainter& painter, const QDCardControl& element, const RECT& place) {
  const auto& fill = static_cast<const QDCardFloodFill&>(element);
  CBitmap area = fill.mask ? painter.Pictures().Of(fill.mask) : CBitmap();
  if (area.IsEmpty()) return DrawToolMark(painter, element, place);
  const COLORREF color = fill.rules.empty() ? kWithoutRules : fill.rules.front().color;
  const COLORREF colors[] = {color, color ^ 0xFFFFFF};  // inside, and outside
  area.MapPixels(
      [](COLORREF pixel, const void* both) {
        return static_cast<const COLORREF*>(both)[(pixel & 0xFF) > 127];
      },
      colors);
  painter.Dc().StretchBitmap(place, area.WithKey(colors[1]));
}

void PlaceFloodFill(QDCardControl& element, const QDGlobalProperties& page, double x, double y) {
  auto& fill = static_cast<QDCardFloodFill&>(element);
  fill.hot_x = x;
  fill.hot_y = y;
  FindFillArea(fill, page);
}

EditorKind MakeScreenEditorKind() {
  constexpr SIZE kArea{30, 10};
  // clang-format off
  EditorElement own[] = {
      // Tools and pictures are numbered below.
      {QDCardDynamicImage::kTag,       0, 62000_text, kTools, 0, {64, 48}, DrawPictureElement, MakePage<QDCardDynamicImageProperties>},
      {QDCardFloodFill::kTag,          0, 62001_text, kTools, 0, kArea,    DrawFloodFill,      MakeFieldPage<kFloodFillPage>, nullptr, PlaceFloodFill, true},
      {QDCardShowScada::kTag,          0, 62002_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kShowScadaPage>},
      {QDCardLaunchApp::kTag,          0, 62003_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kLaunchAppPage>},
      {QDCardForceValues::kTag,        0, 62004_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kForceValuesPage>},
      {QDCardShowDevice::kTag,         0, 62005_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kShowDevicePage>},
      {QDCardShowReport::kTag,         0, 62006_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kShowReportPage>},
      {QDCardShowActivedEvents::kTag,  0, 62007_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kActiveEventsPage>},
      {QDCardShowHistoricEvents::kTag, 0, 62008_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kPastEventsPage>},
      {QDCardShowGraph::kTag,          0, 62009_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kHistoryPage>},
      {QDCardShowTable::kTag,          0, 62010_text, kTools, 0, kArea,    DrawToolMark,       MakeFieldPage<kHistoryPage>},
      {QDCardParkingSensor::kTag,      0, 62011_text, kTools, 0, {15, 25}, DrawParkingDevice,  MakeFieldPage<kParkingSensorPage>, HasParking},
      {QDCardParkingDisplay::kTag,     0, 62012_text, kTools, 0, kArea,    DrawParkingDevice,  MakeFieldPage<kParkingDisplayPage>, HasParking},
      {QDCardParkingCounters::kTag,    0, 62013_text, kTools, 0, kArea,    DrawParkingDevice,  MakeFieldPage<kParkingCountersPage>, HasParking},
      {QDCardMonoxideSensor::kTag,     0, 62014_text, kTools, 0, {15, 15}, DrawParkingDevice,  MakeFieldPage<kMonoxideSensorPage>, HasParking},
  };
  // clang-format on
  std::vector<EditorElement> elements = CommonEditorElements();
  for (int i = 0; i < std::ssize(own); ++i) {
    own[i].tool = kFirstTool + i;
    own[i].image = i;
    elements.push_back(own[i]);
  }
  return {.document = ScreenKind(),
          .elements = std::move(elements),
          .has_date_fields = false,
          .has_default_value = false,
          .has_real_size = true,
          .bars_profile = L"ScadaBars",
          .last_saved = nullptr,
          .name_texts = {62020_text, 62021_text, 690_text, 62022_text}};
}

}  // namespace

const EditorKind& ScreenEditorKind() {
  static const EditorKind kind = MakeScreenEditorKind();
  return kind;
}
