#include "documentsupport/document.h"

#include "tools/pictures.h"

void AppendPartsWanted(std::string& out, uint32_t parts, const char* info_word) {
  if (parts == kPartsAll) {
    out += "<info>ALL</info>";
    return;
  }
  if (parts & kPartValues) out += "<info>VALUES</info>";
  if (parts & kPartInfo) AppendElement(out, "info", info_word);
  if (parts & kPartToolbar) out += "<info>TOOLBAR</info>";
}

void AppendDate(std::string& out, const char* tag, const QDDateTime& utc) {
  if (utc.Valid()) AppendElement(out, tag, DateText(utc));
}

void AppendText(std::string& out, std::string_view utf8) { AppendElement(out, "textStr", utf8); }

void AppendTextDate(std::string& out, const QDDateTime& utc, std::string_view pattern) {
  out.append("<textDate><date>").append(DateText(utc)).append("</date>");
  if (!pattern.empty()) out.append("<pattern>").append(pattern).append("</pattern>");
  out += "</textDate>";
}

void AppendImage(std::string& out, std::string_view id, int picture) {
  QDString image;
  if (!EncodedBmpImage(image, picture)) return;
  out += "<image>";
  AppendElement(out, "imageId", id);
  out.append("<image64>").append(image.View()).append("</image64></image>");
}

void AppendImageReference(std::string& out, std::string_view id) {
  out.append("<image><imageId>").append(id).append("</imageId></image>");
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

bool DocumentStream::Flush() {
  has_left_ = !response_.Send(text);
  text.clear();
  return !has_left_;
}
