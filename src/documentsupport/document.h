#pragma once

#include <string>

#include "remote/http_request.h"
#include "remote/http_response.h"
#include "tools/dates/date_text.h"
#include "tools/xml/xml_elements.h"

// What the documents of tables, graphs and trees share.

// Which parts of a document a request wants.
enum TableParts : uint32_t {
  kPartValues = 1,
  kPartInfo = 2,  // titles, headers and pictures
  kPartToolbar = 4,
  kPartsAll = 7,
};
// The <info> elements that repeat what was wanted.
void AppendPartsWanted(std::string& out, uint32_t parts, const char* info_word = "TABLEINFO");

// <tag> with a date in UTC; nothing when it is invalid.
void AppendDate(std::string& out, const char* tag, const QDDateTime& utc);
// Pieces of a text block: a UTF-8 literal, and a date, which without a pattern the viewer shows in
// its own way.
void AppendText(std::string& out, std::string_view utf8);
void AppendTextDate(std::string& out, const QDDateTime& utc, std::string_view pattern = {});

// <image> with the picture of that number under an id; nothing when there is no such picture.
void AppendImage(std::string& out, std::string_view id, int picture);
// <image> that names a picture by the id under which the document brings it.
void AppendImageReference(std::string& out, std::string_view id);

// The flag of QDHttpResponse for a body whose length is not known before: deflated for those who
// can read that.
int BodyForm(const QDHttpRequest& request);
// Begins an answer of stored data: its head and the declaration.
void BeginDocument(const QDHttpRequest& request, QDHttpResponse& response);
// Answers with a document of present values, or begins to. False when the viewer has left.
bool SendDocument(const QDHttpRequest& request, QDHttpResponse& response, std::string_view xml);

// The text of a long answer, which goes out in pieces as it grows. No driver may be held meanwhile:
// the viewer may stop reading.
class DocumentStream {
 public:
  explicit DocumentStream(QDHttpResponse& response) : response_(response) {}

  // Sends the text once it is worth a piece. False when the viewer has left, and wants no more.
  bool Flow() { return !has_left_ && (text.size() < kPiece || Flush()); }
  bool Flush();

  std::string text;  // not yet sent

 private:
  static constexpr size_t kPiece = 64 << 10;

  QDHttpResponse& response_;
  bool has_left_ = false;
};
