#pragma once

#include "platform/ui/font_families.h"
#include "platform/ui/types.h"
#include "reports/template_document.h"

class ElementPainter;
class PropertyPage;
struct PageContext;

// What the mouse does on a page: select, or add an element. The numbers between are free.
enum EditorTool {
  kLabelTool = 0,
  kImageTool = 1,
  kPointerTool = 2,
  kDateTool = 3,
  kFormulaTool = 4,
  kConditionedTool = 8,
  kGraphTool = 9,
};

// A kind of element in the editor.
struct EditorElement {
  const wchar_t* tag;
  int tool;
  int command;       // of its button; the text of that number has its prompt and tip
  int strip, image;  // the button's picture, and which of its squares
  SIZE size;         // millimetres, of one that is added with a click
  void (*draw)(ElementPainter& painter, const QDCardControl& element, const RECT& place);
  std::unique_ptr<PropertyPage> (*make_page)(const PageContext& context);
  bool (*offered)() = nullptr;  // whether it has a button; null: always
  // Completes a new one; the mouse was pressed at these millimetres. May be null.
  void (*place)(QDCardControl& element, const QDGlobalProperties& page, double x,
                double y) = nullptr;
  bool lies_below = false;  // a new one covers none of the others
};

// What the editors of reports and screens differ in.
struct EditorKind {
  const EditorElement* Element(std::wstring_view tag) const;  // or null
  const EditorElement* ElementOfTool(int tool) const;         // or null

  const TemplateKind& document;
  std::vector<EditorElement> elements;  // one for each of the document's, in the buttons' order
  bool has_date_fields;                 // dates may show those of the period
  bool has_default_value;               // a formula may count a missing value as 0
  bool has_real_size;                   // a picture of the library may keep its size in pixels
  const wchar_t* bars_profile;          // where the user's settings keep the places of the bars
  const wchar_t* last_saved;            // and the name that was saved last; may be null
  struct {
    int title, list, taken, invalid;
  } name_texts;  // of the dialog that asks for a name
};
const EditorKind& ReportEditorKind();

// The rows of label, picture, date, formula and conditioned element, which every editor has.
std::vector<EditorElement> CommonEditorElements();

// What the property pages of an editor work with. All of it outlives them.
struct PageContext {
  FormulaRules Rules() const { return document.Rules(); }

  const EditorKind& kind;
  const TemplateDocument& document;
  const XmlDocument& fields;  // "field" children with "id", "name" and "type"
  std::vector<ui::FontFamily> fonts;
  std::function<QDGlobalProperties&()> page;  // the one that is shown
  HWND frame = {};
};

template <typename Page>
std::unique_ptr<PropertyPage> MakePage(const PageContext& context) {
  return std::make_unique<Page>(context);
}
