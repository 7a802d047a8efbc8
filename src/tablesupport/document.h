#pragma once

#include <string>

#include "remote/http_request.h"
#include "remote/http_response.h"
#include "tools/xml_elements.h"

// What the documents of tables and trees share.

// Which parts of a document a request wants.
enum TableParts : uint32_t {
  kPartValues = 1,
  kPartInfo = 2,  // titles, headers and pictures
  kPartToolbar = 4,
  kPartsAll = 7,
};
// The <info> elements that repeat what was wanted.
void AppendPartsWanted(std::string& out, uint32_t parts);

// <image> with the picture of that number under an id; nothing when there is no such picture.
void AppendImage(std::string& out, std::string_view id, int picture);

// The flag of QDHttpResponse for a body whose length is not known before: deflated for those who
// can read that.
int BodyForm(const QDHttpRequest& request);
// Begins an answer of stored data: its head and the declaration.
void BeginDocument(const QDHttpRequest& request, QDHttpResponse& response);
// Answers with a whole document of present values. False when the viewer has left.
bool SendDocument(const QDHttpRequest& request, QDHttpResponse& response, std::string_view xml);
