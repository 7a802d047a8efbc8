#include "migration/to_25.h"

#include "migration/layout_elements.h"
#include "migration/layout_parts.h"
#include "migration/steps.h"
#include "tools/guid.h"
#include "tools/old_configuration.h"

using namespace migration;

namespace {

template <typename Convert>
void transformFiles(const wchar_t* pattern, Convert convert) {
  for (const QDWString& name : FilesOf(QDMeridaneSetup::Get().CfgPath(), pattern)) {
    XmlDocument document;
    if (!LoadDocument(document, CfgFilePath(name))) continue;
    convert(document);
    SaveDocument(document, CfgFilePath(name));
  }
}

// Rights on alarms become rights on events. False when that has been done.
bool ConvertRights(XmlDocument& security) {
  if (VersionOfDocument(security) >= kVersion25) return false;
  security.Root()->SetValue(L"version", L"2.5");
  for (XmlNode* profile : ChildrenAt(security.Root(), L"Security/Profiles", L"Profile")) {
    for (XmlNode* resource : ChildrenAt(profile, L"Resources", L"Resource")) {
      if (resource->Value(L"Type") != L"Alarm") continue;
      resource->SetValue(L"Type", L"Event");
      const QDWString name = resource->Value(L"Name");
      if (name == L"View") resource->SetValue(L"Name", L"Notified");
      if (name == L"Historic") resource->SetValue(L"Name", L"Logger");
    }
  }
  return true;
}

void transformSecurityFile() {
  constexpr wchar_t kBraceFile[] = L"..\\cfg\\security.cfg";
  const QDWString path = CfgFilePath(kSecurityFile);
  XmlDocument security;
  if (security.Load(path)) {
    if (!ConvertRights(security)) return;
  } else if (QDCfgFile2XmlDocument(kBraceFile, path, security)) {
    PutAsideIfThere(path);
    ConvertRights(security);
  } else {
    if (Exists(kBraceFile)) LogUnreadable(kBraceFile);
    return;
  }
  ProtectPasswords(security);
  SaveDocument(security, path);
}

// Old screens were measured on the glass, new ones are by the dots that programs draw with.
QDPageMetrics::Side MetricsOf(const DisplayMetrics::Side& side, bool is_screen) {
  const double drawn = side.dots_an_inch / DisplayMetrics::kMillimetresAnInch;
  return {is_screen ? side.pixels / side.millimetres / drawn : 1, drawn};
}

// Returns how many of its elements are left out.
int ConvertPage(const XmlNode& old, int number, XmlNode& page, const QDPageMetrics& metrics,
                OldPictures& pictures) {
  constexpr double kUsualWidth = 800, kUsualHeight = 600;
  const double width = NumberAt(old, L"width", kUsualWidth);
  const double height = NumberAt(old, L"height", kUsualHeight);
  const auto set = [&](const wchar_t* tag, double length) {
    page.SetValue(tag, QDFormat(L"%.3f", length));
  };
  page.SetValue(L"id", NewGuidText());
  page.SetValue(L"name", QDFormat(L"page%d", number));
  set(L"width", width * metrics.across.scale);
  set(L"height", height * metrics.down.scale);
  set(L"xGrid", NumberAt(old, L"xgrid"));
  set(L"yGrid", NumberAt(old, L"ygrid"));
  return ConvertElements(old, page, width, height, metrics, pictures);
}

}  // namespace

void QDTransformCfgTo25::transform() const {
  QDTransformScadaReportTo25 layouts(display_, journal_);
  transformFiles(L"*.xscn", [&](XmlDocument& screen) { layouts.Transform(screen, true); });
  transformFiles(L"*.xrpt", [&](XmlDocument& report) { layouts.Transform(report, false); });
  transformFiles(L"*.xsty", &QDTransformStyleTo25::Transform);
  transformSecurityFile();
}

void QDTransformScadaReportTo25::Transform(XmlDocument& document, bool is_screen) {
  if (VersionOfDocument(document) >= kVersion25) return;
  const XmlDocument old = document;
  document.Create(is_screen ? L"scadaLayout" : L"reportLayout");
  XmlNode& root = *document.Root();
  CopyTexts(root, *old.Root(), {{L"id", L"id"}, {L"name", L"name"}});
  root.SetValue(L"version", L"2.5");
  SetFlag(root, L"hasZoom", !is_screen);
  if (is_screen) root.SetValue(L"cxDpi", display_.across.dots_an_inch);
  root.SetValue(is_screen ? L"cyDpi" : L"dpiFont", display_.down.dots_an_inch);

  const QDPageMetrics metrics{MetricsOf(display_.across, is_screen),
                              MetricsOf(display_.down, is_screen)};
  int pages = 0, left_out = 0;
  for (const XmlNode* page : ChildrenAt(old.Root(), L"", L"page")) {
    left_out += ConvertPage(*page, ++pages, *root.NewChild(L"page"), metrics, pictures_);
  }
  if (left_out > 0) Log(L"elements of \"%s\" are not complete, and left out", document.FileName());
  if (const XmlNode* formulas = old.Node(L"formules")) {
    for (XmlNode* formula : ChildrenAt(&AppendCopy(root, *formulas), L"", L"formule")) {
      formula->SetValue(L"text", WithNewFilters(formula->Value(L"text")));
    }
  }
}

void QDTransformStyleTo25::Transform(XmlDocument& document) {
  if (VersionOfDocument(document) >= kVersion25) return;
  const QDWString name = document.Value(L"name");
  QDFontInfo font;
  font.Load(*document.Root());
  document.Create(L"style");
  document.Root()->SetValue(L"id", name);
  document.Root()->SetValue(L"version", L"2.5");
  font.Write(*document.Root());
}
