#include "reports/template_document.h"

#include <set>

#include "core/debug_info.h"
#include "driversupport/codes.h"
#include "platform/system/storage/files.h"
#include "reports/conditioned_element.h"
#include "reports/graph_element.h"
#include "reports/text_elements.h"
#include "support/meridane_setup.h"
#include "systemevents/system_events_server.h"
#include "tools/guid.h"

namespace {

constexpr wchar_t kBackgroundTag[] = L"backgroundImage";

constexpr ElementKind kReportElements[] = {
    kKindOf<QDCardLabel>,   kKindOf<QDCardImage>,       kKindOf<QDCardDate>,
    kKindOf<QDCardFormule>, kKindOf<QDCardConditioned>, kKindOf<QDCardReportGraph>,
};

constexpr TemplateKind kReports{
    .root = L"reportLayout",
    .extension = L".XRPT",
    .dpi_tags = {nullptr, L"dpiFont"},
    .has_zoom = true,
    .flags = kFlagReport,
    .discriminators = true,
    .elements = kReportElements,
    .warnings = QDDebugInfo::kReport,
    .saved_event = kReportSaved,
    .change_id = &QDMeridaneSetup::ReportId,
    .invalidate = &QDMeridaneSetup::InvalidateReportId,
};

}  // namespace

const TemplateKind& ReportKind() { return kReports; }

QDGlobalProperties::QDGlobalProperties() : id(NewGuidText()), name(id) {
  background.background = kPaper;
  SetSize(width, height);
}

void QDGlobalProperties::SetSize(double new_width, double new_height) {
  width = new_width;
  height = new_height;
  background.box = {0, 0, width, height};
}

void QDGlobalProperties::Exchange(ElementFields& fields) {
  fields.Text(L"id", id);
  fields.Text(L"name", name);
  fields.Length(L"width", width);
  fields.Length(L"height", height);
  fields.Length(L"rounded", rounded);
  if (fields.Source()) {  // as converted documents spell them
    fields.Length(L"xGrid", xgrid);
    fields.Length(L"yGrid", ygrid);
  }
  fields.Length(L"xgrid", xgrid);
  fields.Length(L"ygrid", ygrid);
}

TemplatePage TemplatePage::Read(const TemplateKind& kind, const XmlNode& node) {
  TemplatePage page;
  QDGlobalProperties& properties = page.properties;
  const PageBox usual = properties.background.box;
  ElementFields fields = ElementFields::Reading(node);
  properties.Exchange(fields);
  if (const XmlNode* background = node.Node(kBackgroundTag))
    properties.background.Load(*background);
  properties.SetSize(properties.width >= 1 ? properties.width : usual.width,
                     properties.height >= 1 ? properties.height : usual.height);

  std::set<QDWString> ids{L""};
  for (const XmlNode* child : node.Childs()) {
    std::unique_ptr<QDCardControl> element = MakeElement(kind.elements, child->Tag().View());
    if (!element) continue;
    element->Load(*child);
    element->SetFlags(kind.flags);
    if (!ids.insert(element->id).second) element->InitializeId();
    page.elements.push_back(std::move(element));
  }
  return page;
}

void TemplatePage::Write(XmlNode& parent, ElementFields::Purpose purpose) const {
  XmlNode& node = *parent.NewChild(L"page");
  ElementFields fields = ElementFields::Writing(node, purpose);
  QDGlobalProperties(properties).Exchange(fields);
  properties.background.Save(*node.NewChild(kBackgroundTag), purpose);
  for (const auto& element : elements) element->Save(*node.NewChild(element->Tag()), purpose);
}

QDCardControl* TemplatePage::Find(const QDWString& id) const {
  for (const auto& element : elements) {
    if (element->id == id) return element.get();
  }
  return nullptr;
}

void TemplatePage::ApplyStyles() {
  TextStyles styles;
  for (const auto& element : elements) element->ApplyStyle(styles);
}

TemplateDocument::TemplateDocument(const TemplateKind& its_kind) : kind(&its_kind) {
  formulas.Create(L"formules");
}

bool TemplateDocument::Load(const QDWString& file_name, XmlDocument& file) {
  const QDWString path = FindDocumentFile(file_name, kind->extension);
  if (path.IsEmpty() || !file.Load(path) || file.Root()->Tag() != kind->root) {
    file.Reset();
    return false;
  }
  id = file.Value(L"id");
  if (!SafeName(id) || id.Find(L'.') >= 0) id.Empty();  // it becomes a part of the file's name
  name = file.Value(L"name");
  version = file.Value(L"version", kDocumentVersion);
  for (size_t i = 0; i < dpi.size(); ++i) {
    const int stored = kind->dpi_tags[i] ? ReadInt(file.Value(kind->dpi_tags[i])) : 0;
    dpi[i] = stored > 0 ? stored : kScreenDpi;
  }
  if (const XmlNode* named = file.Node(L"formules")) *formulas.Root() = *named;
  return true;
}

void TemplateDocument::Write(XmlDocument& file,
                             const std::function<void(XmlNode&)>& write_pages) const {
  file.Create(kind->root);
  file.SetFileName(DocumentPath(id, name, kind->extension));
  XmlNode& root = *file.Root();
  root.SetValue(L"id", id);
  root.SetValue(L"name", name);
  root.SetValue(L"version", version);
  WriteScale(root);
  write_pages(root);
  if (formulas.Root()) AppendCopy(root, *formulas.Root());
}

void TemplateDocument::WriteScale(XmlNode& root) const {
  for (size_t i = 0; i < dpi.size(); ++i) {
    if (kind->dpi_tags[i]) root.SetValue(kind->dpi_tags[i], dpi[i]);
  }
  root.SetValue(L"hasZoom", kind->has_zoom ? "T" : "F");
}

std::vector<TemplatePage> ReadPages(const TemplateKind& kind, const XmlDocument& file) {
  std::vector<TemplatePage> pages;
  for (const XmlNode* node : ChildrenAt(file.Root(), L"", L"page")) {
    pages.push_back(TemplatePage::Read(kind, *node));
  }
  return pages;
}

void WriteNewDocument(const TemplateKind& kind, const QDWString& name,
                      const QDGlobalProperties& page, XmlDocument& file) {
  TemplateDocument document(kind);
  document.name = name;
  document.formulas.Reset();
  document.Write(file, [&page](XmlNode& root) {
    ElementFields fields = ElementFields::Writing(*root.NewChild(L"page"));
    QDGlobalProperties(page).Exchange(fields);
  });
}
