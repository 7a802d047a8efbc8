#pragma once

#include <array>
#include <functional>

#include "platform/system/guid.h"
#include "reports/formula_trial.h"
#include "reports/image_elements.h"
#include "reports/template_files.h"
#include "tools/guid.h"

class QDMeridaneSetup;

// What reports and screens differ in, as documents.
struct TemplateKind {
  const wchar_t* root;
  const wchar_t* extension;
  // The tags of the resolution that it was drawn at, across and down; null for one that it lacks.
  std::array<const wchar_t*, 2> dpi_tags;
  bool has_zoom;
  int flags;  // of FormulaRules
  bool discriminators;
  std::span<const ElementKind> elements;  // what its pages may hold
  int warnings;                           // QDDebugInfo::Resource
  int saved_event;                        // SystemEvent
  GUID (QDMeridaneSetup::*change_id)() const;
  void (QDMeridaneSetup::*invalidate)();
};
const TemplateKind& ReportKind();

// A page without its elements. Lengths are millimetres.
struct QDGlobalProperties {
  static constexpr int kPaper = 0xFFFFFF;

  QDGlobalProperties();  // with an id of its own
  void SetSize(double new_width, double new_height);
  bool IsGridShown() const { return xgrid > 0 && ygrid > 0; }
  void Exchange(ElementFields& fields);

  QDWString id, name;
  double width = 210, height = 297;
  double rounded = 0;             // the radius of its corners
  double xgrid = -3, ygrid = -3;  // negative: hidden
  QDCardImage background;
};

struct TemplatePage {
  TemplatePage() = default;
  TemplatePage(TemplatePage&&) = default;
  TemplatePage& operator=(TemplatePage&&) = default;

  // Children of unknown kinds are left out. Every element gets an id that no other one has.
  static TemplatePage Read(const TemplateKind& kind, const XmlNode& node);
  // Appends its node.
  void Write(XmlNode& parent, ElementFields::Purpose purpose = ElementFields::kForFile) const;
  QDCardControl* Find(const QDWString& id) const;  // or null
  void ApplyStyles();

  QDGlobalProperties properties;
  std::vector<std::unique_ptr<QDCardControl>> elements;  // the first is drawn first
};

// A report or a screen without its pages.
struct TemplateDocument {
  static constexpr int kScreenDpi = 96;

  explicit TemplateDocument(const TemplateKind& its_kind);  // a new one, without a name

  // Reads the file of that name into `file`, and this from it; an id or name that it lacks is
  // empty. False, and nothing read, when there is none or it is damaged.
  bool Load(const QDWString& file_name, XmlDocument& file);
  // Starts `file` anew, with the path that id and name give. `write_pages` gets the root.
  void Write(XmlDocument& file, const std::function<void(XmlNode&)>& write_pages) const;
  // Only what tells a viewer how to scale it.
  void WriteScale(XmlNode& root) const;
  FormulaRules Rules() const { return {kind->flags, kind->discriminators, &formulas}; }

  const TemplateKind* kind;
  QDWString id = NewGuidText();
  QDWString name;
  QDWString version = kDocumentVersion;
  std::array<int, 2> dpi = {kScreenDpi, kScreenDpi};  // above 0
  XmlDocument formulas;
};

std::vector<TemplatePage> ReadPages(const TemplateKind& kind, const XmlDocument& file);
// The file of a new document with one empty page, not yet saved.
void WriteNewDocument(const TemplateKind& kind, const QDWString& name,
                      const QDGlobalProperties& page, XmlDocument& file);
