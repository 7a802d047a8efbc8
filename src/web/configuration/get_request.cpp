#include "web/configuration/get_request.h"

#include "documentsupport/document.h"
#include "platform/system/text/text.h"
#include "tools/format.h"
#include "tools/guid.h"
#include "tools/pictures.h"
#include "tools/xml/xml_nodes.h"
#include "tools/xml/xml_text.h"

namespace {

// What every user may read. "Access" is a billing meter's key; a camera's request, its "Uri", may
// name a user and his password among its parameters.
bool ShowPublic(std::string_view tag, std::string_view& text) {
  constexpr std::string_view kPassword = "Password";
  if (tag == "Uri") text = text.substr(0, text.find('?'));
  return tag != "Access" && (tag.size() < kPassword.size() || tag.find(kPassword) == tag.npos);
}

}  // namespace

QDProcessHttpGetRequest::QDProcessHttpGetRequest(WebCall& call) : call_(call) {
  call.is_applet = Parameter("isApplet") == L"true";
  call.notes_own_windows = true;
  answer_.Write(kXmlDeclaration);
}

QDWString QDProcessHttpGetRequest::Parameter(std::string_view name, const wchar_t* fallback) const {
  const std::vector<QDWString> values = Parameters(name);
  return values.empty() ? QDWString(fallback) : values.front();
}

void QDProcessHttpGetRequest::WriteTag(std::string_view tag) {
  answer_.Write("<");
  answer_.Write(tag);
  answer_.Write(">");
}

void QDProcessHttpGetRequest::WriteText(std::string_view tag, std::string_view utf8) {
  if (utf8.empty()) return;
  std::string element;
  AppendElement(element, std::string(tag).c_str(), utf8);
  answer_.Write(element);
}

void QDProcessHttpGetRequest::WriteText(std::string_view tag, const QDWString& text) {
  WriteText(tag, WideToUtf8(text.View()));
}

void QDProcessHttpGetRequest::WriteInt(std::string_view tag, int number) {
  WriteText(tag, std::to_string(number));
}

void QDProcessHttpGetRequest::WriteFile(std::string_view tag, const QDWString& path) {
  if (std::string bytes; ReadFileBytes(path, bytes)) WriteText(tag, CleanUtf8(bytes));
}

void QDProcessHttpGetRequest::WriteBitmap(std::string_view tag, int picture) {
  if (QDString text; EncodedBmpImage(text, picture)) WriteText(tag, text.View());
}

void QDProcessHttpGetRequest::WriteTexts(std::string_view tag,
                                         const std::vector<QDWString>& texts) {
  WriteTag(tag);
  for (const QDWString& text : texts) {
    WriteText(text.View().starts_with(L"IDS_") ? "textId" : "textStr", text);
  }
  WriteTag("/" + std::string(tag));
}

void QDProcessHttpGetRequest::WriteIds(const GUID& id) {
  for (const char* tag : {"id", "idEngine"}) WriteText(tag, guidtow(id));
}

void QDProcessHttpGetRequest::WriteIds(const XmlDocument& file) {
  for (const char* tag : {"id", "idEngine"}) WriteText(tag, file.Value(L"id"));
}

void QDProcessHttpGetRequest::WriteNode(const XmlNode* node) {
  if (node) answer_.WriteForEditors(*node, &ShowPublic);
}

void QDProcessHttpGetRequest::WriteChildren(const XmlNode* node) {
  for (const XmlNode* child : ChildrenOf(node)) WriteNode(child);
}

bool QDProcessHttpGetRequest::Flow(Form form) {
  constexpr size_t kPiece = 64 << 10;
  return answer_.Bytes().size() < kPiece || Flush(form);
}

bool QDProcessHttpGetRequest::EndAnswer(Form form) {
  Flush(form);
  return call_.response.End();
}

bool QDProcessHttpGetRequest::Flush(Form form) {
  if (!call_.response.HasBegun()) {
    const int body = form == kNeverDeflated ? QDHttpResponse::kChunked : BodyForm(call_.request);
    call_.response.Setup(200, body | QDHttpResponse::kNoCache);
  }
  const XmlWriter piece = std::exchange(answer_, {});
  return call_.response.Send(piece.Bytes());
}
