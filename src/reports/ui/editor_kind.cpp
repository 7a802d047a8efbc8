#include "reports/ui/editor_kind.h"

#include "reports/ui/conditioned_page.h"
#include "reports/ui/element_painter.h"
#include "reports/ui/graph_page.h"
#include "reports/ui/image_pages.h"
#include "reports/ui/text_pages.h"
#include "tools/texts/text_id.h"

namespace {

constexpr int kTools = 299;  // the strip

EditorKind MakeReportEditorKind() {
  std::vector<EditorElement> elements = CommonEditorElements();
  elements.push_back({QDCardReportGraph::kTag,
                      kGraphTool,
                      34119_text,
                      kTools,
                      6,
                      {120, 70},
                      DrawGraphElement,
                      MakePage<QDCardReportGraphProperties>});
  return {.document = ReportKind(),
          .elements = std::move(elements),
          .has_date_fields = true,
          .has_default_value = true,
          .has_real_size = false,
          .bars_profile = L"ReportBars",
          .last_saved = L"LastInforme",
          .name_texts = {32469_text, 32470_text, 32473_text, 32474_text}};
}

}  // namespace

std::vector<EditorElement> CommonEditorElements() {
  // clang-format off
  return {
      {QDCardLabel::kTag,       kLabelTool,       32496_text, kTools, 1, {42, 9},  DrawLabelElement,       MakePage<QDCardLabelProperties>},
      {QDCardImage::kTag,       kImageTool,       32497_text, kTools, 2, {30, 30}, DrawPictureElement,     MakePage<QDCardImageProperties>},
      {QDCardDate::kTag,        kDateTool,        32498_text, kTools, 3, {42, 9},  DrawDateElement,        MakePage<QDCardDateProperties>},
      {QDCardFormule::kTag,     kFormulaTool,     32499_text, kTools, 4, {42, 9},  DrawFormulaElement,     MakePage<QDCardFormuleProperties>},
      {QDCardConditioned::kTag, kConditionedTool, 32489_text, kTools, 5, {42, 9},  DrawConditionedElement, MakePage<QDCardConditionedProperties>},
  };
  // clang-format on
}

const EditorKind& ReportEditorKind() {
  static const EditorKind kind = MakeReportEditorKind();
  return kind;
}

const EditorElement* EditorKind::Element(std::wstring_view tag) const {
  const auto found = std::ranges::find(elements, tag, &EditorElement::tag);
  return found == elements.end() ? nullptr : &*found;
}

const EditorElement* EditorKind::ElementOfTool(int tool) const {
  const auto found = std::ranges::find(elements, tool, &EditorElement::tool);
  return found == elements.end() ? nullptr : &*found;
}
