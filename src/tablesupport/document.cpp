#include "tablesupport/document.h"

#include "tools/pictures.h"

void AppendPartsWanted(std::string& out, uint32_t parts) {
  if (parts == kPartsAll) {
    out += "<info>ALL</info>";
    return;
  }
  if (parts & kPartValues) out += "<info>VALUES</info>";
  if (parts & kPartInfo) out += "<info>TABLEINFO</info>";
  if (parts & kPartToolbar) out += "<info>TOOLBAR</info>";
}

void AppendImage(std::string& out, std::string_view id, int picture) {
  QDString image;
  if (!EncodedBmpImage(image, picture)) return;
  out += "<image>";
  AppendElement(out, "imageId", id);
  out.append("<image64>").append(image.View()).append("</image64></image>");
}

int BodyForm(const QDHttpRequest& request) {
  return request.AcceptDeflate() ? QDHttpResponse::kDeflated : QDHttpResponse::kChunked;
}

void BeginDocument(const QDHttpRequest& request, QDHttpResponse& response) {
  response.Setup(200, BodyForm(request));
  response.Send(kXmlDeclaration);
}

bool SendDocument(const QDHttpRequest& request, QDHttpResponse& response, std::string_view xml) {
  response.Setup(200, BodyForm(request) | QDHttpResponse::kNoCache);
  return response.Send(xml);
}
