// Reports and screens, and the pictures and text styles that they use.
#include "reports/report_server.h"
#include "reports/template_files.h"
#include "scada/screen_kind.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/paths.h"
#include "tools/xml/xml_nodes.h"
#include "web/configuration/calls.h"
#include "web/services.h"

namespace {

constexpr wchar_t kStyleExtension[] = L".XSTY";

QDWString ImageFile(const QDWString& name, const wchar_t* extension) {
  return QDFormat(L"%s%s%s", QDMeridaneSetup::Get().ImagesPath().Text(), name.Text(), extension);
}

// `extension` chooses the picture or its thumbnail.
void WriteImages(QDProcessHttpGetRequest& request, const std::vector<QDWString>& names,
                 const wchar_t* extension) {
  request.WriteTag("images");
  for (const QDWString& name : names) {
    if (!request.Flow(QDProcessHttpGetRequest::kNeverDeflated)) break;
    XmlDocument image;
    if (!SafeName(name) || !image.Load(ImageFile(name, L".ximg"))) continue;
    request.WriteTag("image");
    request.WriteIds(image);
    request.WriteText("name", name);
    request.WriteFile("image64", ImageFile(name, extension));
    request.WriteTag("/image");
  }
  request.WriteTag("/images");
}

// Editors expect the groups within a group from the last to the first.
void WriteImageGroup(QDProcessHttpGetRequest& request, const XmlNode& group) {
  request.WriteTag("group");
  request.WriteText("name", group.Value(L"name", L"/"));
  for (const XmlNode* image : ChildrenOf(group.Node(L"images"))) {
    request.WriteText("image", image->Value());
  }
  const std::vector<const XmlNode*> inner = ChildrenOf(group.Node(L"nodes"));
  for (auto next = inner.rbegin(); next != inner.rend(); ++next) WriteImageGroup(request, **next);
  request.WriteTag("/group");
}

void WriteStyle(QDProcessHttpGetRequest& request, const XmlDocument& style) {
  const QDWString weight = style.Value(L"font/style");
  const bool is_both = weight == L"ITALICBOLD";
  request.WriteTag("style");
  request.WriteIds(style);
  request.WriteText("name", style.Value(L"name"));
  request.WriteText("font", style.Value(L"font/name"));
  request.WriteText("bold", is_both || weight == L"BOLD" ? "T" : "F");
  request.WriteText("italic", is_both || weight == L"ITALIC" ? "T" : "F");
  request.WriteText("size", style.Value(L"font/size"));
  request.WriteText("orientation", style.Value(L"font/orientation"));
  request.WriteText("color", style.Value(L"font/color"));
  request.WriteTag("/style");
}

// A report or screen: its file for an editor, for others what `serve` lays out.
bool AnswerLayout(QDProcessHttpGetRequest& request, int resource_type, const wchar_t* extension,
                  SystemEvent event, WebService serve) {
  WebCall& call = request.Call();
  const QDWString name = request.Parameter("id");
  if (name.IsEmpty()) return AnswerEmpty(call, 404);
  if (request.Parameter("isEditor") != L"true") {
    call.resource = name;
    return MayAccessNoted(call, resource_type, name, event, name) ? serve(call)
                                                                  : call.response.End();
  }
  if (!MayAccess(call, resource_type, name)) return call.response.End();
  const QDWString path = FindDocumentFile(name, extension);
  XmlDocument file;
  if (path.IsEmpty() || !file.Load(path)) return AnswerEmpty(call, 404);
  request.WriteNode(file.Root());
  return request.EndAnswer();
}

}  // namespace

bool GetImages(QDProcessHttpGetRequest& request) {
  request.WriteTag("imagesGroups");
  request.WriteIds(QDMeridaneGuids::get().getImagesGuid());
  WriteImages(request, FileTitles(QDWString(QDMeridaneSetup::Get().ImagesPath()) += L"*.ximg"),
              L".limg");
  if (XmlDocument groups; groups.Load(ImageFile(L"images", L".xcfg"))) {
    WriteImageGroup(request, *groups.Root());
  }
  request.WriteTag("/imagesGroups");
  return request.EndAnswer(QDProcessHttpGetRequest::kNeverDeflated);
}

bool GetImage(QDProcessHttpGetRequest& request) {
  WriteImages(request, EachOnce(request.Parameters("name")), L".img");
  return request.EndAnswer(QDProcessHttpGetRequest::kNeverDeflated);
}

bool GetStyles(QDProcessHttpGetRequest& request) {
  request.WriteTag("styles");
  request.WriteIds(QDMeridaneGuids::get().getStylesGuid());
  for (QDWString title : DocumentTitles(kStyleExtension)) {
    XmlDocument style;
    title += kStyleExtension;
    if (style.Load(QDMeridaneSetup::Get().CfgFile(title))) WriteStyle(request, style);
  }
  request.WriteTag("/styles");
  return request.EndAnswer();
}

bool GetReportInformation(QDProcessHttpGetRequest& request) {
  return ServeReportInformation(request.Call());
}

bool GetScadaInformation(QDProcessHttpGetRequest& request) {
  return ServeScadaInformation(request.Call());
}

bool GetReportLayout(QDProcessHttpGetRequest& request) {
  return AnswerLayout(request, QDSecurityManager::kReport, ReportKind().extension, kWebReport,
                      &ServeReportLayout);
}

bool GetScadaLayout(QDProcessHttpGetRequest& request) {
  return AnswerLayout(request, QDSecurityManager::kScreen, ScreenKind().extension, kWebScreen,
                      &ServeScadaLayout);
}
