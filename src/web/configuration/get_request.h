#pragma once

#include <string>
#include <vector>

#include "platform/system/guid.h"
#include "tools/xml/xml_document.h"
#include "tools/xml/xml_writer.h"
#include "web/web_call.h"

// One request of a remote editor: its parameters, and the answer that a call writes piece by piece.
// An element without content is left out, unless it is written by its tags.
class QDProcessHttpGetRequest {
 public:
  explicit QDProcessHttpGetRequest(WebCall& call);

  WebCall& Call() const { return call_; }
  // The values of the parameters of that name, in their order; or that of the first.
  std::vector<QDWString> Parameters(std::string_view name) const { return call_.Texts(name); }
  QDWString Parameter(std::string_view name, const wchar_t* fallback = L"") const;

  // "<tag>"; the closing one is "/tag".
  void WriteTag(std::string_view tag);
  void WriteText(std::string_view tag, std::string_view utf8);
  void WriteText(std::string_view tag, const QDWString& text);
  void WriteInt(std::string_view tag, int number);
  // With the text that the file holds.
  void WriteFile(std::string_view tag, const QDWString& path);
  void WriteBitmap(std::string_view tag, int picture);
  // A text that begins with "IDS_" is shown in the reader's language, any other as it stands.
  void WriteTexts(std::string_view tag, const std::vector<QDWString>& texts);
  // `id` and `idEngine`: of a part of the configuration, or of one of its files.
  void WriteIds(const GUID& id);
  void WriteIds(const XmlDocument& file);
  // A stored node with all below it but passwords and keys; nothing for none.
  void WriteNode(const XmlNode* node);
  void WriteChildren(const XmlNode* node);

  enum Form { kDeflatedIfAccepted, kNeverDeflated };
  // Sends what was written, once it is worth a piece: for an answer whose length grows with the
  // request. False when the viewer has left, and wants no more.
  bool Flow(Form form = kDeflatedIfAccepted);
  // Sends the rest. True when the connection can carry another request.
  bool EndAnswer(Form form = kDeflatedIfAccepted);

 private:
  bool Flush(Form form);

  WebCall& call_;
  XmlWriter answer_;
};
